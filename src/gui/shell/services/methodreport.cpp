#include "gui/shell/services/methodreport.h"

#include "core/reports/filehead.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QDate>

#include <memory>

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

std::filesystem::path ReportOf(const CTesseraDoc& document)
{
    const std::filesystem::path& file = document.GetPath();
    const QString job = file.empty() ? ToQt(document.GetName()) : qv::PathToQt(file.stem());
    const QString day = QDate::currentDate().toString(u"dd.MM.yyyy"_s);
    const std::filesystem::path& jobs = document.GetSettings().jobsFolder;
    return (jobs.empty() ? file.parent_path() : jobs) /
           qv::PathFromQt(u"Raport z metod kartowania - %1 %2.html"_s.arg(job, day));
}

// Another job may have left its report under this name.
std::filesystem::path OwnName(const CTesseraDoc& document)
{
    return qv::FindFreeName(ReportOf(document), Exists);
}

CQvError Move(const std::filesystem::path& report, const std::filesystem::path& place)
{
    if (!Exists(report))
        return {}; // nothing was computed
    std::error_code failure;
    std::filesystem::rename(report, place, failure);
    if (failure) { // another disk
        failure.clear();
        std::filesystem::copy_file(report, place, failure);
        if (!failure)
            std::filesystem::remove(report, failure);
    }
    return failure ? CQvError::Warning("Raport z metod kartowania tej roboty pozostał w pliku:\n"_pl +
                                       qv::TextFromPath(report))
                   : CQvError();
}

// Before it has a name the job lies nowhere, and its report among those of the job that was open before.
struct NamelessReport
{
    std::filesystem::path file;
    std::shared_ptr<QObject> untilNextJob;
};

const std::filesystem::path& ReportOfNameless(CTesseraDoc& document)
{
    auto& [file, untilNextJob] = document.OfJob<NamelessReport>();
    if (!untilNextJob) {
        file = OwnName(document);
        untilNextJob = std::make_shared<QObject>();
        QObject::connect(
            &document, &CTesseraDoc::jobFileUsed, untilNextJob.get(),
            [&document, file] { DisplayError(Move(file, OwnName(document))); }, Qt::SingleShotConnection);
    }
    return file;
}

} // namespace

CGMethodCommon::CGMethodCommon(CTesseraDoc& document) : document_(document), report_(NewReport())
{
    QObject::connect(&document, &CTesseraDoc::aboutToReplaceJob, &untilNextJob_, [this] { DisplayError(Save()); });
}

CGMethodCommon::~CGMethodCommon()
{
    DisplayError(Save());
}

std::filesystem::path CGMethodCommon::GetReportPath() const
{
    return document_.GetPath().empty() ? ReportOfNameless(document_) : ReportOf(document_);
}

CQvReport& CGMethodCommon::StartReportEntry()
{
    if (isReported_ || Exists(GetReportPath())) {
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
    const std::filesystem::path file = GetReportPath();
    // Other windows write there, too.
    CQvError error = report_.GetResult(file, {.checksum = true, .extend = Exists(file)});
    report_ = NewReport();
    return error.SetErrFileAndLine();
}
