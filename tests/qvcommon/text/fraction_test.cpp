/*
 * Checks the wide integers, the fractions read from written shares, the scrambling of texts and
 * passwords, and the lookup in token tables. Fractions are compared through Written, which turns a
 * refusal into text as well, so one table form serves good and bad input.
 */
#include "qvcommon/text/fraction.h"
#include "qvcommon/text/qvtoken.h"
#include "qvcommon/text/scrambling.h"

#include <gtest/gtest.h>

namespace {

std::string Written(const std::optional<CQvUlamek>& fraction)
{
    // Comparing the written form keeps 6/8 apart from 3/4, which a comparison by value could not.
    return fraction ? fraction->numerator.ToString() + "/" + fraction->denominator.ToString() : "refused";
}

} // namespace

TEST(LongInt, DividesAndWrites)
{
    // The dividend is 2^127 - 1, the largest signed value, and the divisor 2^64 + 13 does not fit
    // into 64 bits. The quotient is 2^63 - 7.
    const CLongInt<128> large("170141183460469231731687303715884105727", 10);
    const auto [quotient, remainder] = large.DivMod(CLongInt<128>("18446744073709551629", 10));
    EXPECT_EQ(quotient * CLongInt<128>("18446744073709551629", 10) + remainder, large);
    EXPECT_EQ(quotient.ToString(), "9223372036854775801");
    // Division cuts towards zero and the remainder takes the sign of the dividend: -7 = 2 * -3 -
    // 1.
    EXPECT_EQ(CLongInt<128>(-7).DivMod(2).quotient, -3);
    EXPECT_EQ(CLongInt<128>(-7).DivMod(2).remainder, -1);
    // With false the bits count as unsigned, so 2^128 - 1 divided by 2^128 - 2 gives 1, where
    // signed division would give 0.
    EXPECT_EQ(CLongInt<128>(-1).DivMod(CLongInt<128>(-2), false).quotient, 1);
    EXPECT_EQ(CLongInt<128>(-255).ToString(16), std::string(30, 'F') + "01");
    // Spaces around the sign are skipped, both cases of z count 35, and reading stops at the
    // exclamation mark: 35 * 36 + 35 = 1295.
    EXPECT_EQ(CLongInt<256>(" - zZ!", 36).ToString(), "-1295");
    EXPECT_THROW((void)large.DivMod(0), std::domain_error);
}

TEST(Fraction, ReadsShares)
{
    // A plain share keeps its terms, as 6/8 does, while percentages and decimals come out reduced.
    // Z or two adjoining brackets multiply, repeated division goes from the left, and an empty
    // text means the whole.
    for (const auto& [text, value] :
         std::initializer_list<std::pair<const char*, const char*>>{{"3/8", "3/8"},
                                                                    {"6/8", "6/8"},
                                                                    {"75%", "3/4"},
                                                                    {"0.125", "1/8"},
                                                                    {"0.12345678901", "12345678901/100000000000"},
                                                                    {"1/2Z1/3", "1/6"},
                                                                    {"(1/2) z (1/3)", "1/6"},
                                                                    {"(1/2)(1/3)", "1/6"},
                                                                    {"(1/2)Z3", "3/2"},
                                                                    {"5", "5/1"},
                                                                    {"", "1/1"},
                                                                    {"-1/2", "-1/2"},
                                                                    {"1/0.5", "2/1"},
                                                                    {"1/2/3", "1/6"},
                                                                    {"12.5%", "1/8"},
                                                                    {".5", "1/2"}})
        EXPECT_EQ(Written(CQvUlamek::ParseUlamek(text)), value) << text;
    // The text must be used up to its end, brackets must pair, and no denominator may be zero.
    for (const char* text : {"50%x", "abc", "5/0", "0.5/0", "1/(1/2", "1/", "/2", "1 2", "1/2)", "-", "."})
        EXPECT_EQ(Written(CQvUlamek::ParseUlamek(text)), "refused") << text;
    // Deep nesting must end in a refusal, not in an exhausted stack.
    EXPECT_EQ(Written(CQvUlamek::ParseUlamek(std::string(100'000, '('))), "refused");
    EXPECT_EQ(Written(CQvUlamek::ParseUlamek("1/" + std::string(40, '9'))), "refused");
    const std::string large(30, '9');
    // The product would have 60 digits; a result that is too large is refused instead of wrapping
    // round.
    EXPECT_EQ(Written(CQvUlamek::ParseUlamek(large + "/1Z" + large)), "refused");
}

TEST(Fraction, IsReduced)
{
    EXPECT_EQ(Written(CQvUlamek{10, 4}.SkrocUlamek()), "5/2");
    EXPECT_EQ(Written(CQvUlamek{0, 5}.SkrocUlamek()), "0/1");
    EXPECT_EQ(Written(CQvUlamek{-7, 7}.SkrocUlamek()), "-1/1");
    EXPECT_EQ(Written(CQvUlamek{2, 3}.SkrocUlamek(2)), "1/2");
    // With a limit the denominator becomes 8 and the numerator follows: -7 * 8 / 9 is about -6.2,
    // giving -6/8, which is not reduced further.
    EXPECT_EQ(Written(CQvUlamek{-7, 9}.SkrocUlamek(8)), "-6/8");
}

TEST(Scrambling, ThereAndBack)
{
    std::string all;
    for (int i = 1; i < 256; ++i)
        all += static_cast<char>(i);
    for (const std::string& text : {std::string(), std::string("Ala'"), all + all, std::string(300, 'x')})
        for (const std::uint8_t key : {0, 39, 200}) {
            const std::string coded = StrEncrypt(text, key);
            // Coded text must hold neither a zero byte nor an apostrophe, whatever the key. The
            // set is given with its length because it begins with the zero byte.
            EXPECT_EQ(coded.find_first_of(std::string_view("\0'", 2)), std::string::npos);
            EXPECT_EQ(StrDecrypt(coded, key), text);
        }
    EXPECT_EQ(StrEncrypt("", 7).size(), 2U);
    // Coded text that is empty, cut short or malformed is refused instead of yielding a wrong
    // text.
    for (const char* bad : {"", "a\1\4", "a\1"})
        EXPECT_EQ(StrDecrypt(bad, 0), std::nullopt);
    // 31 bytes is the longest password that is taken, and even that must fit into 50 characters
    // when coded.
    for (const std::string& password : {std::string(), std::string("secret"), std::string(31, '\xFF')}) {
        EXPECT_EQ(DecryptPassword(*EncryptPassword(password, 90), 90), password);
        EXPECT_LE(EncryptPassword(password, 90)->size(), 50U);
    }
    EXPECT_EQ(EncryptPassword(std::string(32, 'x'), 90), std::nullopt);
    // 1 + 2 + 255 + 10 = 268, which leaves 12 in a byte.
    EXPECT_EQ(CalculateMask(std::array<std::uint8_t, 3>{1, 2, 255}, 10), 12);
}

TEST(QvToken, FindsTheFirst)
{
    const CQvToken table[] = {{"ABC", 5}, {"abc", 6}, {"x", 6}};
    // Case is ignored, so the first entry wins over the exact match after it. Among equal values
    // the first index is returned as well.
    EXPECT_EQ(CQvToken::FindStr(table, "abc"), 0);
    EXPECT_EQ(CQvToken::FindVal(table, 6), 1);
    EXPECT_EQ(CQvToken::FindVal({}, 5), -1);
}
