/*
 * Checks that a map painted from tiles looks like the same map drawn in one go. The tests give a
 * TileStore a source and a style, wait until the window is sharp, and compare what Paint puts on
 * an image with a second picture. That picture is a direct Draw of the same objects, or one taken
 * from the store earlier. The waiting runs the event loop, and that is also where the change of a
 * RestlessMap arrives.
 */
#include "gui/map/tilestore.h"
#include "samplemap.h"

#include <QSignalSpy>

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

// What a map at 1:10000 draws wide: a railway, a church, the boundary of a precinct and a path with a sharp turn.
SampleMap WideLines()
{
    constexpr double wide = 0.7, widest = 1.5;
    SampleMap map;
    map.widestPen = widest;
    map.Add(ObjectKind::Line, 1,
            List({Line({At(30, 0, VertexFlag::ArcStart), At(90, 110), At(200, 160), At(390, 150)}, {}, {}, widest)}));
    const QvPoints3 church{At(60, 200), At(60, 290),  At(140, 290), At(140, 330), At(60, 330),
                           At(60, 380), At(190, 380), At(190, 200), At(60, 200)};
    map.Add(ObjectKind::Area, 2, List({Line(church, Colour::FromRgb(200, 0, 0), {}, wide)}));
    map.Add(ObjectKind::Line, 3,
            List({Line({At(230, 10), At(350, 200), At(240, 390)}, Colour::FromRgb(0, 90, 220), {40, 20}, wide)}));
    // The two legs meet at about 8 degrees: twice the arc tangent of 10/140. A corner this narrow
    // reaches far beyond its vertex when it is drawn wide.
    map.Add(ObjectKind::Line, 4,
            List({Line({At(300, 380), At(310, 240), At(320, 380)}, Colour::FromRgb(0, 130, 0), {}, wide)}));
    return map;
}

// Grey values may differ by up to 32 before a pixel counts, so slight differences in smoothing
// pass. A missing red line does not: red 200 is grey 68 against 255 for white. Both images must
// have the size of the first.
int DifferentPixels(const QImage& a, const QImage& b)
{
    constexpr int visible = 32;
    int count = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            count += std::abs(qGray(a.pixel(x, y)) - qGray(b.pixel(x, y))) > visible;
    return count;
}

// The spy exists before Show, and IsSharp is asked first, because wait only sees signals that come
// after it starts. A failed ASSERT leaves this helper, not the test that called it.
void ShowUntilSharp(TileStore& tiles, const PixelWindow& window)
{
    QSignalSpy sharp(&tiles, &TileStore::sharp);
    tiles.Show(window);
    ASSERT_TRUE(tiles.IsSharp(window) || sharp.wait(5000));
}

// The new image holds undefined pixels, so Paint has to cover the whole window.
QImage PaintOf(const TileStore& tiles, const PixelWindow& window)
{
    QImage image(window.width, window.height, QImage::Format_RGB32);
    QPainter painter(&image);
    tiles.Paint(painter, window);
    return image;
}

} // namespace

// At the border of two tiles, wide lines go on and corners are closed.
TEST(TileStore, WideLinesAreOnePiece)
{
    const SampleMap map = WideLines();
    auto style = std::make_shared<MapStyle>(PlainStyle());
    style->lineWidths = true;
    style->metresPerMillimetre = 10;
    for (const auto& [scale, middle] : {std::pair(0.5, At(200, 200)), {2.0, At(170, 200)}, {8.0, At(70, 300)}}) {
        TileStore tiles;
        tiles.SetSource(&map);
        tiles.SetStyle(style);
        const PixelWindow window{scale, std::llround(middle.y * scale) - 400, std::llround(-middle.x * scale) - 350,
                                 800, 700};
        ShowUntilSharp(tiles, window);
        const QImage joined = PaintOf(tiles, window);
        // Pixels count to the east and south, map x to the north, hence the minus. At scale 8 the
        // top is -910, so the upper edge lies at x = 113.75.
        const MapToDevice toDevice{{-double(window.top) / scale, double(window.left) / scale}, scale};
        const QImage whole = Draw({map.objects, {}, {}}, *style, toDevice, joined.size());
        Keep(whole, QStringLiteral("wide-%1.png").arg(scale));
        Keep(joined, QStringLiteral("wide-tiles-%1.png").arg(scale));
        EXPECT_EQ(DifferentPixels(whole, joined), 0) << "at " << scale << " pixels per metre";
    }
}

// Places that were left are kept in less memory.
TEST(TileStore, APlaceSeenBeforeIsThereAtOnce)
{
    const SampleMap map = WideLines();
    TileStore tiles;
    tiles.SetSource(&map);
    tiles.SetStyle(std::make_shared<MapStyle>(PlainStyle()));
    const PixelWindow here{2, -100, -700, 800, 700};
    ShowUntilSharp(tiles, here);
    const QImage before = PaintOf(tiles, here);
    ShowUntilSharp(tiles, {1, -100, -400, 800, 700});
    // Plain Show, without waiting: the event loop gets no chance to draw anything anew.
    tiles.Show(here);
    EXPECT_TRUE(tiles.IsSharp(here));
    EXPECT_EQ(PaintOf(tiles, here), before);
}

namespace {

// Changes while its tiles are being drawn.
class RestlessMap : public SampleMap
{
public:
    // The exchange empties the function before it is queued, so it runs once. It runs later, from
    // the event loop of the application object, and not inside the query.
    std::vector<DrawnObject> Query(const CQvRect& window) const override
    {
        if (change)
            QMetaObject::invokeMethod(qApp, std::exchange(change, {}), Qt::QueuedConnection);
        return SampleMap::Query(window);
    }
    mutable std::function<void()> change;
};

} // namespace

TEST(TileStore, WhatChangesWhileItIsDrawnIsDrawnAgain)
{
    RestlessMap map;
    map.Add(ObjectKind::Line, 1, List({Line({At(10, 10), At(90, 90)}, Colour::FromRgb(200, 0, 0))}));
    TileStore tiles;
    tiles.SetSource(&map);
    const auto style = std::make_shared<MapStyle>(PlainStyle());
    tiles.SetStyle(style);
    map.change = [&] {
        map.Add(ObjectKind::Line, 2, List({Line({At(10, 90), At(90, 10)}, Colour::FromRgb(0, 0, 200))}));
        tiles.Invalidate(map.GetWholeExtent());
    };
    constexpr double scale = 2;
    const PixelWindow window{scale, std::llround(corner.y * scale), std::llround(-corner.x * scale), 200, 200};
    ShowUntilSharp(tiles, window);
    // Without this, a change that never ran would pass unnoticed, as the picture below is drawn
    // from the same objects.
    ASSERT_EQ(map.objects.size(), 2U);
    const QImage now = Draw({map.objects, {}, {}}, *style, {corner, scale}, {200, 200});
    EXPECT_EQ(DifferentPixels(now, PaintOf(tiles, window)), 0);
}
