// How windows hand their reports to the user. Dialogs let the user choose between "Na drukarkę" and "Do pliku":
//
//     const auto target = qv::ChooseReportTarget(toFile_, document.GetPath().replace_filename("Wykaz"), this);
//     if (!target)
//         return; // nothing was chosen
//     CQvReport report("Wykaz", target->style);
//     report.Table(); ...
//     if (qv::FinishReport(report, *target))
//         accept();
#pragma once

#include "qvcommon/report/qvreport.h"

#include <QString>

#include <filesystem>
#include <optional>

class QWidget;

namespace qv {

enum class ReportOutlet
{
    Viewer, // "Na drukarkę": a window from which it can be printed and saved
    File    // "Do pliku"
};

struct ReportTarget
{
    ReportOutlet outlet = ReportOutlet::Viewer;
    CQvReport::Style style = CQvReport::Style::Html;
    std::filesystem::path file = {}; // of the outlet File
};

// Asks for the file and its kind when there is to be one; nothing when the user gives up. `proposed` is a folder, or
// a file with its name.
std::optional<ReportTarget> ChooseReportTarget(ReportOutlet outlet, const std::filesystem::path& proposed,
                                               QWidget* parent = nullptr);

// Writes the report and, in the viewer, shows it. Failures are told to the user here; then the answer is false and a
// file that was there before is as it was.
bool FinishReport(CQvReport& report, const ReportTarget& target, const CQvReport::Saving& saving);
bool FinishReport(CQvReport& report, const ReportTarget& target = {});

// Shows a page that was written in another way. A page made with NewReportFile is removed when its window closes.
bool ShowReport(const std::filesystem::path& file);

} // namespace qv
