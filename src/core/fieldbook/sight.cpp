#include "core/fieldbook/sight.h"

#include "qvcommon/geometry/angles.h"

#include <cmath>

namespace {

constexpr double circle = 400; // grads

double InCircle(double grads)
{
    const double rest = std::fmod(grads, circle);
    return rest < 0 ? rest + circle : rest;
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
        return InCircle(circle / 4 - *vertical);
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
        sight.isImpossible = std::abs(*vertical) > *distance;
        if (!sight.isImpossible)
            sight.length = std::sqrt(*distance * *distance - *vertical * *vertical);
    }
}

} // namespace

qv::Sight qv::SightOf(const REGISTERDATA_STC& record)
{
    Sight sight{.direction = NumberIn(record.direction), .zenith = ZenithReading(record)};
    if (sight.zenith.value_or(0) > circle / 2) {
        sight.isSecondPosition = true;
        sight.zenith = circle - *sight.zenith;
        if (sight.direction)
            sight.direction = InCircle(*sight.direction + circle / 2);
    }
    SetLength(sight, record);
    return sight;
}
