#include "gui/map/mappainter.h"
#include "qvcontrols/test/application.h"
#include "samplemap.h"

#include <gmock/gmock.h>

using namespace qv;
using namespace qv::test;

namespace {

const auto* application = testing::AddGlobalTestEnvironment(new qv::test::Application);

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

// The outline of a land use is dotted, and the parcel of the same shape above it is not.
TEST(PaintMap, ADashedEdgeHidesNoLine)
{
    const QvPoints3 square{At(1.05, 1.05), At(1.05, 9.05), At(9.05, 9.05), At(9.05, 1.05), At(1.05, 1.05)};
    SampleMap parcel;
    parcel.Add(ObjectKind::Area, 30, List({Line(square)}));
    SampleMap both = parcel;
    both.Add(ObjectKind::Area, 20, List({Line(square, {}, {0.5, 0.5})}));
    const auto draw = [](const SampleMap& map) {
        return Draw({map.objects, nullptr, {}}, PlainStyle(), {corner, 10}, {100, 100});
    };
    EXPECT_LE(GreatestDifference(draw(parcel), draw(both)), 100); // a missing line would make 255
}
