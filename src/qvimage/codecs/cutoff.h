// Picture files that end too early, because a copy was interrupted for instance. Many readers fill the missing rows of
// a map with grey and say nothing.
#pragma once

#include <string_view>

namespace qv {

// JPEG, GIF and plain bitmap files; the readers of the other formats notice it themselves.
bool IsCutOff(std::string_view bytes);

} // namespace qv
