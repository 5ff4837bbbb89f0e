#pragma once

#include <string_view>

// Whether a text fits a pattern in which "_" stands for any one character and "%" for any run of them, as in the
// LIKE of SQL. Letters must agree in case.
bool MatchWildStr(std::string_view text, std::string_view pattern);
