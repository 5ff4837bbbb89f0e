// The lines that a code draws on its objects: edges, parallels, hachures and the small signs made of lines.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/objectshape.h"

namespace qv {

// One drawn line; exports name its pattern.
struct ObjectLine
{
    QvPoints3 points;
    const LINEPATTERNDEFSTC* pattern = nullptr; // none: solid
    Colour colour;
    double width = 0; // millimetres of paper
    std::uint32_t style = 0;
};

// `objectColour` is for lines without a colour of their own.
std::vector<ObjectLine> GetObjectGeometry(const CGDatabase& database, const MapObject& object, const ObjectShape& shape,
                                          Colour objectColour);

} // namespace qv
