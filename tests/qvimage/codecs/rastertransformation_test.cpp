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
        return {};
    }
};

class TransformationTest : public ScratchTest
{
protected:
    void Scan(const char* name, std::optional<double> left)
    {
        std::filesystem::create_directories(Path(name).parent_path());
        ASSERT_FALSE(IMGSaveImage(Path(name), IMGFileType::Png, test::SamplePicture(20, 10, 1)).IsError());
        if (left) {
            ASSERT_FALSE(IMGSaveTFWParameterFile(Path(name), 10, {*left, 0, 1, 1}).IsError());
        }
    }
    std::optional<double> LeftOf(const char* name) const
    {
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
    EXPECT_EQ(shift.GetCounts().processed, 4);
    EXPECT_EQ(shift.GetCounts().failed, 1);
    EXPECT_THAT(log, testing::Contains(testing::AllOf(testing::StartsWith("Plik: "), testing::HasSubstr("bez.png"))));
}

TEST_F(TransformationTest, StopsWhenTheUserSaysSo)
{
    Scan("stare/a.png", 100);
    Shift shift(Path("stare"), Path("nowe"), {}, {}, {.isStopped = [] { return true; }});
    EXPECT_TRUE(shift.ProcessAll().IsCancelled());
    EXPECT_FALSE(std::filesystem::exists(Path("nowe/a.png")));
}
