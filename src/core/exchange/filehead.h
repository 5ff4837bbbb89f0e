// How text files name the program that made them.
#pragma once

#include <filesystem>
#include <string>

class CGCodeRegister;
class CGDatabase;

namespace qv {

// With the documentation centre that the register is set to.
std::string ProgramTitle(const CGCodeRegister& codeRegister);
// The first line of logs and reports: program, release, date and time.
std::string ReleaseLine(const CGCodeRegister& codeRegister);
std::string ReportHead(const CGDatabase& database, const std::filesystem::path& jobFile);

} // namespace qv
