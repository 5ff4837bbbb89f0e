/*
 * Collects entries about computed points in memory and adds them to an HTML file named after the
 * job and the day. The path is settled at construction, StartReportEntry opens an entry, and Save,
 * which the destructor calls too, writes what has gathered and begins an empty report.
 */
#include "gui/shell/services/methodreport.h"

#include "core/reports/filehead.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QDate>

using namespace Qt::StringLiterals;

namespace {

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

// For a job file with the stem "Las" on 5 March the name ends in "Las 05.03." and the year.
// Without a jobs folder the report goes beside the job file.
std::filesystem::path ReportOfToday(const CTesseraDoc& document)
{
    const std::filesystem::path& file = document.GetPath();
    const QString day = QDate::currentDate().toString(u"dd.MM.yyyy"_s);
    const std::filesystem::path& jobs = document.GetSettings().jobsFolder;
    return (jobs.empty() ? file.parent_path() : jobs) /
           qv::PathFromQt(u"Raport z metod kartowania - %1 %2.html"_s.arg(qv::PathToQt(file.stem()), day));
}

} // namespace

CGMethodCommon::CGMethodCommon(const CTesseraDoc& document)
    : document_(document), path_(ReportOfToday(document)), report_(NewReport())
{
}

CGMethodCommon::~CGMethodCommon()
{
    DisplayError(Save());
}

CQvReport& CGMethodCommon::StartReportEntry()
{
    // The heading is for the first entry of a new file; an entry still in memory or a file on disk
    // means that something stands above.
    if (isReported_ || Exists(path_)) {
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
    // The flag is cleared at once, so the Save of the destructor writes nothing when no entry was
    // started after an explicit Save.
    if (!std::exchange(isReported_, false))
        return {};
    // Other windows write there, too.
    CQvError error = report_.GetResult(path_, {.checksum = true, .extend = Exists(path_)});
    report_ = NewReport();
    return error.SetErrFileAndLine();
}
