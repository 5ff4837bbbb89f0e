// Writers that turn rows of texts into a file: a CSV file, or a workbook whose cells also have a look.
#pragma once

#include "qvcommon/report/workbook/reportsheet.h"

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CQvReportWriterTable
{
public:
    explicit CQvReportWriterTable(std::filesystem::path file) : file_(std::move(file)) {}
    virtual ~CQvReportWriterTable() = default;

    virtual void WriteHeaderRow(std::span<const std::string> texts) = 0;
    virtual void WriteRow(std::span<const std::string> texts) = 0;
    // Nothing is at the path before. A file that was there stays when the new one cannot be written.
    virtual CQvError Save() = 0;

    void SetFile(std::filesystem::path file) { file_ = std::move(file); }

protected:
    const std::filesystem::path& File() const { return file_; }

private:
    std::filesystem::path file_;
};

// Every text in quotes, whatever it holds.
class CQvReportWriterCsv : public CQvReportWriterTable
{
public:
    CQvReportWriterCsv(std::filesystem::path file, std::string_view separator)
        : CQvReportWriterTable(std::move(file)), separator_(separator)
    {
    }

    void WriteHeaderRow(std::span<const std::string> texts) override { WriteRow(texts); }
    void WriteRow(std::span<const std::string> texts) override;
    CQvError Save() override;

private:
    std::string separator_;
    qv::ReportText text_;
};

class CQvReportWriterSheet : public CQvReportWriterTable
{
public:
    explicit CQvReportWriterSheet(std::filesystem::path file);

    void WriteHeaderRow(std::span<const std::string> texts) override { AddRow(texts, true); }
    void WriteRow(std::span<const std::string> texts) override { AddRow(texts, false); }

    // Refuses cells that a merged range covers. The cell may move with the next call.
    qv::SheetCell& SetCell(std::uint32_t row, std::uint32_t column, std::string_view text);
    bool MergeCells(const qv::SheetRange& range) { return Sheet().Merge(range); }
    // The first sheet is renamed while it is empty.
    void AddSheet(std::string_view name);

    qv::ReportSheet& Sheet() { return sheets_.back(); }

protected:
    struct Limits
    {
        std::uint32_t rows;
        std::uint32_t columns;
        int tooLarge; // the number of the message
    };
    // Ends the sheets and tells what the kind of file cannot hold.
    CQvError Finish(const Limits& limits);
    std::vector<qv::ReportSheet>& Sheets() { return sheets_; }

private:
    void AddRow(std::span<const std::string> texts, bool isBold);

    std::vector<qv::ReportSheet> sheets_;
    bool isFinished_ = false;
};

class CQvReportWriterXls : public CQvReportWriterSheet
{
public:
    using CQvReportWriterSheet::CQvReportWriterSheet;
    CQvError Save() override;
};

class CQvReportWriterXlsx : public CQvReportWriterSheet
{
public:
    using CQvReportWriterSheet::CQvReportWriterSheet;
    CQvError Save() override;
};

namespace qv {

// Programs refuse some names of sheets, long ones and those that stand twice.
std::vector<std::string> NamesForSheets(std::span<const ReportSheet> sheets);

} // namespace qv
