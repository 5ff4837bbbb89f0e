/*
 * Walks a row of points once and gives each a row of the same index, looking back to its
 * predecessor and ahead to its successor; whatever lacks a neighbour stays NotSet, as the whole
 * first row does.
 */
#include "core/methods/azimuths.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"

std::vector<qv::AzimuthRow> qv::ComputeAzimuths(std::span<const CQvPoint2> points, const CQvUcs* corrected)
{
    const auto isThere = [points](std::size_t i) {
        return i < points.size() && IsSet(points[i].x) && IsSet(points[i].y);
    };
    std::vector<AzimuthRow> rows(points.size());
    for (std::size_t i = 1; i < points.size(); ++i) {
        const CQvPoint2 &before = points[i - 1], &here = points[i];
        if (!isThere(i - 1) || !isThere(i))
            continue;
        // From one point to another in the same place leads no direction.
        const bool hasDirection = here != before;
        if (hasDirection)
            rows[i].azimuth = GMVectAngle(here, before);
        rows[i].distance = GMVectLen(before, here);
        if (corrected)
            rows[i].distance = corrected->GroundLength(Middle(before, here), rows[i].distance);
        // An angle needs two legs with a direction; the last point has no second one.
        if (!hasDirection || !isThere(i + 1) || points[i + 1] == here)
            continue;
        // Back at 1.5 Pi and onward at 0.5 Pi give -Pi, which becomes Pi.
        rows[i].angle = GMVectAngle(here, points[i + 1]) - rows[i].azimuth;
        if (rows[i].angle < 0)
            rows[i].angle += 2 * Pi;
    }
    return rows;
}
