// The numbered messages of the coordinate systems.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

namespace qv {

// The text of that number, each "%s" replaced by the next part.
std::string UcsText(int number, std::initializer_list<std::string_view> parts = {});

} // namespace qv
