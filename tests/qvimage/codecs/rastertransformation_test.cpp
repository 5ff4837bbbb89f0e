/*
 * Whole folders of rasters are run through a small transformation that moves each picture 1000 to
 * the right, so the left edge in the new parameter files tells whether it was applied. ProcessAll
 * walks the old tree, calls ProcessRasterImage for the pictures and writes pictures and parameters
 * to the new tree, while callbacks log, ask and stop. The tests differ in which option or failure
 * they bring in: rasters without a place, one that gives up, a damaged picture, a stop by the
 * user.
 */
#include "qvcommon/text/codepage.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/rastertransformation.h"
#include "samplepicture.h"
#include "scratch.h"

#include <gmock/gmock.h>

using namespace qv;

namespace {

class Shift : public CTransformRasterBase
{
public:
    using CTransformRasterBase::CTransformRasterBase;

private:
    CQvError ProcessRasterImage(CRasterData& raster) override
    {
        raster.place.left += 1000;
        // Depth 8 serves as a switch: such a raster gives up, as if the user had cancelled it.
        return raster.image.Depth() == 8 ? CQvError::Cancelled() : CQvError();
    }
};

class TransformationTest : public ScratchTest
{
protected:
    // Without a left edge no world file is written and the raster has no place.
    void Scan(const char* name, std::optional<double> left, int depth = 1)
    {
        std::filesystem::create_directories(Path(name).parent_path());
        ASSERT_FALSE(IMGSaveImage(Path(name), IMGFileType::Png, test::SamplePicture(20, 10, depth)).IsError());
        if (left) {
            ASSERT_FALSE(IMGSaveTFWParameterFile(Path(name), 10, {*left, 0, 1, 1}).IsError());
        }
    }
    std::optional<double> LeftOf(const char* name) const
    {
        // The size is given as rows, then columns, for the picture of 20 x 10 that Scan makes.
        const auto place = IMGLoadTFWParameterFile(Path(name), {10, 20}).value;
        return place ? std::optional(place->left) : std::nullopt;
    }
};

} // namespace

TEST_F(TransformationTest, AWholeTreeMovesAndFailuresAreToldByName)
{
    Scan("stare/a.png", 100);
    Scan("stare/obreb/b.png", 300);
    Scan("stare/obreb/bez.png", {});
    // It lies far outside the area of 1000 by 1000, so nothing of it may reach the new tree.
    Scan("stare/daleko/c.png", 90000);
    std::vector<std::string> log;
    const QvPoints3 area = {{0, 0}, {0, 1000}, {1000, 1000}, {1000, 0}, {0, 0}};
    // The new tree lies inside the old one.
    Shift shift(Path("stare"), Path("stare/nowe"), TransformFile::CopyFailed, area,
                {.log = [&](std::string_view line) { log.emplace_back(line); }});
    ASSERT_FALSE(shift.ProcessAll().IsError());
    EXPECT_EQ(LeftOf("stare/nowe/a.png"), 1100);
    EXPECT_EQ(LeftOf("stare/nowe/obreb/b.png"), 1300);
    EXPECT_TRUE(std::filesystem::exists(Path("stare/nowe/obreb/bez.png"))) << "copied as it was";
    EXPECT_FALSE(std::filesystem::exists(Path("stare/nowe/daleko")));
    // The four are those of the old tree, the one outside the area included; files just written to
    // stare/nowe are not taken up again.
    EXPECT_EQ(shift.GetCounts().processed, 4);
    EXPECT_EQ(shift.GetCounts().failed, 1);
    EXPECT_THAT(log, testing::Contains(testing::AllOf(testing::StartsWith("Plik: "), testing::HasSubstr("bez.png"))));
}

TEST_F(TransformationTest, ARasterThatGivesUpEndsItsFolder)
{
    Scan("stare/a/1.png", 100, 8);
    Scan("stare/a/2.png", 100);
    Scan("stare/b.png", 100);
    // The order matters, as nowe is not emptied between the turns: a b.png made by going on would
    // spoil the check for stopping.
    for (const bool goesOn : {false, true}) {
        SCOPED_TRACE(goesOn);
        std::vector<std::string> questions;
        Shift shift(Path("stare"), Path("nowe"), {}, {}, {.ask = [&](std::string_view question) {
                        questions.emplace_back(question);
                        return goesOn;
                    }});
        EXPECT_EQ(shift.ProcessAll().IsCancelled(), !goesOn);
        // Asked once, after 1.png gives up; 2.png is then left out as well. The folder a comes
        // before b.png, so the answer decides whether b.png is reached.
        EXPECT_THAT(questions, testing::ElementsAre("Czy kontynuować transformację w kolejnych katalogach?"_pl));
        EXPECT_FALSE(std::filesystem::exists(Path("nowe/a"))) << "nothing came into it";
        EXPECT_EQ(std::filesystem::exists(Path("nowe/b.png")), goesOn);
    }
}

TEST_F(TransformationTest, ParameterFilesNeedNoPicture)
{
    Scan("stare/a.png", 100);
    const std::string whole = ContentOf(Path("stare/a.png"));
    // The end of the picture is cut off, which must not matter when only parameters are written.
    Put("stare/a.png", whole.substr(0, whole.size() - 20));
    Put("stare/a.taf", "[Inne]\n");
    std::filesystem::permissions(Path("stare/a.taf"), std::filesystem::perms::owner_read);
    std::vector<std::string> log;
    Shift shift(Path("stare"), Path("nowe"), TransformFile::ParametersOnly, {},
                {.log = [&](std::string_view line) { log.emplace_back(line); }});
    ASSERT_FALSE(shift.ProcessAll().IsError());
    // Still 100 and not 1100, because the transformation itself is not run in this mode.
    EXPECT_EQ(LeftOf("nowe/a.png"), 100);
    EXPECT_THAT(log.back(), testing::HasSubstr("Błąd aktualizacji pliku parametrów TAF"_pl));
    EXPECT_FALSE(std::filesystem::exists(Path("nowe/a.taf"))) << "it would keep the old place";
    EXPECT_FALSE(std::filesystem::exists(Path("nowe/a.png")));
    const auto& [processed, geoTiffs, worldFiles, pqgs, tafs, failed] = shift.GetCounts();
    // The TAF counts both among the tafs and as the one failure; the raster itself is processed
    // once, with one world file.
    EXPECT_EQ((std::array{processed, geoTiffs, worldFiles, pqgs, tafs, failed}), (std::array{1, 0, 1, 0, 1, 1}));
}

TEST_F(TransformationTest, ARasterMayBeChangedWhereItLies)
{
    Scan("a.png", {});
    ASSERT_FALSE(IMGSavePQGParameterFile(Path("a.png"), {}, {10, 20}, {100, 0, 1, 1}, PqgHeader{"a.png"}).IsError());
    Shift shift(Path("stare"), Path("nowe"), {}, {}, {});
    // Source and target are the same file, and the folders given to Shift play no part. The PQG is
    // the only place the raster has, so the move must be written back there.
    EXPECT_FALSE(shift.ConvertSingleRaster(Path("a.png"), Path("a.png")).IsError());
    const auto pqg = IMGLoadPQGParameterFile(Path("a.png"), {10, 20}).value;
    ASSERT_TRUE(pqg);
    EXPECT_EQ(pqg->place.left, 1100);
}

TEST_F(TransformationTest, StopsWhenTheUserSaysSo)
{
    Scan("stare/a.png", 100);
    Shift shift(Path("stare"), Path("nowe"), {}, {}, {.isStopped = [] { return true; }});
    EXPECT_TRUE(shift.ProcessAll().IsCancelled());
    // The stop is seen before the first raster is written.
    EXPECT_FALSE(std::filesystem::exists(Path("nowe/a.png")));
}
