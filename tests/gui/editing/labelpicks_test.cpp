// Labels are picked, moved, turned, copied and removed on the map.
#include "../shell/shellfixture.h"
#include "core/presentation/labellayout.h"
#include "core/presentation/placementedits.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/geometry/vectors.h"

#include <QTest>

using namespace Qt::StringLiterals;
using testing::DoubleNear;

namespace {

// The demonstration job in the whole program, with the map zoomed to the first label of the first
// parcel. Tests run a command, click on the map in ground coordinates, and read the labels back.
class Labels : public testing::Test
{
protected:
    Labels()
    {
        qv::Program().answerBoxes = [this](const QString& question, const QvBoxOptions&) {
            // Each question is recorded before it is answered. The one about a temporary action
            // gets Ok, the rest get whatever the test has put into answer.
            asked.push_back(question);
            return question.startsWith(u"Czy wykonać tymczasową"_s) ? QvButton::Ok : answer;
        };
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        const CGDatabase& database = program.Document().Database();
        parcel = database.GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI")).front();
        place = Kept().at(0).position;
        program.Frame().resize(900, 700);
        program.Frame().show();
        QCoreApplication::processEvents(); // toolbars find their places, and the map its size
        // A window of 40 m around the label leaves room for the clicks up to 10 m away from it.
        program.View().ZoomToRect({place.x - 20, place.y - 20, place.x + 20, place.y + 20});
    }
    // The handler holds a pointer to this fixture and must not stay behind when the fixture goes.
    ~Labels() override { qv::Program().answerBoxes = {}; }

    // Builds the labels afresh from the database, so it tells what the job holds and not what the
    // map has arranged for itself.
    std::vector<OBJDESCSTC> Kept() const
    {
        const CGDatabase& database = program.Document().Database();
        return qv::BuildPresentation(database, *database.GetObjectByHandle(parcel)).labels;
    }
    // Corners 0 and 2 are opposite, so the middle of their diagonal is the middle of the box even
    // when the label is turned.
    CQvPoint2 Middle(const OBJDESCSTC& label)
    {
        const QvPoints3 box = qv::LayOutLabel(label, *program.View().GetTextMeasure()).box;
        return {(box[0].x + box[2].x) / 2, (box[0].y + box[2].y) / 2};
    }
    void Click(const CQvPoint2& where)
    {
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(where));
    }
    void Run(Command command) { program.Frame().Commands().Run(command); }

    // Declared before the program, so that the settings are in place when it is made and outlive
    // it.
    qv::test::OwnSettings settings;
    QStringList asked;
    QvButton answer = QvButton::No;
    CTesseraApp program;
    OBJHANDLE parcel;
    CQvPoint2 place;
};

// Clicks land on whole pixels, so positions can be met only roughly. 40 m over a frame 700 pixels
// high makes at least 0.057 m a pixel, and more once the bars take their share.
constexpr double pixel = 0.15; // metres, at least

} // namespace

TEST_F(Labels, MoveTurnAndMultiplyUntilEscape)
{
    const CQvPoint2 middle = Middle(Kept()[0]);
    Run(Command::MoveLabel);
    Click(middle);
    // The first click picks the label and the second says where the picked spot goes, so the label
    // moves by the difference, here 4 and -7.
    Click({middle.x + 4, middle.y - 7});
    EXPECT_THAT(Kept()[0].position.x, DoubleNear(place.x + 4, pixel));
    EXPECT_THAT(Kept()[0].position.y, DoubleNear(place.y - 7, pixel));
    EXPECT_EQ(program.Frame().Running().Running(), 1); // the next label may come

    asked.clear();
    Run(Command::CopyLabel);
    Click(Middle(Kept()[0]));
    Click({middle.x + 10, middle.y});
    EXPECT_TRUE(asked.isEmpty()) << "the copy turns by itself";
    Run(Command::DeleteLabel);
    // The copy comes after the original in the list, so index 1 is the copy.
    Click(Middle(Kept()[1]));
    ASSERT_EQ(Kept().size(), 1u);

    Run(Command::RotateLabel);
    Click(Middle(Kept()[0]));
    const CQvPoint2 pivot = Kept()[0].position;
    // With equal steps on both axes the angle is a quarter of Pi whichever axis it is counted
    // from.
    Click({pivot.x + 10, pivot.y + 10});
    EXPECT_THAT(Kept()[0].angle, DoubleNear(qv::Pi / 4, 0.05));

    // The label is turned by now, so copying asks about the angle, which it did not do for the
    // level one. The answer No finishes the copy without a third click.
    Run(Command::CopyLabel);
    Click(Middle(Kept()[0]));
    Click({middle.x - 10, middle.y});
    ASSERT_EQ(Kept().size(), 2u);
    EXPECT_EQ(asked, QStringList(u"Czy obrócić opis?"_s));
    Run(Command::DeleteLabel);
    Click(Middle(Kept()[1]));
    EXPECT_EQ(Kept().size(), 1u);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_EQ(program.Frame().Running().Running(), 0);
}

TEST_F(Labels, AMovedLabelDropsItsLeader)
{
    const CQvPoint2 middle = Middle(Kept()[0]);
    ASSERT_FALSE(
        SetDescSecondPoint(program.Document().Database(), parcel, Kept()[0], {middle.x - 9, middle.y}).IsError());
    // Makes sure there is a leader to lose, or the last check would prove nothing.
    ASSERT_FALSE(Kept()[0].leader.IsNull());
    Run(Command::MoveLabel);
    Click(middle);
    Click({middle.x + 4, middle.y});
    EXPECT_THAT(Kept()[0].position.x, DoubleNear(place.x + 4, pixel));
    EXPECT_TRUE(Kept()[0].leader.IsNull());
}

TEST_F(Labels, ArrangedForTheMapOnlyLeaveTheJobAsItIs)
{
    const CQvPoint2 middle = Middle(Kept()[0]);
    Run(Command::MoveMapLabel);
    Click(middle);
    Click({middle.x + 10, middle.y});
    Run(Command::DeleteMapLabel);
    Click({middle.x + 10, middle.y}); // it is there
    EXPECT_EQ(Kept()[0].position, place);
    EXPECT_FALSE(program.Document().IsModified());

    // They would hide what happens to the labels of the job, and the user does not want to give them up yet.
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    // The answer is No, so the command does not start while labels arranged for the map exist.
    // After the reset the same command works.
    Run(Command::DeleteLabel);
    EXPECT_EQ(program.Frame().Running().Running(), 0);
    Run(Command::ResetMapLabels);
    Run(Command::DeleteLabel);
    Click(middle);
    // The label that came with the parcel stays in the list and is marked as not shown, whereas a
    // deleted copy leaves the list altogether.
    EXPECT_FALSE(Kept()[0].shown);
}

TEST_F(Labels, ACopyForTheMapMayGoBeforeItIsTurned)
{
    answer = QvButton::Yes;
    // The angle must not be zero, or the copy would not ask about turning and would not wait for a
    // direction.
    ASSERT_FALSE(SetDescAngle(program.Document().Database(), parcel, Kept()[0], 1).IsError());
    const CQvPoint2 middle = Middle(Kept()[0]);
    Run(Command::CopyMapLabel);
    Click(middle);
    Click({middle.x + 10, middle.y});
    // Takes the copy away while the command still waits for its direction. The next click has
    // nothing to turn and must lead back to picking a label.
    Run(Command::ResetMapLabels);
    Click({middle.x + 10, middle.y + 10}); // the direction
    EXPECT_EQ(program.View().Commands().Top()->mode, qv::ViewMode::PickLabel);
}

TEST_F(Labels, GoAlongALineEitherWay)
{
    const CGDatabase& database = program.Document().Database();
    const PartList<VERTSTC> corners = database.GetObjectByHandle(parcel)->Parts().visible;
    const CQvPoint2 from = database.GetVertexPoint(corners[0])->position,
                    to = database.GetVertexPoint(corners[1])->position;
    // Both corners and the label have to be on the screen to be clicked, hence their common extent
    // with 5 m to spare.
    program.View().ZoomToRect({std::min({from.x, to.x, place.x}) - 5, std::min({from.y, to.y, place.y}) - 5,
                               std::max({from.x, to.x, place.x}) + 5, std::max({from.y, to.y, place.y}) + 5});
    const auto turn = [&](QvButton way) {
        answer = way;
        Run(Command::RotateLabel);
        Click(Middle(Kept()[0]));
        // Run while the turning waits for a direction: the next click then picks a line, and its
        // direction is taken instead of a clicked one.
        Run(Command::RotateAlongLine);
        Click({(from.x + to.x) / 2, (from.y + to.y) / 2});
        return Kept()[0];
    };
    const OBJDESCSTC level = Kept()[0];
    EXPECT_EQ(turn(QvButton::Cancel).angle, level.angle);
    EXPECT_TRUE(asked.back().contains(u"obrócić go o 200g?"_s));
    const OBJDESCSTC along = turn(QvButton::No);
    // A line has two directions and the text takes the readable one: 5/4 Pi, for example, becomes
    // 1/4 Pi. A further half turn (200g) is folded back the same way, so Yes ends at the same
    // angle as No.
    EXPECT_THAT(along.angle, DoubleNear(std::fmod(GMVectAngle(from, to), qv::Pi), 1e-3));
    EXPECT_THAT(turn(QvButton::Yes).angle, DoubleNear(along.angle, 1e-6)) << "no text stands upside down";
}

TEST_F(Labels, ADirectionGivenUpEndsNoOtherPick)
{
    Run(Command::RotateLabel);
    Click(Middle(Kept()[0]));
    ASSERT_EQ(program.View().Commands().Top()->mode, qv::ViewMode::RotateLabel);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    // The turning was given up, and another command now waits in its place. News of a changed
    // presentation must not make the old turning end this one.
    program.View().Commands().Push({.mode = qv::ViewMode::PickObject});
    emit program.Document().presentationChanged();
    EXPECT_TRUE(program.View().Commands().Top());
}
