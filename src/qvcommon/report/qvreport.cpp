/*
 * Passes the calls that build a report on to an output chosen once, in the constructor, by the
 * style. On the way it evens out what the outputs would otherwise each have to handle: carriage
 * returns in texts of cells and paragraphs, and the figures of real numbers. The output gathers
 * the pieces in the order of the calls, and GetResult either saves them to a file or returns the
 * text.
 */
#include "qvcommon/report/qvreport.h"

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/report/output/reportoutput.h"
#include "qvcommon/text/numbers.h"

#include <cmath>

namespace {

std::unique_ptr<qv::ReportOutput> MakeOutput(std::string_view title, CQvReport::Style style)
{
    switch (style) {
    case CQvReport::Style::Html:
        return qv::MakeHtmlReport(title);
    case CQvReport::Style::Text:
    case CQvReport::Style::Csv:
        return qv::MakeTextReport(title, style);
    case CQvReport::Style::Xls:
    case CQvReport::Style::Xlsx:
        return qv::MakeWorkbookReport(style);
    }
    // Reached only by a number outside the enumeration, which thus gives a page too.
    return qv::MakeHtmlReport(title);
}

// Texts out of data may hold the line ends of files; writing them as text would double their carriage returns.
template <typename Take>
void WithPlainLineEnds(std::string_view text, const Take& take)
{
    // Texts without carriage returns are passed on without a copy.
    if (text.find('\r') == std::string_view::npos)
        return take(text);
    std::string plain(text);
    qv::DropCarriageReturns(plain);
    take(plain);
}

// Halves go away from zero, so that a difference and its opposite show the same figures.
std::string FixedText(double value, int decimals)
{
    // The sign is put back after rounding, and only if a figure other than zero is left: with two
    // decimals -1.5 gives "-1.50", but -0.004 gives "0.00" and not "-0.00".
    std::string text = qv::FormatFixed(std::abs(value), decimals);
    const bool isZero = text.find_first_not_of("0.") == std::string::npos;
    return value < 0 && !isZero ? "-" + text : text;
}

} // namespace

CQvReport::CQvReport(std::string_view title, Style style) : style_(style), output_(MakeOutput(title, style)) {}
// Defaulted here and not in the header, because the unique_ptr needs the complete ReportOutput to
// delete it.
CQvReport::~CQvReport() = default;
CQvReport::CQvReport(CQvReport&&) noexcept = default;
CQvReport& CQvReport::operator=(CQvReport&&) noexcept = default;

void CQvReport::Table(TableStyle style, std::string_view caption, HAllign captionAllign)
{
    output_->Table(style, caption, captionAllign);
}

void CQvReport::Row(Color colour)
{
    output_->Row(colour);
}

void CQvReport::Cell(std::string_view text, const CellForm& form)
{
    WithPlainLineEnds(text, [&](std::string_view plain) { output_->Cell(plain, form); });
}

void CQvReport::Cell(double value, int decimals, const CellForm& form)
{
    constexpr int digitsOfDouble = 15;
    // The mark for a missing value is a bound: whatever reaches it shows as an empty cell. From 15
    // decimals on, a fixed form would show figures beyond the precision of a double, so the
    // general form is taken.
    if (value >= qv::NotSet)
        Cell(std::string_view(), form);
    else if (decimals >= digitsOfDouble)
        Cell(qv::FormatGeneral(value), form);
    else
        Cell(FixedText(value, decimals), form);
}

void CQvReport::PutText(std::string_view text, const TextForm& form)
{
    WithPlainLineEnds(text, [&](std::string_view plain) { output_->PutText(plain, form); });
}

void CQvReport::PutImage(const std::filesystem::path& source, std::string_view name, std::string_view alternativeText)
{
    output_->PutImage({source, std::string(name), std::string(alternativeText)});
}

void CQvReport::PutSheet(std::string_view name)
{
    output_->PutSheet(name);
}

void CQvReport::PageBreak()
{
    output_->PageBreak();
}

CQvError CQvReport::GetResult(const std::filesystem::path& file, const Saving& saving)
{
    return output_->Save(file, saving).SetErrFileAndLine();
}

qv::Result<std::string> CQvReport::GetResult()
{
    return output_->Text();
}
