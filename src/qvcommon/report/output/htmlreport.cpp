// Reports as web pages. What a caller passes is text, never markup.
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/report/output/htmltext.h"
#include "qvcommon/report/output/reportimages.h"
#include "qvcommon/report/output/reporttext.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <array>

namespace fs = std::filesystem;

namespace qv {

namespace {

using Border = CQvReport::Border;

// Kept out of the body, so that the report can be read several times with one end each.
constexpr std::string_view pageEnd = "</body>\n</html>\n";

std::string InStyle(std::string_view text, CQvReport::TextStyle style)
{
    // Escaped before the tags are added, or the tags would be escaped too.
    std::string escaped = EscapedHtml(text);
    switch (style) {
    case CQvReport::Bold:
        return "<b>" + escaped + "</b>";
    case CQvReport::Italic:
        return "<i>" + escaped + "</i>";
    case CQvReport::Underlined:
        return "<u>" + escaped + "</u>";
    case CQvReport::StruckThrough:
        return "<strike>" + escaped + "</strike>";
    case CQvReport::Monospaced:
        // The replacement holds no blank, so the search can go on from the same index. Breaks made
        // by the escaping hold none either and stay whole.
        for (std::size_t i = 0; (i = escaped.find(' ', i)) != std::string::npos;)
            escaped.replace(i, 1, "&nbsp;");
        return "<tt>" + escaped + "</tt>";
    case CQvReport::Normal:
        break;
    }
    return escaped;
}

std::string Background(Colour colour)
{
    // Two hexadecimal digits for each part: red 255, green 0 and blue 16 give #FF0010.
    return Format("background-color:#%02X%02X%02X", colour.Red(), colour.Green(), colour.Blue());
}

std::string Head(std::string_view title)
{
    // Cells get a solid border from these styles; AddBorders writes only what differs from it.
    return "<html>\n<head>\n<meta http-equiv='Content-Language' content='pl'>\n"
           "<meta http-equiv='Content-Type' content='text/html; charset=windows-1250'>\n<title>" +
           EscapedHtml(title) +
           "</title>\n<style> td {border:1px solid black;padding:0px 3px 0px 3px} </style>\n"
           "<style> th {border:1px solid black;padding:0px 3px 0px 3px} </style>\n</head>\n<body>\n";
}

// A new report goes before the end of the page's body. What is no page stays above as it is.
std::string BeginningOfExtended(const std::string& old, std::string_view title)
{
    if (FindNoCase(old, "<html>") == std::string::npos)
        return old + Head(title);
    // The last end tag counts, in whatever case. Without one, `end` stays npos and substr keeps
    // the whole page. The old head remains, so the new title is not used.
    std::size_t end = std::string::npos;
    for (std::size_t found = 0; (found = old.find("</", found)) != std::string::npos; ++found)
        if (StartsWithNoCase(std::string_view(old).substr(found), "</body>"))
            end = found;
    return old.substr(0, end);
}

// Writes the page as a stream in which each call appends its markup. The flags tell which tags are
// open; end tags come late, from the next call that cannot stand inside them. Cells belong after
// Row and rows after Table, which is not checked, while texts, pictures and sheets close an open
// table themselves. Pictures leave numbered places in the body, which ReadBody fills with
// addresses.
class HtmlReport : public ReportOutput
{
public:
    explicit HtmlReport(std::string_view title) : title_(title) {}

    void Table(CQvReport::TableStyle style, std::string_view caption, CQvReport::HAllign captionAllign) override;
    void Row(CQvReport::Color colour) override;
    void Cell(std::string_view text, const CQvReport::CellForm& form) override;
    void PutText(std::string_view text, const CQvReport::TextForm& form) override;
    void PutImage(const ReportImage& image) override;
    void PutSheet(std::string_view name) override;
    void PageBreak() override { PutSheet({}); }
    CQvError Save(const fs::path& file, const CQvReport::Saving& saving) override;
    Result<std::string> Text() override;

private:
    void EndRow();
    void EndHead();
    void EndTable();
    void AddBorders(Flags<Border> borders);
    CQvError ReadBody(const fs::path& file, const std::function<void(std::string_view)>& take);

    std::string title_;
    ReportText body_;
    CompanionImages images_;
    CQvReport::TableStyle tableStyle_ = CQvReport::TableStyle::Plain;
    bool inTable_ = false;
    bool inRow_ = false;
    bool canHaveHead_ = false; // no row yet
    bool inHead_ = false;
    std::string cellStyle_; // its memory serves all cells
};

void HtmlReport::EndRow()
{
    // The flag is read and cleared in one step, so a repeated call writes nothing.
    if (std::exchange(inRow_, false))
        body_.Append("</tr>\n");
}

void HtmlReport::EndHead()
{
    if (std::exchange(inHead_, false))
        body_.Append("</thead>\n");
}

void HtmlReport::EndTable()
{
    // From the inside out: the row may lie in the head, and the head lies in the table.
    EndRow();
    EndHead();
    if (std::exchange(inTable_, false))
        body_.Append("</table>\n");
}

void HtmlReport::Table(CQvReport::TableStyle style, std::string_view caption, CQvReport::HAllign captionAllign)
{
    // Tables do not nest; a new one closes the one before.
    EndTable();
    tableStyle_ = style;
    inTable_ = true;
    // Indexed by the value of the style, so the order must follow the enumeration; the same holds
    // for `sides` below.
    constexpr std::array openings = {
        "<table>\n",
        "<table cellpadding='1' cellspacing='0' "
        "style='border-collapse:collapse;border:1px solid black'>\n",
        "<table cellpadding='1' cellspacing='1' "
        "style='border-collapse:separate;border:1px solid black'>\n",
    };
    body_.Append(openings[std::size_t(style)]);
    constexpr std::array sides = {"left", "center", "right"};
    // HTML wants the caption straight after the opening tag of the table.
    if (!caption.empty())
        body_.Append("<caption style='text-align:", sides[std::size_t(captionAllign)], "'>", EscapedHtml(caption),
                     "</caption>\n");
    canHaveHead_ = true;
}

void HtmlReport::Row(CQvReport::Color colour)
{
    // Comes first, since the last row of a head must be closed before the head is.
    EndRow();
    // Coloured rows at the top are the head, which stands on every page of paper.
    if (std::exchange(canHaveHead_, false) && colour) {
        // Only the first row can open the head: the exchange clears the flag whatever the colour,
        // so a coloured row further down stays in the body of the table.
        inHead_ = true;
        body_.Append("<thead>\n");
    }
    // The first row without colour ends the head; coloured rows before it all belong to it.
    if (!colour)
        EndHead();
    inRow_ = true;
    if (colour)
        body_.Append("<tr style='", Background(*colour), "'>\n");
    else
        body_.Append("<tr>\n");
}

void HtmlReport::AddBorders(Flags<Border> borders)
{
    // No flags at all mean the default of the table: no lines in a plain one, all lines in the
    // others.
    if (borders.IsEmpty())
        borders = tableStyle_ == CQvReport::TableStyle::Plain ? Border::None : Border::All;
    const bool isSolid = !borders.HasAny(Border::Dotted | Border::Dashed);
    if (isSolid && borders.Has(Border::All))
        return; // as the head of the page has it
    // Dotted or dashed without a side gives no border.
    if (!borders.HasAny(Border::All)) {
        cellStyle_ += "border:none;";
        return;
    }
    // All sides are named first: simple viewers forget them when a cell tells something about one.
    const char* const line = isSolid ? "solid" : borders.Has(Border::Dashed) ? "dashed" : "dotted";
    // Left with Dotted gives "border:1px dotted black;" followed by "none" for right, top and
    // bottom. Dashed wins if both kinds are set.
    cellStyle_.append("border:1px ").append(line).append(" black;");
    constexpr std::array<std::pair<Border, const char*>, 4> sides = {{
        {Border::Left, "border-left:none;"},
        {Border::Right, "border-right:none;"},
        {Border::Top, "border-top:none;"},
        {Border::Bottom, "border-bottom:none;"},
    }};
    for (const auto& [side, absent] : sides)
        if (!borders.Has(side))
            cellStyle_ += absent;
}

void HtmlReport::Cell(std::string_view text, const CQvReport::CellForm& form)
{
    constexpr std::array across = {"", " align='center'", " align='right'"};
    constexpr std::array down = {" valign='top'", " valign='middle'", " valign='bottom'"};
    body_.Append(form.isHeader ? "<th" : "<td", across[std::size_t(form.across)], down[std::size_t(form.down)]);

    // Must be emptied for each cell, as AddBorders and the lines below only append.
    cellStyle_.clear();
    AddBorders(form.borders);
    // Ends in a semicolon because the writing mode may follow; that one is last and needs none.
    if (form.colour)
        cellStyle_.append(Background(*form.colour)).append(";");
    if (form.isVertical)
        cellStyle_.append("writing-mode:tb-rl");
    if (!cellStyle_.empty())
        body_.Append(" style='", cellStyle_, "'");
    // A span of 1 is the default of HTML and is left out.
    if (form.rowSpan != 1)
        body_.Append(Format(" rowspan='%d'", form.rowSpan));
    if (form.columnSpan != 1)
        body_.Append(Format(" colspan='%d'", form.columnSpan));

    // Some browsers draw no border around an empty cell, so it gets a hard blank, which must not
    // go through the escaping.
    body_.Append(">", text.empty() ? "&nbsp;" : InStyle(text, form.style), form.isHeader ? "</th>\n" : "</td>\n");
}

void HtmlReport::PutText(std::string_view text, const CQvReport::TextForm& form)
{
    EndTable();
    // A centred text is a block of its own, so lineBreak is not looked at.
    if (form.isCentred)
        body_.Append("<center>", InStyle(text, form.style), "</center>\n");
    else
        body_.Append(InStyle(text, form.style), form.lineBreak ? "<br>\n" : "");
}

void HtmlReport::PutImage(const ReportImage& image)
{
    // Added before the kind is tested: a file that browsers cannot show is still copied beside the
    // page, but leaves no trace in it and does not close the table.
    const std::size_t number = images_.Add(image);
    if (!IsReportImage(image.name))
        return;
    EndTable();
    body_.Append("<br><img src=\"");
    // The address is not known yet. It depends on the name of the saved report, and a TIFF may
    // become a PNG.
    body_.AppendPlace(number);
    body_.Append("\" width=100%");
    if (!image.alternativeText.empty())
        body_.Append(" alt=\"", EscapedHtml(image.alternativeText), "\"");
    body_.Append("></img><br>\n");
}

void HtmlReport::PutSheet(std::string_view name)
{
    EndTable();
    body_.Append("<P style='page-break-before:always'>", EscapedHtml(name), "</P>\n");
}

CQvError HtmlReport::ReadBody(const fs::path& file, const std::function<void(std::string_view)>& take)
{
    // This changes the body for good, but only once: a second reading finds the table closed.
    EndTable();
    CQvError error = body_.Read(take, [&](std::size_t number) { return images_.Address(number, file); });
    // Also given after an error; both callers then drop what they have taken.
    take(pageEnd);
    return error;
}

CQvError HtmlReport::Save(const fs::path& file, const CQvReport::Saving& saving)
{
    std::string beginning = Head(title_);
    // If the test itself fails, the file counts as absent and a new page is begun.
    if (std::error_code ignored; saving.extend && fs::exists(file, ignored)) {
        if (CQvError error = ReadTextFile(file, beginning); error.IsError())
            return error.SetErrFileAndLine();
        beginning = BeginningOfExtended(beginning, title_);
    }
    ChecksummedFile page(file);
    if (CQvError error = page.Open(); error.IsError())
        return error.SetErrFileAndLine();
    // Before the body is written, because copying settles the places that the addresses are made
    // from. Pictures that failed come back as warnings, which are kept for the result and do not
    // stop the saving.
    CQvError outcome = images_.CopyBeside(file, saving);
    if (outcome.IsError())
        return outcome.SetErrFileAndLine();
    page.Write(beginning);
    if (CQvError error = ReadBody(file, [&](std::string_view piece) { page.Write(piece); }); error.IsError())
        return error.SetErrFileAndLine();
    outcome.Merge(page.Commit(saving.checksum ? ChecksumPlace::Html : ChecksumPlace::Nowhere));
    return outcome.SetErrFileAndLine();
}

Result<std::string> HtmlReport::Text()
{
    std::string text = Head(title_);
    // Without a file the addresses begin with "_pliki/", and no picture is copied.
    if (CQvError error = ReadBody({}, [&](std::string_view piece) { text += piece; }); error.IsError())
        return error.SetErrFileAndLine();
    return text;
}

} // namespace

std::unique_ptr<ReportOutput> MakeHtmlReport(std::string_view title)
{
    return std::make_unique<HtmlReport>(title);
}

} // namespace qv
