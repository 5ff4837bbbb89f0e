// Numbers as text and back, always with a decimal point, whatever the locale of the process.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace qv {

// The shortest form with at most `digits` significant digits, as files hold it; may use an exponent.
std::string FormatGeneral(double value, int digits = 15);
// Exactly `decimals` decimals, rounded by GMRound and never written as "-0".
std::string FormatFixed(double value, int decimals);
// "1181.1" for "1181.10", "500" for "500.00".
std::string WithoutLastZeros(std::string number);
// With leading zeros up to `width` characters, the minus sign among them.
std::string FormatPadded(long long value, int width);

// The whole text as a number, blanks around it allowed; nothing else may follow.
std::optional<double> ParseReal(std::string_view text);
std::optional<long long> ParseInteger(std::string_view text);
// The text with a decimal point: the numeric keypad of a Polish keyboard has a comma, and some programs write one.
std::string WithPoint(std::string_view number);
// The number at the beginning of the text, 0 without one, as the older files were read.
double LeadingReal(std::string_view text);
long long LeadingInteger(std::string_view text);

} // namespace qv
