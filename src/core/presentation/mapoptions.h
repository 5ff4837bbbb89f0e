// What the user chose to see on the map besides the objects themselves.
#pragma once

#include "core/database/mapobject.h"

#include <optional>

namespace qv {

struct MapOptions
{
    bool pointNames = false; // in place of the labels of points
    double pointNameHeight = 1.8;
    bool pointCoordinates = false; // crosses at plain vertex points
    bool invisibleEdges = false;
    bool hiddenLabels = false; // those that the user placed, too: for drawings, whose layers can be switched on

    // Colours for changed objects; unset categories keep their own colour.
    bool colourChanges = false;
    bool colourEntered = false, colourChanged = false, colourRemoved = false, colourOriginal = false;
    Colour entered, changed{0xFF0000}, removed{0x009600}, original{0x0000FF};

    friend bool operator==(const MapOptions&, const MapOptions&) = default;
};

// The one colour that a changed object is drawn in; nothing when it keeps its own ones.
std::optional<Colour> GetChangeColor(const MapObject& object, const MapOptions& options);

// Removed objects and original versions are seen only in such a colour.
bool IsShown(const MapObject& object, const MapOptions& options);

} // namespace qv
