// The drawn form that an object brought with it, made ready for the current map scale.
#pragma once

#include "core/presentation/objectpresentation.h"

namespace qv {

// Null when the object has nothing for this scale.
std::shared_ptr<const CPrimContainer> BuildPrimitivePresentation(const CGDatabase& database, const MapObject& object,
                                                                 Colour objectColour);

} // namespace qv
