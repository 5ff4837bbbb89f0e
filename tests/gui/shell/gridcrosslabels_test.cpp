/*
 * Draws the lines of a grid cross into the sheet frame layer, toggles coordinate labels for the
 * first of them and reads back the texts that the drawing then holds. A first toggle adds the two
 * labels and a second takes them away. The fixed text measure keeps the expected positions
 * independent of installed fonts.
 */
#include "core/presentation/objectpresentation.h"
#include "gui/shell/documentdrawing.h"
#include "gui/shell/gridcrosslabels.h"
#include "qvcommon/geometry/angles.h"
#include "shellfixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A text of four characters at height 0.9 is 4 * 0.9 / 2 = 1.8 wide.
struct LettersOfHalfTheirHeight : qv::TextMeasure
{
    double Width(std::string_view text, double height) const override { return double(text.size()) * height / 2; }
};

using Line = std::pair<CQvPoint2, CQvPoint2>;

// Around (1000, 2000); the arms are 5 m long.
struct Labelling : testing::Test
{
    void Draw(const std::vector<Line>& lines)
    {
        // Clears the lines of the case before, so that the front element belongs to the new set.
        qv::RemoveLayerFromDrawing(document, qv::SheetFrameLayer);
        for (const auto& [from, to] : lines)
            qv::AddToDrawing(document, qv::SheetFrameLayer, CPrimPolyline{{colour}, {CQvPoint3(from), CQvPoint3(to)}});
    }
    std::vector<std::string> Toggle()
    {
        const JobDrawing& drawing = document.Database().Drawing();
        // Taken as a copy, because the toggle changes the very drawing that Find points into.
        const JobDrawing::Element first = *drawing.Find(drawing.Elements().front());
        qv::ToggleGridCrossLabels(document, measure, std::get<CPrimPolyline>(first));
        std::vector<std::string> texts;
        for (const PRIMHANDLE handle : drawing.Elements())
            if (const auto* text = std::get_if<CPrimText>(drawing.Find(handle)))
                texts.push_back(text->text);
        return texts;
    }

    const qv::Colour colour{0x7C00A5};
    const LettersOfHalfTheirHeight measure;
    qv::test::OwnSettings settings;
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
};

} // namespace

TEST_F(Labelling, CoordinatesComeAndGoBesideTheCross)
{
    // The first coordinate grows to the north, so the line called north varies the first number
    // and keeps the second at 2000.
    const Line north{{995, 2000}, {1005, 2000}}, east{{1000, 1995}, {1000, 2005}};
    const Line southHalf{{995, 2000}, {1000, 2000}}, northHalf{{1005, 2000}, {1000, 2000}};
    const Line westHalf{{1000, 2000}, {1000, 1995}}, eastHalf{{1000, 2000}, {1000, 2005}};
    const Line farOff{{1095, 2000}, {1105, 2000}};
    // One cross in four shapes: two whole lines with a stranger 100 m away, four halves, a mix
    // with one line drawn twice in opposite directions, and a corner of two halves.
    for (const std::vector<Line>& lines : {std::vector<Line>{north, east, farOff},
                                           {southHalf, northHalf, westHalf, eastHalf},
                                           {southHalf, east, northHalf, {east.second, east.first}},
                                           {southHalf, eastHalf}}) {
        Draw(lines);
        EXPECT_THAT(Toggle(), ElementsAre("2000", "1000"));
        EXPECT_THAT(Toggle(), IsEmpty());
    }
    // One direction makes no cross, and neither does a second line that begins 1 m beside the
    // first.
    for (const std::vector<Line>& lines : {std::vector<Line>{north}, {north, {{1000, 2001}, {1000, 2005}}}}) {
        Draw(lines);
        EXPECT_THAT(Toggle(), IsEmpty());
    }
}

TEST_F(Labelling, LabelsStandAlongTheArms)
{
    Draw({{{995.5, 2000.5}, {1005.5, 2000.5}}, {{1000.5, 1995.5}, {1000.5, 2005.5}}});
    // Halves go up: 2000.5 gives 2001 and 1000.5 gives 1001, where rounding to even would give
    // 2000 and 1000.
    EXPECT_THAT(Toggle(), ElementsAre("2001", "1001"));
    const JobDrawing& drawing = document.Database().Drawing();
    const auto& easting = std::get<CPrimText>(*drawing.Find({PRIMHANDLE::Kind::Text, 0}));
    const auto& northing = std::get<CPrimText>(*drawing.Find({PRIMHANDLE::Kind::Text, 1}));
    EXPECT_NEAR(easting.height, 0.9, 1e-9); // at 1:500
    // Measured from the centre (1000.5, 2000.5), this label is shifted by +0.207 and -0.207, the
    // other by -0.207 and +0.207, so they lie in opposite quarters.
    EXPECT_NEAR(easting.position.x, 1000.707, 1e-9);
    EXPECT_NEAR(easting.position.y, 2000.293, 1e-9);
    EXPECT_NEAR(easting.angle, qv::Pi, 1e-6);
    EXPECT_NEAR(northing.position.x, 1000.293, 1e-9);
    EXPECT_NEAR(northing.position.y, 2000.707, 1e-9);
    EXPECT_NEAR(northing.angle, qv::Pi / 2, 1e-6);
    EXPECT_EQ(northing.colour, colour);
    EXPECT_TRUE(document.IsModified());
}
