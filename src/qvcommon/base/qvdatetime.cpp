/*
 * Keeps a date and time as plain fields and converts them to and from text, SQL and seconds.
 * Constructors and setters take numbers as they come; IsValid judges them, and the arithmetic asks
 * it before ToSeconds places the fields on the calendar. Null is a state of its own, which output,
 * comparison and difference each treat in their own way. No time zone is kept, so sums and
 * differences know nothing of clock changes.
 */
#include "qvcommon/base/qvdatetime.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/valuetests.h"

#include <QDateTime>

#include <algorithm>
#include <limits>
#include <tuple>

namespace {

int LeadingInt(std::string_view text)
{
    using Limits = std::numeric_limits<int>;
    return static_cast<int>(std::clamp<long long>(qv::LeadingInteger(text), Limits::min(), Limits::max()));
}

// Removes the text up to a separator from the rest and returns it; without a separator all of the rest.
std::string_view CutAt(std::optional<std::string_view>& rest, std::string_view separators)
{
    const std::string_view text = rest.value_or(std::string_view());
    const std::size_t at = text.find_first_of(separators);
    rest = at == std::string_view::npos ? std::nullopt : std::optional(text.substr(at + 1));
    return text.substr(0, at);
}

// Digit by digit, since a product of doubles can fall just below the whole number.
std::uint32_t Nanoseconds(std::string_view decimals)
{
    std::uint32_t result = 0;
    bool ended = false;
    for (std::size_t i = 0; i < 9; ++i) {
        // From the first character that is no digit, the remaining places count as zeros: "5"
        // gives 500'000'000 and "12x9" gives 120'000'000.
        ended = ended || i >= decimals.size() || !qv::IsDigit(decimals[i]);
        result = result * 10 + (ended ? 0 : static_cast<std::uint32_t>(decimals[i] - '0'));
    }
    return result;
}

// Fills the places of a pattern as printf would, but never reads more numbers than there are.
std::string DateText(std::string_view pattern, std::initializer_list<int> numbers)
{
    std::string text;
    const auto* number = numbers.begin();
    for (std::size_t place; (place = pattern.find('%')) != std::string_view::npos;) {
        text += pattern.substr(0, place);
        pattern.remove_prefix(place + 1);
        // Finds the letter that ends the place; the width and an h lie before it. A place for
        // which no number is left is dropped.
        const std::size_t end = std::min(pattern.find_first_of("diu%"), pattern.size());
        if (pattern.starts_with('%')) {
            text += '%';
        } else if (number != numbers.end()) {
            std::string digits = qv::FormatPadded(*number++, LeadingInt(pattern));
            if (!pattern.starts_with('0'))
                std::ranges::fill(digits.begin(), std::ranges::find_if(digits, [](char c) { return c != '0'; }), ' ');
            text += digits;
        }
        pattern.remove_prefix(std::min(end + 1, pattern.size()));
    }
    return text.append(pattern);
}

constexpr std::string_view yearFirst = "%04hi-%02hi-%02hi";
constexpr std::string_view dayFirst = "%02hi-%02hi-%04hi";

} // namespace

CQvDateTime::CQvDateTime(int year, int month, int day, int hour, int minute, int second, std::uint32_t fraction)
    : year_(year), month_(month), day_(day), hour_(hour), minute_(minute), second_(second), fraction_(fraction),
      null_(false)
{
}

// A missing hyphen or first colon ends the reading and leaves the later fields at their defaults.
// Text without a hyphen stays null; "2024-03" keeps only the year, since the month needs a hyphen
// behind it, and "2024-03-05 14" keeps the date but not the hour.
CQvDateTime::CQvDateTime(std::string_view text)
{
    std::optional<std::string_view> rest = text;
    const std::string_view year = CutAt(rest, "-");
    if (!rest)
        return;
    null_ = false;
    year_ = LeadingInt(year);
    const std::string_view month = CutAt(rest, "-");
    if (!rest)
        return;
    month_ = LeadingInt(month);
    day_ = LeadingInt(CutAt(rest, " "));
    const std::string_view hour = CutAt(rest, ":");
    if (!rest)
        return;
    hour_ = LeadingInt(hour);
    minute_ = LeadingInt(CutAt(rest, ":"));
    second_ = LeadingInt(CutAt(rest, "."));
    fraction_ = Nanoseconds(rest.value_or(std::string_view()));
}

bool CQvDateTime::IsValid() const
{
    const auto within = [](int value, int first, int last) { return value >= first && value <= last; };
    return !null_ && within(year_, 100, 9999) && within(day_, 1, qv::DaysInMonth(year_, month_)) &&
           within(hour_, 0, 23) && within(minute_, 0, 59) && within(second_, 0, 59);
}

CQvDateTime& CQvDateTime::SetBeginOfDay()
{
    hour_ = minute_ = second_ = 0;
    fraction_ = 0;
    return *this;
}

// Sets the last nanosecond of the day, so that a comparison with <= takes in the whole day. A null
// value stays null.
CQvDateTime& CQvDateTime::SetEndOfDay()
{
    hour_ = 23;
    minute_ = second_ = 59;
    fraction_ = 999'999'999;
    return *this;
}

CQvDateTime& CQvDateTime::SetSeconds(int second)
{
    second_ = second;
    fraction_ = 0;
    return *this;
}

CQvDateTime& CQvDateTime::SetCurrentDateTime()
{
    const QDateTime now = QDateTime::currentDateTime();
    const QDate date = now.date();
    const QTime time = now.time();
    return *this = CQvDateTime(date.year(), date.month(), date.day(), time.hour(), time.minute(), time.second());
}

// Takes dots and hyphens alike; text with fewer than two separators makes the value null. The
// order comes from type alone: "05.03.2024" is 5 March only when the day is first. A time held
// before is not kept.
CQvDateTime& CQvDateTime::SetDate(std::string_view text, FormatType type)
{
    std::optional<std::string_view> rest = text;
    const int first = LeadingInt(CutAt(rest, ".-"));
    const int second = LeadingInt(CutAt(rest, ".-"));
    if (!rest)
        return *this = CQvDateTime();
    const int third = LeadingInt(*rest);
    return *this =
               type == FormatType::YearFirst ? CQvDateTime(first, second, third) : CQvDateTime(third, second, first);
}

std::string CQvDateTime::TimeText() const
{
    return qv::FormatPadded(hour_, 2) + ':' + qv::FormatPadded(minute_, 2) + ':' + qv::FormatPadded(second_, 2);
}

// At midnight the time is left out, so the text is just "2024-03-05"; the fraction is neither
// written nor looked at.
std::string CQvDateTime::ToText() const
{
    if (null_)
        return {};
    const std::string date = DateText(yearFirst, {year_, month_, day_});
    return hour_ == 0 && minute_ == 0 && second_ == 0 ? date : date + ' ' + TimeText();
}

// Writes an ODBC timestamp literal. The fraction is cut to milliseconds, not rounded: the
// 999'999'999 of SetEndOfDay becomes .999, where rounding would need a fourth digit.
std::string CQvDateTime::SQLStr() const
{
    if (null_)
        return "NULL";
    return "{ts'" + DateText(yearFirst, {year_, month_, day_}) + ' ' + TimeText() + '.' +
           qv::FormatPadded(fraction_ / 1'000'000, 3) + "'}";
}

// In SQL nothing equals NULL, so a null value needs IS NULL to find its rows.
std::string CQvDateTime::SQLEqStr() const
{
    return null_ ? " IS NULL" : '=' + SQLStr();
}

// With a null on either side <, <=, > and >= are all false, so nulls must be kept out of anything
// sorted by this order.
std::partial_ordering operator<=>(const CQvDateTime& a, const CQvDateTime& b)
{
    if (a.null_ || b.null_)
        return std::partial_ordering::unordered;
    const auto fields = [](const CQvDateTime& time) {
        return std::tie(time.year_, time.month_, time.day_, time.hour_, time.minute_, time.second_, time.fraction_);
    };
    return fields(a) <=> fields(b);
}

// Needs a valid date, which both operators test first. The fraction is left out.
std::chrono::sys_seconds CQvDateTime::ToSeconds() const
{
    using namespace std::chrono;
    return sys_days(year(year_) / month_ / day_) + hours(hour_) + minutes(minute_) + seconds(second_);
}

CQvDateTime operator+(const CQvDateTime& time, std::chrono::seconds span)
{
    using namespace std::chrono;
    constexpr seconds longest = days(3'615'897); // the years 100 to 9999
    // The span is limited before the addition, which could otherwise overflow.
    if (!time.IsValid() || span > longest || span < -longest)
        return {};
    const sys_seconds sum = time.ToSeconds() + span;
    // Seconds before 1970 are negative, hence floor: 1969-12-31 23:00 is -3600 and must give day
    // -1 with the clock at 23:00, not day 0 with a negative clock.
    const sys_days day = floor<days>(sum);
    const year_month_day date(day);
    const hh_mm_ss clock(sum - day);
    const CQvDateTime result(int(date.year()), int(unsigned(date.month())), int(unsigned(date.day())),
                             int(clock.hours().count()), int(clock.minutes().count()), int(clock.seconds().count()));
    return result.IsValid() ? result : CQvDateTime();
}

std::optional<std::chrono::seconds> operator-(const CQvDateTime& a, const CQvDateTime& b)
{
    // Null is tested first, because it is invalid too: it gives 0, while an impossible date gives
    // no answer.
    if (a.null_ || b.null_)
        return std::chrono::seconds(0);
    if (!a.IsValid() || !b.IsValid())
        return std::nullopt;
    return a.ToSeconds() - b.ToSeconds();
}

// A pattern of the caller's own must have its places in the order of type, because DateText fills
// them from left to right.
std::string CQvDateTime::GetCurrentDate(FormatType type, std::string_view pattern)
{
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    if (type == FormatType::DayFirst)
        return DateText(pattern.empty() ? dayFirst : pattern, {now.day_, now.month_, now.year_});
    return DateText(pattern.empty() ? yearFirst : pattern, {now.year_, now.month_, now.day_});
}

// Gives the time of day as text, such as "14:30:05", and not a count.
std::string CQvDateTime::GetTickCount()
{
    return CQvDateTime().SetCurrentDateTime().TimeText();
}

// Unlike ToText, it writes the time at midnight too.
std::string CQvDateTime::GetCurrentDateTime()
{
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime(); // once, so that midnight cannot fall between
    return DateText(yearFirst, {now.year_, now.month_, now.day_}) + ' ' + now.TimeText();
}
