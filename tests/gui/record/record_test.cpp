// The record of an object, as the surveyor uses it.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "core/database/geometry.h"
#include "gui/editing/record/attributefields.h"
#include "gui/editing/record/objectattributesuserconfigdlg.h"
#include "gui/editing/record/recordattributesdlg.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/editing/record/vertexlistctrl.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/menubutton.h"
#include "qvcontrols/test/windows.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QToolButton>

using namespace Qt::StringLiterals;
using qv::RecordMode;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Drives the record windows over the demo job. A test opens one with Open(), types into its
// fields, clicks its button or the map, and compares three things: what the database now holds,
// what the message boxes said, gathered in boxes, and what the record reported through its
// callbacks, gathered in closed and stored. The point numbered 100 at (5701000, 6498000) is there
// in each test, and clicks on the map find it by just that place.
class Record : public testing::Test
{
protected:
    Record()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(900, 700);
        program.Frame().show();
        point = database().AddObject(NewPoint({5701000, 6498000}, "100"));
    }

    CGDatabase& database() { return program.Database(); }
    // Dereferences without a check, so the handle must not name an erased object. One that was
    // merely removed is still found, with active false, which
    // RemovesAnObjectWithOrWithoutItsPoints relies on. Where an object may have been erased, ask
    // GetLiveObject() and test for null.
    const MapObject& Get(OBJHANDLE handle) { return *database().GetLiveObject(handle); }
    MapObject NewPoint(const CQvPoint2& place, const char* number)
    {
        // The point is made but not yet in the database: it has no handle until AddObject() is
        // called.
        MapObject made(*program.Document().Register().GetCodeByName("GUPGZA"), place);
        SetAttrValue(database(), made, "_number", number);
        return made;
    }

    CRecordDlg* Open(qv::RecordRequest request)
    {
        // Both lists go on growing over every window that a test opens, and nothing here empties
        // them. PicksEndOnceWhicheverWay therefore expects two entries in closed after its second
        // record.
        request.closed = [this](bool isDone) { closed.push_back(isDone); };
        request.stored = [this](OBJHANDLE object) { stored.push_back(object); };
        OpenRecord(program, std::move(request));
        return Last();
    }
    CRecordDlg* Last()
    {
        // Children are kept in the order in which they were added, so the last is the newest.
        // Records already closed can still be among them, since they wait for their deletion; the
        // first would often be the wrong one.
        const auto all = program.Frame().findChildren<CRecordDlg*>();
        return all.isEmpty() ? nullptr : all.last();
    }
    static qv::FieldEditor& Field(CRecordDlg& record, const QString& name)
    {
        return *record.findChild<qv::FieldEditor*>(name);
    }
    static void Type(CRecordDlg& record, const QString& field, const QString& text)
    {
        auto* line = Field(record, field).findChild<QLineEdit*>();
        // Setting the focus also makes the field typed into before lose it, which is how a test
        // leaves a field. With everything selected, the first key replaces the old text. Real key
        // presses are used because setText() would not count as an edit by the user.
        line->setFocus();
        line->selectAll();
        QTest::keyClicks(line, text);
    }
    static QPushButton& Ok(CRecordDlg& record) { return *record.findChild<QPushButton*>(u"ok"_s); }
    void ClickMap(const CQvPoint2& place)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(place));
    }
    // A window ended with deleteLater() goes when control returns to an event loop, and the tests
    // do not return to one. Sending the posted deletions by hand makes the window go now, so that
    // a QPointer to it turns null.
    void FinishDeletions() { QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); }

    // Members are built in this order and destroyed in the reverse one, so the settings and the
    // answers to boxes exist before the program and outlive it.
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    OBJHANDLE point;
    std::vector<bool> closed;
    std::vector<OBJHANDLE> stored;
};

} // namespace

TEST_F(Record, ShowsTheNextEntryOfAGroupWhereTheKeyboardIs)
{
    const CODESTC& buildings = *program.Document().Register().GetCodeByName("GESBUD");
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = database().GetObjectsOfCode(buildings).front()});
    record->findChild<QToolButton*>(u"addOccurrence"_s)->click();
    // The new fields get their places through posted layout events; before these have run, the
    // positions compared below would mean nothing.
    QCoreApplication::processEvents();
    const QWidget* page = record->findChild<qv::AttributeFields*>()->viewport();
    const QWidget* field = QApplication::focusWidget();
    ASSERT_TRUE(field && page->isAncestorOf(field));
    // The viewport is the part of the form that shows. A field scrolled out of sight maps to a
    // point above or below its rectangle, even though it has the focus.
    EXPECT_TRUE(page->rect().contains(field->mapTo(page, field->rect().center())));
}

TEST_F(Record, LooksAndActsAsItsModeRightsAndObjectSay)
{
    const OBJHANDLE removed = database().AddObject(NewPoint({5701010, 6498000}, "101"));
    ASSERT_FALSE(database().RemoveObject(removed).IsError());
    for (const OBJHANDLE object : {point, removed}) // one's own objects may always be changed
        database().SetObjectFlags(object, ObjectFlag::Entered | AnyChange, {});
    CodeSettings& rights = *program.Document().Register().GetSettings(Get(point).code);
    for (const qv::RecordModeRow& mode : qv::RecordModes) {
        if (mode.IsNew() || mode.PicksObjects())
            continue;
        for (const bool isRemoved : {false, true})
            for (const bool hasRight : {false, true}) {
                rights.rights = hasRight ? CodeRights::FromBits(0xFF000000) : CodeRights();
                CRecordDlg* record = Open({.mode = mode.mode, .object = isRemoved ? removed : point});
                ASSERT_TRUE(record);
                const bool looksOnly = mode.action == qv::RecordAction::Look;
                // For an object still in use, Store with the right gives an enabled button, open
                // fields and no box; without the right, a disabled button, closed fields and one
                // box. Erase is refused even with the right. A removed object disables the button
                // of every mode but those that look, yet brings no box. Looking is open in all
                // four cases.
                const bool isRefused = !hasRight || mode.action == qv::RecordAction::Erase; // never what the centre has
                EXPECT_EQ(Ok(*record).text(), mode.button.toString());
                EXPECT_EQ(Ok(*record).isEnabled(), looksOnly || (!isRefused && !isRemoved));
                EXPECT_EQ(record->IsEditable(), mode.action == qv::RecordAction::Store && hasRight && !isRemoved);
                EXPECT_EQ(record->windowTitle(), u" %1 - %2"_s.arg(mode.title, ToQt(Get(point).code->table->name)));
                QCoreApplication::processEvents();
                EXPECT_EQ(boxes.texts.size(), !looksOnly && isRefused && !isRemoved ? 1U : 0U);
                boxes.texts.clear();
                record->reject();
                FinishDeletions();
            }
    }
    // Every record above was left with reject(), which is reported as false.
    EXPECT_EQ(std::ranges::count(closed, true), 0);
}

TEST_F(Record, TabLeadsFromValueToValuePastTheButtonsBesideThem)
{
    const CODESTC& parcels = *program.Document().Register().GetCodeByName("GESDZI");
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = database().GetObjectsOfCode(parcels).front()});
    record->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(record));
    Type(*record, u"POW"_s, u"0,1234"_s);
    for (const char* typed : {"WZ1W/00040001/5", "PR1P"}) {
        // The key goes to whatever has the focus. If Tab stopped at a button beside the value, the
        // text would be typed into that button and the field expected below would lack it.
        QTest::keyClick(record->focusWidget(), Qt::Key_Tab);
        QTest::keyClicks(record->focusWidget(), QString::fromLatin1(typed));
    }
    EXPECT_EQ(Field(*record, u"NKW"_s).GetText(), "WZ1W/00040001/5");
    EXPECT_THAT(Field(*record, u"NKS"_s).GetText(), testing::StartsWith("PR1P"));
}

// A point that got vertices there could not be saved any more.
TEST_F(Record, NothingLeadsToVerticesOfAPoint)
{
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
    auto* tabs = record->findChild<QTabWidget*>();
    // Ctrl+Tab goes to the next page that may be opened. For a point that is not page 1, the
    // geometry, so it lands on the relations. A building has page 1; when the record turns from it
    // to the point, that page closes and the first one takes its place.
    QTest::keyClick(tabs, Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(tabs->tabText(tabs->currentIndex()), u"Relacje"_s);
    record->LookAt(database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESBUD")).front());
    tabs->setCurrentIndex(1);
    EXPECT_EQ(tabs->tabText(tabs->currentIndex()), u"Geometria"_s);
    record->LookAt(point);
    EXPECT_EQ(tabs->tabText(tabs->currentIndex()), u"Atrybuty"_s);
}

// The keyboard begins where a value is missing: one that is there is replaced by no stray key, and stored by no Enter.
TEST_F(Record, KeysChangeOnlyTheFieldThatHeChose)
{
    const OBJHANDLE parcel =
        database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI")).front();
    const std::string number(Get(parcel).ValueOf("_number"));
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = parcel});
    record->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(record));
    // The parcel lacks nothing, so the keyboard does not begin in a value: the 7 goes nowhere and
    // Return neither changes the number nor closes the window.
    QTest::keyClicks(record->focusWidget(), u"7"_s);
    QTest::keyClick(record->focusWidget(), Qt::Key_Return);
    EXPECT_TRUE(record->isVisible());
    EXPECT_EQ(Field(*record, u"_number"_s).GetText(), number);
    record->reject();

    // This object has a code and nothing else, so the keyboard begins in the missing number and
    // the 7 lands there. Return still does not store it, nor does it bring up a box about other
    // values.
    record = Open({.mode = RecordMode::Enter, .prepared = MapObject(*Get(point).code)});
    record->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(record));
    QTest::keyClicks(record->focusWidget(), u"7"_s);
    QTest::keyClick(record->focusWidget(), Qt::Key_Return);
    EXPECT_EQ(Field(*record, u"_number"_s).GetText(), "7");
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_THAT(stored, IsEmpty());
}

// Two parcels in a row, each drawn first.
TEST_F(Record, StaysOnItsPageForTheNextObject)
{
    CRecordDlg* record = Open(
        {.mode = RecordMode::Enter, .prepared = MapObject(*program.Document().Register().GetCodeByName("BOLOGT"))});
    auto* tabs = record->findChild<QTabWidget*>();
    tabs->setCurrentIndex(1);
    boxes.answer = QvButton::Ok;
    // The second line lies 5 m beside the first, with points of its own, so it is not the same
    // object entered twice.
    for (const double north : {0.0, 5.0}) {
        const OBJHANDLE from = database().AddVertexPoint({5701000 + north, 6498100}),
                        to = database().AddVertexPoint({5701000 + north, 6498105});
        record->Edit().Change(qv::EditedPart::Vertices, [&](MapObject& line) {
            line.EditParts().visible = {{from.Index(), {}}, {to.Index(), {}}};
        });
        // Moves the focus away from the list of vertices on purpose: after storing, the record
        // must put it back there for the next object.
        record->findChild<QComboBox*>(u"marks"_s)->setFocus();
        Ok(*record).click();
        EXPECT_EQ(tabs->currentIndex(), 1);
        EXPECT_EQ(record->focusWidget(), record->findChild<VertexListCtrl*>());
    }
    EXPECT_EQ(stored.size(), 2U) << testing::PrintToString(boxes.texts);
}

TEST_F(Record, KeepsATypedPrecinct)
{
    const OBJHANDLE parcel =
        database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI")).front();
    const std::string there(Get(parcel).ValueOf("_s.Obręb.n"_pl));
    JobData job = database().GetJob();
    job.cadastralPrecinct = "0009";
    database().SetJob(job);
    boxes.answer = QvButton::Ok;
    CRecordDlg* record = Open(
        {.mode = RecordMode::Enter, .prepared = MapObject(*program.Document().Register().GetCodeByName("GEPPGD"))});
    // The first point is typed no precinct and must take that of the parcel it lies in, although
    // the job names 0009. The second gets 0009 typed and must keep it, although it lies at the
    // same parcel. Both come from one record, which goes on to the next object after storing.
    for (const bool isTyped : {false, true}) {
        if (isTyped)
            Type(*record, u"_s.Obręb.n"_s, u"0009"_s);
        record->Edit().Change(qv::EditedPart::Values, [&](MapObject& copy) {
            copy.position = GetLabelPoint(database(), Get(parcel)).position;
            // The bool counts as 0 or 1, so the second point stands 1 m north of the first and not
            // on top of it.
            copy.position.x += isTyped;
        });
        Ok(*record).click();
        ASSERT_FALSE(stored.empty()) << testing::PrintToString(boxes.texts);
        EXPECT_EQ(Get(stored.back()).ValueOf("_s.Obręb.n"_pl), isTyped ? "0009" : there);
    }
    EXPECT_EQ(stored.size(), 2U);
}

// A required value may be missing while the form is chosen.
TEST_F(Record, ConfiguresItsFieldsBeforeTheyAreFilled)
{
    CRecordDlg* record = Open(
        {.mode = RecordMode::Enter, .prepared = MapObject(*program.Document().Register().GetCodeByName("GESDZI"))});
    Type(*record, u"NKW"_s, u"WZ1W/00040001/5"_s);
    int opened = 0;
    // The click below does not come back until the window for choosing fields is closed, so its
    // answer is queued before. Counting the windows shows that one really opened; otherwise the
    // value would be found unchanged for the wrong reason.
    QTimer::singleShot(0, record, [&] {
        for (auto* window : record->findChildren<CObjectAttributesUserConfigDlg*>()) {
            ++opened;
            window->accept();
        }
    });
    record->findChild<QPushButton*>(u"configure"_s)->click();
    EXPECT_EQ(opened, 1);
    EXPECT_EQ(record->Edit().Object().ValueOf("NKW"), "WZ1W/00040001/5");
}

TEST_F(Record, OpensCentredInTheSizeOfTheLastOne)
{
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
    // Neither the place nor the size is the usual one. The next record takes over the size, 700 x
    // 600, but not the corner (5, 7): it opens over the middle of the frame. The few pixels
    // allowed are for rounding.
    record->setGeometry(5, 7, 700, 600);
    record->reject();
    record = Open({.mode = RecordMode::Edit, .object = point});
    EXPECT_EQ(record->size(), QSize(700, 600));
    EXPECT_LT((record->geometry().center() - program.Frame().geometry().center()).manhattanLength(), 5);
    // Centring belongs to the opening alone. A record that hid for a pick comes back to where the
    // user had moved it.
    record->move(30, 40);
    record->findChild<CRecordAttributesDlg*>()->findChild<QPushButton*>(u"pick"_s)->click();
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_EQ(record->pos(), QPoint(30, 40)) << "back from the map";
}

TEST_F(Record, StoresWhatWasTypedOrLeadsToWhatIsWrong)
{
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
    Type(*record, u"_number"_s, u"7"_s);
    // The record works on a copy of the object, so what is typed does not reach the database
    // before the button is clicked.
    EXPECT_EQ(Get(point).ValueOf("_number"), "100");
    Type(*record, u"_H"_s, u"wysoko"_s);
    Ok(*record).click();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Błędna wartość!")));
    EXPECT_TRUE(record->isVisible());
    EXPECT_TRUE(stored.empty());
    EXPECT_EQ(Field(*record, u"_H"_s).GetText(), "wysoko"); // nothing typed is lost

    // The decimal comma is accepted while typing, and the value is stored with a point, as 101.5.
    Type(*record, u"_H"_s, u"101,5"_s);
    Ok(*record).click();
    EXPECT_THAT(stored, ElementsAre(point));
    EXPECT_THAT(closed, ElementsAre(true));
    EXPECT_EQ(Get(point).ValueOf("_number"), "7");
    EXPECT_EQ(Get(point).ValueOf("_H"), "101.5");
}

TEST_F(Record, TheSecondOfTwoAsksBeforeItReplacesTheFirst)
{
    CRecordDlg* first = Open({.mode = RecordMode::Edit, .object = point});
    CRecordDlg* second = Open({.mode = RecordMode::Edit, .object = point});
    ASSERT_NE(first, second);
    Type(*first, u"_number"_s, u"1"_s);
    Type(*second, u"_number"_s, u"2"_s);
    // Both records hold the object as it was when they opened. Once the first has stored 1, the
    // copy in the second is out of date, so its button asks. Yes reads the object again: the typed
    // 2 is dropped and 1 is shown. From then on the copy is fresh, and the 3 can be stored.
    // LeadsToTheRelationWithAnErasedObject gives the other answer.
    Ok(*first).click();
    boxes.answer = QvButton::Yes; // read again
    Ok(*second).click();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("zmieniono w innym oknie")));
    EXPECT_EQ(Field(*second, u"_number"_s).GetText(), "1");
    EXPECT_EQ(Get(point).ValueOf("_number"), "1");
    Type(*second, u"_number"_s, u"3"_s);
    Ok(*second).click();
    EXPECT_EQ(Get(point).ValueOf("_number"), "3");
}

TEST_F(Record, EntersPointAfterPointUntilThePickIsEnded)
{
    program.View().ZoomToRect({5700990, 6497990, 5701010, 6498010});
    CRecordDlg* record = Open({.mode = RecordMode::Enter, .prepared = MapObject(*Get(point).code), .offersAuto = true});
    record->findChild<QCheckBox*>(u"auto"_s)->setChecked(true);
    const std::size_t before = database().CountObjects(OBJSEL::Points);
    boxes.answer = QvButton::Ok;
    // With the box ticked the button begins a pick instead of storing: the record hides, and each
    // click on the map stores another point with no further question of place. Escape ends the
    // pick and shows the record again.
    Ok(*record).click();
    EXPECT_FALSE(record->isVisible());
    ClickMap({5701003, 6498003});
    ClickMap({5701006, 6498006});
    EXPECT_EQ(stored.size(), 2U);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_TRUE(record->isVisible());
    EXPECT_EQ(database().CountObjects(OBJSEL::Points), before + 2);
    record->reject();
    // False although two points were stored: closed tells how the window was left, stored what
    // came of it, and the two are reported apart.
    EXPECT_THAT(closed, ElementsAre(false));
}

TEST_F(Record, PicksEndOnceWhicheverWay)
{
    const auto begin = [&] { return Open({.mode = RecordMode::EditPicked}); };
    // A QPointer turns null when the window is deleted, so the test can tell a record that is gone
    // from one that is just hidden.
    QPointer<CRecordDlg> record = begin();
    EXPECT_FALSE(record->isVisible());
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    FinishDeletions();
    EXPECT_FALSE(record);
    EXPECT_THAT(closed, ElementsAre(false));

    program.View().ZoomToRect({5700990, 6497990, 5701010, 6498010});
    record = begin();
    ClickMap({5701000, 6498000});
    ASSERT_TRUE(record->isVisible());
    Type(*record, u"_number"_s, u"8"_s);
    // In this mode storing does not close the record: it hides and waits for the next object to be
    // picked. The new job thus comes in the middle of a pick, which must end the record, report it
    // once and leave no command behind in the view.
    Ok(*record).click(); // and on to the next one
    EXPECT_FALSE(record->isVisible());
    EXPECT_EQ(Get(point).ValueOf("_number"), "8");
    program.Document().NewJob();
    FinishDeletions();
    EXPECT_FALSE(record);
    EXPECT_EQ(closed.size(), 2U);
    EXPECT_TRUE(program.View().Commands().Commands().empty());
}

TEST_F(Record, EscapeComesBackFromEveryPickWithWhatWasTyped)
{
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
    Type(*record, u"_number"_s, u"7"_s);
    // The 7 is typed once and never confirmed. Finding it after every round shows that the record
    // is the same one, just hidden, and was not read again from the database.
    for (const char* command : {"show", "zoom", "pick", "copy"}) {
        record->findChild<CRecordAttributesDlg*>()->findChild<QPushButton*>(QLatin1StringView(command))->click();
        EXPECT_FALSE(record->isVisible()) << command;
        QTest::keyClick(&program.View(), Qt::Key_Escape);
        EXPECT_TRUE(record->isVisible()) << command;
        EXPECT_EQ(Field(*record, u"_number"_s).GetText(), "7") << command;
    }
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_EQ(Get(point).position, CQvPoint2(5701000, 6498000));
}

TEST_F(Record, ACopiedObjectGoesNoSoonerThanItsCopyIsStored)
{
    program.View().ZoomToRect({5700990, 6497990, 5701010, 6498010});
    // Takes the data over from the point on the map and answers Yes to the question whether that
    // point may go. The answer is just noted: after reject() the original is still there, and it
    // goes when the copy is stored.
    const auto copy = [&] {
        CRecordDlg* record = Open({.mode = RecordMode::Enter, .prepared = MapObject(*Get(point).code)});
        boxes.answer = QvButton::Yes;
        record->findChild<QPushButton*>(u"copy"_s)->click();
        ClickMap({5701000, 6498000});
        EXPECT_TRUE(record->isVisible());
        EXPECT_EQ(Field(*record, u"_number"_s).GetText(), "100");
        return record;
    };
    copy()->reject();
    FinishDeletions();
    EXPECT_TRUE(Get(point).IsLive());
    boxes.texts.clear();
    Ok(*copy()).click();
    ASSERT_EQ(stored.size(), 1U);
    // The one box is that question. The copy has the number and the place of the original, yet no
    // box warns of a duplicate, because the original goes in the same step.
    EXPECT_EQ(boxes.texts.size(), 1U); // the original is no duplicate
    EXPECT_FALSE(database().GetLiveObject(point));
    EXPECT_EQ(Get(stored.front()).ValueOf("_number"), "100");
}

// Whoever measures an object anew takes its data over from the old one, which goes.
TEST_F(Record, ACopyStaysWhereItWasMeasured)
{
    program.View().ZoomToRect({5700990, 6497990, 5701010, 6498010});
    MapObject old = Get(point);
    SetAttrValue(database(), old, "_H", "180.00");
    ASSERT_FALSE(database().CommitObjectChange(old).IsError());
    // The new measurement has a place and a height of its own but no number. Copying fills what is
    // missing, the 100, and leaves what was measured: the place 4 m north and 3 m east of the old
    // one, and 181.25 instead of 180.00.
    MapObject measured(*Get(point).code, {5701004, 6498003});
    SetAttrValue(database(), measured, "_H", "181.25");
    CRecordDlg* record = Open({.mode = RecordMode::Complete, .prepared = measured});
    boxes.answer = QvButton::Yes;
    record->findChild<QPushButton*>(u"copy"_s)->click();
    ClickMap({5701000, 6498000});
    Ok(*record).click();
    ASSERT_EQ(stored.size(), 1U) << testing::PrintToString(boxes.texts);
    EXPECT_EQ(Get(stored.front()).ValueOf("_number"), "100");
    EXPECT_EQ(Get(stored.front()).position, measured.position);
    EXPECT_EQ(Get(stored.front()).ValueOf("_H"), "181.25");
}

TEST_F(Record, IsStoredAlsoWhenTheCopiedObjectIsGoneAlready)
{
    program.View().ZoomToRect({5700990, 6497990, 5701010, 6498010});
    CRecordDlg* record = Open({.mode = RecordMode::Enter, .prepared = MapObject(*Get(point).code)});
    boxes.answer = QvButton::Yes;
    record->findChild<QPushButton*>(u"copy"_s)->click();
    ClickMap({5701000, 6498000});
    // The record still means to remove the original when it stores. Finding it gone already must
    // not stop the copy from being stored.
    ASSERT_FALSE(database().EraseObject(point, false).IsError());
    Ok(*record).click();
    EXPECT_EQ(stored.size(), 1U) << testing::PrintToString(boxes.texts);
}

TEST_F(Record, LeadsBackToAWrongValueFromAnotherPage)
{
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
    auto* pages = record->findChild<QTabWidget*>();
    Type(*record, u"_H"_s, u"wysoko"_s);
    // Any page without the field would do. The wrong text is left as it is on the way, and the
    // button turns back to page 0 to show it.
    pages->setCurrentIndex(4);
    Ok(*record).click();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Błędna wartość!")));
    EXPECT_EQ(pages->currentIndex(), 0);
    EXPECT_EQ(Field(*record, u"_H"_s).GetText(), "wysoko");
    EXPECT_TRUE(stored.empty());
}

TEST_F(Record, LeadsToTheFieldThatTheCheckOfTheObjectNames)
{
    CRecordDlg* record = Open(
        {.mode = RecordMode::Edit, .object = database().FindByIdentifier("2F67374A71D658582AA21A56D87121A6")->handle});
    // Digits this time, so the complaint is another than for a word in a number field: it quotes
    // the caption of the attribute, and the record has to find the editor that belongs to it.
    Type(*record, u"ROK"_s, u"19851986"_s);
    Ok(*record).click();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("'Rok zakończenia budowy'")));
    EXPECT_TRUE(Field(*record, u"ROK"_s).isAncestorOf(record->focusWidget()));
}

TEST_F(Record, LeadsToTheCoordinateThatIsWrong)
{
    // One coordinate has lost a digit and the other has gained one. Both are proper numbers, so
    // the message speaks of the coordinates of the point, and the focus tells which of the two is
    // meant.
    for (const auto& [field, text] : {std::pair(u"_X"_s, u"570100"_s), {u"_Y"_s, u"64980000"_s}}) {
        boxes.texts.clear();
        CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
        Type(*record, field, text);
        Ok(*record).click();
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("współrzędne punktu")));
        EXPECT_TRUE(Field(*record, field).isAncestorOf(record->focusWidget())) << field.toStdString();
        // Leaving with an unsaved value asks first; Yes lets it go, so the next round starts from
        // an unchanged point.
        boxes.answer = QvButton::Yes;
        record->reject();
        FinishDeletions();
    }
}

TEST_F(Record, GeometryGoesBackToThatBeforeTheChanges)
{
    const OBJHANDLE house = database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESBUD")).front();
    const auto outline = [&] { return Get(house).Parts().visible; };
    const std::vector<VERTSTC> before = outline();
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = house});
    // Takes out the second vertex directly in the copy, as an edit on the map would end up doing.
    // The outline kept in before is a copy too, so it does not change along.
    record->Edit().Change(qv::EditedPart::Vertices, [](MapObject& copy) {
        copy.EditParts().visible.erase(copy.EditParts().visible.begin() + 1);
    });
    boxes.answer = QvButton::Ok;
    Ok(*record).click();
    ASSERT_EQ(outline().size(), before.size() - 1);

    record = Open({.mode = RecordMode::Edit, .object = house});
    // The last entry of the menu leads back to the outline before the change just stored. It
    // alters the copy in the record, so the button is needed once more to bring it to the
    // database.
    record->findChild<CQvMenuButton*>(u"changes"_s)->GetButtonMenu()->actions().last()->trigger();
    Ok(*record).click();
    EXPECT_EQ(outline(), before);
}

TEST_F(Record, TheProgramDoesNotEndOverTypedValues)
{
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
    Type(*record, u"_number"_s, u"7"_s);
    Type(*record, u"_H"_s, u"1"_s); // leaves the first field
    boxes.answer = QvButton::No;
    // close() returns false when the window refuses. One question covers the record, though two of
    // its values were typed.
    EXPECT_FALSE(program.Frame().close());
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Porzucić")));
    EXPECT_TRUE(record->isVisible());
}

TEST_F(Record, RemovesAnObjectWithOrWithoutItsPoints)
{
    const auto fence = [&](double north) {
        MapObject line(*program.Document().Register().GetCodeByName("GELULI"));
        for (const double east : {0.0, 5.0})
            line.EditParts().visible.push_back(
                {database().AddVertexPoint({5701000 + north, 6498100 + east}).Index(), {}});
        return database().AddObject(line);
    };
    for (const QvButton answer : {QvButton::Cancel, QvButton::No, QvButton::Yes}) {
        // The value of the answer serves as the northing, so the three fences lie apart and do not
        // share points.
        const OBJHANDLE line = fence(static_cast<double>(answer));
        CRecordDlg* record = Open({.mode = RecordMode::Remove, .object = line});
        boxes.answer = answer;
        Ok(*record).click();
        EXPECT_EQ(Get(line).active, answer == QvButton::Cancel);
        // Cancel leaves line and points, No removes the line alone, Yes removes the points with
        // it.
        EXPECT_EQ(database().GetVertexPoint(Get(line).Parts().visible.front())->active, answer != QvButton::Yes);
        // After Cancel the record is still open and must be closed before the next round. In the
        // other rounds it has not been deleted yet, so the pointer can still be used.
        record->reject();
        FinishDeletions();
    }
}

TEST_F(Record, SaysThatItsObjectIsGoneAndKeepsWhatWasTyped)
{
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = point});
    Type(*record, u"_number"_s, u"7"_s);
    ASSERT_FALSE(database().EraseObject(point, false).IsError());
    Ok(*record).click();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("skasowany")));
    EXPECT_TRUE(record->isVisible());
    EXPECT_EQ(Field(*record, u"_number"_s).GetText(), "7");
    EXPECT_THAT(stored, IsEmpty());
    record->reject();
    EXPECT_THAT(closed, ElementsAre(false));
}

TEST_F(Record, LeadsToTheRelationWithAnErasedObject)
{
    const OBJHANDLE house = database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESBUD")).front();
    const auto isAddress = [&](const OBJRELSTC& entry) { return Get(entry.other).code->name == "GEPADR"; };
    // A copy, because address points into it and is still needed after the relations of the house
    // have been changed.
    const std::vector<OBJRELSTC> relations = Get(house).Parts().relations;
    const auto address = std::ranges::find_if(relations, isAddress);
    ASSERT_NE(address, relations.end());
    MapObject foreign = Get(house); // the list does not show what the code set lacks
    // Put in front of the others, so that the rows of the list no longer match the places in the
    // vector: the first row is the second relation. The record has to allow for this when it leads
    // to the wrong one.
    foreign.EditParts().relations.insert(
        foreign.EditParts().relations.begin(),
        {&program.Document().Register().GetUnknownRelation("Inna"), relations.front().other, false});
    ASSERT_FALSE(database().CommitObjectChange(foreign).IsError());
    database().SetObjectFlags(address->other, ObjectFlag::Entered, {}); // one's own may be erased
    CRecordDlg* record = Open({.mode = RecordMode::Edit, .object = house});
    Type(*record, u"_number"_s, u"77001"_s);
    ASSERT_FALSE(database().EraseObject(address->other, true).IsError());
    boxes.answer = QvButton::No; // replace what the other window did
    Ok(*record).click();
    EXPECT_TRUE(stored.empty());
    auto* pages = record->findChild<QTabWidget*>();
    EXPECT_EQ(pages->tabText(pages->currentIndex()), u"Relacje"_s) << testing::PrintToString(boxes.texts);
    // No row is chosen here, so this also shows that the record had chosen the right one: with
    // another relation removed, the one to the erased address would stop the storing again.
    pages->currentWidget()->findChild<QPushButton*>(u"remove"_s)->click();
    Ok(*record).click();
    EXPECT_EQ(Get(house).ValueOf("_number"), "77001") << testing::PrintToString(boxes.texts);
}

TEST_F(Record, LooksRightOnEveryPage)
{
    const OBJHANDLE house = database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESBUD")).front();
    for (int page = 0; page < 5; ++page)
        EXPECT_THAT(qv::test::CheckLook(u"record-%1"_s.arg(page),
                                        [&] {
                                            // Made anew inside the function, because the record
                                            // takes the request over by a move and a second call
                                            // would find it empty.
                                            qv::RecordRequest request{.mode = RecordMode::Edit, .object = house};
                                            auto record = std::make_unique<CRecordDlg>(program, std::move(request),
                                                                                       RunningToken());
                                            // The window is made directly and not through
                                            // OpenRecord(), so it has to be started here.
                                            record->Begin();
                                            record->findChild<QTabWidget*>()->setCurrentIndex(page);
                                            QTest::qWait(10); // the form learns its height in steps
                                            return record;
                                        }),
                    IsEmpty());
    const std::string& group = Get(house).code->table->name;
    CAttributeConfigInterface config(program.Document().Register());
    std::vector<AttributeDisplay> rows = config.GetDisplayData(group);
    const auto configure = [&] { return std::make_unique<CObjectAttributesUserConfigDlg>(group, config, rows); };
    EXPECT_THAT(qv::test::CheckLook(u"record-config"_s, configure), IsEmpty());
}

// Each address lies at one street.
TEST_F(Record, ACopiedStreetThatStaysKeepsItsAddresses)
{
    program.View().ZoomToRect({5700990, 6497950, 5701060, 6498050});
    const CCityStreetsDictionary& town = database().GetJob().addresses.front();
    ASSERT_GT(town.streets.size(), 1U);
    const CODESTC& code = *program.Document().Register().GetCodeByName("GELULI");
    MapObject address(*program.Document().Register().GetCodeByName("GEPADR"), {5701020, 6498010});
    SetAttrValue(database(), address, "ULI.n", town.streets[0]);
    const OBJHANDLE house = database().AddObject(address);
    MapObject street(code);
    // The ends lie at 6497990 and 6498030, so the name stands about the middle, 6498010, which is
    // where the click below looks for it.
    for (const double east : {6497990.0, 6498030.0})
        street.EditParts().visible.push_back({database().AddVertexPoint({5701030, east}).Index(), {}});
    street.EditParts().relations.push_back({program.Document().Register().GetRelation("Adresy przy ulicy"), house});
    SetAttrValue(database(), street, "ULI.n", town.streets[0]);
    SetAttrValue(database(), street, "MJS.n", town.city);
    database().AddObject(street);
    const auto copy = [&](QvButton removes) {
        CRecordDlg* record = Open({.mode = RecordMode::Enter, .prepared = MapObject(code)});
        // Answers by the text, since more than one question may come: the one about removing the
        // old street gets the answer under test, the others get Ok.
        boxes.whenAsked = [removes](const std::string& text) {
            return text.starts_with("Czy skasować") ? removes : QvButton::Ok;
        };
        record->findChild<QPushButton*>(u"copy"_s)->click();
        ClickMap({5701030, 6498010}); // its name: nothing else of it is drawn
        record->Edit().Change(qv::EditedPart::Values,
                              [&](MapObject& object) { SetAttrValue(database(), object, "ULI.n", town.streets[1]); });
        return record;
    };
    CRecordDlg* record = copy(QvButton::No);
    EXPECT_EQ(record->Edit().Object().ValueOf("ULI.n"), town.streets[1]);
    // The old street stays and keeps its address, so the copy must start without it; otherwise the
    // address would lie at two streets.
    EXPECT_TRUE(record->Edit().Object().Parts().relations.empty());
    record->reject();
    FinishDeletions();

    // If the old one goes, its addresses go along.
    Ok(*copy(QvButton::Yes)).click();
    ASSERT_EQ(stored.size(), 1U) << testing::PrintToString(boxes.texts);
    // One and not two: the relation has passed from the old street to the new one. It was given on
    // the side of the street alone, and the address shows it because the database keeps both ends.
    EXPECT_EQ(Get(house).Parts().relations.size(), 1U);
}
