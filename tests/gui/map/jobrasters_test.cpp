/*
 * Builds small bitmaps in memory, packs them as a job stores its rasters, and checks how they are
 * unpacked and shown. TwoRows supplies the pixels, Pack wraps them in a header and compresses
 * them, and Show draws what UnpackRasters returns on a green ground. The later tests go through
 * JobRasters and MapBinding instead, where pictures and messages arrive with a delay, so they wait
 * on the event loop before they judge.
 */
#include "core/rasters/rasterpicture.h"
#include "gui/map/jobrasters.h"
#include "gui/shell/mapbinding.h"
#include "qvcommon/files/errorlog.h"
#include "qvcommon/files/qvzipbuffer.h"
#include "qvcommon/files/recordstream.h"
#include "samplemap.h"

#include <QTest>

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

constexpr std::uint32_t red = 0xFF0000; // as a palette holds it
constexpr std::uint32_t blue = 0x0000FF;
// The same number is red in a palette: there blue is the lowest byte, while in a setting red is.
constexpr int transparentBlue = 0xFF0000; // as a setting holds it

struct Bitmap
{
    int bits = 1;
    std::vector<std::uint32_t> palette;
    std::string rows;
    int width = 3;
    int height = 2;
};

// Writes a Windows bitmap without its file header: 40 bytes of BITMAPINFOHEADER, then palette and
// rows. The fields come from the Bitmap unchecked, so a test can make them contradict the rows.
// The raster gets its lower left corner at 200 east and 100 north, with pixels 10 m wide and 20 m
// high.
RASTERSTC Pack(const Bitmap& bitmap)
{
    RecordWriter bytes;
    bytes.Number<std::uint32_t>(40);
    bytes.Number<std::int32_t>(bitmap.width);
    bytes.Number<std::int32_t>(bitmap.height);
    bytes.Number<std::uint16_t>(1);
    bytes.Number<std::uint16_t>(bitmap.bits);
    // In this order: no compression, bytes of the rows, two resolutions left at 0, colours in the
    // palette, and 0 for important colours.
    for (const std::size_t number :
         {std::size_t(0), bitmap.rows.size(), std::size_t(0), std::size_t(0), bitmap.palette.size(), std::size_t(0)})
        bytes.Number<std::uint32_t>(number);
    for (const std::uint32_t colour : bitmap.palette)
        bytes.Number<std::uint32_t>(colour);
    bytes.Raw(bitmap.rows);
    const std::string picture = bytes.Take();
    CQvZipBuffer packed;
    EXPECT_FALSE(packed.Compress(picture).IsError());

    RASTERSTC raster;
    raster.name = "sheet.tif";
    PlaceRaster(raster, {200, 100, 10, 20});
    raster.picture =
        std::make_shared<RasterPicture>(packed.GetResultBuff(), static_cast<std::uint32_t>(picture.size()));
    return raster;
}

// Below red, blue, blue; above blue, blue, red.
Bitmap TwoRows(int bits)
{
    using namespace std::string_literals;
    // Rows are padded to four bytes. With one bit, 0x60 is 011 and then padding: red, blue, blue.
    // The deeper palettes start with an unused black, so red is 1 and blue 2, and 24 bits store
    // blue, green, red. The s suffix keeps the zero bytes, at which a plain literal would end.
    switch (bits) {
    case 1:
        return {1, {red, blue}, "\x60\0\0\0\xC0\0\0\0"s};
    case 4:
        return {4, {0, red, blue}, "\x12\x20\0\0\x22\x10\0\0"s};
    case 8:
        return {8, {0, red, blue}, "\1\2\2\0\2\2\1\0"s};
    default:
        return {24, {}, "\0\0\xFF\xFF\0\0\xFF\0\0\0\0\0"s + "\xFF\0\0\xFF\0\0\0\0\xFF\0\0\0"s};
    }
}

// One metre is one pixel, the place (150, 190) the upper left corner; the ground is green.
QImage Show(const std::vector<RASTERSTC>& rasters)
{
    MapStyle style = PlainStyle();
    style.background = {0x00FF00};
    std::vector<std::shared_ptr<const MapRaster>> drawn;
    // The loop reads a member of the temporary result, which keeps the whole result alive until
    // the loop ends.
    for (const ShownRaster& raster : UnpackRasters(rasters).value)
        drawn.push_back(raster.drawn);
    return Draw({{}, {}, drawn}, style, {{150, 190}, 1}, {50, 60}, {});
}

} // namespace

TEST(JobRasters, EveryDepthLiesInPlaceWithItsLowestRowFirst)
{
    for (const int bits : {1, 4, 8, 24}) {
        SCOPED_TRACE(bits);
        const QImage picture = Show({Pack(TwoRows(bits))});
        EXPECT_EQ(picture.pixelColor(15, 5), QColor(Qt::green)) << "above";
        EXPECT_EQ(picture.pixelColor(5, 40), QColor(Qt::green)) << "left";
        // Column 15, row 40 is 205 east and 110 north: the first pixel of the lower row, which
        // spans 100 to 120 north. Row 20 is 130 north and so in the upper row. The raster fills
        // columns 10 to 40 and rows 10 to 50.
        EXPECT_EQ(picture.pixelColor(15, 40), QColor(Qt::red));
        EXPECT_EQ(picture.pixelColor(25, 40), QColor(Qt::blue));
        EXPECT_EQ(picture.pixelColor(15, 20), QColor(Qt::blue));
        EXPECT_EQ(picture.pixelColor(35, 20), QColor(Qt::red));
        EXPECT_EQ(picture.pixelColor(45, 20), QColor(Qt::green)) << "right";
        EXPECT_EQ(picture.pixelColor(15, 55), QColor(Qt::green)) << "below";
    }
}

TEST(JobRasters, TheTransparentColourShowsTheGround)
{
    RASTERSTC raster = Pack(TwoRows(1));
    raster.transparentColor = transparentBlue;
    const QImage picture = Show({raster});
    EXPECT_EQ(picture.pixelColor(15, 40), QColor(Qt::red));
    EXPECT_EQ(picture.pixelColor(15, 20), QColor(Qt::green));
}

TEST(JobRasters, ADamagedOneIsNamedAndLeavesTheOthers)
{
    const RASTERSTC good = Pack(TwoRows(8));
    std::vector<RASTERSTC> damaged;
    // Changes a copy of the good raster. The copies share its picture, so a change has to put a
    // new picture in place and not alter the old one.
    const auto spoil = [&](auto change) { change(damaged.emplace_back(good)); };
    const std::string& packed = good.picture->GetPacked();
    const auto spoilPicture = [&](std::string bytes, std::uint32_t size) {
        spoil([&](RASTERSTC& raster) { raster.picture = std::make_shared<RasterPicture>(bytes, size); });
    };
    spoilPicture("no stream", good.picture->GetUnpackedSize());
    spoilPicture(packed.substr(0, packed.size() / 2), good.picture->GetUnpackedSize());
    // The stream is whole here, but the size stated for it is far beyond what it unpacks to.
    spoilPicture(packed, 2000000000);
    spoil([](RASTERSTC& raster) { raster.pixelSizeX = std::nan(""); });
    const auto spoilBitmap = [&](auto change) {
        Bitmap bitmap = TwoRows(8);
        change(bitmap);
        damaged.push_back(Pack(bitmap));
    };
    // From here the packing is sound and the bitmap inside is wrong: a third row that has no
    // bytes, sides whose product overflows 32 bits, a negative height, an odd depth, and pixels
    // that point into an empty palette.
    spoilBitmap([](Bitmap& bitmap) { bitmap.height = 3; });
    spoilBitmap([](Bitmap& bitmap) { bitmap.width = bitmap.height = 0x7FFFFFFF; });
    spoilBitmap([](Bitmap& bitmap) { bitmap.height = -2; });
    spoilBitmap([](Bitmap& bitmap) { bitmap.bits = 7; });
    spoilBitmap([](Bitmap& bitmap) { bitmap.palette.clear(); });

    for (std::size_t i = 0; i < damaged.size(); ++i) {
        SCOPED_TRACE(i);
        const auto [shown, warning] = UnpackRasters({damaged[i], good});
        EXPECT_EQ(shown.size(), 1u);
        EXPECT_TRUE(warning.IsWarning());
        EXPECT_THAT(warning.GetMessage(), testing::HasSubstr("sheet.tif"));
    }
}

TEST(JobRasters, TheUserHearsOnceOfOneThatCannotBeShown)
{
    std::vector<std::string> told;
    SetErrorReporting({.show = [&](const CQvError& error) { told.push_back(error.GetMessage()); }});
    CTesseraView view;
    JobRasters shown(view);
    RASTERSTC damaged = Pack(TwoRows(8));
    damaged.picture = std::make_shared<RasterPicture>("no stream", 100);
    shown.Show({damaged});
    EXPECT_TRUE(QTest::qWaitFor([&] { return told.size() == 1; }));
    // The damaged raster comes again beside a good one. No event marks a message that stays away,
    // so the test gives it 50 ms to turn up.
    shown.Show({damaged, Pack(TwoRows(8))});
    QTest::qWait(50);
    EXPECT_EQ(told.size(), 1u);
    shown.Show({}); // another job
    shown.Show({damaged});
    EXPECT_TRUE(QTest::qWaitFor([&] { return told.size() == 2; }));
    // The handler refers to the local list of messages, so it must be taken out before that list
    // is gone.
    SetErrorReporting({});
}

TEST(JobRasters, TheViewFollowsTheJob)
{
    CTesseraDoc document{{}};
    CTesseraView view;
    view.resize(50, 60);
    const MapBinding binding(document, view);
    view.show();
    view.SetView({190, 90, 1});
    const auto place = [&](double bottomX, bool isVisible) {
        RASTERSTC raster = Pack(TwoRows(1));
        raster.x0 = bottomX;
        raster.shown = isVisible;
        JobData job = document.Database().GetJob();
        job.rasters = {raster};
        document.Database().SetJob(job);
    };
    const auto becomes = [&](QColor lower, QColor upper) {
        const QPoint low = view.MapToScreen({110, 205});
        const QPoint high = view.MapToScreen({130, 205});
        return QTest::qWaitFor([&] {
            // On a screen with a higher pixel ratio the grabbed image is larger than the widget;
            // scaling it back lets the points from MapToScreen fit.
            const QImage picture = view.grab().toImage().scaled(view.size());
            return picture.pixelColor(low) == lower && picture.pixelColor(high) == upper;
        });
    };
    place(100, true);
    EXPECT_TRUE(becomes(Qt::red, Qt::blue));
    place(120, true);
    // Moved up by 20 m, the red start of the lower row covers 120 to 140 north, where blue was,
    // and the point at 110 north now lies below the raster.
    EXPECT_TRUE(becomes(Qt::white, Qt::red));
    place(120, false);
    EXPECT_TRUE(becomes(Qt::black, Qt::black)) << "white is the paper of scans alone";

    place(100, true);
    document.NewJob(); // before the picture is there
    view.SetView({190, 90, 1});
    // The view may be black already, which would satisfy the check at once. The pause gives a late
    // picture of the old job time to appear and be caught.
    QTest::qWait(100);
    EXPECT_TRUE(becomes(Qt::black, Qt::black));
}
