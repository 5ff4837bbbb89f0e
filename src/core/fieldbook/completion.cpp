#include "core/fieldbook/completion.h"

#include "core/fieldbook/agreement.h"
#include "core/fieldbook/mappoints.h"
#include "core/fieldbook/orientation.h"
#include "core/fieldbook/sight.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <set>

namespace {

using qv::MapPoint;
using qv::PointPlace;

std::vector<PointPlace> PlacesOf(const std::vector<MapPoint>& points)
{
    std::vector<PointPlace> places;
    std::ranges::transform(points, std::back_inserter(places), &MapPoint::place);
    return places;
}

CQvPoint2 PositionOf(const PointPlace& place)
{
    return {*qv::NumberIn(place.x), *qv::NumberIn(place.y)};
}

// Places that were taken over from observations or from the instrument are looked for again: they may have changed, or
// be of no use for a known point.
bool LacksKnownPlace(const REGISTERDATA_STC& record)
{
    return qv::IsKnownPoint(record) && (record.computed || record.recorded || record.x.empty() || record.y.empty());
}

// Surveyors often begin with a station at 0, 0 in the field: in the system of the job that is no place.
void ForgetForeignPlaces(const CQvUcs& ucs, qv::Observations& records)
{
    if (!ucs.IsSet() || ucs.IsLocal())
        return;
    for (REGISTERDATA_STC& record : records)
        if (const auto place = qv::PlaceOf(record);
            place && qv::IsKnownPoint(record) && ucs.CheckCoordinates(*place).IsError())
            qv::ForgetPlace(record);
}

// The last sight before a move often goes to the next station. Some recorders call it a known point, too, though nobody
// knows it yet: it was not spoken of before, and the instrument stands there later.
bool IsNextStation(const qv::Observations& records, std::size_t sighting)
{
    const REGISTERDATA_STC& record = records[sighting];
    if (record.kind != RegisterKind::Reference || record.number.empty() || !qv::NumberIn(record.dist) ||
        !qv::NumberIn(record.direction))
        return false;
    const auto isStation = [](const REGISTERDATA_STC& other) { return other.kind == RegisterKind::Station; };
    const auto isIt = [&](const REGISTERDATA_STC& other) { return qv::EqualNoCase(other.number, record.number); };
    const auto place = records.begin() + static_cast<std::ptrdiff_t>(sighting);
    const auto setup = std::find_if(std::make_reverse_iterator(place), records.rend(), isStation).base();
    return std::none_of(records.begin(), setup, isIt) &&
           std::any_of(place, records.end(), [&](const auto& other) { return isStation(other) && isIt(other); });
}

// Fills the records one after another.
class CoordinateCompletion
{
public:
    CoordinateCompletion(const CGDatabase& database, qv::Observations& records)
        : map_(database), records_(records), given_(records), givenPlaces_(given_), listed_(records)
    {
    }

    qv::Completion Run()
    {
        for (std::size_t i = 0; i < records_.size(); ++i)
            if (LacksKnownPlace(records_[i]))
                Complete(i);
        return std::move(result_);
    }

    // The map has the point in no place where it can be.
    bool IsNew(std::size_t i) const
    {
        const std::vector<MapPoint> onMap = map_.Find(records_[i]);
        return onMap.empty() || IsElsewhere(i, onMap);
    }

private:
    struct Candidates
    {
        std::vector<PointPlace> places;
        bool isOnMap = false;
    };

    Candidates Find(std::size_t i) const
    {
        using enum qv::ListedPlaces::Source;
        const REGISTERDATA_STC& record = records_[i];
        // What was typed or read for this very point counts first, but not what this run has just found.
        if (const auto given = qv::CommonPlace(givenPlaces_.FindSame(i, Known)))
            if (const qv::LengthsToPlace lengths = Compare(i, *given);
                lengths.fitting > 0 || lengths.contradicting == 0)
                return {{*given}, false};
        const auto station = StationOf(i);
        const std::vector<MapPoint> onMap = map_.Find(record);
        if (IsElsewhere(i, onMap))
            return {};
        Candidates found{PlacesOf(onMap), true};
        const std::vector<PointPlace> listed =
            found.places.empty() ? listed_.Find(i) : (station ? listed_ : givenPlaces_).Find(i, Known);
        // In a commune several points have the number; the book itself may tell which it means.
        const bool isTold = !qv::CommonPlace(found.places) && qv::CommonPlace(listed) &&
                            (!station || IsNearest(*station, listed.front(), found.places));
        if (found.places.empty())
            found = {listed, false};
        else if (const auto back = qv::CommonPlace(found.places) ? std::nullopt : SightedFrom(i))
            found = {{*back}, IsOneOf(*back, found.places)};
        else if (isTold) // another one of this number must not unsettle it
            found = {listed, IsOneOf(listed.front(), found.places)};
        else
            std::ranges::copy(listed, std::back_inserter(found.places));
        if (!found.places.empty())
            return found;
        found.places = PlacesOf(map_.FindRenamed(record));
        if (found.places.empty() && record.code.empty() && !map_.HasControlNetwork())
            found.places = FindConfirmed(i);
        found.isOnMap = !listed_.IsObserved(i); // else the computation knows better
        if (!found.isOnMap && !qv::CommonPlace(found.places))
            found.places.clear();
        return found;
    }

    // Where a reference point was seen from, as far as that is known.
    std::optional<CQvPoint2> StationOf(std::size_t i) const
    {
        if (records_[i].kind != RegisterKind::Reference)
            return {};
        while (i > 0 && records_[i].kind != RegisterKind::Station)
            --i;
        const REGISTERDATA_STC& station = records_[i];
        return station.kind == RegisterKind::Station && !LacksKnownPlace(station) ? qv::PlaceOf(station) : std::nullopt;
    }

    static bool IsOneOf(const PointPlace& listed, const std::vector<PointPlace>& onMap)
    {
        return std::ranges::any_of(onMap, [&](const PointPlace& place) {
            return GMVectLen(PositionOf(listed), PositionOf(place)) <= qv::SecondSighting;
        });
    }

    // The next village has a point of this number, too: seen from there it is the nearer one.
    static bool IsNearest(const CQvPoint2& station, const PointPlace& listed, const std::vector<PointPlace>& onMap)
    {
        const double distance = GMVectLen(station, PositionOf(listed));
        return std::ranges::none_of(onMap, [&](const PointPlace& place) {
            return GMVectLen(station, PositionOf(place)) < distance - qv::SecondSighting;
        });
    }

    void Complete(std::size_t i)
    {
        REGISTERDATA_STC& record = records_[i];
        Candidates found = Find(i);
        if (found.places.size() > 1 && !qv::CommonPlace(found.places) && KeepConfirmed(i, found.places))
            result_.confirmed.push_back(i);
        const PointPlace before{record.x, record.y};
        if (record.computed || record.recorded)
            qv::ForgetPlace(record);
        if (const std::optional<PointPlace> place = qv::CommonPlace(found.places)) {
            result_.completed += place->x != before.x || place->y != before.y;
            qv::TakePlace(record, *place);
            record.computed = !found.isOnMap;
            std::vector<PointPlace> measured = listed_.Find(i, qv::ListedPlaces::Source::Computed);
            measured.push_back(*place);
            if (found.isOnMap && !qv::CommonPlace(measured))
                result_.elsewhere.push_back(i);
        } else if (found.places.empty() && listed_.IsObserved(i)) {
            record.computed = true;
            result_.awaited.push_back(i);
        } else if (found.places.empty() && IsNextStation(records_, i)) {
            record.kind = RegisterKind::Measured;
        } else {
            result_.missing.push_back(i);
            if (!found.places.empty())
                result_.ambiguous.push_back(i);
            else
                NameNamesakes(i);
        }
    }

    void NameNamesakes(std::size_t i)
    {
        if (!map_.Find(records_[i]).empty())
            return; // its code is right, only the place is not
        std::set<std::string> codes;
        for (const MapPoint& point : map_.FindNamesakes(records_[i]))
            codes.insert(point.code->name);
        std::string names;
        for (const std::string& code : codes)
            names += (names.empty() ? "" : ", ") + code;
        if (!names.empty())
            result_.namesakes.push_back({i, std::move(names)});
    }

    qv::LengthsToPlace Compare(std::size_t i, const PointPlace& place, double tolerance = qv::DoubtfulLength) const
    {
        const auto placesOf = [this](std::size_t other) {
            const auto known = qv::PlaceOf(records_[other]);
            if (known && !LacksKnownPlace(records_[other]))
                return std::vector{*known};
            std::vector<CQvPoint2> possible;
            std::ranges::transform(map_.Find(records_[other]), std::back_inserter(possible),
                                   [](const MapPoint& point) { return PositionOf(point.place); });
            return possible;
        };
        return qv::CompareLengths(records_, i, PositionOf(place), placesOf, tolerance);
    }

    // A new station may have the number of an old one in the next village. One length alone may be a wrong backsight.
    bool IsElsewhere(std::size_t i, const std::vector<MapPoint>& onMap) const
    {
        constexpr double farOff = 20; // metres; old coordinates may be poor, but not so poor
        const REGISTERDATA_STC& station = records_[i];
        if (station.kind != RegisterKind::Station || onMap.empty())
            return false;
        const bool isSighted = std::ranges::any_of(records_, [&](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Measured && qv::EqualNoCase(record.number, station.number) &&
                   qv::EqualNoCase(record.code, onMap.front().code->name);
        });
        return std::ranges::all_of(onMap, [&](const MapPoint& point) {
            const qv::LengthsToPlace lengths = Compare(i, point.place, farOff);
            return lengths.fitting == 0 && lengths.contradicting >= (isSighted ? 1u : 2u);
        });
    }

    // The known station that a new one looks back to, having been sighted from there.
    std::optional<PointPlace> SightedFrom(std::size_t i) const
    {
        const std::optional<double> length = qv::SightOf(records_[i]).length;
        std::size_t own = i;
        while (own > 0 && records_[own].kind != RegisterKind::Station)
            --own;
        if (records_[i].kind != RegisterKind::Reference || !length || !records_[own].computed)
            return {};
        std::size_t station = 0;
        for (std::size_t k = 0; k < records_.size(); ++k) {
            const REGISTERDATA_STC &record = records_[k], &from = records_[station];
            if (record.kind == RegisterKind::Station)
                station = k;
            else if (qv::EqualNoCase(record.number, records_[own].number) &&
                     qv::EqualNoCase(from.number, records_[i].number) && qv::HasCoordinates(from) &&
                     !LacksKnownPlace(from) &&
                     std::abs(qv::SightOf(record).length.value_or(0) - *length) <= qv::DoubtfulLength)
                return PointPlace{from.x, from.y, from.h};
        }
        return {};
    }

    // Control points of other villages lie far from where the instrument stood. False: the lengths leave a choice.
    bool KeepConfirmed(std::size_t i, std::vector<PointPlace>& places) const
    {
        std::vector<PointPlace> confirmed;
        std::ranges::copy_if(places, std::back_inserter(confirmed),
                             [&](const PointPlace& place) { return Compare(i, place).Confirm(); });
        if (!qv::CommonPlace(confirmed))
            return false;
        places = std::move(confirmed);
        return true;
    }

    // Every place that the point may have. Points of any code count.
    std::vector<CQvPoint2> PossiblePlaces(std::size_t i) const
    {
        if (const auto known = qv::PlaceOf(records_[i]); known && !LacksKnownPlace(records_[i]))
            return {*known};
        std::vector<CQvPoint2> places;
        for (const MapPoint& point : map_.FindNamesakes(records_[i]))
            places.push_back(PositionOf(point.place));
        return places;
    }

    std::vector<PointPlace> FindConfirmed(std::size_t i) const
    {
        std::vector<PointPlace> places = PlacesOf(map_.FindNamesakes(records_[i]));
        std::erase_if(places, [&](const PointPlace& place) {
            return !qv::CompareLengths(records_, i, PositionOf(place), [this](std::size_t other) {
                        return PossiblePlaces(other);
                    }).Confirm();
        });
        return places;
    }

    const qv::MapPoints map_;
    qv::Observations& records_;
    const qv::Observations given_; // before anything was found
    const qv::ListedPlaces givenPlaces_;
    const qv::ListedPlaces listed_;
    qv::Completion result_;
};

} // namespace

qv::Completion qv::CompleteCoordinates(const CGDatabase& database, Observations& records)
{
    ForgetForeignPlaces(database.GetJob().ucs, records);
    Completion result = CoordinateCompletion(database, records).Run();
    result.differences = FindMapDifferences(database, records);
    return result;
}

std::vector<std::size_t> qv::FindFreeStations(const CGDatabase& database, const Observations& records)
{
    constexpr std::size_t fewest = 2;
    const MapPoints map(database);
    const ListedPlaces listed(records);
    const auto isKnown = [&](const REGISTERDATA_STC& target) {
        return NumberIn(target.direction) &&
               ((target.kind == RegisterKind::Reference && !target.recorded && HasCoordinates(target)) ||
                !map.Find({.number = target.number}).empty()); // many recorders mark no reference points
    };
    Observations unchanged = records;
    const CoordinateCompletion completion(database, unchanged);
    std::vector<std::size_t> free;
    for (std::size_t i = 0; i < records.size(); ++i) {
        if (records[i].kind != RegisterKind::Station || HasCoordinates(records[i]) || listed.IsObserved(i) ||
            !completion.IsNew(i))
            continue;
        std::set<std::string> known;
        for (std::size_t k = i + 1; k < records.size() && records[k].kind != RegisterKind::Station; ++k)
            if (isKnown(records[k]))
                known.insert(PointKey({}, records[k].number));
        if (known.size() >= fewest)
            free.push_back(i);
    }
    return free;
}
