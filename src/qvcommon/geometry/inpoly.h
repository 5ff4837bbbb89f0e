// Where points, lines and areas lie in an area. Every contour is closed, and holes and further outer contours count.
#pragma once

#include "qvcommon/geometry/qvrect.h"
#include "qvcommon/geometry/tolerances.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// The numbers are part of the interface.
enum class GMPosition
{
    Outside = 0,
    Inside = 1,
    AtVertex = 2,
    OnEdge = 3
};

// In the whole area, or only in the contour that begins at vertex `start`. The first edge that the point touches
// decides between AtVertex and OnEdge.
GMPosition GMInPoly(std::span<const CQvPoint3> area, const CQvPoint2& point, double tolerance = qv::SamePlace,
                    std::ptrdiff_t start = -1);

// `whole`: all of A lies in B; otherwise the two overlap.
bool GMAreaInPoly(std::span<const CQvPoint3> areaA, std::span<const CQvPoint3> areaB, bool whole);

// True also for a line that only touches the boundary.
bool GMLineInPoly(std::span<const CQvPoint3> line, std::span<const CQvPoint3> area);

enum class GMGeometryKind
{
    Area = 1,
    Line = 2,
    Point = 3
};

// A point gives its position; a line or an area gives Inside when it overlaps the area, else Outside.
GMPosition GMGeometryInArea(std::span<const CQvPoint3> geometry, std::span<const CQvPoint3> area, GMGeometryKind kind);

namespace qv {

// Answers GMInPoly for many points against one area, in nearly constant time for each point.
class AreaLocator
{
public:
    explicit AreaLocator(std::span<const CQvPoint3> area, double tolerance = SamePlace);

    GMPosition Locate(const CQvPoint2& point) const;

private:
    struct Edge
    {
        CQvPoint2 from;
        CQvPoint2 to;
    };

    std::size_t StripAt(double y) const;

    double tolerance_;
    CQvRect extent_;
    double stripsPerMetre_ = 0;
    std::vector<std::size_t>
        strips_; // the edges that touch strip i are edges_[strips_[i]] up to edges_[strips_[i + 1]]
    std::vector<Edge> edges_;
};

} // namespace qv
