// Where the user's settings stand that no window keeps under a name of its own.
#pragma once

#include <string_view>

namespace qv {
inline constexpr std::string_view SettingsSection = "Settings";
}
