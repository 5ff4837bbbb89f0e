// What the readers and writers of the small files beside a raster share.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <source_location>

namespace qv {

// The file beside the raster, in whatever letter case it is written.
std::filesystem::path FindBeside(const std::filesystem::path& raster, const char* extension);
// Centres hand out "map.png" with "map.pgw": the one that is there, else the one to be written.
std::filesystem::path FindWorldFile(const std::filesystem::path& raster);
CQvError UnusableGeoreference(const std::filesystem::path& file, std::string_view reason,
                              std::source_location where = std::source_location::current());

} // namespace qv
