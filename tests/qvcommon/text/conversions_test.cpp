/*
 * Checks conversions between ways of writing the same value, namely Roman numbers, GUIDs,
 * hexadecimal numbers and UTF-8, together with the wildcard matching. Most tests pair the accepted
 * forms with those that are refused, replaced or passed through unchanged.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/guid.h"
#include "qvcommon/text/roman.h"
#include "qvcommon/text/utf8.h"
#include "qvcommon/text/wildcard.h"

#include <gmock/gmock.h>

TEST(Roman, ThereAndBack)
{
    // ASSERT stops at the first wrong number instead of reporting thousands.
    for (int number = 1; number < 4000; ++number)
        ASSERT_EQ(RomanNumber2Int(*Int2RomanNumber(number)), number);
    EXPECT_EQ(Int2RomanNumber(1990), "MCMXC");
    EXPECT_EQ(Int2RomanNumber(0), "");
    EXPECT_EQ(Int2RomanNumber(4000), std::nullopt);
    // Reading is wider than writing in that it takes IIII, but lower case is refused.
    EXPECT_EQ(RomanNumber2Int("IIII"), 4);
    EXPECT_EQ(RomanNumber2Int("mcm"), std::nullopt);
}

TEST(Wildcard, RunsMayTakeMore)
{
    // In "abcbc" the first "bc" leaves text over, so the run for % must grow from "a" to "abc"
    // before the pattern fits.
    for (const auto& [text, pattern] : std::initializer_list<std::pair<const char*, const char*>>{{"abc", "a_c"},
                                                                                                  {"abc", "a%"},
                                                                                                  {"", "%"},
                                                                                                  {"", "%%"},
                                                                                                  {"abcbc", "%bc"},
                                                                                                  {"aXbXc", "a%X%c"},
                                                                                                  {"aab", "%a_"}})
        EXPECT_TRUE(MatchWildStr(text, pattern)) << text << " " << pattern;
    // The whole text must fit, case counts, and the single b of "ab" cannot serve both letters of
    // "%b%b".
    for (const auto& [text, pattern] : std::initializer_list<std::pair<const char*, const char*>>{
             {"abc", "%b"}, {"abc", "ab"}, {"", "_"}, {"abc", "A%"}, {"ab", "a_b"}, {"abc", ""}, {"ab", "%b%b"}})
        EXPECT_FALSE(MatchWildStr(text, pattern)) << text << " " << pattern;
}

TEST(Guid, Forms)
{
    EXPECT_THAT(CQvGUID::GetUuid(), testing::MatchesRegex("[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}"));
    EXPECT_THAT(CQvGUID::CreateNewGUID(), testing::MatchesRegex("[0-9A-F]{32}"));
    // The first three groups have their bytes reversed, 00112233 becoming 33221100, while the last
    // eight bytes keep their order.
    const std::string memoryOrder = "33221100554477668899AABBCCDDEEFF";
    EXPECT_EQ(CQvGUID::ADGUID2QvGUID("{00112233-4455-6677-8899-AABBCCDDEEFF}"), memoryOrder);
    EXPECT_EQ(CQvGUID::ADGUID2QvGUID(memoryOrder), memoryOrder);
    // A text that is no GUID comes back as it was.
    EXPECT_EQ(CQvGUID::ADGUID2QvGUID("{1-2}"), "{1-2}");

    // The first 16 digits make the upper half, 255, and the other 16 the lower half. More than 128
    // bits are refused, not cut.
    EXPECT_EQ(HexStr2Int128("00000000000000FFfffffffffffffffe"), (QvInt128{255, ~0ULL - 1}));
    EXPECT_EQ(HexStr2Int128("ff"), (QvInt128{0, 255}));
    for (const char* bad : {"xyz", "ffx", "1ffffffffffffffffffffffffffffffff"})
        EXPECT_EQ(HexStr2Int128(bad), std::nullopt) << bad;
}

TEST(Utf8, ThereAndBack)
{
    EXPECT_EQ(EncodeToUTF8("Łąka €"_pl), "Łąka €");
    // A character without a place in the code page becomes one question mark, although it takes
    // three bytes in UTF-8. A byte that is not valid UTF-8 becomes one as well.
    EXPECT_EQ(DecodeFromUTF8("Łąka 水"), "Łąka ?"_pl);
    EXPECT_EQ(DecodeFromUTF8("a\xFF"), "a?");
}

TEST(Utf8, FilesTellThemselvesWhatTheyAreWrittenIn)
{
    EXPECT_EQ(DecodeTextFile("#_UKŁAD=1\nłąka 水"), "#_UKŁAD=1\nłąka ?"_pl);
    // The literal is split because the a would otherwise be read as another hexadecimal digit of
    // the escape before it.
    EXPECT_EQ(DecodeTextFile("\xEF\xBB\xBF"
                             "a"),
              "a");
    // Ó and Ł are the bytes D3 A3, also a well-formed UTF-8 pair, so validity alone cannot decide
    // the encoding.
    EXPECT_EQ(DecodeTextFile("PÓŁNOC"_pl), "PÓŁNOC"_pl); // its bytes could be UTF-8
}
