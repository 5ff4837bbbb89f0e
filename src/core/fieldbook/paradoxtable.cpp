/*
 * Reads point tables from bytes held in memory. Open checks the header and lets ReadFields lay out
 * the columns; Read then looks up the wanted names with FindFields, follows the chain of blocks
 * and turns each record into a row of texts through ValueOf. Field names and records stay views
 * into the caller's bytes until a value becomes text. Failures come back as errors in the Result,
 * and Read gives no partial rows with them.
 */
#include "core/fieldbook/paradoxtable.h"

#include "qvcommon/files/bytereader.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <bit>

namespace {

// The default argument is evaluated where Damaged is called, so the error carries the line of the
// check that failed and not a line in here.
CQvError Damaged(std::source_location where = std::source_location::current())
{
    return CQvError("Plik jest uszkodzony lub nie jest tabelą Paradox."_pl).SetErrFileAndLine(where);
}

// The value of big-endian bytes; 0 is a missing one.
std::uint64_t StoredValue(std::string_view bytes)
{
    std::uint64_t value = 0;
    // The cast keeps a char of 0x80 or more from being widened with sign bits, which would
    // overwrite the higher bytes: 0x80 0x05 must give 0x8005.
    for (const char byte : bytes)
        value = value << 8 | static_cast<std::uint8_t>(byte);
    return value;
}

// Subtracting the weight of the top bit undoes the turned sign: in two bytes, 0x8005 is 32773 -
// 32768 = 5, and 0x7FFF is -1. A missing number becomes an empty text, not "0".
std::string WholeNumber(std::string_view bytes)
{
    const std::uint64_t stored = StoredValue(bytes);
    const std::uint64_t sign = std::uint64_t{1} << (8 * bytes.size() - 1);
    return stored == 0 ? std::string()
                       : std::to_string(static_cast<std::int64_t>(stored) - static_cast<std::int64_t>(sign));
}

// A set top bit means a number that is not negative: 0xBFF0000000000000 turns into
// 0x3FF0000000000000, which is 1.0. A missing one becomes an empty text.
std::string Real(std::string_view bytes)
{
    const std::uint64_t stored = StoredValue(bytes);
    constexpr std::uint64_t sign = std::uint64_t{1} << 63;
    if (stored == 0)
        return {};
    // The bits of a negative number are all turned, not only its sign.
    return qv::FormatGeneral(std::bit_cast<double>((stored & sign) != 0 ? stored ^ sign : ~stored));
}

} // namespace

// Offsets are sums of these widths, so each type must give its true one, even if ValueOf cannot
// read it. A Decimal with 2 decimals taken as 2 bytes wide would move every later field by 15.
std::size_t qv::ParadoxTable::SizeOf(Type type, std::uint8_t size)
{
    constexpr std::size_t decimalSize = 17; // its `size` is the number of decimals
    return type == Type::Decimal ? decimalSize : size;
}

std::string qv::ParadoxTable::ValueOf(const Field& field, std::string_view record)
{
    const std::string_view bytes = record.substr(field.offset, field.size);
    switch (field.type) {
    case Type::Alpha:
        // Without a zero byte find gives npos, and substr then takes the field in its full width.
        return std::string(TrimRight(bytes.substr(0, bytes.find('\0')), " "));
    case Type::Short:
    case Type::Long:
    case Type::AutoIncrement:
        return WholeNumber(bytes);
    case Type::Currency:
    case Type::Number:
        return Real(bytes);
    // Other types give an empty text, so a row still has one entry for each field asked for.
    default:
        return {};
    }
}

// False for a header that does not hold them.
bool qv::ParadoxTable::ReadFields(std::size_t count, int version)
{
    constexpr int longHeaderSince = 5;
    constexpr int longTableNameSince = 12;
    constexpr std::size_t pointerSize = 4;
    const std::string_view whole = bytes_.substr(0, headerSize_);
    ByteReader header(whole);
    header.Seek(version >= longHeaderSince ? 0x78 : 0x58);
    std::size_t offset = 0;
    // Two bytes describe each field: its type, then its size. Fields lie in the record without
    // gaps, so the offset is the sum of the widths before.
    for (std::size_t i = 0; i < count; ++i) {
        const auto type = static_cast<Type>(header.Read<std::uint8_t>());
        const std::size_t size = SizeOf(type, header.Read<std::uint8_t>());
        fields_.push_back({type, offset, size, {}});
        offset += size;
    }
    header.Skip(pointerSize * (1 + count));
    header.Skip(version >= longTableNameSince ? 261 : 79);
    // The names stand one behind the other, each closed by a zero byte, in the order of the
    // descriptions above. Each one is found only from the length of those before it.
    for (Field& field : fields_) {
        const std::string_view rest = whole.substr(header.Position());
        field.name = rest.substr(0, rest.find('\0'));
        header.Skip(field.name.size() + 1);
    }
    // Records may be longer than their fields together but not shorter; otherwise ValueOf would
    // reach beyond the record.
    return header.IsValid() && offset <= recordSize_;
}

qv::Result<qv::ParadoxTable> qv::ParadoxTable::Open(std::string_view bytes)
{
    constexpr std::size_t countsAt = 0x21;
    constexpr std::size_t encryptionAt = 0x25;
    constexpr std::size_t newEncryptionAt = 0x5C;
    constexpr std::uint32_t seeNewEncryption = 0xFF00FF00;
    constexpr std::size_t versionAt = 0x39;
    constexpr std::size_t kilobyte = 1024;

    ParadoxTable table;
    table.bytes_ = bytes;
    ByteReader header(bytes);
    table.recordSize_ = header.Read<std::uint16_t>();
    table.headerSize_ = header.Read<std::uint16_t>();
    const auto kind = header.Read<std::uint8_t>();
    // The byte counts kilobytes: 4 means blocks of 4096 bytes.
    table.blockSize_ = header.Read<std::uint8_t>() * kilobyte;
    table.recordCount_ = header.Read<std::uint32_t>();
    header.Skip(4); // blocks in use, and in the file
    table.firstBlock_ = header.Read<std::uint16_t>();
    header.Seek(countsAt);
    const std::size_t fieldCount = header.Read<std::uint16_t>();
    header.Seek(encryptionAt);
    auto encryption = header.Read<std::uint32_t>();
    // This value is no encryption itself but says that the real one stands further on.
    if (encryption == seeNewEncryption) {
        header.Seek(newEncryptionAt);
        encryption = header.Read<std::uint32_t>();
    }
    header.Seek(versionAt);
    const auto version = header.Read<std::uint8_t>();
    const bool isTable = kind == 0 || kind == 2; // with a key or without
    // Read relies on these checks: it divides by the record and block sizes and subtracts the
    // header size from that of the file.
    if (!header.IsValid() || !isTable || table.recordSize_ == 0 || table.blockSize_ == 0 || fieldCount == 0 ||
        fieldCount > 255 || table.headerSize_ > bytes.size())
        return Damaged();
    // Asked only after the header has proved plausible, so that a file of another kind is reported
    // as damaged and not as encrypted.
    if (encryption != 0)
        return CQvError("Tabela jest zaszyfrowana."_pl).SetErrFileAndLine();

    if (!table.ReadFields(fieldCount, version))
        return Damaged();
    return table;
}

// The result follows the order of the names asked for, not that of the table. One name not found
// fails the whole request; of two equal ones in the table the first is taken.
qv::Result<std::vector<qv::ParadoxTable::Field>>
qv::ParadoxTable::FindFields(const std::vector<std::string_view>& names) const
{
    std::vector<Field> found;
    for (const std::string_view name : names) {
        const auto field =
            std::ranges::find_if(fields_, [&](const Field& candidate) { return EqualNoCase(candidate.name, name); });
        if (field == fields_.end())
            return CQvError("W tabeli nie ma pola '"_pl + std::string(name) + "'.").SetErrFileAndLine();
        found.push_back(*field);
    }
    return found;
}

qv::Result<std::vector<std::vector<std::string>>>
qv::ParadoxTable::Read(const std::vector<std::string_view>& names) const
{
    const Result<std::vector<Field>> fields = FindFields(names);
    if (fields.IsError())
        return fields.error;
    std::vector<std::vector<std::string>> rows;
    // One flag for each block stops a chain that runs in a circle. Index 0 stays unused, and the
    // rounded-down division leaves room for a last block that is cut short: two whole blocks give
    // four flags, 0 to 3.
    std::vector<bool> isPassed((bytes_.size() - headerSize_) / blockSize_ + 2); // blocks are counted from 1
    for (std::size_t block = firstBlock_; block != 0 && rows.size() < recordCount_;) {
        if (block >= isPassed.size() || isPassed[block])
            return Damaged();
        isPassed[block] = true;
        ByteReader reader(bytes_);
        // Block 1 begins right behind the header.
        reader.Seek(headerSize_ + (block - 1) * blockSize_);
        block = reader.Read<std::uint16_t>();
        reader.Skip(2);                                        // the block before
        const auto lastRecordAt = reader.Read<std::int16_t>(); // negative: none
        // The value is the offset of the last record, not a count: with records of 50 bytes, 100
        // means three records and 0 means one.
        const std::size_t count = lastRecordAt < 0 ? 0 : static_cast<std::size_t>(lastRecordAt) / recordSize_ + 1;
        if (count * recordSize_ > blockSize_ || !reader.CanHold(count, recordSize_))
            return Damaged();
        for (std::size_t i = 0; i < count; ++i) {
            const std::string_view record = reader.ReadText(recordSize_);
            std::vector<std::string>& row = rows.emplace_back();
            for (const Field& field : fields.value)
                row.push_back(ValueOf(field, record));
        }
    }
    // The chain ended before it gave as many records as the header promises.
    if (rows.size() < recordCount_)
        return Damaged();
    return rows;
}
