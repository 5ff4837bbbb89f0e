// Stores what the objects of a file were made from, so that the surveyor can go back there: after the objects
// themselves, and only where these are as the file has them.
#pragma once

#include "core/exchange/importedties.h"
#include "core/exchange/importvertices.h"

namespace qv {

CQvError StoreOriginals(ImportRun& run, ImportVertices& vertices, const ImportedTies& ties);

} // namespace qv
