/*
 * Checks how a georeferenced raster is drawn: its place, its seams, its transparent colour and its
 * look when tiny. HalfRed and Show supply a known raster and a green ground, with the raster
 * starting 10 m right of and below the upper left corner. For printing, a Document stands in for
 * the device and collects the rectangles of the pictures drawn to it.
 */
#include "gui/map/mapraster.h"
#include "qvimage/codecs/qtimage.h"
#include "samplemap.h"

#include <QPaintEngine>

#include <gmock/gmock.h>
#include <span>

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
    // The pixel size follows from the count, so the raster covers 100 m at any resolution: 200
    // pixels are 0.5 m each.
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

// Notes what can be seen of each picture.
class Document : public QPaintDevice, private QPaintEngine
{
public:
    // Claiming all features keeps the painter from emulating any of them, so images reach
    // drawImage as they are drawn.
    Document() : QPaintEngine(AllFeatures) {}

    QPaintEngine* paintEngine() const override { return const_cast<Document*>(this); }
    std::vector<QRectF> pictures;

private:
    int metric(PaintDeviceMetric metric) const override
    {
        // The page is far larger than the 54000 dots the test draws. Qt passes the pixel ratio as
        // a multiple of 0x10000, so this value means 1.
        return metric == PdmWidth || metric == PdmHeight ? 100'000 : metric == PdmDevicePixelRatioScaled ? 0x10000 : 1;
    }
    bool begin(QPaintDevice*) override { return true; }
    bool end() override { return true; }
    void updateState(const QPaintEngineState&) override {}
    void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
    void drawImage(const QRectF& place, const QImage&, const QRectF&, Qt::ImageConversionFlags) override
    {
        // Just the part inside the clip counts as visible. With no clip set, clipBoundingRect is
        // empty and so is the noted rectangle.
        pictures.push_back(place & painter()->clipBoundingRect());
    }
    Type type() const override { return User; }
};

} // namespace

TEST(MapRaster, LiesWhereItBelongs)
{
    const QImage picture = Show({std::make_shared<MapRaster>(HalfRed())}, 1);
    EXPECT_EQ(picture.pixelColor(5, 5), QColor(Qt::green));
    EXPECT_EQ(picture.pixelColor(12, 12), QColor(Qt::red));
    // The raster covers pixels 10 to 110 both ways, and its red half ends at row 60, between the
    // rows 57 and 63 looked at here.
    EXPECT_EQ(picture.pixelColor(107, 57), QColor(Qt::red));
    EXPECT_EQ(picture.pixelColor(107, 63), QColor(Qt::white));
    EXPECT_EQ(picture.pixelColor(112, 107), QColor(Qt::green));
}

TEST(MapRaster, TilesFitTogetherAtAnyScale)
{
    const auto raster = std::make_shared<MapRaster>(HalfRed({}, 777));
    for (const double scale : {0.5, 1.0, 2.3, 30.0}) {
        const QImage whole = Show({raster}, scale, {}, {256, 256});
        // The part is the lower right quarter of the whole, drawn by itself. At scale 2.3 red
        // meets white near row 138, inside this quarter, and rounding there may cost one row of
        // 128 pixels.
        const QImage part = Show({raster}, scale, {128, 128});
        int different = 0;
        for (int y = 0; y < 128; ++y)
            for (int x = 0; x < 128; ++x)
                different += whole.pixel(x + 128, y + 128) != part.pixel(x, y);
        EXPECT_LE(different, 128) << "a row where two pixels of the raster meet, at scale " << scale;
    }
}

// A viewer shrinks each picture of a document for itself, and the paper shines through where two of them only touch.
TEST(MapRaster, PartsOfAPrintedOneOverlap)
{
    QImage grey(9000, 100, QImage::Format_RGB32);
    grey.fill(Qt::gray);
    const MapRaster raster(std::make_shared<RasterPyramid>(FromQImage(grey), std::nullopt), {0, 0, 1, 1});
    const double dots = 6; // of the printer in a pixel of the scan
    Document document;
    QPainter printer(&document);
    raster.Draw(printer, {{100, 0}, dots}, {0, 0, grey.width() * dots, grey.height() * dots}, PlainStyle());
    printer.end();
    ASSERT_GT(document.pictures.size(), 1U);
    double end = document.pictures.front().right();
    for (const QRectF& picture : std::span(document.pictures).subspan(1)) {
        // Expects the pictures from left to right, each starting more than ten scan pixels, or 60
        // dots, before the last one ended. The final one must end exactly at the edge, 9000 * 6 =
        // 54000 dots.
        EXPECT_LT(picture.left(), end - 10 * dots);
        end = picture.right();
    }
    EXPECT_EQ(end, grey.width() * dots);
}

TEST(MapRaster, ItsTransparentColourLetsTheLowerOneThrough)
{
    const auto lower = std::make_shared<MapRaster>(HalfRed());
    QImage blue(100, 100, QImage::Format_RGB32);
    blue.fill(Qt::blue);
    blue.setPixel(50, 20, qRgb(255, 255, 255));
    // The colour has red in its lowest byte, so 0xFF0000 is blue, and all of the upper raster
    // vanishes but the white pixel. That one, at column 50 and row 20, lands at 60, 30, where the
    // lower raster is red.
    const auto upper = std::make_shared<MapRaster>(std::make_shared<RasterPyramid>(FromQImage(blue), Colour{0xFF0000}),
                                                   IMGGeoreference());
    const QImage picture = Show({lower, upper}, 1);
    EXPECT_EQ(picture.pixelColor(20, 20), QColor(Qt::red));
    EXPECT_EQ(picture.pixelColor(60, 30), QColor(Qt::white));
}

TEST(MapRaster, ATinyOneIsAFrameInTheOppositeColour)
{
    const QImage picture = Show({std::make_shared<MapRaster>(HalfRed())}, 0.2);
    // At 0.2 pixels per metre the raster is 20 pixels wide and starts at 2. Magenta is the
    // complement of the green ground, which shows inside the frame instead of the picture.
    EXPECT_EQ(picture.pixelColor(2, 2), QColor(Qt::magenta));
    EXPECT_EQ(picture.pixelColor(10, 10), QColor(Qt::green));
}
