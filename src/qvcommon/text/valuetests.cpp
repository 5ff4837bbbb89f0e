/*
 * Checks texts from their shape, mostly by cutting them at a separator and testing the parts. A
 * missing part is read as an empty text, which DigitsValue turns into -1, so that the range checks
 * for dates and times refuse it without a case of their own. The parcel tests build on each other:
 * identifier and parcel number both end in the slash number.
 */
#include "qvcommon/text/valuetests.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>

namespace {

// Cuts the text at the separator; the second part is missing without one.
struct TwoParts
{
    // A separator at the very end gives a second part that is present but empty. That is why "12"
    // is a slash number and "12/" is not.
    TwoParts(std::string_view text, char separator)
    {
        const std::size_t at = text.find(separator);
        first = text.substr(0, at);
        if (at != std::string_view::npos)
            second = text.substr(at + 1);
    }
    std::string_view first;
    std::optional<std::string_view> second;
};

// The value of a text of digits, -1 for any other text or a number too long to be part of a date.
int DigitsValue(std::string_view text)
{
    if (text.empty() || !IsDigitsOnly(text))
        return -1;
    const std::optional<long long> value = qv::ParseInteger(text);
    // The limit also keeps the conversion to int from losing anything.
    return value && *value <= 9999 ? static_cast<int>(*value) : -1;
}

// Unlike IsDigitsOnly, this refuses an empty text.
bool IsDigitRun(std::string_view text, std::size_t longest)
{
    return !text.empty() && text.size() <= longest && IsDigitsOnly(text);
}

} // namespace

bool IsDigitsOnly(std::string_view text)
{
    return std::ranges::all_of(text, qv::IsDigit);
}

bool IsIntegerText(std::string_view text)
{
    text = StrTrimLeftChar(text, ' ');
    // Only one sign is taken off; a second one fails the test for digits.
    if (text.starts_with('+') || text.starts_with('-'))
        text.remove_prefix(1);
    return IsDigitsOnly(text);
}

bool IsNumberText(std::string_view text)
{
    const std::optional<qv::NumberShape> shape = qv::ReadNumberShape(text);
    return shape && shape->digitCount > 0;
}

std::string NormalizeNumberText(std::string_view text)
{
    text = StrTrimLeftChar(text, ' ');
    std::string result;
    // What has been kept so far: an exponent needs a digit before it, and neither a point nor a
    // second exponent may follow it. "12a.5e+3" becomes "12.5e+3".
    bool digits = false, point = false, exponent = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char character = text[i];
        const bool sign = character == '+' || character == '-';
        if (qv::IsDigit(character)) {
            digits = true;
            result += character;
        } else if (sign && i == 0) {
            result += character;
        } else if (character == '.' && !point && !exponent) {
            point = true;
            // The step to the next character stands last in the condition, so that it happens only
            // for a letter that can begin an exponent. If neither a sign nor a digit follows, both
            // characters are dropped: "12ex3" becomes "123".
            result += character;
        } else if ((character == 'e' || character == 'E') && digits && !exponent && ++i < text.size()) {
            // The sign behind an exponent goes or stays together with it.
            if (text[i] != '+' && text[i] != '-' && !qv::IsDigit(text[i]))
                continue;
            exponent = true;
            result.append({character, text[i]});
        }
    }
    return result;
}

int qv::DaysInMonth(int year, int month)
{
    constexpr std::array days = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    // Also catches the -1 of DigitsValue; with 0 days in the month, IsCalendarDate accepts no day.
    if (month < 1 || month > 12)
        return 0;
    return month == 2 && IsLeapYear(year) ? 29 : days[static_cast<std::size_t>(month - 1)];
}

bool qv::IsCalendarDate(std::string_view text, int firstYear, int lastYear)
{
    const TwoParts year(text, '-');
    // The rest behind the second dash is taken whole as the day, so a third dash makes it no
    // number. "2024-2-29" passes, "2023-2-29" fails at 28 days.
    const TwoParts month(year.second.value_or(std::string_view()), '-');
    const int yearValue = DigitsValue(year.first);
    const int day = DigitsValue(month.second.value_or(std::string_view()));
    return yearValue >= firstYear && yearValue <= lastYear && day >= 1 &&
           day <= DaysInMonth(yearValue, DigitsValue(month.first));
}

bool IsDateText(std::string_view text)
{
    return qv::IsCalendarDate(text, 1800, 2100);
}

std::optional<std::string> DateTextToIso(std::string_view text)
{
    // The first separator found is used for both cuts, so "5.3-2020" with two kinds gives nothing.
    const std::size_t separatorAt = text.find_first_of("-./");
    if (separatorAt == std::string_view::npos)
        return std::nullopt;
    const TwoParts day(text, text[separatorAt]);
    const TwoParts month(*day.second, text[separatorAt]);
    if (!month.second)
        return std::nullopt;
    std::string iso;
    // The parts are joined as written, without leading zeros: "5.3.2020" becomes "2020-3-5".
    for (const std::string_view part : {*month.second, month.first, day.first}) {
        if (part.empty() || !IsDigitsOnly(part))
            return std::nullopt;
        iso.append(iso.empty() ? "" : "-").append(part);
    }
    return iso;
}

bool IsTimeText(std::string_view text)
{
    const TwoParts hours(text, ':');
    const TwoParts minutes(hours.second.value_or(std::string_view()), ':');
    const int hour = DigitsValue(hours.first);
    const int minute = DigitsValue(minutes.first);
    const std::string_view seconds = minutes.second.value_or(std::string_view());
    // The seconds cannot be left out: "12:30" fails here.
    return hour >= 0 && hour <= 23 && minute >= 0 && minute <= 59 && !seconds.empty() && IsDigitsOnly(seconds);
}

bool IsSlashNumberText(std::string_view text)
{
    auto [first, second] = TwoParts(text, '/');
    const bool firstMarked = first.ends_with('L');
    // Takes off one character if the mark is there, none otherwise.
    first.remove_suffix(firstMarked);
    if (!second)
        return IsDigitRun(first, 9);
    const bool secondMarked = second->ends_with('L');
    second->remove_suffix(secondMarked);
    return IsDigitRun(first, 9) && IsDigitRun(*second, 6) && !(firstMarked && secondMarked);
}

bool CheckParcelNumberText(std::string_view text)
{
    const TwoParts parts(text, '.');
    // "12/3.4" is cut into the slash number "12/3" and the run "4"; a point with nothing behind it
    // fails.
    return IsSlashNumberText(parts.first) && (!parts.second || IsDigitRun(*parts.second, 6));
}

bool CheckParcelIdentifier(std::string_view text, std::string_view kind)
{
    if (kind != "DZE")
        return true;
    // The unit and its kind come first, mostly with the precinct: "146501_8.0001."
    if (text.size() < 10 || !IsDigitsOnly(text.substr(0, 6)) || text[6] != '_' || text[8] != '.')
        return false;
    text.remove_prefix(9);
    constexpr std::size_t precinctDigits = 4;
    // "0001.12/3" loses its precinct and leaves "12/3"; a text without a precinct goes on as it
    // is.
    if (text.find('.') == precinctDigits && IsDigitsOnly(text.substr(0, precinctDigits)))
        text.remove_prefix(precinctDigits + 1);
    if (!text.starts_with('A'))
        return IsSlashNumberText(text);
    const TwoParts sheet(text, '.');
    // A sheet may stand before the parcel: "AR_5.12/3" is judged by "12/3".
    return text.starts_with("AR_") && sheet.second && IsSlashNumberText(*sheet.second);
}
