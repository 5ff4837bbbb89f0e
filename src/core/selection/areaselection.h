// What a window drawn on the map selects.
#pragma once

#include "core/database/gdatabase.h"

#include <span>
#include <string_view>
#include <vector>

struct AreaSelection
{
    CQvRect window = {};
    bool single = false; // a click: enough as soon as exactly one object is found
    CodeTypes codeTypes = CodeTypes::FromBits(0xFF);
    std::vector<int> codes = {};              // by number; empty: all
    std::vector<const TABLESTC*> tables = {}; // likewise
    CodeRights rights = {};                   // all of them are needed
    bool visibleCodesOnly = true;
    bool withRemoved = false;
};

bool AreaQueryMatchesCode(const AreaSelection& selection, const CODESTC& code);
bool AreaQueryMatchesObject(const CGDatabase& database, const AreaSelection& selection, const MapObject& object);

// What is easiest to hit comes first: points, then lines and areas whose label point lies in the window, lines, areas
// whose outline crosses it, areas around it. An earlier selection is continued.
std::vector<OBJHANDLE> SelectObjectsInArea(const CGDatabase& database, const AreaSelection& selection,
                                           std::vector<OBJHANDLE> selected = {});
