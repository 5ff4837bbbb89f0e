#include "core/editing/drawingchanges.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <numbers>
#include <optional>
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

// Job files hold angles and sizes with seven digits.
constexpr double lostInFiles = 1e-6;

bool IsSameAngle(double a, double b)
{
    return a == b || std::abs(std::remainder(a - b, 2 * std::numbers::pi)) <= lostInFiles;
}

bool IsSameParameter(double a, double b)
{
    return a == b || std::abs(a - b) <= lostInFiles * std::max(1.0, std::abs(a));
}

// The centre gives places back in whole centimetres, and nobody sees less than that on a map.
bool IsSamePlace(const CQvPoint2& a, const CQvPoint2& b)
{
    constexpr double rounding = 0.00501;
    return a == b || (std::abs(a.x - b.x) <= rounding && std::abs(a.y - b.y) <= rounding);
}

double DistanceBetween(const CQvPoint2& a, const CQvPoint2& b)
{
    return a == b ? 0 : std::hypot(a.x - b.x, a.y - b.y);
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

// A label and its copies share one key.
template <typename Place>
std::vector<Place> FindAll(const PartList<Place>& places, const Place& wanted)
{
    std::vector<Place> found;
    std::ranges::copy_if(places, std::back_inserter(found), [&](const Place& place) {
        return IsOwnDrawing(place) == IsOwnDrawing(wanted) && KeyOf(place) == KeyOf(wanted);
    });
    return found;
}

template <typename Place>
bool HasSame(const PartList<Place>& a, const PartList<Place>& b)
{
    const auto isSame = [&](const Place& place) {
        const std::vector<Place> ofA = FindAll(a, place), ofB = FindAll(b, place);
        return IsOwnDrawing(place) ||
               std::is_permutation(ofA.begin(), ofA.end(), ofB.begin(), ofB.end(),
                                   [](const Place& one, const Place& other) { return IsSame(one, other); });
    };
    return std::ranges::all_of(a, isSame) && std::ranges::all_of(b, isSame);
}

template <typename Place>
bool HoldsNewOf(const PartList<Place>& places, const PartList<Place>& later, const PartList<Place>& earlier)
{
    const auto isIn = [](const PartList<Place>& some, const Place& place) {
        return std::ranges::any_of(FindAll(some, place), [&](const Place& one) { return IsSame(one, place); });
    };
    return std::ranges::any_of(later, [&](const Place& place) {
        return !IsOwnDrawing(place) && isIn(places, place) && !isIn(earlier, place);
    });
}

// What became of the copies that an earlier version has.
template <typename Place>
struct Followed
{
    std::vector<std::optional<Place>> copies; // nothing for one that is gone
    std::vector<Place> added;
};

// Nothing but its place tells a copy from the others: one that was moved is the nearest to where it was.
template <typename Place>
Followed<Place> Follow(const std::vector<Place>& original, std::vector<Place> later)
{
    Followed<Place> followed{std::vector<std::optional<Place>>(original.size()), {}};
    const auto take = [&](std::size_t copy, auto found) {
        followed.copies[copy] = *found;
        later.erase(found);
    };
    for (std::size_t i = 0; i < original.size(); ++i)
        if (const auto same = std::ranges::find_if(later, [&](const Place& one) { return IsSame(one, original[i]); });
            same != later.end())
            take(i, same);
    while (!later.empty()) {
        std::tuple<double, std::size_t, std::size_t> nearest{std::numeric_limits<double>::infinity(), 0, 0};
        for (std::size_t i = 0; i < original.size(); ++i)
            for (std::size_t j = 0; j < later.size() && !followed.copies[i]; ++j)
                nearest = std::min(nearest, {DistanceBetween(original[i].position, later[j].position), i, j});
        const auto [distance, copy, place] = nearest;
        if (std::isinf(distance))
            break;
        take(copy, later.begin() + static_cast<std::ptrdiff_t>(place));
    }
    followed.added = std::move(later);
    return followed;
}

// The copies of one label. Without a version that both began with nothing tells which one is whose: then one side has
// them all.
template <typename Place>
std::vector<Place> Merged(const std::vector<Place>& received, const std::vector<Place>& original,
                          const std::vector<Place>& current, qv::MovedByBoth movedByBoth)
{
    const bool ownGoesFirst = movedByBoth == qv::MovedByBoth::StaysOwn;
    if (original.empty())
        return current.empty() || (!ownGoesFirst && !received.empty()) ? received : current;
    const Followed<Place> own = Follow(original, current), theirs = Follow(original, received);
    std::vector<Place> result;
    for (std::size_t i = 0; i < original.size(); ++i) {
        const auto isChanged = [&](const std::optional<Place>& copy) { return !copy || !IsSame(*copy, original[i]); };
        const bool isOwn = isChanged(own.copies[i]) && (ownGoesFirst || !isChanged(theirs.copies[i]));
        if (const std::optional<Place>& copy = isOwn ? own.copies[i] : theirs.copies[i])
            result.push_back(*copy);
    }
    std::ranges::copy(Merged(theirs.added, {}, own.added, movedByBoth), std::back_inserter(result));
    // Each took another one out: the label itself stays.
    return result.empty() && !received.empty() ? current : result;
}

// Both may have copied a label to the same place.
void DropCovered(std::vector<DESCPLACESTC>& copies)
{
    for (std::size_t i = copies.size(); i-- > 0;)
        if (std::any_of(copies.begin(), copies.begin() + static_cast<std::ptrdiff_t>(i),
                        [&](const DESCPLACESTC& one) { return IsSamePlace(one.position, copies[i].position); }))
            copies.erase(copies.begin() + static_cast<std::ptrdiff_t>(i));
}
void DropCovered(std::vector<SYMBPLACESTC>&) {}

template <typename Place>
std::vector<Place> WithOwn(const PartList<Place>& received, const PartList<Place>& original,
                           const PartList<Place>& current, qv::MovedByBoth movedByBoth)
{
    std::vector<Place> result, done;
    for (const PartList<Place>* places : {&received, &current})
        for (const Place& place : *places) {
            if (IsOwnDrawing(place)) {
                if (places == &received)
                    result.push_back(place);
                continue;
            }
            if (!FindAll<Place>(done, place).empty())
                continue;
            done.push_back(place);
            std::vector<Place> copies =
                Merged(FindAll(received, place), FindAll(original, place), FindAll(current, place), movedByBoth);
            DropCovered(copies);
            std::ranges::copy(copies, std::back_inserter(result));
        }
    return result;
}

template <typename Place>
void AddMissing(std::vector<Place>& places, const PartList<Place>& stored)
{
    const std::vector<Place> present = places;
    std::ranges::copy_if(stored, std::back_inserter(places), [&](const Place& place) {
        return !IsOwnDrawing(place) && FindAll<Place>(present, place).empty();
    });
}

template <typename Place>
void TakeUnchanged(std::vector<Place>& places, const PartList<Place>& back, const PartList<Place>& original)
{
    for (std::size_t i = 0; i < places.size(); ++i)
        if (std::ranges::any_of(FindAll(original, back[i]), [&](const Place& one) { return IsSame(one, back[i]); }))
            places[i] = back[i];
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

bool qv::HoldsDrawingOf(const MapObject& object, const MapObject& later, const MapObject& earlier)
{
    const auto holdsNewOf = [now = object.Parts()](const PartsView& some, const PartsView& others) {
        return HoldsNewOf(now.descriptionPlacements, some.descriptionPlacements, others.descriptionPlacements) ||
               HoldsNewOf(now.symbolPlacements, some.symbolPlacements, others.symbolPlacements);
    };
    return HasSameDrawing(object, later) ||
           (holdsNewOf(later.Parts(), earlier.Parts()) && !holdsNewOf(earlier.Parts(), later.Parts()));
}

MapObject qv::WithFirstPlaces(MapObject original, const MapObject& received, const MapObject& current)
{
    for (const DESCPLACESTC& label : current.Parts().descriptionPlacements) {
        if (!FindAll(original.Parts().descriptionPlacements, label).empty())
            continue;
        double nearest = std::numeric_limits<double>::infinity();
        DESCPLACESTC first = label;
        first.heightFactor = 0; // as no label has it, so both have changed it
        for (const DESCPLACESTC& own : FindAll(current.Parts().descriptionPlacements, label))
            for (const DESCPLACESTC& theirs : FindAll(received.Parts().descriptionPlacements, label))
                if (const double distance = DistanceBetween(own.position, theirs.position); distance < nearest) {
                    nearest = distance;
                    first.position = {(own.position.x + theirs.position.x) / 2,
                                      (own.position.y + theirs.position.y) / 2};
                }
        if (std::isfinite(nearest))
            original.EditParts().descriptionPlacements.push_back(first);
    }
    return original;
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

void qv::MovePlaces(ObjectParts& parts, const CQvPoint2& from, const CQvPoint2& to)
{
    if (from == to || from.IsNull() || to.IsNull())
        return;
    const auto move = [&](CQvPoint2& place) {
        if (!place.IsNull())
            place = {place.x + to.x - from.x, place.y + to.y - from.y};
    };
    for (DESCPLACESTC& label : parts.descriptionPlacements) {
        move(label.position);
        move(label.leader);
    }
    for (SYMBPLACESTC& symbol : parts.symbolPlacements)
        move(symbol.position);
}

MapObject qv::WithPlacesBack(MapObject moved, const MapObject& original)
{
    MapObject back = moved;
    MovePlaces(back.EditParts(), moved.position, original.position);
    ObjectParts& parts = moved.EditParts();
    TakeUnchanged(parts.descriptionPlacements, back.Parts().descriptionPlacements,
                  original.Parts().descriptionPlacements);
    TakeUnchanged(parts.symbolPlacements, back.Parts().symbolPlacements, original.Parts().symbolPlacements);
    return moved;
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
