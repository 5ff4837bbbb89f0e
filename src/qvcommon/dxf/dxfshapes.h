// The shapes of the font "qv.shx", which line types of maps are made with. Files name them by number.
#pragma once

#include <optional>
#include <string_view>

namespace qv {

inline constexpr const char* QvShapeFont = "qv.shx";

} // namespace qv

// Empty for a number that the font lacks.
std::string_view GetShxShapeName(int number);
std::optional<int> GetShxShapeNumber(std::string_view name);
