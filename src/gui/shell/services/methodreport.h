// The day's report of survey methods. Every window that computes points adds its entries to one file for each job and
// day, in the folder of jobs:
//
//     CQvReport& report = methods_.StartReportEntry();     // methods_: a CGMethodCommon member of the window
//     report.PutText("Metoda biegunowa", {.style = CQvReport::Bold});
//     ...
//
// The entries are written when the window goes, or with Save.
#pragma once

#include "gui/shell/tesseradoc.h"
#include "qvcommon/report/qvreport.h"

#include <filesystem>

class CGMethodCommon
{
public:
    explicit CGMethodCommon(const CTesseraDoc& document);
    // Shows what went wrong with the file; nobody is left to be told otherwise.
    ~CGMethodCommon();
    CGMethodCommon(const CGMethodCommon&) = delete;
    CGMethodCommon& operator=(const CGMethodCommon&) = delete;

    // Stays the same while the window is open, whatever name the job gets meanwhile.
    const std::filesystem::path& GetReportPath() const { return path_; }

    // Puts the heading of the day, or a line below the entry before, and gives the report to write on.
    CQvReport& StartReportEntry();
    CQvReport& Report() { return report_; }

    // Does nothing without an entry.
    CQvError Save();

private:
    const CTesseraDoc& document_;
    const std::filesystem::path path_;
    bool isReported_ = false;
    CQvReport report_;
};
