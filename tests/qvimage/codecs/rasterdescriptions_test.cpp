/*
 * Rasters get their place from files beside them or from tags within, and these tests check how
 * such descriptions are found and read. One lays three pictures side by side and searches the
 * folder by point and by area; the other reads single named files. Points give the vertical
 * coordinate first, while a place starts with its left edge.
 */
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
        ImageContainer rasters;
        std::vector<std::string> names;
        // The folder is loaded again before each name is read, so a load has to replace the last
        // one and give the same order.
        for (int i = 0; i < rasters.LoadDescriptions(folder_, filter); ++i)
            names.push_back(rasters.GetDescription(i).getPathAndName().second.string());
        return names;
    }
};

TEST_F(DescriptionsTest, FindPlacedRastersByPointAndArea)
{
    Scan("a.png");
    Scan("b.TIF");
    Scan("c.png");
    // It has no parameters of any sort and must not be listed.
    Scan("bez.png");
    ASSERT_FALSE(IMGSaveTFWParameterFile(Path("a.png"), 30, {0, 0, 1, 1}).IsError());
    ASSERT_FALSE(IMGSaveGeoTifFile(Path("b.TIF"), 30, {40, 0, 1, 1}).IsError());
    Put("c.taf", "[RasterDrawingParams]\nOrientation=6\nXInsertionPoint=80\nYInsertionPoint=0\nXScale=1000\n"
                 "YScale=1000\nXResolution=25.4\nYResolution=25.4\n");
    using testing::ElementsAre;
    EXPECT_THAT(Names(), ElementsAre("a.png", "b.TIF", "c.png"));
    // At 40 pixels wide, a.png spans 0 to 40 across and b.TIF 40 to 80, so 40 lies on their common
    // edge. For an area, touching at an edge is not enough, and a.png drops out below.
    EXPECT_THAT(Names(CQvPoint2{15, 40}), ElementsAre("a.png", "b.TIF")) << "edges belong to both";
    EXPECT_THAT(Names(QvPoints3{{0, 40}, {30, 40}, {30, 50}, {0, 50}, {0, 40}}), ElementsAre("b.TIF"));
    ImageContainer rasters;
    // An empty area sets no limit.
    ASSERT_EQ(rasters.LoadByArea(folder_, {}), 3);
    EXPECT_EQ(rasters.GetDescription(2).getOrientation(), 96);
    EXPECT_EQ(rasters.LoadByPoint(folder_ / "brak", {15, 40}), 0);
}

TEST_F(DescriptionsTest, TellsWhatTheNamedFileHolds)
{
    Scan("a.png");
    ASSERT_FALSE(IMGSaveTFWParameterFile(Path("a.png"), 30, {500, 100, 2, 1}).IsError());
    // Its corners differ from those of the world file, so the values read below show which of the
    // two was used.
    Put("a.pqg", "Skan.tif\n\n\n\n0\t0\n10\t0\n10\t20\n0\t20");
    Put("b.pqg", "Skan.tif\n\n\n\n0\t0\n10\t0\n10\t20\n0\t20");
    using enum GeoreferenceFile;
    CDBTImageDescription raster;
    EXPECT_FALSE(raster.ReadDescription(folder_, Path("a.tfw"), Taf));
    // The raster starts at 100 upwards, so 99 misses it by one and 100 is on its edge.
    EXPECT_FALSE(raster.ReadDescription(folder_, Path("a.tfw"), Tfw, CQvPoint2{99, 500}));
    EXPECT_TRUE(raster.getOrigin().IsNull()) << "nothing changed";
    ASSERT_TRUE(raster.ReadDescription(folder_, Path("a.tfw"), Tfw, CQvPoint2{100, 500}));
    EXPECT_EQ(raster.getPathAndName(), std::pair(folder_, std::filesystem::path("a.png")));
    EXPECT_EQ(raster.getOrigin(), CQvPoint3(100, 500, 0));
    // 30 rows of 1 lead from 100 to 130, and 40 columns of 2 from 500 to 580.
    EXPECT_EQ(raster.GetParameters().corners[2], (CQvPoint2{130, 580}));
    EXPECT_EQ(raster.getRotation(), 0);
    ASSERT_TRUE(raster.ReadDescription(folder_, Path("b.pqg"), Pqg)) << "its picture may lie elsewhere";
    EXPECT_EQ(raster.GetParameters().name, "Skan.tif");
    EXPECT_EQ(raster.GetParameters().corners[2], (CQvPoint2{10, 20}));
}
