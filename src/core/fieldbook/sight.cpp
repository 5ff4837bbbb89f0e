/*
 * Reduces the raw readings of a record to a direction, an angle from the zenith and a horizontal
 * length. The angles come first and are turned back to the first position; the length follows,
 * because its sine needs the zenith angle within the half circle. A reading that is missing leaves
 * its value empty.
 */
#include "core/fieldbook/sight.h"

#include "qvcommon/geometry/angles.h"

#include <cmath>

namespace {

double InCircle(double grads)
{
    // fmod keeps the sign of its argument: -30 stays -30 and becomes 370 here.
    const double rest = std::fmod(grads, qv::CircleInGrads);
    return rest < 0 ? rest + qv::CircleInGrads : rest;
}

std::optional<double> ZenithReading(const REGISTERDATA_STC& record)
{
    const auto vertical = qv::NumberIn(record.vert);
    if (!vertical)
        return {};
    switch (record.vertKind) {
    case RegisterVertical::Zenith:
        return InCircle(*vertical);
    case RegisterVertical::Elevation:
        // Elevations count from the horizon: 10 gives 90, and 190, read with the telescope turned
        // over, gives 310.
        return InCircle(qv::CircleInGrads / 4 - *vertical);
    default:
        return {};
    }
}

void SetLength(qv::Sight& sight, const REGISTERDATA_STC& record)
{
    const auto distance = qv::NumberIn(record.dist);
    const auto vertical = qv::NumberIn(record.vert);
    if (!distance || (record.vertKind != RegisterVertical::None && !vertical))
        return;
    if (record.distKind == RegisterDistance::Horizontal) {
        sight.length = *distance;
    } else if (record.distKind == RegisterDistance::Slope && sight.zenith) {
        // Where no angle was measured instruments write 0, as if the sight went straight up.
        const double sine = std::sin(GMGrad2Rad(*sight.zenith));
        sight.isImpossible = sine < qv::Plumb;
        if (!sight.isImpossible)
            sight.length = *distance * sine;
    } else if (record.distKind == RegisterDistance::Slope && record.vertKind == RegisterVertical::HeightDifference) {
        // A slope of 5 with a height difference of 3 gives 4; a difference above the slope would
        // put a negative number under the root.
        sight.isImpossible = std::abs(*vertical) > *distance;
        if (!sight.isImpossible)
            sight.length = std::sqrt(*distance * *distance - *vertical * *vertical);
    }
}

} // namespace

qv::Sight qv::SightOf(const REGISTERDATA_STC& record)
{
    Sight sight{.direction = NumberIn(record.direction), .zenith = ZenithReading(record)};
    // A zenith of 310 becomes 90, and a direction of 250 becomes 50.
    if (sight.zenith.value_or(0) > qv::CircleInGrads / 2) {
        sight.isSecondPosition = true;
        sight.zenith = qv::CircleInGrads - *sight.zenith;
        if (sight.direction)
            sight.direction = InCircle(*sight.direction + qv::CircleInGrads / 2);
    }
    SetLength(sight, record);
    return sight;
}
