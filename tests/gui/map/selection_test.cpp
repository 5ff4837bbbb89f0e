#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "gui/map/highlight.h"
#include "gui/map/selection.h"
#include "qvcommon/files/paths.h"
#include "samplemap.h"

#include <QSignalSpy>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// A parcel with a house and a pipe through both; the address stands beside its point.
class Selection : public testing::Test
{
protected:
    Selection()
    {
        parcel = AddObject("GESDZI", {{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}});
        house = AddObject("GESBUD", {{20, 20}, {40, 20}, {40, 40}, {20, 40}, {20, 20}});
        pipe = AddObject("BOLOGT", {{30, -10}, {30, 110}});
        address = database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), {80, 80}));
        DisplayList sign = List({FigureItem{Figure::TinyCross, {80, 80}, {}, false}});
        TextItem text;
        text.text = "ul. Polna 5";
        text.position = {80, 85};
        text.height = 2;
        sign.labels = {text};
        Show(address, sign);
    }

    OBJHANDLE AddObject(const char* code, const QvPoints2& outline, const ItemPen& pen = {})
    {
        MapObject object(*codes->GetCodeByName(code));
        QvPoints3 points;
        for (const CQvPoint2& point : outline) {
            object.EditParts().visible.push_back({database.AddVertexPoint(point).Index(), {}});
            points.emplace_back(point);
        }
        const OBJHANDLE handle = database.AddObject(object);
        Show(handle, List({StrokeItem{points, pen, 0x17}}));
        return handle;
    }
    void Show(OBJHANDLE handle, DisplayList list) { map.Add(handle.Kind(), 1, std::move(list), handle); }
    std::vector<OBJHANDLE> Select(const AreaSelection& selection)
    {
        return SelectInRect(map, database, style, selection);
    }
    std::vector<OBJHANDLE> Click(double x, double y, AreaSelection selection = {})
    {
        selection.window = {x - 1, y - 1, x + 1, y + 1};
        selection.single = true;
        return Select(selection);
    }

    static std::unique_ptr<CGCodeRegister> LoadRegister()
    {
        SilentHost host;
        return std::move(CGCodeRegister::Load(DataFolder() / "System_cfg/Demo/QvOrvex.ini", {}, host).value);
    }
    std::unique_ptr<CGCodeRegister> codes = LoadRegister();
    CGDatabase database{*codes};
    SampleMap map;
    MapStyle style = PlainStyle();
    OBJHANDLE parcel, house, pipe, address;
};

} // namespace

TEST_F(Selection, AClickTakesWhatIsMeant)
{
    EXPECT_THAT(Click(80, 80), ElementsAre(address)) << "the sign, not the parcel around it";
    EXPECT_THAT(Click(81, 95), ElementsAre(address)) << "its label";
    EXPECT_THAT(Click(30, 60), ElementsAre(pipe));
    EXPECT_THAT(Click(30, 20), UnorderedElementsAre(pipe, house));
    EXPECT_THAT(Click(60, 60), ElementsAre(parcel)) << "far from every line";
    EXPECT_THAT(Click(25, 25), UnorderedElementsAre(parcel, house));
    EXPECT_THAT(Click(150, 150), IsEmpty());
}

TEST_F(Selection, ASignTellsOfWhatItStandsFor)
{
    const def_symbol tree{"TREE", 2, {-1, -1}, {1, 1}, {{InheritedColour, -1, {{-1, 0}, {1, 0}}}}, {}, {}};
    const auto addWith = [&](bool isSign, double north) {
        SymbolItem item{&tree, {north, 60}};
        item.isSign = isSign;
        const OBJHANDLE area = AddObject("GESBUD", {{north, 50}, {north + 20, 50}, {north + 20, 70}, {north, 50}});
        Show(area, List({StrokeItem{{{north, 50}, {north, 70}}, {}, 0x17}, item}));
        return area;
    };
    const OBJHANDLE wood = addWith(true, 50), fence = addWith(false, 90);
    AddObject("BOLOGT", {{50, 40}, {50, 80}});
    const OBJHANDLE pipe = AddObject("BOLOGT", {{90, 40}, {90, 80}});
    EXPECT_THAT(Click(50, 60), ElementsAre(wood)) << "not the pipe below it";
    EXPECT_THAT(Click(90, 60), UnorderedElementsAre(fence, pipe)) << "one of a row is part of the outline";
}

TEST_F(Selection, ARemovedObjectIsMeantOnlyWhereItIsDrawn)
{
    MapObject demolished(*codes->GetCodeByName("GESBUD"));
    for (const CQvPoint2& corner : {CQvPoint2{50, 50}, {70, 50}, {70, 70}, {50, 50}})
        demolished.EditParts().visible.push_back({database.AddVertexPoint(corner).Index(), {}});
    for (const OBJHANDLE object : {house, database.AddObject(demolished)}) // the map has only the house
        ASSERT_FALSE(database.RemoveObject(object).IsError());
    EXPECT_THAT(Click(20, 25, {.withRemoved = true}), ElementsAre(house));
    EXPECT_THAT(Click(20, 25), ElementsAre(parcel));
    EXPECT_THAT(Click(60, 50, {.withRemoved = true}), ElementsAre(parcel)) << "the place of its former side";
}

TEST_F(Selection, AWideLineIsHitWhereverItIsDrawn)
{
    map.widestPen = 12; // millimetres, half a metre of ground each
    const OBJHANDLE wall = AddObject("BOLOGT", {{200, 0}, {240, 30}}, {.width = map.widestPen});
    // The line is 3 metres wide on each side, and the click reaches 1 metre and more.
    const auto clickBeside = [this](double metres) { return Click(220 - metres * 0.6, 15 + metres * 0.8); };
    EXPECT_THAT(clickBeside(3.5), IsEmpty()) << "all lines are thin";
    style.lineWidths = true;
    EXPECT_THAT(clickBeside(3.5), ElementsAre(wall));
    EXPECT_THAT(clickBeside(-3.5), ElementsAre(wall));
    EXPECT_THAT(clickBeside(4.8), IsEmpty());
    EXPECT_THAT(Click(242.4, 31.8), IsEmpty()) << "behind its end";
}

TEST_F(Selection, AWindowTakesAllThatItMeetsOnce)
{
    EXPECT_THAT(Select({.window = {10, 10, 90, 90}}), UnorderedElementsAre(parcel, house, pipe, address));
    EXPECT_THAT(Select({.window = {22, 22, 28, 28}}), UnorderedElementsAre(parcel, house));
}

TEST_F(Selection, AWindowOverATownTakesAllWhileTheWindowStaysAlive)
{
    constexpr int count = 21'000;
    std::vector<OBJHANDLE> points;
    for (int i = 0; i < count; ++i) {
        const CQvPoint2 place{1000.0 + i / 100, 1000.0 + i % 100};
        points.push_back(database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), place)));
        DisplayList sign = List({FigureItem{Figure::TinyCross, place, {}, false}});
        sign.extent = ExtentOf(sign);
        map.objects.push_back({{1, DrawKind::Point, points.back()}, std::make_shared<const DisplayList>(sign)});
    }
    int beats = 0;
    QTimer beat;
    QObject::connect(&beat, &QTimer::timeout, [&beats] { ++beats; });
    beat.start(0);
    EXPECT_EQ(Select({.window = {999, 999, 2000, 2000}}), points);
    EXPECT_GT(beats, 0);
}

TEST_F(Selection, FiltersByCodeAndType)
{
    EXPECT_THAT(Click(30, 20, {.codeTypes = CodeType::Line}), ElementsAre(pipe));
    EXPECT_THAT(Click(25, 25, {.codes = {codes->GetCodeByName("GESBUD")->number}}), ElementsAre(house));
    EXPECT_FALSE(database.EraseObject(house).IsError());
    EXPECT_THAT(Click(25, 25), ElementsAre(parcel));
}

TEST_F(Selection, FindsElementsOfTheDrawingOnALayer)
{
    JobDrawing drawing;
    CPrimPolyline frame;
    frame.points = {{0, 0}, {0, 10}, {10, 10}, {10, 0}};
    frame.layer = drawing.FindOrAddLayer("RAMKA");
    const PRIMHANDLE line = drawing.Add(frame);
    CPrimPoint point;
    point.position = {1, 9};
    const PRIMHANDLE cross = drawing.Add(point);
    const CQvRect corner{-1, 8, 11, 11};
    const auto find = [&](const CQvRect& window, std::string_view layer = {}) {
        return GetPrimsInRect(drawing, window, *PlainStyle().font, layer);
    };
    EXPECT_THAT(find(corner), ElementsAre(line, cross)) << "once, though three sides cross the window";
    EXPECT_THAT(find(corner, "RAMKA"), ElementsAre(line));
    EXPECT_THAT(find(corner, "ramka"), IsEmpty());
    EXPECT_THAT(find({4, 4, 6, 6}), IsEmpty());
}

TEST_F(Selection, HighlightsUntilTheUserHasLooked)
{
    CTesseraView view;
    view.resize(200, 200);
    view.show();
    view.SetView({500, 500, 1});
    const std::vector<OBJHANDLE> shown{house, OBJHANDLE(ObjectKind::Line, 999)};
    ShowObjectsAndWait(view, database, shown, Colour{0x0000FF});
    EXPECT_TRUE(view.GetWindow().Contains({30, 30}));
    const auto wall = [&] {
        const QImage picture = view.grab().toImage();
        return picture.pixelColor((QPointF(view.MapToScreen({20, 30})) * picture.devicePixelRatio()).toPoint());
    };
    EXPECT_EQ(wall(), QColor(Qt::red));
    QTest::mouseClick(&view, Qt::LeftButton);
    EXPECT_EQ(wall(), QColor(Qt::black));
}

TEST_F(Selection, TheViewMovesOnlyWhenNothingOfAShownObjectIsInSight)
{
    CTesseraView view;
    view.resize(600, 600);
    view.show();
    const auto windowAfter = [&](const CQvRect& before) {
        view.ZoomToRect(before);
        Highlight(view, database, std::array{parcel}, Colour{0x0000FF}).BringIntoView();
        return view.GetWindow();
    };
    const CQvRect corner{-5, -5, 10, 10}, inside{45, 45, 60, 60};
    EXPECT_EQ(windowAfter(corner), corner);
    const CQvRect shown = windowAfter(inside);
    EXPECT_TRUE(shown.Contains({0, 0}) && shown.Contains({100, 100}));
    const CQvRect county{5000, 5000, 9000, 9000};
    EXPECT_LT(windowAfter(county).maxX, 200) << "as large as it can be seen";
}

// A list fills the right half, and its description the left one but for the ground below it.
TEST_F(Selection, AShownObjectLiesBesideEveryWindow)
{
    CTesseraView view;
    view.resize(1000, 600);
    view.show();
    const QPoint corner = view.mapToGlobal(QPoint());
    QWidget list, description;
    list.setGeometry(QRect(corner + QPoint(500, 0), QSize(500, 600)));
    description.setGeometry(QRect(corner, QSize(500, 350)));
    list.show();
    description.show();
    view.SetView({500, 500, 1});
    Highlight(view, database, std::array{house}, Colour{0x0000FF}).BringIntoView();
    EXPECT_TRUE(QRect(0, 350, 500, 250).contains(view.MapToScreen({30, 30})));
}

TEST_F(Selection, VeryManyObjectsAreDottedUntilTheHighlightGoes)
{
    CTesseraView view;
    QSignalSpy sharp(&view, &CTesseraView::pictureSharp);
    const auto picture = [&] {
        EXPECT_TRUE(sharp.wait(20000));
        return view.grab().toImage();
    };
    view.resize(200, 200);
    view.SetSource(&map);
    view.show();
    view.ZoomToRect({0, 0, 60, 60});
    const QImage before = picture();
    const std::vector<OBJHANDLE> many(6000, house);
    std::optional<Highlight> highlight(std::in_place, view, database, many, Colour{0x0000FF});
    EXPECT_NE(picture(), before);
    highlight->BringIntoView();
    EXPECT_TRUE(view.GetWindow().Contains({30, 30}));
    highlight.reset();
    EXPECT_EQ(picture(), before);
}
