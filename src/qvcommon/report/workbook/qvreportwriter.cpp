#include "qvcommon/report/workbook/qvreportwriter.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <stdexcept>
#include <unordered_set>

void CQvReportWriterCsv::WriteRow(std::span<const std::string> texts)
{
    for (std::size_t i = 0; i < texts.size(); ++i)
        text_.Append(i == 0 ? std::string() : separator_, QuotStr(texts[i]));
    text_.Append("\n");
}

CQvError CQvReportWriterCsv::Save()
{
    qv::SafeFile file(File());
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    if (CQvError error = text_.Read([&](std::string_view piece) { file.Write(piece); }); error.IsError())
        return error.SetErrFileAndLine();
    return file.Commit().SetErrFileAndLine();
}

CQvReportWriterSheet::CQvReportWriterSheet(std::filesystem::path file) : CQvReportWriterTable(std::move(file))
{
    sheets_.emplace_back("Arkusz 1");
}

void CQvReportWriterSheet::AddRow(std::span<const std::string> texts, bool isBold)
{
    const std::uint32_t row = Sheet().GetNextRow();
    for (std::uint32_t column = 0; column < texts.size(); ++column)
        SetCell(row, column, texts[column]).isBold = isBold;
}

qv::SheetCell& CQvReportWriterSheet::SetCell(std::uint32_t row, std::uint32_t column, std::string_view text)
{
    const qv::SheetPosition position{row, column};
    if (const qv::SheetRange* merged = Sheet().FindMerge(position); merged && merged->first != position)
        throw std::invalid_argument("Cell is merged with other");
    qv::SheetCell& cell = Sheet().GetCell(position);
    cell.text = text;
    return cell;
}

void CQvReportWriterSheet::AddSheet(std::string_view name)
{
    if (sheets_.size() == 1 && Sheet().IsEmpty())
        Sheet().Rename(name);
    else
        sheets_.emplace_back(name);
}

CQvError CQvReportWriterSheet::Finish(const Limits& limits)
{
    if (!std::exchange(isFinished_, true))
        for (qv::ReportSheet& sheet : sheets_)
            sheet.Finish();
    for (const qv::ReportSheet& sheet : sheets_)
        if (sheet.GetRowHeights().size() > limits.rows || sheet.GetColumnWidths().size() > limits.columns)
            return CQvError(
                qv::FilledText(limits.tooLarge, {sheet.GetName(), std::to_string(sheet.GetRowHeights().size()),
                                                 std::to_string(sheet.GetColumnWidths().size()),
                                                 std::to_string(limits.rows), std::to_string(limits.columns)}));
    return {};
}

std::vector<std::string> qv::NamesForSheets(std::span<const ReportSheet> sheets)
{
    constexpr std::size_t longest = 31;
    std::unordered_set<std::string, HashNoCase, SameNoCase> taken;
    std::vector<std::string> names;
    for (const ReportSheet& sheet : sheets) {
        std::string name = sheet.GetName().substr(0, longest);
        std::ranges::replace_if(
            name,
            [](char c) {
                return std::string_view("[]:*?/\\").find(c) != std::string_view::npos || (c >= 0 && c < ' ');
            },
            '_');
        name = Trim(name, " '");
        if (name.empty())
            name = "Arkusz";
        const std::string base = name;
        for (int number = 2; !taken.insert(name).second; ++number) {
            const std::string ending = " (" + std::to_string(number) + ")";
            name = base.substr(0, longest - ending.size()) + ending;
        }
        names.push_back(name);
    }
    return names;
}
