/*
 * Checks the window that selects objects by conditions, inside a whole program with the
 * demonstration job open. A test opens it either directly, with a callback that receives the
 * handles found, or through a command that needs objects; it then ticks conditions in the child
 * widgets and accepts. The window is modeless, so opening returns at once and the test finds it
 * among the children of the frame. Questions and messages are gathered in order in BoxAnswers, and
 * pending deletions are delivered by hand where a leftover window would spoil the next step.
 */
#include "../shell/shellfixture.h"
#include "core/presentation/labels.h"
#include "core/presentation/placementedits.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/program/tesseraapp.h"
#include "qvcontrols/controls/datetimectrl.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QTimer>

using namespace Qt::StringLiterals;

TEST(SelectionOfObjects, WaitsForOtherConditionsWhenNothingFits)
{
    const qv::test::OwnSettings settings;
    const qv::test::BoxAnswers boxes;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    bool isChosen = false;
    // The callback refers to a local variable, so the window must not call it after the test has
    // ended.
    SelectObjectsModeless(program.Document(), program.View(),
                          {.chosen = [&](const std::vector<OBJHANDLE>&) { isChosen = true; }});
    auto* dialog = program.Frame().findChild<CSelectObjsDlg*>();
    ASSERT_TRUE(dialog);
    dialog->findChild<QCheckBox*>(u"changedOnly"_s)->setChecked(true); // nothing was changed yet
    dialog->accept();
    // Two boxes in this order: the question whether to select, then the news that no object meets
    // the conditions.
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("Czy wybrać"), testing::HasSubstr("nie spełnia")));
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_FALSE(isChosen);
    dialog->reject();
}

TEST(SelectionOfObjects, HoldsOnlyWhatEachConditionAllows)
{
    const qv::test::OwnSettings settings;
    const qv::test::BoxAnswers boxes;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    CGCodeRegister& codes = program.Document().Register();
    const CODESTC& parcel = *codes.GetCodeByName("GESDZI");
    // Hiding the code leaves its objects in the database but must take them all from visibleOnly.
    codes.GetSettings(&parcel)->visible = false;
    // Committing an unaltered copy is enough to count as a change, so exactly one parcel gets a
    // new time.
    MapObject changed = *program.Database().GetLiveObject(program.Database().GetObjectsOfCode(parcel).front());
    ASSERT_FALSE(program.Database().CommitObjectChange(changed).IsError()); // now
    const std::size_t all = program.Database().GetObjectsOfCode(parcel).size();
    // The condition since leaves only the parcel just committed, and visibleOnly none, because
    // their code is hidden.
    for (const auto& [condition, expected] : {std::pair{u""_s, all}, {u"since"_s, 1}, {u"visibleOnly"_s, 0}}) {
        std::size_t found = 0;
        SelectObjectsModeless(program.Document(), program.View(),
                              {.limits = {.tables = {parcel.table}},
                               .chosen = [&](const std::vector<OBJHANDLE>& objects) { found = objects.size(); }});
        auto* dialog = program.Frame().findChild<CSelectObjsDlg*>();
        dialog->findChild<CQvDateTimeCtrl*>()->SetDateTime(CQvDateTime("2026-12-31 00:00:00"));
        // Both boxes are set in every round, so no tick can come from an earlier one.
        for (const auto& box : {u"since"_s, u"visibleOnly"_s})
            dialog->findChild<QCheckBox*>(box)->setChecked(box == condition);
        dialog->accept();
        // A window that found nothing stays open after accept, as in the visibleOnly round, so it
        // is closed here. The deletion is then delivered, or findChild could return this window in
        // the next round.
        dialog->reject();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_EQ(found, expected) << condition.toStdString();
    }
}

// The window that waits for the objects must not come back without the program.
TEST(SelectionOfObjects, EndsWithTheProgram)
{
    // Both commands have a window of their own with a choose button that opens the selection, so
    // two windows are open when the frame closes.
    for (const Command command : {Command::AnalyseObjects, Command::CheckStructure}) {
        const qv::test::OwnSettings settings;
        CTesseraApp program;
        ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().show();
        program.Frame().Commands().Run(command);
        program.Frame().findChild<QPushButton*>(u"choose"_s)->click();
        ASSERT_TRUE(program.Frame().findChild<CSelectObjsDlg*>());
        EXPECT_TRUE(program.Frame().close());
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        // Looks at all top-level windows, because one that reappeared would not have to belong to
        // the frame.
        EXPECT_TRUE(std::ranges::none_of(QApplication::topLevelWidgets(), &QWidget::isVisible));
    }
}

// Neither a removed parcel nor one that may not be changed keeps the others from their labels.
TEST(SelectionOfObjects, GivesACommandWhatItMayChangeAndTellsTheRest)
{
    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    // The command asks before it goes on; Yes lets it reach the labels.
    boxes.answer = QvButton::Yes;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    CGDatabase& database = program.Database();
    const CODESTC& parcel = *program.Document().Register().GetCodeByName("GESDZI");
    // The handles are copied, so the removed parcel can still be named after it has left the
    // database.
    const std::vector<OBJHANDLE> parcels(database.GetObjectsOfCode(parcel).begin(),
                                         database.GetObjectsOfCode(parcel).end());
    // All parcels get the same state of Entered here and the locked one gets the opposite below,
    // so under the Insert right it alone may not be changed.
    for (const OBJHANDLE one : parcels)
        database.SetObjectFlags(one, {}, ObjectFlag::Entered);
    // Reads the object anew at each call, so it shows the label as it stands after the latest
    // change.
    const auto labelOf = [&](OBJHANDLE one) {
        return qv::BuildDescriptions(database, *database.GetLiveObject(one)).front();
    };
    const OBJHANDLE removed = parcels[0], locked = parcels[1], last = parcels.back();
    // The label is put 5 aside from its usual place, so that placing it again must visibly move
    // it.
    const CQvPoint2 usual = labelOf(last).position, moved{usual.x + 5, usual.y};
    ASSERT_FALSE(SetDescPosition(database, last, labelOf(last), moved).IsError());
    ASSERT_FALSE(database.RemoveObject(removed).IsError());
    database.SetObjectFlags(locked, ObjectFlag::Entered, {});
    // The right is narrowed last, after the label has been moved and the parcel removed.
    program.Document().Register().GetSettings(&parcel)->rights = CodeRight::Insert;

    program.Frame().Commands().Run(Command::PlaceLabels);
    auto* dialog = program.Frame().findChild<CSelectObjsDlg*>();
    ASSERT_TRUE(dialog);
    dialog->findChild<QComboBox*>(u"group"_s)->setCurrentText(u"Działki ewidencyjne"_s);
    // The filter button opens a modal dialog and its click returns only when that closes, so the
    // answer is queued first. It is accepted with its conditions unchanged.
    QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
    dialog->findChild<QPushButton*>(u"filter"_s)->click();
    dialog->accept();
    // The first text reports the one parcel that was refused, the second the 145 objects whose
    // labels are to be placed.
    EXPECT_THAT(boxes.texts,
                testing::ElementsAre(testing::HasSubstr("\n1 – "), testing::HasSubstr("Opisy obiektów (145)")));
    // The last parcel was really worked on: the ones skipped before it did not stop the command.
    EXPECT_NE(labelOf(last).position, moved);
}

// The group in the list is that of the next filter, whatever else is ticked.
TEST(SelectionOfObjects, IsNeverNarrowedByTheGroupOfFormerFilters)
{
    const qv::test::OwnSettings settings;
    const qv::test::BoxAnswers boxes;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    // One object of each of two codes is changed, and only the first code belongs to the group
    // chosen below.
    for (const char* code : {"GESDZI", "GESBUD"}) {
        const CODESTC& changed = *program.Document().Register().GetCodeByName(code);
        MapObject object = *program.Database().GetLiveObject(program.Database().GetObjectsOfCode(changed).front());
        ASSERT_FALSE(program.Database().CommitObjectChange(object).IsError());
    }
    std::size_t found = 0;
    SelectObjectsModeless(program.Document(), program.View(),
                          {.chosen = [&](const std::vector<OBJHANDLE>& objects) { found = objects.size(); }});
    auto* dialog = program.Frame().findChild<CSelectObjsDlg*>();
    // The group is only set in the list, with no click on the filter button, so it must not narrow
    // the result.
    dialog->findChild<QComboBox*>(u"group"_s)->setCurrentText(u"Działki ewidencyjne"_s);
    dialog->findChild<QCheckBox*>(u"changedOnly"_s)->setChecked(true);
    dialog->accept();
    // Had the group counted, only the parcel would be found and this would be 1.
    EXPECT_EQ(found, 2U);
    // The one box is the question; a second would mean that nothing fitted.
    EXPECT_EQ(boxes.texts.size(), 1U);
}
