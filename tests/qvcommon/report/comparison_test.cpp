/*
 * Checks the line by line comparison of two texts, its HTML page, and stamps filled from an ini
 * file. Each letter of a case becomes a line of a CFilePartition; after Diff both result columns
 * are printed with the mark of each line and compared with the expected ones. Lines without a
 * partner face an empty line, which keeps the columns level.
 */
#include "../files/scratch.h"
#include "qvcommon/files/qvinifilebuff.h"
#include "qvcommon/report/comparison/diffengine.h"
#include "qvcommon/report/qvimgstamp.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

CFilePartition Side(std::string_view letters)
{
    CFilePartition side;
    side.SetOptions(CFilePartition::DiffOption::PassOverIndentation);
    for (const char letter : letters)
        if (letter == '#')
            side.StartSynchronizeBlock();
        else
            side.AddString(std::string(1, letter));
    return side;
}

// Both columns, with the mark of each difference behind its line.
std::string Result(const CFilePartition& side)
{
    std::string text;
    // The numeric value of the status picks the mark, so the order of these characters must follow
    // that of the enum.
    for (const CFilePartition::CFileLine& line : side.GetLines())
        text += (line.text.empty() ? "." : line.text) + std::string(1, " *+-"[int(line.status)]);
    return text;
}

} // namespace

TEST(DiffEngine, PairsLinesThatBelongTogether)
{
    // In "ab" against "xbya" the b lines match, a is paired with x as changed, and y and a are
    // added: 1 + 2 = 3 differences. A '#' becomes a line of its own that is paired and counted
    // too. An empty first side counts no differences, an empty second side counts each line.
    const struct
    {
        const char *a, *b, *first, *second;
        int count;
    } cases[] = {
        {"abc", "abc", "a b c ", "a b c ", 0},
        {"abc", "axc", "a b*c ", "a x*c ", 1},
        {"ab", "anb", "a . b ", "a n+b ", 1},
        {"abc", "ac", "a b-c ", "a . c ", 1},
        {"ab", "xbya", "a*b . . ", "x*b y+a+", 3},
        {"pq", "qpq", ". p q ", "q+p q ", 1},
        {"", "ab", ". . ", "a b ", 0},
        {"ab", "", "a-b-", ". . ", 2},
        {"ab", "x#ba", "a*b*. . ", "x*#SYNC#*b+a+", 4},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(std::string(one.a) + " / " + one.b);
        CDiffEngine engine;
        engine.Diff(Side(one.a), Side(one.b));
        EXPECT_EQ(Result(engine.FirstResult()), one.first);
        EXPECT_EQ(Result(engine.SecondResult()), one.second);
        EXPECT_EQ(engine.CountDifferences(), one.count);
    }
}

TEST(DiffEngine, ShowsTextsAsTheyAre)
{
    CFilePartition a, b;
    a.SetName("<old>");
    a.AddString("  x <b> y", CFilePartition::LineFormat::Heading);
    b.AddString("new");
    CDiffEngine engine;
    engine.Diff(a, b);
    const std::string page = engine.SerializeAsHtml();
    EXPECT_THAT(page, HasSubstr("<b>&lt;old&gt;</b>"));
    // One space is put before each text, so two leading spaces become three.
    EXPECT_THAT(page, HasSubstr("<td width=50% class='E'>&nbsp;&nbsp;&nbsp;x &lt;b&gt; y</td>"));
    EXPECT_THAT(page, HasSubstr("<td width=50% class='NC'>&nbsp;new</td>"));
    EXPECT_THAT(page, HasSubstr("Liczba znalezionych różnic: 1."_pl));
}

TEST_F(ScratchTest, StampsFillTheirPlaces)
{
    // Section names match regardless of case, and the last TEXT of a section wins. $KERG$ takes
    // the number passed in, while the other placeholders here become three spaces.
    Put("a.ini", "[Stamp]\nfontname=Times\nTEXT=$KERG$/$SKALA$/$GMINA$\n[Other]\nTEXT=a\nTEXT=$ASORTYMENT$\n");
    CQvImgStamp stamp;
    EXPECT_FALSE(stamp.Initialize(Path("a.ini"), "STAMP", "12/2026").IsError());
    EXPECT_EQ(stamp.text, "12/2026/   /   ");
    EXPECT_EQ(stamp.fontName, "Times");
    EXPECT_EQ(stamp.justification, "LT");
    EXPECT_FALSE(stamp.Initialize(Path("a.ini"), "other").IsError());
    EXPECT_EQ(stamp.text, "   ");
    EXPECT_EQ(stamp.Initialize(Path("a.ini"), "none").GetCode(), 3);
}
