// A parcel is divided on the map, and its parts are completed one after another.
#include "divisionfixture.h"
#include "gui/editing/division/divideobjectdlg.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

class Division : public DivisionTest
{
protected:
    // In two halves; the answers "Nie" stand for no further line and for leaving the divided object.
    void DrawLine()
    {
        boxes.answer = QvButton::No;
        program.Frame().Commands().Run(Command::DivideObject);
        Click(20, 20);
        Click(0, 20);
        Click(40, 20);
    }
    // `boxes` keeps what the last one said.
    void StoreTwoParts()
    {
        for (const char* number : {"7001/1", "7001/2"}) {
            CRecordDlg* record = Record();
            ASSERT_TRUE(record);
            boxes.answer = QvButton::Ok;
            boxes.texts.clear();
            Number(*record, number);
            record->accept();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }
    void AddNeighbour()
    {
        MapObject neighbour(*database().GetLiveObject(parcel)->code);
        for (const CQvPoint2 place : {CQvPoint2{0, 0}, {0, 40}, {-40, 40}, {-40, 0}, {0, 0}})
            neighbour.EditParts().visible.push_back(
                {database().AddVertexPoint({origin.x + place.x, origin.y + place.y}).Index(), {}});
        SetAttrValue(database(), neighbour, "_number", "7002");
        database().AddObject(qv::Normalized(database(), neighbour));
    }
};

} // namespace

TEST_F(Division, LeavesNothingBehindWhenItIsGivenUp)
{
    const std::size_t points = CountPoints(), parcels = CountParcels();
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    Click(0, 20);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());

    DrawLine();
    CRecordDlg* record = Record();
    ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
    EXPECT_NEAR(GetObjectArea(database(), record->Edit().Object()).value, 800, 30);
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
    QPointer<QDialog> window;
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
    QTimer surveyor;
    surveyor.callOnTimeout([&] {
        if (auto* question = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            ++questions;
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
    EXPECT_EQ(questions, 2);
    EXPECT_TRUE(Record());
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window; }));
}

TEST_F(Division, WaitsWhileAnotherWindowAsksOnTheMap)
{
    boxes.answer = QvButton::No;
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    Click(0, 20);
    auto* goOn = program.Frame().findChild<QPushButton*>(u"goOn"_s);
    const std::function<void()> others[] = {
        [this] { program.View().Commands().Push({.mode = qv::ViewMode::FreePoint}); },
        [this] { program.View().WaitForClick({}, &program.View(), [] {}); },
    };
    for (const auto& ask : others) {
        ask();
        ASSERT_TRUE(goOn->isVisible());
        QTest::keyClick(&program.View(), Qt::Key_Escape);
        goOn->click();
        EXPECT_FALSE(goOn->isVisible());
    }
    Click(40, 20);
    EXPECT_TRUE(Record()) << "the line goes on where it was";
}

TEST_F(Division, EscapeAsksBeforeALongLineGoes)
{
    boxes.answer = QvButton::No;
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
    for (const double north : {0, 6, 12, 18, 24, 30})
        Click(north, 20);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("Porzucić")));
    Click(40, 20);
    EXPECT_TRUE(Record()) << "the line goes on";
}

TEST_F(Division, EndsWithTheObject)
{
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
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
    const double whole = GetObjectArea(database(), *database().GetLiveObject(parcel)).value;
    const auto& ring = database().GetLiveObject(parcel)->Parts().visible;
    const auto placeOf = [&](std::size_t index) { return database().GetVertexPoint(ring[index])->position; };
    std::size_t east = 1; // the side with both ends at 40
    while (placeOf(east - 1).y < origin.y + 39 || placeOf(east).y < origin.y + 39)
        ++east;
    addCorner(20, 50, east);
    Click(40, 20);
    CRecordDlg* record = Record();
    ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
    const double first = GetObjectArea(database(), record->Edit().Object()).value;
    EXPECT_TRUE(std::abs(first - whole / 2) < 30 || std::abs(first - whole / 2 - 200) < 30) << first;
    Number(*record, "7001/1");
    boxes.answer = QvButton::Ok;
    record->accept();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    record = Record();
    ASSERT_TRUE(record);
    EXPECT_NEAR(first + GetObjectArea(database(), record->Edit().Object()).value, whole + 200, 0.1);

    // Now the parts are made, and would keep the boundary as it was.
    addCorner(30, 60, east);
    Number(*record, "7001/2");
    boxes.texts.clear();
    record->accept();
    EXPECT_THAT(boxes.texts, testing::Contains(testing::HasSubstr("w innym oknie")));
    EXPECT_EQ(CountParcels(), parcels);
    EXPECT_TRUE(database().GetLiveObject(parcel)->active);
}

TEST_F(Division, PutsItsPartsInPlaceOfTheObject)
{
    program.Document().Register().ResetCodeRights(true);
    const std::size_t parcels = CountParcels();
    DrawLine();
    int refused = 0;
    for (const char* number : {"7001/1", "7001/1", "7001/2"}) {
        CRecordDlg* record = Record();
        ASSERT_TRUE(record);
        if (!boxes.texts.empty() && boxes.texts.back().find("Inna część") != std::string::npos) {
            ++refused;
            EXPECT_TRUE(record->findChild<QWidget*>(u"_number"_s)->isAncestorOf(record->focusWidget()));
        }
        boxes.answer = QvButton::Ok;
        boxes.texts.clear();
        Number(*record, number);
        record->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(CountParcels(), parcels + 2) << testing::PrintToString(boxes.texts);
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
}

TEST_F(Division, LeavesAnObjectThatMayNotBeRemoved)
{
    const CODESTC* code = database().GetLiveObject(parcel)->code;
    database().SetObjectFlags(parcel, ObjectFlag::Entered, {});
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
    EXPECT_TRUE(database().GetLiveObject(parcel)->active);
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
}

TEST_F(Division, LeavesTheBoundaryAloneOnWhichAFenceIsDivided)
{
    program.Document().Register().ResetCodeRights(true);
    const CODESTC& code = *program.Document().Register().GetCodeByName("BOLOGT");
    MapObject fence(code);
    const std::span<const VERTSTC> corners = database().GetLiveObject(parcel)->Parts().visible;
    fence.EditParts().visible = {{database().AddVertexPoint({origin.x, origin.y - 8}).Index(), {}},
                                 {corners[0].point, {}},
                                 {corners[1].point, {}}};
    database().AddObject(qv::Normalized(database(), fence));
    const std::size_t fences = database().GetObjectsOfCode(code).size();
    boxes.answer = QvButton::No; // the divided fence stays
    program.Frame().Commands().Run(Command::DivideObject);
    Click(0, -5);
    Click(0, 20);
    boxes.answer = QvButton::Ok;
    for (int part = 0; part < 2; ++part) {
        CRecordDlg* record = Record();
        ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
        boxes.texts.clear();
        record->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(database().GetObjectsOfCode(code).size(), fences + 2);
    EXPECT_THAT(boxes.texts, testing::Not(testing::Contains(testing::HasSubstr("Podział zapisano"))));
}

// Whoever divides one of two neighbours hears that the other one lacks the new corner.
TEST_F(Division, NamesNeighboursWithoutTheNewPoints)
{
    program.Document().Register().ResetCodeRights(true);
    AddNeighbour();
    DrawLine();
    StoreTwoParts();
    ASSERT_FALSE(boxes.texts.empty());
    EXPECT_THAT(boxes.texts.back(), testing::AllOf(testing::HasSubstr("7002"), testing::HasSubstr("Dodaj punkty"),
                                                   testing::HasSubstr("bez punktu granicznego")));
}

// A corner that "Dodaj punkty" has put on the side is no boundary point either.
TEST_F(Division, NamesCornersWithoutPointsThatStoodBefore)
{
    program.Document().Register().ResetCodeRights(true);
    boxes.answer = QvButton::No;
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 10);
    Click(0, 0);
    Click(40, 40);
    StoreTwoParts();
    ASSERT_FALSE(boxes.texts.empty());
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("bez punktu granicznego"));
}

TEST_F(Division, AsksBeforeFilledInPartsGo)
{
    program.Document().Register().ResetCodeRights(true);
    bool isLastLine = false;
    boxes.whenAsked = [&](const std::string& text) {
        return text.starts_with("Kolejny") && !std::exchange(isLastLine, true) ? QvButton::Yes : QvButton::No;
    };
    program.Frame().Commands().Run(Command::DivideObject);
    Click(20, 20);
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
        boxes.whenAsked = [answer](const std::string&) { return answer; };
        window->reject();
        EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("Porzucić podział")));
    };
    giveUp(next(), QvButton::No);
    ASSERT_TRUE(next()) << "the part comes again";
    giveUp(program.Frame().findChild<CDivideObjectDlg*>(), QvButton::Yes);
    EXPECT_FALSE(next());
    EXPECT_FALSE(program.Frame().findChild<CDivideObjectDlg*>());
}

TEST_F(Division, AsksForNoBoundaryPointsWhereUsesOfLandMeet)
{
    program.Document().Register().ResetCodeRights(true);
    AddNeighbour();
    MapObject use(*program.Document().Register().GetCodeByName("GESKLU"));
    use.EditParts().visible = database().GetLiveObject(parcel)->Parts().visible;
    SetAttrValue(database(), use, "SPU.n", "Bp");
    database().AddObject(qv::Normalized(database(), use));
    ASSERT_FALSE(database().EraseObject(parcel).IsError());
    DrawLine();
    for (int part = 0; part < 2; ++part) {
        CRecordDlg* record = Record();
        ASSERT_TRUE(record);
        boxes.answer = QvButton::Ok;
        boxes.texts.clear();
        record->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    ASSERT_FALSE(boxes.texts.empty());
    EXPECT_THAT(boxes.texts.back(), testing::AllOf(testing::HasSubstr("Podział zapisano"),
                                                   testing::Not(testing::HasSubstr("punktu granicznego"))));
}

TEST_F(Division, AsksForNoBoundaryPointsInTheWallsOfABuilding)
{
    program.Document().Register().ResetCodeRights(true);
    const CODESTC& code = *program.Document().Register().GetCodeByName("GESBUD");
    MapObject house(code);
    house.EditParts().visible = database().GetLiveObject(parcel)->Parts().visible;
    SetAttrValue(database(), house, "RFB", "m");
    database().AddObject(qv::Normalized(database(), house));
    ASSERT_FALSE(database().EraseObject(parcel).IsError());
    const std::size_t before = database().GetObjectsOfCode(code).size();
    DrawLine();
    boxes.texts.clear();
    boxes.answer = QvButton::Ok;
    for (int part = 0; part < 2; ++part) {
        CRecordDlg* record = Record();
        ASSERT_TRUE(record);
        record->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(database().GetObjectsOfCode(code).size(), before + 2);
    EXPECT_THAT(boxes.texts, testing::Each(testing::Not(testing::HasSubstr("punktu granicznego"))));
}

// What was typed for the first part of a soil contour is no proposal for the second one.
TEST_F(Division, OffersWhatTheDividedObjectSaysWhereItIsNoParcel)
{
    program.Document().Register().ResetCodeRights(true);
    MapObject soil(*program.Document().Register().GetCodeByName("GESKKL"));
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
    EXPECT_EQ(Record()->Edit().Object().ValueOf("KLU.n"), "IV");
}

TEST_F(Division, TellsOfTheAddressesOfAPartThatGotAnotherName)
{
    const CGCodeRegister& codes = program.Document().Register();
    program.Document().Register().ResetCodeRights(true);
    const CCityStreetsDictionary& town = database().GetJob().addresses.front();
    const auto setStreet = [&](MapObject& object, const std::string& name) {
        SetAttrValue(database(), object, "MJS.n", town.city);
        SetAttrValue(database(), object, "ULI.n", name);
    };
    MapObject street(*codes.GetCodeByName("GELULI"));
    for (const double east : {0, 40}) {
        MapObject address(*codes.GetCodeByName("GEPADR"), {origin.x + 48, origin.y + east});
        setStreet(address, town.streets[0]);
        street.EditParts().visible.push_back({database().AddVertexPoint({origin.x + 45, origin.y + east}).Index(), {}});
        street.EditParts().relations.push_back(
            {codes.GetRelation("Adresy przy ulicy"), database().AddObject(address), false});
    }
    setStreet(street, town.streets[0]);
    database().AddObject(street);
    boxes.whenAsked = [](const std::string& text) {
        return text.starts_with("Dzielony") ? QvButton::Yes : text.starts_with("Adresy") ? QvButton::No : QvButton::Ok;
    };
    program.Frame().Commands().Run(Command::DivideObject);
    Click(45, 20); // its name: nothing else of it is drawn
    Click(45, 20);
    for (const std::size_t name : {0, 1}) {
        CRecordDlg* record = Record();
        ASSERT_TRUE(record) << testing::PrintToString(boxes.texts);
        record->Edit().Change(qv::EditedPart::Values, [&](MapObject& part) { setStreet(part, town.streets[name]); });
        record->accept();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_THAT(boxes.texts, testing::Contains(testing::HasSubstr("mają inną nazwę: 1")));
}
