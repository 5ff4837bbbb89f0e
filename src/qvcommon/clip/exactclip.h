// The Boolean operations without the clean-up that maps need.
#pragma once

#include "qvcommon/clip/polygonclip.h"

namespace qv::clip {

// Coordinates are rounded to a grid of 2^-25 m, crossings too; nothing else changes.
PO_POLYGON ClipExactly(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip);

enum class Turning
{
    Left,
    Right
};

// The places that closed ways run around in the wanted direction more often than in the other one.
// The ways may cross themselves and each other.
PO_POLYGON PlacesInside(const PO_POLYGON& ways, Turning wanted);

} // namespace qv::clip
