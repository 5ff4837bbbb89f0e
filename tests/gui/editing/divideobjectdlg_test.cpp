// A parcel is divided on the map, and its parts are completed one after another.
#include "divisionfixture.h"
#include "gui/editing/division/divideobjectdlg.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Adds the plainest division to the shared parcel. Tests that need other answers, more lines or a
// change halfway click the line themselves.
class Division : public DivisionTest
{
protected:
    // In two halves; the answers "Nie" stand for no further line and for leaving the divided object.
    void DrawLine()
    {
        boxes.answer = QvButton::No;
        program.Frame().Commands().Run(Command::DivideObject);
        // The first click picks the parcel by its inside. The next two lie on the southern and
        // northern sides, so the line ends by itself and leaves two parts of 20 by 40, 800 each.
        Click(20, 20);
        Click(0, 20);
        Click(40, 20);
    }
};

} // namespace

TEST_F(Division, LeavesNothingBehindWhenItIsGivenUp)
{
    const std::size_t points = CountPoints(), parcels = CountParcels();
    // Two ways to drop an unfinished line: the user's Escape, and another command that takes over
    // the view.
    const std::function<void()> ends[] = {
        [this] { QTest::keyClick(&program.View(), Qt::Key_Escape); },
        [this] { program.View().Commands().Push({.mode = qv::ViewMode::FreePoint}); }, // another window asks
    };
    for (const auto& end : ends) {
        program.Frame().Commands().Run(Command::DivideObject);
        Click(20, 20);
        // Six points that stop at 30, short of the northern side at 40, so the line is still open
        // when it is dropped.
        for (const double north : {0, 6, 12, 18, 24, 30})
            Click(north, 20);
        end();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
        EXPECT_THAT(boxes.texts, testing::IsEmpty());
    }
    // Takes away the view command pushed by the second way, which would otherwise receive the
    // clicks of DrawLine().
    QTest::keyClick(&program.View(), Qt::Key_Escape);

    DrawLine();
    CRecordDlg* record = Record();
    ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
    // The tolerance is wide because clicks land on whole screen pixels, and a small shift along a
    // 40 m line changes the area noticeably.
    EXPECT_NEAR(GetObjectArea(database(), record->Edit().Object()).value, 800, 30);
    // No part has been confirmed yet, so the division ends here without a question, even though
    // the boxes answer "Nie". AsksBeforeFilledInPartsGo shows the other case.
    record->reject();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(CountPoints(), points);
    EXPECT_EQ(CountParcels(), parcels);
    EXPECT_TRUE(database().GetLiveObject(parcel)->active);
}

// The end of the line brings questions before the window in which it was typed has ended its answer.
TEST_F(Division, AsksOnWhenTheLineWasTyped)
{
    qv::Program().answerBoxes = {}; // real ones, with event loops of their own
    // Turns null when the dialog is deleted, so the test can see whether the window is still there
    // during a question and gone at the end.
    QPointer<QDialog> window;
    // Waits for the window, since it may come back only after events have run, then types x as
    // north and y as east. Two decimals are enough for these whole metres.
    const auto type = [&](double north, double east) {
        ASSERT_TRUE(QTest::qWaitFor([&] {
            window = program.Frame().findChild<QDialog*>(u"typePoint"_s);
            return window && window->isVisible();
        }));
        window->findChild<QLineEdit*>(u"x"_s)->setText(QString::number(origin.x + north, 'f', 2));
        window->findChild<QLineEdit*>(u"y"_s)->setText(QString::number(origin.y + east, 'f', 2));
        window->accept();
    };
    int questions = 0;
    // The questions are modal and block the accept() that brought them, so they have to be
    // answered from a timer that fires inside their event loops.
    QTimer surveyor;
    surveyor.callOnTimeout([&] {
        if (auto* question = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            ++questions;
            // The typing window is still inside its accept() at this moment; deleting it now would
            // pull it from under its own call.
            EXPECT_TRUE(window);
            question->done(int(QvButton::No));
        }
    });
    surveyor.start(100);
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    program.Frame().Commands().Run(Command::EnterXY);
    type(0, 20);
    type(40, 20);
    // One question is about a further line, the other about the divided object.
    EXPECT_EQ(questions, 2);
    EXPECT_TRUE(Record());
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window; }));
}

TEST_F(Division, EndsWithTheObject)
{
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    // The parcel vanishes after it was picked and before the line begins. The next click has to
    // notice this, report it once and close the division.
    ASSERT_FALSE(database().EraseObject(parcel, true).IsError());
    Click(0, 20);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("nie ma już w robocie")));
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
}

// "Dodaj punkty" is open to whoever finds that the boundary lacks a corner.
TEST_F(Division, FollowsACornerThatTheObjectGetsMeanwhile)
{
    program.Document().Register().ResetCodeRights(true);
    // Puts a new corner before the given position of the outline and commits it, as another window
    // would while the division is open. The coordinates are metres from the fixture's origin.
    const auto addCorner = [this](double north, double east, std::size_t before) {
        MapObject changed = *database().GetLiveObject(parcel);
        qv::StoredVertices& ring = changed.EditParts().visible;
        ring.insert(ring.begin() + static_cast<std::ptrdiff_t>(before),
                    {database().AddVertexPoint({origin.x + north, origin.y + east}).Index(), {}});
        ASSERT_FALSE(database().CommitObjectChange(std::move(changed)).IsError());
    };
    const std::size_t parcels = CountParcels();
    boxes.answer = QvButton::No;
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    Click(0, 20);
    // Measured before the corner is added, so it is the area of the plain square, 1600.
    const double whole = GetObjectArea(database(), *database().GetLiveObject(parcel)).value;
    // Refers into the live object, so it is read only until addCorner() commits a changed outline.
    const auto& ring = database().GetLiveObject(parcel)->Parts().visible;
    const auto placeOf = [&](std::size_t index) { return database().GetVertexPoint(ring[index])->position; };
    // Finds the end of the eastern side instead of assuming it, since normalizing may reorder the
    // outline. In the order in which the fixture lists the corners, the side from (0,40) to
    // (40,40) gives 2.
    std::size_t east = 1; // the side with both ends at 40
    while (placeOf(east - 1).y < origin.y + 39 || placeOf(east).y < origin.y + 39)
        ++east;
    // The corner lies 10 m outside the middle of a 40 m side and adds a triangle of 40 * 10 / 2 =
    // 200. The line is half drawn at this point.
    addCorner(20, 50, east);
    Click(40, 20);
    CRecordDlg* record = Record();
    ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
    const double first = GetObjectArea(database(), record->Edit().Object()).value;
    // Either half may come first: about 800 for the western one, about 1000 for the eastern one
    // with the triangle.
    EXPECT_TRUE(std::abs(first - whole / 2) < 30 || std::abs(first - whole / 2 - 200) < 30) << first;
    Number(*record, "7001/1");
    boxes.answer = QvButton::Ok;
    record->accept();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    record = Record();
    ASSERT_TRUE(record);
    // Together the parts have to cover the changed parcel, 1800, with no gap along the new
    // boundary. The sum does not depend on where the line fell, so the tolerance is small.
    EXPECT_NEAR(first + GetObjectArea(database(), record->Edit().Object()).value, whole + 200, 0.1);

    // Now the parts are made, and would keep the boundary as it was.
    addCorner(30, 60, east);
    Number(*record, "7001/2");
    boxes.texts.clear();
    record->accept();
    // The last record is refused, and neither part stays in the job.
    EXPECT_THAT(boxes.texts, testing::Contains(testing::HasSubstr("w innym oknie")));
    EXPECT_EQ(CountParcels(), parcels);
    EXPECT_TRUE(database().GetLiveObject(parcel)->active);
}

TEST_F(Division, PutsItsPartsInPlaceOfTheObject)
{
    program.Document().Register().ResetCodeRights(true);
    const std::size_t parcels = CountParcels();
    DrawLine();
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>()->isVisible());
    // The second part gets the number of the first: back to the number at first, then he means it.
    for (const QvButton answer : {QvButton::Ok, QvButton::Cancel, QvButton::Ok}) {
        CRecordDlg* record = Record();
        ASSERT_TRUE(record);
        boxes.answer = answer;
        boxes.texts.clear();
        Number(*record, "7001/1");
        record->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        if (answer == QvButton::Cancel) {
            // The same record stays open with the focus in its number, ready for a correction.
            EXPECT_EQ(Record(), record);
            EXPECT_TRUE(record->findChild<QWidget*>(u"_number"_s)->isAncestorOf(record->focusWidget()));
        }
    }
    EXPECT_THAT(boxes.texts, testing::ElementsAre("Istnieje już obiekt o tym numerze."));
    // Two more and not one, because DrawLine() answered "Nie" about the divided parcel, and it is
    // still counted.
    EXPECT_EQ(CountParcels(), parcels + 2) << testing::PrintToString(boxes.texts);
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
}

TEST_F(Division, LeavesAnObjectThatMayNotBeRemoved)
{
    const CODESTC* code = database().GetLiveObject(parcel)->code;
    database().SetObjectFlags(parcel, ObjectFlag::Entered, {});
    // Insert alone lets the parts be added but does not let the parcel be removed.
    program.Document().Register().GetSettings(code)->rights = CodeRight::Insert;
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    Click(0, 20);
    boxes.whenAsked = [this](const std::string& text) {
        return text.starts_with("Kolejny") ? QvButton::No : QvButton::Yes; // "Usuń", and go on without that
    };
    Click(40, 20);
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("zostanie w robocie"));
    for (const char* number : {"7001/1", "7001/2"}) {
        CRecordDlg* record = Record();
        ASSERT_TRUE(record);
        Number(*record, number);
        record->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    // The parts were made beside the parcel, which is still active.
    EXPECT_TRUE(database().GetLiveObject(parcel)->active);
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
}

TEST_F(Division, AsksBeforeFilledInPartsGo)
{
    program.Document().Register().ResetCodeRights(true);
    bool isLastLine = false;
    boxes.whenAsked = [&](const std::string& text) {
        // The exchange gives "Tak" to the first "Kolejny" question and "Nie" to the second, as
        // well as to questions of other kinds. That makes two lines.
        return text.starts_with("Kolejny") && !std::exchange(isLastLine, true) ? QvButton::Yes : QvButton::No;
    };
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    // Lines at 10 and 30 cut the square into strips 10, 20 and 10 m wide, so parts remain after
    // the first is confirmed.
    for (const double east : {10, 30}) {
        Click(0, east);
        Click(40, east);
    }
    const auto next = [&] {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return Record();
    };
    CRecordDlg* record = next();
    ASSERT_TRUE(record);
    Number(*record, "7001/1");
    record->accept();
    const auto giveUp = [&](QDialog* window, QvButton answer) {
        ASSERT_TRUE(window);
        boxes.texts.clear();
        // The answer is captured by value, since the handler stays in `boxes` after giveUp() has
        // returned.
        boxes.whenAsked = [answer](const std::string&) { return answer; };
        window->reject();
        EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("Porzucić podział")));
    };
    // With one part confirmed, refusing the next would lose filled-in work, hence the question.
    // "Nie" brings the part back, "Tak" ends the whole division.
    giveUp(next(), QvButton::No);
    ASSERT_TRUE(next()) << "the part comes again";
    giveUp(next(), QvButton::Yes);
    EXPECT_FALSE(next());
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
}

TEST_F(Division, BeginsEachPartWithWhatWasConfirmedForTheOneBefore)
{
    program.Document().Register().ResetCodeRights(true);
    MapObject soil(*program.Document().Register().GetCodeByName("GESKKL"));
    // The soil area takes over the parcel's outline, and the parcel is erased below, so that the
    // clicks in DrawLine() pick the soil.
    soil.EditParts().visible = database().GetLiveObject(parcel)->Parts().visible;
    SetAttrValue(database(), soil, "KLU.n", "IV");
    database().AddObject(qv::Normalized(database(), soil));
    ASSERT_FALSE(database().EraseObject(parcel).IsError());
    DrawLine();
    CRecordDlg* record = Record();
    ASSERT_TRUE(record);
    boxes.answer = QvButton::Ok;
    record->Edit().Change(qv::EditedPart::Values,
                          [this](MapObject& part) { SetAttrValue(database(), part, "KLU.n", "III"); });
    record->accept();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    ASSERT_TRUE(Record()) << testing::PrintToString(boxes.texts);
    // The value confirmed in the first part wins over "IV" from the divided object.
    EXPECT_EQ(Record()->Edit().Object().ValueOf("KLU.n"), "III");
}
