// The numbered texts of the image library.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <source_location>
#include <string_view>

namespace qv {

const char* ImageText(int number);

// A failure with one of the texts, its path filled in, and the reason as explanation.
CQvError ImageError(int text, const std::filesystem::path& path = {}, std::string_view reason = {},
                    std::source_location where = std::source_location::current());

namespace imagetext {

inline constexpr int CannotLoad = 1000;
inline constexpr int NotSupported = 1001;
inline constexpr int CannotStart = 1002;
inline constexpr int CannotSave = 1003;
inline constexpr int CannotStamp = 1004;

} // namespace imagetext

} // namespace qv
