/*
 * Runs tables of sample texts through the value checkers and compares each verdict with the
 * expected one. The checkers share one signature, so a single loop serves them and a new sample is
 * just another string in its row. Two further tests feed texts to the number cleaner and the date
 * converter, whose results are compared as text.
 */
#include "qvcommon/text/valuetests.h"

#include <gtest/gtest.h>

namespace {

struct Case
{
    const char* name;
    bool (*test)(std::string_view);
    std::vector<const char*> good;
    std::vector<const char*> bad;
};

// The parcel identifier checker takes a second argument, so its row wraps it in a lambda, which
// must stay without captures to convert to the plain function pointer in Case. The rows differ on
// unfinished input: the integer checker accepts "" and a lone "+", the number checker rejects
// both. In the date row 2000 is a leap year and 1900 is not, and the hour of twenty digits is too
// large for a 64-bit integer.
const Case cases[] = {
    {"integer", IsIntegerText, {" -12", "", "+"}, {"12 ", "1-", "1.0"}},
    {"number",
     IsNumberText,
     {"1.5e-3", " 2. ", ".5", "-7", "1E5"},
     {"1.2.3", "e5", "1e", "1e+", "1e5.3", "+", "+ ", ". ", "", "1 2", "- 1", "1,5"}},
    {"date",
     IsDateText,
     {"2000-02-29", "2100-12-31", "2020-1-5", "1800-01-01"},
     {"1900-02-29", "1799-01-01", "2020-13-01", "2020-00-01", "2020-04-31", "2020-01", "2020-01-01x", "-2020-01-01",
      ""}},
    {"time",
     IsTimeText,
     {"23:59:00", "12:30:75"},
     {"24:00:00", "12:60:00", "12:30", "12:30:", "99999999999999999999:00:00"}},
    {"slash number",
     IsSlashNumberText,
     {"123/4", "123L", "123/4L", "123L/4", "123456789/123456"},
     {"123L/4L", "1234567890", "12/1234567", "/4", "4/", "L", "", "1/2/3"}},
    {"parcel number", CheckParcelNumberText, {"123/4.5", "7"}, {"123/4.", "123.1234567", ".5", "1.2.3"}},
    {"parcel identifier",
     [](std::string_view text) { return CheckParcelIdentifier(text, "DZE"); },
     {"146501_8.123/4", "146501_8.AR_3.123/4", "146509_8.0001.123/4", "146509_8.0001.AR_3.123/4"},
     {"14650A_8.1", "146501_8.AR_3", "146501_8.AX_3.1", "146501_8.", "146501-8.1", "146501_8.0001.", "146501_8.001.1"}},
};

} // namespace

TEST(ValueTests, TellGoodTextsFromBad)
{
    // The name and the text go into the failure message, since the loop alone would not show which
    // sample failed.
    for (const Case& c : cases) {
        for (const char* text : c.good)
            EXPECT_TRUE(c.test(text)) << c.name << ": " << text;
        for (const char* text : c.bad)
            EXPECT_FALSE(c.test(text)) << c.name << ": " << text;
    }
    // With "BUD" in place of "DZE" even a text without any parcel structure passes.
    EXPECT_TRUE(CheckParcelIdentifier("anything", "BUD"));
}

TEST(ValueTests, NumbersAreCleanedWhileTheyAreTyped)
{
    // A comma is dropped, not turned into a point, so "-1,5x" gives "-15". The minus goes once a
    // letter stands before it, a second point is dropped, and an "e" survives in "12e+3" but not
    // in "1ex2e".
    for (const auto& [typed, cleaned] : std::initializer_list<std::pair<const char*, const char*>>{{"-1,5x", "-15"},
                                                                                                   {"a-1,5x", "15"},
                                                                                                   {"1.2.3", "1.23"},
                                                                                                   {"12e+3kg", "12e+3"},
                                                                                                   {"abc", ""},
                                                                                                   {" 1ex2e", "12"}})
        EXPECT_EQ(NormalizeNumberText(typed), cleaned) << typed;
}

TEST(ValueTests, DatesAreTurnedRound)
{
    // Day, month and year swap places but their digits are kept as typed, so no zeros are added to
    // "2021-3-5".
    EXPECT_EQ(DateTextToIso("5.3.2021"), "2021-3-5");
    EXPECT_EQ(DateTextToIso("05/03/2021"), "2021-03-05");
    // Mixed separators, a missing or empty part and a letter each give no date at all.
    for (const char* text : {"05.03-2021", "5.3", "x.3.2021", "5..2021", ""})
        EXPECT_EQ(DateTextToIso(text), std::nullopt) << text;
}
