// Boolean operations on polygons, and the places inside of winding ways.
#pragma once

#include "qvcommon/clip/polygonclip.h"

namespace qv::clip {

enum class Detail
{
    All,    // coordinates are rounded to a grid of 2^-25 m, crossings too; nothing else changes
    OfMaps, // vertices less than a millimetre apart become one, and parts thinner than that vanish
};

PO_POLYGON Clip(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip, Detail detail);

enum class Turning
{
    Left,
    Right
};

// The places that closed ways run around in the wanted direction more often than in the other one.
// The ways may cross themselves and each other.
PO_POLYGON PlacesInside(const PO_POLYGON& ways, Turning wanted, Detail detail);

} // namespace qv::clip
