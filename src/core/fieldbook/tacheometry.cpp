#include "core/fieldbook/tacheometry.h"

#include "core/coretext.h"
#include "core/fieldbook/orientation.h"
#include "core/fieldbook/places.h"
#include "core/fieldbook/sight.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <span>
#include <unordered_map>
#include <unordered_set>

namespace {

using qv::NumberIn;

constexpr std::string_view NotComputable = "*";

class StationComputation
{
public:
    StationComputation(const REGISTERDATA_STC& station, const qv::StationOrientation& orientation, const CQvUcs& ucs)
        : station_(station), place_(*qv::PlaceOf(station)), orientation_(orientation), ucs_(ucs)
    {
    }

    void Compute(REGISTERDATA_STC& record) const
    {
        const qv::Sight sight = qv::SightOf(record);
        if (sight.direction && sight.isImpossible)
            record.x = record.y = record.h = NotComputable;
        if (!sight.direction || !sight.length)
            return;
        const double azimuth =
            GMGrad2Rad(*sight.direction) - GMGrad2Rad(orientation_.reading) + GMGrad2Rad(orientation_.azimuth);
        const CQvPoint2 place = GMPolar(place_, azimuth, qv::LengthOnMap(ucs_, place_, azimuth, *sight.length));
        record.x = qv::FormatFixed(place.x, Decimals);
        record.y = qv::FormatFixed(place.y, Decimals);
        record.h = Height(record, sight);
        record.computed = true;
        record.recorded = false;
        if (orientation_.meanError)
            record.mp = qv::AccuracyText(*orientation_.meanError);
    }

    // How much higher a known point is than its sighting says.
    std::optional<double> HeightDifference(const REGISTERDATA_STC& reference) const
    {
        const qv::Sight sight = qv::SightOf(reference);
        const auto known = NumberIn(reference.h);
        const auto measured = sight.length ? NumberIn(Height(reference, sight)) : std::nullopt;
        return known && measured ? std::optional(*known - *measured) : std::nullopt;
    }

private:
    static constexpr int Decimals = 6;

    // With the length in the field: the map's own one would change the slope.
    std::string Height(const REGISTERDATA_STC& record, const qv::Sight& sight) const
    {
        const auto stationHeight = NumberIn(station_.h);
        const auto vertical = NumberIn(record.vert);
        if (!stationHeight || !vertical || record.vertKind == RegisterVertical::None)
            return {};
        if (record.vertKind == RegisterVertical::HeightDifference)
            return qv::FormatFixed(*stationHeight + *vertical, Decimals);
        const auto instrument = NumberIn(record.instrHeight.empty() ? station_.instrHeight : record.instrHeight);
        const auto target = NumberIn(record.targetHeight);
        if (!instrument || !target)
            return {};
        const double zenith = GMGrad2Rad(*sight.zenith);
        if (std::sin(zenith) < qv::Plumb)
            return std::string(NotComputable);
        return qv::FormatFixed(*stationHeight + *instrument - *target + *sight.length / std::tan(zenith), Decimals);
    }

    const REGISTERDATA_STC& station_;
    CQvPoint2 place_;
    const qv::StationOrientation& orientation_;
    const CQvUcs& ucs_;
};

// A station and what it observed. Before the first one there may be sightings without any.
struct Setup
{
    std::size_t begin;
    std::size_t end;
};

std::vector<Setup> SetupsOf(const qv::Observations& records)
{
    std::vector<Setup> setups;
    for (std::size_t i = 0; i < records.size(); ++i) {
        if (i == 0 || records[i].kind == RegisterKind::Station)
            setups.push_back({i, i});
        setups.back().end = i + 1;
    }
    return setups;
}

bool LacksLength(const REGISTERDATA_STC& record)
{
    const qv::Sight sight = qv::SightOf(record);
    return NumberIn(record.dist) && !sight.length && !sight.isImpossible;
}

bool HasOnlyInstrumentPlace(const REGISTERDATA_STC& record)
{
    return record.kind == RegisterKind::Measured && record.recorded;
}

class Tacheometry
{
public:
    Tacheometry(qv::Observations& records, const CQvUcs& ucs, std::optional<double> limit)
        : records_(records), listed_(records), ucs_(ucs), limit_(limit)
    {
    }

    // A traverse goes on from points that were measured before, in whatever order its stations stand in the book.
    qv::TacheometryResult Run(qv::InstrumentPlaces unoriented)
    {
        ForgetResults();
        std::vector<Setup> waiting = CompleteSetups();
        const auto isDone = [this](const Setup& setup) {
            if (!RenewPlaces(setup))
                return false;
            Compute(setup);
            return true;
        };
        while (std::erase_if(waiting, isDone) > 0)
            ;
        for (const Setup& setup : waiting)
            TellLostPlaces(setup);
        CheckKnownPoints();
        CheckNewStations();
        TellMissingHeights();
        for (const Setup& setup : SetupsOf(records_))
            if (unoriented == qv::InstrumentPlaces::Forget || HasReference(Observed(setup)))
                for (REGISTERDATA_STC& record : Observed(setup))
                    if (HasOnlyInstrumentPlace(record))
                        qv::ForgetPlace(record);
        return std::move(result_);
    }

    static bool HasReference(std::span<const REGISTERDATA_STC> observed)
    {
        return std::ranges::count(observed, RegisterKind::Reference, &REGISTERDATA_STC::kind) > 0;
    }

private:
    std::span<REGISTERDATA_STC> Observed(const Setup& setup)
    {
        return std::span(records_).subspan(setup.begin, setup.end - setup.begin);
    }

    void ForgetResults()
    {
        for (REGISTERDATA_STC& record : records_) {
            record.mpv.clear();
            record.mp.clear();
            const bool isOld = record.kind == RegisterKind::Measured ? record.computed : record.recorded;
            if (isOld || (record.kind == RegisterKind::Measured && !qv::HasCoordinates(record)))
                qv::ForgetPlace(record);
        }
    }

    void Tell(int text, const REGISTERDATA_STC& record)
    {
        result_.messages.push_back(qv::Format(qv::CoreText(text), record.code, record.number));
        result_.isPlaceMissing = true;
    }

    // Up to the first one whose reference points lack something. A place taken over from another record is renewed
    // later.
    std::vector<Setup> CompleteSetups()
    {
        const auto hasPlace = [](const REGISTERDATA_STC& record) {
            return record.computed || qv::HasCoordinates(record);
        };
        const auto isIncomplete = [&](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Reference && (!hasPlace(record) || !NumberIn(record.direction));
        };
        std::vector<Setup> complete;
        for (const Setup& setup : SetupsOf(records_)) {
            const std::span<REGISTERDATA_STC> observed = Observed(setup);
            if (observed.front().kind != RegisterKind::Station)
                continue;
            if (!hasPlace(observed.front())) {
                Tell(TextStationWithoutPlace, observed.front());
            } else if (const auto found = std::ranges::find_if(observed, isIncomplete); found != observed.end()) {
                Tell(TextIncompleteReference, *found);
                break;
            } else {
                complete.push_back(setup);
            }
        }
        return complete;
    }

    // False as long as a point that the station needs is not computed itself.
    bool RenewPlaces(const Setup& setup)
    {
        for (std::size_t i = setup.begin; i < setup.end; ++i) {
            REGISTERDATA_STC& record = records_[i];
            if (!qv::IsKnownPoint(record) || !record.computed)
                continue;
            const auto place = qv::CommonPlace(listed_.Find(i));
            if (!place)
                return false;
            record.h.clear();
            qv::TakePlace(record, *place);
        }
        return true;
    }

    void TellLostPlaces(const Setup& setup)
    {
        for (std::size_t i = setup.begin; i < setup.end; ++i) {
            REGISTERDATA_STC& record = records_[i];
            if (!qv::IsKnownPoint(record) || !record.computed || qv::CommonPlace(listed_.Find(i)))
                continue;
            Tell(record.kind == RegisterKind::Station ? TextStationWithoutPlace : TextIncompleteReference, record);
            qv::ForgetPlace(record);
        }
    }

    void Compute(const Setup& setup)
    {
        const std::span<REGISTERDATA_STC> observed = Observed(setup);
        REGISTERDATA_STC& station = observed.front();
        const std::optional<qv::StationOrientation> orientation = qv::Orient(station, observed, ucs_);
        if (!orientation)
            return;
        result_.isComputed = true;
        const bool isOverLimit = limit_ && orientation->meanError && NumberIn(station.mpv).value_or(0) > *limit_;
        result_.stationsOverLimit += isOverLimit;
        if (!isOverLimit)
            std::ranges::copy(orientation->doubts, std::back_inserter(result_.messages));
        const StationComputation computation(station, *orientation, ucs_);
        if (!isOverLimit && orientation->doubts.empty())
            CheckHeights(observed, computation);
        for (REGISTERDATA_STC& record : observed) {
            if (record.kind != RegisterKind::Measured || (qv::HasCoordinates(record) && !record.recorded))
                continue;
            if (isOverLimit)
                qv::ForgetPlace(record);
            else if (LacksLength(record))
                result_.withoutLength.push_back(static_cast<std::size_t>(&record - records_.data()));
            else
                computation.Compute(record);
        }
    }

    // Only the worst one: a wrong height of the station speaks against every reference point.
    void CheckHeights(std::span<const REGISTERDATA_STC> observed, const StationComputation& computation)
    {
        const REGISTERDATA_STC* worst = nullptr;
        double greatest = DoubtfulHeight;
        for (const REGISTERDATA_STC& record : observed) {
            if (record.kind != RegisterKind::Reference)
                continue;
            const double difference = std::abs(computation.HeightDifference(record).value_or(0));
            if (difference > greatest) {
                greatest = difference;
                worst = &record;
            }
        }
        if (worst)
            result_.messages.push_back(qv::Format(
                "Wysokość stanowiska '%s' '%s' różni się o %.2lf m od zmierzonej do punktu nawiązania '%s' '%s'."_pl,
                observed.front().code, observed.front().number, greatest, worst->code, worst->number));
    }

    // A traverse that comes back to one of its points, or two points of one number: the first place was taken.
    void CheckNewStations()
    {
        std::unordered_set<std::string> told;
        for (std::size_t i = 0; i < records_.size(); ++i) {
            const REGISTERDATA_STC& record = records_[i];
            if (!qv::IsKnownPoint(record) || !record.computed)
                continue;
            const std::vector<qv::PointPlace> places = listed_.Find(i);
            if (places.empty() || qv::CommonPlace(places) || !told.insert(qv::PointKey({}, record.number)).second)
                continue;
            result_.messages.push_back(
                qv::Format("Punkt '%s' '%s' zmierzono z różnych stanowisk w różnych miejscach. Przyjęto pierwsze."_pl,
                           record.code, record.number));
        }
    }

    // Who knows no height at all wants none.
    void TellMissingHeights()
    {
        const auto isKnown = [](const REGISTERDATA_STC& r) { return qv::IsKnownPoint(r) && NumberIn(r.h); };
        const auto lacksHeight = [](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Measured && record.computed && record.h.empty() &&
                   NumberIn(record.vert);
        };
        const auto count = std::ranges::count_if(records_, lacksHeight);
        if (count > 0 && std::ranges::any_of(records_, isKnown))
            result_.messages.push_back(qv::Format(
                "Nie obliczono wysokości punktów: %i. Brakuje wysokości stanowiska, instrumentu lub lustra."_pl,
                count));
    }

    // Somebody sighted a known point once more, or gave its number to another one.
    void CheckKnownPoints()
    {
        std::unordered_multimap<std::string, const REGISTERDATA_STC*> known;
        for (const REGISTERDATA_STC& record : records_)
            if (qv::IsKnownPoint(record) && !record.computed && !record.number.empty() && qv::HasCoordinates(record))
                known.emplace(qv::PointKey(record.code, record.number), &record);
        for (const Setup& setup : SetupsOf(records_))
            for (const REGISTERDATA_STC& record : Observed(setup)) {
                if (record.kind != RegisterKind::Measured || !record.computed || !qv::HasCoordinates(record) ||
                    qv::IsSamePoint(record, records_[setup.begin]))
                    continue;
                const auto [first, last] = known.equal_range(qv::PointKey(record.code, record.number));
                double nearest = first == last ? 0 : std::numeric_limits<double>::infinity();
                for (auto point = first; point != last; ++point)
                    nearest = std::min(nearest, GMVectLen(*qv::PlaceOf(record), *qv::PlaceOf(*point->second)));
                if (nearest > qv::DoubtfulLength)
                    result_.messages.push_back(
                        qv::Format("Punkt '%s' '%s' zmierzono %.2lf m od znanego punktu o tym samym numerze."_pl,
                                   record.code, record.number, nearest));
            }
    }

    // Instruments and known points err by less; systems of heights differ by more.
    static constexpr double DoubtfulHeight = 0.1;
    static constexpr int TextStationWithoutPlace = 1455;
    static constexpr int TextIncompleteReference = 1456;

    qv::Observations& records_;
    qv::ListedPlaces listed_;
    const CQvUcs& ucs_;
    std::optional<double> limit_;
    qv::TacheometryResult result_;
};

} // namespace

qv::TacheometryResult qv::ComputeTacheometry(Observations& records, const CQvUcs& ucs, std::optional<double> limit,
                                             InstrumentPlaces unoriented)
{
    return Tacheometry(records, ucs, limit).Run(unoriented);
}

std::size_t qv::CountPlacedByInstrument(const Observations& records)
{
    std::size_t count = 0;
    for (const Setup& setup : SetupsOf(records)) {
        const auto observed = std::span(records).subspan(setup.begin, setup.end - setup.begin);
        if (!Tacheometry::HasReference(observed))
            count += static_cast<std::size_t>(std::ranges::count_if(observed, HasOnlyInstrumentPlace));
    }
    return count;
}
