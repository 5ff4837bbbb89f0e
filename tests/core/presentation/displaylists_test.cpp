// What the demonstration codes draw, written down in the files beside this one. After a wanted change run the tests
// with QV_WRITE_LISTS=1 and read what has changed.
#include "listtext.h"
#include "presentationfixture.h"
#include "qvcommon/files/safefile.h"
#include "samples.h"

#include <cstdlib>
#include <numeric>

using namespace qv;

// The parameter goes to SetScale, so the samples are drawn in two scales, 2 and 8, each with its
// own file of lists.
class DisplayListOfCode : public PresentationTest, public testing::WithParamInterface<int>
{
};

TEST_P(DisplayListOfCode, IsAsWrittenDown)
{
    SetScale(GetParam());
    std::vector<std::string> drawn;
    for (const Sample& sample : Samples) {
        const MapObject object = Make(sample.code, sample.shape, sample.values);
        // Code and shape stand in front of the list, so the search below finds a list only under
        // its own heading.
        drawn.push_back(sample.code + " " + sample.shape + "\n" + TextOf(Draw(object)));
    }
    const std::string name = GetParam() == 2 ? "lists500.txt" : "lists2000.txt";
    const std::filesystem::path file =
        std::filesystem::path(std::getenv("QV_SOURCE_DIR")) / "tests/core/presentation" / name;
    // With the variable set the file is written first and then read back, so this run finds what
    // it has just drawn.
    if (std::getenv("QV_WRITE_LISTS")) {
        ASSERT_FALSE(WriteWholeFile(file, std::accumulate(drawn.begin(), drawn.end(), std::string())).IsError());
    }
    std::string written;
    ASSERT_FALSE(ReadWholeFile(file, written).IsError());
    // Each list may stand anywhere in the file. A changed order, or text left from a sample that
    // has gone, does not fail the test.
    for (const std::string& list : drawn)
        EXPECT_NE(written.find(list), written.npos) << list;
}

INSTANTIATE_TEST_SUITE_P(Scales, DisplayListOfCode, testing::Values(2, 8));

TEST_F(PresentationTest, NamesOfPointsTakeThePlaceOfTheirLabels)
{
    const auto texts = [this](const MapObject& object) {
        std::string result;
        for (const DisplayItem& item : Draw(object).labels)
            if (const auto* text = std::get_if<TextItem>(&item))
                result += text->text + " ";
        return result;
    };
    const MapObject control = Make("OSPSZC", "5,5", {{"_number", "2041"}, {"_H", "186.4"}});
    const MapObject house = Make("GESBUD", "0,0+ 0,12 8,12 8,0 0,0", {{"RFB", "m"}, {"LKN", "2"}});
    EXPECT_EQ(texts(control), "2041 186.40 ");
    options.pointNames = true;
    EXPECT_EQ(texts(control), "2041 ");
    EXPECT_EQ(texts(house), "m2 ");
    // A point name counts as a description here: hiding the descriptions of the code takes the
    // name away too.
    codes->GetSettings(control.code)->descriptionsVisible = false;
    EXPECT_EQ(texts(control), "");
}
