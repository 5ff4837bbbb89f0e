// What the user means by a click or a window on the map.
#pragma once

#include "core/selection/areaselection.h"
#include "gui/map/mapsource.h"
#include "gui/map/mapstyle.h"

#include <string_view>
#include <vector>

namespace qv {

// For a click in a map that is drawn in this style, labels and signs go before lines, and lines before the areas around
// the place.
std::vector<OBJHANDLE> SelectInRect(const MapSource& map, const CGDatabase& database, const MapStyle& style,
                                    const AreaSelection& selection);

// Elements of the job's drawing, on one layer or on all.
std::vector<PRIMHANDLE> GetPrimsInRect(const JobDrawing& drawing, const CQvRect& window, const TextMeasure& measure,
                                       std::string_view layer = {});

} // namespace qv
