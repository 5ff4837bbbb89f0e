// A parcel is divided on the map, and its parts are completed one after another.
#include "../shell/shellfixture.h"
#include "core/database/geometry.h"
#include "core/editing/vertexlists.h"
#include "gui/editing/division/divideobjectdlg.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/program/tesseraapp.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

class Division : public testing::Test
{
protected:
    Division()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        program.Frame().resize(1000, 800);
        program.Frame().show();
        // A square away from everything else.
        const CODESTC& code = *program.Document().Register().GetCodeByName("GESDZI");
        MapObject square(code);
        for (const CQvPoint2 place : {CQvPoint2{0, 0}, {0, 40}, {40, 40}, {40, 0}, {0, 0}})
            square.EditParts().visible.push_back(
                {database().AddVertexPoint({origin.x + place.x, origin.y + place.y}).Index(), {}});
        parcel = database().AddObject(qv::Normalized(database(), square));
        program.View().ZoomToRect({origin.x - 10, origin.y - 10, origin.x + 50, origin.y + 50});
        boxes.texts.clear();
    }

    CGDatabase& database() { return program.Database(); }
    void Click(double north, double east)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {},
                          program.View().MapToScreen({origin.x + north, origin.y + east}));
    }
    // In two halves; the answers "Nie" stand for no further line and for leaving the divided object.
    void DrawLine()
    {
        boxes.answer = QvButton::No;
        program.Frame().Commands().Run(Command::DivideObject);
        Click(20, 20);
        Click(0, 20);
        Click(40, 20);
    }
    CRecordDlg* Record()
    {
        for (CRecordDlg* record : program.Frame().findChildren<CRecordDlg*>())
            if (record->isVisible())
                return record;
        return nullptr;
    }
    std::size_t CountParcels() { return database().GetObjectsOfCode(*database().GetLiveObject(parcel)->code).size(); }
    std::size_t CountPoints() { return database().CountObjects(OBJSEL::Points, true); }

    const CQvPoint2 origin{5701000, 6498000};
    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
    OBJHANDLE parcel;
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
