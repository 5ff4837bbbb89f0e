// Texts of the program (code page 1250) to and from UTF-8.
#pragma once

#include <string>
#include <string_view>

std::string EncodeToUTF8(std::string_view text);
// Characters that the code page lacks, and bytes that are no UTF-8, become "?".
std::string DecodeFromUTF8(std::string_view text);
// Of a file that should be in the code page: many editors save it as UTF-8 all the same. The first letters that the two
// write differently tell.
std::string DecodeTextFile(std::string content);
