// Text files as other programs of this system expect them: CR LF in the file, LF alone in memory.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/files/safefile.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace qv {

CQvError ReadTextFile(const std::filesystem::path& path, std::string& text);
CQvError WriteTextFile(const std::filesystem::path& path, std::string_view text, Backup backup = Backup::None);

// Lone carriage returns stay.
void DropCarriageReturns(std::string& text);
std::string WithCarriageReturns(std::string_view text);

} // namespace qv
