// Polygons from arbitrary bytes: coordinates on a small lattice, some of them off by a few steps of the finest grid,
// where rounding does its worst.
#include "qvcommon/clip/operations.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

using qv::clip::Detail;

namespace {

constexpr double GridStep = 0x1p-25;
constexpr double Tolerance = 1e-5; // square metres

CQvPoint2 Point(std::uint8_t place, std::uint8_t offset)
{
    return {(place % 16) * 0.7 + (offset % 8) * GridStep, (place / 16) * 0.7 + (offset / 8 % 8) * GridStep};
}

double SignedArea(const PO_POLYGON& polygon)
{
    double sum = 0;
    for (const PO_VERTEX_LIST& contour : polygon)
        for (std::size_t i = 0; i < contour.vertices.size(); ++i) {
            const CQvPoint2& a = contour.vertices[i];
            const CQvPoint2& b = contour.vertices[i + 1 < contour.vertices.size() ? i + 1 : 0];
            sum += (a.y * b.x - a.x * b.y) / 2;
        }
    return sum;
}

void Require(bool condition)
{
    if (!condition)
        std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    PO_POLYGON polygons[2]{{{}}, {{}}};
    for (std::size_t i = 0; i + 1 < size && i < 120; i += 2) {
        PO_POLYGON& polygon = polygons[data[i + 1] >> 7];
        if ((data[i + 1] & 0x40) != 0)
            polygon.emplace_back();
        polygon.back().vertices.push_back(Point(data[i], data[i + 1]));
    }
    double areas[4];
    for (int i = 0; i < 4; ++i) {
        const PO_POLYGON result = qv::clip::Clip(static_cast<QvPoOp>(i), polygons[0], polygons[1], Detail::All);
        Require(qv::clip::Clip(QvPoOp::Union, result, {}, Detail::All) == result);
        areas[i] = SignedArea(result);
        const PO_POLYGON cleaned = qv::clip::Clip(static_cast<QvPoOp>(i), polygons[0], polygons[1], Detail::OfMaps);
        // What is a few steps of the grid wide may still fall together, so the same contours are not asked for.
        const PO_POLYGON again = qv::clip::Clip(QvPoOp::Union, cleaned, {}, Detail::OfMaps);
        Require(std::abs(SignedArea(again) - SignedArea(cleaned)) < Tolerance);
    }
    Require(std::abs(areas[3] - areas[2] - areas[1]) < Tolerance); // union = exclusive or + intersection
    Require(areas[0] > -Tolerance && areas[0] < areas[2] + Tolerance);

    // A way once around a contour surrounds it as often in one direction as the reversed way does in the other.
    PO_POLYGON reversed = polygons[0];
    for (PO_VERTEX_LIST& contour : reversed)
        std::ranges::reverse(contour.vertices);
    const double left = SignedArea(qv::clip::PlacesInside(polygons[0], qv::clip::Turning::Left, Detail::All));
    const double right = SignedArea(qv::clip::PlacesInside(reversed, qv::clip::Turning::Right, Detail::All));
    Require(std::abs(left - right) < Tolerance);
    return 0;
}
