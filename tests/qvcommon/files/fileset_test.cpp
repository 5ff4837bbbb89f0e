// A program may be ended between any two steps; the folder then has the old files or the new ones, never some of each.
#ifdef __unix__

#include "qvcommon/files/fileset.h"
#include "scratch.h"

#include <sys/wait.h>
#include <unistd.h>

class SetOfFiles : public ScratchTest
{
};

// A child process ends itself after each step in turn; the parent then calls FinishFileSets() as
// the next start of a program would, and looks at what the folder holds.
TEST_F(SetOfFiles, IsThereWholeOrNotAtAll)
{
    const char* const steps[] = {"opened", "first file", "second file", "prepared", "job replaced", "in place"};
    // Index of "job replaced" in steps. From this step on the set must be completed, before it
    // dropped.
    constexpr int replaced = 4;
    for (int last = 0; last < int(std::size(steps)); ++last) {
        SCOPED_TRACE(steps[last]);
        Put("Lines.def", "old");
        Put("Symbols.def", "old");
        Put("job.pqf", "old job");
        const pid_t program = fork();
        if (program == 0) {
            auto* set = new qv::FileSet(folder_, Path("job.pqf")); // nothing tidies up behind a program that is killed
            int step = 0;
            const auto endAfter = [&](bool isDone) {
                // A failed step exits with 1, which the parent asserts against. _exit runs no
                // destructors or exit handlers, so the child leaves things as a kill would.
                if (!isDone || step++ == last)
                    _exit(isDone ? 0 : 1);
            };
            endAfter(!set->Open().IsError());
            // Differs in case from the file on disk, yet must replace it: the content is read back
            // as Lines.def and the folder may hold just 3 files.
            endAfter(!set->Add("lines.def", "new").IsError());
            endAfter(!set->Add("Symbols.def", "new").IsError());
            endAfter(!set->Prepare().IsError());
            endAfter(!qv::WriteWholeFile(Path("job.pqf"), "the new job").IsError());
            endAfter(!set->Commit().IsError());
            _exit(0);
        }
        int outcome = 0;
        ASSERT_EQ(waitpid(program, &outcome, 0), program);
        ASSERT_EQ(outcome, 0);
        qv::FinishFileSets(folder_);
        const std::string expected = last >= replaced ? "new" : "old";
        EXPECT_EQ(ContentOf(Path("Lines.def")), expected);
        EXPECT_EQ(ContentOf(Path("Symbols.def")), expected);
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_), {}), 3) << "something is left over";
    }
}

TEST_F(SetOfFiles, FromAStrangerReplacesNoJob)
{
    Put("job.pqf", "mine");
    std::filesystem::create_directory(Path(".zestaw-0"));
    Put(".zestaw-0/job.pqf", "his");
    // The state names another.pqf, so the job.pqf that lies beside it must not be put in place.
    Put(".zestaw-0/~stan", "another.pqf\nchanged\n");
    qv::FinishFileSets(folder_);
    EXPECT_EQ(ContentOf(Path("job.pqf")), "mine");
}

TEST_F(SetOfFiles, OfARunningProgramIsLeftToIt)
{
    Put("Lines.def", "old");
    qv::FileSet set(folder_);
    ASSERT_FALSE(set.Open().IsError() || set.Add("Lines.def", "new").IsError() || set.Prepare().IsError());
    // The set is prepared but its owner still lives: it must be neither finished nor cleared away,
    // or the Commit() below would fail.
    qv::FinishFileSets(folder_);
    EXPECT_EQ(ContentOf(Path("Lines.def")), "old");
    EXPECT_FALSE(set.Commit().IsError());
    EXPECT_EQ(ContentOf(Path("Lines.def")), "new");
}

#endif
