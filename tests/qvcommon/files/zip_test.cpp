/*
 * Checks archives in both directions: the system's zip and unzip read what the library wrote, and
 * the library reads what they made. Archives live in a file or in memory; entries are added first,
 * and the result is complete after Close or is fetched with GetMemoryBuff. Much of the rest is
 * about refusal: names that lead out of the target folder, damaged or oversized entries and a full
 * disk must leave existing files alone. The last test packs plain buffers without an archive
 * around them.
 */
#include "qvcommon/files/qvzip.h"
#include "qvcommon/files/qvzipbuffer.h"
#include "qvcommon/text/codepage.h"
#include "scratch.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using testing::ElementsAre;

class ZipTest : public ScratchTest
{
protected:
    // What the system's own tools say; empty when they fail.
    std::string Output(const std::string& command) const
    {
        const std::string file = folder_.string() + ".out"; // beside the folder, and no other test's
        // The parentheses send the output of the whole command, even a chain of several, to the
        // file, error messages included.
        const std::string whole = "cd '" + folder_.string() + "' && (" + command + ") > '" + file + "' 2>&1";
        const int code = std::system(whole.c_str());
        const std::string output = ContentOf(file);
        fs::remove(file);
        // Since a failure gives an empty string, callers that need just success compare with "".
        return code == 0 ? output : std::string();
    }
    static std::vector<std::string> Names(const CQvZip& archive)
    {
        std::vector<std::string> names;
        for (int i = 0; i < archive.GetNoItems().value; ++i)
            names.push_back(archive.GetZipItemData(i).value.name);
        return names;
    }
};
class ZipOnFullDisk : public FullDiskTest
{
};

TEST_F(ZipTest, OtherProgramsReadOurArchives)
{
    Put("źródło.txt"_pl, "Łąka"_pl);
    CQvZip archive;
    ASSERT_FALSE(archive.Create(Path("a.zip")).IsError());
    EXPECT_FALSE(archive.AddFile("Żółw\\gęś.pqv"_pl, Path("źródło.txt"_pl)).IsError());
    // A file that can't be read is an error for this call alone; the archive stays usable and
    // closes well.
    EXPECT_TRUE(archive.AddFile("none", Path("none")).IsError());
    EXPECT_FALSE(archive.Close().IsError());
    EXPECT_THAT(Output("unzip -t a.zip"), testing::HasSubstr("No errors detected"));
    // The UTF-8 locale lets unzip print the name as it is. The backslash has become a slash, as
    // the ZIP format wants.
    EXPECT_EQ(Output("LC_ALL=C.UTF-8 unzip -Z1 a.zip"), "Żółw/gęś.pqv\n");

    CQvZip read;
    ASSERT_FALSE(read.Open(Path("a.zip")).IsError());
    ASSERT_THAT(Names(read), ElementsAre("Żółw/gęś.pqv"_pl));
    // Four letters in four bytes: the content is in a one-byte encoding and is stored unchanged.
    // UTF-8 would take six.
    EXPECT_EQ(read.GetZipItemData(0).value.unpackedSize, 4u);
    const auto [target, error] = read.UnzipItemIntoFolder(0, folder_);
    // Just the last part of the entry's name is used; the folder Żółw is not created.
    EXPECT_EQ(target, Path("gęś.pqv"_pl));
    EXPECT_EQ(ContentOf(target), "Łąka"_pl);
    EXPECT_TRUE(read.UnzipItem(1, Path("b")).IsError());
    EXPECT_TRUE(read.GetZipItemData(-1).IsError());
}

TEST_F(ZipTest, FilesOfAnySizeComeBackAsTheyWere)
{
    std::string mixed; // identifiers, then a text that repeats itself
    // A fixed seed makes the content the same on each run. Up to 2 MB it is hard to pack, from
    // there to 5 MB the numbers 0 to 999 repeat, so both kinds of data pass through one entry.
    for (std::uint32_t i = 0, random = 1; mixed.size() < (5 << 20); ++i, random = random * 1664525 + 1013904223)
        mixed += (mixed.size() < (2 << 20) ? std::to_string(random) : std::to_string(i % 1000)) + "\n";
    const std::pair<const char*, std::string> files[] = {{"empty", ""}, {"short", "x"}, {"long", mixed}};
    CQvZip archive;
    ASSERT_FALSE(archive.Create(Path("a.zip")).IsError());
    for (const auto& [name, content] : files) {
        Put(name, content);
        EXPECT_FALSE(archive.AddFile(name, Path(name)).IsError());
        // AddFile has already read the content, so the source may go before Close. It has to, or
        // unzip would meet existing files.
        fs::remove(Path(name));
    }
    ASSERT_FALSE(archive.Close().IsError());
    // "inflating" shows that the entry was really compressed and not just stored.
    EXPECT_THAT(Output("unzip a.zip"), testing::HasSubstr("inflating: long"));
    // Compared inside EXPECT_TRUE so that a failure doesn't print megabytes of text.
    for (const auto& [name, content] : files)
        EXPECT_TRUE(ContentOf(Path(name)) == content) << name;
}

TEST_F(ZipTest, NothingIsWrittenOutsideTheFolder)
{
    Put("x", "evil");
    fs::create_directories(Path("job/deep"));
    fs::create_symlink("/etc/passwd", Path("job/link"));
    // Called from job/deep, zip keeps ../../x as the name; --symlinks stores the link itself
    // instead of the file it points to.
    ASSERT_NE(Output("cd job/deep && zip ../../evil.zip ../../x && cd .. && zip --symlinks ../evil.zip link"), "");
    CQvZip archive;
    ASSERT_FALSE(archive.Open(Path("evil.zip")).IsError());
    ASSERT_THAT(Names(archive), ElementsAre("../../x", "link"));
    // Removed so that its return would prove a write outside the folder.
    fs::remove(Path("x"));
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(archive.UnzipItemIntoFolder(i, Path("job/deep")).IsError());
    EXPECT_FALSE(fs::exists(Path("x")));
    EXPECT_TRUE(fs::is_empty(Path("job/deep")));

    // Each name comes with the file name expected on disk, empty where the entry must be refused.
    // Two dots within a name, as in b..c, are harmless, while NUL is a device on Windows and gets
    // an underscore.
    const std::pair<const char*, const char*> names[] = {
        {"/abs", ""}, {"C:\\x", ""}, {"a\\..\\x", ""}, {"folder/", ""}, {"a/b..c", "b..c"}, {"a\\NUL", "_NUL"},
    };
    CQvZip made;
    ASSERT_FALSE(made.CreateInMemory().IsError());
    Put("y", "1");
    for (const auto& [name, unpacked] : names)
        EXPECT_FALSE(made.AddFile(name, Path("y")).IsError());
    const auto [bytes, error] = made.GetMemoryBuff();
    CQvZip read;
    ASSERT_FALSE(read.OpenInMemory(bytes).IsError());
    for (int i = 0; i < int(std::size(names)); ++i) {
        const auto [file, failure] = read.UnzipItemIntoFolder(i, Path("job/deep"));
        EXPECT_EQ(failure.IsError(), *names[i].second == '\0') << names[i].first;
        // A refused entry returns an empty path, whose file name is empty too, so one comparison
        // serves both outcomes.
        EXPECT_EQ(file.filename(), names[i].second);
    }
}

TEST_F(ZipTest, DamagedAndBloatedEntriesLeaveTheOldFile)
{
    ASSERT_NE(Output("seq 1 100000 >numbers; zip a.zip numbers"), "");
    Put("target", "old");
    CQvZip archive;
    ASSERT_FALSE(archive.Open(Path("a.zip")).IsError());
    // The numbers unpack to 588,895 bytes, far above the limit of 1000, and the existing target
    // must survive the attempt.
    EXPECT_TRUE(archive.UnzipItem(0, Path("target"), 1000).IsError());
    EXPECT_EQ(ContentOf(Path("target")), "old");

    std::string bytes = ContentOf(Path("a.zip"));
    // The middle of the file is packed data, while the directory of a ZIP stands at the end. The
    // archive therefore still opens, and the damage shows only on unpacking.
    bytes[bytes.size() / 2] ^= 0x55;
    CQvZip damaged;
    ASSERT_FALSE(damaged.OpenInMemory(bytes).IsError());
    EXPECT_TRUE(damaged.UnzipItem(0, Path("target")).IsError());
    EXPECT_EQ(ContentOf(Path("target")), "old");
    Put("text", "no archive");
    EXPECT_EQ(damaged.Open(Path("text")).GetMessage(), "Błąd otwarcia pliku archiwum!"_pl);
    // The failed Open has also let go of the archive that was open before.
    EXPECT_TRUE(damaged.GetNoItems().IsError());
}

TEST_F(ZipTest, AddsFilesByPatternAndWholeFolders)
{
    fs::create_directories(Path("in/sub/deep"));
    for (const char* name : {"in/a.PQV", "in/b.txt", "in/sub/c.pqv", "in/sub/deep/d"})
        Put(name, name);
    // Packs into memory, reads the result back and sorts the names, as the order in which a folder
    // lists its files isn't fixed.
    const auto names = [&](auto add) {
        CQvZip archive;
        EXPECT_FALSE(archive.CreateInMemory().IsError());
        EXPECT_FALSE(add(archive).IsError());
        CQvZip read;
        EXPECT_FALSE(read.OpenInMemory(archive.GetMemoryBuff().value).IsError());
        auto found = Names(read);
        std::ranges::sort(found);
        return found;
    };
    // The pattern ignores case and doesn't go into subfolders: sub/c.pqv is left out.
    EXPECT_THAT(names([&](CQvZip& to) { return to.AddFiles(Path("in"), "*.pqv"); }), ElementsAre("a.PQV"));
    EXPECT_THAT(names([&](CQvZip& to) { return to.AddFolderContent(Path("in"), "", false); }),
                ElementsAre("a.PQV", "b.txt"));
    // Names start at the base folder, not at sub, and folders get entries of their own that end in
    // a slash.
    EXPECT_THAT(names([&](CQvZip& to) { return to.AddFolderContent(Path("in"), "sub", true); }),
                ElementsAre("sub/", "sub/c.pqv", "sub/deep/", "sub/deep/d"));
    CQvZip archive;
    // Nothing has been created yet, so there is no archive to add to.
    EXPECT_TRUE(archive.AddFiles(Path("in"), "*").IsError());
    EXPECT_FALSE(archive.CreateInMemory().IsError());
    // A pattern that matches no file is an error, not an empty success.
    EXPECT_TRUE(archive.AddFiles(Path("in"), "*.none").IsError());
}

TEST_F(ZipOnFullDisk, KeepsTheOldArchive)
{
    Put("a.zip", "old");
    // The source takes 700 KB of the one megabyte, and noise hardly shrinks, so the archive can't
    // fit in what is left.
    std::string noise(700 << 10, 0);
    std::uint32_t random = 1;
    // Takes the top eight bits, since the low bits of such a generator repeat after a short cycle.
    for (char& byte : noise)
        byte = static_cast<char>((random = random * 1664525 + 1013904223) >> 24);
    Put("data", noise);
    CQvZip archive;
    ASSERT_FALSE(archive.Create(Path("a.zip")).IsError());
    ASSERT_FALSE(archive.AddFile("data", Path("data")).IsError());
    // Adding went well; the lack of space has to surface here at the latest, before the old
    // archive is replaced.
    EXPECT_TRUE(archive.Close().IsError());
    EXPECT_EQ(ContentOf(Path("a.zip")), "old");
}

TEST(ZipBuffer, GoesThereAndBack)
{
    std::string large(5 << 19, '\0'); // packed in parts
    for (std::size_t i = 0; i < large.size(); ++i)
        large[i] = static_cast<char>(i * i >> 7 ^ i / 1000);
    for (const std::string& text : {std::string("abc"), std::string(500000, '\0'), std::string(), large}) {
        CQvZipBuffer packed;
        EXPECT_FALSE(packed.Compress(text).IsError());
        // 78 9C is the usual zlib header for the default level. Empty input gives empty output
        // without a header, and unpacking accepts that.
        EXPECT_EQ(packed.GetResultBuff().substr(0, 2), text.empty() ? "" : "\x78\x9C");
        CQvZipBuffer unpacked;
        EXPECT_FALSE(unpacked.Decompress(packed.GetResultBuff()).IsError());
        EXPECT_EQ(unpacked.GetResultBuff(), text);
        if (!text.empty()) {
            // One byte less cuts into the checksum at the end: all the content is there, but it
            // can't be confirmed.
            const std::string cut = packed.GetResultBuff().substr(0, packed.GetResultSize() - 1);
            EXPECT_TRUE(unpacked.Decompress(cut).IsError()) << "part of the data is not the data";
        }
    }
    CQvZipBuffer buffer;
    // -3 is zlib's code for damaged data.
    EXPECT_THAT(buffer.Decompress("no stream").GetMessage(), testing::StartsWith("Błąd biblioteki ZLib (-3)."_pl));
    EXPECT_FALSE(buffer.Compress(std::string(500000, 'x')).IsError());
    CQvZipBuffer bomb;
    // Half a million equal letters pack into very little, so the limit has to apply to the
    // unpacked size, not to the input.
    EXPECT_TRUE(bomb.Decompress(buffer.GetResultBuff(), 1000).IsError());
}
