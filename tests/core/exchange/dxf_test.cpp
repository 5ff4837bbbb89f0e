// Drawings of a job, and drawings laid under its map.
#include "core/attributes/attributes.h"
#include "core/exchange/dxf/dxfexport.h"
#include "core/exchange/dxf/dxfimport.h"
#include "core/exchange/dxf/dxfitems.h"
#include "core/exchange/jobfiles.h"
#include "core/presentation/placementedits.h"
#include "jobfixture.h"
#include "qvcommon/dxf/dxfimportmngr.h"
#include "qvcommon/dxf/dxfoutput.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>
#include <set>

using testing::SizeIs;

namespace {

class EvenLetters : public qv::TextMeasure
{
public:
    double Width(std::string_view text, double height) const override
    {
        return 0.6 * height * static_cast<double>(text.size());
    }
};

// Counts what stands on each layer.
class LayerCounter : public CQvDxfImportMngr
{
public:
    using CQvDxfImportMngr::CQvDxfImportMngr;
    using CQvDxfImportMngr::Definitions;
    std::multiset<std::string> lines, fills, texts, symbols;
    double highestSymbol = 0;

protected:
    static CQvError Count(std::multiset<std::string>& layers, const CQvDxfGraphEntity& entity)
    {
        layers.insert(entity.layer);
        return {};
    }
    CQvError ImportAreaEntity(const CQvDxfAreaEntity&) override { return {}; }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity& hatch) override { return Count(fills, hatch); }
    CQvError ImportTextEntity(const CQvDxfTextEntity& text) override { return Count(texts, text); }
    CQvError ImportPolylineEntity(const CQvDxfPolylineEntity& line) override { return Count(lines, line); }
    CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity& insert) override
    {
        highestSymbol = std::max(highestSymbol, insert.position.z);
        return Count(symbols, insert);
    }
};

class DxfTest : public JobTest
{
protected:
    std::vector<OBJHANDLE> FillJob()
    {
        MapObject stone(*codes->GetCodeByName("GEPPGD"), {5700000, 6500000});
        static_cast<void>(SetAttrValue(database, stone, "_number", "12"));
        const OBJHANDLE corner = database.AddObject(stone);
        MapObject parcel = Shape("GESDZI", {corner, AddCorner(5700050, 6500000), AddCorner(5700050, 6500040), corner});
        static_cast<void>(SetAttrValue(database, parcel, "_number", "17/3"));
        return {corner, database.AddObject(parcel)};
    }

    CQvError Export(std::span<const OBJHANDLE> objects, const qv::DxfExportOptions& options = {})
    {
        return qv::ExportDxf(database, objects, path, options, EvenLetters(), host);
    }

    qv::Result<qv::DxfImportReport> Import(std::string_view pairs)
    {
        qv::DxfOutput out;
        out.Pairs(pairs);
        EXPECT_FALSE(qv::WriteWholeFile(path, out.GetText()).IsError());
        return qv::ImportDxf(database, path, host);
    }

    template <typename Element>
    std::vector<Element> Drawn() const
    {
        std::vector<Element> all;
        for (const PRIMHANDLE handle : database.Drawing().Elements())
            if (const auto* element = std::get_if<Element>(database.Drawing().Find(handle)))
                all.push_back(*element);
        return all;
    }

    std::filesystem::path path = folder / "a.dxf";
};

} // namespace

TEST_F(DxfTest, EveryCodeHasItsLayers)
{
    const std::vector<OBJHANDLE> objects = FillJob();
    codes->GetSettings(codes->GetCodeByName("GEPPGD"))->visible = false;
    ASSERT_FALSE(Export(objects).IsError());
    LayerCounter drawing(path);
    ASSERT_EQ(drawing.LoadDxf().GetCode(), 0);
    EXPECT_EQ(drawing.lines.count("GESDZI"), 1U);
    EXPECT_EQ(drawing.symbols.count("GEPPGD"), 1U);
    EXPECT_EQ(drawing.texts.count("GESDZI_O"), 1U);
    EXPECT_EQ(drawing.fills.count("GESDZI_O"), 1U); // hides what lies below the label
    EXPECT_EQ(drawing.Definitions().layers.Find("GESDZI")->colour, codes->GetCodeByName("GESDZI")->settings.colour);
    EXPECT_FALSE(drawing.Definitions().layers.Find("GESDZI")->isOff);
    EXPECT_TRUE(drawing.Definitions().layers.Find("GEPPGD")->isOff);

    qv::DxfExportOptions official;
    official.usesRegulationNames = official.transparentObjects = official.transparentLabels = true;
    ASSERT_FALSE(Export(objects, official).IsError());
    LayerCounter other(path);
    ASSERT_EQ(other.LoadDxf().GetCode(), 0);
    const std::string name = codes->GetCodeByName("GESDZI")->additionalCodes.at(0).code;
    EXPECT_EQ(other.lines.count(name), 1U);
    EXPECT_EQ(other.texts.count(name + "_O"), 1U);
    EXPECT_THAT(other.fills, testing::IsEmpty());
}

TEST_F(DxfTest, LabelsStandWhereTheMapHasThem)
{
    const std::vector<OBJHANDLE> objects = FillJob();
    std::vector<OBJDESCSTC> labels = qv::BuildPresentation(database, *database.GetObjectByHandle(objects[1])).labels;
    labels.at(0).position = {5700021, 6500999};
    ASSERT_FALSE(Export(objects, {.arrangedLabels = {{objects[1], labels}}}).IsError());
    std::string drawing;
    ASSERT_FALSE(qv::ReadWholeFile(path, drawing).IsError());
    EXPECT_THAT(drawing, testing::HasSubstr("6500999"));
}

TEST_F(DxfTest, SymbolsLieAboveTheirCodeAsFarAsTheCodeSetSays)
{
    const std::vector<OBJHANDLE> objects = FillJob();
    const CodePresentation& look = codes->GetCodeByName("GEPPGD")->presentation;
    const_cast<CODEPRIMITIVESTC&>(look.primitives.at(0)).parameter = 5;
    ASSERT_FALSE(Export(objects).IsError());
    LayerCounter drawing(path);
    ASSERT_EQ(drawing.LoadDxf().GetCode(), 0);
    EXPECT_NEAR(drawing.highestSymbol, (look.drawingOrder + 5) / 100.0, 1e-9);
}

TEST_F(DxfTest, HiddenLabelsLieOnALayerThatIsOff)
{
    const std::vector<OBJHANDLE> objects = FillJob();
    const CODESTC* code = codes->GetCodeByName("GESDZI");
    const auto show = [&](bool isShown) {
        codes->GetSettings(code)->descriptionsVisible = isShown;
        codes->ApplyDescriptionVisibility(code);
    };
    const auto exported = [&] {
        show(false);
        EXPECT_FALSE(Export(objects).IsError());
        auto drawing = std::make_unique<LayerCounter>(path);
        EXPECT_EQ(drawing->LoadDxf().GetCode(), 0);
        return drawing;
    };
    EXPECT_FALSE(exported()->Definitions().layers.Find("GESDZI_O")) << "the code places none";

    show(true);
    const auto labels = qv::BuildPresentation(database, *database.GetObjectByHandle(objects[1])).labels;
    ASSERT_FALSE(SetDescPosition(database, objects[1], labels.at(0), {5700021, 6500010}).IsError());
    const auto placed = exported();
    EXPECT_EQ(placed->texts.count("GESDZI_O"), 1U);
    EXPECT_TRUE(placed->Definitions().layers.Find("GESDZI_O")->isOff);

    database.SetObjectFlags(objects[1], {}, ObjectFlag::EdgeLengths);
    const auto measured = exported();
    EXPECT_EQ(measured->texts.count("GESDZI_O"), 4U);
    EXPECT_FALSE(measured->Definitions().layers.Find("GESDZI_O")->isOff);
}

TEST_F(DxfTest, AStoppedExportLeavesNoFile)
{
    const std::vector<OBJHANDLE> objects = FillJob();
    ImpatientHost impatient(0);
    EXPECT_TRUE(qv::ExportDxf(database, objects, path, {}, EvenLetters(), impatient).IsCancelled());
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(DxfTest, ADrawingLiesUnderTheMapOnItsOwnLayers)
{
    const auto [report, error] =
        Import("0 SECTION|2 TABLES|0 TABLE|2 LTYPE|0 LTYPE|2 Dashed|70 0|49 0.5|49 0|49 -0.25|0 ENDTAB|"
               "0 TABLE|2 LAYER|0 LAYER|2 Road|62 1|6 dashed|370 35|70 0|0 ENDTAB|0 ENDSEC|"
               "0 SECTION|2 BLOCKS|0 BLOCK|2 tree|10 0|20 0|0 LINE|62 0|10 0|20 0|11 1|21 0|0 ENDBLK|0 ENDSEC|"
               "0 SECTION|2 ENTITIES|0 LINE|8 Road|10 1|20 2|11 3|21 4|0 LINE|8 Road|48 0.5|10 1|20 2|11 3|21 4|"
               "0 TEXT|8 0|10 1|20 2|40 3|1 a|72 4|0 INSERT|8 0|2 Tree|10 1|20 2|41 2|42 3|0 POINT|8 0|10 1e20|20 1|"
               "0 SOLID|8 0|10 0|20 0|11 1|21 0|12 0|22 1|0 ENDSEC|0 EOF");
    ASSERT_EQ(error.GetCode(), 0) << error.GetMessage();
    EXPECT_EQ(report.added, 4U);
    EXPECT_EQ(report.misplaced, 1U);

    const auto lines = Drawn<CPrimPolyline>();
    ASSERT_THAT(lines, SizeIs(2));
    EXPECT_EQ(lines[0].layer->name, "DXF_Road");
    EXPECT_EQ(lines[0].colour, qv::Colour::FromRgb(255, 0, 0));
    EXPECT_EQ(lines[0].width, 0.35);
    EXPECT_EQ(lines[0].pattern->dashes, (std::vector{0.5, 0.01, 0.01, 0.25}));
    EXPECT_EQ(lines[1].pattern->name, "DASHED_50");
    EXPECT_EQ(Drawn<CPrimText>().at(0).horizontalAlignment, 2);
    const CPrimBlock tree = Drawn<CPrimBlock>().at(0);
    EXPECT_EQ(tree.block->size, 1);
    EXPECT_EQ(std::pair(tree.scaleX, tree.scaleY), std::pair(2., 3.));

    const std::string font;
    std::deque<CQvDxfEntity> written;
    qv::DxfLineTypes types;
    qv::DxfItemConverter(written, types, font)
        .Add(qv::SymbolItem{tree.block, tree.position, 0, tree.scaleX, tree.scaleY}, {});
    const auto& insert = std::get<CQvDxfBlockInsertEntity>(written.at(0));
    EXPECT_EQ(std::pair(insert.xFactor, insert.yFactor), std::pair(2., 3.));
}

TEST_F(DxfTest, EveryLineOfATextIsReadable)
{
    const std::string letters(70, 'a');
    static_cast<void>(Import("0 SECTION|2 BLOCKS|0 BLOCK|2 Drain|10 0|20 0|0 TEXT|10 1|20 0|40 2|1 k|0 ENDBLK|0 ENDSEC|"
                             "0 SECTION|2 ENTITIES|0 MTEXT|10 10|20 20|40 3|71 7|1 upper\\Plower|"
                             "0 TEXT|10 30|20 20|40 3|1 b " +
                             letters + "|0 INSERT|2 Drain|10 50|20 20|41 -1|0 ENDSEC"));
    const auto texts = Drawn<CPrimText>();
    ASSERT_THAT(texts, SizeIs(6));
    EXPECT_EQ(texts[0].text, "upper");
    EXPECT_NEAR(texts[0].position.x, 25, 1e-9); // the lowest line stands at the place of the text
    EXPECT_NEAR(texts[1].position.x, 20, 1e-9);
    EXPECT_EQ(texts[2].text + texts[3].text + texts[4].text, "b" + letters);
    // Mirrored with its block, it ends where it would begin.
    EXPECT_EQ(texts[5].text, "k");
    EXPECT_NEAR(texts[5].position.y, 49, 1e-9);
    EXPECT_NEAR(texts[5].angle, qv::Pi / 2, 1e-9);
    EXPECT_EQ(texts[5].horizontalAlignment, 3);
}

// Whoever lays a drawing under the map must not find out at the end of the day that the job cannot be saved.
TEST_F(DxfTest, AJobWithAnyDrawingCanBeSaved)
{
    std::string contourLine = "0 LWPOLYLINE|90 40000", map = "0 BLOCK|2 Map|10 0|20 0";
    for (int i = 0; i < 40000; ++i)
        contourLine += "|10 " + std::to_string(i) + "|20 " + std::to_string(i % 7);
    for (int i = 0; i < 66000; ++i)
        map += "|0 LINE|10 0|20 0|11 1|21 " + std::to_string(i);
    const auto imported = Import(
        "0 SECTION|2 TABLES|0 TABLE|2 LTYPE|0 LTYPE|2 ISO|70 0|49 12|49 -3|0 ENDTAB|0 ENDSEC|"
        "0 SECTION|2 BLOCKS|0 BLOCK|2 Frame|10 0|20 0|0 TEXT|10 1|20 0|40 500|1 k|0 ENDBLK|"
        "0 BLOCK|2 Ray|10 0|20 0|0 LINE|10 0|20 0|11 1e9|21 0|0 ENDBLK|" +
        map + "|0 ENDBLK|0 ENDSEC|0 SECTION|2 ENTITIES|0 LINE|6 ISO|48 100|10 1|20 2|11 3|21 4|" +
        "0 INSERT|2 Frame|10 50|20 20|" + contourLine + "|0 INSERT|2 Map|10 0|20 0|0 INSERT|2 Ray|10 0|20 0|0 ENDSEC");
    EXPECT_EQ(imported.value.faulty, 2U);
    const auto lines = Drawn<CPrimPolyline>();
    ASSERT_THAT(lines, SizeIs(3));
    EXPECT_EQ(lines[1].points.back(), lines[2].points.front());
    EXPECT_EQ(lines[1].points.size() + lines[2].points.size(), 40001U);
    const CQvError error = qv::SaveJobFile(database, folder / "a.pqf", {}, host);
    EXPECT_FALSE(error.IsError()) << error.GetMessage();
}

TEST_F(DxfTest, DrawingsMayCallDifferentThingsAlike)
{
    const auto draw = [this](const std::string& end) {
        static_cast<void>(Import("0 SECTION|2 TABLES|0 TABLE|2 LTYPE|0 LTYPE|2 DASHED|70 0|49 " + end +
                                 "|49 -1|0 ENDTAB|0 ENDSEC|" +
                                 "0 SECTION|2 BLOCKS|0 BLOCK|2 *U1|10 0|20 0|0 LINE|10 0|20 0|11 " + end +
                                 "|21 0|0 ENDBLK|0 ENDSEC|0 SECTION|2 ENTITIES|0 INSERT|2 *U1|10 10|20 20|" +
                                 "0 LINE|6 DASHED|10 1|20 2|11 3|21 4|0 ENDSEC"));
    };
    for (const char* end : {"2", "3", "3"})
        draw(end);
    const auto blocks = Drawn<CPrimBlock>();
    ASSERT_THAT(blocks, SizeIs(3));
    EXPECT_EQ(blocks[0].block->size, 2);
    EXPECT_EQ(blocks[1].block->size, 3);
    EXPECT_EQ(blocks[2].block, blocks[1].block);
    const auto lines = Drawn<CPrimPolyline>();
    EXPECT_EQ(lines.at(1).pattern->dashes[0], 3);
    EXPECT_EQ(lines.at(2).pattern, lines[1].pattern);
}

// A manhole of the drawing is as large as it is, whatever the code set draws under that name.
TEST_F(DxfTest, ABlockKeepsItsFormBesideSymbolsOfTheCodeSet)
{
    ASSERT_NE(codes->GetScaleSymbolDef("STUDNIA"), nullptr);
    static_cast<void>(
        Import("0 SECTION|2 BLOCKS|0 BLOCK|2 Studnia|10 0|20 0|0 LINE|10 0|20 0|11 1|21 0|0 ENDBLK|0 ENDSEC|"
               "0 SECTION|2 ENTITIES|0 INSERT|2 STUDNIA|10 5700010|20 6500020|0 ENDSEC"));
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "a.pqf", {}, host).IsError());
    const qv::OpenedJob opened = Open(folder / "a.pqf");
    ASSERT_TRUE(opened.complete) << opened.error.GetMessageExt();
    for (const JobDrawing* drawing : {&database.Drawing(), &opened.database->Drawing()}) {
        ASSERT_THAT(drawing->Elements(), SizeIs(1));
        EXPECT_EQ(std::get<CPrimBlock>(*drawing->Find(drawing->Elements()[0])).block->size, 1);
    }
}

TEST_F(DxfTest, WhatWasReadBeforeAStopStays)
{
    const std::string lines = "0 SECTION|2 ENTITIES|0 LINE|8 A|10 1|20 2|11 3|21 4|0 INSERT|8 A|2 nowhere|10 1|20 1|"
                              "0 LINE|8 B|10 1|20 2|11 3|21 4|0 ENDSEC";
    // A sign stands in the place of an unknown block.
    const qv::DxfImportReport whole = Import(lines).value;
    EXPECT_EQ(whole.added, 3U);
    EXPECT_EQ(whole.faulty, 1U);
    EXPECT_EQ(Drawn<CPrimBlock>().at(0).block->name, "UNKNOWN");

    const std::size_t before = database.Drawing().Elements().size();
    ImpatientHost impatient(3);
    const auto [stopped, error] = qv::ImportDxf(database, path, impatient);
    EXPECT_TRUE(error.IsCancelled());
    EXPECT_EQ(stopped.added, 1U);
    EXPECT_EQ(database.Drawing().Elements().size(), before + 1);

    ImpatientHost strict(100); // says that reading is to stop at the first faulty element
    EXPECT_EQ(qv::ImportDxf(database, path, strict).value.added, 2U);

    EXPECT_TRUE(Import("0 SECTION|2 TABLES|0 TABLE|2 LAYER").IsError());
    EXPECT_EQ(database.Drawing().Elements().size(), before + 3);
}

TEST_F(DxfTest, LayersChangeAllAtOnce)
{
    static_cast<void>(
        Import("0 SECTION|2 ENTITIES|0 LINE|8 A|62 1|10 1|20 2|11 3|21 4|0 LINE|8 B|62 3|10 1|20 2|11 3|21 4|"
               "0 LINE|8 C|62 5|10 1|20 2|11 3|21 4|0 ENDSEC"));
    qv::DxfLayers layers(database);
    ASSERT_THAT(layers.GetRows(), SizeIs(3));
    EXPECT_EQ(layers.GetRows()[1].ShownName(), "B");
    EXPECT_FALSE(layers.IsChanged());
    const std::size_t both[] = {0, 1}, first[] = {0}, third[] = {2};
    EXPECT_EQ(layers.CommonColour(both), qv::Colour{0});
    EXPECT_EQ(layers.CommonColour(first), qv::Colour::FromRgb(255, 0, 0));
    layers.ToggleRemoval(first);
    layers.SetColour(both, qv::Colour{0x123456}); // the removed one is left out
    layers.SetVisible(third, false);
    EXPECT_EQ(layers.GetRows()[0].colour, qv::Colour::FromRgb(255, 0, 0));
    EXPECT_THAT(Drawn<CPrimPolyline>(), SizeIs(3));

    EXPECT_THAT(layers.Apply(database), SizeIs(3));
    const auto lines = Drawn<CPrimPolyline>();
    ASSERT_THAT(lines, SizeIs(2));
    EXPECT_EQ(lines[0].colour, qv::Colour{0x123456});
    EXPECT_FALSE(lines[1].layer->visible);
    EXPECT_THAT(database.Drawing().Layers(), SizeIs(2));
}

TEST_F(DxfTest, OneStrayPointComesInAndDoesNotCarryTheMapAway)
{
    std::string drawing =
        "0 SECTION|2 ENTITIES|0 POINT|10 0|20 0|0 DIMENSION|10 6500000|20 5700000|0 VIEWPORT|10 0|20 0";
    for (int i = 0; i < 10; ++i)
        drawing += "|0 LINE|10 6500000|20 5700000|11 " + std::to_string(6500010 + i) + "|21 5700000";
    // A fill without any mark of its boundary.
    drawing +=
        "|0 HATCH|2 SOLID|91 1|92 0|93 3|72 1|10 0|20 0|11 9|21 0|72 1|10 9|20 0|11 9|21 9|72 1|10 9|20 9|11 0|21 0";
    const qv::DxfImportReport report = Import(drawing + "|0 ENDSEC").value;
    EXPECT_EQ(std::tuple(report.added, report.fills, report.faulty), std::tuple(11U, 1U, 0U));
    EXPECT_EQ(report.leftOut, (std::map<std::string, std::size_t>{{"DIMENSION", 1}}));
    EXPECT_EQ(report.extent.minX, 5700000);
}

TEST_F(DxfTest, ATextBetweenTwoPointsFollowsThem)
{
    static_cast<void>(Import("0 SECTION|2 ENTITIES|0 TEXT|10 0|20 0|11 10|21 10|40 2|1 a|72 5|0 ENDSEC"));
    const CPrimText text = Drawn<CPrimText>().at(0);
    EXPECT_NEAR(text.angle, qv::Pi / 4, 1e-9);
    EXPECT_EQ(text.position, (CQvPoint2{5, 5}));
    EXPECT_EQ(text.horizontalAlignment, 2);
}
