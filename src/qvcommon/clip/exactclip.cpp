/*
 * Clips polygons on a grid of whole steps. Vertices are rounded to the grid and stored as closed
 * rings that carry the bit of their polygon; the rings are split where they cross, and BoundaryOf
 * picks the wanted contours, which are scaled back. ClipExactly and PlacesInside differ only in
 * the rings they collect and in what they ask for.
 */
#include "qvcommon/clip/exactclip.h"

#include "qvcommon/clip/boundary.h"
#include "qvcommon/clip/noding.h"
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
    // At the limit a coordinate is 2^51 steps, well within the 2^53 up to which doubles hold all
    // whole numbers. NaN fails the comparison and is refused, too.
    return std::abs(point.x) < FarthestCoordinate && std::abs(point.y) < FarthestCoordinate;
}

double ToGrid(double coordinate)
{
    // Rounds halves away from zero, so that both signs behave alike: 2.5 steps become 3 and -2.5
    // become -3.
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
        // Compares after rounding, as different vertices may fall on one grid point. The size
        // check keeps the last vertex of the previous ring out of it.
        if (IsUsable(vertex) && (rings.size() == start || rings.back().point != point))
            rings.push_back({.point = point, .source = static_cast<std::int32_t>(rings.size()), .polygon = polygon});
    }
    // The vertices A B C A become A B C, and CloseRing closes the ring. With fewer than three
    // left, nothing is enclosed and they are taken out.
    while (rings.size() > start + 1 && rings.back().point == rings[start].point)
        rings.pop_back();
    if (rings.size() < start + 3)
        rings.resize(start);
    CloseRing(rings, start);
}

// Contours that lie beside `relevant` change nothing and are left out.
void AddPolygon(Rings& rings, const PO_POLYGON& polygon, std::uint8_t bit, const CQvRect* relevant)
{
    for (const PO_VERTEX_LIST& contour : polygon)
        if (!relevant || ExtentOf(contour).Overlaps(*relevant))
            AddRing(rings, contour.vertices, bit);
}

template <typename Wanted>
PO_POLYGON SplitAndFollow(Rings rings, Wanted wanted)
{
    // Splitting changes `rings`, and the tree belongs to the split ones, so a second splitting
    // needs a new tree.
    EdgeTree tree = SplitAtCrossings(rings);
    std::optional<PO_POLYGON> result = BoundaryOf(wanted, rings, tree);
    if (!result) { // a crossing at a very flat angle was found beside its edges
        tree = SplitAtCrossings(rings, Splitting::UntilNoneIsLeft);
        result = BoundaryOf(wanted, rings, tree);
    }
    // Throws std::bad_optional_access if the second attempt gave no result either.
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
    // Only an intersection can do without subject contours beside the clip polygon; a difference
    // keeps them. Clip contours beside the subject matter only to Union and Xor.
    AddPolygon(rings, subject, SubjectBit, operation == QvPoOp::Intersection ? &clipExtent : nullptr);
    AddPolygon(rings, clip, ClipBit, needsClipBesideSubject ? nullptr : &subjectExtent);
    return SplitAndFollow(std::move(rings), operation);
}

PO_POLYGON PlacesInside(const PO_POLYGON& ways, Turning wanted)
{
    Rings rings;
    AddPolygon(rings, ways, SubjectBit, nullptr);
    return SplitAndFollow(std::move(rings), wanted);
}

} // namespace qv::clip
