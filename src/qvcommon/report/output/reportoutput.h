// What a kind of report makes of the calls of CQvReport.
#pragma once

#include "qvcommon/report/qvreport.h"

namespace qv {

struct ReportImage
{
    std::filesystem::path source;
    std::string name;
    std::string alternativeText;
};

class ReportOutput
{
public:
    virtual ~ReportOutput() = default;

    virtual void Table(CQvReport::TableStyle style, std::string_view caption, CQvReport::HAllign captionAllign) = 0;
    virtual void Row(CQvReport::Color colour) = 0;
    virtual void Cell(std::string_view text, const CQvReport::CellForm& form) = 0;
    virtual void PutText(std::string_view text, const CQvReport::TextForm& form) = 0;
    virtual void PutImage(const ReportImage& image) = 0;
    virtual void PutSheet(std::string_view name) = 0;
    virtual void PageBreak() = 0;

    // Both may be asked for several times; the report takes nothing more afterwards.
    virtual CQvError Save(const std::filesystem::path& file, const CQvReport::Saving& saving) = 0;
    virtual Result<std::string> Text() = 0;
};

std::unique_ptr<ReportOutput> MakeHtmlReport(std::string_view title);
std::unique_ptr<ReportOutput> MakeTextReport(std::string_view title, CQvReport::Style style);
std::unique_ptr<ReportOutput> MakeWorkbookReport(CQvReport::Style style);

} // namespace qv
