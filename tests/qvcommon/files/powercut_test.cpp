// A file counts as written only when a power cut could not take it back.
#ifdef __linux__

#include "qvcommon/files/safefile.h"
#include "scratch.h"

#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

struct Synced
{
    bool isFolder;
    std::string content; // of the watched file at that moment
};
std::vector<Synced> synced;
std::filesystem::path watched;

} // namespace

// The library calls this one instead of the system's.
extern "C" int fsync(int file)
{
    struct stat state
    {
    };
    fstat(file, &state);
    if (!watched.empty())
        synced.push_back({S_ISDIR(state.st_mode), ContentOf(watched)});
    return static_cast<int>(syscall(SYS_fsync, file));
}

class PowerCut : public ScratchTest
{
};

TEST_F(PowerCut, TheFolderReachesTheDiskAfterTheNewFileTookItsPlace)
{
    Put("job.pqf", "old");
    watched = Path("job.pqf");
    EXPECT_FALSE(qv::WriteWholeFile(watched, "new").IsError());
    watched.clear();
    ASSERT_GE(synced.size(), 2U);
    EXPECT_FALSE(synced.front().isFolder);
    EXPECT_EQ(synced.front().content, "old");
    EXPECT_TRUE(synced.back().isFolder);
    EXPECT_EQ(synced.back().content, "new");
}

TEST_F(PowerCut, ARemovedFileStaysAway)
{
    Put("job.az$", "old work");
    synced.clear();
    watched = Path("job.az$");
    EXPECT_FALSE(qv::RemoveForGood(watched).IsError());
    watched.clear();
    ASSERT_EQ(synced.size(), 1U);
    EXPECT_TRUE(synced.back().isFolder);
    EXPECT_NE(synced.back().content, "old work");
}

#endif
