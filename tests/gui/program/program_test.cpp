// Drives the whole program as a surveyor would: opens a job, looks around, changes it, saves it and opens it again.
#include "../shell/ownjob.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/picks/mapasker.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/documentdrawing.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/help.h"
#include "gui/shell/jobcopy.h"
#include "gui/shell/services/objectlist.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/test/windows.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QDialog>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QSignalSpy>
#include <QStatusBar>
#include <QTabWidget>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>

#include <csignal>
#include <gmock/gmock.h>
#include <set>

using namespace Qt::StringLiterals;

namespace {

// Each test drives a complete CTesseraApp, started on the job file that OwnJob provides, by
// running commands and sending mouse and key events to the map. Results are read back from the
// database, the widgets and the texts of message boxes. A hook in qv::Program() answers those
// boxes, and it is shared by the whole process, so the fixture sets it and clears it again. A
// modal dialog holds up the command that opens it, so its answer has to be scheduled with
// WhenAsked beforehand. Dialogs that are not modal are found by object name after the command
// returns.
class ProgramTest : public testing::Test, protected qv::test::OwnJob
{
protected:
    ProgramTest()
    {
        // The hook has to stand before Start, because opening the job may already show a box. Its
        // text is kept for the checks, and No is the answer until a test puts in a hook of its
        // own.
        qv::Program().answerBoxes = [this](const QString& text, const QvBoxOptions&) {
            boxes.append(text);
            return QvButton::No;
        };
        program.Start(job);
    }
    // The hook captures this but lives in qv::Program(), so it has to go before the members it
    // writes to are destroyed.
    ~ProgramTest() override { qv::Program().answerBoxes = {}; }

    // Does something with the dialog that the next command opens.
    template <typename Dialog, typename Answer>
    void WhenAsked(Answer answer)
    {
        // A zero timer fires only when an event loop runs, here the one of the modal dialog.
        // WhenAsked must therefore come before the command, since Run returns only after the
        // dialog has closed. The call goes through QDialog because accept is protected in
        // QFileDialog.
        QTimer::singleShot(0, &program, [answer] {
            auto* dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            answer(*dialog);
            static_cast<QDialog*>(dialog)->accept();
        });
    }

    OBJHANDLE AnyParcel() const
    {
        // The first object of the code GESDZI. Neither the code nor the list is checked, so the
        // job must know the code and hold at least one such object.
        const CTesseraDoc& document = program.Document();
        return document.Database().GetObjectsOfCode(*document.Register().GetCodeByName("GESDZI")).front();
    }

    // Texts in the order they were shown; tests clear the list to count only what follows. It is
    // declared before program and so outlives it, as program may still show a box while it is
    // destroyed.
    QStringList boxes;
    CTesseraApp program;
};

} // namespace

// The stages build on each other: the job reopened at the end must carry the scale and the removal
// made in the middle.
TEST_F(ProgramTest, OpensShowsChangesAndSavesAJob)
{
    CTesseraDoc& document = program.Document();
    ASSERT_EQ(document.GetPath(), job) << boxes.join(u'\n').toStdString();
    const auto* progress = program.Frame().findChild<QWidget*>(u"progress"_s);
    // Checked at each change of the status bar, not just at the end: once a message starts with
    // Gotowe!, the progress widget must already be hidden. Using that widget as the context ends
    // the connection together with it.
    QObject::connect(program.Frame().statusBar(), &QStatusBar::messageChanged, progress, [=](const QString& message) {
        EXPECT_FALSE(message.startsWith(u"Gotowe!"_s) && !progress->isHidden()) << message.toStdString();
    });
    WhenAsked<QDialog>([](QDialog& configuration) {
        configuration.findChild<QComboBox*>(u"codeSet"_s)->setCurrentIndex(0);
        configuration.findChild<QComboBox*>(u"office"_s)->setCurrentIndex(1);
        configuration.findChild<QComboBox*>(u"system"_s)->setCurrentText(u"2000_18"_s);
    });
    program.Frame().Commands().Run(Command::NewJob);
    // The coordinate system comes from the dialog just answered, but a new job has no file until
    // it is saved, so its path is empty.
    EXPECT_TRUE(document.HasCoordinateSystem());
    EXPECT_TRUE(document.GetPath().empty());
    WhenAsked<QFileDialog>([this](QFileDialog& files) { files.selectFile(qv::PathToQt(job)); });
    program.Frame().Commands().Run(Command::OpenJob);
    ASSERT_EQ(document.GetPath(), job) << boxes.join(u'\n').toStdString();
    EXPECT_FALSE(document.IsModified());
    // From here on no box is expected, which the last line of the test checks.
    boxes.clear();
    EXPECT_GT(document.Database().CountObjects(OBJSEL::Areas), 100U);

    // The wait runs the event loop until the view reports a sharp picture, or fails after 20
    // seconds. Grabbing earlier could catch a picture that is still being drawn.
    QSignalSpy sharp(&program.View(), &CTesseraView::pictureSharp);
    program.Frame().Commands().Run(Command::ZoomIn);
    ASSERT_TRUE(sharp.wait(20000));
    const QImage picture = program.View().grab().toImage();
    // Counts the pixels of the middle row that are not black. More than 10 of them show that
    // something was drawn, without tying the test to exact colours.
    int drawn = 0;
    for (int x = 0; x < picture.width(); ++x)
        drawn += picture.pixelColor(x, picture.height() / 2) != Qt::black;
    EXPECT_GT(drawn, 10);
    // The left arrow moves the visible part towards smaller values of leftY.
    const double left = program.View().GetView().leftY;
    QTest::keyClick(&program.View(), Qt::Key_Left);
    EXPECT_LT(program.View().GetView().leftY, left);

    WhenAsked<QDialog>(
        [](QDialog& configuration) { configuration.findChild<QComboBox*>(u"scale"_s)->setCurrentText(u"1:1000"_s); });
    program.Frame().Commands().Run(Command::Configuration);
    const OBJHANDLE parcel = AnyParcel();
    ASSERT_FALSE(document.Database().RemoveObject(parcel).IsError());
    EXPECT_TRUE(document.IsModified());
    EXPECT_TRUE(program.Frame().isWindowModified());

    // The automatic copy stands beside the job under the same name with the extension az$. It need
    // not exist yet when AutoSave returns, hence the wait. A successful save must remove it again.
    const std::filesystem::path copy = std::filesystem::path(job).replace_extension(".az$");
    document.AutoSave();
    EXPECT_TRUE(QTest::qWaitFor([&] { return std::filesystem::exists(copy); }, 20000));
    program.Frame().Commands().Run(Command::SaveJob);
    EXPECT_FALSE(document.IsModified());
    EXPECT_FALSE(std::filesystem::exists(copy));

    const std::filesystem::path second = job.parent_path() / "Druga.pqf";
    // The name is typed without an extension, yet the path is expected to end in Druga.pqf, so
    // saving has to add it.
    WhenAsked<QFileDialog>([](QFileDialog& files) { files.selectFile(u"Druga"_s); });
    program.Frame().Commands().Run(Command::SaveJobAs);
    EXPECT_EQ(document.GetPath(), second);
    // Opening the first job in between discards what is in memory, so the checks below read what
    // Druga.pqf really holds.
    program.OpenJob(job);
    program.OpenJob(second);
    // The 1:1000 chosen in the configuration is held as 4 in the job data.
    EXPECT_EQ(document.Database().GetJob().mapScale, 4);
    // A removed object is not erased: it stays under the same handle with active off, even after
    // saving and reading back. That is why it can be restored later.
    EXPECT_FALSE(document.Database().GetLiveObject(parcel)->active);
    // The count in the message takes in removed objects too, so it is compared with WithRemoved.
    // Both numbers are equal when everything was read.
    EXPECT_EQ(
        program.Frame().statusBar()->currentMessage(),
        u"Gotowe! (wczytano %1 z %1 obiektów)"_s.arg(document.Database().WithRemoved().CountObjects(OBJSEL::All)));
    EXPECT_TRUE(boxes.isEmpty()) << boxes.join(u'\n').toStdString();
}

TEST_F(ProgramTest, NoViewOfAnotherJobComesBack)
{
    program.View().ZoomIn();
    EXPECT_TRUE(program.View().HasPreviousView());
    // The very same file is opened again, so it must be the opening itself that empties the
    // history of views, not a difference between the jobs.
    ASSERT_FALSE(program.Document().OpenJob(job).IsError());
    EXPECT_FALSE(program.View().HasPreviousView());
}

// The selection dialog is not modal: it hides while objects are picked on the map, returns on
// Escape and changes the job only when accepted.
TEST_F(ProgramTest, SideLengthsAreShownForObjectsPickedOnTheMap)
{
    CGDatabase& database = program.Document().Database();
    const auto countMarked = [&] {
        int count = 0;
        // Has gives a bool, so each marked area adds one.
        database.ForEachObject(OBJSEL::Areas,
                               [&](const MapObject& area) { count += area.flags.Has(ObjectFlag::EdgeLengths); });
        return count;
    };
    const OBJHANDLE parcel = AnyParcel();
    const CQvRect place = database.GetExtent(*database.GetObjectByHandle(parcel));
    // The margin of 20 keeps the corners of the selection window, which lie 1 outside the parcel,
    // well within the visible map. A click outside the view would not reach the place meant.
    program.View().ZoomToRect({place.minX - 20, place.minY - 20, place.maxX + 20, place.maxY + 20});
    const int before = countMarked();

    program.Frame().Commands().Run(Command::InsertSideLengths);
    EXPECT_EQ(program.Frame().Running().Running(), 1);
    QPointer<QDialog> dialog = program.Frame().findChild<QDialog*>(u"selectObjects"_s);
    ASSERT_TRUE(dialog);
    dialog->findChild<QAbstractButton*>(u"pick"_s)->click();
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(program.View().Commands().Top()->mode, qv::ViewMode::PickObject);
    // This command changes how the running pick chooses objects and does not end it. The two
    // clicks are opposite corners of a window that holds the whole parcel.
    program.Frame().Commands().Run(Command::SelectWindow);
    for (const CQvPoint2& corner :
         {CQvPoint2(place.minX - 1, place.minY - 1), CQvPoint2(place.maxX + 1, place.maxY + 1)})
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(corner));
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_TRUE(dialog->isVisible());
    // Picking alone marks nothing. The job may hold marked areas already, so the count is compared
    // with the one taken before.
    EXPECT_EQ(countMarked(), before);
    dialog->accept();
    EXPECT_TRUE(database.GetObjectByHandle(parcel)->flags.Has(ObjectFlag::EdgeLengths));
    EXPECT_LT(countMarked(), 100); // of more than a thousand
    EXPECT_TRUE(program.Document().IsModified());
    // The dialog is deleted only once the event loop runs again; the QPointer turns null then. The
    // count of running commands is looked at after that.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; }));
    EXPECT_EQ(program.Frame().Running().Running(), 0);
}

TEST_F(ProgramTest, OnlyOneChoiceOfSideLengthsIsOpen)
{
    program.Frame().Commands().Run(Command::InsertSideLengths);
    // Both commands open a dialog of the same name, so the second one must not add another while
    // the first is still open.
    program.Frame().Commands().Run(Command::RemoveSideLengths);
    EXPECT_EQ(program.Frame().findChildren<QDialog*>(u"selectObjects"_s).size(), 1);
    QPointer<QDialog> dialog = program.Frame().findChild<QDialog*>(u"selectObjects"_s);
    dialog->reject();
    // A dialog that is closing can still be found by name. Only when it is gone does finding one
    // below prove that the command opened a new one.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; }));
    program.Frame().Commands().Run(Command::RemoveSideLengths);
    EXPECT_TRUE(program.Frame().findChild<QDialog*>(u"selectObjects"_s));
}

TEST_F(ProgramTest, AClickOnSeveralObjectsAsksWhichOneIsMeant)
{
    const CGDatabase& database = program.Document().Database();
    const OBJHANDLE parcel = AnyParcel();
    // A corner of a parcel belongs to several objects at once, which is what makes a single click
    // ambiguous and brings up the chooser.
    const CQvPoint2 corner = database.GetVertexPoint(database.GetObjectByHandle(parcel)->Parts().visible[0])->position;
    program.View().ZoomToRect({corner.x - 20, corner.y - 20, corner.x + 20, corner.y + 20});
    const auto click = [&] {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(corner));
    };
    program.Frame().Commands().Run(Command::InsertSideLengths);
    QPointer<QDialog> selection = program.Frame().findChild<QDialog*>(u"selectObjects"_s);
    selection->findChild<QAbstractButton*>(u"pick"_s)->click();
    program.Frame().Commands().Run(Command::SelectSingle);
    click();
    QPointer<QDialog> chooser = program.Frame().findChild<QDialog*>(u"selectSingleObject"_s);
    ASSERT_TRUE(chooser);
    auto* candidates = chooser->findChild<ObjectList*>();
    // Nothing is selected yet, so accepting must only show a message and leave the chooser open;
    // the rows are used again below.
    chooser->accept();
    ASSERT_FALSE(boxes.isEmpty());
    EXPECT_TRUE(boxes.back().contains(u"Nie wybrano obiektu."_s));

    const auto row = std::ranges::find(candidates->GetRows(), parcel, &ObjectList::Row::object);
    // The distance from the first row is the row number: a parcel found in the third row gives 2.
    // The parcel must be among the candidates, or the number would lie past the end.
    candidates->SetSelected({static_cast<int>(row - candidates->GetRows().begin())});
    // Show hides the chooser so that the map can be seen. The next click on the map only brings it
    // back and does not start another choice.
    chooser->findChild<QAbstractButton*>(u"show"_s)->click();
    EXPECT_FALSE(chooser->isVisible());
    click(); // has looked
    EXPECT_TRUE(chooser->isVisible());
    chooser->accept();
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    ASSERT_TRUE(selection->isVisible());
    selection->accept();
    int marked = 0;
    database.ForEachObject(OBJSEL::Areas,
                           [&](const MapObject& area) { marked += area.flags.Has(ObjectFlag::EdgeLengths); });
    // Exactly one mark in the whole job: the other objects at that corner were left alone.
    EXPECT_EQ(marked, 1);
}

TEST_F(ProgramTest, FaultyObjectsAreFoundAndListed)
{
    CGDatabase& database = program.Document().Database();
    // Runs the analysis with the radio button whose object name is scope, and returns only when
    // the dialog has been deleted, so that the next call cannot find the old one.
    const auto analyse = [&](const char* scope) {
        program.Frame().Commands().Run(Command::AnalyseObjects);
        EXPECT_EQ(program.Frame().Running().RunningWithoutFiles(), 1); // no other job may be opened meanwhile
        QPointer<QDialog> dialog = program.Frame().findChild<QDialog*>(u"checkObjects"_s);
        dialog->findChild<QAbstractButton*>(QLatin1StringView(scope))->setChecked(true);
        dialog->accept();
        // When nothing was chosen, accept shows a message and keeps the dialog open. Without the
        // reject the wait below would run into its time limit.
        if (!boxes.isEmpty() && boxes.back().startsWith(u"Nie wybrano"_s))
            dialog->reject(); // it waits for a choice
        EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; }));
    };
    analyse("active");
    EXPECT_EQ(boxes, QStringList{u"Nie znaleziono błędnych obiektów."_s});

    // A copy, not a reference, because adding an object to the database could move the original.
    const MapObject parcel = *database.GetObjectByHandle(AnyParcel());
    // The new object gets only the code and the outline of the parcel. All its other data are
    // missing, which the analysis must report as a fault.
    MapObject unnamed(*parcel.code);
    unnamed.EditParts().visible = parcel.Parts().visible;
    ASSERT_TRUE(database.AddObject(unnamed));
    analyse("chosen"); // none
    EXPECT_EQ(boxes.size(), 2);
    boxes.clear();
    analyse("active");
    // When faults are found the list window takes the place of the message, so no box may appear.
    EXPECT_EQ(boxes.size(), 0);
    const auto* list = program.Frame().findChild<CGMultiEditObj*>();
    ASSERT_TRUE(list);
    EXPECT_TRUE(list->isVisible());
    EXPECT_EQ(list->windowTitle(), u"Analiza obiektów"_s);
}

TEST_F(ProgramTest, SymbolsTurnByHandAlongALineAndBackToTheFrame)
{
    CGDatabase& database = program.Document().Database();
    CommandTable& commands = program.Frame().Commands();
    // A reference into the database, so every later reading of the angle sees the latest turn
    // without looking the object up again.
    const MapObject& valve = *database.GetObjectByHandle(
        database.GetObjectsOfCode(*program.Document().Register().GetCodeByName("GUPGZA")).front());
    const CQvPoint2 place = valve.position;
    program.View().ZoomToRect({place.x - 5, place.y - 5, place.x + 5, place.y + 5});
    const auto click = [&](const CQvPoint2& where) {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(where));
    };
    const std::size_t placements = valve.Parts().symbolPlacements.size(); // one for each scale
    // A symbol has one placement for each map scale. The one of the current scale is looked up
    // anew on each call, as the test changes the scale; it must exist, since the result of find is
    // not checked.
    const auto angle = [&] {
        const auto& places = valve.Parts().symbolPlacements;
        return std::ranges::find(places, database.GetScaleName(),
                                 [](const auto& place) { return place.scaleName.View(); })
            ->parameters[1];
    };

    EXPECT_FALSE(commands.GetAction(Command::RotateToFrame)->isEnabled());
    commands.Run(Command::RotateSymbol);
    click(place);
    // The second click shows the direction. It lies 4 straight above the symbol, so the angle is
    // atan2(4, 0), which is half of pi. A click falls on a whole pixel, hence the tolerance of
    // 0.05.
    click({place.x, place.y + 4});
    // Turning changes the placement of the current scale and must not add a second one.
    ASSERT_EQ(valve.Parts().symbolPlacements.size(), placements);
    EXPECT_NEAR(angle(), qv::Pi / 2, 0.05);

    // RotateSymbol is not run again: after one symbol is turned it goes on and takes the next.
    // Only a picked symbol makes RotateToFrame available, so the states are refreshed before it is
    // run.
    click(place);
    commands.UpdateStates();
    commands.Run(Command::RotateToFrame);
    // The hand-made angle, off by up to 0.05, is brought to the exact right angle, so this
    // comparison has no such tolerance.
    EXPECT_DOUBLE_EQ(angle(), qv::Pi / 2);

    click(place);
    EXPECT_FALSE(program.Document().ChangeMapScale(4).IsError());
    EXPECT_EQ(program.Frame().Running().Running(), 0); // the picked symbol belonged to the other scale
    EXPECT_FALSE(program.Document().ChangeMapScale(2).IsError());
    commands.Run(Command::RotateSymbol);

    click(place);
    commands.UpdateStates();
    commands.Run(Command::RotateAlongLine);
    // The first click picked the symbol and this one, at the same place, picks the line to follow.
    click(place); // the valve stands on its pipe
    ASSERT_EQ(boxes.size(), 1);
    EXPECT_TRUE(boxes.front().startsWith(u"Wyznaczono kąt"_s));
    // A line has no forward direction, so its angle is kept within half a turn, from 0 up to but
    // not including pi.
    EXPECT_TRUE(angle() >= 0 && angle() < qv::Pi);
}

TEST_F(ProgramTest, AGridCrossPickedOnTheMapIsLabelled)
{
    CTesseraDoc& document = program.Document();
    const CQvRect whole = document.Database().GetWholeExtent();
    const CQvPoint2 cross(std::round((whole.minX + whole.maxX) / 2), std::round((whole.minY + whole.maxY) / 2));
    // Draws the two arms as separate polylines, each reaching 2.5 to both sides of the centre. For
    // a centre at (100, 200) the first runs from (97.5, 200) to (102.5, 200).
    for (const CQvPoint2& arm : {CQvPoint2(2.5, 0), CQvPoint2(0, 2.5)})
        qv::AddToDrawing(document, qv::SheetFrameLayer,
                         CPrimPolyline{{qv::Colour{0x7C00A5}},
                                       {{cross.x - arm.x, cross.y - arm.y}, {cross.x + arm.x, cross.y + arm.y}}});
    const auto countTexts = [&] {
        const std::vector<PRIMHANDLE> elements = document.Database().Drawing().Elements();
        return std::ranges::count(elements, PRIMHANDLE::Kind::Text, &PRIMHANDLE::GetKind);
    };
    program.View().ZoomToRect({cross.x - 10, cross.y - 10, cross.x + 10, cross.y + 10});
    const auto click = [&](const CQvPoint2& place) {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(place));
    };
    program.Frame().Commands().Run(Command::GridCrossLabels);
    click({cross.x + 8, cross.y + 8});
    EXPECT_EQ(program.Frame().Running().Running(), 1); // nothing there, so the pick goes on
    // This point is 1 from the centre and so on an arm of the cross, which is 2.5 long. It need
    // not be the centre itself.
    click({cross.x + 1, cross.y});
    EXPECT_EQ(program.Frame().Running().Running(), 0);
    // Texts are counted in the whole drawing, so this also relies on the job having none at the
    // start.
    EXPECT_EQ(countTexts(), 2);
    // Picking a cross that already has its labels takes them away again.
    program.Frame().Commands().Run(Command::GridCrossLabels);
    click(cross);
    EXPECT_EQ(countTexts(), 0);
}

TEST_F(ProgramTest, RemovedObjectsComeBackAndChangesAreForgotten)
{
    CGDatabase& database = program.Document().Database();
    const OBJHANDLE parcel = AnyParcel();
    ASSERT_FALSE(database.RemoveObject(parcel).IsError());
    // Runs a command that opens the selection dialog and accepts it with the choice it offers by
    // default. The name is wider than that: nothing is selected here.
    const auto chooseAll = [&](Command command) {
        program.Frame().Commands().Run(command);
        QPointer<QDialog> dialog = program.Frame().findChild<QDialog*>(u"selectObjects"_s);
        ASSERT_TRUE(dialog);
        // This hook stays for the rest of the test, so every later question is answered Yes
        // instead of No.
        qv::Program().answerBoxes = [](const QString&, const QvBoxOptions&) { return QvButton::Yes; };
        dialog->accept();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !dialog; }));
    };
    chooseAll(Command::RestoreObjects);
    EXPECT_TRUE(database.GetLiveObject(parcel)->active);
    ASSERT_FALSE(database.RemoveObject(parcel).IsError());
    // Only a stage that the centre sent back is corrected.
    const CommandTable& commands = program.Frame().Commands();
    // The command is off for the job as it was opened. Only the job data filled in below make it
    // available.
    EXPECT_FALSE(commands.GetAction(Command::AddToStage)->isEnabled());
    JobData job = database.GetJob();
    job.serviceAddress = "https://example.invalid";
    job.jobIdentifier = "GK.1.2026";
    job.materialCode = 7;
    job.stage = 0;
    job.state = 2;
    database.SetJob(job);
    chooseAll(Command::AddToStage);
    EXPECT_TRUE(database.GetLiveObject(parcel)->flags.Has(ObjectFlag::ChangedExported));
    chooseAll(Command::DropFromStage);
    EXPECT_FALSE(database.GetLiveObject(parcel)->flags.Has(ObjectFlag::ChangedExported));
    // Unlike DropFromStage, which takes back one flag, this must clear all the flags of change.
    chooseAll(Command::MarkUnchanged);
    EXPECT_FALSE(database.GetLiveObject(parcel)->flags.HasAny(AnyChange));
}

TEST_F(ProgramTest, ChosenAndRestoredObjectsAreListed)
{
    CGDatabase& database = program.Document().Database();
    const OBJHANDLE parcel = AnyParcel();
    ASSERT_FALSE(database.RemoveObject(parcel).IsError());
    // Runs the command, accepts the selection, and returns the objects shown in the list window
    // that follows, closing it so that the next call starts with nothing running.
    const auto listOf = [&](Command command) {
        program.Frame().Commands().Run(command);
        program.Frame().findChild<QDialog*>(u"selectObjects"_s)->accept();
        QPointer<CGMultiEditObj> window;
        // The assignment is intended: it stores the window that was found and ends the wait as
        // soon as it is not null.
        EXPECT_TRUE(QTest::qWaitFor([&] { return window = program.Frame().findChild<CGMultiEditObj*>(); }));
        // One running command means that the selection dialog has finished and only the list
        // remains.
        EXPECT_TRUE(QTest::qWaitFor([&] { return program.Frame().Running().Running() == 1; }));
        // Copied before the window is closed, since the list is deleted together with it.
        const std::vector<OBJHANDLE> objects = window->findChild<MultiEditObjList*>()->GetObjects();
        window->reject();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !window; }));
        EXPECT_EQ(program.Frame().Running().Running(), 0);
        return objects;
    };
    qv::Program().answerBoxes = [](const QString&, const QvBoxOptions& options) {
        return options.buttons.front().answer; // OK or Yes
    };
    // The list takes in removed objects as well, so the number is compared with the count that
    // includes them.
    EXPECT_EQ(listOf(Command::ObjectList).size(), database.WithRemoved().CountObjects(OBJSEL::All));
    EXPECT_EQ(listOf(Command::RestoreObjects), std::vector{parcel});
}

// Runs each command that is enabled and closes whatever it opens. Modal windows are closed by the
// timer, because Run does not return until they are gone; the others are closed in the loop after
// it.
TEST_F(ProgramTest, EveryEnabledCommandEndsByItself)
{
    std::set<std::string> faults;
    const auto keepPicture = [&faults](QWidget& window) {
        if (qobject_cast<const CQvDialog*>(&window)) // not those of Qt
            for (const std::string& fault : qv::test::FaultsOfLook(window))
                faults.insert(window.objectName().toStdString() + ": " + fault);
        // The number of a dialog must lead to a help page of its own, not to the one given for
        // number 0. The about window is exempt.
        const auto* dialog = dynamic_cast<CGDialog*>(&window);
        if (dialog && dialog->objectName() != "about"_L1) {
            EXPECT_NE(qv::HelpPage(dialog->GetHelpPage()), qv::HelpPage(0)) << window.objectName().toStdString();
        }
        // With QV_PICTURES set to a folder, a picture of each window is saved there under its
        // object name. The folder must exist, as save does not create it.
        if (const QByteArray pictures = qgetenv("QV_PICTURES"); !pictures.isEmpty())
            window.grab().save(QString::fromLocal8Bit(pictures) + u"/window-"_s + window.objectName() + u".png"_s);
    };
    // Whoever opens a window gets it closed again, as by Escape.
    QTimer closer;
    QObject::connect(&closer, &QTimer::timeout, [&keepPicture] {
        if (QWidget* dialog = QApplication::activeModalWidget()) {
            keepPicture(*dialog);
            dialog->close();
        }
    });
    closer.start(50);
    int run = 0;
    for (const CommandRow& row : CommandRows()) {
        // Exit would end the program and NewJob would replace the job on which the remaining
        // commands are tried.
        if (row.command == Command::None || row.command == Command::Exit || row.command == Command::NewJob)
            continue;
        program.Frame().Commands().UpdateStates();
        if (!program.Frame().Commands().GetAction(row.command)->isEnabled())
            continue;
        program.Frame().Commands().Run(row.command);
        QTest::qWait(20);
        ++run;
        // Closing one window may delete others in the list, so each is held by a QPointer and
        // tested before use.
        for (const QPointer<QWidget> window : QApplication::topLevelWidgets())
            if (window && window != &program.Frame() && window->isVisible()) {
                keepPicture(*window);
                window->close();
            }
        QTest::keyClick(&program.View(), Qt::Key_Escape); // a question on the map
    }
    // A floor for the number of commands tried. Without it the test would also pass if nearly all
    // of them were disabled.
    EXPECT_GT(run, 80);
    EXPECT_THAT(faults, testing::IsEmpty());
}

// The letters that stand twice in a menu or in those below it; a key would only move between them.
std::string DoubledLetters(const QMenu& menu)
{
    std::string doubled;
    // Letters are gathered for this menu alone. Each submenu starts its own list in the recursive
    // call, so the same letter may stand in a menu and in its submenu.
    QString letters;
    for (const QAction* action : menu.actions()) {
        const qsizetype mark = action->text().indexOf(u'&');
        // The letter after the mark counts, regardless of case: &Plik and Za&pisz both give p, so
        // the second is reported. Text without a mark gives a null character, which is never
        // reported.
        const QChar letter = mark < 0 ? QChar() : action->text()[mark + 1].toLower();
        if (!letter.isNull() && letters.contains(letter))
            doubled += action->text().toStdString() + "; ";
        letters += letter;
        if (action->menu())
            doubled += DoubledLetters(*action->menu());
    }
    return doubled;
}

TEST_F(ProgramTest, EachLetterLeadsToOneCommandOfItsMenu)
{
    EXPECT_EQ(program.Frame().menuBar()->actions().isEmpty(), false);
    for (const QAction* top : program.Frame().menuBar()->actions())
        EXPECT_EQ(DoubledLetters(*top->menu()), "") << top->text().toStdString();
    // The menu on the map depends on what is running, so it is checked with nothing running and
    // then in three modes.
    for (const Command mode : {Command::None, Command::RotateLabel, Command::EditObject, Command::Length}) {
        if (mode != Command::None)
            program.Frame().Commands().Run(mode);
        emit program.View().menuRequested(program.View().mapToGlobal(QPoint(50, 50)));
        QMenu* menu = program.View().findChild<QMenu*>();
        ASSERT_TRUE(menu);
        EXPECT_EQ(DoubledLetters(*menu), "") << static_cast<int>(mode);
        menu->close();
        // The old menu is deleted with a delay. If the loop went on at once, findChild could
        // return it in place of the next one.
        EXPECT_TRUE(QTest::qWaitFor([&] { return !program.View().findChild<QMenu*>(); }));
        QTest::keyClick(&program.View(), Qt::Key_Escape);
    }
}

TEST_F(ProgramTest, NoProgressStandsBesideAMessage)
{
    const auto* progress = program.Frame().findChild<QWidget*>(u"progress"_s);
    // Starts as true, so the test also fails when the message is never shown and the hook never
    // runs.
    bool isBesideMessage = true;
    qv::Program().answerBoxes = [&](const QString&, const QvBoxOptions&) {
        isBesideMessage = !progress->isHidden();
        return QvButton::Ok;
    };
    const auto host = program.MakeHost(u"Zapis"_s);
    host->BeginStep("Zapis punktów"_pl);
    host->Progress(10);
    EXPECT_FALSE(progress->isHidden());
    host->ShowMessage(CQvError::Warning("Gotowe!"));
    EXPECT_FALSE(isBesideMessage);
    // The progress hidden for the message has to come back with the next report.
    host->Progress(50);
    EXPECT_FALSE(progress->isHidden());
}

// The window that asks is hidden then.
TEST_F(ProgramTest, HelpTellsOfWhatIsBeingPicked)
{
    // The coroutine stops at PickPoint and hands control back, so the question stays open while
    // help is called. The asker is taken by value and lives in the frame of the coroutine, not in
    // the expression that called it.
    const auto ask = [](qv::MapAsker map) -> qv::MapSteps { co_await map.PickPoint({.prompt = u"Wskaż punkt:"_s}); };
    CGDialog window(WindowNumber::GraphInfo, "measuring", u"Pomiary"_s, &program.Frame());
    const struct
    {
        QObject* asker;
        const char* page;
    } cases[] = {{&program, "wskazywanie.html"}, {&window, "okno-205.html"}, {nullptr, "index.html"}};
    for (const auto& one : cases) {
        // Ends the question of the previous case; otherwise help could still answer for that one.
        program.View().Commands().End(qv::ViewModes::All);
        // The page follows from who asks: the program itself gives the general page on picking, a
        // dialog gives its own page, and no asker gives the index.
        ask(qv::MapAsker(program, one.asker));
        program.Commands().Run(Command::HelpTopics);
        const auto* help = program.Frame().findChild<QTextBrowser*>();
        ASSERT_TRUE(help);
        EXPECT_EQ(help->source().fileName().toStdString(), one.page);
    }
}

// Whoever draws takes his points back when the job goes; the map still shows them then.
TEST_F(ProgramTest, AnUnfinishedEditEndsBeforeItsJob)
{
    CTesseraDoc& document = program.Document();
    // Returns the handles of the points added inside the callback, so that they can be settled
    // later.
    const std::vector<OBJHANDLE> drawn = document.Database().CollectDraftPoints([&] {
        document.Database().AddVertexPoint({5'701'400, 6'498'700});
    });
    ASSERT_EQ(drawn.size(), 1U);
    // The signal comes while the old database is still in place. The handles mean nothing in the
    // new job, so this is the last moment to use them.
    QObject::connect(&document, &CTesseraDoc::aboutToReplaceJob, &document,
                     [&] { document.Database().SettleDraftPoints(drawn); });
    document.NewJob();
    // Counted after the replacement: no draft point may have found its way into the new job.
    EXPECT_EQ(document.Database().CountObjects(OBJSEL::All, true), 0U);
}

TEST_F(ProgramTest, ItsEndAsksOnceAboutWhatWasTypedIntoAWindow)
{
    program.Commands().Run(Command::NetworkAdjustment);
    auto* window = program.Frame().findChild<QDialog*>(u"network"_s);
    ASSERT_TRUE(window);
    window->findChild<QTabWidget*>(u"pages"_s)->setCurrentIndex(1);
    // Clicking new opens a modal row dialog, so the answer is scheduled first. Accepting a row
    // offers the next one in the same dialog, and rejecting that ends the typing.
    QTimer::singleShot(0, window, [] {
        auto* row = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        row->findChild<QLineEdit*>(u"Numer"_s)->setText(u"7"_s);
        row->accept();
        row->reject(); // the next one
    });
    window->findChild<QAbstractButton*>(u"new"_s)->click();
    boxes.clear();
    // The hook answers No, so close is refused and the window with the typed row stays.
    EXPECT_FALSE(program.Frame().close());
    EXPECT_TRUE(window->isVisible());

    qv::Program().answerBoxes = [this](const QString& text, const QvBoxOptions&) {
        boxes.append(text);
        return QvButton::Yes;
    };
    EXPECT_TRUE(program.Frame().close());
    // One box for each of the two attempts to close, and none twice.
    EXPECT_EQ(boxes.size(), 2);
    EXPECT_FALSE(window->isVisible()); // else it asks again, without the map
}

// Another program may not let it end, and the surveyor works on.
TEST_F(ProgramTest, TheEndOfTheSessionIsAskedAboutOnceButCountsOnlyWhenItComes)
{
    ASSERT_FALSE(program.Database().RemoveObject(AnyParcel()).IsError());
    boxes.clear();
    EXPECT_TRUE(program.MaySessionEnd());
    EXPECT_TRUE(program.Frame().close());
    // Two boxes in all: the answer given to MaySessionEnd does not spare an ordinary close its own
    // question.
    EXPECT_EQ(boxes.size(), 2);

    program.Frame().show();
    EXPECT_TRUE(program.MaySessionEnd());
    // The quit event is sent from inside the event loop, as at a real end of the session. It is
    // handled before sendEvent returns, so it may live on the stack.
    QTimer::singleShot(0, &program, [] {
        QEvent quit(QEvent::Quit);
        QApplication::sendEvent(qApp, &quit);
    });
    QApplication::exec();
    EXPECT_FALSE(program.Frame().isVisible());
    // Only one box more: the quit that really follows relies on the answer already given to
    // MaySessionEnd.
    EXPECT_EQ(boxes.size(), 3);
}

#ifdef __unix__
TEST_F(ProgramTest, WorkBeforeAnImportOutlivesAnEndInTheMiddleOfIt)
{
    ASSERT_FALSE(program.Database().RemoveObject(AnyParcel()).IsError());
    const std::filesystem::path copy = std::filesystem::path(job).replace_extension("az$");
    QTimer::singleShot(0, &program, [&] {
        // The transaction stays open until the lambda returns, so the signal arrives while the
        // database is only partly changed.
        const CGDatabase::Transaction import(program.Database());
        std::raise(SIGTERM);
        // This inner loop lets the program react to the signal and ends when the program quits. No
        // copy may be written yet, as it would hold a half-done import.
        QEventLoop().exec(); // a question of the import
        EXPECT_FALSE(std::filesystem::exists(copy));
    });
    QApplication::exec();
    // The copy appears only once the transaction is over and the outer loop has ended.
    EXPECT_TRUE(std::filesystem::exists(copy));
}
#endif

TEST_F(ProgramTest, EndsWhileTheMapIsAsked)
{
    // The object list is a local of the coroutine and so stays alive while the question waits. The
    // test ends with the question open, and taking the program down must cope with that.
    const auto ask = [](qv::MapAsker map, OBJHANDLE object) -> qv::MapSteps {
        const std::vector objects{object};
        co_await map.Look(objects, u"Obejrzyj działkę."_s);
    };
    ask(qv::MapAsker(program), AnyParcel());
    // The map goes with the program, and what it shows with the question.
}

TEST_F(ProgramTest, SpaceRepeatsTheLastCommandOnTheMapOnly)
{
    EXPECT_EQ(program.Frame().focusWidget(), &program.View());
    program.Frame().Commands().Run(Command::ZoomIn);
    const double scale = program.View().GetView().scale;
    // The key goes to the frame, not to the map, and must not repeat the zoom.
    QTest::keyClick(&program.Frame(), Qt::Key_Space);
    EXPECT_EQ(program.View().GetView().scale, scale);
    QTest::keyClick(&program.View(), Qt::Key_Space);
    // One more ZoomIn doubles the scale, so exactly one repetition is proved.
    EXPECT_EQ(program.View().GetView().scale, 2 * scale);
}
