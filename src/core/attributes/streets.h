// Addresses say their street twice: by its name, and by their tie to it.
#pragma once

#include "core/database/gdatabase.h"

#include <vector>

namespace qv {

// Each street has a house 1. True where one of them knows no streets.
bool LieAtOneStreet(const CGDatabase& database, const MapObject& a, const MapObject& b);

// The addresses of the street that name another one, but for those that did so in the street's version `before`, too.
std::vector<OBJHANDLE> FindAddressesNamingOthers(const CGDatabase& database, const MapObject& street,
                                                 const MapObject& before);

// For every stored object, since it may be a new or renamed street: addresses that name it already are tied to it.
// Gives those that it has and that name another one, as above.
std::vector<OBJHANDLE> SettleAddresses(CGDatabase& database, OBJHANDLE stored, const MapObject& before);

// An address that names another street now, or was tied to the namesake in another village, gets the tie to the street
// that it names: to the nearest piece of it. `before` is what it was.
void FollowNamedStreet(const CGDatabase& database, const MapObject& before, MapObject& address);

// The same for the place in which an address or a street lies.
void FollowNamedLocality(const CGDatabase& database, const MapObject& before, MapObject& object);

} // namespace qv
