// What the readers and writers of the small files beside a raster share.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <source_location>
#include <string>
#include <vector>

namespace qv {

// The file beside the raster, in whatever letter case it is written.
std::filesystem::path FindBeside(const std::filesystem::path& raster, const char* extension);
// What other programs look for beside a picture of that name: ".pgw" for "map.png".
std::string WorldFileExtension(const std::filesystem::path& raster);
// Centres hand out "map.png" with "map.pgw": all that are there, the one that holds first.
std::vector<std::filesystem::path> FindWorldFiles(const std::filesystem::path& raster);
CQvError UnusableGeoreference(const std::filesystem::path& file, std::string_view reason,
                              std::source_location where = std::source_location::current());

} // namespace qv
