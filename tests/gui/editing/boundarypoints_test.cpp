// Points are added to and taken from shared boundaries by clicks on the map.
#include "../shell/shellfixture.h"
#include "gui/editing/points/addpointsdlg.h"
#include "gui/editing/points/removepointdlg.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/services/objectlist.h"

#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;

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

TEST_F(BoundaryPoints, TellOfNeighboursThatMayNotFollow)
{
    ShowSide();
    const std::vector<OBJHANDLE> parcels = Database().FindObjectsOnSegment(from, to, OBJSEL::Areas);
    Database().SetObjectFlags(parcels.front(), {}, ObjectFlag::Entered);
    program.Document().Register().GetSettings(Database().GetLiveObject(parcels.front())->code)->rights = {};
    program.Frame().Commands().Run(Command::AddPoints);
    Click(Database().GetLiveObject(from)->position);
    Click(Database().GetLiveObject(to)->position);
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("bez zmian:\n1 – ")));
    auto* dialog = Window<CAddPointsDlg>();
    ASSERT_TRUE(dialog);
    EXPECT_THAT(dialog->findChild<ObjectList*>(u"objects"_s)->GetRowCount(), int(parcels.size()) - 1);
}

TEST_F(BoundaryPoints, SayWhyThereIsNothingToChange)
{
    const OBJHANDLE lone = Database().AddVertexPoint({0, 0});
    program.View().ZoomToRect({-10, -10, 10, 10});
    program.Frame().Commands().Run(Command::RemovePoint);
    Click(Database().GetLiveObject(lone)->position);
    EXPECT_EQ(boxes.texts.size(), 1u);
    EXPECT_FALSE(Window<CRemovePointDlg>());
    EXPECT_TRUE(program.View().Commands().Commands().empty());
}
