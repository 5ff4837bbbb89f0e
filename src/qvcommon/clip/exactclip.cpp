#include "qvcommon/clip/exactclip.h"

#include "qvcommon/clip/noding.h"
#include "qvcommon/clip/sweep.h"
#include "qvcommon/geometry/qvrect.h"

#include <algorithm>

namespace qv::clip {

namespace {

// Operands and results lie on a grid this fine, so that the sweep computes with whole numbers.
constexpr double GridStep = 0x1p-25;

// Whole numbers of grid steps stay exact in doubles up to here. No coordinate on Earth comes near it.
constexpr double FarthestCoordinate = 0x1p26;

bool IsUsable(const CQvPoint2& point)
{
    return std::abs(point.x) < FarthestCoordinate && std::abs(point.y) < FarthestCoordinate;
}

double ToGrid(double coordinate)
{
    return std::trunc(coordinate / GridStep + (coordinate < 0 ? -0.5 : 0.5));
}

std::size_t CountVertices(const PO_POLYGON& polygon)
{
    std::size_t count = 0;
    for (const PO_VERTEX_LIST& contour : polygon)
        count += contour.vertices.size();
    return count;
}

CQvRect ExtentOf(const PO_VERTEX_LIST& contour)
{
    CQvRect extent;
    for (const CQvPoint2& vertex : contour.vertices)
        extent.Include(vertex);
    return extent;
}

CQvRect ExtentOf(const PO_POLYGON& polygon)
{
    CQvRect extent;
    for (const PO_VERTEX_LIST& contour : polygon)
        for (const CQvPoint2& vertex : contour.vertices)
            extent.Include(vertex);
    return extent;
}

void AddRing(Rings& rings, const QvPoints2& vertices, std::uint8_t polygon)
{
    const std::size_t start = rings.size();
    for (const CQvPoint2& vertex : vertices) {
        const CQvPoint2 point{ToGrid(vertex.x), ToGrid(vertex.y)};
        if (IsUsable(vertex) && (rings.size() == start || rings.back().point != point))
            rings.push_back({.point = point, .source = static_cast<std::int32_t>(rings.size()), .polygon = polygon});
    }
    while (rings.size() > start + 1 && rings.back().point == rings[start].point)
        rings.pop_back();
    if (rings.size() < start + 3)
        rings.resize(start);
    CloseRing(rings, start, rings.size());
}

// Contours that lie beside `relevant` change nothing and are left out.
void AddPolygon(Rings& rings, const PO_POLYGON& polygon, std::uint8_t bit, const CQvRect* relevant)
{
    for (const PO_VERTEX_LIST& contour : polygon)
        if (!relevant || ExtentOf(contour).Overlaps(*relevant))
            AddRing(rings, contour.vertices, bit);
}

template <typename Sweep>
PO_POLYGON SplitAndSweep(Rings rings, Sweep sweep)
{
    rings = SplitAtCrossings(std::move(rings));
    std::optional<PO_POLYGON> result = sweep(rings);
    if (!result) // a crossing at a very flat angle was found beside its edges
        result = sweep(SplitAtCrossings(std::move(rings), Splitting::UntilNoneIsLeft));
    for (PO_VERTEX_LIST& contour : result.value())
        for (CQvPoint2& vertex : contour.vertices)
            vertex = {vertex.x * GridStep, vertex.y * GridStep};
    return std::move(*result);
}

} // namespace

PO_POLYGON ClipExactly(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip)
{
    const CQvRect subjectExtent = ExtentOf(subject);
    const CQvRect clipExtent = ExtentOf(clip);
    const bool needsClipBesideSubject = operation == QvPoOp::Union || operation == QvPoOp::Xor;
    Rings rings;
    const std::size_t vertices = CountVertices(subject) + CountVertices(clip);
    rings.reserve(vertices + vertices / 8); // crossings add some
    AddPolygon(rings, subject, SubjectBit, operation == QvPoOp::Intersection ? &clipExtent : nullptr);
    AddPolygon(rings, clip, ClipBit, needsClipBesideSubject ? nullptr : &subjectExtent);
    return SplitAndSweep(std::move(rings), [&](const Rings& split) { return SweepRings(operation, split); });
}

PO_POLYGON PlacesInside(const PO_POLYGON& ways, Turning wanted)
{
    Rings rings;
    AddPolygon(rings, ways, SubjectBit, nullptr);
    return SplitAndSweep(std::move(rings), [&](const Rings& split) { return SweepWays(wanted, split); });
}

} // namespace qv::clip
