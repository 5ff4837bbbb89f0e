// Reads a file of any size in blocks.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <functional>
#include <string_view>

namespace qv {

CQvError ReadInBlocks(const std::filesystem::path& path, const std::function<void(std::string_view)>& take);

} // namespace qv
