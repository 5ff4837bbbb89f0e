// The look of all windows: that of the desktop, evened out where Qt's own windows differ from ours, where large
// letters stand beside tiny boxes, and where dark colours swallow the boxes to tick.
#pragma once

namespace qv {

// Call it once after the application object.
void InstallStyle();

} // namespace qv
