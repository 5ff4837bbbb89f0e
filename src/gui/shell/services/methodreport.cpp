#include "gui/shell/services/methodreport.h"

#include "core/reports/filehead.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QDate>

using namespace Qt::StringLiterals;

namespace {

std::filesystem::path PathFor(const CTesseraDoc& document)
{
    const QString job = document.GetPath().empty() ? ToQt(document.GetName()) : qv::PathToQt(document.GetPath().stem());
    const QString day = QDate::currentDate().toString(u"dd.MM.yyyy"_s);
    const std::filesystem::path& jobs = document.GetSettings().jobsFolder;
    const std::filesystem::path folder = jobs.empty() ? document.GetPath().parent_path() : jobs;
    return folder / qv::PathFromQt(u"Raport z metod kartowania - %1 %2.html"_s.arg(job, day));
}

// A folder that cannot be read counts as empty; writing tells what is wrong with it.
bool Exists(const std::filesystem::path& file)
{
    std::error_code ignored;
    return std::filesystem::exists(file, ignored);
}

CQvReport NewReport()
{
    return CQvReport("Raport z metod kartowania");
}

} // namespace

CGMethodCommon::CGMethodCommon(const CTesseraDoc& document)
    : document_(document), path_(PathFor(document)), isExtended_(Exists(path_)), report_(NewReport())
{
}

CGMethodCommon::~CGMethodCommon()
{
    DisplayError(Save());
}

CQvReport& CGMethodCommon::StartReportEntry()
{
    if (isExtended_ || isReported_) {
        report_.PutText("");
        report_.PutText(std::string(88, '-'), {.style = CQvReport::Bold});
        report_.PutText("");
    } else {
        report_.PutText(qv::FormatReportHeader(document_.Database(), document_.GetPath()));
    }
    isReported_ = true;
    return report_;
}

CQvError CGMethodCommon::Save()
{
    if (!std::exchange(isReported_, false))
        return {};
    const CQvError error = report_.GetResult(path_, {.checksum = true, .extend = isExtended_});
    isExtended_ |= !error.IsError();
    report_ = NewReport();
    return CQvError(error).SetErrFileAndLine();
}
