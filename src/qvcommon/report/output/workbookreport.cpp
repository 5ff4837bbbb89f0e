// Reports as workbooks: not possible yet, and the user is told so.
#include "qvcommon/report/output/reportoutput.h"
#include "qvcommon/text/codepage.h"

namespace qv {

namespace {

class MissingWorkbook : public ReportOutput
{
    void Table(CQvReport::TableStyle, std::string_view, CQvReport::HAllign) override {}
    void Row(CQvReport::Color) override {}
    void Cell(std::string_view, const CQvReport::CellForm&) override {}
    void PutText(std::string_view, const CQvReport::TextForm&) override {}
    void PutImage(const ReportImage&) override {}
    void PutSheet(std::string_view) override {}
    void PageBreak() override {}
    CQvError Save(const std::filesystem::path&, const CQvReport::Saving&) override
    {
        return CQvError("Zapis do arkusza nie jest jeszcze możliwy."_pl);
    }
    Result<std::string> Text() override { return Save({}, {}); }
};

} // namespace

std::unique_ptr<ReportOutput> MakeWorkbookReport(CQvReport::Style)
{
    return std::make_unique<MissingWorkbook>();
}

} // namespace qv
