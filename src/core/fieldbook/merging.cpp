#include "core/fieldbook/merging.h"

#include "core/fieldbook/places.h"

#include <algorithm>
#include <span>
#include <unordered_map>
#include <utility>

namespace {

using Text = std::string REGISTERDATA_STC::*;

constexpr Text observed[] = {&REGISTERDATA_STC::dist, &REGISTERDATA_STC::direction, &REGISTERDATA_STC::vert};
constexpr Text typedHeights[] = {&REGISTERDATA_STC::targetHeight, &REGISTERDATA_STC::instrHeight};
constexpr Text place[] = {&REGISTERDATA_STC::x, &REGISTERDATA_STC::y, &REGISTERDATA_STC::h};

bool HasPlace(const REGISTERDATA_STC& record)
{
    return !record.x.empty() && !record.y.empty();
}

bool HasObservation(const REGISTERDATA_STC& record)
{
    return std::ranges::any_of(observed, [&](Text field) { return !(record.*field).empty(); });
}

// The instrument's own place, computed from its sighting, is no knowledge about the point.
bool HasKnownPlace(const REGISTERDATA_STC& record)
{
    return qv::IsKnownPoint(record) && HasPlace(record) && !record.recorded;
}

// A missing value fits every other one.
bool Fits(const REGISTERDATA_STC& a, const REGISTERDATA_STC& b, std::span<const Text> fields)
{
    return std::ranges::all_of(
        fields, [&](Text field) { return (a.*field).empty() || (b.*field).empty() || a.*field == b.*field; });
}

bool TakeMissing(REGISTERDATA_STC& to, const REGISTERDATA_STC& from, std::span<const Text> fields)
{
    bool hasTaken = false;
    for (const Text field : fields)
        if ((to.*field).empty() && !(from.*field).empty()) {
            to.*field = from.*field;
            hasTaken = true;
        }
    return hasTaken;
}

// A station is never part of a sighting, though the last sighting before it often went to the very same point. Some
// recorders do not mark their stations: there a place alone may be one, unless it is a reference point's.
bool MayBelongTogether(const REGISTERDATA_STC& a, const REGISTERDATA_STC& b)
{
    if (a.number.empty() || !qv::IsSamePoint(a, b))
        return false;
    if (a.kind == RegisterKind::Station || b.kind == RegisterKind::Station)
        return a.kind == b.kind;
    if (HasObservation(a) == HasObservation(b))
        return true;
    return (HasObservation(a) ? b : a).kind == RegisterKind::Reference;
}

// Takes over what the next record adds to this one. False when it adds nothing, or says something else: a second
// sighting of the point stays an observation of its own.
bool Join(REGISTERDATA_STC& record, REGISTERDATA_STC next)
{
    if (!MayBelongTogether(record, next))
        return false;
    if (HasKnownPlace(record) && next.recorded)
        qv::ForgetPlace(next);
    if (!Fits(record, next, observed) || !Fits(record, next, typedHeights) || !Fits(record, next, place))
        return false;
    if (record.dist.empty() && !next.dist.empty())
        record.distKind = next.distKind;
    if (record.vert.empty() && !next.vert.empty())
        record.vertKind = next.vertKind;
    if (!HasPlace(record))
        record.recorded = next.recorded;
    if (HasKnownPlace(next))
        record.kind = next.kind;
    const bool hasObservation = TakeMissing(record, next, observed);
    const bool hasPlace = TakeMissing(record, next, place);
    if (!hasObservation && !hasPlace)
        return false;
    TakeMissing(record, next, typedHeights);
    if (HasPlace(record))
        record.computed = false;
    return true;
}

// Only among known points: a number that was given to a detail, too, says nothing about its place. Two places under one
// number are not chosen from.
void ShareCoordinates(qv::Observations& records)
{
    struct KnownPlace
    {
        const REGISTERDATA_STC* record;
        bool isOnly = true;
    };
    std::unordered_map<std::string, KnownPlace> points;
    std::unordered_map<std::string, std::string> heights; // by number and coordinates
    const auto keyOf = [](const REGISTERDATA_STC& record) { return qv::PointKey(record.code, record.number); };
    const auto placeOf = [&](const REGISTERDATA_STC& r) { return keyOf(r) + '\n' + r.x + '\n' + r.y; };
    for (const REGISTERDATA_STC& record : records) {
        if (record.number.empty() || !HasKnownPlace(record))
            continue;
        KnownPlace& known = points.try_emplace(keyOf(record), &record).first->second;
        known.isOnly &= known.record->x == record.x && known.record->y == record.y;
        if (!record.h.empty())
            heights.try_emplace(placeOf(record), record.h);
    }
    const REGISTERDATA_STC* station = nullptr;
    for (REGISTERDATA_STC& record : records) {
        if (record.kind == RegisterKind::Station)
            station = &record;
        const bool isSeenFromItself = station && station != &record && qv::IsSamePoint(*station, record);
        const auto found = qv::IsKnownPoint(record) && !isSeenFromItself ? points.find(keyOf(record)) : points.end();
        if (found == points.end())
            continue;
        const auto& [known, isOnly] = found->second;
        if (isOnly && (record.recorded || (record.x.empty() && record.y.empty()))) {
            qv::ForgetPlace(record);
            TakeMissing(record, *known, place);
            record.computed = true; // found again when the other one is corrected
        }
        const auto height = heights.find(placeOf(record));
        if (record.h.empty() && height != heights.end())
            record.h = height->second;
    }
}

} // namespace

qv::Observations qv::MergeRecords(Observations records)
{
    Observations merged;
    merged.reserve(records.size());
    for (REGISTERDATA_STC& record : records)
        if (merged.empty() || !Join(merged.back(), record))
            merged.push_back(std::move(record));
    ShareCoordinates(merged);
    // Points that were only typed in go before all stations: one would seem to have sighted them without a direction.
    std::ranges::stable_partition(merged, [](const REGISTERDATA_STC& record) {
        return record.kind == RegisterKind::Reference && HasPlace(record) && !HasObservation(record);
    });
    return merged;
}
