/*
 * Drops points that repeat the one before, then moves each remaining point sideways to where the
 * parallels of its two segments meet. Left and right points alternate in one list when the axis
 * was measured.
 */
#include "core/methods/outline.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace {

// Where the parallels at `offset` (positive to the right) of both segments meet. Where the line runs straight on or
// turns back they do not, and both ends stand for the corner.
QvPoints2 Corner(const CQvPoint2& vertex, double azimuthIn, double azimuthOut, double offset)
{
    const CQvPoint2 in = GMPolar(vertex, azimuthIn + qv::Pi / 2, offset);
    const CQvPoint2 out = GMPolar(vertex, azimuthOut + qv::Pi / 2, offset);
    constexpr double sameAngle = 1e-9;
    // Half the turn, between -90° and 90°. Dividing by its cosine lengthens the offset so that
    // both parallels pass through the corner: for a right-angled bend and an offset of 1 it is
    // 1.414.
    const double half = std::remainder(azimuthOut - azimuthIn, 2 * qv::Pi) / 2;
    // Only a turn of about 180° gets here, where the division would throw the corner towards
    // infinity.
    if (std::abs(std::cos(half)) < sameAngle)
        return {in, out};
    return {GMPolar(vertex, azimuthIn + half + qv::Pi / 2, offset / std::cos(half))};
}

} // namespace

QvPoints2 qv::ComputeOutline(std::span<const CQvPoint2> measured, OutlineLine line, double width)
{
    QvPoints2 points;
    for (const CQvPoint2& point : measured)
        if (points.empty() || points.back() != point)
            points.push_back(point);
    if (points.size() < 2)
        return {};
    QvPoints2 outline;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // An end point has one segment and uses it for both directions, so its offset is square to
        // the line.
        const double in = i > 0 ? GMVectAngle(points[i - 1], points[i]) : GMVectAngle(points[0], points[1]);
        const double out = i + 1 < points.size() ? GMVectAngle(points[i], points[i + 1]) : in;
        const auto add = [&](double offset) {
            const QvPoints2 corner = Corner(points[i], in, out, offset);
            outline.insert(outline.end(), corner.begin(), corner.end());
        };
        // Left comes before right. From a measured left edge the other one lies a full width to
        // the right, hence the positive sign.
        if (line != OutlineLine::RightEdge)
            line == OutlineLine::Axis ? add(-width / 2) : add(width);
        if (line != OutlineLine::LeftEdge)
            line == OutlineLine::Axis ? add(width / 2) : add(-width);
    }
    return outline;
}
