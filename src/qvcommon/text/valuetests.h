// Tests whether a text is a number, a date, a time or a parcel number, and the small repairs made before them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// True for an empty text too.
bool IsDigitsOnly(std::string_view text);
// A sign and digits, blanks in front; passes without any digit, since an empty field is no wrong number.
bool IsIntegerText(std::string_view text);
// A decimal number with a point and perhaps an exponent, blanks around it.
bool IsNumberText(std::string_view text);
// Keeps the characters that can form a number, for entry fields that clean themselves while the user types.
std::string NormalizeNumberText(std::string_view text);

// A real day of the years 1800 to 2100, written year-month-day.
bool IsDateText(std::string_view text);
// Turns day, month, year (separated by "-", "." or "/") round; the result may still be no date.
std::optional<std::string> DateTextToIso(std::string_view text);
// Hours, minutes and seconds; the seconds may be any digits.
bool IsTimeText(std::string_view text);

// "123", "123/4"; one of the two numbers may end in "L".
bool IsSlashNumberText(std::string_view text);
// A slash number, perhaps with a point and one more number behind it.
bool CheckParcelNumberText(std::string_view text);
// Knows the identifiers of parcels, kind "DZE"; every other kind passes.
bool CheckParcelIdentifier(std::string_view text, std::string_view kind);

namespace qv {

constexpr bool IsLeapYear(int year)
{
    return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
}
// 0 for a number that is no month.
int DaysInMonth(int year, int month);
// Year-month-day, each written with any number of digits.
bool IsCalendarDate(std::string_view text, int firstYear, int lastYear);

} // namespace qv
