/*
 * Compares the typed coordinates of known points with the nearest map point that may be the same,
 * and lists those that lie too far off in place or height. One MapPoints serves all records, which
 * are taken in order.
 */
#include "core/fieldbook/mapdifferences.h"

#include "core/fieldbook/mappoints.h"
#include "core/fieldbook/orientation.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>
#include <set>

std::vector<qv::MapDifference> qv::FindMapDifferences(const CGDatabase& database, const Observations& records)
{
    constexpr double tolerance = 0.02; // typed coordinates are rounded; metres
    const MapPoints map(database);
    std::vector<MapDifference> differences;
    std::set<std::string> told;
    for (std::size_t i = 0; i < records.size(); ++i) {
        const REGISTERDATA_STC& record = records[i];
        if (!IsKnownPoint(record) || record.computed || record.recorded || !HasCoordinates(record))
            continue;
        const std::vector<MapPoint> points = map.FindAllKnown(record);
        if (points.empty())
            continue;
        const auto distance = [own = *PlaceOf(record)](const MapPoint& point) {
            // Can be read without a test, because MapPoints leaves out points without a readable x
            // and y.
            return GMVectLen(own, {*NumberIn(point.place.x), *NumberIn(point.place.y)});
        };
        const MapPoint& nearest = *std::ranges::min_element(points, {}, distance);
        const auto height = NumberIn(record.h);
        // A height missing on either side makes the rise 0.
        const double rise = height ? std::abs(*height - NumberIn(nearest.place.h).value_or(*height)) : 0;
        // The insertion comes last, so only points that differ are remembered as told.
        if (std::max(distance(nearest), rise) > tolerance &&
            told.insert(PointKey(record.x + ' ' + record.y, record.number)).second)
            differences.push_back({i, nearest.place, distance(nearest)});
    }
    return differences;
}
