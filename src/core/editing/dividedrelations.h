// Who keeps which relations when objects are divided or copied: a building stands on one of the new parcels, an address
// lies at one piece of the street.
#pragma once

#include "core/database/gdatabase.h"

#include <span>
#include <vector>

namespace qv {

// Whether the other object, or the one that has this entry, may have one such relation only.
bool PartnerTakesOne(const OBJRELSTC& entry);
bool TakesOnePartner(const OBJRELSTC& entry);

// `part` was made from the whole, or from the part before it, and is the one with the vertices `lists[index]`. What the
// user added to the part before goes on, but for partners that may have one such relation only: those stay there. So do
// those of a whole that stays.
void ShareRelations(const CGDatabase& database, const MapObject& whole, bool wholeStays,
                    std::span<const std::vector<VERTSTC>> lists, std::size_t index, MapObject& part);

// Partners that may have one such relation only have it with a part now. The others still know what there was.
MapObject WithoutHandedOnRelations(const MapObject& whole, std::span<const MapObject> parts);

// After the relations of another object were copied to this one, and both stay: what lies where the other one does is
// not this one's, neither the address of a house nor its parcel. `own` are the relations from before the copying.
void KeepOwnPartners(std::span<const OBJRELSTC> own, MapObject& object);

} // namespace qv
