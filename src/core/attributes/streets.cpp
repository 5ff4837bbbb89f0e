#include "core/attributes/streets.h"

#include "core/database/geometry.h"
#include "core/register/coderegister.h"

#include <algorithm>
#include <iterator>
#include <limits>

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

bool HaveOneLocality(const MapObject& a, const MapObject& b)
{
    const std::string_view one = a.ValueOf(nameOfLocality), other = b.ValueOf(nameOfLocality);
    return one == other || one.empty() || other.empty();
}

bool IsNamedBy(const MapObject& street, const MapObject& address)
{
    return street.ValueOf(nameOfStreet) == address.ValueOf(nameOfStreet) && HaveOneLocality(street, address);
}

// Long streets are drawn in several pieces.
OBJHANDLE FindNearestPiece(const CGDatabase& database, const CODESTC& code, const MapObject& address)
{
    OBJHANDLE found;
    double least = std::numeric_limits<double>::infinity();
    for (const OBJHANDLE handle : database.GetObjectsOfCode(code)) {
        const MapObject& street = *database.GetLiveObject(handle);
        if (!IsNamedBy(street, address))
            continue;
        const double distance = GetDistanceToOutline(database, street, address.position);
        if (!found || distance < least) {
            found = handle;
            least = distance;
        }
    }
    return found;
}

bool IsTiedToStreet(const CGDatabase& database, const MapObject& address)
{
    return std::ranges::any_of(address.Parts().relations, [&](const OBJRELSTC& entry) {
        const MapObject* street = database.GetLiveObject(entry.other);
        return street && street->Kind() == ObjectKind::Line && KnowsStreets(database, *street);
    });
}

std::vector<OBJHANDLE> FindAddressesNaming(const CGDatabase& database, const MapObject& street)
{
    std::vector<OBJHANDLE> found;
    for (const auto& code : database.GetRegister().GetCodes())
        if (code->type == CodeType::Point && database.GetRegister().GetCodeFieldDef(nameOfStreet, code.get()))
            std::ranges::copy_if(database.GetObjectsOfCode(*code), std::back_inserter(found), [&](OBJHANDLE address) {
                return IsNamedBy(street, *database.GetLiveObject(address));
            });
    return found;
}

// Addresses without a tie to it: they know the street by a name that none has any more.
std::vector<OBJHANDLE> FindLeftBehind(const CGDatabase& database, const MapObject& former)
{
    std::vector<OBJHANDLE> found = FindAddressesNaming(database, former);
    std::erase_if(found, [&](OBJHANDLE handle) {
        const MapObject& address = *database.GetLiveObject(handle);
        return IsTiedToStreet(database, address) ||
               std::ranges::any_of(database.GetObjectsOfCode(*former.code), [&](OBJHANDLE street) {
                   return IsNamedBy(*database.GetLiveObject(street), address);
               });
    });
    return found;
}

// They got their new name before the street was there, and kept the tie to the former one.
void TieWaitingAddresses(CGDatabase& database, const MapObject& street)
{
    for (const OBJHANDLE handle : FindAddressesNaming(database, street)) {
        MapObject address = *database.GetLiveObject(handle);
        const std::vector<OBJRELSTC> relations = address.Parts().relations;
        qv::FollowNamedStreet(database, MapObject(*address.code, address.position), address);
        if (!std::ranges::equal(relations, address.Parts().relations) &&
            !database.CheckObjectRights(address, CodeRight::Edit).IsError())
            static_cast<void>(database.CommitObjectChange(std::move(address))); // it is there
    }
}

} // namespace

bool qv::LieAtOneStreet(const CGDatabase& database, const MapObject& a, const MapObject& b)
{
    if (!KnowsStreets(database, a) || !KnowsStreets(database, b))
        return true;
    return HaveOneLocality(a, b) && StreetOf(database, a) == StreetOf(database, b);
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
    if (isRenamed && before.code && !before.ValueOf(nameOfStreet).empty())
        for (const OBJHANDLE address : FindLeftBehind(database, before))
            if (std::ranges::find(found, address) == found.end())
                found.push_back(address);
    return found;
}

std::vector<OBJHANDLE> qv::SettleAddresses(CGDatabase& database, OBJHANDLE stored, const MapObject& before)
{
    const MapObject street = *database.GetLiveObject(stored);
    const std::string_view name = street.ValueOf(nameOfStreet);
    if (street.Kind() == ObjectKind::Line && !name.empty() && (!before.code || before.ValueOf(nameOfStreet) != name))
        TieWaitingAddresses(database, street);
    return FindAddressesNamingOthers(database, *database.GetLiveObject(stored), before);
}

void qv::FollowNamedStreet(const CGDatabase& database, const MapObject& before, MapObject& address)
{
    const std::string_view name = address.ValueOf(nameOfStreet);
    if (address.Kind() != ObjectKind::Point || name.empty() || !KnowsStreets(database, address))
        return;
    const bool isMoved = !address.handle || before.ValueOf(nameOfStreet) != name ||
                         before.ValueOf(nameOfLocality) != address.ValueOf(nameOfLocality);
    const std::vector<OBJRELSTC> relations = address.Parts().relations;
    for (std::size_t i = 0; i < relations.size(); ++i) {
        const OBJRELSTC entry = relations[i];
        const MapObject* street = database.GetLiveObject(entry.other);
        if (!street || street->Kind() != ObjectKind::Line || !KnowsStreets(database, *street) ||
            IsNamedBy(*street, address))
            continue;
        const bool isNamesake =
            street->ValueOf(nameOfStreet) == name && std::ranges::count(before.Parts().relations, entry) == 0;
        if (const OBJHANDLE named =
                isMoved || isNamesake ? FindNearestPiece(database, *street->code, address) : OBJHANDLE())
            address.EditParts().relations[i].other = named;
    }
}

void qv::FollowNamedLocality(const CGDatabase& database, const MapObject& before, MapObject& object)
{
    const std::string_view name = object.ValueOf(nameOfLocality);
    if (object.Kind() == ObjectKind::Area || name.empty() || !KnowsStreets(database, object) ||
        (object.handle && before.ValueOf(nameOfLocality) == name))
        return;
    const std::vector<OBJRELSTC> relations = object.Parts().relations;
    for (std::size_t i = 0; i < relations.size(); ++i) {
        const MapObject* locality = database.GetLiveObject(relations[i].other);
        if (!locality || locality->Kind() != ObjectKind::Area || !KnowsStreets(database, *locality) ||
            locality->ValueOf(nameOfLocality) == name)
            continue;
        std::vector<OBJHANDLE> named;
        std::ranges::copy_if(database.GetObjectsOfCode(*locality->code), std::back_inserter(named), [&](OBJHANDLE one) {
            return database.GetLiveObject(one)->ValueOf(nameOfLocality) == name;
        });
        if (named.size() == 1) // else it will be renamed next, or there are namesakes
            object.EditParts().relations[i].other = named.front();
    }
}
