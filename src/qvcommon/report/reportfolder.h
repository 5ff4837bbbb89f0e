// Where reports lie that the user looks at and did not ask to keep: each in a folder of its own that only the user may
// enter. The window that shows a report removes it, so it may outlive the program that made it.
#pragma once

#include "qvcommon/base/result.h"

#include <filesystem>

namespace qv {

// The path of an HTML file that does not exist yet, in a new folder.
Result<std::filesystem::path> NewReportFile();

// Saves a report under another name, with its pictures.
CQvError CopyReport(const std::filesystem::path& source, const std::filesystem::path& target);

// Removes the file and its pictures. Refuses whatever NewReportFile did not make.
CQvError RemoveReport(const std::filesystem::path& file);

} // namespace qv
