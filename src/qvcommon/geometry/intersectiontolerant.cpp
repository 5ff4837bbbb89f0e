// The meeting of two segments up to a tolerance. It works on coordinates relative to the first point, where line
// coefficients keep their precision.
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

namespace {

// Classifies two segments given relative to the first point, and answers in the same coordinates;
// GMInters shifts the input and the result. Segments without length are handled before the line
// equations, since two equal points define no line. What has no crossing is taken as parallel.
class TolerantMeeting
{
public:
    TolerantMeeting(GMLineMode mode, double reach) : mode_(mode), reach_(reach) {}

    GMIntersection Find(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, const CQvPoint2& p4) const
    {
        if (p1 == p2 && p3 == p4)
            return IsNear(p1, p3) ? GMIntersection{GMMeeting::EndPoint, p1} : GMIntersection{};
        if (p1 == p2)
            return PointOnSegment(p1, p3, p4);
        if (p3 == p4)
            return PointOnSegment(p3, p1, p2);
        if (const auto crossing = GMLinesCross2Point(GMPoints2Line(p1, p2), GMPoints2Line(p3, p4)))
            return mode_ == GMLineMode::Lines ? GMIntersection{GMMeeting::Crossing, *crossing}
                                              : CrossingOfSegments(*crossing, p1, p2, p3, p4);
        // Both ends are measured, since nearly parallel segments may be close at one end and apart
        // at the other.
        if (GMPntFromLineDistance(p3, p1, p2) > reach_ || GMPntFromLineDistance(p4, p1, p2) > reach_)
            return {};
        return mode_ == GMLineMode::Lines ? GMIntersection{GMMeeting::OneLine, {}} : OnOneLine(p1, p2, p3, p4);
    }

private:
    bool IsNear(const CQvPoint2& a, const CQvPoint2& b) const
    {
        // Near means within a square, not a circle: with a reach of 0.1, offsets of 0.09 in both x
        // and y still count, though the distance is 0.127.
        return std::abs(a.x - b.x) <= reach_ && std::abs(a.y - b.y) <= reach_;
    }

    static bool IsStrictlyInside(const CQvPoint2& point, const CQvPoint2& from, const CQvPoint2& to)
    {
        const double length = GMVectLen(from, to);
        // Meant for points on the line through both ends, where it excludes the ends themselves:
        // on 0-10 the point 10 is 10 away from the start, which is not less than the length.
        return GMVectLen(point, from) < length && GMVectLen(point, to) < length;
    }

    GMIntersection PointOnSegment(const CQvPoint2& point, const CQvPoint2& from, const CQvPoint2& to) const
    {
        if (IsNear(point, from) || IsNear(point, to))
            return {GMMeeting::EndPoint, point};
        const CQvPoint2 foot = GMPointProjectionOnSegment(from, to, point, true).point;
        // In Lines mode the foot may lie beyond the ends; the distance to it must be within reach
        // in either mode.
        if (GMVectLen(point, foot) > reach_ || (mode_ == GMLineMode::Segments && !IsStrictlyInside(foot, from, to)))
            return {};
        return {GMMeeting::Crossing, foot};
    }

    const CQvPoint2* EndNear(const CQvPoint2& crossing, const CQvPoint2& from, const CQvPoint2& to) const
    {
        return IsNear(crossing, from) ? &from : IsNear(crossing, to) ? &to : nullptr;
    }

    GMIntersection CrossingOfSegments(const CQvPoint2& crossing, const CQvPoint2& p1, const CQvPoint2& p2,
                                      const CQvPoint2& p3, const CQvPoint2& p4) const
    {
        const CQvPoint2* end1 = EndNear(crossing, p1, p2);
        const CQvPoint2* end2 = EndNear(crossing, p3, p4);
        // Being near an end makes up for lying just outside. With a reach of 0.1, (0,0)-(10,0) and
        // (10.05,-3)-(10.05,3) cross at (10.05,0), and the result is EndPoint at (10,0). When both
        // segments have an end there, that of the second is given.
        if ((!end1 && !IsStrictlyInside(crossing, p1, p2)) || (!end2 && !IsStrictlyInside(crossing, p3, p4)))
            return {};
        if (!end1 && !end2)
            return {GMMeeting::Crossing, crossing};
        return {GMMeeting::EndPoint, end2 ? *end2 : *end1};
    }

    GMIntersection OnOneLine(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, const CQvPoint2& p4) const
    {
        const bool shared1 = IsNear(p1, p3) || IsNear(p1, p4);
        const bool shared2 = IsNear(p2, p3) || IsNear(p2, p4);
        const bool on1 = GMCheckPntInLineSect(p3, p4, p1, qv::SamePlace);
        const bool on2 = GMCheckPntInLineSect(p3, p4, p2, qv::SamePlace);
        const bool on3 = GMCheckPntInLineSect(p1, p2, p3, qv::SamePlace);
        const bool on4 = GMCheckPntInLineSect(p1, p2, p4, qv::SamePlace);
        const bool oneCoversTheOther = (on1 && on2) || (on3 && on4);
        // One shared end without cover is a mere touch: 0-10 and 10-15 give EndPoint at 10. But
        // 0-10 and 6-10 give OneLine, as the first covers the second, and so do 0-10 and 6-15,
        // where ends lie on the other segment.
        if (!(shared1 && shared2) && !oneCoversTheOther) {
            if (shared1 || shared2)
                return {GMMeeting::EndPoint, shared1 ? p1 : p2};
            if (!on1 && !on2 && !on3 && !on4)
                return {};
        }
        return {GMMeeting::OneLine, p1};
    }

    GMLineMode mode_;
    double reach_;
};

} // namespace

GMIntersection GMInters(const CQvPoint2& p1, const CQvPoint2& p2, const CQvPoint2& p3, const CQvPoint2& p4,
                        GMLineMode mode, double tolerance)
{
    // The noise is taken from p1 as given, because the differences carry the rounding of the full
    // coordinates even though they are small themselves.
    const TolerantMeeting local(mode, tolerance + qv::CoordinateNoise(p1));
    GMIntersection result = local.Find({0, 0}, qv::Difference(p1, p2), qv::Difference(p1, p3), qv::Difference(p1, p4));
    if (!result.point.IsNull())
        result.point = {result.point.x + p1.x, result.point.y + p1.y};
    return result;
}
