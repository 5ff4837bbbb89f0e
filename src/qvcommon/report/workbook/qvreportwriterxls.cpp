#include "qvcommon/files/filemessage.h"
#include "qvcommon/report/workbook/biffrecords.h"
#include "qvcommon/report/workbook/biffstrings.h"
#include "qvcommon/report/workbook/compoundfile.h"
#include "qvcommon/report/workbook/qvreportwriter.h"

#include <algorithm>
#include <array>
#include <map>

namespace {

using qv::Biff;
using qv::BiffRecord;
using qv::BiffText;
using qv::SheetCell;
using qv::SheetSide;

constexpr std::size_t longestText = 32'767;
constexpr std::size_t mergesInRecord = 1'027;
constexpr std::size_t looksOfRows = 15;   // what programs expect before the first look of a cell
constexpr std::uint32_t lineHeight = 260; // twentieths of a point
constexpr std::uint32_t tallestRow = 409 * 20;
constexpr std::uint32_t narrowestColumn = 2'500, widestColumn = 255 * 256; // 256 to a character

// Colours are places in a palette; the first of them stays black.
class Palette
{
public:
    // 0 when all places are taken.
    std::size_t PlaceOf(qv::Colour colour)
    {
        const auto found = std::ranges::find(colours_, colour);
        if (found == colours_.end()) {
            if (colours_.size() > lastPlace - firstPlace)
                return 0;
            colours_.push_back(colour);
            return firstPlace + colours_.size() - 1;
        }
        return firstPlace + std::size_t(found - colours_.begin());
    }
    BiffRecord Record() const
    {
        constexpr std::size_t count = 56;
        BiffRecord record(Biff::Palette);
        record.Word(count).Long(0);
        for (std::size_t i = 0; i + 1 < count; ++i)
            record.Long(i < colours_.size() ? colours_[i].value : 0xFFFFFF);
        return record;
    }

private:
    static constexpr std::size_t firstPlace = 9, lastPlace = 63;
    std::vector<qv::Colour> colours_;
};

class Looks
{
public:
    std::size_t NumberOf(const SheetCell& cell)
    {
        const auto [found, isNew] =
            numbers_.try_emplace({cell.borders.ToBits(), cell.colour ? std::int64_t(cell.colour->value) : -1,
                                  cell.across, cell.down, cell.isBold, cell.isWrapped},
                                 looksOfRows + 1 + numbers_.size());
        if (isNew)
            AddRecord(cell);
        return found->second;
    }
    std::string Records() const
    {
        std::string records;
        for (std::size_t i = 0; i < looksOfRows; ++i)
            Plain(0xFFF5).AppendTo(records);
        Plain(0x0001).AppendTo(records);
        return records + records_;
    }
    const Palette& GetPalette() const { return palette_; }

private:
    static BiffRecord Plain(std::size_t kind)
    {
        BiffRecord record(Biff::CellLook);
        record.Words({0, 0, kind}).Byte(0x20).Byte(0).Byte(0).Byte(0).Long(0).Long(0).Word(0x20C0);
        return record;
    }
    void AddRecord(const SheetCell& cell)
    {
        constexpr std::array<std::uint8_t, 3> across = {1, 2, 3};
        const std::size_t down = std::size_t(cell.down) << 4;
        std::size_t borders = 0, moreBorders = 0;
        constexpr std::size_t thin = 1, automaticColour = 64;
        if (cell.borders.Has(SheetSide::Left))
            borders |= thin | automaticColour << 16;
        if (cell.borders.Has(SheetSide::Right))
            borders |= thin << 4 | automaticColour << 23;
        if (cell.borders.Has(SheetSide::Top)) {
            borders |= thin << 8;
            moreBorders |= automaticColour;
        }
        if (cell.borders.Has(SheetSide::Bottom)) {
            borders |= thin << 12;
            moreBorders |= automaticColour << 7;
        }
        const std::size_t place = cell.colour ? palette_.PlaceOf(*cell.colour) : 0;
        constexpr std::size_t solid = 1, noColour = 64, background = 65 << 7;
        BiffRecord record(Biff::CellLook);
        record.Words({cell.isBold, 0, 0x0001})
            .Byte(std::uint8_t(across[std::size_t(cell.across)] | (cell.isWrapped ? 8 : 0) | down))
            .Byte(0)
            .Byte(0)
            .Byte(0xFC) // all of it counts
            .Long(borders)
            .Long(moreBorders | (place ? solid << 26 : 0))
            .Word((place ? place : noColour) | background);
        record.AppendTo(records_);
    }

    using Look = std::tuple<std::uint8_t, std::int64_t, int, int, bool, bool>;
    std::map<Look, std::size_t> numbers_;
    std::string records_;
    Palette palette_;
};

BiffRecord BeginOf(std::size_t content)
{
    BiffRecord record(Biff::BeginOfFile);
    record.Words({0x0600, content, 0x0DBB, 0x07CC}).Long(0).Long(6);
    return record;
}

class Workbook
{
public:
    CQvError AddSheet(qv::ReportSheet& sheet);
    // The stream in pieces.
    std::vector<std::string> Finish(const std::vector<std::string>& names);

private:
    static std::string SheetHead(const qv::ReportSheet& sheet);
    static std::string SheetEnd(const qv::ReportSheet& sheet, bool isFirst);
    std::string RowRecords(std::uint32_t number, const qv::ReportSheet::Row& cells, std::uint32_t lines);
    std::string Globals(const std::vector<std::string>& names) const;

    Looks looks_;
    qv::BiffStrings texts_;
    std::vector<std::string> sheets_;
};

std::string Workbook::SheetHead(const qv::ReportSheet& sheet)
{
    std::string records;
    BeginOf(0x0010).AppendTo(records);
    BiffRecord(Biff::DefaultRowHeight).Words({0, 15 * 20}).AppendTo(records);
    // As wide as one page; as long as it takes.
    constexpr std::size_t usualOptions = 0x04C1, fitsPages = 0x0100, a4 = 9, portrait = 2;
    constexpr double inches = 0.5; // of the head and the foot
    BiffRecord(Biff::SheetOptions).Word(usualOptions | fitsPages).AppendTo(records);
    BiffRecord(Biff::PageSetup)
        .Words({a4, 100, 1, 1, 0, sheet.IsWide() ? 0 : portrait, 600, 600})
        .Real(inches)
        .Real(inches)
        .Word(1)
        .AppendTo(records);
    BiffRecord(Biff::DefaultColumnWidth).Word(8).AppendTo(records);
    const std::vector<std::uint32_t>& widths = sheet.GetColumnWidths();
    for (std::size_t column = 0; column < widths.size(); ++column)
        BiffRecord(Biff::ColumnInfo)
            .Words({column, column, std::clamp((widths[column] + 1) * 260, narrowestColumn, widestColumn), looksOfRows,
                    0, 0})
            .AppendTo(records);
    BiffRecord(Biff::Dimensions)
        .Long(0)
        .Long(sheet.GetRowHeights().size())
        .Words({0, widths.size(), 0})
        .AppendTo(records);
    return records;
}

std::string Workbook::RowRecords(std::uint32_t number, const qv::ReportSheet::Row& cells, std::uint32_t lines)
{
    std::string records;
    const std::size_t end = cells.empty() ? 0 : cells.rbegin()->first + 1;
    constexpr std::size_t ownHeight = 0x140, usualLook = looksOfRows << 16;
    BiffRecord(Biff::Row)
        .Words({number, 0, end, std::min(lines * lineHeight, tallestRow), 0, 0})
        .Long(ownHeight | usualLook)
        .AppendTo(records);
    for (const auto& [column, cell] : cells) {
        const std::size_t look = looks_.NumberOf(cell);
        if (cell.text.empty())
            BiffRecord(Biff::BlankCell).Words({number, column, look}).AppendTo(records);
        else
            BiffRecord(Biff::SharedStringCell)
                .Words({number, column, look})
                .Long(texts_.Add(cell.text))
                .AppendTo(records);
    }
    return records;
}

std::string Workbook::SheetEnd(const qv::ReportSheet& sheet, bool isFirst)
{
    std::string records;
    constexpr std::size_t usual = 0x00B6, chosen = 0x0600;
    BiffRecord(Biff::Window2).Words({usual | (isFirst ? chosen : 0), 0, 0, 0x40, 0, 0, 0}).Long(0).AppendTo(records);
    std::span<const qv::SheetRange> merges = sheet.GetMerges();
    while (!merges.empty()) {
        const auto part = merges.first(std::min(merges.size(), mergesInRecord));
        BiffRecord record(Biff::MergedCells);
        record.Word(part.size());
        for (const qv::SheetRange& range : part)
            record.Words({range.first.row, range.last.row, range.first.column, range.last.column});
        record.AppendTo(records);
        merges = merges.subspan(part.size());
    }
    BiffRecord(Biff::EndOfFile).AppendTo(records);
    return records;
}

CQvError Workbook::AddSheet(qv::ReportSheet& sheet)
{
    std::string records = SheetHead(sheet);
    CQvError failure;
    const CQvError error = sheet.ReadRows([&](std::uint32_t number, const qv::ReportSheet::Row& cells) {
        const auto isTooLong = [](const auto& cell) { return cell.second.text.size() > longestText; };
        if (std::ranges::any_of(cells, isTooLong))
            failure = CQvError(qv::FilledText(5194, {sheet.GetName(), std::to_string(number + 1)}));
        if (!failure.IsError())
            records += RowRecords(number, cells, sheet.GetRowHeights()[number]);
    });
    records += SheetEnd(sheet, sheets_.empty());
    sheets_.push_back(std::move(records));
    return error.IsError() ? error : failure;
}

std::string Workbook::Globals(const std::vector<std::string>& names) const
{
    std::string records;
    BeginOf(0x0005).AppendTo(records);
    BiffRecord(Biff::CodePage).Word(0x04B0).AppendTo(records);
    BiffRecord(Biff::Window1).Words({0, 0, 0x4000, 0x2000, 0x0038, 0, 0, 1, 600}).AppendTo(records);
    constexpr std::array<std::size_t, 5> weights = {400, 700, 400, 400, 400}; // programs expect some more than two
    const BiffText fontName("Arial");
    for (const std::size_t weight : weights)
        BiffRecord(Biff::Font)
            .Words({200, weight > 400, 0x7FFF, weight, 0})
            .Long(0)
            .Byte(std::uint8_t(fontName.Length()))
            .Bytes(fontName.WithKind())
            .AppendTo(records);
    records += looks_.Records();
    BiffRecord(Biff::Style).Word(0x8000).Byte(0).Byte(0xFF).AppendTo(records);
    looks_.GetPalette().Record().AppendTo(records);

    const std::string texts = texts_.Records();
    std::size_t size = records.size() + texts.size() + 4; // with the end
    for (const std::string& name : names)
        size += 4 + 6 + 1 + BiffText(name).WithKind().size();
    for (std::size_t i = 0; i < names.size(); ++i) {
        const BiffText name(names[i]);
        BiffRecord(Biff::BoundSheet)
            .Long(size)
            .Word(0)
            .Byte(std::uint8_t(name.Length()))
            .Bytes(name.WithKind())
            .AppendTo(records);
        size += sheets_[i].size();
    }
    records += texts;
    BiffRecord(Biff::EndOfFile).AppendTo(records);
    return records;
}

std::vector<std::string> Workbook::Finish(const std::vector<std::string>& names)
{
    std::vector<std::string> pieces = {Globals(names)};
    std::ranges::move(sheets_, std::back_inserter(pieces));
    return pieces;
}

} // namespace

CQvError CQvReportWriterXls::Save()
{
    if (CQvError error = Finish({65'536, 256, 5193}); error.IsError())
        return error.SetErrFileAndLine();
    Workbook workbook;
    for (qv::ReportSheet& sheet : Sheets())
        if (CQvError error = workbook.AddSheet(sheet); error.IsError())
            return error.SetErrFileAndLine();
    const std::vector<std::string> stream = workbook.Finish(qv::NamesForSheets(Sheets()));
    return qv::WriteCompoundFile(File(), u"Workbook", stream).SetErrFileAndLine();
}
