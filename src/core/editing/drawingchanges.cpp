#include "core/editing/drawingchanges.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

namespace {

auto KeyOf(const DESCPLACESTC& place)
{
    return std::tuple(place.scaleName.View(), place.secondName.View(), place.key.View(), place.number);
}
auto KeyOf(const SYMBPLACESTC& place)
{
    return std::tuple(place.scaleName.View(), place.key, place.kind == SYMBPLACESTC::Kind::Hidden);
}

// Files hold angles in grads, with six decimals.
bool IsSameAngle(double a, double b)
{
    constexpr double smallest = 2e-8;
    return a == b || std::abs(std::remainder(a - b, 2 * std::numbers::pi)) <= smallest;
}

bool IsSameParameter(double a, double b)
{
    constexpr double smallest = 2e-8; // one of them is an angle
    return a == b || std::abs(a - b) <= smallest;
}

// The centre gives places back in whole centimetres, and nobody sees less than that on a map.
bool IsSamePlace(const CQvPoint2& a, const CQvPoint2& b)
{
    constexpr double rounding = 0.00501;
    return a == b || (std::abs(a.x - b.x) <= rounding && std::abs(a.y - b.y) <= rounding);
}

bool IsSame(const DESCPLACESTC& a, const DESCPLACESTC& b)
{
    return a.alignment == b.alignment && IsSameParameter(a.heightFactor, b.heightFactor) &&
           IsSamePlace(a.position, b.position) && IsSameAngle(a.angle, b.angle) && IsSamePlace(a.leader, b.leader) &&
           a.flags == b.flags;
}
bool IsSame(const SYMBPLACESTC& a, const SYMBPLACESTC& b)
{
    return a.kind == b.kind && IsSamePlace(a.position, b.position) &&
           std::ranges::equal(a.parameters, b.parameters, IsSameParameter) && a.flags == b.flags;
}

bool IsOwnDrawing(const DESCPLACESTC&)
{
    return false;
}
bool IsOwnDrawing(const SYMBPLACESTC& place)
{
    return place.kind == SYMBPLACESTC::Kind::OwnPrimitives;
}

template <typename Place>
const Place* Find(const PartList<Place>& places, const Place& wanted)
{
    const auto found = std::ranges::find_if(places, [&](const Place& place) {
        return IsOwnDrawing(place) == IsOwnDrawing(wanted) && KeyOf(place) == KeyOf(wanted);
    });
    return found == places.end() ? nullptr : &*found;
}

template <typename Place>
bool HasSame(const PartList<Place>& a, const PartList<Place>& b)
{
    const auto isIn = [](const PartList<Place>& places) {
        return [&places](const Place& place) {
            const Place* other = Find(places, place);
            return IsOwnDrawing(place) || (other && IsSame(*other, place));
        };
    };
    return std::ranges::all_of(a, isIn(b)) && std::ranges::all_of(b, isIn(a));
}

template <typename Place>
std::vector<Place> WithOwn(const PartList<Place>& received, const PartList<Place>& original,
                           const PartList<Place>& current, qv::MovedByBoth movedByBoth)
{
    const auto isMoved = [](const Place* before, const Place* now) {
        return before && now ? !IsSame(*before, *now) : before != now;
    };
    const auto isOwn = [&](const Place& place) {
        const Place* before = Find(original, place);
        return isMoved(before, Find(current, place)) &&
               (movedByBoth == qv::MovedByBoth::StaysOwn || !isMoved(before, Find(received, place)));
    };
    std::vector<Place> result;
    for (const Place& place : received)
        if (IsOwnDrawing(place) || !isOwn(place))
            result.push_back(place);
        else if (const Place* now = Find(current, place))
            result.push_back(*now);
    for (const Place& place : current)
        if (!IsOwnDrawing(place) && !Find(received, place) && isOwn(place))
            result.push_back(place);
    return result;
}

template <typename Place>
void AddMissing(std::vector<Place>& places, const PartList<Place>& stored)
{
    for (const Place& place : stored)
        if (!IsOwnDrawing(place) && !Find<Place>(places, place))
            places.push_back(place);
}

bool HasPlaces(const MapObject& object)
{
    return !object.Parts().descriptionPlacements.empty() || !object.Parts().symbolPlacements.empty();
}

} // namespace

bool qv::HasSameDrawing(const MapObject& a, const MapObject& b)
{
    return HasSame(a.Parts().descriptionPlacements, b.Parts().descriptionPlacements) &&
           HasSame(a.Parts().symbolPlacements, b.Parts().symbolPlacements);
}

MapObject qv::WithOwnDrawing(MapObject merged, const MapObject& received, const MapObject& original,
                             const MapObject& current, MovedByBoth movedByBoth)
{
    if (!HasPlaces(received) && !HasPlaces(current))
        return merged;
    ObjectParts& parts = merged.EditParts();
    const PartsView theirs = received.Parts(), before = original.Parts(), now = current.Parts();
    parts.descriptionPlacements =
        WithOwn(theirs.descriptionPlacements, before.descriptionPlacements, now.descriptionPlacements, movedByBoth);
    parts.symbolPlacements =
        WithOwn(theirs.symbolPlacements, before.symbolPlacements, now.symbolPlacements, movedByBoth);
    parts.ownPrimitives = theirs.ownPrimitives;
    return merged;
}

MapObject qv::WithMissingPlaces(MapObject object, const MapObject& stored)
{
    if (!HasPlaces(stored))
        return object;
    ObjectParts& parts = object.EditParts();
    AddMissing(parts.descriptionPlacements, stored.Parts().descriptionPlacements);
    AddMissing(parts.symbolPlacements, stored.Parts().symbolPlacements);
    return object;
}
