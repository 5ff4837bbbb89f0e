/*
 * Cuts polygons into triangles by taking off one corner at a time; the triangles hold indexes into
 * the caller's list of points. GMPoly2Triangles hands a single contour straight to EarCutter.
 * GMPolygons2Triangles first turns outer contours and holes opposite ways, has them grouped into
 * parts, and lets HoleJoiner work the holes of each part into its outline. This must come before
 * the cutting, because EarCutter knows just one outline. Corners that cannot be cut and holes that
 * cannot be joined make the result incomplete, but the triangles found so far stay in it.
 */
#include "qvcommon/clip/triangulation.h"

#include "qvcommon/clip/connectedparts.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

using qv::clip::ConnectedPart;
using qv::clip::Outline;

// Holds the corners not yet cut in left_, which shrinks by one with each ear, so one object serves
// for one call of Cut.
class EarCutter
{
public:
    EarCutter(std::span<const CQvPoint3> points, Outline outline) : points_(points), left_(std::move(outline))
    {
        // The sum over a fan from the first corner has the sign of the outline's turning. IsLeft
        // multiplies by that sign, so callers may pass outlines of either turning.
        double area = 0;
        for (std::size_t i = 1; i + 1 < left_.size(); ++i)
            area += Turn(left_[0], left_[i], left_[i + 1]);
        direction_ = area < 0 ? -1 : 1;
    }

    // Goes round the outline until three corners are left or a whole round finds no ear. The
    // latter leaves more than three, which is what isComplete reports.
    GMTriangulation Cut()
    {
        GMTriangulation result;
        bool isCutting = true;
        while (left_.size() > 3 && isCutting) {
            isCutting = false;
            // After an ear is erased the next corner moves into its place and i steps past it,
            // which spreads the ears instead of fanning them from one corner. Corners 0 to 5 of a
            // regular hexagon give (0,1,2), (2,3,4), (4,5,0) and at last (0,2,4).
            for (std::size_t i = 1; i <= left_.size() && left_.size() > 3; ++i) {
                const std::size_t ear = i % left_.size();
                if (!IsEar(ear))
                    continue;
                AddTriangle(result, {At(ear, -1), left_[ear], At(ear, 1)});
                left_.erase(left_.begin() + static_cast<std::ptrdiff_t>(ear));
                isCutting = true;
            }
        }
        result.isComplete = left_.size() <= 3;
        if (left_.size() == 3)
            AddTriangle(result, {left_[0], left_[1], left_[2]});
        return result;
    }

private:
    // Where the outline runs along a bridge and back, a corner comes twice and the triangle is none.
    static void AddTriangle(GMTriangulation& result, const std::array<std::int32_t, 3>& corners)
    {
        if (corners[0] != corners[1] && corners[1] != corners[2] && corners[2] != corners[0])
            result.triangles.push_back({corners});
    }

    std::int32_t At(std::size_t place, int step) const
    {
        // A step of -1 becomes the largest std::size_t, and the sum wraps round to place + size -
        // 1; adding the size first keeps place 0 from falling below zero.
        return left_[(place + left_.size() + static_cast<std::size_t>(step)) % left_.size()];
    }

    double Turn(std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        return qv::Cross(qv::Difference(points_[a], points_[b]), qv::Difference(points_[a], points_[c]));
    }

    bool IsLeft(std::int32_t from, std::int32_t to, std::int32_t point) const
    {
        // Points on the line count as left, so a straight corner can be cut off as a flat triangle
        // and does not stop the cutting.
        return direction_ * Turn(from, to, point) >= 0;
    }

    bool IsEar(std::size_t place) const
    {
        const std::int32_t a = At(place, -1);
        const std::int32_t b = left_[place];
        const std::int32_t c = At(place, 1);
        if (!IsLeft(a, b, c))
            return false;
        // Where the outline turns inwards it may reach into the triangle; nowhere else.
        for (std::size_t i = 0; i < left_.size(); ++i) {
            const std::int32_t other = left_[i];
            // Compares places, not indexes, since a bridge repeats indexes and different vertices
            // may share a place.
            const auto isAt = [&](std::int32_t corner) { return points_[other].EqualsXY(points_[corner], 0); };
            if (isAt(b) && i != place && (IsInCorner(place, At(i, -1)) || IsInCorner(place, At(i, 1))))
                return false;
            if (IsLeft(a, b, other) && IsLeft(b, c, other) && IsLeft(c, a, other) && !isAt(a) && !isAt(b) && !isAt(c) &&
                direction_ * Turn(At(i, -1), other, At(i, 1)) <= 0)
                return false;
        }
        return true;
    }

    // An outline that passes the ear's corner once more may leave it into the triangle and go on through its far side.
    bool IsInCorner(std::size_t place, std::int32_t point) const
    {
        // Both tests are strict: a passage that merely runs back along one of the ear's own edges,
        // as at a bridge, does not count as inside.
        return !IsLeft(left_[place], At(place, -1), point) && !IsLeft(At(place, 1), left_[place], point);
    }

    std::span<const CQvPoint3> points_;
    Outline left_;
    int direction_;
};

Outline OutlineOf(std::span<const CQvPoint3> points, qv::Vertices contour)
{
    // The contour must be a view into points itself, not a copy, as the index comes from the
    // distance of the pointers. A closed contour of five points that begins at index 4 gives 4, 5,
    // 6, 7, without the repeated end.
    const auto start = static_cast<std::int32_t>(contour.data() - points.data());
    const bool isClosed = contour.size() > 1 && contour.front().EqualsXY(contour.back(), 0);
    Outline outline;
    for (std::size_t i = 0; i + (isClosed ? 1 : 0) < contour.size(); ++i)
        outline.push_back(start + static_cast<std::int32_t>(i));
    return outline;
}

// Joins the holes of a part to its outline by bridges, along which it runs there and back.
class HoleJoiner
{
public:
    explicit HoleJoiner(std::span<const CQvPoint3> points) : points_(points) {}

    // Leaves the holes that no free bridge reaches.
    void Join(ConnectedPart& part)
    {
        const auto tryJoin = [&](const Outline& hole) { return TryJoin(part.outline, hole); };
        // A joined hole adds corners to the outline, and these may be in reach of a hole that
        // failed before; so the rounds go on until one joins nothing.
        while (std::erase_if(part.holes, tryJoin) > 0)
            continue;
    }

private:
    bool TryJoin(Outline& outline, const Outline& hole)
    {
        for (std::size_t i = 0; i < hole.size(); ++i)
            for (std::size_t j = 0; j < outline.size(); ++j)
                if (LiesInCorner(outline, j, hole[i]) && LiesInCorner(hole, i, outline[j]) &&
                    IsFree(hole[i], outline[j])) {
                    // The edges of the area do not contain the bridges, so they are kept here for
                    // IsFree to hold later bridges off them.
                    bridges_.push_back({points_[hole[i]], points_[outline[j]]});
                    // The way runs from the hole's corner once round to the same corner, then back
                    // to the outline's. Outline 0,1,2,3 and hole 4,5,6 joined from 5 to 2 become
                    // 0,1,2,5,6,4,5,2,3.
                    Outline way(hole.begin() + static_cast<std::ptrdiff_t>(i), hole.end());
                    way.insert(way.end(), hole.begin(), hole.begin() + static_cast<std::ptrdiff_t>(i) + 1);
                    way.push_back(outline[j]);
                    outline.insert(outline.begin() + static_cast<std::ptrdiff_t>(j) + 1, way.begin(), way.end());
                    return true;
                }
        return false;
    }

    // An outline may pass a vertex several times; only one of the passages opens to the point.
    bool LiesInCorner(const Outline& outline, std::size_t place, std::int32_t point) const
    {
        const CQvPoint3& corner = points_[outline[place]];
        const CQvPoint3& before = points_[outline[place == 0 ? outline.size() - 1 : place - 1]];
        const CQvPoint3& after = points_[outline[place + 1 < outline.size() ? place + 1 : 0]];
        const auto isLeft = [](const CQvPoint3& from, const CQvPoint3& to, const CQvPoint3& other) {
            return qv::Cross(qv::Difference(from, to), qv::Difference(from, other)) < 0;
        };
        // The side is fixed here, unlike in EarCutter, so the contours must already have the
        // turnings that GMPolygons2Triangles gives them. At a corner turning left the point must
        // be left of both edges, at others left of one is enough.
        const bool isLeftOfFirst = isLeft(before, corner, points_[point]);
        const bool isLeftOfSecond = isLeft(corner, after, points_[point]);
        return isLeft(before, corner, after) ? isLeftOfFirst && isLeftOfSecond : isLeftOfFirst || isLeftOfSecond;
    }

    bool IsFree(std::int32_t from, std::int32_t to) const
    {
        const auto passes = [&](const CQvPoint2& edgeFrom, const CQvPoint2& edgeTo) {
            const GMMeeting meeting =
                GMInters(points_[from], points_[to], edgeFrom, edgeTo, GMLineMode::Segments).meeting;
            // Edges that start at the bridge's own ends meet it there, so EndPoint has to pass;
            // edges without length are passed over.
            return edgeFrom == edgeTo || meeting == GMMeeting::None || meeting == GMMeeting::EndPoint;
        };
        return qv::VisitEdges(points_, passes) &&
               std::ranges::all_of(bridges_, [&](const auto& bridge) { return passes(bridge[0], bridge[1]); });
    }

    std::span<const CQvPoint3> points_;
    std::vector<std::array<CQvPoint2, 2>> bridges_;
};

} // namespace

GMTriangulation GMPoly2Triangles(std::span<const CQvPoint3> polygon)
{
    Outline outline = OutlineOf(polygon, polygon);
    return outline.size() < 3 ? GMTriangulation() : EarCutter(polygon, std::move(outline)).Cut();
}

GMTriangulation GMPolygons2Triangles(std::span<const CQvPoint3> area)
{
    if (area.size() <= 2 || !qv::StartsContour(area.front()))
        return {};
    // A single contour needs neither turning nor joining, since EarCutter finds the direction
    // itself.
    if (qv::ContourAt(area, 0).size() == area.size())
        return GMPoly2Triangles(area);
    std::vector<Outline> contours;
    for (const qv::Vertices contour : qv::ContoursOf(area)) {
        Outline outline = OutlineOf(area, contour);
        const int direction = contour.front().flags.Has(VertexFlag::Hole) ? -1 : 1;
        if (GMPolyDirection(contour) != direction)
            std::reverse(outline.begin(), outline.end());
        // Contours with fewer than three corners enclose nothing and are dropped without making
        // the result incomplete.
        if (outline.size() > 2)
            contours.push_back(std::move(outline));
    }
    GMTriangulation result;
    for (ConnectedPart& part : qv::clip::ConnectedParts(area, contours)) {
        HoleJoiner(area).Join(part);
        const auto [triangles, isComplete] = EarCutter(area, std::move(part.outline)).Cut();
        result.triangles.insert(result.triangles.end(), triangles.begin(), triangles.end());
        // One part that is not fully cut, or one hole left over by Join, makes the whole result
        // incomplete.
        result.isComplete = result.isComplete && isComplete && part.holes.empty();
    }
    return result;
}
