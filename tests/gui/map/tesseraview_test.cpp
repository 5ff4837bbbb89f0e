#include "gui/map/tesseraview.h"
#include "gui/shell/commandtable.h"
#include "gui/shell/mapcommands.h"
#include "qvcommon/files/settings.h"
#include "samplemap.h"

#include <QMenu>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QWheelEvent>

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

class TesseraView : public testing::Test
{
protected:
    void SetUp() override
    {
        const QvPoints3 square{{0, 0}, {0, 100}, {100, 100}, {100, 0}, {0, 0}};
        near = map.Add(ObjectKind::Area, 1, List({StrokeItem{square, {Colour{0xFF}, 0, {}}, 0x17}}));
        map.Add(ObjectKind::Line, 1, List({StrokeItem{{{0, 300}, {100, 300}}, {}, 0}}));
        view.resize(400, 300);
        view.SetSource(&map);
        view.show();
        view.SetView({-10, -10, 2});
        WaitUntilSharp();
    }
    void WaitUntilSharp()
    {
        QSignalSpy sharp(&view, &CTesseraView::pictureSharp);
        ASSERT_TRUE(sharp.wait(5000));
    }
    // In logical pixels, whatever the screen.
    QImage Grab()
    {
        const QImage picture = view.grab().toImage();
        return picture.size() == view.size() ? picture : picture.scaled(view.size());
    }
    void Wheel(int turn, QPointF position)
    {
        QWheelEvent event(position, view.mapToGlobal(position), {}, {0, turn}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&view, &event);
    }

    SampleMap map;
    OBJHANDLE near;
    CTesseraView view;
};

constexpr VIEW_RECORD start{-10, -10, 2};

} // namespace

TEST_F(TesseraView, ShowsTheMap)
{
    const QImage picture = Grab();
    const QPoint corner = view.MapToScreen({100, 100});
    EXPECT_EQ(picture.pixelColor(5, 5), QColor(Qt::black));
    EXPECT_GT(picture.pixelColor(corner.x() - 50, corner.y()).red(), 50);
}

TEST_F(TesseraView, KeepsTheWholeMapInSightUntilTheUserLooksElsewhere)
{
    view.ZoomAll();
    const double scale = view.GetView().scale;
    view.resize(800, 600);
    EXPECT_NEAR(view.GetView().scale, 2 * scale, 0.01);
    view.Step(0, 1);
    view.resize(400, 300);
    EXPECT_NEAR(view.GetView().scale, 2 * scale, 0.01);
}

TEST_F(TesseraView, IsSharpOnEveryScreen)
{
    SampleMap town = Town();
    CTesseraView screen;
    screen.resize(700, 450);
    screen.SetSource(&town);
    screen.SetView({corner.y - 2, corner.x - 88, 4.6});
    screen.show();
    QSignalSpy sharp(&screen, &CTesseraView::pictureSharp);
    ASSERT_TRUE(sharp.wait(5000));
    const QImage picture = screen.grab().toImage();
    Keep(picture, QStringLiteral("screen-%1.png").arg(screen.devicePixelRatioF()));
    EXPECT_EQ(picture.width(), qCeil(700 * screen.devicePixelRatioF()));
}

TEST_F(TesseraView, AMovedPictureIsThereAtOnce)
{
    const QImage before = Grab();
    view.Commands().Push({.mode = ViewMode::Pan});
    QTest::mousePress(&view, Qt::LeftButton, {}, {100, 100});
    QTest::mouseMove(&view, {140, 120});
    EXPECT_EQ(Grab().copy(40, 20, 300, 200), before.copy(0, 0, 300, 200));
    QTest::mouseRelease(&view, Qt::LeftButton, {}, {140, 120});
    EXPECT_EQ(view.GetView(), (VIEW_RECORD{-30, 0, 2}));
    EXPECT_EQ(view.Commands().Top()->mode, ViewMode::Pan);
    view.PreviousView();
    EXPECT_EQ(view.GetView(), start);
}

TEST_F(TesseraView, AnEditDrawsOnlyWhatItTouched)
{
    map.objects.clear();
    view.Refresh(map.GetWholeExtent()); // empty: nothing is drawn anew
    EXPECT_NE(Grab().pixelColor(view.MapToScreen({100, 50})), QColor(Qt::black));
    view.Refresh({0, 0, 100, 100});
    EXPECT_NE(Grab().pixelColor(view.MapToScreen({100, 50})), QColor(Qt::black)); // until the new tile is there
    WaitUntilSharp();
    EXPECT_EQ(Grab().pixelColor(view.MapToScreen({100, 50})), QColor(Qt::black));
}

TEST_F(TesseraView, TheWheelKeepsThePlaceUnderThePointer)
{
    const CQvPoint2 place = view.ScreenToMap({300, 50});
    Wheel(60, {300, 50});
    EXPECT_EQ(view.GetView(), start) << "half a notch";
    Wheel(60, {300, 50});
    EXPECT_DOUBLE_EQ(view.GetView().scale, 3);
    EXPECT_EQ(view.MapToScreen(place), QPoint(300, 50));
    Wheel(-240, {300, 50});
    EXPECT_DOUBLE_EQ(view.GetView().scale, 3 / 2.25);
    EXPECT_EQ(view.MapToScreen(place), QPoint(300, 50));
}

TEST_F(TesseraView, ZoomsToADrawnWindowInTheMiddleOfAPick)
{
    QObject owner;
    int ends = 0;
    view.Commands().Push({.mode = ViewMode::PickObject, .owner = {&owner, {}, [&] { ++ends; }}});
    view.Commands().Push({.mode = ViewMode::ZoomWindow});
    QTest::mousePress(&view, Qt::LeftButton, {}, {100, 100});
    QTest::mouseMove(&view, {150, 150});
    QTest::mouseRelease(&view, Qt::LeftButton, {}, {150, 150}); // a slip of the hand, no second click
    QTest::mouseClick(&view, Qt::LeftButton, {}, {300, 250});
    EXPECT_DOUBLE_EQ(view.GetView().scale, 4);
    EXPECT_EQ(view.Commands().Top()->mode, ViewMode::PickObject);
    EXPECT_EQ(ends, 0);
    QTest::keyClick(&view, Qt::Key_Escape);
    EXPECT_EQ(view.Commands().Top(), nullptr);
    EXPECT_EQ(ends, 1);
}

TEST_F(TesseraView, AnotherWayOfPointingKeepsTheStartOfTheRubberLine)
{
    const CQvPoint2 from{5, 6};
    view.Commands().Push({.mode = ViewMode::SnapToPoint, .start = from, .shape = {{5, 6}, {7, 8}}});
    view.SetPointMode(ViewMode::SnapToNearest);
    EXPECT_EQ(view.Commands().Top()->start, from);
    EXPECT_TRUE(view.Commands().Top()->shape.empty());
}

TEST_F(TesseraView, GoesBackThroughTenViews)
{
    for (int i = 0; i < 12; ++i)
        QTest::keyClick(&view, Qt::Key_Right);
    for (int i = 0; i < 12; ++i)
        view.PreviousView();
    EXPECT_EQ(view.GetView(), (VIEW_RECORD{start.leftY + 2 * 20, start.bottomX, start.scale}));
}

TEST_F(TesseraView, AViewThatCannotBeShownGivesTheWholeMap)
{
    for (const char* text : {"0|0|0.00", "0|0", "|0|1", "0|0|401"}) {
        view.SetView(start);
        view.SetViewParamsText(text);
        EXPECT_TRUE(view.GetWindow().Contains({0, 300})) << text;
    }
    // A job is opened before its window has a size.
    CTesseraView early;
    early.SetSource(&map);
    early.SetView({5, 5, 300});
    early.resize(400, 300);
    early.show();
    EXPECT_EQ(early.GetView(), (VIEW_RECORD{5, 5, 300}));
}

TEST_F(TesseraView, SelectedObjectsAreDottedAlsoWhereNeighboursDrawTheSameSide)
{
    const auto countDots = [this] {
        const QImage picture = Grab();
        const int y = view.MapToScreen({100, 0}).y();
        int dots = 0;
        for (int x = 50; x < 150; ++x)
            dots += std::max(picture.pixelColor(x, y).red(), picture.pixelColor(x, y - 1).red()) > 100;
        return dots;
    };
    const QvPoints3 neighbour{{100, 0}, {200, 0}, {200, 100}, {100, 100}, {100, 0}};
    map.Add(ObjectKind::Area, 1, List({StrokeItem{neighbour, {Colour{0xFF}, 0, {}}, 0x17}}));
    view.Refresh();
    WaitUntilSharp();
    EXPECT_EQ(countDots(), 100);
    view.SetSelected({near});
    WaitUntilSharp();
    EXPECT_NEAR(countDots(), 50, 10);
}

TEST_F(TesseraView, WaitsForAClick)
{
    QSignalSpy modes(&view, &CTesseraView::modeChanged);
    int ended = 0;
    view.WaitForClick({}, &view, [&] { ++ended; });
    EXPECT_EQ(modes.back()[0].toString(), QStringLiteral("Naciśnij Enter lub kliknij."));
    view.ZoomIn();
    EXPECT_EQ(ended, 0);
    QTest::mouseClick(&view, Qt::LeftButton);
    QTest::mouseClick(&view, Qt::LeftButton);
    EXPECT_EQ(ended, 1);
    EXPECT_EQ(modes.back()[0].toString(), QString());
}

TEST_F(TesseraView, CommandsSwitchTheDisplay)
{
    CommandCount count;
    CommandTable table(count);
    QObject::connect(&view, &CTesseraView::documentSettingsChanged, &view, &CTesseraView::SetDocumentSettings);
    RegisterMapCommands(table, view);
    table.Run(Command::PointNames);
    table.Run(Command::ColourChanges);
    table.Run(Command::Transparency);
    EXPECT_TRUE(map.options.pointNames);
    EXPECT_TRUE(map.options.colourChanges);
    EXPECT_TRUE(ViewSettings::Load(Settings()).changeColouring.Has(ChangeColouring::On)) << "at the next start, too";
    EXPECT_TRUE(view.GetDocumentSettings().showTransparentLabels);
    table.Run(Command::Pan);
    EXPECT_EQ(view.Commands().Top()->mode, ViewMode::Pan);
    table.Run(Command::ZoomOut);
    EXPECT_EQ(view.GetView().scale, 1);
    EXPECT_EQ(view.Commands().Top(), nullptr);
}

TEST_F(TesseraView, TheMenuFitsWhatTheViewIsDoing)
{
    CommandCount count;
    CommandTable table(count);
    RegisterMapCommands(table, view);
    const auto has = [&](Command command) {
        emit view.menuRequested({});
        QMenu* menu = view.findChildren<QMenu*>().last();
        const QString wanted = table.GetAction(command)->text().remove(u'&');
        const bool found = std::ranges::any_of(
            menu->actions(), [&](const QAction* action) { return action->text().remove(u'&') == wanted; });
        delete menu;
        return found;
    };
    EXPECT_TRUE(has(Command::ObjectInfo));
    EXPECT_TRUE(has(Command::ZoomAll));
    view.Commands().Push({.mode = ViewMode::SnapToPoint});
    EXPECT_FALSE(has(Command::ObjectInfo));
    EXPECT_TRUE(has(Command::PickNearest));
}

TEST(ViewSettings, ComeBackAndReadOlderColours)
{
    const QTemporaryDir folder;
    Settings store(std::filesystem::path(folder.path().toStdString()) / "view.ini");
    EXPECT_EQ(ViewSettings::Load(store).background, Colour{0});

    ViewSettings settings;
    settings.background = {0x102030};
    settings.font = QFont(QStringLiteral("Liberation Serif"), 9);
    settings.changeColouring = ChangeColouring::On | ChangeColouring::Removed;
    settings.original = {0x123456};
    settings.SaveChanges({}, store);
    const ViewSettings loaded = ViewSettings::Load(store);
    EXPECT_EQ(loaded.background, settings.background);
    EXPECT_EQ(loaded.font, settings.font);
    EXPECT_EQ(loaded.changeColouring, settings.changeColouring);
    EXPECT_EQ(loaded.original, settings.original);

    const std::array<std::uint32_t, 4> older{1, 2, 3, 4};
    store.SetBytes("Settings", "ChngColorParam", std::as_bytes(std::span(older)));
    EXPECT_EQ(ViewSettings::Load(store).removed, Colour{4});
    EXPECT_EQ(ViewSettings::Load(store).original, Colour{0xC0C0C0});
}
