// Reports as workbooks: every piece takes cells of the sheet, from the top down.
#include "qvcommon/files/filemessage.h"
#include "qvcommon/report/output/reportimages.h"
#include "qvcommon/report/workbook/qvreportwriter.h"
#include "qvcommon/text/texttable.h"

namespace fs = std::filesystem;

namespace qv {

namespace {

using Border = CQvReport::Border;

// The writer starts without a path, because the file is known only in Save. Each style other than
// Xls gives an Xlsx workbook.
std::unique_ptr<CQvReportWriterSheet> MakeWriter(CQvReport::Style style)
{
    if (style == CQvReport::Style::Xls)
        return std::make_unique<CQvReportWriterXls>(fs::path());
    return std::make_unique<CQvReportWriterXlsx>(fs::path());
}

// `row_` and `column_` say where the next piece goes, and `isFresh_` whether that row is still
// unused. Row colours and table frames can be set only when the row or table is finished, so each
// method that leaves one must call EndRow or EndTable before it moves on.
class WorkbookReport : public ReportOutput
{
public:
    explicit WorkbookReport(CQvReport::Style style) : writer_(MakeWriter(style)) {}

    void Table(CQvReport::TableStyle style, std::string_view caption, CQvReport::HAllign captionAllign) override;
    void Row(CQvReport::Color colour) override;
    void Cell(std::string_view text, const CQvReport::CellForm& form) override;
    void PutText(std::string_view text, const CQvReport::TextForm& form) override;
    void PutImage(const ReportImage& image) override;
    void PutSheet(std::string_view name) override;
    void PageBreak() override;
    CQvError Save(const fs::path& file, const CQvReport::Saving& saving) override;
    Result<std::string> Text() override;

private:
    SheetPosition Here() const { return {row_, column_}; }
    void NextRow();
    // A text of its own stands below cells of the table above that reach over more rows than the table has.
    void LeaveMerges();
    void EndRow();
    // True when there was one.
    bool EndTable();

    std::unique_ptr<CQvReportWriterSheet> writer_;
    std::uint32_t row_ = 0;
    std::uint32_t column_ = 0;
    CQvReport::TableStyle tableStyle_ = CQvReport::TableStyle::Plain;
    std::optional<SheetRange> frame_; // of the open table, as far as it has cells
    CQvReport::Color rowColour_;
    bool inTable_ = false;
    bool inRow_ = false;
    bool isFresh_ = true; // nothing stands in the row yet
};

void WorkbookReport::NextRow()
{
    ++row_;
    column_ = 0;
    isFresh_ = true;
}

void WorkbookReport::LeaveMerges()
{
    // NextRow also returns to column 0, so it is the first column that must be free of merged
    // cells.
    while (writer_->Sheet().FindMerge(Here()))
        NextRow();
}

// Must run before NextRow, since it needs the old `row_` and takes `column_` as the end of the
// row's cells.
void WorkbookReport::EndRow()
{
    inRow_ = false;
    if (!rowColour_)
        return;
    for (std::uint32_t column = 0; column < column_; ++column) {
        const SheetRange* merged = writer_->Sheet().FindMerge({row_, column});
        // A merged range takes the colour only in its first cell. With a cell in column 0 and one
        // over columns 1 and 2, columns 0 and 1 are coloured and 2 is passed over. A range that
        // began in a row above is left alone too.
        if (merged && merged->first != SheetPosition{row_, column})
            continue;
        SheetCell& cell = writer_->Sheet().GetCell({row_, column});
        // A colour given to the cell itself wins over that of the row.
        if (!cell.colour)
            cell.colour = rowColour_;
    }
    rowColour_.reset();
}

bool WorkbookReport::EndTable()
{
    // Asked first, because EndRow clears `inRow_`.
    const bool wasOpen = inTable_ || inRow_;
    EndRow();
    inTable_ = false;
    if (frame_ && frame_->last.column >= frame_->first.column)
        writer_->Sheet().Frame(*frame_);
    frame_.reset();
    return wasOpen;
}

void WorkbookReport::Table(CQvReport::TableStyle style, std::string_view caption, CQvReport::HAllign captionAllign)
{
    EndTable();
    if (!isFresh_)
        NextRow();
    tableStyle_ = style;
    inTable_ = true;
    if (!caption.empty()) {
        LeaveMerges();
        writer_->SetCell(row_, column_, caption).across = captionAllign;
        // The caption is spread over the sheet's width and has a row to itself, so the first table
        // row starts below it.
        writer_->Sheet().SpanToWidth(Here());
        NextRow();
    }
}

void WorkbookReport::Row(CQvReport::Color colour)
{
    // The first row after Table stays where it is, as nothing stands there yet. A row without
    // cells still takes a row of the sheet, because `inRow_` is set.
    if (inRow_ || !isFresh_) {
        EndRow();
        NextRow();
    }
    rowColour_ = colour;
    inRow_ = true;
    isFresh_ = true;
}

void WorkbookReport::Cell(std::string_view text, const CQvReport::CellForm& form)
{
    // Cells from rows above may reach into this one. If one covers columns 0 and 1, the first cell
    // here goes to column 2. Several such ranges side by side are passed one after another.
    while (const SheetRange* merged = writer_->Sheet().FindMerge(Here()))
        column_ = merged->last.column + 1;
    SheetCell& cell = writer_->SetCell(row_, column_, text);
    cell.across = form.across;
    cell.down = form.down;
    cell.colour = form.colour;
    cell.isBold = form.style == CQvReport::Bold;
    // Borders of the cell itself replace those of the table style; they are not added to them.
    const Flags<Border> borders = !form.borders.IsEmpty()                       ? form.borders
                                  : tableStyle_ == CQvReport::TableStyle::Plain ? Flags(Border::None)
                                                                                : Flags(Border::All);
    cell.borders.Set(SheetSide::Top, borders.Has(Border::Top));
    cell.borders.Set(SheetSide::Left, borders.Has(Border::Left));
    cell.borders.Set(SheetSide::Bottom, borders.Has(Border::Bottom));
    cell.borders.Set(SheetSide::Right, borders.Has(Border::Right));

    // The last position is inclusive: a cell in row 4 with a row span of 3 ends in row 6. Spans
    // below 1 count as 1.
    const SheetPosition last{row_ + std::uint32_t(std::max(form.rowSpan, 1)) - 1,
                             column_ + std::uint32_t(std::max(form.columnSpan, 1)) - 1};
    writer_->MergeCells({Here(), last});
    if (inTable_ && tableStyle_ != CQvReport::TableStyle::Plain) {
        if (!frame_)
            frame_ = SheetRange{Here(), Here()};
        // The frame grows to the widest row, but downwards only to the row in which the latest
        // cell begins.
        frame_->last = {row_, std::max(frame_->last.column, last.column)};
    }
    column_ = last.column + 1;
    isFresh_ = false;
}

void WorkbookReport::PutText(std::string_view text, const CQvReport::TextForm& form)
{
    // One line break at the end is taken off and becomes a step to the next row, so "a\n" takes
    // one row whether or not the form asks for a break as well.
    const bool endsLine = form.lineBreak || form.isCentred || text.ends_with('\n');
    if (text.ends_with('\n'))
        text.remove_suffix(1);
    // EndTable stands first so that it runs in every case. Text never goes on in a table's row,
    // and a centred one does not join a text already begun.
    if (EndTable() || (form.isCentred && !isFresh_))
        NextRow();
    // Texts do not move `column_`, so a text without a break is continued in the same cell and
    // keeps the style of its first part.
    if (isFresh_) {
        LeaveMerges();
        SheetCell& cell = writer_->SetCell(row_, column_, text);
        cell.isBold = form.style == CQvReport::Bold;
        if (form.isCentred) {
            cell.across = CQvReport::Centre;
            cell.down = CQvReport::Middle;
        }
        writer_->Sheet().SpanToWidth(Here());
    } else
        writer_->Sheet().GetCell(Here()).text += text;
    isFresh_ = false;
    if (endsLine)
        NextRow();
}

void WorkbookReport::PutImage(const ReportImage& image)
{
    if (!IsReportImage(image.name))
        return;
    PutText(image.alternativeText.empty() ? image.name : image.name + " (" + image.alternativeText + ")", {});
}

void WorkbookReport::PageBreak()
{
    // The break is no more than a step to the next row; after a finished line it shows as an empty
    // row.
    EndTable();
    NextRow();
}

void WorkbookReport::PutSheet(std::string_view name)
{
    // The frame and the row colour go to the writer's present sheet, so the table is finished
    // before another is added.
    EndTable();
    writer_->AddSheet(name);
    row_ = column_ = 0;
    isFresh_ = true;
}

CQvError WorkbookReport::Save(const fs::path& file, const CQvReport::Saving& saving)
{
    // A workbook is not extended: an existing file gives an error before anything is written,
    // while a missing one is simply made.
    if (std::error_code ignored; saving.extend && fs::exists(file, ignored))
        return CQvError(FilledText(5195, file));
    // Otherwise the last table would lack its frame and its last row the colour.
    EndTable();
    writer_->SetFile(file);
    return writer_->Save().SetErrFileAndLine();
}

Result<std::string> WorkbookReport::Text()
{
    return CQvError(CommonText(5196));
}

} // namespace

std::unique_ptr<ReportOutput> MakeWorkbookReport(CQvReport::Style style)
{
    return std::make_unique<WorkbookReport>(style);
}

} // namespace qv
