// An area on the map, asked for corner by corner.
#pragma once

#include "gui/picks/mapasker.h"
#include "gui/rasters/maplines.h"

#include <functional>
#include <memory>

namespace qv {

// Until the user ends it with Escape or Enter; then the corners are given, however few. `outline` stays on the map
// meanwhile, and `hidden` is a window that is in the way.
MapSteps PickArea(MapAsker map, CTesseraView& view, QvPoints3 outline, std::shared_ptr<const Suspended> hidden,
                  std::function<void(const QvPoints2&)> then);

} // namespace qv
