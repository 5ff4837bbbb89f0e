// In which order the map draws its objects.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/mapoptions.h"

namespace qv {

DrawKey KeyOf(const CGDatabase& database, const MapObject& object, const MapOptions& options);
// Of the ground that the area hides.
DrawKey BlankingKey(const CGDatabase& database, const MapObject& area);

} // namespace qv
