// Where a point lies from its station, as the telescope's first position shows it. Readings of the second position, in
// which the telescope is turned over, come back by half a circle, so that both tell the same.
#pragma once

#include "core/fieldbook/observation.h"

namespace qv {

inline constexpr double CircleInGrads = 400;
// Sine of the angle from the zenith. A steeper sight shows no direction.
inline constexpr double Plumb = 1e-7;

struct Sight
{
    std::optional<double> direction; // reading of the horizontal circle in grads
    std::optional<double> zenith;    // angle from the zenith in grads, up to the half circle
    std::optional<double> length;    // horizontal, as it is in the field
    bool isSecondPosition = false;   // was read with the telescope turned over
    bool isImpossible = false;       // the slope is shorter than the height difference, or goes straight up
};

// A length is missing when a slope lacks its vertical value.
Sight SightOf(const REGISTERDATA_STC& record);

} // namespace qv
