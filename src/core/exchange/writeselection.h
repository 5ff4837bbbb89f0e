// Which objects go into a file when only some were chosen.
#pragma once

#include "core/database/gdatabase.h"

#include <span>
#include <vector>

namespace qv {

struct SelectionGrowth
{
    bool relatedObjects = false; // of the chosen objects, not of those that come with them
    bool vertexPoints = false;   // of all lines and areas that are written
};
// In table order, without objects that are gone.
std::vector<OBJHANDLE> ExtendWriteSelection(const CGDatabase& database, std::span<const OBJHANDLE> chosen,
                                            const SelectionGrowth& growth);

} // namespace qv
