// Transfers break off in the middle of a line, and a number that lacks its last digits looks like any other.
#pragma once

#include <string_view>

namespace qv {

// What stands behind the last line end, when other lines begin like it but go on further. Else nothing.
std::string_view UnfinishedLine(std::string_view text);
// The same for lists of coordinates, whose decimals may stand behind a comma.
std::string_view UnfinishedPoint(std::string_view text);

} // namespace qv
