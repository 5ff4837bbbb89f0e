// The place that was meant is the place that a window gets, whatever lies beside it and however small the map is shown.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "core/presentation/mapcontent.h"
#include "gui/editing/record/recordattributesdlg.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/map/snapping.h"
#include "gui/methods/measuringline.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/services/objectlist.h"
#include "qvcommon/geometry/vectors.h"

#include <QAction>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;
using qv::ViewMode;

namespace {

// Half a centimetre, the most that one coordinate loses when Type writes it with two decimals.
constexpr double samePlace = 0.005;

// Runs the whole program on the demonstration job in a real window, so that clicks and keys pass
// through the view to the command that waits for them. Order matters among the members: settings
// and boxes are in place before the program is built and outlast it, and what ReadMap makes is
// destroyed before the program.
class Pointing : public testing::Test
{
protected:
    Pointing()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(1000, 800);
        program.Frame().show();
    }

    CGDatabase& Database() { return program.Database(); }
    CTesseraView& View() { return program.View(); }

    OBJHANDLE AddPoint(const CQvPoint2& place, const char* code = "GUPGZA")
    {
        return Database().AddObject(MapObject(*program.Document().Register().GetCodeByName(code), place));
    }
    // No scale: the whole village.
    void Show(const CQvPoint2& centre, double scale)
    {
        // x runs up the screen and y across it, so the width goes with y and the height with x.
        // The scale is in pixels for a metre: at 10, a view 800 pixels wide shows 80 m and begins
        // 40 m before centre.y.
        if (scale == 0)
            View().ZoomAll();
        else
            View().SetView({centre.y - View().width() / scale / 2, centre.x - View().height() / scale / 2, scale});
    }
    // Gives the place that was clicked.
    CQvPoint2 Click(const CQvPoint2& place)
    {
        // A mouse hits whole pixels, and at 4 pixels for a metre one of them covers 25 cm. Checks
        // must therefore use the returned place, not the one passed in.
        const QPoint pixel = View().MapToScreen(place);
        QTest::mouseClick(&View(), Qt::LeftButton, {}, pixel);
        return View().ScreenToMap(pixel);
    }
    void Type(const CQvPoint2& place)
    {
        const auto window = [this] { return program.Frame().findChild<QDialog*>(u"typePoint"_s); };
        ASSERT_TRUE(QTest::qWaitFor([&] { return window() != nullptr; }));
        window()->findChild<QLineEdit*>(u"x"_s)->setText(QString::number(place.x, 'f', 2));
        // y is still empty, so this accept has to be refused with one message and leave the window
        // open. boxes.texts must be empty on entry and is emptied again for the next caller.
        window()->accept();
        EXPECT_EQ(boxes.texts.size(), 1u) << "y is missing";
        boxes.texts.clear();
        window()->findChild<QLineEdit*>(u"y"_s)->setText(QString::number(place.y, 'f', 2));
        window()->accept();
        EXPECT_TRUE(QTest::qWaitFor([&] { return window() == nullptr; }));
    }
    CRecordDlg& NewPoint()
    {
        OpenRecord(program, {.mode = qv::RecordMode::Complete,
                             .prepared = MapObject(*program.Document().Register().GetCodeByName("GUPGZA"))});
        return *program.Frame().findChildren<CRecordDlg*>().last();
    }
    static void PickPlaceOf(CRecordDlg& record)
    {
        record.findChild<CRecordAttributesDlg*>()->findChild<QPushButton*>(u"pick"_s)->click();
    }
    std::optional<CQvPoint2> SnappedTo(ViewMode mode, const CQvPoint2& place)
    {
        // Asks Snap directly, with the view's own style and pick rectangle, and gives nothing
        // where this way finds nothing. ReadMap has to come first, because content and source are
        // null until then.
        return Snap({Database(), *content, *source, View().GetStyle()}, mode, {place, View().GetPickRect(place)});
    }
    void ReadMap()
    {
        // source is built on content, so content is made first here and declared first, to be
        // destroyed last.
        content = std::make_unique<qv::MapContent>(Database(), View().GetTextMeasure());
        source = std::make_unique<qv::ContentSource>(*content);
    }
    bool IsEnabled(Command command)
    {
        program.Commands().UpdateStates();
        return program.Commands().GetAction(command)->isEnabled();
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    std::unique_ptr<qv::MapContent> content;
    std::unique_ptr<qv::ContentSource> source;
};

} // namespace

// Six ways, four scales and four corners make 96 rounds. Typing must give the meant place itself;
// the other ways must give what Snap finds for the pixel that was hit.
TEST_F(Pointing, GivesExactlyThePlaceThatWasMeant)
{
    struct Way
    {
        Command command;
        ViewMode mode;
    };
    constexpr Way ways[] = {
        {Command::EnterXY, ViewMode::TypedPoint},    {Command::PickXY, ViewMode::FreePoint},
        {Command::PickPoint, ViewMode::SnapToPoint}, {Command::PickNearest, ViewMode::SnapToNearest},
        {Command::PickEnd, ViewMode::SnapToVertex},  {Command::PickIntersection, ViewMode::SnapToIntersection}};
    constexpr double wholeVillage = 0;
    std::vector<CQvPoint2> corners;
    for (const OBJHANDLE parcel :
         Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI")).first(4))
        corners.emplace_back(
            Database().GetVertexPoint(Database().GetLiveObject(parcel)->Parts().visible.front())->position);
    ReadMap();
    CRecordDlg& record = NewPoint();
    int given = 0;
    for (const auto& [command, mode] : ways)
        for (const double scale : {wholeVillage, 4., 12., 40.})
            for (const CQvPoint2& corner : corners) {
                // Whole centimetres, so that typing loses nothing, and about 9 cm off the corner.
                // At 40 pixels for a metre that is nearly 4 pixels aside, at 4 it is less than
                // half a pixel.
                const CQvPoint2 meant{std::round(corner.x * 100) / 100 + 0.07, std::round(corner.y * 100) / 100 - 0.06};
                Show(corner, scale);
                // Put back to zero, or a place left by the round before could pass for the answer
                // of this one.
                record.Edit().Change(qv::EditedPart::Values, [](MapObject& object) { object.position = {0, 0}; });
                PickPlaceOf(record);
                program.Commands().Run(command);
                std::optional<CQvPoint2> exact = meant;
                if (mode == ViewMode::TypedPoint)
                    Type(meant);
                else
                    exact = SnappedTo(mode, Click(meant));
                QTest::keyClick(&View(), Qt::Key_Escape);
                const CQvPoint2 got = record.Edit().Object().position;
                given += exact.has_value();
                // Where Snap found nothing, the record must still have the zero place it was given
                // above.
                EXPECT_LE(GMVectLen(exact.value_or(CQvPoint2{0, 0}), got), samePlace)
                    << static_cast<int>(mode) << " at " << scale << ": " << got.x << " " << got.y;
            }
    EXPECT_GT(given, 70); // the others have no crossing or no point there
    record.reject();
}

// A measuring line that begins on a pipe is not the pipe.
TEST_F(Pointing, TakesSidesOnlyWhenPickedSingly)
{
    // The side is 20 m by 30 m, so about 36.06 m long, and middle lies exactly on it.
    const CQvPoint2 a{5705000, 6495000}, b{5705020, 6495030}, middle{5705010, 6495015};
    MapObject pipe(*program.Document().Register().GetCodeByName("BOLOGT"));
    for (const CQvPoint2& end : {a, b})
        pipe.EditParts().visible.push_back({Database().AddVertexPoint(end).Index(), {}});
    ASSERT_TRUE(Database().AddObject(pipe));
    Show(middle, 20);
    program.Commands().Run(Command::PolarMethod);
    auto* line = program.Frame().findChild<C2PntsListCtrl*>();
    ASSERT_TRUE(line);
    const auto ask = [&](Command way) {
        line->findChild<QPushButton*>(u"pickLine"_s)->click();
        EXPECT_TRUE(IsEnabled(Command::SelectSingle));
        EXPECT_FALSE(IsEnabled(Command::SelectWindow));
        program.Commands().Run(way);
    };
    ask(Command::SelectSingle);
    Click(middle);
    ASSERT_TRUE(line->IsComplete());
    EXPECT_NEAR(line->Length(), GMVectLen(a, b), samePlace);

    // The same click on the pipe now gives its place alone, so a second one is needed. Exact
    // comparison works because Click returns the place of the pixel that was hit.
    ask(Command::PickXY);
    const CQvPoint2 from = Click(middle);
    ASSERT_TRUE(View().Commands().Top()) << "the second point is asked for";
    const CQvPoint2 to = Click({middle.x + 3, middle.y + 4});
    ASSERT_TRUE(line->IsComplete());
    EXPECT_EQ(CQvPoint2(line->GetFirstPoint()), from);
    EXPECT_EQ(CQvPoint2(line->GetSecondPoint()), to);
}

TEST_F(Pointing, AsksWhichOfSeveralPointsIsMeant)
{
    const CQvPoint2 place{5705000, 6495000};
    // 0.4 m are 4 pixels at the scale of 10: close enough for one click to meet both points, far
    // enough apart to tell which is nearer.
    const OBJHANDLE near = AddPoint(place), far = AddPoint({place.x, place.y + 0.4});
    Show(place, 10);
    CRecordDlg& record = NewPoint();
    const auto pick = [&](Command way, const CQvPoint2& at) {
        PickPlaceOf(record);
        program.Commands().Run(way);
        Click(at);
        return record.Edit().Object().position;
    };
    const CQvPoint2 nearest = Database().GetLiveObject(near)->position, other = Database().GetLiveObject(far)->position;
    EXPECT_EQ(pick(Command::PickPoint, nearest), nearest);
    EXPECT_EQ(pick(Command::PickPoint, other), other);

    // What pick returns is of no use here, since the chooser is still open. The record still has
    // the place of the other point from the pick before, so the check at the end shows that the
    // choice in the list was taken.
    pick(Command::SelectSingle, other);
    auto* chooser = program.Frame().findChild<QDialog*>(u"selectSingleObject"_s);
    ASSERT_TRUE(chooser);
    auto* list = chooser->findChild<ObjectList*>();
    EXPECT_EQ(list->GetRowCount(), 2);
    // Nothing is selected yet, so Return is answered with a message and the list stays for a
    // second try.
    QTest::keyClick(list, Qt::Key_Return);
    EXPECT_THAT(boxes.texts, testing::ElementsAre("Nie wybrano obiektu."));
    const auto row = std::ranges::find(list->GetRows(), near, &ObjectList::Row::object);
    list->SelectRow(static_cast<int>(row - list->GetRows().begin()));
    QTest::keyClick(list, Qt::Key_Return);
    EXPECT_EQ(record.Edit().Object().position, nearest);
    record.reject();
}

TEST_F(Pointing, ARemovedObjectUnderTheClickIsCalledSo)
{
    const CQvPoint2 place{5705000, 6495000};
    ASSERT_FALSE(Database().RemoveObject(AddPoint(place)).IsError());
    program.Commands().Run(Command::ColourChanges);
    Show(place, 10);
    for (const Command command : {Command::EditObject, Command::RemoveObject}) {
        program.Commands().Run(command);
        Click(place);
        EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("usunięt")));
        // ElementsAre wants exactly one message, so the next command has to start with an empty
        // list.
        boxes.texts.clear();
        QTest::keyClick(&View(), Qt::Key_Escape);
    }
}

// Only the user moves the map.
TEST_F(Pointing, TheFirstPointOfAJobLeavesTheMapWhereItIs)
{
    const std::filesystem::path codes = program.Document().Register().GetRegisterFile();
    program.Document().NewJob();
    qv::SilentHost host;
    ASSERT_FALSE(
        program.Document().ChangeRegister(std::move(CGCodeRegister::Load(codes, {}, host).value), 2).IsError());
    // One pixel is 100 m here, so the new point lies well within the view.
    Show({5705000, 6495000}, 0.01);
    const VIEW_RECORD before = View().GetView();
    ASSERT_TRUE(AddPoint({5705100, 6495000}));
    EXPECT_EQ(View().GetView(), before);
}

// Measured places have more digits than anybody reads or types.
TEST_F(Pointing, AMeasuredPointIsMetByItsCentimetres)
{
    // The third decimal is lost in typing, at most 5 mm in x and in y. The record must still get
    // the measured point itself, which is why the last comparison has no tolerance.
    const CQvPoint2 measured{5705000.115, 6495000.225};
    AddPoint(measured);
    CRecordDlg& record = NewPoint();
    PickPlaceOf(record);
    program.Commands().Run(Command::EnterXY);
    Type(measured); // rounded
    EXPECT_EQ(record.Edit().Object().position, measured);
    record.reject();
}

TEST_F(Pointing, AMistypedPlaceIsMendedAndNotTypedAnew)
{
    const CQvPoint2 corner =
        Database()
            .GetVertexPoint(
                Database()
                    .GetLiveObject(
                        Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI")).front())
                    ->Parts()
                    .visible.front())
            ->position;
    program.Commands().Run(Command::RemovePoint);
    program.Commands().Run(Command::EnterXY);
    const auto window = [this] { return program.Frame().findChild<QDialog*>(u"typePoint"_s); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return window() != nullptr; }));
    const auto type = [&](const QString& field, double value) {
        window()->findChild<QLineEdit*>(field)->setText(QString::number(value, 'f', 2));
    };
    type(u"x"_s, corner.x + 0.1);
    type(u"y"_s, corner.y);
    window()->accept();
    QCoreApplication::processEvents();
    ASSERT_TRUE(window() && window()->isVisible());
    // y stays as it was typed, so correcting x alone has to be enough.
    type(u"x"_s, corner.x);
    window()->accept();
    EXPECT_TRUE(program.Frame().findChild<QDialog*>(u"removePoint"_s));
}

// Who is asked for points and places in turn does not change the way each time.
TEST_F(Pointing, GoesOnInTheWayOfItsKindOfQuestion)
{
    // Starts a question and gives the mode it waits in, without answering it. The coroutine lambda
    // captures nothing: map and asked are parameters, copied into its frame, and so outlive the
    // lambda, which is gone after this statement.
    const auto modeOf = [this](const auto& question) {
        [](qv::MapAsker map, auto asked) -> qv::MapSteps { co_await asked(map); }(qv::MapAsker(program), question);
        return View().Commands().Top()->mode;
    };
    const auto place = [](const qv::MapAsker& map) { return map.PickPlace({.prompt = u"Wskaż XY:"_s}); };
    const auto point = [](const qv::MapAsker& map) { return map.PickPoint({.prompt = u"Wskaż punkt:"_s}); };
    const auto there = [](const qv::MapAsker& map) {
        return map.PickPoint({.prompt = u"Wskaż punkt do odjęcia:"_s, .takesPlaces = false});
    };
    // Places begin with a free click and points with picking an object. A way chosen in answer is
    // then kept for its own kind: PickEnd comes back for the next place, PickPoint for the next
    // point.
    EXPECT_EQ(modeOf(place), ViewMode::FreePoint);
    EXPECT_FALSE(IsEnabled(Command::SelectSingle));
    program.Commands().Run(Command::PickEnd);
    EXPECT_EQ(modeOf(point), ViewMode::PickObject);
    program.Commands().Run(Command::PickPoint);
    EXPECT_EQ(modeOf(there), ViewMode::PickObject);
    program.Commands().Run(Command::PickXY);
    EXPECT_EQ(modeOf(place), ViewMode::SnapToVertex);
    EXPECT_EQ(modeOf(point), ViewMode::SnapToPoint);
    EXPECT_EQ(modeOf(there), ViewMode::PickObject) << "no free click meets a point";
    // Unlike PickXY just before, typing is kept even for the question that takes no places.
    program.Commands().Run(Command::EnterXY);
    EXPECT_EQ(modeOf(there), ViewMode::TypedPoint) << "the second one is typed, too";
    // None of the questions was answered, so those still waiting are ended while the program
    // exists.
    View().Commands().End(qv::ViewModes::All);
}
