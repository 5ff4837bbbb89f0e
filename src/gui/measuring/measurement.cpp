/*
 * Sums lengths or areas, each with its correction from the coordinate system. The points in hand
 * are measured anew for each total, and Commit moves their result into the sum when a line ends.
 */
#include "gui/measuring/measurement.h"

#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace qv {

void Measurement::AddPoint(const CQvPoint2& point)
{
    points_.emplace_back(point);
}

void Measurement::AddOutline(const QvPoints3& outline)
{
    // Ends the line in hand first, so that its points do not join the outline.
    Commit();
    points_ = outline;
    Commit();
}

void Measurement::SetSign(int sign)
{
    if (sign_ == sign)
        return;
    Commit();
    sign_ = sign;
}

void Measurement::Clear()
{
    points_.clear();
    committed_ = {};
}

void Measurement::Commit()
{
    // Total needs the points and the old sign, so they may change only after this.
    committed_ = Total();
    points_.clear();
}

Measurement::Result Measurement::Measure(QvPoints3 points) const
{
    if (points.size() < 2)
        return {};
    CQvPoint2 middle{0, 0};
    for (const CQvPoint3& point : points) {
        middle.x += point.x / double(points.size());
        middle.y += point.y / double(points.size());
    }
    Result result;
    if (kind_ == Measured::Length) {
        // The gap between two contours is not part of the length.
        for (std::size_t i = 1; i < points.size(); ++i)
            if (!points[i].flags.HasAny(ContourStart))
                result.value += GMVectLen(points[i - 1], points[i]);
        result.correction = ucs_.LenCorrection(middle, result.value);
    } else {
        // Closed only after the middle is known, so the first point does not count twice there.
        if (CQvPoint2(points.front()) != CQvPoint2(points.back()))
            points.push_back(points.front());
        result.value = std::abs(GMPolyArea(points));
        result.correction = ucs_.AreaCorrection(middle, result.value);
    }
    return result;
}

Measurement::Result Measurement::Total() const
{
    const Result current = Measure(points_);
    // With 100 committed, a sign of -1 and 30 in hand the value is 70.
    return {committed_.value + sign_ * current.value, committed_.correction + sign_ * current.correction};
}

} // namespace qv
