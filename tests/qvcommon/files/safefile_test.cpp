/*
 * Checks that a file is replaced as a whole or not at all. Content goes through Open, Write and
 * Commit, or through WriteWholeFile in one call, and until the commit succeeds the old file and
 * its backup have to stay as they were. The tests cover backups, long names, links, owners and
 * rights, and a disk that fills up during the write.
 */
#include "qvcommon/text/codepage.h"
#include "scratch.h"

#ifdef __unix__
#include <sys/stat.h>
#include <unistd.h>
#endif

namespace fs = std::filesystem;
using qv::Backup;
using qv::SafeFile;

class SafeFileTest : public ScratchTest
{
};
class SafeFileOnFullDisk : public FullDiskTest
{
};

TEST_F(SafeFileTest, TheOldFileStaysUntilCommit)
{
    Put("a.txt", "old");
    {
        // Leaves the block without a commit, which must throw the new content away.
        SafeFile abandoned(Path("a.txt"));
        ASSERT_FALSE(abandoned.Open().IsError());
        abandoned.Write("half of the ne");
    }
    EXPECT_EQ(ContentOf(Path("a.txt")), "old");

    SafeFile file(Path("a.txt"));
    ASSERT_FALSE(file.Open().IsError());
    file.Write("count=?;body");
    // "count=" is six characters long, so offset 6 is the question mark and the 7 overwrites just
    // that. A value known late can be filled in this way.
    file.Seek(6);
    file.Write("7");
    EXPECT_EQ(ContentOf(Path("a.txt")), "old");
    EXPECT_FALSE(file.Commit().IsError());
    EXPECT_EQ(ContentOf(Path("a.txt")), "count=7;body");
    // One entry in the folder means that neither the abandoned nor the committed write left a
    // temporary file.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), 1) << "nothing is left beside the file";
}

TEST_F(SafeFileTest, EachFileHasItsOwnBackup)
{
    // After three rounds the file holds 3 and its backup 2. The suffix follows the full name, so
    // a.pqf and a.pqv don't overwrite each other's backup.
    for (const char* content : {"1", "2", "3"}) {
        EXPECT_FALSE(qv::WriteWholeFile(Path("a.pqf"), content, Backup::KeepOldAsBak).IsError());
        EXPECT_FALSE(qv::WriteWholeFile(Path("a.pqv"), "other", Backup::KeepOldAsBak).IsError());
    }
    EXPECT_EQ(ContentOf(Path("a.pqf")), "3");
    EXPECT_EQ(ContentOf(Path("a.pqf.bak")), "2");
    EXPECT_EQ(ContentOf(Path("a.pqv.bak")), "other");
}

TEST_F(SafeFileTest, NamesMayBeAsLongAsTheDiskTakes)
{
    // Common file systems allow 255 bytes for a name. At 251 the backup suffix just fits; at 255
    // the name has to be shortened for it.
    for (const std::size_t length : {244, 251, 255}) {
        SCOPED_TRACE(length);
        const std::string name = std::string(length - 4, 'p') + ".pqf";
        for (const char* content : {"first", "second"})
            ASSERT_FALSE(qv::WriteWholeFile(Path(name), content, qv::Backup::KeepOldAsBak).IsError());
        EXPECT_EQ(ContentOf(Path(name)), "second");
        // For 244 the name is kept whole and the backup has 248 characters. For 255 it is cut to
        // 251, losing its own .pqf, and .bak brings it back to 255.
        EXPECT_EQ(ContentOf(Path((name + ".bak").substr(0, std::min<std::size_t>(length, 251)) + ".bak")), "first");
        for (const auto& file : std::filesystem::directory_iterator(folder_))
            std::filesystem::remove(file);
    }
}

TEST_F(SafeFileTest, ALinkStaysALinkAndItsOldContentIsBackedUp)
{
    Put("real.pqf", "old");
    // The relative target is looked up from the folder of the link, not from the working
    // directory.
    fs::create_symlink("real.pqf", Path("link.pqf"));
    EXPECT_FALSE(qv::WriteWholeFile(Path("link.pqf"), "new", Backup::KeepOldAsBak).IsError());
    EXPECT_TRUE(fs::is_symlink(Path("link.pqf")));
    EXPECT_EQ(ContentOf(Path("real.pqf")), "new");
    // The backup is named after the link but holds the old content of the file it points to.
    EXPECT_EQ(ContentOf(Path("link.pqf.bak")), "old");
}

TEST_F(SafeFileTest, AFailedBackupReplacesNothing)
{
    Put("a.pqf", "old");
    // A folder that isn't empty can't be replaced by a file, so making the backup must fail.
    fs::create_directories(Path("a.pqf.bak/occupied"));
    EXPECT_TRUE(qv::WriteWholeFile(Path("a.pqf"), "new", Backup::KeepOldAsBak).IsError());
    EXPECT_EQ(ContentOf(Path("a.pqf")), "old");
}

#ifdef __unix__
TEST_F(SafeFileTest, AGroupThatSharesAFileStillDoes)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root may give files to others";
    constexpr uid_t colleague = 1234;
    constexpr gid_t group = 5678;
    // st_mode also holds the file type; the mask leaves the permission bits for the comparison.
    constexpr mode_t rights = 0660, ofFiles = 0777;
    Put("shared.pqf", "old");
    const fs::path shared = Path("shared.pqf");
    ASSERT_EQ(chown(shared.c_str(), colleague, group), 0);
    ASSERT_EQ(chmod(shared.c_str(), rights), 0);
    // Replaces the file by a new one, which would belong to root unless owner, group and rights
    // are carried over.
    Put("shared.pqf", "new");
    SafeFile copy(Path("shared.az$"));
    // The copy has no old file of its own to take rights from, so they are named before Open.
    copy.TakeRightsOf(shared);
    ASSERT_FALSE(copy.Open().IsError() || copy.Commit().IsError());
    for (const char* name : {"shared.pqf", "shared.az$"}) {
        struct stat state = {};
        ASSERT_EQ(stat(Path(name).c_str(), &state), 0);
        EXPECT_EQ(state.st_uid, colleague) << name;
        EXPECT_EQ(state.st_gid, group) << name;
        EXPECT_EQ(state.st_mode & ofFiles, rights) << name;
    }
}
#endif

TEST_F(SafeFileTest, SaysWhatIsWrong)
{
    EXPECT_EQ(qv::WriteWholeFile(Path("none/a.txt"), "x").GetMessage(),
              "Błąd otwarcia pliku:\n'"_pl + Path("none/a.txt").string() + "'");
    SafeFile neverOpened(Path("b.txt"));
    neverOpened.Write("x");
    // Writing without Open shows up as an error here at the latest, and no file may appear.
    EXPECT_TRUE(neverOpened.Commit().IsError());
    EXPECT_FALSE(fs::exists(Path("b.txt")));

    std::string content = "before";
    EXPECT_TRUE(qv::ReadWholeFile(Path("missing"), content).IsError());
    // A failed read empties the string, so the caller can't mistake earlier content for that of
    // the file.
    EXPECT_EQ(content, "");
    Put("big", "12345");
    // The limit is inclusive: five bytes fail with 4 and pass with 5.
    EXPECT_TRUE(qv::ReadWholeFile(Path("big"), content, 4).IsError());
    EXPECT_FALSE(qv::ReadWholeFile(Path("big"), content, 5).IsError());
}

TEST_F(SafeFileOnFullDisk, KeepsTheOldFile)
{
    Put("job.pqf", "old");
    Put("job.pqf.bak", "older");
    // Two megabytes, twice what the disk holds.
    const std::string tooMuch(2 << 20, 'x');
    EXPECT_TRUE(qv::WriteWholeFile(Path("job.pqf"), tooMuch, Backup::KeepOldAsBak).IsError());

    SafeFile inPieces(Path("job.pqf"), Backup::KeepOldAsBak);
    ASSERT_FALSE(inPieces.Open().IsError());
    // The single writes are not checked; a failure among them has to be remembered until Commit.
    for (std::size_t at = 0; at < tooMuch.size(); at += 1000)
        inPieces.Write(std::string_view(tooMuch).substr(at, 1000));
    const CQvError error = inPieces.Commit();
    EXPECT_TRUE(error.IsError());
    EXPECT_NE(error.GetExplanation(), "");
    EXPECT_EQ(ContentOf(Path("job.pqf")), "old");
    // The backup may be replaced only once the new content is completely written, or the older
    // copy would be lost for nothing.
    EXPECT_EQ(ContentOf(Path("job.pqf.bak")), "older");
}
