// What the user means by a click or a window on the map.
#pragma once

#include "core/selection/areaselection.h"
#include "gui/map/hittest.h"
#include "gui/map/mapsource.h"

#include <string_view>
#include <vector>

struct CObjSelectData
{
    OBJHANDLE object;
    qv::HitParts parts; // what of the object was hit; only when asked for
};

namespace qv {

// For a click, labels and signs go before lines, and lines before the areas around the place.
std::vector<CObjSelectData> SelectInRect(const MapSource& map, const CGDatabase& database, const TextMeasure& measure,
                                         const AreaSelection& selection, HitDetail detail = HitDetail::YesOrNo);

// Elements of the job's drawing, on one layer or on all.
std::vector<PRIMHANDLE> GetPrimsInRect(const JobDrawing& drawing, const Extent& window, const TextMeasure& measure,
                                       std::string_view layer = {});

} // namespace qv
