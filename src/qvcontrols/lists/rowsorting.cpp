#include "qvcontrols/lists/rowsorting.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcontrols/kit/busy.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <optional>
#include <utility>

namespace qv {

namespace {

struct Entry
{
    std::uint64_t head;
    std::uint32_t index;
    int dataRow;
};

struct Run
{
    std::size_t begin;
    std::size_t end;
};

constexpr std::size_t usualKeyLength = 32;

// More take so long that the windows have to stay alive meanwhile.
constexpr std::size_t manyRows = 20'000;

std::optional<Busy> BusyWith(std::size_t rows)
{
    return rows > manyRows ? std::optional<Busy>(std::in_place) : std::nullopt;
}

// Sorts rows by keys of bytes. It compares eight bytes at a time, as one number, and looks at the next eight only for
// rows that are still equal: a comparison of whole keys would wait for memory each time.
class KeySort
{
public:
    KeySort(std::span<const int> dataRows, const SortColumn& column) : flip_(column.descending ? ~std::uint64_t(0) : 0)
    {
        ends_.reserve(dataRows.size());
        entries_.reserve(dataRows.size());
        keys_.reserve(dataRows.size() * usualKeyLength);
        std::optional<Busy> busy = BusyWith(dataRows.size());
        for (const int dataRow : dataRows) {
            if (busy)
                (void)busy->KeepGoing(); // half a sorted list is of no use
            const std::string text = column.text(dataRow);
            if (column.as == SortAs::Value)
                AppendValueKey(text);
            else
                AppendNumberKey(keys_, text);
            entries_.push_back({0, static_cast<std::uint32_t>(ends_.size()), dataRow});
            ends_.push_back(keys_.size());
        }
        const auto sort = [this] { Sort({0, entries_.size()}, CommonBeginning()); };
        if (busy)
            RunBeside(sort);
        else
            sort();
    }

    const std::vector<Entry>& Entries() const { return entries_; }
    // The rows whose keys are the same.
    const std::vector<Run>& EqualRuns() const { return equalRuns_; }

private:
    std::string_view Key(const Entry& entry) const
    {
        const std::size_t begin = entry.index ? ends_[entry.index - 1] : 0;
        return std::string_view(keys_).substr(begin, ends_[entry.index] - begin);
    }

    void AppendValueKey(std::string_view text)
    {
        if (Trim(text).empty())
            return;
        const auto bits = std::bit_cast<std::uint64_t>(CellValue(text) + 0.); // makes a plain 0 of -0
        const std::uint64_t ordered = bits >> 63 ? ~bits : bits | std::uint64_t(1) << 63;
        for (int shift = 56; shift >= 0; shift -= 8)
            keys_ += static_cast<char>(ordered >> shift);
    }

    std::size_t CommonBeginning() const
    {
        const std::string_view first = Key(entries_.front());
        std::size_t common = first.size();
        for (const Entry& entry : entries_) {
            const std::string_view key = Key(entry);
            common = std::min(common, key.size());
            common =
                std::size_t(std::mismatch(first.begin(), first.begin() + common, key.begin()).first - first.begin());
        }
        return common;
    }

    std::uint64_t Head(std::string_view key, std::size_t offset) const
    {
        std::uint64_t head = 0;
        for (std::size_t i = offset; i < offset + 8; ++i)
            head = head << 8 | (i < key.size() ? static_cast<unsigned char>(key[i]) : 0);
        return head ^ flip_;
    }

    void Sort(Run run, std::size_t offset)
    {
        const std::span<Entry> entries = std::span(entries_).subspan(run.begin, run.end - run.begin);
        bool ended = true;
        for (Entry& entry : entries) {
            const std::string_view key = Key(entry);
            entry.head = Head(key, offset);
            ended &= key.size() <= offset;
        }
        if (ended) {
            equalRuns_.push_back(run);
            return;
        }
        std::ranges::sort(entries, [](const Entry& a, const Entry& b) {
            return a.head != b.head ? a.head < b.head : a.index < b.index;
        });
        for (std::size_t begin = run.begin, end; begin < run.end; begin = end) {
            for (end = begin + 1; end < run.end && entries_[end].head == entries_[begin].head;)
                ++end;
            if (end - begin > 1)
                Sort({begin, end}, offset + 8);
        }
    }

    std::uint64_t flip_;
    std::string keys_; // one behind the other
    std::vector<std::size_t> ends_;
    std::vector<Entry> entries_;
    std::vector<Run> equalRuns_;
};

void SortEqualRows(std::span<int> rows, std::span<const SortColumn> columns);

void SortByKeys(std::span<int> rows, std::span<const SortColumn> columns)
{
    const KeySort sorted(rows, columns.front());
    std::ranges::transform(sorted.Entries(), rows.begin(), &Entry::dataRow);
    for (const Run& run : sorted.EqualRuns())
        SortEqualRows(rows.subspan(run.begin, run.end - run.begin), columns.subspan(1));
}

void SortByComparison(std::span<int> rows, std::span<const SortColumn> columns)
{
    const auto& compare = columns.front().compare;
    const int sign = columns.front().descending ? -1 : 1;
    {
        std::optional<Busy> busy = BusyWith(rows.size());
        std::ranges::stable_sort(rows, [&, comparisons = 0](int a, int b) mutable {
            constexpr int atOnce = 1000;
            if (busy && ++comparisons % atOnce == 0)
                (void)busy->KeepGoing();
            return compare(a, b) * sign < 0;
        });
    }
    for (std::size_t begin = 0, end; begin < rows.size(); begin = end) {
        for (end = begin + 1; end < rows.size() && compare(rows[begin], rows[end]) == 0;)
            ++end;
        SortEqualRows(rows.subspan(begin, end - begin), columns.subspan(1));
    }
}

void SortEqualRows(std::span<int> rows, std::span<const SortColumn> columns)
{
    if (rows.size() < 2 || columns.empty())
        return;
    if (columns.front().compare)
        SortByComparison(rows, columns);
    else
        SortByKeys(rows, columns);
}

} // namespace

double CellValue(std::string_view text)
{
    const std::size_t comma = text.find(',');
    if (comma == std::string_view::npos)
        return LeadingReal(text);
    std::string withPoint(text);
    withPoint[comma] = '.';
    return LeadingReal(withPoint);
}

void SortRows(std::vector<int>& dataRows, std::span<const SortColumn> columns)
{
    std::ranges::sort(dataRows);
    if (!columns.empty() && columns.front().descending)
        std::ranges::reverse(dataRows);
    SortEqualRows(dataRows, columns);
}

namespace {

struct LetterKey
{
    char weight;
    char letterCase; // 0 for small letters, 1 for capitals, -1 for everything else
};

// Kept here, because a call for each letter takes longer than all the rest.
const std::array<LetterKey, 256> letterKeys = [] {
    std::array<LetterKey, 256> keys{};
    for (int i = 0; i < 256; ++i) {
        const char letter = static_cast<char>(i);
        const bool hasCase = ToLower(letter) != ToUpper(letter);
        keys[std::size_t(i)] = {static_cast<char>(SortWeight(letter)), char(hasCase ? letter == ToUpper(letter) : -1)};
    }
    return keys;
}();

const LetterKey& KeyOf(char letter)
{
    return letterKeys[static_cast<unsigned char>(letter)];
}

// Removes the next part from the text; the last one keeps all separators that it holds.
std::string_view TakePart(std::string_view& text, bool last)
{
    std::size_t end = 0;
    while (end < text.size() &&
           (last || (text[end] != '/' && text[end] != '.' && text[end] != ',' && text[end] != ';')))
        ++end;
    const std::string_view part = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return part;
}

// The number at the beginning of a part, which it also removes. The longer number is the greater one; the "0" in front
// keeps it in its place among texts without a number. Of equal numbers the one with more zeros in front comes first.
char* WriteNumber(char* out, std::string_view& part)
{
    std::size_t begin = 0;
    while (begin < part.size() && part[begin] == '0')
        ++begin;
    std::size_t end = begin;
    while (end < part.size() && IsDigit(part[end]))
        ++end;
    const std::size_t digits = end - begin;
    *out++ = '0';
    out = std::fill_n(out, digits / 255, '\xFF');
    *out++ = static_cast<char>(digits % 255);
    if (digits == 0)
        return out; // the zeros are compared as letters
    out = std::copy_n(part.data() + begin, digits, out);
    *out++ = static_cast<char>(255 - std::min<std::size_t>(begin, 255));
    part.remove_prefix(end);
    return out;
}

char* WritePart(char* out, std::string_view part)
{
    if (!part.empty() && IsDigit(part.front()))
        out = WriteNumber(out, part);
    for (const char letter : part)
        *out++ = KeyOf(letter).weight;
    *out++ = '\0';
    for (const char letter : part)
        if (KeyOf(letter).letterCase >= 0)
            *out++ = KeyOf(letter).letterCase;
    return out;
}

} // namespace

void AppendNumberKey(std::string& keys, std::string_view text)
{
    // Written through a pointer into more room than it can need: this is what sorting a long list waits for.
    const std::size_t begin = keys.size();
    keys.resize(begin + 3 * text.size() + 16);
    char* out = keys.data() + begin;
    for (const bool last : {false, false, true})
        out = WritePart(out, TakePart(text, last));
    keys.resize(std::size_t(out - keys.data()));
}

} // namespace qv
