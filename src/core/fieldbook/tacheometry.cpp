/*
 * Computes the places and heights of measured points from the directions and distances observed at
 * their stations, and writes them into the records themselves. A run clears earlier results, cuts
 * the list into stations with their observations, and goes over the waiting stations until a pass
 * settles none, since one station may need points that another one measures. Each station is
 * oriented first, and its points are then computed from that orientation. Messages and the indexes
 * of records that need attention gather in one result, which is handed over at the end.
 */
#include "core/fieldbook/tacheometry.h"

#include "core/coretext.h"
#include "core/fieldbook/contradictions.h"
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
#include <numeric>
#include <span>

namespace {

using qv::NumberIn;

// Stands in place of a number where the sight is too steep or its slope too short to compute with.
constexpr std::string_view notComputable = "*";

class StationComputation
{
public:
    // The station must have a place already, as it is taken without a test. Station, orientation
    // and coordinate system are held by reference and have to outlive this object.
    StationComputation(const REGISTERDATA_STC& station, const qv::StationOrientation& orientation, const CQvUcs& ucs)
        : station_(station), place_(*qv::PlaceOf(station)), orientation_(orientation), ucs_(ucs)
    {
    }

    void Compute(REGISTERDATA_STC& record) const
    {
        const qv::Sight sight = qv::SightOf(record);
        // An impossible sight has no length either, so the next test returns and leaves these
        // marks in the record.
        if (sight.direction && sight.isImpossible)
            record.x = record.y = record.h = notComputable;
        if (!sight.direction || !sight.length)
            return;
        // Turns a circle reading into an azimuth on the map. If the circle showed 10 where the
        // azimuth is 50, a direction of 30 gives 30 - 10 + 50 = 70 grads.
        const double azimuth =
            GMGrad2Rad(*sight.direction) - GMGrad2Rad(orientation_.reading) + GMGrad2Rad(orientation_.azimuth);
        const CQvPoint2 place = GMPolar(place_, azimuth, qv::LengthOnMap(ucs_, place_, azimuth, *sight.length));
        record.x = qv::FormatFixed(place.x, Decimals);
        record.y = qv::FormatFixed(place.y, Decimals);
        record.h = Height(record, sight, NumberIn(station_.h));
        // Both marks matter later: the next run clears a measured point that is marked as
        // computed, and the end of this run may drop one that is still marked as recorded.
        record.computed = true;
        record.recorded = false;
        if (orientation_.meanError)
            record.mp = qv::AccuracyText(*orientation_.meanError);
    }

    // How much higher a known point is than its sighting says.
    std::optional<double> HeightDifference(const REGISTERDATA_STC& reference) const
    {
        return HeightAbove(reference, NumberIn(station_.h));
    }

    // From a station height of 0 the difference is the station's height itself: a reference point
    // at 105 that is sighted 3 higher than the station gives 102.
    std::optional<double> StationHeight(const REGISTERDATA_STC& reference) const { return HeightAbove(reference, 0); }

private:
    static constexpr int Decimals = 6;

    std::optional<double> HeightAbove(const REGISTERDATA_STC& reference, std::optional<double> stationHeight) const
    {
        const qv::Sight sight = qv::SightOf(reference);
        const auto known = NumberIn(reference.h);
        // The measured height passes through its text form, so it is rounded like a stored one.
        // Without a length there is no comparison.
        const auto measured = sight.length ? NumberIn(Height(reference, sight, stationHeight)) : std::nullopt;
        return known && measured ? std::optional(*known - *measured) : std::nullopt;
    }

    // With the length in the field: the map's own one would change the slope.
    std::string Height(const REGISTERDATA_STC& record, const qv::Sight& sight,
                       std::optional<double> stationHeight) const
    {
        const auto vertical = NumberIn(record.vert);
        if (!stationHeight || !vertical || record.vertKind == RegisterVertical::None)
            return {};
        // A height difference is added as it stands; it needs neither the instrument's height nor
        // the target's.
        if (record.vertKind == RegisterVertical::HeightDifference)
            return qv::FormatFixed(*stationHeight + *vertical, Decimals);
        // An instrument height in the record goes before that of the station, which is used only
        // if the record's text is empty.
        const auto instrument = NumberIn(record.instrHeight.empty() ? station_.instrHeight : record.instrHeight);
        const auto target = NumberIn(record.targetHeight);
        if (!instrument || !target)
            return {};
        const double zenith = GMGrad2Rad(*sight.zenith);
        // Must be tested here again: with a horizontal distance SightOf does not look at the
        // steepness, and the tangent below would come close to zero.
        if (std::sin(zenith) < qv::Plumb)
            return std::string(notComputable);
        // Station 100, instrument 1.5, target 2, length 50 and a zenith angle of 50 grads, whose
        // tangent is 1, give 100 + 1.5 - 2 + 50 = 149.5.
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
    // Indexes into the list; the end is the one behind the last record.
    std::size_t begin;
    std::size_t end;
};

// A new setup starts at the first record and at each station. Measured, station, measured, station
// gives 0 to 1, 1 to 3 and 3 to 4, so the setups cover the list without gaps. An empty list has
// none.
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

// A distance was read but cannot be made horizontal, for instance a slope without its vertical
// value. Impossible sights are left out, because computing them marks them in the record.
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
        // Has to come first: Compute passes over measured points that have coordinates and are not
        // marked as recorded, and results of an earlier run look just like that.
        ForgetResults();
        std::vector<Setup> waiting = CompleteSetups();
        // The test does the work, too: a station that is ready is computed at once, so that those
        // after it in the same pass can build on its points. It leaves the waiting list even if it
        // could not be oriented.
        const auto isComputed = [this](const Setup& setup) {
            const bool isReady = RenewPlaces(setup);
            if (isReady)
                Compute(setup);
            return isReady;
        };
        // If C needs a point from B, and B one from A, the order C, B, A takes one pass for each
        // of them and a last one that removes nothing. Stations that wait for each other end the
        // loop, too, as no pass removes them.
        while (std::erase_if(waiting, isComputed) > 0)
            ;
        for (const Setup& setup : waiting)
            TellLostPlaces(setup);
        // Compares the records after the last station is computed, but before places from the
        // instrument are dropped below.
        std::ranges::move(qv::FindContradictions(records_), std::back_inserter(result_.messages));
        std::ranges::for_each(result_.messages, DropEmptyNames);
        // Where a station has a reference point, measured points that still have only the
        // instrument's place lose it. Without one they keep it, unless the caller wants it
        // forgotten.
        for (const Setup& setup : SetupsOf(records_))
            if (unoriented == qv::InstrumentPlaces::Forget || HasReference(Observed(setup)))
                for (REGISTERDATA_STC& record : Observed(setup))
                    if (HasOnlyInstrumentPlace(record))
                        qv::ForgetPlace(record);
        // Must follow the loop above: a point that has just lost its place counts as waiting here.
        TellMissingReferences();
        // The result is moved out, so an object of this class serves for one run.
        return std::move(result_);
    }

    // Static and public because the count at the end of the file applies the same rule without a
    // run.
    static bool HasReference(std::span<const REGISTERDATA_STC> observed)
    {
        return std::ranges::count(observed, RegisterKind::Reference, &REGISTERDATA_STC::kind) > 0;
    }

private:
    std::span<REGISTERDATA_STC> Observed(const Setup& setup)
    {
        return std::span(records_).subspan(setup.begin, setup.end - setup.begin);
    }

    // Recorders know many points by their number alone.
    static void DropEmptyNames(std::string& message)
    {
        constexpr std::string_view empty = "'' ";
        // The search goes on from the same position, as the next empty name may have moved up to
        // it. "Stanowisko '' '12' " becomes "Stanowisko '12' ".
        for (std::size_t at = message.find(empty); at != message.npos; at = message.find(empty, at))
            message.erase(at, empty.size());
    }

    void ForgetResults()
    {
        for (REGISTERDATA_STC& record : records_) {
            record.mpv.clear();
            record.mp.clear();
            // The mark of an old result differs by kind: for measured points it is that they were
            // computed, for stations and reference points that their place was recorded.
            const bool isOld = record.kind == RegisterKind::Measured ? record.computed : record.recorded;
            if (isOld || (record.kind == RegisterKind::Measured && !qv::HasCoordinates(record)))
                qv::ForgetPlace(record);
        }
    }

    // Only for messages about a place or direction that is missing, since it also sets the flag
    // for them.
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
        // A reference point needs both its place and a direction read to it; otherwise it cannot
        // help to orient the station.
        const auto isIncomplete = [&](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Reference && (!hasPlace(record) || !NumberIn(record.direction));
        };
        std::vector<Setup> complete;
        for (const Setup& setup : SetupsOf(records_)) {
            const std::span<REGISTERDATA_STC> observed = Observed(setup);
            if (observed.front().kind != RegisterKind::Station)
                continue;
            // A station without a place is told and left out, but the search goes on. An
            // incomplete reference point ends it: the setups found so far are still computed, the
            // later ones are not.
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
            // Only places that came from a computation are renewed; those that were entered stay
            // as they are.
            if (!qv::IsKnownPoint(record) || !record.computed)
                continue;
            const auto place = qv::CommonPlace(listed_.Find(i));
            // Points earlier in the setup may have been renewed by now. That does no lasting harm
            // to the order, as the next pass takes their places anew.
            if (!place)
                return false;
            // Emptied first, so that a height found here afterwards belongs to the place taken
            // over and not to an older one.
            record.h.clear();
            qv::TakePlace(record, *place);
        }
        return true;
    }

    void TellLostPlaces(const Setup& setup)
    {
        for (std::size_t i = setup.begin; i < setup.end; ++i) {
            REGISTERDATA_STC& record = records_[i];
            // A setup may wait for one point alone, so those whose place can be found are not
            // told.
            if (!qv::IsKnownPoint(record) || !record.computed || qv::CommonPlace(listed_.Find(i)))
                continue;
            Tell(record.kind == RegisterKind::Station ? TextStationWithoutPlace : TextIncompleteReference, record);
            qv::ForgetPlace(record);
        }
    }

    // Also those whose own place is still to come: the next run would stop at the same.
    void TellMissingReferences()
    {
        const auto waits = [](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Measured && !qv::HasCoordinates(record);
        };
        for (const Setup& setup : SetupsOf(records_)) {
            const std::span<const REGISTERDATA_STC> observed = Observed(setup);
            // Stations without a reference point are listed only if a measured point lacks
            // coordinates; where all have kept the instrument's places nothing is asked for.
            if (observed.front().kind == RegisterKind::Station && !HasReference(observed) &&
                std::ranges::any_of(observed, waits))
                result_.withoutReference.push_back(setup.begin);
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
        // The station's accuracy was emptied at the start of the run and is read after the
        // orientation. Without a limit or a mean error no station is over it; with a limit of
        // 0.05, a value of 0.08 is.
        const bool isOverLimit = limit_ && orientation->meanError && NumberIn(station.mpv).value_or(0) > *limit_;
        result_.stationsOverLimit += isOverLimit;
        if (!isOverLimit)
            std::ranges::copy(orientation->doubts, std::back_inserter(result_.messages));
        const StationComputation computation(station, *orientation, ucs_);
        // Heights are compared only if the orientation raised no doubts. A station that has a
        // height is checked against its reference points; for one without, a height is proposed.
        if (!isOverLimit && orientation->doubts.empty())
            NumberIn(station.h) ? CheckHeights(observed, computation) : TellStationHeight(observed, computation);
        for (REGISTERDATA_STC& record : observed) {
            // Measured points that have coordinates of their own stay untouched; places marked as
            // recorded are computed anew.
            if (record.kind != RegisterKind::Measured || (qv::HasCoordinates(record) && !record.recorded))
                continue;
            // The limit goes first: such a station gives no places at all, and its points are not
            // reported for a missing length either.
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
        // Starting from the threshold makes one pass do: only a greater difference is taken, and
        // each one taken raises the bar for the next.
        double greatest = qv::DoubtfulHeight;
        for (const REGISTERDATA_STC& record : observed) {
            if (record.kind != RegisterKind::Reference)
                continue;
            // A reference point without a known or measured height counts as 0 and so is never the
            // worst.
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

    // A resection gives a place, but no height. Taken over unasked it would hide a wrong target height.
    void TellStationHeight(std::span<const REGISTERDATA_STC> observed, const StationComputation& computation)
    {
        std::vector<double> heights;
        for (const REGISTERDATA_STC& record : observed)
            if (const auto height =
                    record.kind == RegisterKind::Reference ? computation.StationHeight(record) : std::nullopt)
                heights.push_back(*height);
        if (heights.empty())
            return;
        // Heights of 102.00 and 102.04 give a mean of 102.02 and a difference of 0.04. With a
        // single reference point the difference is 0 and proves nothing.
        const auto [least, greatest] = std::ranges::minmax(heights);
        const double mean = std::accumulate(heights.begin(), heights.end(), 0.0) / static_cast<double>(heights.size());
        result_.messages.push_back(qv::Format(
            "Stanowisko '%s' '%s' nie ma wysokości. Z punktów nawiązania (%i) wynika %.3lf m, różnica %.3lf m. "
            "Wpisz ją przyciskiem 'Zmień'."_pl,
            observed.front().code, observed.front().number, heights.size(), mean, greatest - least));
    }

    static constexpr int TextStationWithoutPlace = 1455;
    static constexpr int TextIncompleteReference = 1456;

    qv::Observations& records_;
    qv::ListedPlaces listed_;
    const CQvUcs& ucs_;
    std::optional<double> limit_;
    qv::TacheometryResult result_;
};

} // namespace

// Without a limit no station is turned down for its accuracy. The records are changed in place.
qv::TacheometryResult qv::ComputeTacheometry(Observations& records, const CQvUcs& ucs, std::optional<double> limit,
                                             InstrumentPlaces unoriented)
{
    return Tacheometry(records, ucs, limit).Run(unoriented);
}

// Counts the measured points whose recorded place depends on the caller's choice in a run: those
// of setups without a reference point, including sightings before the first station.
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
