/*
 * Computes Boolean operations on polygons, and the places that winding ways enclose, in whole grid
 * steps instead of metres. Both entry points load their contours into one list of closed rings,
 * marking each vertex with the bit of its operand, and differ after that only in the rule handed
 * to BoundaryOf. Follow splits the rings in place where they meet and then collects the wanted
 * boundary. For maps, cleaning and uniting alternate on the result before it is sorted and scaled
 * back to metres. Rings draw on an arena local to the entry point, so results are copied out
 * before it ends.
 */
#include "qvcommon/clip/operations.h"

#include "qvcommon/clip/boundary.h"
#include "qvcommon/clip/cleaning.h"
#include "qvcommon/clip/grid.h"
#include "qvcommon/clip/noding.h"
#include "qvcommon/geometry/qvrect.h"

#include <algorithm>

namespace qv::clip {

namespace {

// Whole numbers of grid steps stay exact in doubles up to here. No coordinate on Earth comes near it.
constexpr double farthestCoordinate = 0x1p26;

// Also false for NaN and infinity, since a comparison with NaN fails. The limit of 2^26 m is 2^51
// grid steps, where a double still holds halves of a step.
bool IsUsable(const CQvPoint2& point)
{
    return std::abs(point.x) < farthestCoordinate && std::abs(point.y) < farthestCoordinate;
}

double ToGrid(double coordinate)
{
    // The cast cuts towards zero, so the half must carry the sign of the coordinate: -0.7 steps
    // become -1.2 and then -1, whereas adding +0.5 would give 0.
    return static_cast<double>(static_cast<std::int64_t>(coordinate / GridStep + (coordinate < 0 ? -0.5 : 0.5)));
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

// Closes the ring that begins at `start`, or takes it back when it surrounds nothing.
void FinishRing(Rings& rings, std::size_t start)
{
    // A contour may repeat its first vertex at the end, or come to do so by rounding. A, B, A
    // shrinks to A, B here and then fails the minimum of three below.
    while (rings.size() > start + 1 && rings.back().point == rings[start].point)
        rings.pop_back();
    if (rings.size() < start + 3)
        rings.resize(start);
    CloseRing(rings, start);
}

void AddVertex(Rings& rings, const CQvPoint2& point, std::uint8_t polygon)
{
    rings.push_back({.point = point, .source = static_cast<std::int32_t>(rings.size()), .polygon = polygon});
}

void AddRing(Rings& rings, const QvPoints2& vertices, std::uint8_t polygon)
{
    const std::size_t start = rings.size();
    for (const CQvPoint2& vertex : vertices) {
        if (!IsUsable(vertex))
            continue;
        const CQvPoint2 point{ToGrid(vertex.x), ToGrid(vertex.y)};
        // Compared after rounding, so that different vertices within one cell make no edge without
        // length. The size check keeps the first vertex from being compared with the end of the
        // previous ring.
        if (rings.size() == start || rings.back().point != point)
            AddVertex(rings, point, polygon);
    }
    FinishRing(rings, start);
}

// Contours that lie beside `relevant` change nothing and are left out.
void AddPolygon(Rings& rings, const PO_POLYGON& polygon, std::uint8_t bit, const CQvRect* relevant)
{
    for (const PO_VERTEX_LIST& contour : polygon)
        if (!relevant || ExtentOf(contour).Overlaps(*relevant))
            AddRing(rings, contour.vertices, bit);
}

void ReplaceBy(const Contours& contours, Rings& rings)
{
    rings.clear();
    for (const Contour& contour : contours.all) {
        const std::size_t start = rings.size();
        // These points are grid steps already and must not pass through ToGrid again. The
        // operation has been carried out, so one operand bit serves for all.
        for (std::int32_t i = contour.first; i < contour.last; ++i)
            AddVertex(rings, contours.points[i], SubjectBit);
        FinishRing(rings, start);
    }
}

struct Found
{
    Contours contours;
    Scratch<CQvPoint2> passed; // see SplitEdges
    bool areNear = false;
};

template <typename Wanted>
Found Follow(Rings& rings, Wanted wanted, Splitting splitting)
{
    SplitEdges edges = SplitAtCrossings(rings, splitting);
    std::optional<Contours> result = BoundaryOf(wanted, rings, edges.tree);
    if (!result) { // a crossing at a very flat angle was found beside its edges
        SplitEdges again = SplitAtCrossings(rings, Splitting::UntilNoneIsLeft);
        // The second search starts from edges already split by the first and may not meet the same
        // places again, so the findings of both are kept.
        again.passed.insert(again.passed.end(), edges.passed.begin(), edges.passed.end());
        again.areNear |= edges.areNear;
        edges = std::move(again);
        result = BoundaryOf(wanted, rings, edges.tree);
    }
    return {std::move(result.value()), std::move(edges.passed), edges.areNear};
}

// Returns whether anything may have changed.
bool Clean(Found& found)
{
    // Kept in a variable so that both steps run, the joining first, whatever either of them
    // returns.
    const bool areJoined = JoinTwins(found.contours, found.passed);
    return Clean(found.contours) || areJoined || found.areNear;
}

// Moving vertices by a millimetre can make narrow parts overlap, so what was cleaned is united once more. So is what
// narrows to nothing somewhere, and would pass for a contour that crosses itself.
void CleanAndUnite(Found& found, Rings& rings)
{
    constexpr int mostRepetitions = 10;
    // Clean stands before the count, so the last union is cleaned too: at most ten unions and
    // eleven cleanings.
    for (int left = mostRepetitions; Clean(found) && left > 0; --left) {
        ReplaceBy(found.contours, rings);
        found = Follow(rings, QvPoOp::Union, Splitting::JoinNear);
    }
}

PO_POLYGON ToPolygon(const Contours& contours)
{
    PO_POLYGON polygon;
    polygon.reserve(contours.all.size());
    for (const Contour& contour : contours.all) {
        QvPoints2& vertices = polygon.emplace_back(PO_VERTEX_LIST{{}, contour.isHole}).vertices;
        vertices.reserve(contour.Size());
        for (std::int32_t i = contour.first; i < contour.last; ++i)
            vertices.push_back({contours.points[i].x * GridStep, contours.points[i].y * GridStep});
    }
    return polygon;
}

template <typename Wanted>
PO_POLYGON Result(Rings& rings, Wanted wanted, Detail detail)
{
    Found found = Follow(rings, wanted, Splitting::Usual);
    if (detail == Detail::OfMaps)
        CleanAndUnite(found, rings);
    SortFromEast(found.contours);
    return ToPolygon(found.contours);
}

} // namespace

PO_POLYGON Clip(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip, Detail detail)
{
    const CQvRect subjectExtent = ExtentOf(subject);
    const CQvRect clipExtent = ExtentOf(clip);
    const bool needsClipBesideSubject = operation == QvPoOp::Union || operation == QvPoOp::Xor;
    const std::size_t vertices = CountVertices(subject) + CountVertices(clip);
    Arena arena(vertices);
    Rings rings(&arena);
    rings.reserve(vertices + subject.size() + clip.size());
    // Only an intersection can ignore parts of the subject. Clip contours beside the subject
    // matter to Union and Xor alone: with a subject from x = 0 to 10, one from 20 to 30 takes
    // nothing away in a difference.
    AddPolygon(rings, subject, SubjectBit, operation == QvPoOp::Intersection ? &clipExtent : nullptr);
    AddPolygon(rings, clip, ClipBit, needsClipBesideSubject ? nullptr : &subjectExtent);
    return Result(rings, operation, detail);
}

PO_POLYGON PlacesInside(const PO_POLYGON& ways, Turning wanted, Detail detail)
{
    const std::size_t vertices = CountVertices(ways);
    Arena arena(vertices);
    Rings rings(&arena);
    rings.reserve(vertices + ways.size());
    AddPolygon(rings, ways, SubjectBit, nullptr);
    return Result(rings, wanted, detail);
}

} // namespace qv::clip
