/*
 * Takes a finished report to the user, either as a page in a viewer or as a file of the user's
 * choice. ChooseReportTarget settles the outlet, style and file; FinishReport writes the report
 * there and, for the viewer, passes the page to ShowReport.
 */
#include "gui/shell/services/report.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/files/processes.h"
#include "qvcommon/report/reportfolder.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/kit/open.h"
#include "qvcontrols/kit/program.h"
#include "qvimage/codecs/stamping.h"

using namespace Qt::StringLiterals;

std::optional<qv::ReportTarget> qv::ChooseReportTarget(ReportOutlet outlet, const std::filesystem::path& proposed,
                                                       QWidget* parent)
{
    // The viewer needs no question: the default target has the Html style and no file, and
    // `proposed` is not used.
    if (outlet == ReportOutlet::Viewer)
        return ReportTarget{};
    const std::optional<QvReportFile> answer = QvSelectReportFile(proposed, parent);
    if (!answer)
        return std::nullopt;
    return ReportTarget{outlet, answer->style, answer->file};
}

bool qv::FinishReport(CQvReport& report, const ReportTarget& target, const CQvReport::Saving& saving)
{
    const bool isShown = target.outlet == ReportOutlet::Viewer;
    // The viewer gets a newly made file, and making it can fail; a chosen file is taken as it is.
    const auto [file, noFile] = isShown ? NewReportFile() : Result(target.file);
    ReportImages images;
    CQvReport::Saving withImages = saving;
    // Image tools given by the caller take precedence. The local ones are lent by pointer, so they
    // must live until GetResult is done.
    if (!withImages.imageTools)
        withImages.imageTools = &images;
    // If no file could be made, writing is skipped and that error is the one reported.
    const CQvError error =
        noFile.IsError() ? noFile : Beside([&, &place = file] { return report.GetResult(place, withImages); });
    DisplayError(error);
    return !error.IsError() && (!isShown || ShowReport(file));
}

bool qv::FinishReport(CQvReport& report, const ReportTarget& target)
{
    // Without explicit saving options, a checksum is asked for in files that the user keeps, not
    // in pages for the viewer.
    return FinishReport(report, target, {.checksum = target.outlet == ReportOutlet::File});
}

bool qv::ShowReport(const std::filesystem::path& file)
{
    // With no viewer set, or one that does not start, the page is opened by OpenLocalFile instead.
    const std::filesystem::path& viewer = Program().reportViewer;
    // The viewer removes only what NewReportFile made.
    if (!viewer.empty() && !ExecuteCommand(viewer, {u"-u"_s, PathToQt(file)}, QvWait::No).IsError())
        return true;
    const CQvError error = OpenLocalFile(file);
    DisplayError(error);
    return !error.IsError();
}
