#include "qvcommon/clip/triangulation.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

// Indexes of points, in the order of a contour.
using Outline = std::vector<std::int32_t>;

class EarCutter
{
public:
    EarCutter(std::span<const CQvPoint3> points, Outline outline) : points_(points), left_(std::move(outline))
    {
        double area = 0;
        for (std::size_t i = 1; i + 1 < left_.size(); ++i)
            area += Turn(left_[0], left_[i], left_[i + 1]);
        direction_ = area < 0 ? -1 : 1;
    }

    GMTriangulation Cut()
    {
        GMTriangulation result;
        bool isCutting = true;
        while (left_.size() > 3 && isCutting) {
            isCutting = false;
            for (std::size_t i = 1; i <= left_.size() && left_.size() > 3; ++i) {
                const std::size_t ear = i % left_.size();
                if (!IsEar(ear))
                    continue;
                result.triangles.push_back({{At(ear, -1), left_[ear], At(ear, 1)}});
                left_.erase(left_.begin() + static_cast<std::ptrdiff_t>(ear));
                isCutting = true;
            }
        }
        result.isComplete = left_.size() <= 3;
        if (left_.size() == 3)
            result.triangles.push_back({{left_[0], left_[1], left_[2]}});
        return result;
    }

private:
    std::int32_t At(std::size_t place, int step) const
    {
        return left_[(place + left_.size() + static_cast<std::size_t>(step)) % left_.size()];
    }

    double Turn(std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        return qv::Cross(qv::Difference(points_[a], points_[b]), qv::Difference(points_[a], points_[c]));
    }

    bool IsEar(std::size_t place) const
    {
        const std::int32_t a = At(place, -1);
        const std::int32_t b = left_[place];
        const std::int32_t c = At(place, 1);
        const auto isLeft = [&](std::int32_t from, std::int32_t to, std::int32_t point) {
            return direction_ * Turn(from, to, point) >= 0;
        };
        if (!isLeft(a, b, c))
            return false;
        // Where the outline turns inwards it may reach into the triangle; nowhere else.
        for (std::size_t i = 0; i < left_.size(); ++i) {
            const std::int32_t other = left_[i];
            const auto isAt = [&](std::int32_t corner) { return points_[other].EqualsXY(points_[corner], 0); };
            if (isLeft(a, b, other) && isLeft(b, c, other) && isLeft(c, a, other) && !isAt(a) && !isAt(b) && !isAt(c) &&
                direction_ * Turn(At(i, -1), other, At(i, 1)) <= 0)
                return false;
        }
        return true;
    }

    std::span<const CQvPoint3> points_;
    Outline left_;
    int direction_;
};

Outline OutlineOf(std::span<const CQvPoint3> points, qv::Vertices contour)
{
    const auto start = static_cast<std::int32_t>(contour.data() - points.data());
    const bool isClosed = contour.size() > 1 && contour.front().EqualsXY(contour.back(), 0);
    Outline outline;
    for (std::size_t i = 0; i + (isClosed ? 1 : 0) < contour.size(); ++i)
        outline.push_back(start + static_cast<std::int32_t>(i));
    return outline;
}

// Joins contours to one outline by bridges, along which it runs there and back.
class ContourJoiner
{
public:
    explicit ContourJoiner(std::span<const CQvPoint3> points) : points_(points) {}

    // Leaves in `contours` those that no free bridge reaches.
    Outline Join(std::vector<Outline>& contours)
    {
        outline_ = std::move(contours.front());
        contours.erase(contours.begin());
        while (std::erase_if(contours, [this](const Outline& contour) { return TryJoin(contour); }) > 0)
            continue;
        return std::move(outline_);
    }

private:
    bool TryJoin(const Outline& contour)
    {
        for (std::size_t i = 0; i < contour.size(); ++i)
            for (std::size_t j = 0; j < outline_.size(); ++j)
                if (LiesInCorner(j, contour[i]) && IsFree(contour[i], outline_[j])) {
                    bridges_.push_back({points_[contour[i]], points_[outline_[j]]});
                    Outline way(contour.begin() + static_cast<std::ptrdiff_t>(i), contour.end());
                    way.insert(way.end(), contour.begin(), contour.begin() + static_cast<std::ptrdiff_t>(i) + 1);
                    way.push_back(outline_[j]);
                    outline_.insert(outline_.begin() + static_cast<std::ptrdiff_t>(j) + 1, way.begin(), way.end());
                    return true;
                }
        return false;
    }

    // An outline passes a vertex several times when bridges end there; only one of the passages opens to the point.
    bool LiesInCorner(std::size_t place, std::int32_t point) const
    {
        const CQvPoint3& corner = points_[outline_[place]];
        const CQvPoint3& before = points_[outline_[place == 0 ? outline_.size() - 1 : place - 1]];
        const CQvPoint3& after = points_[outline_[place + 1 < outline_.size() ? place + 1 : 0]];
        const auto isLeft = [](const CQvPoint3& from, const CQvPoint3& to, const CQvPoint3& other) {
            return qv::Cross(qv::Difference(from, to), qv::Difference(from, other)) < 0;
        };
        const bool isLeftOfFirst = isLeft(before, corner, points_[point]);
        const bool isLeftOfSecond = isLeft(corner, after, points_[point]);
        return isLeft(before, corner, after) ? isLeftOfFirst && isLeftOfSecond : isLeftOfFirst || isLeftOfSecond;
    }

    bool IsFree(std::int32_t from, std::int32_t to) const
    {
        const auto passes = [&](const CQvPoint2& edgeFrom, const CQvPoint2& edgeTo) {
            const GMMeeting meeting =
                GMInters(points_[from], points_[to], edgeFrom, edgeTo, GMLineMode::Segments).meeting;
            return edgeFrom == edgeTo || meeting == GMMeeting::None || meeting == GMMeeting::EndPoint;
        };
        return qv::VisitEdges(points_, passes) &&
               std::ranges::all_of(bridges_, [&](const auto& bridge) { return passes(bridge[0], bridge[1]); });
    }

    std::span<const CQvPoint3> points_;
    Outline outline_;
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
    std::vector<Outline> contours;
    for (const qv::Vertices contour : qv::ContoursOf(area)) {
        Outline outline = OutlineOf(area, contour);
        // Holes turn the other way, so that the area lies on one side of the joined outline.
        const int direction = contour.front().flags.Has(VertexFlag::Hole) ? -1 : 1;
        if (area.size() != contour.size() && GMPolyDirection(contour) != direction)
            std::reverse(outline.begin(), outline.end());
        if (outline.size() > 2)
            contours.push_back(std::move(outline));
    }
    if (contours.empty())
        return {};
    GMTriangulation result = EarCutter(area, ContourJoiner(area).Join(contours)).Cut();
    result.isComplete = result.isComplete && contours.empty();
    return result;
}
