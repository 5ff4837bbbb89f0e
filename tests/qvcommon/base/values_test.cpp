/*
 * Pins down the edge cases of small value types: an array that grows on demand, a date and time
 * that may hold no value, map scales and two rounding functions. The tests share no state and
 * compare against literal results, so each can be read as a table of inputs and answers. For dates
 * the recurring question is what a missing or impossible part turns into: empty text, no value, or
 * no difference.
 */
#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/base/roundvalue.h"
#include "qvcommon/text/qvarray.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using namespace std::chrono_literals;

TEST(QvArray, GrowsAtAnyPlaceAndChecksWhatItRemoves)
{
    CQvArray<int> list = {1, 2};
    // Inserting at 4 into two elements fills places 2 and 3 with zeros. Place 5 is then just past
    // the end, so setting it lengthens the list by one.
    list.InsertAt(4, 5);
    list.SetAtGrow(5, 6);
    EXPECT_THAT(list, ElementsAre(1, 2, 0, 0, 5, 6));
    EXPECT_THROW(list.RemoveAt(6), std::invalid_argument);
    EXPECT_THROW(list.SetSize(-1), std::invalid_argument);
    list.RemoveAt(2);
    // The first removal moved the second zero down to place 2, so the same index takes it too.
    list.RemoveAt(2);
    // Source and target are the same list, so the elements must be read correctly although the
    // list grows meanwhile.
    list.Append(list);
    EXPECT_THAT(list, ElementsAre(1, 2, 5, 6, 1, 2, 5, 6));
    // Cut back to four, the list is 1, 2, 5, 6 in ascending order; before the cut, 5 stood at
    // places 2 and 6.
    list.SetSize(4);
    EXPECT_EQ(list.BSearch(5), 2);
    EXPECT_EQ(list.BSearch(4), -1);
    EXPECT_EQ(CQvArray<int>().BSearch(4), -1);
}

TEST(QvDateTime, ReadsWhatTheTextHolds)
{
    // An hour without minutes is dropped and the date stays. A year and month without a day keep
    // only the year, with zeros for the rest, and a time without a date gives nothing.
    for (const auto& [text, written] :
         std::initializer_list<std::pair<const char*, const char*>>{{"2024-05-06", "2024-05-06"},
                                                                    {"2024-05-06 13:45", "2024-05-06 13:45:00"},
                                                                    {"2024-05-06 13", "2024-05-06"},
                                                                    {"2024-05", "2024-00-00"},
                                                                    {"2024-5-6x 1:2:3", "2024-05-06 01:02:03"},
                                                                    {"12:30", ""},
                                                                    {"", ""}})
        EXPECT_EQ(CQvDateTime(text).ToText(), written) << text;
    EXPECT_EQ(CQvDateTime("2024-05-06 13:45:30.25").SQLEqStr(), "={ts'2024-05-06 13:45:30.250'}");
    // The text brings its own operator, because in SQL a comparison with `= NULL` is never true.
    EXPECT_EQ(CQvDateTime().SQLEqStr(), " IS NULL");
    EXPECT_EQ(CQvDateTime().SetDate("06.05.2024", CQvDateTime::FormatType::DayFirst), CQvDateTime(2024, 5, 6));
    // The date held before must not survive a text that lacks its day.
    EXPECT_TRUE(CQvDateTime(2024, 5, 6).SetDate("2024-05", CQvDateTime::FormatType::YearFirst).IsNull());
}

TEST(QvDateTime, TodayInAFormOfTheCallersOwn)
{
    const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    const std::string day = std::to_string(now.GetDay()), year = std::to_string(now.GetYear());
    const auto today = [](std::string_view pattern) {
        return CQvDateTime::GetCurrentDate(CQvDateTime::FormatType::DayFirst, pattern);
    };
    // The numbers are used up in the order day, month, year. `%%` uses none, and the fourth
    // conversion finds none left and prints nothing. With the year 2024, `%06hi` gives 002024.
    EXPECT_EQ(today("%3hi/100%% of %02hi, %06hi; %i"), std::string(3 - day.size(), ' ') + day + "/100% of " +
                                                           CQvDateTime::GetCurrentDate().substr(5, 2) + ", 00" + year +
                                                           "; ");
    EXPECT_EQ(today(""), today("%02hi-%02hi-%04hi"));
}

TEST(QvDateTime, NothingComparesWithNoValue)
{
    const CQvDateTime none, day(2024, 5, 6);
    // Even two missing values are unequal, so `!(a < b)` does not imply `a >= b` once a value may
    // be missing.
    EXPECT_FALSE(none == none || none < none || none >= none || none < day || day < none);
    EXPECT_TRUE(CQvDateTime(day).SetEndOfDay() < CQvDateTime(2024, 5, 7));
}

TEST(QvDateTime, CountsThroughTheCalendar)
{
    const CQvDateTime march(2024, 3, 1), february(2024, 2, 28);
    // 2024 is a leap year, so 29 February lies between the two days.
    EXPECT_EQ(march - february, 48h);
    EXPECT_EQ(february + 48h, march);
    EXPECT_EQ(march - 1s, CQvDateTime(2024, 2, 29, 23, 59, 59));
    EXPECT_EQ(CQvDateTime(1899, 12, 29, 6) - 12h, CQvDateTime(1899, 12, 28, 18));
    EXPECT_EQ(march - CQvDateTime(2024, 13, 1), std::nullopt);
    EXPECT_EQ(march - CQvDateTime(2024, 2, 29, 24), std::nullopt) << "the day ends before 24 o'clock";
    // A missing date gives a difference of zero, whereas an impossible one, such as month 13,
    // gives no difference.
    EXPECT_EQ(march - CQvDateTime(), 0s);
    EXPECT_TRUE((CQvDateTime(9999, 12, 31) + 24h).IsNull());
}

TEST(QvScale, TextsAndBack)
{
    EXPECT_EQ(CQvScale::GetScaleStr(CQvBaseScale::Scale1000), "1:1 000");
    EXPECT_EQ(CQvScale::GetScaleStr(CQvBaseScale::Scale1000000), "1:1 000 000");
    EXPECT_EQ(CQvScale::GetScaleDenomStr(CQvBaseScale::Scale250), "250");
    EXPECT_EQ(CQvScale::GetScaleStr(CQvBaseScale::QvScales(3)), "");
    // Reading takes no space between the thousands, so "1:1 000" as written by GetScaleStr does
    // not read back.
    EXPECT_EQ(CQvScale::GetScaleEnum("1:1000"), CQvBaseScale::Scale1000);
    EXPECT_EQ(CQvScale::GetScaleEnum("1:1 000"), CQvBaseScale::ScaleNone);
}

TEST(RoundValue, HalvesGoUp)
{
    EXPECT_EQ(RoundValue(2.5, 0), 3);
    EXPECT_EQ(RoundValue(-2.5, 0), -2);
    // The second argument counts decimal places to the left of the point: 1250 is 12.5 hundreds,
    // which becomes 13 hundreds.
    EXPECT_EQ(RoundValue(1250, 2), 1300);
    EXPECT_EQ(RoundValue(1234, 2), 1200);
    EXPECT_NEAR(RoundValue(0.125, -2), 0.12, 1e-12);
}

TEST(RoundValue, TheFiguresOfATableAddUp)
{
    // Value and correction are rounded separately and then subtracted: 10.13 - 0.00 here, 10.13 -
    // 0.01 in the next line. Rounding the difference 10.122 instead would give 10.12, and the
    // printed figures would not add up.
    EXPECT_DOUBLE_EQ(GMValueWithCorrection(10.126, 0.004, -2), 10.13);
    EXPECT_DOUBLE_EQ(GMValueWithCorrection(10.126, 0.006, -2), 10.12);
    EXPECT_DOUBLE_EQ(GMValueWithCorrection(10.126, qv::NotSet, -2), 10.13);
    EXPECT_DOUBLE_EQ(GMValueWithCorrection(10.126, 0.004, GMNoRounding), 10.122);
}
