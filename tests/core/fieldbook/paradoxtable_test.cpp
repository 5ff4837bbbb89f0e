// Tables written here byte by byte, whole and damaged.
#include "core/fieldbook/fieldbook.h"
#include "core/fieldbook/paradoxtable.h"

#include <bit>
#include <cstring>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// These sizes have to agree with the header that Table writes: the block size stands there in
// kilobytes, and a record is a code of 4 bytes, a text of 10 and three reals of 8.
constexpr std::size_t HeaderSize = 2048;
constexpr std::size_t BlockSize = 1024;
constexpr std::size_t RecordSize = 4 + 10 + 3 * 8;

// Writes in the machine's own byte order, unlike Real and Record, which put the highest byte
// first. The bytes must already be there, for nothing is appended.
template <typename Number>
void Put(std::string& bytes, std::size_t at, Number value)
{
    std::memcpy(bytes.data() + at, &value, sizeof value);
}

std::string Real(double value)
{
    auto bits = std::bit_cast<std::uint64_t>(value);
    // Positive numbers get their sign bit flipped, negative ones all their bits, so that the
    // stored bytes sort as the numbers do. 1.0 goes from 3FF0... to BFF0..., and -1.5 from BFF8...
    // to 4007FF...
    bits = value < 0 ? ~bits : bits ^ std::uint64_t{1} << 63;
    std::string bytes;
    for (int shift = 56; shift >= 0; shift -= 8)
        bytes += static_cast<char>(bits >> shift);
    return bytes;
}

std::string Record(int code, std::string number, double x, double y, double h)
{
    // Whole numbers only have the sign bit flipped: 101 becomes 80000065 and -1 becomes 7FFFFFFF.
    const auto stored = static_cast<std::uint32_t>(code) ^ 0x80000000;
    std::string bytes;
    for (int shift = 24; shift >= 0; shift -= 8)
        bytes += static_cast<char>(stored >> shift);
    // Fills a short number with zero bytes and cuts a long one, so the record keeps its length.
    number.resize(10);
    return bytes + number + Real(x) + Real(y) + Real(h);
}

// Two blocks, the second one first.
std::string Table()
{
    std::string bytes(HeaderSize + 2 * BlockSize, '\0');
    Put<std::uint16_t>(bytes, 0x00, RecordSize);
    Put<std::uint16_t>(bytes, 0x02, HeaderSize);
    Put<std::uint8_t>(bytes, 0x04, 2);
    Put<std::uint8_t>(bytes, 0x05, 1);
    Put<std::uint32_t>(bytes, 0x06, 3);
    // The chain begins with block 2, although block 1 comes first in the file.
    Put<std::uint16_t>(bytes, 0x0E, 2);
    Put<std::uint16_t>(bytes, 0x21, 5);
    Put<std::uint8_t>(bytes, 0x39, 9);
    // Pairs of type and length, one for each of the five fields. The lengths add up to RecordSize.
    constexpr unsigned char types[] = {4, 4, 1, 10, 6, 8, 6, 8, 6, 8};
    std::memcpy(bytes.data() + 0x78, types, sizeof types);
    constexpr char names[] = "KOD\0Numer\0X\0Y\0H";
    std::memcpy(bytes.data() + 0x78 + sizeof types + 4 + 5 * 4 + 79, names, sizeof names);

    // Blocks are numbered from 1, and a next block of 0 ends the chain. The six bytes before the
    // records also hold the offset of the last record, not a count: 38 for two records, 0 for one.
    const auto putBlock = [&](std::size_t number, std::uint16_t next, const std::string& records) {
        const std::size_t at = HeaderSize + (number - 1) * BlockSize;
        Put<std::uint16_t>(bytes, at, next);
        Put<std::int16_t>(bytes, at + 4, static_cast<std::int16_t>(records.size() - RecordSize));
        bytes.replace(at + 6, records.size(), records);
    };
    // The second record holds what must come out empty, the code -1 and the height 1e20, beside a
    // negative number that must survive.
    putBlock(2, 1, Record(101, "A1", 5000.25, 6000.5, 101.5) + Record(-1, "A2", -1.5, 2, 1e20));
    putBlock(1, 0, Record(7, "A3", 1, 2, 3));
    return bytes;
}

// Hands the result on unchecked, because many tests here want the error.
qv::Result<qv::FieldBook> Read(const std::string& bytes)
{
    return qv::ReadFieldBook(*qv::FindFieldBookFormat(13), bytes, {});
}

} // namespace

TEST(ParadoxTable, PointsComeInTheOrderOfTheBlocks)
{
    const auto book = Read(Table());
    ASSERT_FALSE(book.IsError()) << book.error.GetMessage();
    ASSERT_EQ(book.value.records.size(), 3u);
    const REGISTERDATA_STC& first = book.value.records[0];
    EXPECT_THAT((std::vector{first.code, first.number, first.x, first.y, first.h}),
                ElementsAre("101", "A1", "5000.25", "6000.5", "101.5"));
    const REGISTERDATA_STC& second = book.value.records[1];
    EXPECT_THAT((std::vector{second.code, second.number, second.x, second.h}), ElementsAre("", "A2", "-1.5", ""));
    EXPECT_EQ(book.value.records[2].number, "A3");
}

TEST(ParadoxTable, NewerTablesTellElsewhereWhetherTheyAreEncrypted)
{
    std::string bytes = Table();
    // With this value at 0x25 the answer is looked up at 0x5C. That is zero in Table, so the first
    // reading succeeds.
    Put<std::uint32_t>(bytes, 0x25, 0xFF00FF00);
    EXPECT_FALSE(Read(bytes).IsError());
    Put<std::uint32_t>(bytes, 0x5C, 1);
    EXPECT_THAT(Read(bytes).error.GetMessage(), HasSubstr("zaszyfrowana"));
}

TEST(ParadoxTable, DamagedAndForeignFilesAreRefused)
{
    const std::string whole = Table();
    // Starts from the whole table each time and overwrites two bytes, so each case has a single
    // damage.
    const auto changed = [&](std::size_t at, int value) {
        std::string bytes = whole;
        Put<std::uint16_t>(bytes, at, static_cast<std::uint16_t>(value));
        return Read(bytes);
    };
    EXPECT_TRUE(changed(0x06, 9).IsError()) << "more records than there are";
    EXPECT_TRUE(changed(0x0E, 3).IsError()) << "a block behind the end";
    EXPECT_TRUE(changed(HeaderSize + 4, 5000).IsError()) << "more records than a block holds";
    EXPECT_TRUE(changed(0x21, 200).IsError()) << "fields beyond the record";
    EXPECT_THAT(changed(0x25, 1).error.GetMessage(), HasSubstr("zaszyfrowana"));
    EXPECT_TRUE(Read("12 5000 6000").IsError());
    std::string endless = whole;
    // Nine is three rounds through the two blocks with their three records, so counting records
    // alone would not reveal the circle.
    Put<std::uint16_t>(endless, 0x06, 9);
    Put<std::uint16_t>(endless, HeaderSize, 2);
    EXPECT_TRUE(Read(endless).IsError()) << "blocks that name each other";
    // Sizes from 0 to 3104 cut the header, the first block and the second one in turn. Even the
    // longest loses part of the last record, which ends at byte 3154.
    for (std::size_t size = 0; size < HeaderSize + BlockSize + 2 * RecordSize; size += 97)
        EXPECT_TRUE(Read(whole.substr(0, size)).IsError()) << size;
}
