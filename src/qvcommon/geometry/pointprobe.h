// The test of one point against the edges of an area, one after the other.
#pragma once

#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/vectors.h"

namespace qv {

class PointProbe
{
public:
    PointProbe(const CQvPoint2& point, double tolerance) : point_(point), reach_(tolerance + CoordinateNoise(point)) {}

    // False as soon as the point touches the edge: the position is then known.
    bool Pass(const CQvPoint2& from, const CQvPoint2& to)
    {
        const CQvPoint2 a = Difference(point_, from);
        const CQvPoint2 b = Difference(point_, to);
        if ((a.y > reach_ && b.y > reach_) || (a.y < -reach_ && b.y < -reach_) || (a.x < -reach_ && b.x < -reach_))
            return true;
        const bool isNorth = a.x > reach_ && b.x > reach_;
        if (!isNorth && Touches(a, b))
            return false;
        // An edge holds its lower end but not its upper one, so a vertex on the ray counts once or not at all.
        if ((a.y <= 0) != (b.y <= 0) && (isNorth || (Cross(a, b) > 0) == (b.y > a.y)))
            inside_ = !inside_;
        return true;
    }

    GMPosition Position() const
    {
        return position_ != GMPosition::Outside || !inside_ ? position_ : GMPosition::Inside;
    }

private:
    bool Touches(const CQvPoint2& a, const CQvPoint2& b)
    {
        const double squaredReach = reach_ * reach_;
        if (Dot(a, a) <= squaredReach || Dot(b, b) <= squaredReach) {
            position_ = GMPosition::AtVertex;
            return true;
        }
        const CQvPoint2 edge = Difference(a, b);
        const double cross = Cross(a, b);
        if (Dot(a, edge) < 0 && Dot(b, edge) > 0 && cross * cross <= squaredReach * Dot(edge, edge)) {
            position_ = GMPosition::OnEdge;
            return true;
        }
        return false;
    }

    CQvPoint2 point_;
    double reach_;
    bool inside_ = false;
    GMPosition position_ = GMPosition::Outside;
};

} // namespace qv
