#include "gui/map/mappainter.h"
#include "qvcontrols/test/application.h"
#include "samplemap.h"

#include <QDir>

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

const auto* application = testing::AddGlobalTestEnvironment(new qv::test::Application);

// National coordinates are this large.
constexpr CQvPoint2 corner{5'650'000, 7'500'000};

CQvPoint3 At(double south, double east, VertexFlags flags = {})
{
    return {corner.x - south, corner.y + east, flags};
}

StrokeItem Line(QvPoints3 points, Colour colour = {}, std::vector<double> dashes = {}, double width = 0.18)
{
    return {std::move(points), {colour, width, std::move(dashes)}, 0x17};
}

TextItem Text(std::string text, double south, double east, double height, double angle = 0)
{
    TextItem item;
    item.text = std::move(text);
    item.position = At(south, east);
    item.height = height;
    item.angle = angle;
    return item;
}

// A block of a town, as offices draw it.
SampleMap Town()
{
    static const def_symbol tree{"TREE",
                                 2,
                                 {-1, -1},
                                 {1, 1},
                                 {{InheritedColour, -1, {{-1, 0}, {1, 0}}}, {InheritedColour, -1, {{0, -1}, {0, 1}}}},
                                 {},
                                 {}};
    static const def_symbol lamp{
        "LAMP", 1.5, {-0.75, -0.75}, {0.75, 0.75}, {}, {{InheritedColour, {{{-0.5, -0.5}, {-0.5, 0.5}, {0.7, 0}}}}},
        {}};
    constexpr Colour green = Colour::FromRgb(0, 130, 0), blue = Colour::FromRgb(0, 90, 220),
                     red = Colour::FromRgb(220, 0, 0), brown = Colour::FromRgb(150, 80, 20);
    SampleMap map;
    for (int i = 0; i < 6; ++i) {
        const double east = 10 + i * 22;
        const QvPoints3 parcel{At(10, east), At(10, east + 22), At(60, east + 24), At(60, east + 2), At(10, east)};
        map.Add(ObjectKind::Area, 10,
                List({Line(parcel, green)}, {Text(std::to_string(120 + i) + "/2", 55, east + 8, 2)}));
        const QvPoints3 house{At(20, east + 5), At(20, east + 15), At(32, east + 15), At(32, east + 5),
                              At(20, east + 5)};
        DisplayList building = List({Line(house, {}, {}, 0.35)}, {Text("m2", 28, east + 8, 1.8)});
        building.blanking = {{house, BackgroundColour}};
        map.Add(ObjectKind::Area, 20, building);
        map.Add(ObjectKind::Point, 30, List({SymbolItem{&tree, At(45, east + 12), 0, 1, 1, green, 0.18}}));
    }
    map.Add(ObjectKind::Line, 15, List({Line({At(25, 0), At(24, 150)}, blue, {3, 1})}, {Text("wo100", 24, 146, 1.5)}));
    map.Add(ObjectKind::Line, 15, List({Line({At(66, 0), At(66, 80), At(72, 90), At(90, 92)}, red, {2, 1, 0.3, 1})}));
    map.Add(ObjectKind::Line, 15, List({Line({At(80, 10, VertexFlag::ArcStart), At(70, 40), At(85, 70)}, brown)}));
    for (int i = 0; i < 8; ++i)
        map.Add(ObjectKind::Point, 30, List({SymbolItem{&lamp, At(69, 8.0 + i * 17), i * 0.4, 1, 1, red, 0.18}}));
    map.Add(ObjectKind::Point, 40,
            List({}, {Text("ul. \x8Ar\xF3"
                           "dmiejska",
                           78, 95, 3, 0.2)}));
    return map;
}

void Keep(const QImage& image, const QString& name)
{
    if (const QString folder = qEnvironmentVariable("QV_PICTURES"); !folder.isEmpty())
        image.save(QDir(folder).filePath(name));
}

// How much the two pictures differ at the worst pixel, 0 to 255.
int GreatestDifference(const QImage& a, const QImage& b)
{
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
    const MapPicture picture{map.objects, nullptr, {}};
    for (const double scale : {2.0, 5.0, 9.5}) {
        const MapToDevice toDevice{corner, scale};
        const QSize size(768, 768);
        const QImage whole = Draw(picture, PlainStyle(), toDevice, size);
        QImage joined(size, QImage::Format_RGB32);
        QPainter painter(&joined);
        constexpr int tile = 128;
        for (int y = 0; y < size.height(); y += tile)
            for (int x = 0; x < size.width(); x += tile)
                painter.drawImage(x, y, Draw(picture, PlainStyle(), toDevice, {tile, tile}, {x, y}));
        painter.end();
        Keep(whole, QStringLiteral("town-%1.png").arg(scale));
        Keep(joined, QStringLiteral("town-tiles-%1.png").arg(scale));
        EXPECT_LE(GreatestDifference(whole, joined), 16) << "at " << scale << " pixels per metre";
    }
}
