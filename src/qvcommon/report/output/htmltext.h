// Texts of the program as they stand in a page.
#pragma once

#include <string>
#include <string_view>

namespace qv {

// Line ends become breaks.
std::string EscapedHtml(std::string_view text);

} // namespace qv
