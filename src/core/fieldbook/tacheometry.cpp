#include "core/fieldbook/tacheometry.h"

#include "core/coretext.h"
#include "core/fieldbook/sight.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <cmath>
#include <numbers>
#include <span>

namespace {

using qv::NumberIn;

constexpr double Circle = 400; // grads
constexpr std::string_view NotComputable = "*";

double Azimuth(const CQvPoint2& from, const CQvPoint2& to)
{
    return GMVectAngle(from, to) * 200 / std::numbers::pi;
}

std::string Accuracy(double value)
{
    return qv::Format("%-8.4lf", value);
}

std::optional<CQvPoint2> PlaceOf(const REGISTERDATA_STC& record)
{
    const auto x = NumberIn(record.x);
    const auto y = NumberIn(record.y);
    return x && y ? std::optional(CQvPoint2{*x, *y}) : std::nullopt;
}

// A reference point as the station saw it.
struct Sighting
{
    REGISTERDATA_STC* record;
    double azimuth;
    double direction;
};

struct Orientation
{
    double azimuth = 0; // of the direction `reading`
    double reading = 0;
    std::optional<double> meanError; // of one sighting; only several sightings tell
};

// One that coincides with the station shows no direction and is left out.
std::vector<Sighting> SightingsOf(const CQvPoint2& station, std::span<REGISTERDATA_STC> records)
{
    std::vector<Sighting> sightings;
    for (REGISTERDATA_STC& record : records)
        if (record.kind == RegisterKind::Reference)
            if (const CQvPoint2 place = *PlaceOf(record); place != station)
                sightings.push_back({&record, Azimuth(station, place), *qv::SightOf(record).direction});
    return sightings;
}

// Estimates on both sides of north are near each other: all are counted from the first one.
Orientation Orient(REGISTERDATA_STC& station, std::span<const Sighting> sightings)
{
    const Sighting& first = sightings.front();
    std::vector<double> offsets;
    double sum = 0;
    for (const Sighting& sighting : sightings) {
        const double estimate = first.direction + sighting.azimuth - sighting.direction;
        offsets.push_back(std::remainder(estimate - first.azimuth, Circle));
        sum += offsets.back();
    }
    const auto count = static_cast<double>(sightings.size());
    const double mean = sum / count;
    Orientation orientation{first.azimuth + mean, first.direction, {}};
    if (sightings.size() == 1)
        return orientation;
    double squares = 0;
    for (std::size_t i = 0; i < sightings.size(); ++i) {
        const double deviation = mean - offsets[i];
        sightings[i].record->mpv = Accuracy(deviation);
        squares += deviation * deviation;
    }
    orientation.meanError = std::sqrt(squares / (count - 1));
    station.mpv = Accuracy(*orientation.meanError / std::sqrt(count));
    for (const Sighting& sighting : sightings)
        sighting.record->mp = Accuracy(*orientation.meanError);
    return orientation;
}

class StationComputation
{
public:
    StationComputation(const REGISTERDATA_STC& station, const Orientation& orientation, const CQvUcs& ucs)
        : station_(station), place_(*PlaceOf(station)), orientation_(orientation), ucs_(ucs)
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
        const CQvPoint2 place = GMPolar(place_, azimuth, Corrected(*sight.length, azimuth));
        record.x = qv::FormatFixed(place.x, Decimals);
        record.y = qv::FormatFixed(place.y, Decimals);
        record.h = Height(record, sight);
        record.computed = true;
        record.recorded = false;
        if (orientation_.meanError)
            record.mp = Accuracy(*orientation_.meanError);
    }

private:
    static constexpr int Decimals = 6;

    // Lengths on the map differ from those in the field, as the projection has it halfway.
    double Corrected(double length, double azimuth) const
    {
        if (!ucs_.IsCorrection())
            return length;
        return length + ucs_.LenCorrection(qv::Middle(place_, GMPolar(place_, azimuth, length)), length);
    }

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
        constexpr double plumb = 1e-7;
        if (std::sin(zenith) < plumb)
            return std::string(NotComputable);
        return qv::FormatFixed(*stationHeight + *instrument - *target + *sight.length / std::tan(zenith), Decimals);
    }

    const REGISTERDATA_STC& station_;
    CQvPoint2 place_;
    const Orientation& orientation_;
    const CQvUcs& ucs_;
};

void ForgetPlace(REGISTERDATA_STC& record)
{
    record.computed = record.recorded = false;
    record.x.clear();
    record.y.clear();
    record.h.clear();
}

void ForgetResults(qv::Observations& records)
{
    for (REGISTERDATA_STC& record : records) {
        record.mpv.clear();
        record.mp.clear();
        if (record.kind == RegisterKind::Measured && (record.computed || !qv::HasCoordinates(record)))
            ForgetPlace(record);
    }
}

std::string About(int text, const REGISTERDATA_STC& record)
{
    return qv::Format(qv::CoreText(text), record.code, record.number);
}

} // namespace

qv::TacheometryResult qv::ComputeTacheometry(Observations& records, const CQvUcs& ucs, std::optional<double> limit)
{
    constexpr int textStationWithoutPlace = 1455;
    constexpr int textIncompleteReference = 1456;
    TacheometryResult result;
    ForgetResults(records);
    const auto isStation = [](const REGISTERDATA_STC& record) { return record.kind == RegisterKind::Station; };
    for (auto station = std::ranges::find_if(records, isStation); station != records.end();) {
        const auto next = std::find_if(station + 1, records.end(), isStation);
        const std::span<REGISTERDATA_STC> observed(station + 1, next);
        const auto isIncomplete = [](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Reference && (!HasCoordinates(record) || !NumberIn(record.direction));
        };
        const auto incomplete = std::ranges::find_if(observed, isIncomplete);
        const auto place = PlaceOf(*station);
        if (!place) {
            result.messages.push_back(About(textStationWithoutPlace, *station));
        } else if (incomplete != observed.end()) {
            result.messages.push_back(About(textIncompleteReference, *incomplete));
            return result;
        } else if (const std::vector<Sighting> sightings = SightingsOf(*place, observed); !sightings.empty()) {
            result.isComputed = true;
            const Orientation orientation = Orient(*station, sightings);
            const bool isOverLimit = limit && orientation.meanError && NumberIn(station->mpv).value_or(0) > *limit;
            result.stationsOverLimit += isOverLimit;
            const StationComputation computation(*station, orientation, ucs);
            for (REGISTERDATA_STC& record : observed) {
                if (record.kind != RegisterKind::Measured || (HasCoordinates(record) && !record.recorded))
                    continue;
                if (isOverLimit)
                    ForgetPlace(record);
                else
                    computation.Compute(record);
            }
        }
        station = next;
    }
    return result;
}
