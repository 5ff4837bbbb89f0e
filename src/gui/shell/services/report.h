// Shows the reports of computations to the user.
#pragma once

#include "qvcommon/base/result.h"

#include <filesystem>

namespace qv {

// An empty HTML file for a report that the user did not ask to keep; it goes when the program ends.
Result<std::filesystem::path> NewReportFile();

// Opens the HTML file in the user's browser and does not wait. When that fails, the user is told where the file is.
void ShowReport(const std::filesystem::path& file);

} // namespace qv
