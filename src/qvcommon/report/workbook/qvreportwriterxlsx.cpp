#include "qvcommon/files/fileblocks.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/report/workbook/qvreportwriter.h"
#include "qvcommon/text/utf8.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <tuple>
#include <xlsxwriter.h>

namespace fs = std::filesystem;

namespace {

using qv::SheetCell;
using qv::SheetSide;

constexpr double pointsInLine = 15;
constexpr double tallestPoints = 409; // points
constexpr double widestLetters = 255;

class OpenWorkbook
{
public:
    explicit OpenWorkbook(const fs::path& file)
        : folder_(QvGetExtDBFilesDirectory().string()), options_{.constant_memory = true, .tmpdir = folder_.data()},
          workbook_(workbook_new_opt(file.c_str(), &options_))
    {
    }
    ~OpenWorkbook()
    {
        if (workbook_)
            lxw_workbook_free(workbook_);
    }
    OpenWorkbook(const OpenWorkbook&) = delete;
    OpenWorkbook& operator=(const OpenWorkbook&) = delete;

    CQvError AddSheet(qv::ReportSheet& sheet, const std::string& name);
    lxw_error Close() { return workbook_close(std::exchange(workbook_, nullptr)); }

private:
    lxw_format* FormatOf(const SheetCell& cell);
    static lxw_error AddMerge(lxw_worksheet* worksheet, const qv::SheetRange& range);

    std::string folder_;
    lxw_workbook_options options_;
    lxw_workbook* workbook_;
    using Look = std::tuple<std::uint8_t, std::int64_t, int, int, bool, bool>;
    std::map<Look, lxw_format*> formats_;
};

lxw_format* OpenWorkbook::FormatOf(const SheetCell& cell)
{
    lxw_format*& format = formats_[{cell.borders.ToBits(), cell.colour ? std::int64_t(cell.colour->value) : -1,
                                    cell.across, cell.down, cell.isBold, cell.isWrapped}];
    if (format)
        return format;
    format = workbook_add_format(workbook_);
    constexpr std::array across = {LXW_ALIGN_LEFT, LXW_ALIGN_CENTER, LXW_ALIGN_RIGHT};
    constexpr std::array down = {LXW_ALIGN_VERTICAL_TOP, LXW_ALIGN_VERTICAL_CENTER, LXW_ALIGN_VERTICAL_BOTTOM};
    format_set_align(format, across[std::size_t(cell.across)]);
    format_set_align(format, down[std::size_t(cell.down)]);
    if (cell.isBold)
        format_set_bold(format);
    if (cell.isWrapped)
        format_set_text_wrap(format);
    if (cell.colour) {
        format_set_pattern(format, LXW_PATTERN_SOLID);
        format_set_fg_color(format,
                            lxw_color_t(cell.colour->Red() << 16 | cell.colour->Green() << 8 | cell.colour->Blue()));
    }
    constexpr std::array<std::pair<SheetSide, void (*)(lxw_format*, std::uint8_t)>, 4> sides = {{
        {SheetSide::Top, format_set_top},
        {SheetSide::Left, format_set_left},
        {SheetSide::Bottom, format_set_bottom},
        {SheetSide::Right, format_set_right},
    }};
    for (const auto& [side, set] : sides)
        if (cell.borders.Has(side))
            set(format, LXW_BORDER_THIN);
    return format;
}

// The library's own function would write the cells of the range, which are already on the disk.
lxw_error OpenWorkbook::AddMerge(lxw_worksheet* worksheet, const qv::SheetRange& range)
{
    // The library counts them in 16 bits. Cells that stay apart hold the same texts.
    if (worksheet->merged_range_count == UINT16_MAX)
        return LXW_NO_ERROR;
    auto* merged = static_cast<lxw_merged_range*>(std::calloc(1, sizeof(lxw_merged_range)));
    if (!merged)
        return LXW_ERROR_MEMORY_MALLOC_FAILED;
    merged->first_row = range.first.row;
    merged->last_row = range.last.row;
    merged->first_col = lxw_col_t(range.first.column);
    merged->last_col = lxw_col_t(range.last.column);
    STAILQ_INSERT_TAIL(worksheet->merged_ranges, merged, list_pointers);
    ++worksheet->merged_range_count;
    return LXW_NO_ERROR;
}

CQvError OpenWorkbook::AddSheet(qv::ReportSheet& sheet, const std::string& name)
{
    lxw_worksheet* worksheet = workbook_ ? workbook_add_worksheet(workbook_, EncodeToUTF8(name).c_str()) : nullptr;
    if (!worksheet)
        return CQvError(lxw_strerror(LXW_ERROR_MEMORY_MALLOC_FAILED));
    // As wide as one page; as long as it takes.
    constexpr std::uint8_t a4 = 9;
    worksheet_set_paper(worksheet, a4);
    worksheet_fit_to_pages(worksheet, 1, 0);
    if (sheet.IsWide())
        worksheet_set_landscape(worksheet);
    const std::vector<std::uint32_t>& widths = sheet.GetColumnWidths();
    for (std::size_t column = 0; column < widths.size(); ++column)
        worksheet_set_column(worksheet, lxw_col_t(column), lxw_col_t(column),
                             std::clamp(widths[column] + 1.5, 10.0, widestLetters), nullptr);
    CQvError failure;
    const CQvError error = sheet.ReadRows([&](std::uint32_t row, const qv::ReportSheet::Row& cells) {
        if (const std::uint32_t lines = sheet.GetRowHeights()[row]; lines > 1)
            worksheet_set_row(worksheet, row, std::min(lines * pointsInLine, tallestPoints), nullptr);
        for (const auto& [column, cell] : cells) {
            const lxw_error written = cell.text.empty()
                                          ? worksheet_write_blank(worksheet, row, lxw_col_t(column), FormatOf(cell))
                                          : worksheet_write_string(worksheet, row, lxw_col_t(column),
                                                                   EncodeToUTF8(cell.text).c_str(), FormatOf(cell));
            if (written == LXW_ERROR_MAX_STRING_LENGTH_EXCEEDED)
                failure = CQvError(qv::FilledText(5194, {sheet.GetName(), std::to_string(row + 1)}));
            else if (written != LXW_NO_ERROR)
                failure = CQvError(lxw_strerror(written));
        }
    });
    for (const qv::SheetRange& range : sheet.GetMerges())
        if (const lxw_error added = AddMerge(worksheet, range); added != LXW_NO_ERROR)
            failure = CQvError(lxw_strerror(added));
    return error.IsError() ? error : failure;
}

CQvError CopyTo(const fs::path& source, const fs::path& target)
{
    qv::SafeFile file(target);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    if (CQvError error = qv::ReadInBlocks(source, [&](std::string_view block) { file.Write(block); }); error.IsError())
        return error.SetErrFileAndLine();
    return file.Commit().SetErrFileAndLine();
}

} // namespace

CQvError CQvReportWriterXlsx::Save()
{
    if (CQvError error = Finish({1'048'576, 16'384, 5192}); error.IsError())
        return error.SetErrFileAndLine();
    const auto [finished, noFile] = QvGetTmpFileName(QvGetExtDBFilesDirectory(), "arkusz", "xlsx");
    if (noFile.IsError())
        return CQvError(noFile).SetErrFileAndLine();
    const auto write = [&]() -> CQvError {
        OpenWorkbook workbook(finished);
        const std::vector<std::string> names = qv::NamesForSheets(Sheets());
        for (std::size_t i = 0; i < names.size(); ++i)
            if (CQvError error = workbook.AddSheet(Sheets()[i], names[i]); error.IsError())
                return error.SetErrFileAndLine();
        if (const lxw_error closed = workbook.Close(); closed != LXW_NO_ERROR)
            return qv::FileError(3213, finished, QString::fromUtf8(lxw_strerror(closed)));
        return CopyTo(finished, File()).SetErrFileAndLine();
    };
    CQvError error = write();
    std::error_code ignored; // the folder goes with the program
    fs::remove(finished, ignored);
    return error;
}
