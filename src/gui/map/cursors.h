// The pointers of the map view: one for each thing that a click does.
#pragma once

#include "gui/map/viewcommands.h"

#include <QCursor>

#include <optional>

namespace qv {

// Half of the side of the square in which a click finds things, in pixels.
constexpr int PickReach(bool largeSquare)
{
    return largeSquare ? 7 : 4;
}

QCursor CursorFor(std::optional<ViewMode> mode, bool largeSquare);

} // namespace qv
