// Texts in drawings have codes for special letters and, in longer ones, for their form.
#pragma once

#include <string>
#include <string_view>

namespace qv {

// From one line to the next, in heights of the text.
inline constexpr double DxfLineSpacing = 5.0 / 3;

// As people read it. Paragraphs are divided by "|"; only the long form knows them.
std::string PlainDxfText(std::string_view text, bool isLongForm);
std::string EncodeDxfText(std::string_view text);

} // namespace qv
