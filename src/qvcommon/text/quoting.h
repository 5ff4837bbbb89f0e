// Marks of protection around and inside texts: quotes, backslashes, names for files.
#pragma once

#include <string>
#include <string_view>

std::string StrReplaceChar(std::string_view text, char character, char replacement);
std::string StrRemoveChar(std::string_view text, char character);

// In double quotes, with every double quote inside doubled.
std::string QuotStr(std::string_view text);
// Drops the first and the last character, whatever they are, and makes doubled quotes single.
std::string UnQuotStr(std::string_view text);

// Puts a backslash before every backslash and delimiter; UnEscapeDelimiterStr takes them away again.
std::string EscapeDelimiterStr(std::string_view text, char delim);
std::string UnEscapeDelimiterStr(std::string_view text, char delim);

// A name that a file can have everywhere, made from any text: what is not allowed becomes "_".
std::string Convert2FileName(std::string_view text);

// A text as it stands in a script: in single quotes, or NULL when empty; SQLEqStr compares with it.
// A statement that the program runs itself gets its values bound instead.
std::string SQLStr(std::string_view text);
std::string SQLEqStr(std::string_view text);
