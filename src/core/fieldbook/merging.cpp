#include "core/fieldbook/merging.h"

#include <algorithm>
#include <span>
#include <unordered_map>
#include <utility>

namespace {

using Text = std::string REGISTERDATA_STC::*;

constexpr Text Observed[] = {&REGISTERDATA_STC::dist, &REGISTERDATA_STC::direction, &REGISTERDATA_STC::vert};
constexpr Text Heights[] = {&REGISTERDATA_STC::targetHeight, &REGISTERDATA_STC::instrHeight};
constexpr Text Place[] = {&REGISTERDATA_STC::x, &REGISTERDATA_STC::y, &REGISTERDATA_STC::h};

bool HasPlace(const REGISTERDATA_STC& record)
{
    return !record.x.empty() && !record.y.empty();
}

// A known place is worth more than the one that the instrument computed from a sighting.
bool HasBetterPlace(const REGISTERDATA_STC& a, const REGISTERDATA_STC& b)
{
    return HasPlace(a) && !a.recorded && b.recorded;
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

// Takes over what the next record adds to this one. False when it adds nothing, or says something else: a second
// sighting of the point stays an observation of its own.
bool Join(REGISTERDATA_STC& record, const REGISTERDATA_STC& next)
{
    if (record.number.empty() || !qv::IsSamePoint(record, next) || !Fits(record, next, Observed) ||
        !Fits(record, next, Heights) || !Fits(record, next, Place))
        return false;
    if (record.dist.empty() && !next.dist.empty())
        record.distKind = next.distKind;
    if (record.vert.empty() && !next.vert.empty())
        record.vertKind = next.vertKind;
    if (!HasPlace(record))
        record.recorded = next.recorded;
    const bool hasObservation = TakeMissing(record, next, Observed);
    const bool hasPlace = TakeMissing(record, next, Place);
    if (!hasObservation && !hasPlace)
        return false;
    TakeMissing(record, next, Heights);
    if (HasPlace(record))
        record.computed = false;
    return true;
}

void ShareCoordinates(qv::Observations& records)
{
    struct Place
    {
        const REGISTERDATA_STC* first = nullptr;              // with coordinates
        std::unordered_map<std::string, std::string> heights; // by the coordinates
    };
    const auto keyOf = [](const REGISTERDATA_STC& record) { return record.x + '\n' + record.y; };
    std::unordered_map<std::string, Place> points;
    for (const REGISTERDATA_STC& record : records) {
        if (record.number.empty() || !HasPlace(record))
            continue;
        Place& place = points[qv::PointKey(record.code, record.number)];
        if (!place.first || HasBetterPlace(record, *place.first))
            place.first = &record;
        if (!record.h.empty())
            place.heights.try_emplace(keyOf(record), record.h);
    }
    for (REGISTERDATA_STC& record : records) {
        const auto found = record.number.empty() ? points.end() : points.find(qv::PointKey(record.code, record.number));
        if (found == points.end())
            continue;
        const Place& place = found->second;
        if ((record.x.empty() && record.y.empty()) || HasBetterPlace(*place.first, record)) {
            record.x = place.first->x;
            record.y = place.first->y;
            record.h = place.first->h;
            record.recorded = place.first->recorded;
            record.computed = false;
        }
        const auto height = place.heights.find(keyOf(record));
        if (record.h.empty() && height != place.heights.end())
            record.h = height->second;
    }
}

} // namespace

qv::Observations qv::MergeRecords(Observations records)
{
    Observations merged;
    merged.reserve(records.size());
    for (REGISTERDATA_STC& record : records) {
        if (!merged.empty() && HasBetterPlace(merged.back(), record) && IsSamePoint(merged.back(), record))
            record.x = record.y = record.h = {};
        if (merged.empty() || !Join(merged.back(), record))
            merged.push_back(std::move(record));
    }
    ShareCoordinates(merged);
    return merged;
}
