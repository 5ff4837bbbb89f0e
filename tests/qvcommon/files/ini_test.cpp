/*
 * Edits INI texts in memory and sections on disk, and checks that whatever wasn't named stays as
 * it was. IniText works on text with plain LF, while files carry CR LF, so the two conversions at
 * the start have to undo each other exactly. CQvIniFileSection holds the lines of one section:
 * Load() fills it, Insert() writes it back and Delete() takes the section out of the file. Section
 * names are found whatever their case, but keys must match exactly.
 */
#include "qvcommon/files/initext.h"
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "scratch.h"

#include <gmock/gmock.h>

using qv::IniText;
using testing::ElementsAre;

class IniFileTest : public ScratchTest
{
};
class IniOnFullDisk : public FullDiskTest
{
};

TEST_F(IniFileTest, LineEndsInTheFileAreCrLf)
{
    const struct
    {
        // A CR is dropped only right before an LF, and one is added before every LF, even behind
        // another CR. That is why "\r\r\n" becomes "\r\n" and returns unchanged.
        const char* file;
        const char* memory;
    } cases[] = {{"", ""}, {"a", "a"}, {"a\r\n\r\nb\r\n", "a\n\nb\n"}, {"\r\r\na\rb\r", "\r\na\rb\r"}, {"\r\n", "\n"}};
    for (const auto& [file, memory] : cases) {
        std::string text = file;
        qv::DropCarriageReturns(text);
        EXPECT_EQ(text, memory);
        EXPECT_EQ(qv::WithCarriageReturns(memory), file);
    }
}

TEST(IniText, ChangesOnlyWhatIsNamed)
{
    const std::string file = "; top\n[A]\nx=1\n; note\n\n [B b] ; mine\nx=2\nx=2\n[a]\nshadowed=1\n[C]";
    IniText ini(file);
    EXPECT_EQ(ini.Sections().size(), 4u);
    EXPECT_EQ(ini.Preamble(), "; top\n");
    // Blank lines and notes aren't part of the body.
    EXPECT_EQ(ini.Body(*ini.Find("b B")), "x=2\nx=2\n");
    EXPECT_EQ(ini.Find("D"), nullptr);

    // Of [A] and [a] the first is changed, the second stays shadowed. The note inside the old body
    // goes with it, but the blank line before the next header is kept.
    ini.ReplaceBody("a", "y=2\n");
    ini.ReplaceBody("c", "z=3\n");
    // A section that doesn't exist is added at the end, even with an empty body.
    ini.ReplaceBody("D", "");
    EXPECT_EQ(ini.Text(), "; top\n[A]\ny=2\n\n [B b] ; mine\nx=2\nx=2\n[a]\nshadowed=1\n[C]\nz=3\n[D]\n");
    ini.Remove("b b");
    ini.Remove("d");
    ini.Remove("missing");
    EXPECT_EQ(ini.Text(), "; top\n[A]\ny=2\n\n[a]\nshadowed=1\n[C]\nz=3\n");
}

TEST_F(IniFileTest, SectionsReturnAsWritten)
{
    // The name ends in "]", so a header has to be read up to its last bracket.
    CQvIniFileSection section("Działki]"_pl, Path("k.ini"));
    EXPECT_EQ(section.AddLine("A"), 0);
    section.AddLine("Kolor", "żółty=1"_pl);
    section.InsertLine(0, "first", "1");
    // Index 5 lies past the end of the 3 lines, so nothing is inserted.
    section.InsertLine(5, "nowhere");
    // A line break in a value would start a new line in the file; it is written as a space.
    section.AddLine("note", "two\nlines");
    EXPECT_FALSE(section.Insert().IsError());
    EXPECT_EQ(ContentOf(Path("k.ini")), "[Działki]]\r\nfirst=1\r\nA=\r\nKolor=żółty=1\r\nnote=two lines\r\n"_pl);

    CQvIniFileSection read("DZIAŁKI]"_pl, Path("k.ini"));
    EXPECT_FALSE(read.Load().IsError());
    EXPECT_EQ(read.GetCount(), 4);
    EXPECT_EQ(read.GetKey(2), "Kolor");
    EXPECT_EQ(read.GetValue(2), "żółty=1"_pl);
    EXPECT_EQ(read.FindLine("a"), -1);
    EXPECT_EQ(read.FindLine("A"), 1);
    // The search starts behind the given index, so the match at 1 isn't found again.
    EXPECT_EQ(read.FindLine("A", 1), -1);
    EXPECT_EQ(read.GetKey(4) + read.GetValue(-1), "");
}

TEST_F(IniFileTest, LoadTellsAnEmptySectionFromAMissingOne)
{
    Put("k.ini", "[Abc]\r\n[D]\r\n; note\r\n a = 1 \r\n=odd\r\nplain\r\n");
    CQvIniFileSection section("abc", Path("k.ini"));
    EXPECT_FALSE(section.Load().IsError());
    EXPECT_EQ(section.GetCount(), 0);
    EXPECT_FALSE(section.Load("D").IsError());
    ASSERT_EQ(section.GetCount(), 3);
    EXPECT_EQ(section.GetLine(0), "a=1");
    // "=odd" has an empty key, and "plain", without "=", gives neither key nor value. Both still
    // count as lines, but FindLine("") finds neither.
    EXPECT_EQ(section.GetKey(1) + "|" + section.GetValue(1), "|odd");
    EXPECT_EQ(section.GetKey(2) + "|" + section.GetValue(2), "|");
    EXPECT_EQ(section.FindLine(""), -1);

    EXPECT_EQ(section.Load("E").GetMessage(), "Brak pliku: '" + Path("k.ini").string() + "'\nlub sekcji: 'E'.");
    // A failed Load() also drops the lines of the section read before.
    EXPECT_EQ(section.GetCount(), 0);
    EXPECT_TRUE(CQvIniFileSection("D", Path("none.ini")).Load().IsError());
    EXPECT_THAT(CQvIniFileSection::GetPrivateProfileSectionNames(Path("k.ini")), ElementsAre("Abc", "D"));
}

TEST_F(IniFileTest, DeleteLeavesTheRest)
{
    Put("k.ini", "; top\r\n[A]\r\nx=1\r\n[B]\r\ny=2\r\n");
    // A missing section is no error, as there is nothing to delete; a missing file is.
    EXPECT_FALSE(CQvIniFileSection("none", Path("k.ini")).Delete().IsError());
    EXPECT_FALSE(CQvIniFileSection("a", Path("k.ini")).Delete().IsError());
    EXPECT_EQ(ContentOf(Path("k.ini")), "; top\r\n[B]\r\ny=2\r\n");
    EXPECT_TRUE(CQvIniFileSection("a", Path("none.ini")).Delete().IsError());
}

TEST_F(IniOnFullDisk, ConfigurationsSurvive)
{
    Put("k.ini", "[A]\r\nx=1\r\n");
    CQvIniFileSection section("A", Path("k.ini"));
    // 2 << 20 is 2,097,152 characters, more than the disk of this fixture takes. The old file must
    // outlive the failed Insert().
    section.AddLine("x", std::string(2 << 20, 'x'));
    EXPECT_TRUE(section.Insert().IsError());
    EXPECT_EQ(ContentOf(Path("k.ini")), "[A]\r\nx=1\r\n");
}
