#include "gui/map/mapraster.h"
#include "qvimage/codecs/qtimage.h"
#include "samplemap.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

// 100 x 100 metres from (0, 0): the upper half red, the lower half white.
MapRaster HalfRed(std::optional<Colour> transparent = {}, int pixels = 200)
{
    QImage image(pixels, pixels, QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 0; y < pixels / 2; ++y)
        for (int x = 0; x < pixels; ++x)
            image.setPixel(x, y, qRgb(255, 0, 0));
    const double size = 100.0 / pixels;
    return {std::make_shared<RasterPyramid>(FromQImage(image), transparent), {0, 0, size, size}};
}

QImage Show(std::vector<std::shared_ptr<const MapRaster>> rasters, double scale, QPoint corner = {},
            QSize size = {128, 128})
{
    MapStyle style = PlainStyle();
    style.background = {0x00FF00};
    return Draw({{}, {}, std::move(rasters)}, style, {{110, -10}, scale}, size, corner);
}

} // namespace

TEST(MapRaster, LiesWhereItBelongs)
{
    const QImage picture = Show({std::make_shared<MapRaster>(HalfRed())}, 1);
    EXPECT_EQ(picture.pixelColor(5, 5), QColor(Qt::green));
    EXPECT_EQ(picture.pixelColor(12, 12), QColor(Qt::red));
    EXPECT_EQ(picture.pixelColor(107, 57), QColor(Qt::red));
    EXPECT_EQ(picture.pixelColor(107, 63), QColor(Qt::white));
    EXPECT_EQ(picture.pixelColor(112, 107), QColor(Qt::green));
}

TEST(MapRaster, TilesFitTogetherAtAnyScale)
{
    const auto raster = std::make_shared<MapRaster>(HalfRed({}, 777));
    for (const double scale : {0.5, 1.0, 2.3, 30.0}) {
        const QImage whole = Show({raster}, scale, {}, {256, 256});
        const QImage part = Show({raster}, scale, {128, 128});
        int different = 0;
        for (int y = 0; y < 128; ++y)
            for (int x = 0; x < 128; ++x)
                different += whole.pixel(x + 128, y + 128) != part.pixel(x, y);
        EXPECT_LE(different, 128) << "a row where two pixels of the raster meet, at scale " << scale;
    }
}

TEST(MapRaster, ItsTransparentColourLetsTheLowerOneThrough)
{
    const auto lower = std::make_shared<MapRaster>(HalfRed());
    QImage blue(100, 100, QImage::Format_RGB32);
    blue.fill(Qt::blue);
    blue.setPixel(50, 20, qRgb(255, 255, 255));
    const auto upper = std::make_shared<MapRaster>(std::make_shared<RasterPyramid>(FromQImage(blue), Colour{0xFF0000}),
                                                   IMGGeoreference());
    const QImage picture = Show({lower, upper}, 1);
    EXPECT_EQ(picture.pixelColor(20, 20), QColor(Qt::red));
    EXPECT_EQ(picture.pixelColor(60, 30), QColor(Qt::white));
}

TEST(MapRaster, ATinyOneIsAFrameInTheOppositeColour)
{
    const QImage picture = Show({std::make_shared<MapRaster>(HalfRed())}, 0.2);
    EXPECT_EQ(picture.pixelColor(2, 2), QColor(Qt::magenta));
    EXPECT_EQ(picture.pixelColor(10, 10), QColor(Qt::green));
}
