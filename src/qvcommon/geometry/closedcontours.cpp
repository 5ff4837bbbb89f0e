/*
 * Cuts a sequence of vertices into rings and sorts them into outer contours and holes. RingCutter
 * keeps the way walked so far and takes a ring off its end when a point comes up again. Nest then
 * gives each ring the smallest one around it, and the number of rings around it decides its kind.
 * Nesting uses outlines without arcs, while the result is put together from the rings as they were
 * cut.
 */
#include "qvcommon/geometry/closedcontours.h"

#include "qvcommon/base/hash.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"

#include <unordered_map>

namespace {

struct PointHash
{
    std::size_t operator()(const CQvPoint3& point) const { return qv::HashOf(point, qv::BitsOfReal(point.z)); }
};

// The marks are not compared, so a return with other flags is still seen. Points that are equal
// here must have equal hashes in PointHash.
struct IsSamePoint
{
    bool operator()(const CQvPoint3& a, const CQvPoint3& b) const { return a.EqualsXY(b, 0) && a.z == b.z; }
};

// Walks along points and cuts off a ring whenever the way comes back to where it was.
class RingCutter
{
public:
    explicit RingCutter(qv::WayThroughStart throughStart) : throughStart_(throughStart) {}

    std::vector<QvPoints3> Cut(std::span<const CQvPoint3> points)
    {
        for (const CQvPoint3& point : points)
            Pass(point);
        if (!way_.empty()) {
            CQvPoint3 end = way_.front();
            // This point only closes the ring and begins no edge, so it carries no marks.
            end.flags = {};
            Pass(end);
        }
        return std::move(rings_);
    }

private:
    void Pass(const CQvPoint3& point)
    {
        const auto [known, isNew] = places_.try_emplace(point, way_.size());
        if (isNew) {
            way_.push_back(point);
            return;
        }
        // Copied, as `known` is no longer valid once its entry is erased below. On the way A B C
        // D, a return to B has place 1: the ring is B C D B, the way shrinks to A, and B is added
        // again.
        const std::size_t place = known->second;
        const auto start = way_.begin() + static_cast<std::ptrdiff_t>(place);
        const bool isRing = way_.end() - start > 2; // less is a repeated point or a spike
        if (isRing)
            rings_.emplace_back(start, way_.end()).push_back(point);
        // The points have to be forgotten while way_ still holds them. It also makes the second
        // Pass find the point new, so it goes no deeper.
        for (auto passed = start; passed != way_.end(); ++passed)
            places_.erase(*passed);
        way_.resize(place);
        const bool beginsAnew = isRing && place == 0 && throughStart_ == qv::WayThroughStart::BeginsAnew;
        if (!beginsAnew)
            Pass(point); // with the marks of the edge that goes on from here
    }

    qv::WayThroughStart throughStart_;
    QvPoints3 way_;
    // The index in way_ of each point there; the two must change together.
    std::unordered_map<CQvPoint3, std::size_t, PointHash, IsSamePoint> places_;
    std::vector<QvPoints3> rings_;
};

struct Ring
{
    QvPoints3 outline; // without arcs
    CQvRect extent;
    double area = 0;
    std::ptrdiff_t parent = -1;
};

bool LiesIn(const Ring& inner, const Ring& outer)
{
    constexpr double smallestArea = 0.01;
    // The outer ring must be strictly larger, so no ring is its own parent and the chain of
    // parents always ends. Rings too small for the limit get no parent and so count as outer.
    if (inner.area >= outer.area || inner.area <= smallestArea || !inner.extent.Overlaps(outer.extent))
        return false;
    for (const CQvPoint3& point : inner.outline) {
        const GMPosition position = GMInPoly(outer.outline, point);
        // A point on the other ring's edge decides nothing; the first one clearly inside or
        // outside does.
        if (position == GMPosition::Inside || position == GMPosition::Outside)
            return position == GMPosition::Inside;
    }
    return false;
}

// Every ring with the smallest one that surrounds it.
std::vector<Ring> Nest(const std::vector<QvPoints3>& contours)
{
    std::vector<Ring> rings;
    for (const QvPoints3& contour : contours) {
        Ring ring;
        ring.outline = GMArcPoly2Poly(contour, qv::FineArcStep);
        ring.extent = GMPolyBoundaryRect(ring.outline);
        ring.area = GMPolyArea(ring.outline, 0);
        rings.push_back(std::move(ring));
    }
    for (Ring& inner : rings)
        for (std::size_t i = 0; i < rings.size(); ++i)
            if ((inner.parent < 0 || rings[i].area < rings[inner.parent].area) && LiesIn(inner, rings[i]))
                inner.parent = static_cast<std::ptrdiff_t>(i);
    return rings;
}

bool IsOuter(const std::vector<Ring>& rings, std::size_t ring)
{
    bool isOuter = true;
    // No ring around it makes an outer contour, one a hole, two an island in that hole, which is
    // outer again.
    for (std::ptrdiff_t parent = rings[ring].parent; parent >= 0; parent = rings[parent].parent)
        isOuter = !isOuter;
    return isOuter;
}

void Append(QvPoints3& to, const QvPoints3& contour, VertexFlag kind)
{
    to.insert(to.end(), contour.begin(), contour.end());
    to[to.size() - contour.size()].flags |= kind;
}

} // namespace

std::vector<QvPoints3> qv::CutIntoRings(std::span<const CQvPoint3> way, WayThroughStart throughStart)
{
    return RingCutter(throughStart).Cut(way);
}

QvPoints3 GMArea2ClosedContours(std::span<const CQvPoint3> points)
{
    if (points.size() <= 2)
        return {points.begin(), points.end()};
    std::vector<QvPoints3> contours = qv::CutIntoRings(points);
    // Earlier contour marks may now sit in the middle of a ring; Append sets new ones on the first
    // vertices.
    for (QvPoints3& contour : contours)
        for (CQvPoint3& point : contour)
            point.flags.Set(ContourStart, false);

    QvPoints3 result;
    result.reserve(points.size() + 1);
    if (contours.size() == 1) {
        Append(result, contours[0], VertexFlag::OuterContour);
        return result;
    }
    const std::vector<Ring> rings = Nest(contours);
    for (std::size_t outer = 0; outer < rings.size(); ++outer) {
        if (!IsOuter(rings, outer))
            continue;
        Append(result, contours[outer], VertexFlag::OuterContour);
        // Only direct children are holes of this contour. Rings inside those are outer themselves,
        // so each ring is written once.
        for (std::size_t i = 0; i < rings.size(); ++i)
            if (rings[i].parent == static_cast<std::ptrdiff_t>(outer))
                Append(result, contours[i], VertexFlag::Hole);
    }
    return result;
}
