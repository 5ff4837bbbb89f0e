#include "core/attributes/streets.h"

#include "core/register/coderegister.h"

#include <algorithm>

namespace {

constexpr std::string_view nameOfStreet = "ULI.n", nameOfLocality = "MJS.n";

bool KnowsStreets(const CGDatabase& database, const MapObject& object)
{
    return database.GetRegister().GetCodeFieldDef(nameOfStreet, object.code) != nullptr;
}

// An address may have the tie alone.
std::string_view StreetOf(const CGDatabase& database, const MapObject& object)
{
    std::string_view name = object.ValueOf(nameOfStreet);
    for (const OBJRELSTC& entry : object.Parts().relations)
        if (const MapObject* other = name.empty() ? database.GetLiveObject(entry.other) : nullptr;
            other && other->active && other->Kind() == ObjectKind::Line)
            name = other->ValueOf(nameOfStreet);
    return name;
}

} // namespace

bool qv::LieAtOneStreet(const CGDatabase& database, const MapObject& a, const MapObject& b)
{
    if (!KnowsStreets(database, a) || !KnowsStreets(database, b))
        return true;
    const std::string_view one = a.ValueOf(nameOfLocality), other = b.ValueOf(nameOfLocality);
    return (one == other || one.empty() || other.empty()) && StreetOf(database, a) == StreetOf(database, b);
}

std::vector<OBJHANDLE> qv::FindAddressesNamingOthers(const CGDatabase& database, const MapObject& street,
                                                     const MapObject& before)
{
    std::vector<OBJHANDLE> found;
    const std::string_view name = street.ValueOf(nameOfStreet);
    if (street.Kind() != ObjectKind::Line || name.empty())
        return found;
    const bool isRenamed = !before.code || before.ValueOf(nameOfStreet) != name;
    for (const OBJRELSTC& entry : street.Parts().relations) {
        const MapObject* address = database.GetLiveObject(entry.other);
        if (address && address->active && address->Kind() == ObjectKind::Point && KnowsStreets(database, *address) &&
            address->ValueOf(nameOfStreet) != name &&
            (isRenamed || std::ranges::count(before.Parts().relations, entry) == 0))
            found.push_back(entry.other);
    }
    return found;
}
