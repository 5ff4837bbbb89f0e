// How text files name the program that made them.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

class CGDatabase;

namespace qv {

// The first line of a reading log: program, release, date and time. `officeIndex`: the documentation centre, 0 for
// none.
std::string ReleaseLine(int officeIndex);
// The head of a report, ending in an empty line. `extra` stands behind the first line and brings its own line ends.
std::string FormatReportHeader(const CGDatabase& database, const std::filesystem::path& jobFile,
                               std::string_view title = {}, std::string_view extra = {});

} // namespace qv
