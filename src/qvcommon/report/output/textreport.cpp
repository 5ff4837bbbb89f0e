// Reports as plain text, with tabs or commas between the cells. Only the texts themselves count here.
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/report/output/reportimages.h"
#include "qvcommon/report/output/reporttext.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/quoting.h"

#include <algorithm>
#include <vector>

namespace fs = std::filesystem;

namespace qv {

namespace {

// A checksum covers all that stands above it, so the old one goes when more text follows.
void CutChecksum(std::string& text)
{
    // The marker must begin a line, and the line goes only when nothing but line breaks stands
    // below it; a marker with text after it stays. The cut starts at the break before the marker,
    // so "a\n" followed by the checksum line becomes "a", and Save puts the break back.
    const std::size_t line = text.rfind("\n" + std::string(ChecksumMarker));
    if (line != std::string::npos && text.find_first_not_of("\r\n", text.find('\n', line + 1)) == std::string::npos)
        text.resize(line);
}

// Cells and texts go straight into `text_` and are not touched again, so the members carry what
// the next cell must know about the cells before and above it. Whatever needs a line of its own
// calls EndLine first.
class TextReport : public ReportOutput
{
public:
    TextReport(std::string_view title, bool isCsv) : isCsv_(isCsv)
    {
        // The title brings its own line breaks, so `isFresh_` stays true.
        if (!title.empty())
            text_.Append(title, "\n\n");
    }

    void Table(CQvReport::TableStyle, std::string_view, CQvReport::HAllign) override
    {
        EndLine();
        // Spans of the table before must not shift the cells of this one.
        column_ = 0;
        rowsCovered_.clear();
    }
    void Row(CQvReport::Color) override;
    void Cell(std::string_view text, const CQvReport::CellForm& form) override;
    void PutText(std::string_view text, const CQvReport::TextForm& form) override
    {
        // Texts without a line break go on in one line, but never in that of a table.
        if (inRow_)
            EndLine();
        text_.Append(text, form.lineBreak ? "\n" : "");
        // An empty text without a line break leaves the state of the line as it was.
        if (form.lineBreak || !text.empty())
            isFresh_ = form.lineBreak || text.ends_with('\n');
    }
    void PutImage(const ReportImage& image) override
    {
        if (!IsReportImage(image.name))
            return;
        EndLine();
        text_.Append("\n", image.name,
                     image.alternativeText.empty() ? std::string() : " (" + image.alternativeText + ")", "\n");
    }
    void PutSheet(std::string_view name) override
    {
        EndLine();
        text_.Append("\f\n", name, "\n");
    }
    void PageBreak() override
    {
        EndLine();
        text_.Append("\f\n");
    }
    CQvError Save(const fs::path& file, const CQvReport::Saving& saving) override;
    Result<std::string> Text() override;

private:
    // Calling it twice adds nothing more, and a row without cells leaves no line.
    void EndLine()
    {
        inRow_ = false;
        separators_ = 0;
        if (!std::exchange(isFresh_, true))
            text_.Append("\n");
    }

    const bool isCsv_;
    ReportText text_;
    bool inRow_ = false;
    bool isFresh_ = true; // nothing stands on the line yet
    std::size_t column_ = 0;
    std::size_t separators_ = 0;   // before the next cell
    std::vector<int> rowsCovered_; // by a cell above, for each column
};

void TextReport::Row(CQvReport::Color)
{
    EndLine();
    inRow_ = true;
    // Cell counts down only the columns that it passes. Those behind the last cell of the row just
    // ended are counted down here, before the new row starts at column 0.
    for (; column_ < rowsCovered_.size(); ++column_)
        rowsCovered_[column_] = std::max(rowsCovered_[column_] - 1, 0);
    column_ = 0;
}

// Where a cell covers others, these stay empty: in a spreadsheet every value must stand below its heading.
void TextReport::Cell(std::string_view text, const CQvReport::CellForm& form)
{
    // If A reaches over two rows and B stands beside it, the counts are 1 and 0. The first cell of
    // the next row, C, then skips column 0 and is written as ",C".
    for (; column_ < rowsCovered_.size() && rowsCovered_[column_] > 0; ++column_) {
        --rowsCovered_[column_];
        ++separators_;
    }
    // `!isFresh_` counts as 1, which parts a cell from a text that already stands on the line.
    text_.Append(std::string(std::max<std::size_t>(separators_, !isFresh_), isCsv_ ? ',' : '\t'));
    if (isCsv_ && text.find_first_of(",\"\r\n") != std::string_view::npos)
        text_.Append(QuotStr(text));
    else
        text_.Append(text);
    const std::size_t span = std::size_t(std::max(form.columnSpan, 1)), end = column_ + span;
    rowsCovered_.resize(std::max(rowsCovered_.size(), end));
    for (; column_ < end; ++column_)
        rowsCovered_[column_] = form.rowSpan - 1;
    // A cell over two columns is followed by two separators, as in "a,,b".
    separators_ = span;
    isFresh_ = false;
}

CQvError TextReport::Save(const fs::path& file, const CQvReport::Saving& saving)
{
    std::string old;
    // When it cannot be found out whether the file exists, it counts as missing and is written
    // anew. The old text is in memory before the target of the same path is opened.
    if (std::error_code ignored; saving.extend && fs::exists(file, ignored)) {
        if (CQvError error = ReadTextFile(file, old); error.IsError())
            return error.SetErrFileAndLine();
        CutChecksum(old);
        if (!old.empty() && !old.ends_with('\n'))
            old += '\n';
    }
    EndLine();
    ChecksummedFile target(file);
    if (CQvError error = target.Open(); error.IsError())
        return error.SetErrFileAndLine();
    target.Write(old);
    if (CQvError error = text_.Read([&](std::string_view piece) { target.Write(piece); }); error.IsError())
        return error.SetErrFileAndLine();
    return target.Commit(saving.checksum ? ChecksumPlace::Text : ChecksumPlace::Nowhere).SetErrFileAndLine();
}

Result<std::string> TextReport::Text()
{
    // The last row has no line break until something follows it, so it is ended here.
    EndLine();
    std::string text;
    if (CQvError error = text_.Read([&](std::string_view piece) { text += piece; }); error.IsError())
        return error.SetErrFileAndLine();
    return text;
}

} // namespace

std::unique_ptr<ReportOutput> MakeTextReport(std::string_view title, CQvReport::Style style)
{
    return std::make_unique<TextReport>(title, style == CQvReport::Style::Csv);
}

} // namespace qv
