/*
 * Draws sample maps into images and judges them by their pixels. Where two ways of drawing must
 * agree, as with tiles or an overview, GreatestDifference compares the images and leaves room for
 * smoothed edges. Where a line has to be present or have a certain length, DarkLength adds up the
 * darkness along a row or column. The last two tests call the colour adjustment and the font
 * directly.
 */
#include "gui/map/itempainter.h"
#include "gui/map/mappainter.h"
#include "samplemap.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

// How much the two pictures differ at the worst pixel, 0 to 255.
int GreatestDifference(const QImage& a, const QImage& b)
{
    // The loops follow the size of the first picture, so the second must be at least as large.
    int greatest = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x) {
            const QColor one(a.pixel(x, y)), other(b.pixel(x, y));
            greatest = std::max({greatest, std::abs(one.red() - other.red()), std::abs(one.green() - other.green()),
                                 std::abs(one.blue() - other.blue())});
        }
    return greatest;
}

} // namespace

// Labels, dashes and symbols must not betray where one tile ends and the next begins.
TEST(PaintMap, TilesFitTogether)
{
    const SampleMap map = Town();
    const MapPicture picture{map.objects, {}, {}};
    for (const double scale : {2.0, 5.0, 9.5}) {
        const MapToDevice toDevice{corner, scale};
        const QSize size(768, 768);
        const QImage whole = Draw(picture, PlainStyle(), toDevice, size);
        QImage joined(size, QImage::Format_RGB32);
        QPainter painter(&joined);
        constexpr int tile = 128;
        // Six by six tiles of 128 pixels make up the 768. The last argument of Draw is the place
        // of the tile in the whole picture, while the map keeps the same corner and scale.
        for (int y = 0; y < size.height(); y += tile)
            for (int x = 0; x < size.width(); x += tile)
                painter.drawImage(x, y, Draw(picture, PlainStyle(), toDevice, {tile, tile}, {x, y}));
        painter.end();
        Keep(whole, QStringLiteral("town-%1.png").arg(scale));
        Keep(joined, QStringLiteral("town-tiles-%1.png").arg(scale));
        EXPECT_LE(GreatestDifference(whole, joined), 16) << "at " << scale << " pixels per metre";
    }
}

// The outline of a land use is dotted, and the parcel of the same shape above it is not.
TEST(PaintMap, ADashedEdgeHidesNoLine)
{
    // At 10 pixels per metre 1.05 m is 10.5, the middle of a pixel, so the edges do not smear over
    // two rows or columns.
    const QvPoints3 square{At(1.05, 1.05), At(1.05, 9.05), At(9.05, 9.05), At(9.05, 1.05), At(1.05, 1.05)};
    SampleMap parcel;
    parcel.Add(ObjectKind::Area, 30, List({Line(square)}));
    SampleMap both = parcel;
    both.Add(ObjectKind::Area, 20, List({Line(square, {}, {0.5, 0.5})}));
    const auto draw = [](const SampleMap& map) {
        return Draw({map.objects, {}, {}}, PlainStyle(), {corner, 10}, {100, 100});
    };
    EXPECT_LE(GreatestDifference(draw(parcel), draw(both)), 100); // a missing line would make 255
}

namespace {

// The dark part of a row or column of pixels, in pixels.
double DarkLength(const QImage& image, QPoint from, QPoint step)
{
    // A black pixel counts 1, a white one 0, and an edge pixel the part that is covered, which
    // makes lengths finer than a pixel measurable. A pure colour such as red has lightness 0.5 and
    // counts half. A start outside the image gives 0.
    double dark = 0;
    for (QPoint place = from; image.rect().contains(place); place += step)
        dark += 1 - image.pixelColor(place).lightnessF();
    return dark;
}

} // namespace

// Surveyors measure on paper.
TEST(PaintMap, LengthsOnPaperAreExact)
{
    constexpr double dots = 600 / 25.4; // in a millimetre
    MapStyle paper = PlainStyle();
    paper.onPaper = true;
    for (const double metresPerMillimetre : {0.5, 1.0, 2.0}) {
        paper.metresPerMillimetre = metresPerMillimetre;
        const double length = 50 * metresPerMillimetre; // 50 mm on paper
        SampleMap map;
        // On paper the line lies 10 mm down and runs from 5 to 55 mm, whatever the scale. At 23.62
        // dots per millimetre that is row 236 and columns 118 to 1299, inside the image.
        map.Add(ObjectKind::Line, 1, List({Line({At(length / 5, length / 10), At(length / 5, length / 10 + length)})}));
        const QImage picture = Draw({map.objects, {}, {}}, paper, {corner, dots / metresPerMillimetre}, {1500, 500});
        EXPECT_NEAR(DarkLength(picture, {0, qRound(10 * dots)}, {1, 0}) / dots, 50, 0.05);
        // Column 700 crosses the line, so its darkness is the width of the line: 0.18 mm is about
        // 4.25 dots.
        EXPECT_NEAR(DarkLength(picture, {700, 0}, {0, 1}) / dots, 0.18, 0.005);
    }
}

TEST(PaintMap, WhatIsTooSmallToReadStaysVisible)
{
    // The symbol item keeps a pointer to the ring, which therefore has to outlive the map.
    static const def_symbol ring{"RING", 1, {-0.5, -0.5}, {0.5, 0.5}, {{InheritedColour, -1, {{-0.5, 0}, {0.5, 0}}}},
                                 {},     {}};
    SampleMap map;
    map.Add(ObjectKind::Point, 1, List({SymbolItem{&ring, At(20, 20)}}, {Text("12", 20, 40, 2)}));
    map.Add(ObjectKind::Area, 1, List({Line({At(20, 60), At(20, 60.5), At(20.5, 60.5), At(20, 60)})}));
    const QImage picture = Draw({map.objects, {}, {}}, PlainStyle(), {corner, 1}, {80, 40});
    // At one pixel per metre the ring, the text and the triangle are two pixels high at most. The
    // middle column of a patch of five by five around each has to hold some darkness.
    for (const int x : {20, 40, 60})
        EXPECT_GT(DarkLength(picture.copy(x - 2, 18, 5, 5), {2, 0}, {0, 1}), 0.3) << x;
}

TEST(PaintMap, AreasHideWhatLiesBelowUnlessTheMapIsTransparent)
{
    const MapPicture picture{Town().objects, {}, {}};
    MapStyle style = PlainStyle();
    const QPoint pipeInHouse(20 * 4, 25 * 4);
    const auto isDrawn = [&] {
        // Looks at a strip one pixel wide and seven high around the point, so the pipe may lie up
        // to three pixels off.
        const QImage image = Draw(picture, style, {corner, 4}, {640, 400});
        return DarkLength(image.copy(QRect(pipeInHouse - QPoint(0, 3), QSize(1, 7))), {0, 0}, {0, 1}) > 0.2;
    };
    EXPECT_FALSE(isDrawn());
    style.transparentObjects = true;
    EXPECT_TRUE(isDrawn());
}

// Outlines, what houses hide, and selected objects, from packed squares as from display lists.
TEST(PaintMap, AnOverviewLooksLikeItsObjects)
{
    SampleMap map;
    OverviewPartMaker maker;
    const auto add = [&](ObjectKind kind, DrawKind drawKind, int order, DisplayList list) {
        // The same display list goes to the map and to the overview maker under one handle, so
        // both pictures show the same objects and the selection finds them in both.
        const OBJHANDLE object = map.Add(kind, order, list);
        maker.Add({order, drawKind, object}, order - 1, list);
        return object;
    };
    const QvPoints3 yard{At(60, 60), At(60, 140), At(140, 140), At(140, 60), At(60, 60)};
    QvPoints3 house{At(20, 20), At(20, 180), At(180, 180), At(180, 20), At(20, 20)};
    house.insert(house.end(), yard.begin(), yard.end());
    // Points 0 to 4 are the house, so 5 is the first of the yard and starts a second contour.
    house[5].flags = VertexFlag::Hole;
    DisplayList building = List({Line(house)});
    building.blanking = {{house, BackgroundColour}};
    const OBJHANDLE selected = add(ObjectKind::Area, DrawKind::Area, 20, building);
    // The first stretch crosses the house at 100 m: the blanking hides it between 20 and 60 and
    // between 140 and 180, and the yard lets it through. The gap then leads to a second stretch at
    // 5 m, outside the house.
    add(ObjectKind::Line, DrawKind::Line, 10,
        List({Line({At(100, 0), At(100, 190, VertexFlag::Gap), At(5, 5), At(5, 190)})}));
    MapPicture packed;
    packed.overview = {std::make_shared<const OverviewPart>(maker.Take())};
    MapStyle style = PlainStyle();
    const auto differ = [&] {
        const auto draw = [&](const MapPicture& picture) { return Draw(picture, style, {corner, 0.5}, {100, 100}); };
        return GreatestDifference(draw({map.objects, {}, {}}), draw(packed));
    };
    EXPECT_LE(differ(), 16);
    style.selected = std::make_shared<ObjectSet>(std::array{selected});
    EXPECT_LE(differ(), 16);
}

TEST(AdjustColorToBackground, AColourThatNobodyCouldSeeIsTurnedRound)
{
    EXPECT_EQ(AdjustColorToBackground({0xFFFFFF}, {0xFFFFFF}), Colour{0});
    // 0xF5 is 10 away from 0xFF and still gets turned into its complement, 0xFF - 0xF5 = 0x0A.
    // With 0xF4, 11 away, the colour stays.
    EXPECT_EQ(AdjustColorToBackground({0xF5FFFF}, {0xFFFFFF}), Colour{0x0A0000});
    EXPECT_EQ(AdjustColorToBackground({0xF4FFFF}, {0xFFFFFF}), Colour{0xF4FFFF});
}

TEST(MapFont, WidthsAddUpAndGrowWithTheHeight)
{
    const MapFont& font = *PlainStyle().font;
    EXPECT_GT(font.Width("0", 2), 1);
    // The literal is split because a hexadecimal escape would take the digits 12 as part of
    // itself.
    EXPECT_DOUBLE_EQ(font.Width("\xB9"
                                "12",
                                4),
                     2 * (font.Width("\xB9", 2) + font.Width("12", 2))); // a with ogonek
    const QRectF box = font.Outline("H", 2).boundingRect();
    // The outline stands on a baseline at 0 with y running down, so the top of a capital is
    // negative.
    EXPECT_NEAR(-box.top(), 2, 0.25) << "capitals are about as high as the text";
}
