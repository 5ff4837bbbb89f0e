// Texts in drawings have codes for special letters and, in longer ones, for their form.
#pragma once

#include <string>
#include <string_view>

namespace qv {

// As people read it. Paragraphs are divided by "|"; only the long form knows them.
std::string PlainDxfText(std::string_view text, bool isLongForm);
std::string EncodeDxfText(std::string_view text);

} // namespace qv
