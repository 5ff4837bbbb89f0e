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

// Whoever joins it with his own work must know what the changes were made from.
std::vector<OBJHANDLE> WithOriginalVersions(const CGDatabase& database, std::vector<OBJHANDLE> objects);

} // namespace qv
