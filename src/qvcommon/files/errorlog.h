// How the common library reports an error that no caller is there to take: into the error log and, when the program
// has a window, to the user.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <functional>
#include <string>

namespace qv {

struct ErrorReporting
{
    std::function<void(const CQvError&)> show; // without it an error is only logged
    std::filesystem::path logFile;             // empty: no log
    std::function<std::string()> recordHead;   // a line above every record, the current operator for instance
};

// Set once, before other threads run.
void SetErrorReporting(ErrorReporting reporting);

// Adds a record to the log, when there is one.
CQvError WriteToErrorLogFile(const CQvError& error);
void ShowError(const CQvError& error);

} // namespace qv
