// The surveyor decides what of two versions of an object stays, and what the lists show is what is stored.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "core/editing/reconciliation.h"
#include "gui/editing/merge/mergelists.h"
#include "gui/editing/merge/mergeobjectdlg.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/program/tesseraapp.h"
#include "qvcontrols/controls/menubutton.h"
#include "qvcontrols/test/windows.h"

#include <QMenuBar>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// One parcel in two versions that differ in number and in shape: the database holds 101/1 with all
// corners, the received one has 101/2 and one corner fewer.
class MergeDialog : public testing::Test
{
protected:
    MergeDialog()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().show();
        parcel = database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI"))[0];
        // A copy, taken before the commit, so that both versions start from the same state and
        // differ just in what is set here.
        received = *database().GetLiveObject(parcel);
        MapObject edited = received;
        SetAttrValue(database(), edited, "_number", "101/1");
        SetAttrValue(database(), received, "_number", "101/2");
        received.EditParts().visible.erase(received.EditParts().visible.begin() + 1);
        EXPECT_FALSE(database().CommitObjectChange(edited).IsError());
    }
    CGDatabase& database() { return program.Database(); }
    std::string Number() { return std::string(database().GetLiveObject(parcel)->ValueOf("_number")); }

    // The settings and the answers to boxes stand before the program, so they are ready when it
    // starts and still there when it closes.
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    OBJHANDLE parcel;
    MapObject received;
};

} // namespace

TEST_F(MergeDialog, StoresWhatItShowsAsTaken)
{
    // MergeObjectData calls this with the merge it has prepared and, on true, stores what was
    // decided. The window therefore has to be opened, used and accepted inside.
    const auto choose = [this](qv::VersionMerge& merge) {
        CMergeObjectDlg dialog(program, merge);
        dialog.show();
        auto* list = dialog.findChild<CMergeAttributeList*>();
        // Only the number differs among the attributes, so there is one row. Column 1 shows the
        // stored value, column 2 the received one.
        EXPECT_EQ(list->GetRowCount(), 1);
        EXPECT_EQ(list->GetDisplayInfo(0, 1).text, "101/1");
        EXPECT_EQ(list->GetDisplayInfo(0, 2).text, "101/2");
        // The box in front of the surveyor's value.
        const QRect cell = list->visualRect(list->model()->index(0, 1));
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, {cell.left() + 8, cell.center().y()});
        EXPECT_EQ(merge.TakenFrom(0), qv::Version::Current);
        // Nobody touched the geometry, so it stays with the received version. The stored parcel
        // thus mixes both: the surveyor's number and the shape with one corner fewer.
        EXPECT_EQ(merge.GetGeometryVersion(), qv::Version::Received);
        dialog.accept();
        return true;
    };
    EXPECT_FALSE(MergeObjectData(database(), parcel, received, choose).IsError());
    EXPECT_EQ(Number(), "101/1");
    EXPECT_EQ(database().GetLiveObject(parcel)->Parts().visible.size(), received.Parts().visible.size());
}

TEST_F(MergeDialog, ShowsTheResultInARecordThatFollowsTheChoices)
{
    qv::VersionMerge merge(database(), parcel, received);
    CMergeObjectDlg dialog(program, merge);
    dialog.show();
    const auto shownNumbers = [&] {
        // A closed record may still wait for its deferred deletion, which does not happen by
        // itself while no event loop runs. Hidden ones are passed over as well.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        std::vector<std::string> numbers;
        for (CRecordDlg* record : dialog.findChildren<CRecordDlg*>())
            if (record->isVisible())
                numbers.emplace_back(record->Edit().Object().ValueOf("_number"));
        return numbers;
    };
    EXPECT_THAT(shownNumbers(), testing::IsEmpty());
    dialog.findChild<QPushButton*>(u"view"_s)->click();
    EXPECT_THAT(shownNumbers(), testing::ElementsAre("101/2"));
    merge.TakeAttribute(0, qv::Version::Current);
    // The merge was changed behind the window's back, so the signal of the list is sent by hand to
    // make the open record show the new choice.
    emit dialog.findChild<CMergeAttributeList*>()->choiceMade();
    EXPECT_THAT(shownNumbers(), testing::ElementsAre("101/1"));
    dialog.accept();
}

// The update waits in the middle of its work: whatever else the main window offers would meet half of it.
TEST_F(MergeDialog, GivesWayToTheMapAloneWhileItShowsShapes)
{
    int saved = 0;
    // Puts a counter in place of saving, so that a Ctrl+S that gets through to the program can be
    // seen.
    program.Commands().SetHandler(Command::SaveJob, {[&saved] { ++saved; }});
    const auto host = program.MakeHost(u"Aktualizacja"_s);
    qv::VersionMerge merge(database(), parcel, received);
    // ChooseVersions() does not return until the window is finished, so the steps are queued
    // beforehand and run inside its event loop.
    QTimer::singleShot(0, [&] {
        auto* dialog = qobject_cast<CMergeObjectDlg*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        merge.TakeGeometry(qv::Version::Current);
        // This command hides the window without finishing it, and the map shows the shapes. Keys,
        // the menu bar, the map's context menu and closing the main window must all stay without
        // effect until a left click on the map brings the window back.
        emit dialog->findChild<CQvMenuButton*>(u"geometry"_s)->commandChosen(3);
        EXPECT_FALSE(dialog->isVisible());
        QTest::keyClick(&program.View(), Qt::Key_S, Qt::ControlModifier);
        QTest::mouseClick(program.Frame().menuBar(), Qt::LeftButton, {}, {10, 10});
        QTest::mouseClick(&program.View(), Qt::RightButton);
        EXPECT_FALSE(QApplication::activePopupWidget());
        EXPECT_FALSE(program.Frame().close());
        EXPECT_FALSE(dialog->isVisible());
        QTest::mouseClick(&program.View(), Qt::LeftButton);
        EXPECT_EQ(QApplication::activeModalWidget(), dialog);
        // Looking at the shapes must not change the choice made before.
        EXPECT_EQ(merge.GetGeometryVersion(), qv::Version::Current);
        dialog->accept();
    });
    EXPECT_TRUE(host->ChooseVersions(merge));
    EXPECT_EQ(saved, 0);
}

TEST_F(MergeDialog, OpensInTheMiddleOfAnUpdate)
{
    const auto host = program.MakeHost(u"Aktualizacja"_s);
    qv::VersionMerge merge(database(), parcel, received);
    boxes.answer = QvButton::Yes; // the first decision may go
    for (const bool isAccepted : {true, false}) {
        // Queued anew in each round, since each call of ChooseVersions() opens its own window and
        // blocks until it is closed.
        QTimer::singleShot(0, [isAccepted] {
            auto* dialog = qobject_cast<CMergeObjectDlg*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            isAccepted ? dialog->accept() : dialog->reject();
        });
        EXPECT_EQ(host->ChooseVersions(merge), isAccepted);
    }
}

TEST_F(MergeDialog, LooksRightAndAsksBeforeTheSurveyorsWorkIsDropped)
{
    qv::VersionMerge merge(database(), parcel, received);
    const auto open = [&] { return std::make_unique<CMergeObjectDlg>(program, merge); };
    EXPECT_THAT(qv::test::CheckLook(u"merge"_s, open), testing::IsEmpty());
    boxes.answer = QvButton::No;
    // With the received geometry nothing of the surveyor's would be lost and reject() asks
    // nothing. With the current one it asks once, so the number of texts equals the comparison: 0,
    // then 1. The answer No lets the window be rejected.
    for (const qv::Version taken : {qv::Version::Received, qv::Version::Current}) {
        merge.TakeGeometry(taken);
        CMergeObjectDlg dialog(program, merge);
        dialog.show();
        dialog.reject();
        EXPECT_EQ(boxes.texts.size(), taken == qv::Version::Current);
        EXPECT_EQ(dialog.result(), QDialog::Rejected);
    }
}

TEST_F(MergeDialog, LetsTheSpaceBarChoose)
{
    qv::VersionMerge merge(database(), parcel, received);
    CMergeObjectDlg dialog(program, merge);
    dialog.show();
    auto* list = dialog.findChild<CMergeAttributeList*>();
    // No row is selected first: the space bar works on a window just opened. The first press
    // leaves the received value for the current one, the second goes back.
    for (const qv::Version version : {qv::Version::Current, qv::Version::Received}) {
        QTest::keyClick(list, Qt::Key_Space);
        EXPECT_EQ(merge.TakenFrom(0), version);
    }
    dialog.accept();
}

TEST_F(MergeDialog, TellsHowManyDecisionsGoWithTheUpdate)
{
    qv::VersionMerge merge(database(), parcel, received);
    merge.TakeGeometry(qv::Version::Current);
    for (const QvButton answer : {QvButton::Cancel, QvButton::Yes}) {
        // The 9 stands for decisions already made in this update, which giving up would throw away
        // too.
        CMergeObjectDlg tenth(program, merge, 9);
        // Two questions follow each other: No to the one about this object leads to the one about
        // the whole update, and just the latter varies. Cancel there keeps the window open.
        boxes.whenAsked = [&](const std::string& text) { return text.starts_with("Obiekt") ? QvButton::No : answer; };
        tenth.show();
        tenth.reject();
        EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("przepadną: 9"));
        EXPECT_EQ(tenth.isVisible(), answer == QvButton::Cancel);
    }
}
