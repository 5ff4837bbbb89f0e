/*
 * Checks how INI text held in memory is walked, searched, merged and saved. The tests write their
 * input into the scratch folder, load it into a buffer and compare what the buffer hands out. Step
 * and find calls move a position inside the buffer, so their order matters: a section has to be
 * entered before its keys can be stepped through or found.
 */
#include "qvcommon/files/qvinifilebuff.h"
#include "scratch.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using testing::ElementsAre;
using Buff = CQvIniFileBuff;

class IniBuffTest : public ScratchTest
{
protected:
    Buff Loaded(std::string_view text) const
    {
        Put("buff.ini", text);
        Buff file(Path("buff.ini"));
        // EXPECT, not ASSERT: a fatal assertion returns without a value, which doesn't compile in
        // a function that returns a buffer.
        EXPECT_TRUE(file.LoadIniFile());
        return file;
    }
    std::string Merged(std::string_view own, std::string_view model, Buff::MergeMode mode) const
    {
        Put("model.ini", model);
        Buff file = Loaded(own);
        // Names a key to leave out of section A. That is why old=1 is gone after MergeKeys while
        // more=1, equally unknown to the model, survives.
        const Buff::CSectionAndKey dropped[] = {{"A", "old"}};
        EXPECT_TRUE(file.MergeIniFile(Path("model.ini"), mode, dropped));
        return file.GetText();
    }
    // "section|key|value" of every step.
    static std::vector<std::string> Walk(Buff& file, Buff::Comments comments)
    {
        std::vector<std::string> steps;
        while (file.StepIniBuffSections())
            while (file.StepIniBuffKeyVal(comments))
                steps.push_back(file.GetSection() + "|" + file.GetKey() + "|" + file.GetValue());
        return steps;
    }
};

TEST_F(IniBuffTest, WalksSectionsAndKeys)
{
    // Both lost keys must stay unseen: the first stands before any section, the second under an
    // indented header, which ends the keys of A but isn't entered itself. Section C has no keys
    // and so yields no step.
    Buff file =
        Loaded("lost=1\r\n[A] ;note\r\n x=1 \r\n; c\r\n\r\ny=2=3\r\nplain\r\n [in]\r\nlost=2\r\n[B]\r\n=v\r\n[C]");
    EXPECT_THAT(Walk(file, Buff::Comments::Skip),
                ElementsAre("A ;note|x|1", "A ;note|y|2=3", "A ;note||plain", "B||=v"));
    // The walk that ran to its end left the buffer ready to start again from the top. Comments and
    // blank lines carry the key of the line before them, here x.
    EXPECT_THAT(Walk(file, Buff::Comments::Keep),
                ElementsAre("A ;note|x|1", "A ;note|x|; c", "A ;note|x|", "A ;note|y|2=3", "A ;note||plain", "B||=v"));
    ASSERT_TRUE(file.StepIniBuffSections());
    // A step by line gives the whole trimmed line as the value, not just the part behind the
    // equals sign. Lines count from 1, so x=1 is the third.
    EXPECT_TRUE(file.StepIniBuffLine());
    EXPECT_EQ(file.GetKey() + "|" + file.GetValue(), "x|x=1");
    EXPECT_EQ(file.GetLineNumber(), 3u);
}

TEST_F(IniBuffTest, FindsOneAfterAnother)
{
    Buff file = Loaded("[Ab]\nx=1\nX=2\nx=3\n[aB]\nx=4\n");
    EXPECT_FALSE(file.FindKeyVal("x", Buff::MatchExact));
    EXPECT_FALSE(file.FindSection("ab", true, Buff::MatchExact));
    EXPECT_TRUE(file.FindSection("ab", true, Buff::MatchNoCase));
    // X=2 is passed over because of its case, and the third search fails since x=4 belongs to the
    // next section.
    for (const char* value : {"1", "3"}) {
        EXPECT_TRUE(file.FindKeyVal("x", Buff::MatchExact));
        EXPECT_EQ(file.GetValue(), value);
    }
    EXPECT_FALSE(file.FindKeyVal("x", Buff::MatchExact));
    // With false the search goes on behind the current section: from [Ab] it reaches [aB], and the
    // next call finds nothing more.
    EXPECT_TRUE(file.FindSection("a%", false, Buff::MatchWild));
    EXPECT_EQ(file.GetSection(), "aB");
    EXPECT_FALSE(file.FindSection("a%", false, Buff::MatchWild));
    EXPECT_FALSE(Loaded("").FindSection("%", true, Buff::MatchWild));
    EXPECT_FALSE(Buff(Path("none.ini")).LoadIniFile());
}

TEST_F(IniBuffTest, MergesAModel)
{
    const char* own = "; mine\n[A]\nX=1\nold=1\nmore=1\n; gone\nempty=1\nplain\n[Own]\n; kept\n k=1\n";
    const char* model = "; model\n[a]\n; why\nx=2\nx=3\nnew=4\nempty=\n\n[New]\nk=\nl=1";
    // A section known to both comes whole from the model but keeps its own spelling, [A]. Own
    // stays, New goes to the end.
    EXPECT_EQ(Merged(own, model, Buff::MergeSections), "; model\n[A]\n; why\nx=2\nx=3\nnew=4\nempty=\n\n"
                                                       "[Own]\n; kept\nk=1\n[New]\nk=\nl=1\n");
    // Here the model replaces key by key: X=1 gives way to both x lines in its place, and new=4
    // lands before the blank line that closes the section.
    EXPECT_EQ(Merged(own, model, Buff::MergeKeys), "; model\n[A]\n; why\nx=2\nx=3\nmore=1\nempty=\nplain\nnew=4\n\n"
                                                   "[Own]\n; kept\nk=1\n[New]\nk=\nl=1\n");
    // An empty value in the model now removes the key: empty=1 disappears and k= is not added.
    EXPECT_EQ(Merged(own, model, Buff::MergeKeysNoEmpty), "; model\n[A]\n; why\nx=2\nx=3\nmore=1\nplain\nnew=4\n\n"
                                                          "[Own]\n; kept\nk=1\n[New]\nl=1\n");
    // An empty model leaves the text untouched, even the key on the dropped list and the blank
    // before k.
    EXPECT_EQ(Merged(own, "", Buff::MergeKeys), own);
    EXPECT_FALSE(Loaded(own).MergeIniFile(Path("none.ini"), Buff::MergeKeys));
}

TEST_F(IniBuffTest, TheUsersFileAndThatOfTheJobChangeTheCommonOne)
{
    fs::create_directories(Path("common/Users"));
    fs::create_directories(Path("job"));
    Put("common/a.ini", "[A]\nx=1\ny=1\nz=1\n");
    Put("common/Users/a.ini", "[A]\ny=2\nz=2\n");
    Put("job/a.ini", "[A]\nz=3\n");
    Buff file;
    // Later files win key by key: x stays 1 from the common file, y is 2 from Users, z is 3 from
    // the job.
    Buff::MergeThreeFiles(file, "a.ini", true, Path("common"), Path("job"), Buff::MergeKeys);
    EXPECT_EQ(file.GetText(), "[A]\nx=1\ny=2\nz=3\n");
    EXPECT_TRUE(file.SaveIniFile(Path("out.ini")));
    // Lines end in a bare line feed in memory and get CR LF when saved.
    EXPECT_EQ(ContentOf(Path("out.ini")), "[A]\r\nx=1\r\ny=2\r\nz=3\r\n");
}
