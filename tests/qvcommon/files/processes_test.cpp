/*
 * Checks how outside programs are run and how errors are reported. Small shell scripts stand in
 * for the real tools: they record their arguments or fail on purpose, and the tests read back the
 * files they wrote. PATH and the error reporting belong to the whole process, so what a test
 * changes there has to be undone before the next one.
 */
#include "qvcommon/files/batchjobs.h"
#include "qvcommon/files/errorlog.h"
#include "qvcommon/files/processes.h"
#include "qvcommon/text/codepage.h"
#include "scratch.h"

#include <QProcess>

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using namespace Qt::StringLiterals;
using testing::ElementsAre;

class ProcessesTest : public ScratchTest
{
protected:
    void PutProgram(std::string_view name, std::string_view script) const
    {
        fs::create_directories(Path(name).parent_path());
        Put(name, std::string("#!/bin/sh\n").append(script));
        // Without the execute right the system would refuse to start the script.
        fs::permissions(Path(name), fs::perms::owner_all);
    }
    // Programs of this folder come first.
    void SetUp() override { qputenv("PATH", scratch_.path().toUtf8() + ":" + path_); }
    void TearDown() override { qputenv("PATH", path_); }

private:
    // Read while the fixture is constructed, thus before SetUp replaces PATH; TearDown puts this
    // value back.
    QByteArray path_ = qgetenv("PATH");
};

#ifdef __unix__

TEST_F(ProcessesTest, ArgumentsReachTheProgramAsTheyAre)
{
    // Writes its arguments, each followed by a bar, to the file named by the first one, then exits
    // with the code given by the second.
    PutProgram("show", "printf '%s|' \"$@\" >\"$1\"; echo out; echo why >&2; exit $2");
    const QString file = qv::PathToQt(Path("out"));
    // No shell may interpret the arguments: quotes, the semicolon and $(x) have to arrive letter
    // by letter.
    EXPECT_FALSE(ExecuteCommand("show", {file, u"0"_s, u"a b\"; rm -rf x"_s, u"$(x)"_s, u"żółw"_s}).IsError());
    EXPECT_EQ(ContentOf(Path("out")), Path("out").string() + "|0|a b\"; rm -rf x|$(x)|\u017c\u00f3\u0142w|");
    // Exit code 3 goes into the message and what the program wrote to stderr into the explanation;
    // its stdout, "out", appears in neither.
    const CQvError error = ExecuteCommand(Path("show"), {file, u"3"_s});
    EXPECT_THAT(error.GetMessage(), testing::HasSubstr("(kod 3)"));
    EXPECT_EQ(error.GetExplanation(), "why\n");
}

TEST_F(ProcessesTest, FailuresAreTold)
{
    EXPECT_THAT(ExecuteCommand("no such program", {}).GetMessage(), testing::StartsWith("Błąd uruchomienia modułu"_pl));
    // A program that can't be started is an error even when nobody waits for its end.
    EXPECT_TRUE(ExecuteCommand(Path("none"), {}, QvWait::No).IsError());
    // exec puts sleep in the place of the shell, so there is one process to stop when the 50 ms
    // are over, not a child left behind.
    PutProgram("slow", "exec sleep 100");
    EXPECT_TRUE(ExecuteCommand("slow", {}, QvWait::UntilFinished, std::chrono::milliseconds(50)).IsError());
}

TEST_F(ProcessesTest, AProgramWithoutAWindowIsWaitedFor)
{
    QProcess process;
    process.start(u"sh"_s, {u"-c"_s, u"sleep 0.1; exit 5"_s});
    EXPECT_TRUE(Delay(1));
    WaitForHeadlessProcess(process);
    // The exit code means something only after the process has ended, so a 5 proves that the call
    // waited.
    EXPECT_EQ(process.exitCode(), 5);
}

TEST_F(ProcessesTest, AnOldPdfNeverPassesForTheNewOne)
{
    Put("1.pdf", "1");
    Put("2.pdf", "2");
    Put("out.pdf", "old");
    const auto merge = [&] { return MergePdfFiles(Path("tool"), Path("1.pdf"), Path("2.pdf"), Path("out.pdf")); };
    // The empty target is refused before the tool is looked for: the tool is missing here too, yet
    // the message is about the parameters.
    EXPECT_EQ(MergePdfFiles(Path("tool"), Path("1.pdf"), Path("2.pdf"), {}).GetMessage(),
              "Błędne parametry wywołania funkcji łączącej pliki PDF!"_pl);
    EXPECT_EQ(merge().GetMessage(), "Brak programu służącego do łączenia plików PDF!"_pl);
    PutProgram("tool/pdftk", "exit 1");
    EXPECT_TRUE(merge().IsError());
    EXPECT_EQ(ContentOf(Path("out.pdf")), "old");
    // pdftk is called as "first second cat output target", which makes the target the fifth
    // argument.
    PutProgram("tool/pdftk", "cat \"$1\" \"$2\" >\"$5\"");
    EXPECT_FALSE(merge().IsError());
    EXPECT_EQ(ContentOf(Path("out.pdf")), "12");
}

TEST_F(ProcessesTest, ReducesImagesInTheirFolders)
{
    // The loop leaves the last argument in "last", the output file, so each result holds the
    // command line that made it.
    PutProgram("program/ImageMagick/convert", "for last; do :; done; echo \"$@\" >\"$last\"");
    fs::create_directories(Path("in/sub"));
    Put("in/sub/a.TIF", "");
    Put("in/b.txt", "");
    const auto [made, error] = ReduceResolutionOfFilesInFolder(
        Path("program"), Path("in"), Path("out"), {.resolution = 150, .suffix = ".jpg", .thumbnails = true});
    EXPECT_FALSE(error.IsError());
    // Names are relative to the input folder and include b.txt, though it is no image and gets no
    // thumbnail.
    EXPECT_THAT(made, ElementsAre("b.txt", "sub/a.TIF"));
    EXPECT_THAT(ContentOf(Path("out/sub/a.TIF.jpg")), testing::HasSubstr("a.TIF -depth 8 -alpha Remove -resample 150"));
    // [0] is ImageMagick's way to pick the first page. Thumbnails use 100 whatever resolution was
    // asked for.
    EXPECT_THAT(ContentOf(Path("out/sub/a.TIF-firstpage.jpg")), testing::HasSubstr("a.TIF[0] -resample 100"));
    EXPECT_FALSE(fs::exists(Path("out/b.txt-firstpage.jpg")));
}

#endif

TEST_F(ProcessesTest, ErrorsAreLoggedAndShown)
{
    std::vector<std::string> shown;
    const auto show = [&](const CQvError& error) { shown.push_back(error.GetMessage()); };
    qv::SetErrorReporting({show, Path("log.txt"), [] { return std::string("operator"); }});
    qv::ShowError(CQvError("a\r\nb", "why"));
    qv::ShowError(CQvError("c"));
    EXPECT_EQ(ContentOf(Path("log.txt")),
              "\r\n*****\r\noperator\r\na\r\nb\r\n---\r\nwhy\r\n\r\n*****\r\noperator\r\nc\r\n");
    // The folder doesn't exist, so the log can't be opened: that failure is shown first, then the
    // error itself.
    qv::SetErrorReporting({show, Path("none/log.txt"), {}});
    qv::ShowError(CQvError("d"));
    EXPECT_THAT(shown, ElementsAre("a\r\nb", "c", testing::StartsWith("Błąd otwarcia pliku dziennika"_pl), "d"));
    // The callback refers to the local vector, so it must be gone before the test ends. The error
    // "e" then reaches nobody and the count stays at 4.
    qv::SetErrorReporting({});
    qv::ShowError(CQvError("e"));
    EXPECT_EQ(shown.size(), 4u);
}
