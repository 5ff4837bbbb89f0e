// The windows that transform and compare coordinates, on the demonstration job.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "core/transformation/systemtransformation.h"
#include "gui/editing/division/divideareadlg.h"
#include "gui/program/tesseraapp.h"
#include "gui/settlement/accountparamdlg.h"
#include "gui/sheets/currentsheetdlg.h"
#include "gui/sheets/cutframedlg.h"
#include "gui/sheets/framecontourdlg.h"
#include "gui/sheets/mapemblemdlg.h"
#include "gui/sheets/mapinfodlg.h"
#include "gui/transformation/comparecoordinatedlg.h"
#include "gui/transformation/coordinatetransdlg.h"
#include "gui/transformation/tiepointdlg.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/test/windows.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QFile>
#include <QFileDialog>
#include <QLineEdit>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

class Coordinates : public testing::Test
{
protected:
    Coordinates() { OpenDemonstration(); }

    // As it was. Reports go elsewhere.
    void OpenDemonstration()
    {
        program.Document().SetDocModified(false);
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        DocumentSettings changed = program.Document().GetSettings();
        changed.jobsFolder = std::filesystem::path(settings.folder.path().toStdString());
        program.Document().SetSettings(changed);
    }

    template <typename Window, typename... Arguments>
    Window& Open(Arguments... arguments)
    {
        auto* window = new Window(program, arguments...);
        window->setAttribute(Qt::WA_DeleteOnClose);
        window->show();
        return *window;
    }
    static void Press(QWidget& window, const char* name)
    {
        auto* button = window.findChild<QAbstractButton*>(QLatin1StringView(name));
        ASSERT_TRUE(button && button->isEnabled()) << name;
        button->click();
    }
    static void Picture(QWidget& window, const QString& name)
    {
        if (const QByteArray folder = qgetenv("QV_PICTURES"); !folder.isEmpty())
            window.grab().save(QString::fromLocal8Bit(folder) + u'/' + name + u".png"_s);
    }
    std::vector<CQvPoint2> Places()
    {
        std::vector<CQvPoint2> places;
        program.Database().ForEachObject(OBJSEL::Points,
                                         [&](const MapObject& point) { places.push_back(point.position); });
        return places;
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
};

} // namespace

TEST_F(Coordinates, OfTheWholeJobGoThereAndBack)
{
    boxes.answer = QvButton::Yes;
    const std::vector<CQvPoint2> before = Places();
    const std::string home(program.Database().GetJob().ucs.GetName());
    const std::string other = "1992";
    program.Document().SetFoundation(program.Database().GetJob().ucs, 0); // the demonstration's centre has one system
    const auto go = [&](const std::string& from, const std::string& to) {
        auto& window = Open<CCoordinateTrans>();
        auto* method = window.findChild<QComboBox*>(u"method"_s);
        method->setCurrentIndex(method->findText(QString::fromStdString(from + '-' + to)));
        Press(window, "wholeJob");
        window.findChild<QAbstractButton*>(u"takesAuxiliary"_s)->setChecked(false);
        Picture(window, u"transformation"_s);
        window.accept();
        EXPECT_FALSE(window.isVisible()) << (boxes.texts.empty() ? "" : boxes.texts.back());
        EXPECT_EQ(program.Database().GetJob().ucs.GetName(), to);
    };
    program.View().ZoomAll();
    ASSERT_FALSE(program.Database().FindInExtent(program.View().GetWindow()).empty());
    go(home, other);
    const std::vector<CQvPoint2> there = Places();
    EXPECT_GT(std::abs(there.front().x - before.front().x), 1e6);
    EXPECT_TRUE(program.Document().IsModified());
    EXPECT_FALSE(program.Database().FindInExtent(program.View().GetWindow()).empty());
    go(other, home);
    const std::vector<CQvPoint2> back = Places();
    ASSERT_EQ(back.size(), before.size());
    double worst = 0;
    for (std::size_t i = 0; i < back.size(); ++i)
        worst = std::max({worst, std::abs(back[i].x - before[i].x), std::abs(back[i].y - before[i].y)});
    EXPECT_LT(worst, 1e-4);
    EXPECT_TRUE(QFile::exists(settings.folder.filePath(u"TRANS.HTML"_s)));
}

TEST_F(Coordinates, AreComputedFromFourTiePoints)
{
    boxes.answer = QvButton::Yes;
    auto& window = Open<CCoordinateTrans>();
    auto& panel = *window.findChild<TiePointPanel*>();
    for (const qv::TiePoint& point : qv::ReadTiePoints("0, 0, , 1000, 2000,\n100, 0, , 1000, 2100,\n"
                                                       "100, 100, , 900, 2100,\n0, 100, , 900, 2000.04,\n")
                                         .points)
        panel.AddPoint(point);
    Press(window, "compute");
    ASSERT_TRUE(panel.GetResult());
    EXPECT_EQ(window.findChild<QLineEdit*>(u"pointsError"_s)->text(), u"0.0060"_s);
    EXPECT_EQ(window.findChild<QLineEdit*>(u"transformationError"_s)->text(), u"0.0030"_s);
    const CQvPoint2 middle = panel.GetResult()->transformation.TransXY(CQvPoint2{50, 50}).value;
    EXPECT_NEAR(middle.x, 950, 1e-9);
    EXPECT_NEAR(middle.y, 2050.01, 1e-9);
    Picture(window, u"tiepoints"_s);

    // The parameters of another method are not these.
    window.findChild<QComboBox*>(u"method"_s)->setCurrentIndex(0);
    EXPECT_FALSE(panel.GetResult());
    panel.AddPoint({{1, 1}, {}});
    Press(window, "compute");
    EXPECT_FALSE(panel.GetResult());
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("zaznaczonych punktów"));
    boxes.answer = QvButton::No;
    window.reject(); // an Esc too many
    EXPECT_TRUE(window.isVisible());
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("zostaną utracone"));
    EXPECT_FALSE(program.Frame().close());
    EXPECT_TRUE(window.isVisible());
    boxes.answer = QvButton::Yes;
    window.reject();
}

// What another window is about to store would lie in the old system.
TEST_F(Coordinates, WaitForOtherCommandsBeforeAllChange)
{
    const RunningCommand own(program.Running(), Command::TransformCoordinates);
    auto other = std::make_unique<RunningCommand>(program.Running(), Command::DivideByArea);
    boxes.answer = QvButton::Yes;
    auto& window = Open<CCoordinateTrans>();
    auto& panel = *window.findChild<TiePointPanel*>();
    for (const qv::TiePoint& point : qv::ReadTiePoints("5700000,6500000,,5700001,6500002\n"
                                                       "5700100,6500000,,5700101,6500002\n")
                                         .points)
        panel.AddPoint(point);
    Press(window, "compute");
    EXPECT_EQ(window.findChild<QLineEdit*>(u"pointsError"_s)->text(), u"0.0000"_s);
    Press(window, "wholeJob");
    const CQvPoint2 before = Places().front();
    window.accept();
    EXPECT_THAT(boxes.texts.back(), testing::HasSubstr("uruchomione polecenia"));
    EXPECT_EQ(Places().front(), before);
    auto& heights = Open<CCoordinateTrans>(); // moves nothing
    auto* method = heights.findChild<QComboBox*>(u"method"_s);
    method->setCurrentIndex(method->findText(u"Przeliczenie H"_s));
    heights.findChild<QLineEdit*>(u"heightShift"_s)->setText(u"0.17"_s);
    Press(heights, "wholeJob");
    heights.accept();
    EXPECT_FALSE(heights.isVisible());
    other.reset();
    window.accept();
    EXPECT_NEAR(Places().front().x, before.x + 1, 1e-6);
    EXPECT_NEAR(Places().front().y, before.y + 2, 1e-6);
}

// Workbooks cannot grow: the report would be missing after the job was changed.
TEST_F(Coordinates, AreReportedInAWorkbookThatWasThere)
{
    const std::filesystem::path file = settings.folder.filePath(u"raport.xlsx"_s).toStdString();
    ASSERT_FALSE(qv::WriteWholeFile(file, "old").IsError());
    boxes.answer = QvButton::Yes;
    auto& window = Open<CCoordinateTrans>();
    Press(window, "hasReport");
    QTimer::singleShot(0, &window, [&] {
        auto* question = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(question);
        question->selectNameFilter(question->nameFilters().filter(u"*.xlsx"_s).value(0));
        question->findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(qv::PathToQt(file));
        static_cast<QDialog*>(question)->accept();
    });
    Press(window, "chooseReport");
    auto& panel = *window.findChild<TiePointPanel*>();
    for (const qv::TiePoint& point : qv::ReadTiePoints("5700000,6500000,,5700001,6500002\n"
                                                       "5700100,6500000,,5700101,6500002\n")
                                         .points)
        panel.AddPoint(point);
    Press(window, "compute");
    Press(window, "wholeJob");
    window.accept();
    std::string workbook;
    ASSERT_FALSE(qv::ReadWholeFile(file, workbook).IsError());
    EXPECT_THAT(workbook, testing::StartsWith("PK"));
}

// A point that the centre knows in the new system keeps that place; the others are computed.
TEST_F(Coordinates, KnownInTheNewSystemAreTakenOver)
{
    CGDatabase& database = program.Database();
    const std::string home(database.GetJob().ucs.GetName());
    std::vector<MapObject> points;
    database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        if (points.size() < 3 && database.GetRegister().GetCodeFieldDef("_aux_X", point.code))
            points.push_back(point);
    });
    ASSERT_EQ(points.size(), 3U);
    const auto know = [&](MapObject& point, const char* system) {
        SetAttrValue(database, point, "_H", "100");
        SetAttrValue(database, point, "_aux_coord_syst_ID", system);
        SetAttrValue(database, point, "_aux_X", "459309.25");
        SetAttrValue(database, point, "_aux_Y", "500000.5");
        SetAttrValue(database, point, "_aux_H", "99.5");
        EXPECT_FALSE(database.CommitObjectChange(point).IsError());
    };
    know(points[0], "1992");
    know(points[1], "1965_1");
    for (const std::string_view field : {"_aux_coord_syst_ID", "_aux_X", "_aux_Y", "_aux_H"})
        SetAttrValue(database, points[2], field, "");
    EXPECT_FALSE(database.CommitObjectChange(points[2]).IsError());
    const OBJHANDLE corner = database.AddVertexPoint(points[0].position); // of a building, say

    const auto between = qv::MakeSystemTransformation(home + "-1992", 0);
    ASSERT_FALSE(between.IsError());
    const auto computed = [&](const MapObject& point) { return between.value.TransXY(point.position).value; };
    qv::JobTransformation transformation{[&](const CQvPoint2& place) { return between.value.TransXY(place); }};
    transformation.heightShift = 0.25;
    const CQvError error =
        ChangeJobSystem(database, transformation, {*GetAllowedUcs("1992", 0), true, /*replacesAuxiliary*/ false});
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    const auto now = [&](int i) -> const MapObject& { return *database.GetLiveObject(points[i].handle); };
    EXPECT_EQ(now(0).position, (CQvPoint2{459309.25, 500000.5}));
    EXPECT_EQ(database.GetLiveObject(corner)->position, now(0).position) << "the same place stays one";
    EXPECT_EQ(now(0).ValueOf("_H"), "99.5");
    EXPECT_EQ(now(0).ValueOf("_aux_X"), "459309.25");
    EXPECT_EQ(now(1).position, computed(points[1]));
    EXPECT_EQ(now(1).ValueOf("_H"), "100.25");
    EXPECT_EQ(now(1).ValueOf("_aux_coord_syst_ID"), "1965_1");
    EXPECT_EQ(now(2).position, computed(points[2]));
    EXPECT_EQ(now(2).ValueOf("_aux_coord_syst_ID"), home);
    EXPECT_EQ(qv::ParseReal(now(2).ValueOf("_aux_X")), points[2].position.x);

    transformation.places = [](const CQvPoint2& place) { return CQvPoint2{place.x + 1, place.y + 2}; };
    ASSERT_FALSE(
        qv::SetAuxiliaryCoordinates(database, std::array{points[1].handle}, transformation, home, true).IsError());
    EXPECT_NEAR(qv::LeadingReal(now(1).ValueOf("_aux_Y")), now(1).position.y + 2, 1e-6);
    EXPECT_EQ(now(1).ValueOf("_aux_H"), "100.5") << "a new height, too";
}

TEST_F(Coordinates, AreTransformedAsTheBoxesSay)
{
    boxes.answer = QvButton::Yes;
    for (const bool isOn : {false, true}) {
        OpenDemonstration();
        CGDatabase& database = program.Database();
        program.Document().SetFoundation(database.GetJob().ucs, 0);
        const std::string home(database.GetJob().ucs.GetName());
        std::vector<MapObject> points;
        database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
            if (points.size() < 2 && database.GetRegister().GetCodeFieldDef("_aux_X", point.code))
                points.push_back(point);
        });
        ASSERT_EQ(points.size(), 2U);
        const char* system = "1992";
        for (MapObject& point : points) {
            for (const auto& [field, value] : {std::pair{"_H", "100"},
                                               {"_aux_coord_syst_ID", std::exchange(system, "1965_1")},
                                               {"_aux_X", "459309.25"},
                                               {"_aux_Y", "500000"}})
                SetAttrValue(database, point, field, value);
            ASSERT_FALSE(database.CommitObjectChange(point).IsError());
        }
        auto& window = Open<CCoordinateTrans>();
        auto* method = window.findChild<QComboBox*>(u"method"_s);
        method->setCurrentIndex(method->findText(QString::fromStdString(home + "-1992")));
        Press(window, "wholeJob");
        for (const auto& box : {u"shiftsHeights"_s, u"takesAuxiliary"_s, u"replacesAuxiliary"_s})
            window.findChild<QAbstractButton*>(box)->setChecked(isOn);
        window.findChild<QLineEdit*>(u"heightShift"_s)->setText(u"0,25"_s);
        window.accept();
        const MapObject &known = *database.GetLiveObject(points[0].handle),
                        &other = *database.GetLiveObject(points[1].handle);
        EXPECT_EQ(known.position == (CQvPoint2{459309.25, 500000}), isOn) << "the place that it has there";
        EXPECT_EQ(qv::LeadingReal(other.ValueOf("_H")), isOn ? 100.25 : 100);
        EXPECT_EQ(other.ValueOf("_aux_coord_syst_ID"), isOn ? home : "1965_1");
    }
}

TEST_F(Coordinates, OfAnotherSystemAreReplacedOnlyWhenTheUserWantsIt)
{
    boxes.answer = QvButton::Yes;
    CGDatabase& database = program.Database();
    program.Document().SetFoundation(database.GetJob().ucs, 0);
    MapObject known;
    database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        if (database.GetRegister().GetCodeFieldDef("_aux_X", point.code))
            known = point;
        return !known.code;
    });
    for (const auto& [field, value] :
         {std::pair{"_aux_coord_syst_ID", "1965_1"}, {"_aux_X", "5400000"}, {"_aux_Y", "4500000"}})
        SetAttrValue(database, known, field, value);
    ASSERT_FALSE(database.CommitObjectChange(known).IsError());
    for (const bool isWanted : {false, true}) {
        auto& window = Open<CCoordinateTrans>();
        auto* method = window.findChild<QComboBox*>(u"method"_s);
        method->setCurrentIndex(method->findText(ToQt(std::string(database.GetJob().ucs.GetName()) + "-1992")));
        Press(window, "choosePoints");
        program.Frame().findChildren<QDialog*>(u"selectObjects"_s).back()->accept(); // all of them
        window.findChild<QAbstractButton*>(u"replacesAuxiliary"_s)->setChecked(isWanted);
        window.accept();
        EXPECT_FALSE(window.isVisible()) << testing::PrintToString(boxes.texts);
        EXPECT_EQ(database.GetLiveObject(known.handle)->ValueOf("_aux_coord_syst_ID"), isWanted ? "1992" : "1965_1");
    }
}

// The others are computed, and fit as well as they can.
TEST_F(Coordinates, OfTiePointsAreThoseThatTheyWereGiven)
{
    boxes.answer = QvButton::Yes;
    std::vector<qv::TiePoint> ties;
    program.Database().ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        if (!point.IsVertexPoint() && !point.position.IsNull() && ties.size() < 3) {
            const double misfit = ties.empty() ? 0.04 : 0;
            ties.push_back({CQvPoint3(point.position), {point.position.x + 1 + misfit, point.position.y + 2}});
            ties.back().data.object = point.handle;
        }
    });
    ASSERT_EQ(ties.size(), 3U);
    auto& window = Open<CCoordinateTrans>();
    for (const qv::TiePoint& tie : ties)
        window.findChild<TiePointPanel*>()->AddPoint(tie);
    Press(window, "compute");
    Press(window, "wholeJob");
    window.findChild<QAbstractButton*>(u"takesAuxiliary"_s)->setChecked(false);
    window.accept();
    for (const qv::TiePoint& tie : ties)
        EXPECT_EQ(program.Database().GetLiveObject(tie.data.object)->position, CQvPoint2(tie.secondary));
}

// There, moved, and back: the place noted on the way there is no longer that of the point.
TEST_F(Coordinates, OfPointsMovedSinceAreNotTakenOverWithoutAWord)
{
    boxes.answer = QvButton::Yes;
    CGDatabase& database = program.Database();
    program.Document().SetFoundation(database.GetJob().ucs, 0);
    const std::string home(database.GetJob().ucs.GetName());
    const auto go = [&](const std::string& way) {
        boxes.texts.clear();
        auto& window = Open<CCoordinateTrans>();
        auto* method = window.findChild<QComboBox*>(u"method"_s);
        method->setCurrentIndex(method->findText(QString::fromStdString(way)));
        Press(window, "wholeJob");
        window.accept();
        const auto asked = std::ranges::find_if(
            boxes.texts, [](const std::string& text) { return text.find("wróci na dawne miejsce") != text.npos; });
        if (window.isVisible())
            window.reject();
        return asked == boxes.texts.end() ? std::string() : *asked;
    };
    EXPECT_EQ(go(home + "-1992"), "");
    MapObject moved;
    database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        if (!point.ValueOf("_aux_X").empty())
            moved = point;
        return !moved.code;
    });
    ASSERT_TRUE(moved.code);
    moved.position.x += 0.04;
    SetAttrValue(database, moved, "_H", "101.5"); // known since
    SetAttrValue(database, moved, "_aux_H", "");
    ASSERT_FALSE(database.CommitObjectChange(moved).IsError());
    EXPECT_THAT(go("1992-" + home), testing::AllOf(testing::HasSubstr("Punktów: 1 z"), testing::HasSubstr("0.04 m")));
    EXPECT_EQ(database.GetLiveObject(moved.handle)->ValueOf("_H"), "101.5");
}

// A local system is not on the list, and what is computed for it lies nowhere in the one that is.
TEST_F(Coordinates, OutsideOfTheTargetSystemAreNotGivenWithoutAQuestion)
{
    boxes.answer = QvButton::Yes;
    const std::size_t changed = program.Database().CountChangedObjects();
    const CQvPoint2 corner = Places().front();
    auto& window = Open<CCoordinateTrans>();
    for (const double east : {0., 100.})
        window.findChild<TiePointPanel*>()->AddPoint({{corner.x, corner.y + east}, {500, 500 + east}});
    Press(window, "compute");
    Press(window, "choosePoints");
    program.Frame().findChildren<QDialog*>(u"selectObjects"_s).back()->accept(); // all of them
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    boxes.answer = QvButton::No;
    window.accept();
    EXPECT_TRUE(window.isVisible());
    EXPECT_THAT(boxes.texts, testing::Contains(testing::HasSubstr("Poza obszarem układu docelowego (2000_18)")));
    EXPECT_EQ(program.Database().CountChangedObjects(), changed);
    boxes.answer = QvButton::Yes;
    window.reject();
}

TEST_F(Coordinates, PointsWithoutRoomForAnotherSystemAreTold)
{
    CGDatabase& database = program.Database();
    std::vector<OBJHANDLE> points;
    database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        if (!point.IsVertexPoint() && !database.GetRegister().GetCodeFieldDef("_aux_X", point.code))
            points.push_back(point.handle);
    });
    ASSERT_FALSE(points.empty());
    const std::size_t changed = database.CountChangedObjects();
    const CQvError outcome = qv::SetAuxiliaryCoordinates(database, points, {}, "1992", true).error;
    EXPECT_TRUE(outcome.IsWarning());
    EXPECT_EQ(database.CountChangedObjects(), changed);
}

TEST_F(Coordinates, WindowsLookRight)
{
    const auto look = [this]<typename Window>(std::type_identity<Window>, const QString& name) {
        EXPECT_THAT(qv::test::CheckLook(name, [this] { return std::make_unique<Window>(program); }), testing::IsEmpty())
            << name.toStdString();
    };
    look(std::type_identity<CCoordinateTrans>(), u"transformation"_s);
    look(std::type_identity<CCompareCoordinateDlg>(), u"compareCoordinates"_s);
    look(std::type_identity<CCutFrameDlg>(), u"frameIntersections"_s);
    look(std::type_identity<CFrameContourDlg>(), u"sheetFrames"_s);
    look(std::type_identity<CMapInfoDlg>(), u"mapInfo"_s);
    look(std::type_identity<CCurrentSheetDlg>(), u"currentSheet"_s);
    look(std::type_identity<CDivideAreaDlg>(), u"divideArea"_s);
    look(std::type_identity<CAccountParamDlg>(), u"settlement"_s);
}

// The window shows which point is there twice; one of them is then removed on the map.
TEST_F(Coordinates, OfRemovedPointsAreNotCompared)
{
    CGDatabase& database = program.Database();
    const CODESTC& tree = *program.Document().Register().GetCodeByName("BOPDRL");
    program.Document().Register().ResetCodeRights(true);
    database.AddObject(MapObject(tree, {5701000, 6497000}));
    const OBJHANDLE second = database.AddObject(MapObject(tree, {5701000, 6497000.004}));
    boxes.answer = QvButton::Yes;
    auto& window = Open<CCompareCoordinateDlg>();
    Press(window, "choose");
    program.Frame().findChildren<QDialog*>(u"selectObjects"_s).back()->accept(); // all of them
    auto* pairs = window.findChild<CQvListCtrlEx*>(u"pairs"_s);
    const int rows = pairs->GetRowCount();
    ASSERT_GE(rows, 2);
    ASSERT_FALSE(database.RemoveObject(second).IsError());
    QTest::keyClick(window.findChild<QLineEdit*>(u"tolerance"_s), Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(pairs->GetRowCount(), rows - 2);
}

TEST_F(Coordinates, TheChosenSheetStaysWhereItIs)
{
    auto& window = Open<CFrameContourDlg>();
    const auto field = [&](const char* name) { return window.findChild<QLineEdit*>(QLatin1StringView(name)); };
    QTest::keyClicks(field("x"), u"5789x123,4"_s);
    QTest::keyClicks(field("y"), u"6512345.6"_s);
    EXPECT_EQ(field("x")->text(), u"5789123,4"_s);
    EXPECT_EQ(field("name")->text(), u"6.173.22.03.4.3"_s);
    Press(window, "byName");
    field("name")->setText(u"6.174.22.23.4.1"_s);
    auto* scale = window.findChild<QComboBox*>(u"scale"_s);
    scale->setCurrentIndex(scale->findText(u"1:1000"_s));
    EXPECT_EQ(field("name")->text(), u"6.174.22.23.4"_s);
    window.findChild<QAbstractButton*>(u"withoutOutline"_s)->setChecked(false);
    window.findChild<QAbstractButton*>(u"showsName"_s)->setChecked(true);
    window.accept();
    EXPECT_TRUE(boxes.texts.empty());
    EXPECT_FALSE(program.Database().Drawing().Elements().empty());
}

TEST_F(Coordinates, FramesOfTheMapLieAroundWhatCanBeSeen)
{
    const auto frames = [this] {
        auto& window = Open<CFrameContourDlg>();
        Press(window, "whole");
        window.accept();
        return program.Database().Drawing().Elements().size();
    };
    const std::size_t before = frames();
    CQvPoint2 far = Places().front();
    far.x += 2000;
    const OBJHANDLE point =
        program.Database().AddObject(MapObject(*program.Document().Register().GetCodeByName("GUPGZA"), far));
    EXPECT_GT(frames(), before);
    ASSERT_FALSE(program.Database().RemoveObject(point).IsError());
    EXPECT_EQ(frames(), before);
}

TEST_F(Coordinates, TheMarkedWorkAreaStaysOnTheMap)
{
    CGDatabase& database = program.Database();
    JobData job = database.GetJob();
    job.jobIdentifier = "GK.7.2027";
    database.SetJob(std::move(job));
    MapObject area(*program.Document().Register().GetCodeByName("GOSRBG"));
    const CQvPoint2 corner = Places().front();
    for (const auto& [north, east] : {std::pair(0, 0), {0, 50}, {50, 50}, {0, 0}})
        area.EditParts().visible.push_back({database.AddVertexPoint({corner.x + north, corner.y + east}).Index(), {}});
    SetAttrValue(database, area, "KRG.n", "GK.7.2027");
    database.AddObject(std::move(area));
    auto& window = Open<CMapInfoDlg>();
    Press(window, "markWorkArea");
    window.accept();
    EXPECT_EQ(database.Drawing().Elements().size(), 1U);
}

TEST_F(Coordinates, TheCurrentPrecinctIsNoChangeOfTheJob)
{
    auto& window = Open<CCurrentSheetDlg>();
    window.findChild<QComboBox*>(u"precinct"_s)->setCurrentText(u"0007"_s);
    window.accept();
    EXPECT_EQ(program.Database().GetJob().cadastralPrecinct, "0007");
    EXPECT_FALSE(program.Document().IsModified());
}

TEST_F(Coordinates, OfTiePointsLeaveAProtectedFileAlone)
{
    const std::filesystem::path file = settings.folder.filePath(u"PUNKTY.TXT"_s).toStdString();
    ASSERT_FALSE(qv::WriteWholeFile(file, "1, 2, , 3, 4,\n").IsError());
    std::filesystem::permissions(file, std::filesystem::perms::owner_read);
    auto& window = Open<CCoordinateTrans>();
    window.findChild<TiePointPanel*>()->AddPoint({{1, 1}, {2, 2}});
    QTimer::singleShot(0, [] { // the proposed name
        static_cast<QDialog*>(qobject_cast<QFileDialog*>(QApplication::activeModalWidget()))->accept();
    });
    Press(window, "save");
    EXPECT_THAT(boxes.texts, testing::ElementsAre("Brak dostępu do pliku!"));
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(file, text).IsError());
    EXPECT_EQ(text, "1, 2, , 3, 4,\n");
}
