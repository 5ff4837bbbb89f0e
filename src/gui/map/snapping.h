// The exact place that a click near it means while a point is picked.
#pragma once

#include "core/presentation/mapcontent.h"
#include "gui/map/mapsource.h"
#include "gui/map/mapstyle.h"
#include "gui/map/viewcommands.h"

#include <optional>

namespace qv {

// What lies under a click.
struct ShownMap
{
    const CGDatabase& database;
    const MapContent& content;
    const MapSource& source;
    const MapStyle& style;
};

struct SymbolOfObject
{
    OBJHANDLE object;
    OBJSYMBSTC symbol;
};

// The one that lies on top.
std::optional<SymbolOfObject> FindSymbolAt(const ShownMap& map, const CQvRect& window);

struct LabelOfObject
{
    OBJHANDLE object;
    std::size_t index = 0; // in its presentation
};

// Where several overprint, that of an area goes before those of lines and points, which can be told by other means.
std::optional<LabelOfObject> FindLabelAt(const ShownMap& map, const CQvRect& window);

// A point of the map, a crossing of lines, the nearest place on a line, a corner or the centre of an arc, as the mode
// says. Nothing when there is none under the click.
std::optional<CQvPoint2> Snap(const ShownMap& map, ViewMode mode, const ViewClick& click);

} // namespace qv
