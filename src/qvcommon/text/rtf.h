// Formatted texts as word processors exchange them, made into a page that the program can show.
#pragma once

#include <QString>

#include <string_view>

namespace qv {

// Paragraphs, bold, italic, underlined and size; pictures and tables of fonts are left out.
QString RtfToHtml(std::string_view rtf);

} // namespace qv
