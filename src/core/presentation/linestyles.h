// The lines that a code draws on its objects: edges, parallels, hachures and the small signs made of lines.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/objectshape.h"

namespace qv {

// `objectColour` is for lines without a colour of their own, `only` replaces every colour.
std::vector<StrokeItem> DrawLines(const CGDatabase& database, const MapObject& object, const ObjectShape& shape,
                                  Colour objectColour, std::optional<Colour> only = {});

} // namespace qv
