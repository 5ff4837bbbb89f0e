// One sheet of a workbook while a report is made. Its rows are filled from the top and go to the disk as soon as the
// next one begins; what reaches over several rows (merged cells, frames) is kept beside them and put in when the rows
// are read again for the file.
#pragma once

#include "qvcommon/report/output/reporttext.h"
#include "qvcommon/report/qvreport.h"

#include <compare>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace qv {

struct SheetPosition
{
    std::uint32_t row = 0;
    std::uint32_t column = 0;
    friend constexpr auto operator<=>(const SheetPosition&, const SheetPosition&) = default;
};

struct SheetRange
{
    SheetPosition first;
    SheetPosition last;

    bool Contains(SheetPosition position) const
    {
        return position.row >= first.row && position.row <= last.row && position.column >= first.column &&
               position.column <= last.column;
    }
};

enum class SheetSide : std::uint8_t
{
    Top = 1,
    Left = 2,
    Bottom = 4,
    Right = 8
};
QV_FLAG_OPERATORS(SheetSide)

struct SheetCell
{
    std::string text;
    Flags<SheetSide> borders;
    std::optional<Colour> colour;
    CQvReport::HAllign across = CQvReport::Left;
    CQvReport::VAllign down = CQvReport::Bottom;
    bool isBold = false;
    bool isWrapped = false; // known when the sheet is finished
};

class ReportSheet
{
public:
    explicit ReportSheet(std::string_view name) : name_(name) {}

    const std::string& GetName() const { return name_; }
    void Rename(std::string_view name) { name_ = name; }
    bool IsEmpty() const { return rowCount_ == 0; }
    // The one below the last that has a cell.
    std::uint32_t GetNextRow() const { return rowCount_; }

    // The cell is made when it is missing. Rows above that of `position` must not be asked for any more. Another
    // call may move the cell.
    SheetCell& GetCell(SheetPosition position);
    // False when the range would cover a part of another one.
    bool Merge(const SheetRange& range);
    const SheetRange* FindMerge(SheetPosition position) const;
    // The cell will reach to the right as far as the widest row.
    void SpanToWidth(SheetPosition position);
    // A line around cells that are there already.
    void Frame(const SheetRange& range) { frames_.push_back(range); }

    // Ends the sheet and computes its sizes.
    void Finish();
    // In characters and in lines.
    const std::vector<std::uint32_t>& GetColumnWidths() const { return columnWidths_; }
    const std::vector<std::uint32_t>& GetRowHeights() const { return rowHeights_; }
    // Is it easier to read on the paper's long side?
    bool IsWide() const;

    using Row = std::map<std::uint32_t, SheetCell>;
    // Gives the rows from the top, complete with frames and merged cells.
    CQvError ReadRows(const std::function<void(std::uint32_t number, const Row& row)>& take);
    const std::vector<SheetRange>& GetMerges() const { return merges_; }

private:
    struct Measure
    {
        std::uint32_t lines = 1;
        std::uint32_t width = 0;
    };
    struct MeasuredRange
    {
        SheetRange range;
        Measure text;
    };
    static Measure MeasureText(std::string_view text);

    void EndRow();
    void Widen(SheetPosition position, Measure text);
    void Stretch(const MeasuredRange& merged);
    void AddFrames(std::uint32_t number, Row& row) const;
    void FillMerges(std::uint32_t number, Row& row, std::vector<std::pair<SheetRange, SheetCell>>& open) const;

    std::string name_;
    ReportText rows_;
    Row row_; // the last one, still open
    std::uint32_t rowNumber_ = 0;
    std::uint32_t rowCount_ = 0;
    std::uint32_t columnCount_ = 0;
    std::vector<std::uint32_t> spanning_;   // columns of the open row
    std::vector<MeasuredRange> spans_;      // they get their last column at the end
    std::vector<MeasuredRange> openMerges_; // those that reach the open row
    std::vector<MeasuredRange> endedMerges_;
    std::vector<SheetRange> merges_;
    std::vector<SheetRange> frames_;
    std::vector<std::uint32_t> columnWidths_;
    std::vector<std::uint32_t> rowHeights_;
};

} // namespace qv
