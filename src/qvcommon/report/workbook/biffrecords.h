// Records of the older workbook format (BIFF8): a number, the length and at most 8224 bytes. Longer content goes on in
// records of their own kind.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace qv {

enum class Biff : std::uint16_t
{
    EndOfFile = 0x000A,
    Window1 = 0x003D,
    Font = 0x0031,
    Continue = 0x003C,
    CodePage = 0x0042,
    DefaultColumnWidth = 0x0055,
    ColumnInfo = 0x007D,
    SheetOptions = 0x0081,
    BoundSheet = 0x0085,
    Palette = 0x0092,
    PageSetup = 0x00A1,
    CellLook = 0x00E0,
    MergedCells = 0x00E5,
    SharedStrings = 0x00FC,
    SharedStringCell = 0x00FD,
    Dimensions = 0x0200,
    BlankCell = 0x0201,
    Row = 0x0208,
    DefaultRowHeight = 0x0225,
    Window2 = 0x023E,
    Style = 0x0293,
    BeginOfFile = 0x0809
};

inline constexpr std::size_t BiffRecordLimit = 8224;

class BiffRecord
{
public:
    explicit BiffRecord(Biff kind) : kind_(kind) {}

    BiffRecord& Byte(std::uint8_t value) { return Number(value); }
    BiffRecord& Word(std::size_t value) { return Number(std::uint16_t(value)); }
    BiffRecord& Words(std::initializer_list<std::size_t> values)
    {
        for (const std::size_t value : values)
            Word(value);
        return *this;
    }
    BiffRecord& Long(std::size_t value) { return Number(std::uint32_t(value)); }
    BiffRecord& Real(double value) { return Number(value); }
    BiffRecord& Bytes(std::string_view bytes)
    {
        content_ += bytes;
        return *this;
    }
    std::size_t Size() const { return content_.size(); }

    void AppendTo(std::string& stream) const
    {
        for (const std::uint16_t number : {std::uint16_t(kind_), std::uint16_t(content_.size())})
            stream.append(reinterpret_cast<const char*>(&number), 2);
        stream += content_;
    }

private:
    template <typename Value>
    BiffRecord& Number(Value value)
    {
        content_.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }

    Biff kind_;
    std::string content_;
};

// A text of the program as the format holds it: one byte for each letter while ASCII is enough, else two.
class BiffText
{
public:
    explicit BiffText(std::string_view text);

    std::size_t Length() const { return length_; } // in letters
    bool IsWide() const { return isWide_; }
    std::size_t LetterSize() const { return isWide_ ? 2 : 1; }
    const std::string& Letters() const { return letters_; }
    // With the kind of letters in front, as names of fonts and sheets have it.
    std::string WithKind() const { return std::string(1, char(isWide_)) + letters_; }

private:
    std::size_t length_;
    bool isWide_;
    std::string letters_;
};

} // namespace qv
