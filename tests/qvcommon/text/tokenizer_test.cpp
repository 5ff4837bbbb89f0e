/*
 * Checks each way of splitting a text into fields: plain, quoted, escaped and by a set of
 * delimiters. The helper All calls one of them on a fresh tokenizer until no token is left, so
 * each expected list also shows where the splitting ends.
 */
#include "qvcommon/text/tokenizer.h"

#include <functional>
#include <gmock/gmock.h>

using qv::Tokenizer;
using testing::ElementsAre;

namespace {

// The limit ends a splitting that would never end.
template <typename Next>
std::vector<std::string> All(std::string_view text, Next next)
{
    Tokenizer tokenizer(text);
    std::vector<std::string> tokens;
    while (tokens.size() < 20) {
        const auto token = std::invoke(next, tokenizer);
        if (!token)
            break;
        tokens.emplace_back(*token);
    }
    return tokens;
}

} // namespace

TEST(Tokenizer, PlainFields)
{
    const auto trimmed = [](Tokenizer& t) { return t.StrTok(',', true); };
    EXPECT_THAT(All("", trimmed), ElementsAre(""));
    // A delimiter at the end begins one more, empty field here; the quoted, escaped and set forms
    // below do not give it.
    EXPECT_THAT(All("a,", trimmed), ElementsAre("a", ""));
    EXPECT_THAT(All(" a ,\tb", trimmed), ElementsAre("a", "b"));
    EXPECT_THAT(All(" a , b ", [](Tokenizer& t) { return t.StrTok(','); }), ElementsAre(" a ", " b "));
    // The third argument ends the splitting: nothing after the semicolon is read.
    EXPECT_THAT(All("a,b;c,d", [](Tokenizer& t) { return t.StrTok(',', false, ';'); }), ElementsAre("a", "b"));
}

TEST(Tokenizer, QuotedFields)
{
    const auto next = [](Tokenizer& t) { return t.StrTokQuot(',', true, ';'); };
    EXPECT_THAT(All("a,b,", next), ElementsAre("a", "b"));
    EXPECT_THAT(All("a,,b", next), ElementsAre("a", "", "b"));
    EXPECT_THAT(All(R"("x,y",z)", next), ElementsAre("x,y", "z"));
    EXPECT_THAT(All(R"("a""b",c)", next), ElementsAre(R"(a"b)", "c"));
    // A doubled quote inside quotes stands for one, so the fields are a" and "b.
    EXPECT_THAT(All(R"("a""","""b")", next), ElementsAre(R"(a")", R"("b)"));
    EXPECT_THAT(All(R"("",c)", next), ElementsAre("", "c"));
    EXPECT_THAT(All(R"( " a b" ,c)", next), ElementsAre(" a b", "c"));
    // What stands between the closing quote and the next delimiter is dropped.
    EXPECT_THAT(All(R"("ab"cd,e)", next), ElementsAre("ab", "e"));
    // A quote that is never closed gives no field and ends the splitting.
    EXPECT_THAT(All(R"(a,"abc,d)", next), ElementsAre("a"));
    EXPECT_THAT(All(R"(a;"b",c)", next), ElementsAre("a"));
    // Inside quotes the semicolon is plain text; only the one after c ends the line.
    EXPECT_THAT(All(R"("a;b",c;d,e)", next), ElementsAre("a;b", "c"));
}

TEST(Tokenizer, EscapedFields)
{
    const auto next = [](Tokenizer& t) { return t.StrTokEscape(','); };
    EXPECT_THAT(All(R"(a\,b,c)", next), ElementsAre("a,b", "c"));
    EXPECT_THAT(All(R"(a\\,b)", next), ElementsAre(R"(a\)", "b"));
    // A backslash before any character but the delimiter or another backslash is kept, as it is at
    // the end of the text.
    EXPECT_THAT(All(R"(\n\,,)", next), ElementsAre(R"(\n,)"));
    EXPECT_THAT(All(R"(a\)", next), ElementsAre(R"(a\)"));
}

TEST(Tokenizer, SetOfDelimiters)
{
    const auto next = [](Tokenizer& t) { return t.StrTokenize(",;"); };
    // Each delimiter ends a field, so two in a row enclose an empty one.
    EXPECT_THAT(All("a,;b", next), ElementsAre("a", "", "b"));
    EXPECT_THAT(All("a,", next), ElementsAre("a"));
    EXPECT_THAT(All("", next), ElementsAre(""));
}

TEST(Tokenizer, WholeLines)
{
    EXPECT_THAT(ParseStringParams("a,, \"b,c\" "), ElementsAre("a", "", "b,c"));
    EXPECT_EQ(GetNumWord("x; y ;z", 2, ';'), "y");
    // Words count from 1; a number outside the text gives an empty word.
    EXPECT_EQ(GetNumWord("x; y ;z", 4, ';'), "");
    EXPECT_EQ(GetNumWord("x", 0, ';'), "");
}
