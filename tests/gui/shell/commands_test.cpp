// Commands of the running program that work on the open job as a whole.
#include "gui/program/tesseraapp.h"
#include "gui/shell/selectcodesetdlg.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/kit/program.h"
#include "shellfixture.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QTimer>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Starts the whole program without opening a job; a test that needs one opens it itself.
struct Program : testing::Test
{
    // Does something with the dialog that the next command opens.
    template <typename Answer>
    void WhenAsked(Answer answer)
    {
        // Must be called before the command: the dialog blocks it, and the timer fires inside the
        // dialog's own event loop. The answer is copied because this function has long returned by
        // then.
        QTimer::singleShot(0, &program, [answer] {
            auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            answer(*dialog);
        });
    }
    std::size_t CountEdgeLengths()
    {
        std::size_t count = 0;
        // The flag test adds 1 or 0, so three areas of which two have the flag give 2.
        program.Document().Database().ForEachObject(
            OBJSEL::Areas, [&](const MapObject& area) { count += area.flags.Has(ObjectFlag::EdgeLengths); });
        return count;
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    CTesseraApp program;
};

} // namespace

TEST_F(Program, ANewJobAsksForItsFoundation)
{
    WhenAsked([](QDialog& dialog) { dialog.reject(); });
    program.Frame().Commands().Run(Command::NewJob);
    EXPECT_FALSE(program.Document().HasCoordinateSystem());

    // Without a system no command that needs one goes on.
    WhenAsked([](QDialog& dialog) {
        dialog.findChild<QComboBox*>(u"codeSet"_s)->setCurrentText(u"Demo"_s);
        // The office is chosen before the system, because the systems on offer depend on it.
        dialog.findChild<QComboBox*>(u"office"_s)->setCurrentIndex(1);
        dialog.findChild<QComboBox*>(u"system"_s)->setCurrentText(u"2000_18"_s);
        dialog.accept();
    });
    // The command finds no coordinate system and opens the same dialog first, which is now
    // answered in full.
    program.Frame().Commands().Run(Command::EraseSheetFrame);
    EXPECT_TRUE(program.Document().HasCoordinateSystem());
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Przed rozpoczęciem pracy"), HasSubstr("Dla bieżącej roboty")));
    EXPECT_THAT(program.Frame().windowTitle().toStdString(), HasSubstr("dla miasta Wzorcowa"));
    // The map shows where the system is valid.
    EXPECT_TRUE(program.View().GetWindow().Contains({5'700'000, 6'500'000}));
}

TEST_F(Program, RemovingAllSideLengthsIsAChangeOfTheJob)
{
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    CGDatabase& database = program.Document().Database();
    OBJHANDLE area;
    // Runs through all areas and ends with the handle of the last; which one it is does not
    // matter.
    database.ForEachObject(OBJSEL::Areas, [&](const MapObject& object) { area = object.handle; });
    database.SetObjectFlags(area, {}, ObjectFlag::EdgeLengths);
    // Setting the flag may itself mark the job as changed. Clearing the mark here makes the last
    // check speak for the command alone.
    program.Document().SetDocModified(false);
    // With no lengths to begin with, the zero below would prove nothing.
    ASSERT_NE(CountEdgeLengths(), 0u);
    program.Frame().Commands().Run(Command::RemoveAllSideLengths);
    EXPECT_EQ(CountEdgeLengths(), 0u);
    EXPECT_TRUE(program.Document().IsModified());
}

// A RunningCommand counts from its construction to the end of its scope, so the inner braces
// decide when both commands are over.
TEST(CommandCount, TheOuterCommandIsRepeated)
{
    CommandCount count;
    {
        const RunningCommand opening(count, Command::OpenJob);
        // Opening a job is running but is left out of the count without files, so that count is
        // still 0. Length then raises the pair to 2 and 1.
        EXPECT_EQ(count.RunningWithoutFiles(), 0);
        const RunningCommand inner(count, Command::Length);
        EXPECT_EQ(std::pair(count.Running(), count.RunningWithoutFiles()), std::pair(2, 1));
    }
    // Length began later and ended first, yet the command that enclosed it is the one to repeat.
    EXPECT_EQ(count.CommandToRepeat(), Command::OpenJob);
    EXPECT_EQ(std::pair(count.Running(), count.RunningWithoutFiles()), std::pair(0, 0));
}
