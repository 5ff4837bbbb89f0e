/*
 * Makes, names, lists, splits and removes folders inside a scratch folder that belongs to the
 * test. Most care goes to removal, which must not follow links, must keep read-only files unless
 * told otherwise, and must refuse the home folder and what lies above it. Failures come back as
 * error objects, which the tests ask for their kind or message.
 */
#include "qvcommon/files/folders.h"
#include "qvcommon/text/codepage.h"
#include "scratch.h"

#include <QDir>

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using testing::ElementsAre;

class FoldersTest : public ScratchTest
{
};

TEST_F(FoldersTest, MakePathTellsWhatWasThere)
{
    EXPECT_EQ(make_path(Path("a/b")).GetCode(), 0);
    // A folder that is already there gives a warning, which callers can tell from the error for a
    // file in its place.
    EXPECT_TRUE(make_path(Path("a/b")).IsWarning());
    Put("file", "");
    EXPECT_TRUE(make_path(Path("file")).IsError());
    EXPECT_TRUE(make_path(Path("file/sub")).IsError());
    // Makes the folder of the file, not the file; "a/x/.." is resolved though x was never made.
    EXPECT_EQ(make_path_file(Path("a/x/../c/file.txt")).GetCode(), 0);
    EXPECT_TRUE(fs::is_directory(Path("a/c")));
}

TEST_F(FoldersTest, TemporaryNamesAreTakenInOrder)
{
    // The test makes no files itself, so each call has to leave its name taken for the next to
    // move on. After 9 the count goes on with letters.
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(QvGetTmpFileName(folder_, "tmp", "html").value, Path("tmp" + std::to_string(i) + ".html"));
    EXPECT_EQ(QvGetTmpFileName(folder_, "tmp", "html").value, Path("tmpa.html"));
    EXPECT_TRUE(QvGetTmpFileName(Path("none"), "tmp", "html").IsError());
}

TEST_F(FoldersTest, RemovesLinksButNotWhatTheyLeadTo)
{
    fs::create_directories(Path("kept"));
    fs::create_directories(Path("gone/sub"));
    Put("kept/file", "1");
    Put("gone/sub/file", "1");
    // The link lies inside the folder to be removed and leads out of it: the link must go,
    // kept/file must stay.
    fs::create_directory_symlink(Path("kept"), Path("gone/link"));
    EXPECT_FALSE(QvRemoveDirectory(Path("gone")).IsError());
    EXPECT_FALSE(fs::exists(Path("gone")));
    EXPECT_EQ(ContentOf(Path("kept/file")), "1");
    EXPECT_TRUE(QvRemoveDirectory(Path("gone")).IsError());
}

TEST_F(FoldersTest, KeepsReadOnlyFilesUnlessToldOtherwise)
{
    fs::create_directories(Path("gone"));
    Put("gone/file", "1");
    fs::permissions(Path("gone/file"), fs::perms::owner_write, fs::perm_options::remove);
    EXPECT_THAT(QvRemoveDirectory(Path("gone")).GetMessage(), testing::StartsWith("Nie można usunąć pliku '"_pl));
    EXPECT_EQ(ContentOf(Path("gone/file")), "1");
    EXPECT_FALSE(QvRemoveDirectory(Path("gone"), QvReadOnlyFiles::Remove).IsError());
    EXPECT_FALSE(fs::exists(Path("gone")));
}

TEST_F(FoldersTest, RefusesWhatNobodyMeansToRemove)
{
    // A home of the test's own: should the guard fail, nothing of value goes.
    const QByteArray home = qgetenv("HOME");
    fs::create_directories(Path("users/me/files"));
    qputenv("HOME", Path("users/me").string().c_str());
    // Home itself, its parent, home spelled with "..", and the empty path. The third is caught
    // only if paths are resolved before they are compared.
    for (const fs::path& path : {Path("users/me"), Path("users"), Path("users/me/files/.."), fs::path()})
        EXPECT_TRUE(QvRemoveDirectory(path).IsError()) << path;
    EXPECT_TRUE(fs::exists(Path("users/me/files")));
    EXPECT_FALSE(QvRemoveDirectory(Path("users/me/files")).IsError());
    // The environment belongs to the whole process, so later tests would see the changed home.
    qputenv("HOME", home);
}

TEST_F(FoldersTest, ListsAndCountsFiles)
{
    // A folder whose name fits "*.txt": it must not be listed as a file, but its content must be.
    fs::create_directories(Path("sub.txt"));
    fs::create_directories(Path("other"));
    for (const char* name : {"a.TXT", "b.tmp", "c", "sub.txt/d.txt", "other/e.txt"})
        Put(name, "");
    EXPECT_THAT(QvFilesNameInPath(folder_, true, "*.txt"),
                ElementsAre(Path("a.TXT"), Path("other/e.txt"), Path("sub.txt/d.txt")));
    EXPECT_THAT(QvFilesNameInPath(folder_), ElementsAre(Path("a.TXT"), Path("b.tmp"), Path("c")));
    const std::vector<std::string> excluded = {"txt", "TMP"};
    // Extensions are excluded whatever their case, which leaves "c"; "*.*" takes names without a
    // dot too.
    EXPECT_EQ(QvCountFilesInPath(folder_, false, "*.*", excluded), 1);
    EXPECT_EQ(QvCountFilesInPath(folder_, true), 5);
    EXPECT_EQ(QvCountFilesInPath(folder_, true, "*.txt"), 2);
    EXPECT_EQ(QvCountFilesInPath(Path("none"), true), 0);
}

TEST_F(FoldersTest, TheTemporaryFolderIsPrivate)
{
    const fs::path folder = QvGetExtDBFilesDirectory();
    EXPECT_EQ(fs::status(folder).permissions() & fs::perms::all, fs::perms::owner_all);
    EXPECT_FALSE(qv::WriteWholeFile(folder / "a", "1").IsError());
    QvCleanExtDBFilesDirectory();
    // The content goes but the folder stays: is_empty would throw if it were missing.
    EXPECT_TRUE(fs::is_empty(folder));
}

TEST_F(FoldersTest, SplitsPaths)
{
    const QvPathParts parts = QvSplitPath(Path("a/../b/plan.tar.gz"));
    // The folder comes back resolved and with a closing slash; the extension starts at the last
    // dot, so "plan.tar" remains as the name.
    EXPECT_EQ(parts.folder, folder_.string() + "/b/");
    EXPECT_EQ(parts.name + "|" + parts.extension, "plan.tar|.gz");
}
