// Fields of this code set that the sender's lacks: he may still have the former set, or the centre a newer one. Nobody
// meant to empty them.
#pragma once

#include "core/exchange/importedobject.h"

namespace qv {

// They keep what the job knew of the object when both sides had the same.
void KeepMissingFields(ImportedObject& imported, const MapObject& known);

} // namespace qv
