/*
 * Compares the streets of two objects, taking a street from the object's own field or else from a
 * line that it is tied to. A code without the field or a missing locality does not part two
 * objects, but a street found for just one of them does.
 */
#include "core/attributes/streets.h"

#include "core/register/coderegister.h"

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
    // The first active line with a name ends the search, as a filled name makes other null for all
    // later ties.
    for (const OBJRELSTC& entry : object.Parts().relations)
        if (const MapObject* other = name.empty() ? database.GetLiveObject(entry.other) : nullptr;
            other && other->active && other->Kind() == ObjectKind::Line)
            name = other->ValueOf(nameOfStreet);
    return name;
}

bool HaveOneLocality(const MapObject& a, const MapObject& b)
{
    const std::string_view one = a.ValueOf(nameOfLocality), other = b.ValueOf(nameOfLocality);
    return one == other || one.empty() || other.empty();
}

} // namespace

bool qv::LieAtOneStreet(const CGDatabase& database, const MapObject& a, const MapObject& b)
{
    if (!KnowsStreets(database, a) || !KnowsStreets(database, b))
        return true;
    return HaveOneLocality(a, b) && StreetOf(database, a) == StreetOf(database, b);
}
