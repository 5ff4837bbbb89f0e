/*
 * Gathers the coordinates that several records give to one point and decides which of them count.
 * ListedPlaces builds its index of numbers and setups once, in the constructor, but reads the
 * coordinates at each search. Records may therefore get places in between, while adding, removing,
 * reordering or renumbering them needs a new ListedPlaces. CommonPlace reduces a list of places,
 * such as the searches return, to a single one.
 */
#include "core/fieldbook/places.h"

#include "qvcommon/geometry/vectors.h"

#include <algorithm>

void qv::ForgetPlace(REGISTERDATA_STC& record)
{
    record.computed = record.recorded = false;
    record.x.clear();
    record.y.clear();
    record.h.clear();
}

// Each place is compared with the first one only, so the order matters: places at 0, 0.08 and
// -0.08 m agree, although the last two are 0.16 m apart.
std::optional<qv::PointPlace> qv::CommonPlace(std::span<const PointPlace> places)
{
    if (places.empty())
        return {};
    PointPlace common = places.front();
    // Both texts must hold numbers, as the results are used unchecked; Collect passes on only
    // records with coordinates.
    const auto at = [](const PointPlace& place) { return CQvPoint2{*NumberIn(place.x), *NumberIn(place.y)}; };
    for (const PointPlace& place : places) {
        if (GMVectLen(at(common), at(place)) > SecondSighting)
            return {};
        if (!NumberIn(common.h))
            common.h = place.h;
    }
    return common;
}

void qv::TakePlace(REGISTERDATA_STC& record, const PointPlace& place)
{
    record.x = place.x;
    record.y = place.y;
    if (NumberIn(place.h))
        record.h = place.h;
}

qv::ListedPlaces::ListedPlaces(const Observations& records) : records_(records)
{
    std::size_t setup = 0;
    for (std::size_t i = 0; i < records.size(); ++i) {
        // A station opens a new setup and belongs to it itself: station, point, point, station,
        // point gives 1, 1, 1, 2, 2. Records before the first station have 0.
        setup += records[i].kind == RegisterKind::Station;
        setups_.push_back(setup);
        // The key leaves the code out, so that one search finds the number under all its codes;
        // the callers of the index compare the codes afterwards.
        if (!records[i].number.empty())
            byNumber_[PointKey({}, records[i].number)].push_back(i);
    }
}

std::vector<qv::PointPlace> qv::ListedPlaces::Find(std::size_t record) const
{
    std::vector<PointPlace> known = Find(record, Source::Known);
    return known.empty() ? Find(record, Source::Computed) : known;
}

// Recorders keep no code with a station, but often one with its sighting from the station before: a missing code fits
// every other one where the very same code is not found.
std::vector<qv::PointPlace> qv::ListedPlaces::Find(std::size_t record, Source source) const
{
    std::vector<PointPlace> same = FindSame(record, source);
    return !same.empty() ? same : Collect(record, source, [&](const REGISTERDATA_STC& other) {
        return other.code.empty() || records_[record].code.empty();
    });
}

std::vector<qv::PointPlace> qv::ListedPlaces::FindSame(std::size_t record, Source source) const
{
    return Collect(record, source, [&](const REGISTERDATA_STC& other) { return IsSamePoint(other, records_[record]); });
}

template <typename Fits>
std::vector<qv::PointPlace> qv::ListedPlaces::Collect(std::size_t record, Source source, Fits fits) const
{
    std::vector<PointPlace> places;
    const auto named = byNumber_.find(PointKey({}, records_[record].number));
    if (named != byNumber_.end())
        for (const std::size_t i : named->second)
            if (const REGISTERDATA_STC& other = records_[i]; IsSource(i, record, source) && fits(other))
                places.push_back({other.x, other.y, other.h});
    return places;
}

// Here the other record needs a readable direction but no coordinates, so this can be true where
// Find returns nothing.
bool qv::ListedPlaces::IsObserved(std::size_t record) const
{
    const auto named = byNumber_.find(PointKey({}, records_[record].number));
    return named != byNumber_.end() && std::ranges::any_of(named->second, [&](std::size_t i) {
               const REGISTERDATA_STC& other = records_[i];
               return other.kind == RegisterKind::Measured && setups_[i] != setups_[record] &&
                      NumberIn(other.direction) &&
                      (IsSamePoint(other, records_[record]) || other.code.empty() || records_[record].code.empty());
           });
}

bool qv::ListedPlaces::IsSource(std::size_t other, std::size_t record, Source source) const
{
    const REGISTERDATA_STC& one = records_[other];
    // A record never vouches for itself, and a place marked as recorded is not used as a source
    // either.
    if (other == record || one.recorded || !HasCoordinates(one))
        return false;
    if (source == Source::Known)
        return !one.computed;
    // A place computed in the same setup rests on that very station and would only confirm it.
    return one.computed && one.kind == RegisterKind::Measured && setups_[other] != setups_[record];
}
