// A calendar date with a time of day, or no value. Nothing checks the fields: a date read from a text may lack
// its day or hold a month 0, and is written back as it was.
#pragma once

#include <chrono>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class CQvDateTime
{
public:
    enum class FormatType
    {
        YearFirst = 1,
        DayFirst = 2
    };

    CQvDateTime() = default; // no value
    CQvDateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, std::uint32_t fraction = 0);
    // Reads "2024-05-06", "2024-05-06 13:45" or "2024-05-06 13:45:30.25"; no value without a "-".
    explicit CQvDateTime(std::string_view text);

    int GetYear() const { return year_; }
    int GetMonth() const { return month_; }
    int GetDay() const { return day_; }
    int GetHour() const { return hour_; }
    int GetMinute() const { return minute_; }
    int GetSecond() const { return second_; }
    bool IsNull() const { return null_; }
    // True when the fields name a day and a time that exist.
    bool IsValid() const;

    // The fields stay.
    void SetNull(bool null = true) { null_ = null; }
    CQvDateTime& SetBeginOfDay();
    CQvDateTime& SetEndOfDay();
    CQvDateTime& SetSeconds(int second);
    CQvDateTime& SetCurrentDateTime();
    // A date alone, its three numbers separated by "." or "-"; no value when one is missing.
    CQvDateTime& SetDate(std::string_view text, FormatType type);

    // "2024-05-06", with " 13:45:30" behind it unless the time is midnight; empty without a value.
    std::string ToText() const;
    // For scripts that are written to a file; a statement that is run gets its values bound.
    std::string SQLStr() const;
    std::string SQLEqStr() const;

    // Without a value nothing is equal, smaller or greater.
    friend std::partial_ordering operator<=>(const CQvDateTime& a, const CQvDateTime& b);
    friend bool operator==(const CQvDateTime& a, const CQvDateTime& b) { return (a <=> b) == 0; }

    // Fractions of a second are dropped; a result outside the years 100 to 9999 is no value.
    friend CQvDateTime operator+(const CQvDateTime& time, std::chrono::seconds span);
    friend CQvDateTime operator-(const CQvDateTime& time, std::chrono::seconds span) { return time + -span; }
    // Zero when one side has no value, nothing when one side is no real date.
    friend std::optional<std::chrono::seconds> operator-(const CQvDateTime& a, const CQvDateTime& b);

    // The local date and time of the computer as texts. A pattern like "%02hi.%02hi.%04hi" takes the place of
    // "2024-05-06" and "06-05-2024"; the numbers fill it in the order of the type.
    static std::string GetCurrentDate(FormatType type = FormatType::YearFirst, std::string_view pattern = {});
    static std::string GetTickCount(); // the time of day, "13:45:30"
    static std::string GetCurrentDateTime();

private:
    std::chrono::sys_seconds ToSeconds() const;
    std::string TimeText() const;

    int year_ = 0;
    int month_ = 0;
    int day_ = 0;
    int hour_ = 0;
    int minute_ = 0;
    int second_ = 0;
    std::uint32_t fraction_ = 0;
    bool null_ = true;
};
