// Where the relations of a package may lead.
#pragma once

#include "core/database/exportmarks.h"
#include "core/database/gdatabase.h"
#include "core/database/objectset.h"

namespace qv {

// To what goes along, or what the centre has. The job keeps a relation with what was removed, since that may come back.
inline bool CanBeTiedInPackage(const CGDatabase& database, const MapObject& partner, const ObjectSet& package)
{
    const bool isOfThisJob = !IsKnownToCentre(partner.flags) || database.GetObjectRights(partner).Has(CodeRight::Erase);
    return partner.active && (!isOfThisJob || package.Contains(partner.handle));
}

} // namespace qv
