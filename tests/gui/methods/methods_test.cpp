// The windows of survey methods, from the picked line to the stored point; nothing of them stays on the map.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/methods/azimuthdistanceangledlg.h"
#include "gui/methods/incisionlinearmethod.h"
#include "gui/methods/measurerectangularmethod.h"
#include "gui/methods/methodintersectiondlg.h"
#include "gui/methods/oppositechangepoint.h"
#include "gui/methods/oppositemethods.h"
#include "gui/methods/outlinemethoddlg.h"
#include "gui/methods/polemethod.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/test/windows.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Runs the program on the Demo job and works its windows as a surveyor would. A test calls Open,
// picks the line on the map with PickLine, fills the fields with Type, presses OK and stores the
// record that follows with Complete. Closed windows go by deleteLater, so the tests send the
// DeferredDelete events themselves before they look for what is left.
class Methods : public testing::Test
{
protected:
    // The line of the tests runs from A 100 metres due east to B, an azimuth of 100 gon, which
    // makes expected places easy to work out. The rectangle zoomed to leaves 10 metres beyond both
    // ends, since Click can only hit what is on the screen. The folder of jobs is moved to a
    // temporary one before a method runs, because the reports are written there.
    Methods()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        DocumentSettings settings = program.Document().GetSettings();
        settings.jobsFolder = std::filesystem::path(reports.path().toStdString());
        program.Document().SetSettings(settings);
        program.Frame().resize(1000, 800);
        program.Frame().show();
        start = Add({5705000, 6495000}, "A");
        end = Add({5705000, 6495100}, "B");
        program.View().ZoomToRect({5704940, 6494990, 5705060, 6495110});
    }

    // The attributes are set before the object enters the database. Without a height the attribute
    // _H stays an empty text, which several tests tell apart from a measured value.
    OBJHANDLE Add(const CQvPoint2& place, const char* number, const char* height = "")
    {
        MapObject made(*program.Document().Register().GetCodeByName("GUPGZA"), place);
        SetAttrValue(program.Database(), made, "_number", number);
        SetAttrValue(program.Database(), made, "_H", height);
        return program.Database().AddObject(made);
    }
    // The window is found by its object name among the children of the frame. The result is null
    // when the command opened nothing, or when the window is not of the type asked for.
    template <typename Window = QDialog>
    Window* Open(Command command, const char* name)
    {
        program.Commands().Run(command);
        return program.Frame().findChild<Window*>(QLatin1StringView(name));
    }
    // Looks the place up anew, so a point that was moved is clicked where it lies now. The handle
    // must still be in the database, and the place inside the view.
    void Click(OBJHANDLE point)
    {
        const CQvPoint2 place = program.Database().GetObjectByHandle(point)->position;
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(place));
    }
    // The window hides while the map is being clicked and comes back after the second point. The
    // order matters: the line leads from A to B, so its right side is the south.
    void PickLine(QDialog& window)
    {
        window.findChild<QPushButton*>(u"pickLine"_s)->click();
        EXPECT_FALSE(window.isVisible());
        Click(start);
        Click(end);
        EXPECT_TRUE(window.isVisible());
    }
    // A disabled field fails, since a user could not type there either. The ASSERT ends only this
    // helper, and the test goes on without the text. Note that setText sends textChanged but not
    // textEdited, unlike typed keys.
    static void Type(QDialog& window, const char* field, const QString& text)
    {
        auto* edit = window.findChild<QLineEdit*>(QLatin1StringView(field));
        ASSERT_TRUE(edit && edit->isEnabled()) << field;
        edit->setText(text);
    }
    // Serves push buttons, check boxes and radio buttons alike. A disabled button ignores click
    // without a word, so check isEnabled where that matters.
    void Press(QDialog& window, const char* button)
    {
        window.findChild<QAbstractButton*>(QLatin1StringView(button))->click();
        QCoreApplication::processEvents();
    }
    // What the job has of this code, without the points of the line.
    std::vector<CQvPoint2> Made()
    {
        std::vector<CQvPoint2> places;
        // Handles grow with each object added, so those after B are the points made since the
        // constructor. Points that a test adds itself are counted too, and so would be an A that
        // was erased and added again.
        for (const OBJHANDLE handle :
             program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GUPGZA")))
            if (end < handle)
                places.push_back(program.Database().GetObjectByHandle(handle)->position);
        return places;
    }
    // Takes the first file of the temporary folder, so it counts on there being a single report.
    // With no file, value gives an empty name instead of crashing, and the returned text stays
    // empty.
    std::string ReportOfTheDay() const
    {
        const QStringList files = QDir(reports.path()).entryList(QDir::Files);
        std::string text;
        EXPECT_FALSE(qv::ReadTextFile(reports.filePath(files.value(0)).toStdString(), text).IsError());
        return text;
    }
    // Stores the point of the record that the method opened.
    const MapObject* Complete(const char* number)
    {
        // No record means that the method refused to compute. Callers get null and print the texts
        // of the message boxes, which say why.
        auto* record = program.Frame().findChildren<CRecordDlg*>().value(0);
        if (!record)
            return nullptr;
        record->Edit().Change(qv::EditedPart::Values,
                              [&](MapObject& copy) { SetAttrValue(program.Database(), copy, "_number", number); });
        record->findChild<QPushButton*>(u"ok"_s)->click();
        // The closed record has to be gone before the next call, which again takes the first one
        // it finds among the children of the frame.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        // The point is found again by its number, so a number must not be in the job already. That
        // is why the tests count upwards from 501.
        const auto found =
            program.Database().FindByNumber(*program.Document().Register().GetCodeByName("GUPGZA"), number);
        return found.empty() ? nullptr : program.Database().GetObjectByHandle(found.front());
    }

    // The program is declared after the settings, the answers and the folder of reports. It is
    // therefore destroyed before them and can still use them while it closes.
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    QTemporaryDir reports;
    CTesseraApp program;
    OBJHANDLE start, end;
};

} // namespace

TEST_F(Methods, MakeOnePointAfterAnother)
{
    // Polar: 110 - 10 turns 100 gon to the right of the line, so 50 metres due south of A.
    // Rectangular: the tape shows 100.05 for 100 metres, so (60 - 10) * 100 / 100.05 = 49.975
    // along and 5 to the right. Linear: the sides 60, 80 and 100 make a right angle, with the foot
    // at 60 * 60 / 100 = 36 and the height 60 * 80 / 100 = 48.
    const struct
    {
        Command command;
        const char* window;
        std::vector<std::pair<const char*, QString>> fields;
        CQvPoint2 point;
    } cases[] = {
        {Command::PolarMethod,
         "polarMethod",
         {{"referenceDirection", u"10"_s}, {"distance", u"50"_s}, {"direction", u"110"_s}},
         {5704950, 6495000}},
        {Command::RectangularMethod,
         "rectangularMethod",
         {{"startReading", u"10"_s}, {"endReading", u"110.05"_s}, {"measure", u"60"_s}, {"offset", u"5"_s}},
         {5704995, 6495049.975}},
        {Command::LinearIntersection,
         "linearIntersection",
         {{"fromStart", u"60"_s}, {"fromEnd", u"80"_s}},
         {5704952, 6495036}},
    };
    int number = 500;
    // The places are compared to within a centimetre. The scale 0.999923 near the axis of the zone
    // shortens the 50 metres of the polar method by about 4 millimetres, which that leaves room
    // for.
    for (const auto& one : cases) {
        auto* window = Open(one.command, one.window);
        ASSERT_TRUE(window) << one.window;
        PickLine(*window);
        for (const auto& [field, text] : one.fields)
            Type(*window, field, text);
        Type(*window, "code", u"GUPGZA"_s);
        window->findChild<QPushButton*>(u"ok"_s)->click();
        const MapObject* made = Complete(std::to_string(++number).c_str());
        ASSERT_TRUE(made) << one.window << testing::PrintToString(boxes.texts);
        // The polar method reduces its distance to the plane of the projection.
        EXPECT_NEAR(made->position.x, one.point.x, 0.01) << one.window;
        EXPECT_NEAR(made->position.y, one.point.y, 0.01) << one.window;
        EXPECT_TRUE(window->isVisible()); // for the next one
        window->reject();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    // After the last window is closed, no method may count as running and no pick may wait on the
    // view. Otherwise the next click on the map would go to a window that is gone.
    EXPECT_EQ(program.Running().Running(), 0);
    EXPECT_TRUE(program.View().Commands().Commands().empty());
    EXPECT_EQ(QDir(reports.path()).entryList(QDir::Files).size(), 1); // one file for the day
}

TEST_F(Methods, KeepWhatWasTypedForAPointThatWasGivenUp)
{
    const CODESTC& code = *program.Document().Register().GetCodeByName("GUPGZA");
    // Any plain text field of the code will do, as long as the user may edit it. The names with an
    // underscore are left out because _number and _H have rules of their own.
    const auto field = std::ranges::find_if(code.table->fields, [](const FIELDDEFSTC& one) {
        return one.type == FieldType::Text && !one.name.starts_with('_') && !one.flags.Has(FieldFlag::NotEditable) &&
               one.name != "NRI";
    });
    ASSERT_NE(field, code.table->fields.end());
    auto* window = Open(Command::LinearIntersection, "linearIntersection");
    PickLine(*window);
    Type(*window, "fromStart", u"60"_s);
    Type(*window, "fromEnd", u"80"_s);
    Type(*window, "code", u"GUPGZA"_s);
    std::string before;
    // The first round types values into the record and gives it up. The second finds the typed
    // text in a new record, but an empty height. The variable before is overwritten in each round,
    // so the check after the loop sees the second.
    for (int round = 0; round < 2; ++round) {
        window->findChild<QPushButton*>(u"ok"_s)->click();
        CRecordDlg* record = nullptr;
        // Takes the record that is on the screen, so that a hidden one from the round before could
        // not be mistaken for it.
        for (CRecordDlg* one : program.Frame().findChildren<CRecordDlg*>())
            if (one->isVisible())
                record = one;
        ASSERT_TRUE(record);
        before = record->Edit().Object().ValueOf(field->name);
        record->Edit().Change(qv::EditedPart::Values, [&](MapObject& point) {
            EXPECT_EQ(point.ValueOf("_H"), "") << "measured at the point before";
            SetAttrValue(program.Database(), point, field->name, "kept");
            SetAttrValue(program.Database(), point, "_H", "100");
        });
        record->reject();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(before, "kept") << field->name;
    window->reject();
}

TEST_F(Methods, AWindowWithoutALineAsksForOne)
{
    auto* window = Open(Command::PolarMethod, "polarMethod");
    ASSERT_TRUE(window);
    window->findChild<QPushButton*>(u"ok"_s)->click();
    EXPECT_EQ(boxes.texts.size(), 1U);
    // One point of two is picked when Escape comes. A half picked line is dropped and the window
    // must return, not stay hidden.
    Click(start);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_TRUE(window->isVisible());
    // A new job takes the objects away that a method refers to, so the open window goes too. The
    // pointer to it must not be used after this.
    program.Document().NewJob();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(program.Running().Running(), 0);
}

TEST_F(Methods, ShowAllTexts)
{
    // The template argument of a lambda cannot be written plainly at the call, so type_identity
    // carries the type of the window as an ordinary argument.
    const auto check = [this]<typename Window>(std::type_identity<Window>, const QString& name) {
        EXPECT_THAT(qv::test::CheckLook(name, [this] { return std::make_unique<Window>(program); }), IsEmpty())
            << name.toStdString();
    };
    check(std::type_identity<GPoleMethod>(), u"polar"_s);
    check(std::type_identity<CGMeasureRectangularMethod>(), u"offsets"_s);
    check(std::type_identity<CGIncisionLinearMethod>(), u"lengths"_s);
    check(std::type_identity<CMethodIntersectionDlg>(), u"crossings"_s);
    check(std::type_identity<COutlineMethodDlg>(), u"outline"_s);
    check(std::type_identity<COppositePoleMethod>(), u"stakeOutPolar"_s);
    check(std::type_identity<COppositeMeasureRectMethod>(), u"stakeOutOffsets"_s);
    check(std::type_identity<CAzimuthDistanceAngleDlg>(), u"azimuths"_s);
    // The window is made inside CheckLook from references to these two, so they have to stand here
    // and outlive it.
    CQvOppositePoint point;
    COppositeChangePoint::Rules rules{.code = u"GUPGZA"_s, .name = u"12"_s, .valueLabel = u"&Miara bieżąca [m]:"_s};
    rules.value = &CQvOppositePoint::distance;
    EXPECT_THAT(qv::test::CheckLook(u"stakeOutPoint"_s,
                                    [&] { return std::make_unique<COppositeChangePoint>(point, rules, nullptr); }),
                IsEmpty());
}

TEST_F(Methods, ReportTheHeightOfAPolarPoint)
{
    ASSERT_FALSE(program.Database().EraseObject(start).IsError());
    // A needs a height now, so it is made anew. The handle goes back into start because PickLine
    // clicks whatever start refers to.
    start = Add({5705000, 6495000}, "A", "100");
    JobData job = program.Database().GetJob();
    job.jobIdentifier = "GK.7.2027";
    program.Database().SetJob(job);
    auto* window = Open(Command::PolarMethod, "polarMethod");
    PickLine(*window);
    // This comes before the typing: Type fails on a disabled field, so whatever the box unlocks
    // has to be unlocked first.
    Press(*window, "slope");
    for (const auto& [field, text] : {std::pair("referenceDirection", u"12.5"_s),
                                      {"distance", u"50"_s},
                                      {"direction", u"62.5"_s},
                                      {"instrumentHeight", u"1.5"_s},
                                      {"targetHeight", u"2"_s},
                                      {"angle", u"95"_s},
                                      {"code", u"GUPGZA"_s}})
        Type(*window, field, text);
    Press(*window, "ok");
    const MapObject* made = Complete("501");
    ASSERT_TRUE(made) << testing::PrintToString(boxes.texts);
    // The height is 100 + 1.5 + 50 * cos(95 gon) - 2. The cosine is 0.07846, so the slope adds
    // 3.923 and the sum is 103.423. The attribute keeps the third decimal, while the report is
    // only searched for 103.42.
    EXPECT_NEAR(std::stod(std::string(made->ValueOf("_H"))), 103.423, 0.001);
    EXPECT_EQ(made->ValueOf("KRG.n"), "GK.7.2027");
    window->reject();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_THAT(ReportOfTheDay(), HasSubstr("103.42"));
}

TEST_F(Methods, AskForTheLineAgainWhenAPointOfItWasErased)
{
    auto* window = Open(Command::LinearIntersection, "linearIntersection");
    PickLine(*window);
    Type(*window, "fromStart", u"60"_s);
    Type(*window, "fromEnd", u"80"_s);
    Type(*window, "code", u"GUPGZA"_s);
    // All the fields are filled properly, so the lost end of the line is the one thing left to
    // complain about. The window must notice that on OK instead of computing from the place it
    // remembers.
    ASSERT_FALSE(program.Database().EraseObject(start).IsError());
    Press(*window, "ok");
    EXPECT_THAT(boxes.texts, Contains(HasSubstr("'Linia pomiarowa'")));
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_TRUE(window->isVisible());
    EXPECT_THAT(Made(), IsEmpty());
}

TEST_F(Methods, MakeThePointsOfAnOutline)
{
    // PickLine does not fit here: an outline takes any number of points and is ended by Escape, so
    // the window stays hidden after the second click.
    auto* window = Open(Command::OutlineMethod, "outlineMethod");
    Press(*window, "pickLine");
    Click(start);
    Click(end);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    Press(*window, "pickLine"); // by mistake
    // Escape before the first point leaves the line that was picked earlier. If it were emptied,
    // OK below would open no record.
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    ASSERT_TRUE(window->isVisible());
    Type(*window, "width", u"10"_s);
    Type(*window, "code", u"GUPGZA"_s);
    Press(*window, "ok");
    auto* record = program.Frame().findChildren<CRecordDlg*>().value(0);
    ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
    // With this box ticked, one OK stores the whole outline: Complete is called once and four
    // points appear. The number and the height typed here belong to the first of them.
    record->findChild<QCheckBox*>(u"auto"_s)->setChecked(true);
    record->Edit().Change(qv::EditedPart::Values,
                          [&](MapObject& copy) { SetAttrValue(program.Database(), copy, "_H", "100"); });
    const MapObject* first = Complete("501");
    ASSERT_TRUE(first);
    EXPECT_EQ(first->ValueOf("_H"), "100");
    // Objects of a code come in the order in which they were added, so the last one is a corner
    // that was stored without being shown. It must not inherit the height.
    const OBJHANDLE last =
        program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GUPGZA")).back();
    EXPECT_EQ(program.Database().GetObjectByHandle(last)->ValueOf("_H"), "") << "nobody measured it there";
    // To the east, left is north.
    EXPECT_THAT(Made(), testing::ElementsAre(CQvPoint2{5705005, 6495000}, CQvPoint2{5704995, 6495000},
                                             CQvPoint2{5705005, 6495100}, CQvPoint2{5704995, 6495100}))
        << testing::PrintToString(boxes.texts);
    EXPECT_TRUE(window->isVisible());
}

TEST_F(Methods, PutAWholeOutlineIntoThePrecinctThatWasTypedForItsFirstPoint)
{
    auto* window = Open(Command::OutlineMethod, "outlineMethod");
    Press(*window, "pickLine");
    Click(start);
    Click(end);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    Type(*window, "width", u"10"_s);
    Type(*window, "code", u"GEPPGD"_s);
    Press(*window, "ok");
    auto* record = program.Frame().findChildren<CRecordDlg*>().value(0);
    ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
    record->findChild<QCheckBox*>(u"auto"_s)->setChecked(true);
    auto* precinct = record->findChild<QWidget*>(u"_s.Obręb.n"_s)->findChild<QLineEdit*>();
    precinct->setFocus();
    // Real keys are sent here, not setText, so the field takes part in the typing as it does for a
    // user. The click on OK does not move the focus, so the text has to be taken from a field that
    // is still being edited.
    QTest::keyClicks(precinct, u"0007"_s);
    boxes.answer = QvButton::Ok;
    Press(*record, "ok");
    const CODESTC& code = *program.Document().Register().GetCodeByName("GEPPGD");
    // The outline has four corners, left and right at both ends of the line, and they were added
    // last. A precinct holds for the whole outline, unlike a height or a number.
    for (const OBJHANDLE point : program.Database().GetObjectsOfCode(code).last(4))
        EXPECT_EQ(program.Database().GetObjectByHandle(point)->ValueOf("_s.Obręb.n"_pl), "0007");
}

TEST_F(Methods, CrossTypedLinesAndLetTheUserChooseAmongPointsOfOneNumber)
{
    // P7 and the first P8 lie north and south of each other, so their line crosses the one from A
    // to B at y = 6495050. The second P8 is as far north as P7, and a line to it would run
    // parallel and cross nothing.
    Add({5704990, 6495050}, "P7");
    Add({5705010, 6495050}, "P8");
    Add({5704990, 6495070}, "P8");
    const std::size_t before = Made().size();
    auto* window = Open(Command::LineIntersection, "lineIntersection");
    PickLine(*window);
    auto* lines = window->findChild<CQvListCtrlEx*>(u"lines"_s);
    // The columns used are: 0 code, 1 number and 2 x of the first point, 5 number and 6 x of the
    // second, 8 x of the crossing. The editor normally has the focus; if the window is not active
    // nothing has, and it is looked for inside the list.
    const auto type = [lines](int column, const QString& text, int row = 0) {
        lines->StartEditCtrl(row, column, CellType::Text);
        auto* editor = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        if (!editor)
            editor = lines->findChild<QLineEdit*>();
        ASSERT_TRUE(editor);
        editor->setText(text);
        QTest::keyClick(editor, Qt::Key_Return);
        QCoreApplication::processEvents();
    };
    type(1, u"P7"_s);
    EXPECT_EQ(lines->GetDisplayInfo(0, 2).text, "5704990.00");
    // A code that no point of this number has leaves the line open; the right one finds it again.
    type(0, u"geppgd"_s);
    EXPECT_EQ(lines->GetDisplayInfo(0, 0).text, "GEPPGD");
    EXPECT_EQ(lines->GetDisplayInfo(0, 2).text, "");
    type(0, u"gupgza"_s);
    EXPECT_EQ(lines->GetDisplayInfo(0, 2).text, "5704990.00");
    // Two points have this number, so the cell of x stays empty until the chooser has been
    // answered.
    type(5, u"P8"_s);
    EXPECT_EQ(lines->GetDisplayInfo(0, 6).text, "");
    auto* chooser = program.Frame().findChild<CGSelectSingleObjDlg*>();
    ASSERT_TRUE(chooser);
    // The first row of the chooser is the P8 at x = 5705010. Only this choice gives a crossing.
    chooser->findChild<CQvListCtrlEx*>(u"objects"_s)->SetSelected({0});
    Press(*chooser, "ok");
    EXPECT_EQ(lines->GetDisplayInfo(0, 6).text, "5705010.00");
    EXPECT_EQ(lines->GetDisplayInfo(0, 8).text, "5705000.00");

    // A line that gives no point goes with the window: not unasked.
    type(1, u"P7"_s, 1);
    Type(*window, "code", u"GUPGZA"_s);
    // The second row has just one point. The question names one such line and its row counted from
    // 1, so row 1 of the list is called 2. No keeps the window as it is, and Yes goes on with the
    // complete row alone.
    boxes.answer = QvButton::No;
    Press(*window, "ok");
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("odniesienia: 1 (wiersze: 2)"));
    EXPECT_TRUE(window->isVisible());
    boxes.answer = QvButton::Yes;
    Press(*window, "ok");
    Complete("501");
    // The earlier count already holds P7 and both points P8, so a single crossing makes it one
    // more.
    EXPECT_EQ(Made().size(), before + 1);
    EXPECT_EQ(Made().back(), (CQvPoint2{5705000, 6495050}));
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(program.Running().Running(), 0); // the window closes after the last point
}

TEST_F(Methods, PickedLinesComeBeforeTheOneThatIsBeingTyped)
{
    auto* window = Open(Command::LineIntersection, "lineIntersection");
    PickLine(*window);
    auto* lines = window->findChild<CQvListCtrlEx*>(u"lines"_s);
    // Only the x of a first point is typed, which leaves row 0 unfinished. The picked line is put
    // in above it, so the row being typed moves down to row 1 and keeps its text.
    lines->StartEditCtrl(0, 2, CellType::Real);
    auto* editor = lines->findChild<QLineEdit*>();
    editor->setText(u"5704990"_s);
    QTest::keyClick(editor, Qt::Key_Return);
    Press(*window, "pickLines");
    Click(start);
    Click(end);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    ASSERT_EQ(lines->GetRowCount(), 2);
    EXPECT_EQ(lines->GetDisplayInfo(0, 2).text, "5705000.00");
    EXPECT_EQ(lines->GetDisplayInfo(1, 2).text, "5704990.00");
}

TEST_F(Methods, ProposeTheMeasureThatFitsThePartOfAPoint)
{
    CQvOppositePoint point;
    point.point = CQvPoint3(CQvPoint2{5705000, 6495000});
    COppositeChangePoint::Rules rules{.stationHasValue = true};
    // The pointer to member tells the window which number of the point it edits, here the
    // distance. The proposal is a function, called when the window needs it.
    rules.value = &CQvOppositePoint::distance;
    rules.proposal = [] { return 100.05; };
    COppositeChangePoint window(point, rules, nullptr);
    // Choosing the station first fills in a start value of 0. Changing to a reference has to
    // replace that with the proposal, 100.05, which then goes into the point on OK.
    Press(window, "station");
    Press(window, "reference"); // the 0 of a start would be a wrong reading at the end
    Press(window, "ok");
    EXPECT_EQ(point.kind, CQvOppositePoint::Kind::Reference);
    EXPECT_EQ(point.distance, 100.05);
}

TEST_F(Methods, StakeOutKeepsItsListAndWarnsOfABadOrientation)
{
    auto* window = Open(Command::StakeOutPolar, "stakeOutPolar");
    ASSERT_TRUE(window);
    // A class template cannot have Q_OBJECT, so findChild can only ask for the base class. The
    // cast relies on the window keeping rows of exactly this type.
    auto* list = static_cast<qv::TableList<CQvOppositePoint>*>(window->findChild<CQvListCtrlEx*>(u"points"_s));
    const auto point = [this](const CQvPoint2& place, const char* number, CQvOppositePoint::Kind kind,
                              double direction) {
        CQvOppositePoint made;
        made.object = static_cast<int>(Add(place, number).Value());
        made.kind = kind;
        made.across = direction;
        return made; // its place is looked up
    };
    using enum CQvOppositePoint::Kind;
    // Seen from point 1, point 2 has the azimuth 0 and point 3 the azimuth 100. The readings
    // 199.999 and 300.001 give orientations of 199.999 and 200.001, with a mean of 200. Each is
    // off by 0.001, twice the tolerance typed below, hence the warning. Point 4 has the azimuth
    // 50, so its direction is 250 and its distance 50 * sqrt(2) = 70.7107.
    list->SetRows(
        {point({5705000, 6495000}, "1", Start, qv::NotSet), point({5705100, 6495000}, "2", Reference, 199.9990),
         point({5705000, 6495100}, "3", Reference, 300.0010), point({5705050, 6495050}, "4", New, qv::NotSet)});
    list->SetSelected({0});
    Type(*window, "tolerance", u"0.0005"_s);
    Press(*window, "compute");
    EXPECT_THAT(boxes.texts, Contains(HasSubstr("Przekroczono odchyłkę kątową")));
    // The point is found by its kind, not by a fixed row, so the check does not depend on the
    // order of the list.
    const auto marked = std::ranges::find(list->Rows(), New, &CQvOppositePoint::kind);
    EXPECT_NEAR(marked->across, 250, 1e-6);
    EXPECT_NEAR(marked->distance, 70.7107, 1e-4) << "as long as on the map";

    // The sketch is written along its lines.
    list->SetSelected({static_cast<int>(marked - list->Rows().begin())});
    Type(*window, "textHeight", u"3"_s); // millimetres at 1:500
    Press(*window, "mark");
    std::vector<double> angles;
    const JobDrawing& drawing = program.Database().Drawing();
    // At 1:500, 3 millimetres on paper are 1.5 metres in the drawing. The text must follow the
    // line to point 4, which runs at 50 gon or 45 degrees, and must be there once.
    for (const PRIMHANDLE element : drawing.Elements())
        if (const auto* text = std::get_if<CPrimText>(drawing.Find(element)); text && text->text == "70.71/250.0000") {
            angles.push_back(text->angle);
            EXPECT_DOUBLE_EQ(text->height, 1.5);
        }
    EXPECT_THAT(angles, testing::ElementsAre(testing::DoubleNear(qv::Pi / 4, 1e-9)));

    // Names stand in the report whole, however long they are.
    list->Rows().back() = point({5705000, 6495100}, "6.156.20.19-1234", New, qv::NotSet);
    // Rows gives direct access to the data, and the list learns of a change made that way only
    // through Refresh.
    list->Refresh();
    // The dialog for the file runs its own event loop inside Press, so the answer has to be queued
    // before. QFileDialog makes accept protected, and the cast reaches the public one of QDialog.
    QTimer::singleShot(0, window, [&] {
        auto* question = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(question);
        static_cast<QDialog*>(question)->accept(); // RAPORT.TXT in the folder of jobs
    });
    Press(*window, "report");
    EXPECT_THAT(ReportOfTheDay(), HasSubstr("| GUPGZA|6.156.20.19-1234|"));

    // In a dialog Return may press the default button. Here it belongs to the field, and the
    // window must stay.
    QTest::keyClick(window->findChild<QLineEdit*>(u"tolerance"_s), Qt::Key_Return);
    EXPECT_TRUE(window->isVisible());

    // Cleared so that ElementsAre can demand one single message. A tolerance that is no number
    // must be refused aloud, because an empty one means that no control is wanted.
    boxes.texts.clear();
    Type(*window, "tolerance", u"x"_s);
    Press(*window, "compute"); // would compute without any control
    EXPECT_THAT(boxes.texts, testing::ElementsAre(HasSubstr("kątowa")));

    // What was computed for the former place of a point is worth nothing.
    EXPECT_TRUE(window->findChild<QPushButton*>(u"report"_s)->isEnabled());
    const OBJHANDLE moved = OBJHANDLE::FromValue(static_cast<std::uint32_t>(list->Rows().back().object));
    // The list follows the database: moving the point brings its new place into the row and
    // disables the report. Erasing the point removes its row, which leaves three of four.
    ASSERT_FALSE(program.Database().MovePoint(moved, {5705010, 6495110}).IsError());
    EXPECT_FALSE(window->findChild<QPushButton*>(u"report"_s)->isEnabled());
    EXPECT_EQ(list->Rows().back().point.x, 5705010);
    ASSERT_FALSE(program.Database().EraseObject(moved).IsError());
    EXPECT_EQ(list->GetRowCount(), 3);

    auto* textHeight = window->findChild<QLineEdit*>(u"textHeight"_s);
    // Empties the field that still holds the x from above, so that it cannot disturb the check of
    // the height. A height of 0 would draw nothing to read; Return puts 1.8 in its place.
    Type(*window, "tolerance", {});
    Type(*window, "textHeight", u"0"_s);
    QTest::keyClick(textHeight, Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(textHeight->text(), u"1.8"_s);
}

TEST_F(Methods, AzimuthsOfTypedPoints)
{
    auto* window = Open(Command::AzimuthDistanceAngle, "azimuths");
    ASSERT_TRUE(window);
    Press(*window, "corrects"); // off
    auto* list = window->findChild<CQvListCtrlEx*>(u"points"_s);
    // Only an active window has a focus widget, and the loop below finds its editors by the focus.
    window->activateWindow();
    int row = 0;
    for (const auto& [x, y] :
         {std::pair(u"5705000"_s, u"6495000"_s), {u"5705100"_s, u"6495000"_s}, {u"5705100,00"_s, u"6495100"_s}}) {
        // Tab carries the editor from x to y, and Return ends the row, so the focus is asked for
        // again before each text. The third x is typed with a decimal comma.
        list->StartEditCtrl(row++, 2, CellType::Real);
        for (const auto& [text, key] : {std::pair(x, Qt::Key_Tab), {y, Qt::Key_Return}}) {
            auto* editor = qobject_cast<QLineEdit*>(QApplication::focusWidget());
            ASSERT_TRUE(editor);
            editor->setText(text);
            QTest::keyClick(editor, key);
            QCoreApplication::processEvents();
        }
    }
    EXPECT_EQ(list->GetRowCount(), 4); // and one to go on with
    // Column 4 is the azimuth back to the point before: from the second point to the first is
    // south, 200 gon, and from the third to the second is west, 300. Column 6 is the angle from
    // the way back clockwise to the way on: 100 - 200 = -100, which is 300 gon.
    EXPECT_EQ(list->GetDisplayInfo(1, 4).text, "200.0000");
    EXPECT_EQ(list->GetDisplayInfo(1, 5).text, "100.00");
    EXPECT_EQ(list->GetDisplayInfo(1, 6).text, "300.0000");
    EXPECT_EQ(list->GetDisplayInfo(2, 4).text, "300.0000");
    if (const QString folder = qEnvironmentVariable("QV_SHOTS"); !folder.isEmpty())
        window->grab().save(folder + u"/az.png"_s);
}
