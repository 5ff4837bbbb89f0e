// Searches of the map for as much as a click in a picture of the whole county may mean.
#pragma once

#include "gui/map/mappainter.h"
#include "gui/map/mapsource.h"

namespace qv {

// Ends all steps of what comes before the first answer. False once the user pressed Esc.
bool MakeReadyWithPatience(const MapSource& map);

// What lies in the window. When that takes its time, the window stays alive meanwhile, and nothing is found once the
// user presses Esc.
std::vector<DrawnObject> QueryWithPatience(const MapSource& map, const CQvRect& window);

// One step of finding what is drawn in the window, but for the rasters; nothing as long as another step is needed.
std::optional<MapPicture> QueryPictureStep(const MapSource& map, const CQvRect& window, bool isOverview);

} // namespace qv
