#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/rasterdescriptions.h"
#include "qvimage/data/geotiff.h"
#include "samplepicture.h"
#include "scratch.h"

#include <gmock/gmock.h>

using namespace qv;

class DescriptionsTest : public ScratchTest
{
protected:
    void Scan(const char* name)
    {
        const RasterImage image = test::SamplePicture(40, 30, 1);
        ASSERT_FALSE(IMGSaveImage(Path(name), IMGGetFileType(Path(name), &image), image).IsError());
    }
    std::vector<std::string> Names(const RasterFilter& filter = {}) const
    {
        std::vector<std::string> names;
        for (const CDBTImageDescription& raster : LoadDescriptions(folder_, filter))
            names.push_back(raster.GetPath().filename().string());
        return names;
    }
};

TEST_F(DescriptionsTest, FindPlacedRastersByPointAndArea)
{
    Scan("a.png");
    Scan("b.TIF");
    Scan("c.png");
    Scan("bez.png");
    ASSERT_FALSE(IMGSaveTFWParameterFile(Path("a.png"), 30, {0, 0, 1, 1}).IsError());
    ASSERT_FALSE(IMGSaveGeoTifFile(Path("b.TIF"), 30, {40, 0, 1, 1}).IsError());
    Put("c.taf", "[RasterDrawingParams]\nOrientation=6\nXInsertionPoint=80\nYInsertionPoint=0\nXScale=1000\n"
                 "YScale=1000\nXResolution=25.4\nYResolution=25.4\n");
    using testing::ElementsAre;
    EXPECT_THAT(Names(), ElementsAre("a.png", "b.TIF", "c.png"));
    EXPECT_THAT(Names(CQvPoint2{15, 40}), ElementsAre("a.png", "b.TIF")) << "edges belong to both";
    EXPECT_THAT(Names(QvPoints3{{0, 40}, {30, 40}, {30, 50}, {0, 50}, {0, 40}}), ElementsAre("b.TIF"));
    EXPECT_EQ(LoadDescriptions(folder_).back().GetOrientation(), 96);
    EXPECT_TRUE(LoadDescriptions(folder_ / "brak").empty());
}
