// Messages about files: the numbered text with its places filled in, and the system's own words for an error.
#pragma once

#include <filesystem>
#include <initializer_list>
#include <string>
#include <string_view>
#include <system_error>

namespace qv {

// Puts the values at "%1", "%2" ... of a text of the common library. What a value holds is never read as a place.
std::string FilledText(int number, std::initializer_list<std::string_view> values);
std::string FilledText(int number, const std::filesystem::path& path);

std::string SystemMessage(const std::error_code& error);

} // namespace qv
