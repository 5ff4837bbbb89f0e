// What we write reads the same, and has the form that other programs ask for.
#include "drawings.h"
#include "qvcommon/dxf/dxfunits.h"
#include "qvcommon/geometry/angles.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

// Round trip through a real file: a test fills writer.entities and writer.known, WriteAndRead()
// saves and loads them, and the test compares what came back. Tests that need other options make
// their own ListWriter on the same path.
class DxfWriting : public testing::Test
{
protected:
    DrawingFile file_;
    // Takes its path from file_, so it has to be declared after it: members are initialised in
    // order of declaration.
    ListWriter writer{file_.Path(), {}};

    // EXPECT is used because ASSERT needs a function returning void. The reader is kept in
    // reader_, so the reference holds until the next call or the end of the test.
    ListReader& WriteAndRead()
    {
        EXPECT_FALSE(writer.WriteDxf().IsError());
        reader_ = std::make_unique<ListReader>(file_.Path());
        EXPECT_EQ(reader_->LoadDxf().GetCode(), 0);
        return *reader_;
    }
    // Code and value on their lines.
    static std::string Pair(const std::string& code, const std::string& value)
    {
        // Nothing is padded here: callers pass the code three characters wide, since the search
        // runs over the raw text of the file.
        return code + "\r\n" + value + "\r\n";
    }

private:
    std::unique_ptr<ListReader> reader_;
};

CQvDxfPolylineEntity Line(double level)
{
    CQvDxfPolylineEntity line;
    line.points = {{1, 2}, {3, 4}};
    line.level = level;
    return line;
}

bool SamePlaces(const QvPoints3& a, const QvPoints3& b)
{
    return std::ranges::equal(a, b, [](const CQvPoint3& p, const CQvPoint3& q) { return p.EqualsXY(q, 1e-6); });
}

} // namespace

TEST_F(DxfWriting, EveryKindOfElementComesBack)
{
    // A float near 5.7 million moves in steps of 0.5, so the 1e-6 of SamePlaces demands doubles
    // and about 13 significant digits in the file.
    const double north = 5700000.123, east = 6500000.456;
    CQvDxfPolylineEntity line;
    line.points = {{north, east, VertexFlag::ArcStart}, {north + 5, east + 5}, {north + 10, east}, {north, east - 9}};
    CQvDxfPolylineEntity curve = line;
    curve.form = CQvDxfPolylineEntity::Form::Curve;
    curve.points = {{north, east}, {north + 5, east + 5}, {north + 10, east}};
    CQvDxfTextEntity text;
    // DXF writes ° and ± as %%d and %%p, so a lone % beside them must survive; the line break is
    // expected back as a space.
    text.text = "Żółw 50% ±1°\n2"_pl;
    text.position = {north, east, 10.8};
    text.rotation = 1;
    text.height = 2.55;
    text.horizontal = DxfHorJust::Centre;
    CQvDxfBlockInsertEntity symbol;
    symbol.name = "ZNAK";
    symbol.position = {north, east};
    symbol.xFactor = 2;
    symbol.yFactor = 3;
    symbol.rotation = 2;
    CQvDxfHatchEntity circle;
    circle.colour = qv::DxfWhite;
    circle.outline = {{north, east, VertexFlag::ArcStart}, {north + 4, east}, {north, east}};
    CQvDxfAreaEntity area;
    area.points = {{0, 0, 1}, {0, 9, 1}, {9, 9, 1}, {9, 0, 1}};
    // Corners are indexes into points, counted from 0; -1 in the fourth place leaves a triangle.
    area.faces = {{0, 1, 2, 3}, {0, 1, 2, -1}};
    writer.entities = {line, curve, text, symbol, circle, area};
    CQvDxfBlock block{"ZNAK", {{qv::InheritedColour, -1, "CONTINUOUS", {{0, 0}, {2, 1}}}}, {}, {}};
    block.texts.push_back({"Ą"_pl, "Arial.ttf", "", qv::InheritedColour, {1, 2}, 1, 0.5});
    // The insert refers to its block by name alone. Without this definition the name would come
    // back empty, as in WhatIsNotDefinedIsDrawnPlainly.
    writer.known.blocks.Add(block);

    ListReader& reader = WriteAndRead();
    const auto lines = reader.All<CQvDxfPolylineEntity>();
    ASSERT_THAT(lines, SizeIs(2));
    EXPECT_TRUE(SamePlaces(lines[0].points, line.points));
    EXPECT_TRUE(SamePlaces(lines[1].points, curve.points));
    const auto texts = reader.All<CQvDxfTextEntity>();
    ASSERT_THAT(texts, SizeIs(1));
    EXPECT_EQ(texts[0].text, "Żółw 50% ±1° 2"_pl);
    EXPECT_NEAR(texts[0].rotation, text.rotation, 1e-9);
    const auto symbols = reader.All<CQvDxfBlockInsertEntity>();
    ASSERT_THAT(symbols, SizeIs(1));
    EXPECT_EQ(symbols[0].xFactor, 2);
    EXPECT_NEAR(symbols[0].rotation, symbol.rotation, 1e-9);
    const CQvDxfBlock* back = reader.Definitions().blocks.Find("znak");
    ASSERT_TRUE(back);
    EXPECT_EQ(back->lines.at(0).points, block.lines[0].points);
    // The remainder drops whole turns, so 0.5 and 0.5 plus a full circle count as the same angle.
    EXPECT_NEAR(std::remainder(back->texts.at(0).angle - 0.5, qv::FullCircle), 0, 1e-9);
    const auto fills = reader.All<CQvDxfHatchEntity>();
    ASSERT_THAT(fills, SizeIs(1));
    // The circle went in as 3 points; two arcs of 3 points that share one make 5.
    EXPECT_THAT(fills[0].outline, SizeIs(5)); // two halves
    EXPECT_EQ(fills[0].colour, qv::DxfWhite);
    EXPECT_EQ(reader.All<CQvDxfAreaEntity>().at(0).faces, area.faces);
}

TEST_F(DxfWriting, SortingPutsLowLevelsBelow)
{
    ListWriter sorting(file_.Path(), {qv::DxfAxes::Geodetic, {0, 0}, true});
    CQvDxfHatchEntity mask;
    mask.outline = {{0, 0}, {0, 1}, {1, 1}, {0, 0}};
    mask.level = 0.28;
    // Expected order is -5, 0.28, 0.29, 1e9. The mask lies between two lines, so sorting has to
    // work across kinds of element, and 0.28 against 0.29 shows that fractions of a level count.
    sorting.entities = {Line(0.29), mask, Line(-5), Line(1e9)};
    ASSERT_FALSE(sorting.WriteDxf().IsError());
    ListReader reader(file_.Path());
    ASSERT_EQ(reader.LoadDxf().GetCode(), 0);
    ASSERT_THAT(reader.entities, SizeIs(4));
    EXPECT_EQ(std::get<CQvDxfPolylineEntity>(reader.entities[0]).level, -5);
    EXPECT_TRUE(std::holds_alternative<CQvDxfHatchEntity>(reader.entities[1]));
    EXPECT_EQ(std::get<CQvDxfPolylineEntity>(reader.entities[2]).level, 0.29);
}

TEST_F(DxfWriting, HandlesAreGivenInTheOrderOfTheFile)
{
    EXPECT_FALSE(writer.WriteDxf().IsError());
    // Handles are hexadecimal and the seed is the next free one: 30D41 (200001) in an empty
    // drawing. With two lines the first takes 30D41, the second 30D42, and the seed moves to
    // 30D43.
    EXPECT_THAT(file_.Content(), HasSubstr(Pair("  9", "$HANDSEED") + Pair("  5", "30D41")));
    ListWriter other(file_.Path(), {});
    other.entities = {Line(0), Line(0)};
    EXPECT_FALSE(other.WriteDxf().IsError());
    EXPECT_THAT(file_.Content(), HasSubstr(Pair("  0", "LWPOLYLINE") + Pair("  5", "30D42")));
    EXPECT_THAT(file_.Content(), HasSubstr(Pair("  5", "30D43"))); // the next free one
}

TEST_F(DxfWriting, TheFirstViewShowsTheWholeDrawing)
{
    writer.entities = {Line(0)}; // from (1, 2) to (3, 4), x to the north
    WriteAndRead();
    // Code 10 runs east and 20 north, so the corner (3, 4) is written as 4, 3.
    EXPECT_THAT(file_.Content(), HasSubstr(Pair("  9", "$EXTMAX") + Pair(" 10", "4.000000000000000") +
                                           Pair(" 20", "3.000000000000000")));
    // Centre of the view, with the axes swapped in the same way: (2 + 4) / 2 = 3 and (1 + 3) / 2 =
    // 2.
    EXPECT_THAT(file_.Content(), HasSubstr(Pair(" 12", "3.000000000000000") + Pair(" 22", "2.000000000000000")));
}

TEST_F(DxfWriting, WhatIsNotDefinedIsDrawnPlainly)
{
    CQvDxfPolylineEntity line = Line(0);
    line.layer = "nowhere";
    line.lineName = "unknown";
    CQvDxfBlockInsertEntity symbol;
    symbol.name = "unknown";
    symbol.position = {1, 1};
    CQvDxfHatchEntity patterned;
    patterned.outline = {{0, 0}, {0, 1}, {1, 1}, {0, 0}};
    patterned.pattern.name = "unknown";
    writer.entities = {patterned, line, symbol};
    ListReader& reader = WriteAndRead();
    EXPECT_EQ(reader.All<CQvDxfPolylineEntity>().at(0).layer, "0");
    EXPECT_EQ(reader.All<CQvDxfPolylineEntity>().at(0).lineName, "CONTINUOUS");
    EXPECT_EQ(reader.All<CQvDxfBlockInsertEntity>().at(0).name, "");
    // Unlike the line and the symbol, which come back with substitutes, this one doesn't come back
    // as a hatch at all.
    EXPECT_THAT(reader.All<CQvDxfHatchEntity>(), testing::IsEmpty());
}

TEST_F(DxfWriting, AShapeOfALineHasItsFontInTheFile)
{
    writer.known.lineTypes.Add(
        {"FENCE", "", ParseDxfLinePattern(std::vector<std::string>{"1", "[OKRAG]", "[?]", "-1"})});
    writer.entities = {Line(0)};
    std::get<CQvDxfPolylineEntity>(writer.entities[0]).lineName = "FENCE";
    const CQvDxfLineType* fence = WriteAndRead().Definitions().lineTypes.Find("FENCE");
    ASSERT_TRUE(fence);
    EXPECT_THAT(fence->pattern, SizeIs(3));
    // Code 340 in the line type points to the text style by its handle, so both places must carry
    // the same AD.
    EXPECT_THAT(file_.Content(), HasSubstr(Pair("340", "AD")));
    EXPECT_THAT(file_.Content(), HasSubstr(Pair("  0", "STYLE") + Pair("  5", "AD")));
}

TEST_F(DxfWriting, AnOldDrawingSurvivesAFailure)
{
    file_.PutText("old");
    class Failing : public ListWriter
    {
    public:
        using ListWriter::ListWriter;
        // Fails at the first request for an element, when WriteDxf() is already under way; the
        // message must reach the caller and the old content must stay.
        qv::Result<std::optional<CQvDxfEntity>> GetNextEntity() override { return CQvError("broken"); }
    };
    Failing failing(file_.Path(), {});
    EXPECT_EQ(failing.WriteDxf().GetMessage(), "broken");
    EXPECT_EQ(file_.Content(), "old");
    EXPECT_TRUE(ListWriter({}, {}).WriteDxf().IsError());
}

TEST_F(DxfWriting, AxesAndOriginAreThoseThatWereAskedFor)
{
    ListWriter other(file_.Path(), {qv::DxfAxes::Drawing, {1, 0}, false});
    other.entities = {Line(0)};
    ASSERT_FALSE(other.WriteDxf().IsError());
    ListReader geodetic(file_.Path());
    ASSERT_EQ(geodetic.LoadDxf().GetCode(), 0);
    // Taking off the origin (1, 0) turns (1, 2), (3, 4) into (0, 2), (2, 4). The reader assumes
    // geodetic axes and swaps them, which gives (2, 0), (4, 2).
    EXPECT_TRUE(SamePlaces(geodetic.All<CQvDxfPolylineEntity>().at(0).points, {{2, 0}, {4, 2}}));
}

TEST(DxfUnits, ColoursAndWidthsAreThoseOfTheFormat)
{
    using qv::Colour;
    EXPECT_EQ(QVGetCadColor(Colour{0}), 7);
    EXPECT_EQ(QVGetCadColor(Colour{0xFFFFFF}), 255);
    EXPECT_EQ(QVGetCadColor(Colour::FromRgb(254, 0, 0)), 1);
    EXPECT_EQ(QVAcadColor2RGB(43), Colour::FromRgb(165, 145, 82));
    EXPECT_EQ(QVAcadColor2RGB(24), Colour::FromRgb(127, 31, 0));
    EXPECT_EQ(QVAcadColor2RGB(0), qv::InheritedColour);
    // Weights are hundredths: 0.35 gives 35. Widths between the permitted weights go to a near one
    // (0.29 to 30, 0.357 to 35), 3.0 stops at the largest, 211, and -0.5 counts as 0.5, while -1.0
    // keeps its own meaning as -1.
    for (const auto& [width, weight] :
         {std::pair{0.005, 0}, {-0.5, 50}, {-1.0, -1}, {3.0, 211}, {0.35, 35}, {0.357, 35}, {0.29, 30}})
        EXPECT_EQ(GetLineWidth2Dxf(width), weight) << width;
    // The angle is turned round and counted from 90 degrees: 90 - 180 = -90, which is 270 or 3 *
    // Pi / 2, and 90 - 450 = -360, a whole turn, gives 0.
    EXPECT_NEAR(Deg2Rad(450), 0, 1e-12);
    EXPECT_NEAR(Deg2Rad(180), 3 * qv::Pi / 2, 1e-12);
}
