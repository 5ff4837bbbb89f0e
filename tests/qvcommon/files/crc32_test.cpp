/*
 * Seals texts with a closing line that holds their CRC-32, then checks them as files, as strings
 * and in single characters. The sum covers the characters before the marker and the marker itself,
 * but no line ends, so a text may change between LF and CR LF and still match. ChecksummedFile
 * writes a new file and seals it on Commit(), while CCRC32 adds the line to a stream that stays
 * open. Expected sums are computed with zlib where the marker or the text differs from the plain
 * case. MD5 digests are compared with fixed values at the end.
 */
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/qvmd5.h"
#include "qvcommon/text/codepage.h"
#include "scratch.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <zlib.h>

using namespace qv;

class ChecksumTest : public ScratchTest
{
protected:
    // Writes in pieces of 7 characters, so that line ends and words fall across two calls of
    // Write(), then returns the bytes on disk. The file stays in the folder for
    // CheckFileChecksum().
    std::string Sealed(std::string_view text, ChecksumPlace place = ChecksumPlace::Text,
                       ChecksumTail tail = ChecksumTail::None) const
    {
        ChecksummedFile file(Path("sealed.txt"));
        EXPECT_FALSE(file.Open().IsError());
        for (std::size_t at = 0; at < text.size(); at += 7) // pieces end anywhere
            file.Write(text.substr(at, 7));
        EXPECT_FALSE(file.Commit(place, tail).IsError());
        return ContentOf(Path("sealed.txt"));
    }
};
class ChecksumOnFullDisk : public FullDiskTest
{
};

TEST_F(ChecksumTest, WritesTheLineAndAcceptsIt)
{
    EXPECT_EQ(Sealed("abc\n"), "abc\r\n\r\n; Crc32Sum=5c9e3b43\r\n\r\n");
    EXPECT_EQ(CheckFileChecksum(Path("sealed.txt")), ChecksumState::Match);
    EXPECT_EQ(Sealed("<p>\n", ChecksumPlace::Html).substr(0, 22), "<p>\r\n\r\n<!--\r\n; Crc32Su");
    EXPECT_EQ(CheckFileChecksum(Path("sealed.txt")), ChecksumState::Match);
}

TEST_F(ChecksumTest, SeesEveryChangeButLineEnds)
{
    // Two decoys: a line that starts like the marker but lacks its "=", and a full marker in the
    // middle of a line. Neither may end the summed text.
    const std::string text = Sealed("Działka 1\r\n"
                                    "; Crc32Sum is no marker\nx; Crc32Sum=5\n12;34"_pl);
    const auto changed = [&](std::string_view from, std::string_view to) {
        std::string result = text;
        // Replaces the first occurrence, and throws if there is none, so a case can't silently
        // test the unchanged text. The result is returned as a copy.
        return result.replace(result.find(from), from.size(), to);
    };
    std::string lf = text;
    std::erase(lf, '\r');
    const struct
    {
        std::string text;
        ChecksumState state;
    } cases[] = {
        {text, ChecksumState::Match},
        {changed("12;34", "12;\r\n\r\n34"), ChecksumState::Match},
        {text + "appended\n", ChecksumState::Match},
        {changed("12;34", "12;35"), ChecksumState::Mismatch},
        {changed("\n; Crc32Sum=", "\n; Crc32Sum=g"), ChecksumState::Mismatch},
        {changed("\n; Crc32Sum=", "\n; Crc32Sum="), ChecksumState::Match},
        {text.substr(0, text.find("\n; Crc32Sum=")), ChecksumState::Missing},
        {"", ChecksumState::Missing},
    };
    for (const auto& [content, state] : cases)
        EXPECT_EQ(CheckTextChecksum(content), state) << content;
    EXPECT_EQ(CheckFileChecksum(Path("none.txt")), ChecksumState::Unreadable);
}

TEST_F(ChecksumTest, TheTailCounts)
{
    // Writer and reader must agree on the tail: of the four pairs, the two mixed ones are a
    // mismatch.
    for (const ChecksumTail written : {ChecksumTail::None, ChecksumTail::Extra})
        for (const ChecksumTail expected : {ChecksumTail::None, ChecksumTail::Extra})
            EXPECT_EQ(CheckTextChecksum(Sealed("abc\n", ChecksumPlace::Text, written), {.tail = expected}),
                      written == expected ? ChecksumState::Match : ChecksumState::Mismatch);
}

TEST_F(ChecksumTest, FilesThatStayOpenGetALineOfTheCallersOwn)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(Path("open.txt").c_str(), "w+"), std::fclose);
    std::fputs("head\nabc\n", file.get());
    const ChecksumOptions own{.marker = "# sum "};
    // Length of "head\n"; the sum starts behind it.
    const long behindHead = 5;
    EXPECT_TRUE(CCRC32().AddFileCRC32(file.get(), own, behindHead));
    const std::string covered = "abc# sum ";
    char line[32];
    std::snprintf(line, sizeof line, "\n# sum %lx\n\n",
                  crc32_z(0, reinterpret_cast<const Bytef*>(covered.data()), covered.size()));
    // Read through the path while the stream is still open, so the line must have been flushed by
    // now.
    EXPECT_EQ(ContentOf(Path("open.txt")), "head\nabc\n" + std::string(line));

    EXPECT_TRUE(CCRC32().AddHtmlFileCRC32(file.get()));
    EXPECT_EQ(CheckFileChecksum(Path("open.txt")), ChecksumState::Match);
    // From its start the file has 9 lines, from behind the head 8. Started at 0, the caller's own
    // sum also takes in "head" and fails, and the count stops at the line with the sum, the 4th.
    for (const auto& [options, start, isMatch, lines] :
         {std::tuple(own, behindHead, true, 8), std::tuple(own, 0L, false, 4),
          std::tuple(ChecksumOptions(), 0L, true, 9)}) {
        int count = 0;
        std::fseek(file.get(), start, SEEK_SET);
        EXPECT_EQ(CCRC32::CheckFileCRC32(file.get(), options, &count), isMatch);
        EXPECT_EQ(count, lines);
        // A check leaves the stream where it found it.
        EXPECT_EQ(std::ftell(file.get()), start);
    }
}

TEST_F(ChecksumTest, LaterLinesCoverEarlierOnes)
{
    // The second sum as zlib sees it: all characters but line ends, up to the second marker.
    const std::string covered = "abc; Crc32Sum=5c9e3b43more; Crc32Sum=";
    const auto second = crc32_z(0, reinterpret_cast<const Bytef*>(covered.data()), covered.size());
    const std::string both = "abc\n; Crc32Sum=5c9e3b43\nmore\n; Crc32Sum=";
    char digits[16];
    std::snprintf(digits, sizeof digits, "%lu", second);
    // The first sum is still right here; the wrong one after it decides.
    EXPECT_EQ(CheckTextChecksum(both + "1\n"), ChecksumState::Mismatch);
    std::snprintf(digits, sizeof digits, "%lx", second);
    ChecksumReader reader;
    // One character at a time, with no line end after the digits: Finish() has to complete the
    // last line.
    for (const char character : both + digits)
        reader.Add({&character, 1});
    EXPECT_EQ(reader.Finish(), ChecksumState::Match);
}

TEST_F(ChecksumOnFullDisk, NothingCountsAsSealed)
{
    ChecksummedFile file(Path("a.txt"));
    ASSERT_FALSE(file.Open().IsError());
    // 3,000,000 bytes in all. Write() isn't asked for its outcome, so a failure has to be
    // remembered until Commit().
    for (int i = 0; i < 300; ++i)
        file.Write(std::string(10000, 'x'));
    EXPECT_TRUE(file.Commit().IsError());
    EXPECT_FALSE(std::filesystem::exists(Path("a.txt")));
}

TEST_F(ChecksumTest, Md5OfTextsAndFiles)
{
    const struct
    {
        std::string text;
        const char* digest;
    } cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {std::string(2500000, 'a'), "810b761e68a4f58192e0448bc415517e"},
    };
    for (const auto& [text, digest] : cases) {
        Put("a", text);
        EXPECT_EQ(CQvMD5::MD5File(Path("a")), CQvMD5::MD5String(text));
        EXPECT_EQ(CQvMD5::MD5String(text), digest);
    }
    // No digest at all, which differs from the digest of an empty file in the first case.
    EXPECT_EQ(CQvMD5::MD5File(Path("none")), "");
    EXPECT_EQ(CQvMD5::MD5File(folder_), "");
}
