// Points are added to and taken from shared boundaries by clicks on the map.
#include "divisionfixture.h"
#include "gui/editing/points/addpointsdlg.h"
#include "gui/editing/points/removepointdlg.h"
#include "gui/shell/services/objectlist.h"

#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

class BoundaryPoints : public testing::Test
{
protected:
    BoundaryPoints()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(1000, 800);
        program.Frame().show();
        program.Document().Register().ResetCodeRights(true);
        FindSharedSide();
    }

    // Two neighbouring points that two parcels have in common.
    void FindSharedSide()
    {
        const CODESTC& parcel = *program.Document().Register().GetCodeByName("GESDZI");
        for (const OBJHANDLE handle : Database().GetObjectsOfCode(parcel)) {
            const PartList<VERTSTC> vertices = Database().GetLiveObject(handle)->Parts().visible;
            for (std::size_t i = 1; i < vertices.size(); ++i) {
                from = {ObjectKind::Point, vertices[i - 1].point};
                to = {ObjectKind::Point, vertices[i].point};
                if (Database().FindObjectsOnSegment(from, to, OBJSEL::Areas, CodeRight::Edit).size() >= 2)
                    return;
            }
        }
        FAIL() << "the demonstration job has no neighbours";
    }

    CGDatabase& Database() { return program.Database(); }
    void Click(const CQvPoint2& place)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(place));
    }
    void ShowSide()
    {
        const CQvPoint2 a = Database().GetLiveObject(from)->position, b = Database().GetLiveObject(to)->position;
        CQvRect both;
        both.Include(a);
        both.Include(b);
        program.View().ZoomToRect({both.minX - 5, both.minY - 5, both.maxX + 5, both.maxY + 5});
    }
    template <typename Dialog>
    Dialog* Window()
    {
        return program.Frame().findChild<Dialog*>();
    }
    static void Press(QDialog& dialog, const QString& button) { dialog.findChild<QPushButton*>(button)->click(); }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    OBJHANDLE from, to;
};

} // namespace

TEST_F(BoundaryPoints, ComeAndGoInAllNeighboursAtOnce)
{
    ShowSide();
    const CQvPoint2 a = Database().GetLiveObject(from)->position, b = Database().GetLiveObject(to)->position;
    const CQvPoint2 middle{(a.x + b.x) / 2, (a.y + b.y) / 2};
    const std::size_t before = Database().CountObjects(OBJSEL::Points, true);
    program.Frame().Commands().Run(Command::AddPoints);
    Click(a);
    Click(b);
    auto* dialog = Window<CAddPointsDlg>();
    ASSERT_TRUE(dialog);
    EXPECT_GE(dialog->findChild<ObjectList*>(u"objects"_s)->GetRowCount(), 2);
    Press(*dialog, u"pick"_s);
    EXPECT_FALSE(dialog->isVisible());
    Click(middle);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    ASSERT_TRUE(dialog->isVisible());
    EXPECT_EQ(dialog->findChild<ObjectList*>(u"points"_s)->GetRowCount(), 1);
    EXPECT_EQ(Database().CountObjects(OBJSEL::Points, true), before); // nothing before OK
    Press(*dialog, u"ok"_s);
    EXPECT_TRUE(boxes.texts.empty()) << boxes.texts.front();
    const std::vector<OBJHANDLE> added = Database().FindPointsNear(middle, 1);
    ASSERT_EQ(added.size(), 1u);
    EXPECT_GE(Database().FindObjectsOnPoint(added.front(), OBJSEL::Areas).size(), 2u);

    program.Frame().Commands().Run(Command::RemovePoint);
    Click(Database().GetLiveObject(added.front())->position);
    auto* removal = Window<CRemovePointDlg>();
    ASSERT_TRUE(removal) << testing::PrintToString(boxes.texts);
    Press(*removal, u"ok"_s);
    EXPECT_FALSE(Database().GetLiveObject(added.front()));
    EXPECT_GE(Database().FindObjectsOnSegment(from, to, OBJSEL::Areas).size(), 2u);
}

// A fence post stands on the boundary stone, whose code is hidden.
TEST_F(BoundaryPoints, MeanThePointThatMayStandInTheBoundary)
{
    ShowSide();
    const CQvPoint2 a = Database().GetLiveObject(from)->position, b = Database().GetLiveObject(to)->position;
    const CQvPoint2 middle{(a.x + b.x) / 2, (a.y + b.y) / 2};
    CGCodeRegister& codes = program.Document().Register();
    const CODESTC& stones = *codes.GetCodeByName("GEPPGD");
    Database().AddObject(MapObject(*codes.GetCodeByName("BOPPIS"), middle));
    const OBJHANDLE stone = Database().AddObject(MapObject(stones, middle));
    program.Frame().Commands().Run(Command::AddPoints);
    Click(a);
    Click(b);
    auto* dialog = Window<CAddPointsDlg>();
    ASSERT_TRUE(dialog);
    codes.GetSettings(&stones)->visible = false;
    Press(*dialog, u"pick"_s);
    program.Frame().Commands().Run(Command::PickPoint);
    Click(middle);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    ASSERT_EQ(dialog->findChild<ObjectList*>(u"points"_s)->GetRowCount(), 1);
    EXPECT_EQ(dialog->findChild<ObjectList*>(u"points"_s)->GetRows().front().object, stone);
}

TEST_F(BoundaryPoints, LeaveOutNeighboursThatMayNotFollow)
{
    ShowSide();
    const std::vector<OBJHANDLE> parcels = Database().FindObjectsOnSegment(from, to, OBJSEL::Areas);
    Database().SetObjectFlags(parcels.front(), {}, ObjectFlag::Entered);
    program.Document().Register().GetSettings(Database().GetLiveObject(parcels.front())->code)->rights = {};
    program.Frame().Commands().Run(Command::AddPoints);
    Click(Database().GetLiveObject(from)->position);
    Click(Database().GetLiveObject(to)->position);
    EXPECT_THAT(boxes.texts, IsEmpty());
    auto* dialog = Window<CAddPointsDlg>();
    ASSERT_TRUE(dialog);
    EXPECT_THAT(dialog->findChild<ObjectList*>(u"objects"_s)->GetRowCount(), int(parcels.size()) - 1);
}

TEST_F(BoundaryPoints, EndWithoutAWordWhenNothingCanLoseThePoint)
{
    const OBJHANDLE lone = Database().AddVertexPoint({0, 0});
    program.View().ZoomToRect({-10, -10, 10, 10});
    program.Frame().Commands().Run(Command::RemovePoint);
    Click(Database().GetLiveObject(lone)->position);
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_FALSE(Window<CRemovePointDlg>());
    EXPECT_TRUE(program.View().Commands().Commands().empty());
    EXPECT_EQ(program.Running().Running(), 0);
}

namespace {

// Beside the square parcel.
class PointsOfNeighbours : public DivisionTest
{
protected:
    OBJHANDLE Add(const char* code, const QvPoints2& corners, const CODESTC* cornerCode = nullptr)
    {
        MapObject area(*program.Document().Register().GetCodeByName(code));
        std::vector<OBJHANDLE> points;
        for (const CQvPoint2& corner : corners) {
            const CQvPoint2 place{origin.x + corner.x, origin.y + corner.y};
            points.push_back(cornerCode ? database().AddObject(MapObject(*cornerCode, place))
                                        : database().AddVertexPoint(place));
        }
        points.push_back(points.front());
        for (const OBJHANDLE point : points)
            area.EditParts().visible.push_back({point.Index(), {}});
        return database().AddObject(qv::Normalized(database(), area));
    }
    template <typename Dialog>
    std::vector<OBJHANDLE> Listed()
    {
        const auto* dialog = program.Frame().findChild<Dialog*>();
        const auto* list = dialog ? dialog->template findChild<ObjectList*>(u"objects"_s) : nullptr;
        std::vector<OBJHANDLE> objects;
        for (int i = 0; list && i < list->GetRowCount(); ++i)
            objects.push_back(list->GetRows()[std::size_t(i)].object);
        return objects;
    }
};

} // namespace

// A point beyond the neighbour's far side would make his outline cross itself.
TEST_F(PointsOfNeighbours, GoOnlyWhereTheyFit)
{
    const OBJHANDLE neighbour = Add("GESDZI", {{0, 40}, {40, 40}, {40, 60}, {0, 60}});
    program.View().ZoomToRect({origin.x - 10, origin.y - 10, origin.x + 90, origin.y + 90});
    program.Commands().Run(Command::AddPoints);
    Click(0, 40);
    Click(40, 40);
    EXPECT_THAT(Listed<CAddPointsDlg>(), UnorderedElementsAre(parcel, neighbour));
    const std::size_t points = CountPoints();
    auto* dialog = program.Frame().findChild<CAddPointsDlg*>();
    ASSERT_TRUE(dialog);
    dialog->findChild<QPushButton*>(u"pick"_s)->click();
    Click(20, 75);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_THAT(Listed<CAddPointsDlg>(), ElementsAre(parcel));
    EXPECT_EQ(CountPoints(), points) << "nothing is stored before OK";
    dialog->findChild<ObjectList*>(u"points"_s)->SelectRow(0);
    dialog->findChild<QPushButton*>(u"removePoints"_s)->click();
    EXPECT_THAT(Listed<CAddPointsDlg>(), UnorderedElementsAre(parcel, neighbour));
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(PointsOfNeighbours, OneOfSeveralInAPlaceIsTakenAlone)
{
    const CGCodeRegister& codes = program.Document().Register();
    const auto isPoint = [](const CODESTC* code) { return code->type == CodeType::Point; };
    const CODESTC* corner = nullptr;
    for (const int number : codes.GetCodeByName("GESBUD")->vertexCodes)
        if (const CODESTC* code = codes.GetCodeByNumber(number); code && isPoint(code))
            corner = code;
    ASSERT_TRUE(corner);
    const OBJHANDLE building = Add("GESBUD", {{0, 0}, {0, 10}, {10, 10}, {10, 0}}, corner);
    program.Commands().Run(Command::RemovePoint);
    Click(0, 0);
    EXPECT_THAT(Listed<CRemovePointDlg>(), ElementsAre(building));
}
