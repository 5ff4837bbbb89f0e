#include "qvcommon/report/workbook/reportsheet.h"

#include "qvcommon/files/bytereader.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace qv {

namespace {

struct StoredCell
{
    std::uint32_t column;
    std::uint32_t colour; // InheritedColour for none
    std::uint32_t textLength;
    std::uint8_t borders;
    std::uint8_t across;
    std::uint8_t down;
    std::uint8_t isBold;
};

struct StoredRow
{
    std::uint32_t number;
    std::uint32_t size; // of its cells in bytes
};

template <typename Record>
void Append(std::string& bytes, const Record& record)
{
    bytes.append(reinterpret_cast<const char*>(&record), sizeof(Record));
}

template <typename Record>
Record ReadRecord(ByteReader& reader)
{
    Record record{};
    if (const std::span<const std::byte> bytes = reader.ReadBytes(sizeof(Record)); !bytes.empty())
        std::memcpy(&record, bytes.data(), sizeof(Record));
    return record;
}

void ReadCells(std::string_view bytes, ReportSheet::Row& row)
{
    ByteReader reader(bytes);
    while (reader.Left() > 0) {
        const auto stored = ReadRecord<StoredCell>(reader);
        SheetCell& cell = row.emplace_hint(row.end(), stored.column, SheetCell())->second;
        cell.text = reader.ReadText(stored.textLength);
        cell.borders = Flags<SheetSide>::FromBits(stored.borders);
        if (stored.colour != InheritedColour.value)
            cell.colour = Colour{stored.colour};
        cell.across = CQvReport::HAllign(stored.across);
        cell.down = CQvReport::VAllign(stored.down);
        cell.isBold = stored.isBold;
    }
}

// How much each of `count` equal parts must grow so that together they reach `wanted`.
std::uint32_t MissingInEach(std::uint32_t wanted, std::uint32_t sum, std::size_t count)
{
    return wanted <= sum ? 0 : std::uint32_t((wanted - sum + count - 1) / count);
}

} // namespace

SheetCell& ReportSheet::GetCell(SheetPosition position)
{
    if (position.row > rowNumber_) {
        EndRow();
        rowNumber_ = position.row;
    }
    rowCount_ = std::max(rowCount_, position.row + 1);
    columnCount_ = std::max(columnCount_, position.column + 1);
    return row_[position.column];
}

const SheetRange* ReportSheet::FindMerge(SheetPosition position) const
{
    const auto found =
        std::ranges::find_if(openMerges_, [&](const MeasuredRange& merged) { return merged.range.Contains(position); });
    return found == openMerges_.end() ? nullptr : &found->range;
}

bool ReportSheet::Merge(const SheetRange& range)
{
    if (range.first == range.last || range.first.row < rowNumber_ || FindMerge(range.first) || FindMerge(range.last))
        return false;
    GetCell(range.first);
    columnCount_ = std::max(columnCount_, range.last.column + 1);
    openMerges_.push_back({range, {}});
    return true;
}

void ReportSheet::SpanToWidth(SheetPosition position)
{
    spanning_.push_back(position.column);
}

ReportSheet::Measure ReportSheet::MeasureText(std::string_view text)
{
    Measure measure;
    for (std::size_t start = 0;;) {
        const std::size_t end = text.find('\n', start);
        const std::size_t length = std::min(end, text.size()) - start;
        measure.width = std::max(measure.width, std::uint32_t(length));
        if (end == std::string_view::npos)
            return measure;
        ++measure.lines;
        start = end + 1;
    }
}

void ReportSheet::Widen(SheetPosition position, Measure text)
{
    if (columnWidths_.size() <= position.column)
        columnWidths_.resize(position.column + 1);
    if (rowHeights_.size() <= position.row)
        rowHeights_.resize(position.row + 1, 1);
    columnWidths_[position.column] = std::max(columnWidths_[position.column], text.width);
    rowHeights_[position.row] = std::max(rowHeights_[position.row], text.lines);
}

void ReportSheet::EndRow()
{
    std::string cells;
    for (const auto& [column, cell] : row_) {
        Append(cells,
               StoredCell{column, cell.colour.value_or(InheritedColour).value, std::uint32_t(cell.text.size()),
                          cell.borders.ToBits(), std::uint8_t(cell.across), std::uint8_t(cell.down), cell.isBold});
        cells += cell.text;
        const SheetPosition position{rowNumber_, column};
        const Measure text = MeasureText(cell.text);
        const auto merged = std::ranges::find_if(
            openMerges_, [&](const MeasuredRange& range) { return range.range.Contains(position); });
        if (merged != openMerges_.end()) {
            if (merged->range.first == position)
                merged->text = text;
        } else if (std::ranges::find(spanning_, column) != spanning_.end())
            spans_.push_back({{position, position}, text});
        else
            Widen(position, text);
    }
    if (!row_.empty()) {
        std::string head;
        Append(head, StoredRow{rowNumber_, std::uint32_t(cells.size())});
        rows_.Append(head, cells);
    }
    row_.clear();
    spanning_.clear();
    const auto ended =
        std::ranges::partition(openMerges_, [&](const MeasuredRange& m) { return m.range.last.row > rowNumber_; });
    endedMerges_.insert(endedMerges_.end(), ended.begin(), ended.end());
    openMerges_.erase(ended.begin(), ended.end());
}

void ReportSheet::Stretch(const MeasuredRange& merged)
{
    const auto& [first, last] = merged.range;
    Widen(last, {});
    const std::span heights = std::span(rowHeights_).subspan(first.row, last.row - first.row + 1);
    const std::span widths = std::span(columnWidths_).subspan(first.column, last.column - first.column + 1);
    const auto grow = [](std::span<std::uint32_t> sizes, std::uint32_t wanted) {
        std::uint32_t sum = 0;
        for (const std::uint32_t size : sizes)
            sum += size;
        for (std::uint32_t& size : sizes)
            size += MissingInEach(wanted, sum, sizes.size());
    };
    grow(heights, merged.text.lines);
    grow(widths, merged.text.width);
}

void ReportSheet::Finish()
{
    EndRow();
    endedMerges_.insert(endedMerges_.end(), openMerges_.begin(), openMerges_.end());
    openMerges_.clear();
    for (MeasuredRange& span : spans_) {
        span.range.last.column = columnCount_ - 1;
        if (span.range.first == span.range.last)
            Widen(span.range.first, span.text);
        else
            endedMerges_.push_back(span);
    }
    spans_.clear();
    std::ranges::sort(endedMerges_, {}, [](const MeasuredRange& merged) { return merged.range.first; });

    std::vector<SheetRange> reaching; // the row of the range looked at
    for (const MeasuredRange& merged : endedMerges_) {
        const SheetRange& range = merged.range;
        std::erase_if(reaching, [&](const SheetRange& above) { return above.last.row < range.first.row; });
        const bool overlaps = std::ranges::any_of(reaching, [&](const SheetRange& other) {
            return other.first.column <= range.last.column && range.first.column <= other.last.column;
        });
        if (overlaps)
            continue;
        reaching.push_back(range);
        merges_.push_back(range);
        Stretch(merged);
    }
    endedMerges_.clear();
}

void ReportSheet::AddFrames(std::uint32_t number, Row& row) const
{
    // Tables follow each other downwards.
    const auto frame =
        std::ranges::partition_point(frames_, [&](const SheetRange& above) { return above.last.row < number; });
    if (frame == frames_.end() || frame->first.row > number)
        return;
    row[frame->first.column].borders.Set(SheetSide::Left);
    row[frame->last.column].borders.Set(SheetSide::Right);
    for (std::uint32_t column = frame->first.column; column <= frame->last.column; ++column) {
        if (number == frame->first.row)
            row[column].borders.Set(SheetSide::Top);
        if (number == frame->last.row)
            row[column].borders.Set(SheetSide::Bottom);
    }
}

void ReportSheet::FillMerges(std::uint32_t number, Row& row, std::vector<std::pair<SheetRange, SheetCell>>& open) const
{
    std::erase_if(open, [&](const auto& merged) { return merged.first.last.row < number; });
    const auto begins =
        std::ranges::equal_range(merges_, number, {}, [](const SheetRange& range) { return range.first.row; });
    for (const SheetRange& range : begins)
        open.emplace_back(range, row[range.first.column]);
    for (const auto& [range, first] : open)
        for (std::uint32_t column = range.first.column; column <= range.last.column; ++column) {
            SheetCell& cell = row[column];
            cell.borders |= first.borders;
            cell.colour = first.colour;
            cell.isWrapped = true;
        }
}

bool ReportSheet::IsWide() const
{
    constexpr std::uint32_t charactersOnPage = 110; // a little smaller than usual
    return std::accumulate(columnWidths_.begin(), columnWidths_.end(), 0U) > charactersOnPage;
}

CQvError ReportSheet::ReadRows(const std::function<void(std::uint32_t number, const Row& row)>& take)
{
    std::vector<std::pair<SheetRange, SheetCell>> open;
    std::uint32_t next = 0;
    const auto give = [&](Row& row) {
        AddFrames(next, row);
        FillMerges(next, row, open);
        if (rowHeights_[next] > 1)
            for (auto& [column, cell] : row)
                cell.isWrapped = true;
        take(next++, row);
    };
    const auto giveEmptyUntil = [&](std::uint32_t number) {
        while (next < number) {
            Row row;
            give(row);
        }
    };
    std::string pending;
    const CQvError error = rows_.Read([&](std::string_view piece) {
        pending += piece;
        ByteReader reader(pending);
        std::size_t used = 0;
        for (;;) {
            const auto head = ReadRecord<StoredRow>(reader);
            const std::string_view cells = reader.ReadText(head.size);
            if (!reader.IsValid())
                break;
            giveEmptyUntil(head.number);
            Row row;
            ReadCells(cells, row);
            give(row);
            used = reader.Position();
        }
        pending.erase(0, used);
    });
    if (!error.IsError())
        giveEmptyUntil(std::uint32_t(rowHeights_.size()));
    return error;
}

} // namespace qv
