/*
 * Checks the conversion between code page bytes and Qt strings, on its own and against iconv, and
 * then the Polish comparison, the change of case and the number formatting that work on such
 * texts. The tests share no state and can run in any order.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"

#include <gtest/gtest.h>

#include <iconv.h>

TEST(CodePage, EveryByteComesBackFromQt)
{
    std::string all;
    for (int i = 0; i < 256; ++i)
        all += static_cast<char>(i);
    // The text holds the zero byte and the bytes that the code page leaves undefined, and these
    // must survive too.
    EXPECT_EQ(FromQt(ToQt(all)), all);
    EXPECT_FALSE(IsInCodePage(QString::fromUtf8("水")));
    // The second foreign character takes two UTF-16 units but must give a single question mark.
    EXPECT_EQ(FromQt(QString::fromUtf8("a水b🗺c")), "a?b?c");
}

TEST(CodePage, AgreesWithTheSystem)
{
    const iconv_t converter = iconv_open("UTF-8", "CP1250");
    ASSERT_NE(converter, reinterpret_cast<iconv_t>(-1));
    int defined = 0;
    for (int i = 1; i < 256; ++i) {
        // The zeroed array leaves a terminator after the few bytes that iconv writes, as fromUtf8
        // needs one. The loop starts at 1 because a zero byte would read as an empty text.
        char byte = static_cast<char>(i), utf8[8] = {};
        char *in = &byte, *out = utf8;
        std::size_t inLeft = 1, outLeft = sizeof utf8;
        if (iconv(converter, &in, &inLeft, &out, &outLeft) == static_cast<std::size_t>(-1))
            continue;
        ++defined;
        EXPECT_EQ(ToQt(std::string(1, byte)), QString::fromUtf8(utf8)) << i;
    }
    iconv_close(converter);
    // Of the 255 bytes tried, CP1250 leaves five undefined. The count also fails the test if iconv
    // refuses more than it should.
    EXPECT_EQ(defined, 250);
}

TEST(CodePage, LiteralIsConvertedByTheCompiler)
{
    EXPECT_STREQ("Zażółć gęślą jaźń €"_pl, "Za\xBF\xF3\xB3\xE6 g\xEA\x9Cl\xB9 ja\x9F\xF1 \x80");
}

TEST(Polish, OrderIgnoresCaseAndKnowsPolishLetters)
{
    // Neighbours in the order are paired: "ąb" follows "az" because ą is a letter of its own after
    // a, which decides before the second letter is seen.
    for (const auto& [smaller, greater] : {std::pair{"az"_pl, "ąb"_pl}, {"ąb"_pl, "B"_pl}, {"abc"_pl, "ABCD"_pl},
                                           {"Ż"_pl, "Ä"_pl}, {"9"_pl, "a"_pl}, {"ź"_pl, "ż"_pl}}) {
        EXPECT_TRUE(qv::ComparePolish(smaller, greater) < 0) << smaller << " " << greater;
        EXPECT_TRUE(qv::ComparePolish(greater, smaller) > 0) << smaller << " " << greater;
    }
    EXPECT_TRUE(qv::EqualNoCase("Żółć"_pl, "żÓŁĆ"_pl));
    EXPECT_EQ(qv::ToLower("ŚĄŻŹ÷"_pl), "śążź÷"_pl);
}

TEST(Numbers, FixedDecimalsRoundHalvesUp)
{
    EXPECT_EQ(qv::FormatFixed(0.125, 2), "0.13");
    // The double nearest to 1.005 lies slightly below it, so rounding its exact binary value would
    // give 1.00.
    EXPECT_EQ(qv::FormatFixed(1.005, 2), "1.01");
    EXPECT_EQ(qv::FormatFixed(2.5, 0), "3");
    EXPECT_EQ(qv::FormatFixed(-0.001, 2), "0.00");
    EXPECT_EQ(qv::FormatFixed(5600000.125, 2), "5600000.13");
    // 301 digits, the point and two decimals make 304 characters.
    EXPECT_EQ(qv::FormatFixed(1e300, 2).size(), 304U);
    EXPECT_EQ(qv::ParseReal(qv::FormatFixed(5600000.1234567, 15)), 5600000.1234567);
}

TEST(Numbers, ReadingTakesTheWholeTextOrNothing)
{
    EXPECT_EQ(qv::ParseReal(" +1.5e1 "), 15);
    for (const char* bad : {"", " ", "1,5", "1.5x", "+-1", "nan", "inf", "1e999"})
        EXPECT_EQ(qv::ParseReal(bad), std::nullopt) << bad;
    EXPECT_EQ(qv::LeadingInteger("05x"), 5);
    EXPECT_EQ(qv::FormatGeneral(0.1 + 0.2), "0.3");
}
