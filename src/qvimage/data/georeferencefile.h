// What the readers and writers of the small files beside a raster share.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <source_location>

namespace qv {

// The file beside the raster, in whatever letter case it is written.
std::filesystem::path FindBeside(const std::filesystem::path& raster, const char* extension);
CQvError UnusableGeoreference(const std::filesystem::path& file, std::string_view reason,
                              std::source_location where = std::source_location::current());

} // namespace qv
