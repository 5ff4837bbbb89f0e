#include "qvcommon/base/checkvalue.h"
#include "qvcommon/base/identification.h"
#include "qvcommon/text/codepage.h"

#include <gtest/gtest.h>

using Numbers = CQvIdentificationNumber4Subject;

TEST(Identification, CheckDigits)
{
    for (const char* nip : {"1234563218", "123-456-32-18", "123-45-63-218"})
        EXPECT_TRUE(Numbers::CheckNIP(nip)) << nip;
    // The weighted sum of the last one leaves 10, for which there is no digit.
    for (const char* nip : {"1234563217", "123-45-632-18", "123456321", "1234563218 ", "1000000800"})
        EXPECT_FALSE(Numbers::CheckNIP(nip)) << nip;
    EXPECT_TRUE(Numbers::CheckREGON("123456785"));
    EXPECT_TRUE(Numbers::CheckREGON("12345678512347"));
    EXPECT_FALSE(Numbers::CheckREGON("12345678512346"));
    EXPECT_FALSE(Numbers::CheckREGON("12345678612342")); // the long sum fits, that of the body does not
    EXPECT_TRUE(Numbers::CheckPESEL("44051401359"));
    EXPECT_FALSE(Numbers::CheckPESEL("44051401358"));
    EXPECT_EQ(Numbers::GetPESELGender("44051401359"), PersonMale);
    EXPECT_EQ(Numbers::GetPESELGender("xxxxxxxxx0x"), PersonFemale);
    EXPECT_EQ(Numbers::GetPESELGender("4405140135"), std::nullopt);
}

TEST(Identification, LandRegisters)
{
    for (const auto& [number, fault] :
         std::initializer_list<std::pair<const char*, QvKwFault>>{{"WA1M/00000123/2", KwValid},
                                                                  {"WA1M/00000123", KwWrongLength},
                                                                  {"Wa1M/00000123/2", KwWrongCourtCode},
                                                                  {"QA1M/00000123/2", KwWrongCourtCode},
                                                                  {"WA1M/0000O123/2", KwWrongRegisterNumber},
                                                                  {"WA1M-00000123/2", KwSlashMissing},
                                                                  {"WA1M/00000123-2", KwSlashMissing},
                                                                  {"WA1M/00000123/X", KwWrongCheckDigit},
                                                                  {"WA1M/00000123/3", KwWrongCheckDigit}})
        EXPECT_EQ(Numbers::CheckNKW(number), fault) << number;

    EXPECT_EQ(Numbers::GetElNKW("123", "WA1M").value, "WA1M/00000123/2");
    EXPECT_EQ(Numbers::GetElNKW("WA1M/00000123/2").value, "WA1M/00000123/2");
    for (const auto& [number, court, code] :
         std::initializer_list<std::tuple<const char*, const char*, int>>{{"", "WA1M", 1},
                                                                          {"WA1M/00000123/2", "KR1P", 1},
                                                                          {"123456789", "WA1M", 41},
                                                                          {"123", "", 40},
                                                                          {"123", "WAM1", 40},
                                                                          {"12a", "WA1M", 41},
                                                                          {"WA1M/00000123/3", "", 43}})
        EXPECT_EQ(Numbers::GetElNKW(number, court).error.GetCode(), code) << number;
    EXPECT_EQ(Numbers::GetElNKW("123", "WAM1").error.GetMessage(), "Nieprawidłowy format kodu sądu (WAM1)!"_pl);
}

namespace {

struct Case
{
    ValueType type;
    std::vector<const char*> good;
    std::vector<const char*> bad;
};

const Case cases[] = {
    {ValueLong,
     {"2147483648", " 12 ", "-5", "", "  "},
     {"2147483649", "00000000001", "1.0", "1e5", "-", "+ ", ". ", "1 2"}},
    {ValueShort, {"32768", "-1"}, {"32769", "100000"}},
    {ValueByte, {"255", "+7"}, {"256", "-1"}},
    {ValueBit, {"0", "1"}, {"2", "01"}},
    {ValueULongLong, {"18446744073709551615"}, {"18446744073709551616", "-1"}},
    {ValueDigits, {"-1234567890"}, {"12345678901"}},
    {ValueDouble, {"1e5", ".5", "5.", "-1.5E-3"}, {"1,5", "1e", "abc"}},
    {ValueDateTime,
     {"2000-02-29", "2024-02-29 12:30", "2024-2-9  12:30:15.5 ", "2024-01-01 :", "2024-01-01 23:59:"},
     {"1900-02-29", "2023-02-29", "2024-01-01 24:00", "2024-01-01 12:60", "2024-01-01 12:30:60", "2024-01-01 12",
      "2024-01-01 12:30:1.2.3", "0-01-01", "2024-01", "2024-01-01x"}},
    {ValueDate, {"2024-02-29 "}, {"2024-02-29 12:30"}},
    {ValueHex, {"0123456789aB"}, {"0123456789a", "0123456789ag"}},
    {ValuePESEL, {" 44051401359 ", ""}, {"44051401358"}},
    {ValueKW, {"WA1M/00000123/2"}, {"123"}},
    {ValueType(21), {}, {"", "1"}},
};

} // namespace

TEST(CheckValue, KnowsEveryKind)
{
    for (const Case& c : cases) {
        for (const char* text : c.good)
            EXPECT_TRUE(CheckValueStr(text, c.type)) << c.type << ": " << text;
        for (const char* text : c.bad)
            EXPECT_FALSE(CheckValueStr(text, c.type)) << c.type << ": " << text;
    }
}

TEST(CheckValue, KeepsLimits)
{
    EXPECT_FALSE(CheckValueStr(" ", ValueLong, {.required = true}));
    EXPECT_TRUE(CheckValueStr("12", ValueLong, {.minimum = "9", .maximum = "12.0"}));
    EXPECT_FALSE(CheckValueStr("12", ValueDouble, {.maximum = "11.9"}));
    EXPECT_FALSE(CheckValueStr("1e999", ValueDouble, {.maximum = "11.9"}));
    EXPECT_FALSE(CheckValueStr("-1e999", ValueDouble, {.minimum = "0"}));
    EXPECT_TRUE(CheckValueStr("1e-999", ValueDouble, {.minimum = "0", .maximum = "11.9"}));
    EXPECT_FALSE(CheckValueStr("2024-05-06", ValueDate, {.maximum = "2024-05-05"}));
    EXPECT_FALSE(CheckValueStr("", ValueDecimalText, {.minimum = "1"}));
    EXPECT_TRUE(CheckValueStr("5 m", ValueDecimalText, {.minimum = "1"}));
    EXPECT_TRUE(CheckValueStr(" abc ", ValueString, {.maxLength = 3}));
    EXPECT_FALSE(CheckValueStr("abcd", ValueString, {.maxLength = 3}));
}
