/*
 * Finds how the circle of a station is turned against the map, from the reference points it
 * sighted. Orient compares the azimuth to each point with the direction read and takes the mean.
 * Along the way it collects doubts about lengths and directions that do not agree, and writes
 * deviations and mean errors into the records themselves. The station and its reference points
 * must have coordinates, and the reference points that are used a direction.
 */
#include "core/fieldbook/orientation.h"

#include "core/fieldbook/sight.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <cmath>

namespace {

// A reference point as the station saw it.
struct Reference
{
    // Points into the caller's list, so that Orient can write the accuracy back.
    REGISTERDATA_STC* record;
    qv::Sight sight;
    double azimuth;
    double distance; // on the map
};

// One that coincides with the station shows no direction and is left out.
std::vector<Reference> ReferencesOf(const CQvPoint2& station, std::span<REGISTERDATA_STC> observed)
{
    std::vector<Reference> references;
    for (REGISTERDATA_STC& record : observed)
        if (record.kind == RegisterKind::Reference)
            if (const CQvPoint2 place = *qv::PlaceOf(record); place != station)
                references.push_back(
                    {&record, qv::SightOf(record), GMRad2Grad(GMVectAngle(station, place)), GMVectLen(station, place)});
    return references;
}

// Instruments and known points err by less. A wrong number or a mistyped coordinate is far beyond.
constexpr double doubtfulAngle = 0.1; // grads

void CheckLengths(const CQvPoint2& station, std::span<const Reference> references, const CQvUcs& ucs,
                  std::vector<std::string>& doubts)
{
    for (const Reference& reference : references) {
        if (!reference.sight.length)
            continue;
        // The measured length is brought onto the map first, because the distance it is compared
        // with comes from map coordinates.
        const double measured = qv::LengthOnMap(ucs, station, GMGrad2Rad(reference.azimuth), *reference.sight.length);
        if (std::abs(measured - reference.distance) > qv::DoubtfulLength)
            doubts.push_back(
                qv::Format("Do punktu nawiązania '%s' '%s' zmierzono %.2lf m, a ze współrzędnych wynika %.2lf m."_pl,
                           reference.record->code, reference.record->number, measured, reference.distance));
    }
}

void CheckDirections(const REGISTERDATA_STC& station, std::span<const double> offsets, std::vector<std::string>& doubts)
{
    // Needs at least one offset; Orient calls it with two or more. Offsets of -0.03 and 0.09
    // differ by 0.12 and raise a doubt.
    const auto [least, greatest] = std::ranges::minmax(offsets);
    if (greatest - least > doubtfulAngle)
        doubts.push_back(qv::Format(
            "Punkty nawiązania stanowiska '%s' '%s' przeczą sobie o %.4lf g. Odchyłki podaje kolumna Mp/v."_pl,
            station.code, station.number, greatest - least));
}

} // namespace

std::optional<CQvPoint2> qv::PlaceOf(const REGISTERDATA_STC& record)
{
    const auto x = NumberIn(record.x);
    const auto y = NumberIn(record.y);
    return x && y ? std::optional(CQvPoint2{*x, *y}) : std::nullopt;
}

double qv::LengthOnMap(const CQvUcs& ucs, const CQvPoint2& from, double azimuth, double length)
{
    if (!ucs.IsCorrection())
        return length;
    // The correction is taken at the middle of the line, whose far end is found with the
    // uncorrected length.
    return length + ucs.LenCorrection(Middle(from, GMPolar(from, azimuth, length)), length);
}

std::string qv::AccuracyText(double value)
{
    return Format("%-8.4lf", value);
}

// Estimates on both sides of north are near each other: all are counted from the first one.
std::optional<qv::StationOrientation> qv::Orient(REGISTERDATA_STC& station, std::span<REGISTERDATA_STC> observed,
                                                 const CQvUcs& ucs)
{
    const CQvPoint2 place = *PlaceOf(station);
    const std::vector<Reference> references = ReferencesOf(place, observed);
    if (references.empty())
        return {};
    const Reference& first = references.front();
    std::vector<double> offsets;
    double sum = 0;
    for (const Reference& reference : references) {
        // The azimuth that the first direction should have according to this point. With azimuth
        // 399.98 at direction 0 and azimuth 100.02 at direction 100, the second estimate is 0.02,
        // and its offset from the first is 0.04 instead of -399.96.
        const double estimate = *first.sight.direction + reference.azimuth - *reference.sight.direction;
        offsets.push_back(std::remainder(estimate - first.azimuth, qv::CircleInGrads));
        sum += offsets.back();
    }
    const auto count = static_cast<double>(references.size());
    const double mean = sum / count;
    // The mean is added to the first azimuth without bringing the sum back into one circle: 399.98
    // and a mean of 0.02 give 400.
    StationOrientation orientation{first.azimuth + mean, *first.sight.direction, {}, {}};
    CheckLengths(place, references, ucs, orientation.doubts);
    // A single point has nothing to be compared with, and the division by count - 1 below would be
    // one by zero. Its length has been checked all the same.
    if (references.size() == 1)
        return orientation;
    CheckDirections(station, offsets, orientation.doubts);
    double squares = 0;
    for (std::size_t i = 0; i < references.size(); ++i) {
        const double deviation = mean - offsets[i];
        references[i].record->mpv = AccuracyText(deviation);
        squares += deviation * deviation;
    }
    // Offsets 0 and 0.04 deviate by 0.02 and -0.02, which makes a mean error of 0.0283 for one
    // direction. The mean of both is better by the root of their count, so the station gets
    // 0.0200.
    orientation.meanError = std::sqrt(squares / (count - 1));
    station.mpv = AccuracyText(*orientation.meanError / std::sqrt(count));
    for (const Reference& reference : references)
        reference.record->mp = AccuracyText(*orientation.meanError);
    return orientation;
}
