#include "core/network/fieldbookrows.h"

#include "core/fieldbook/sight.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <span>
#include <utility>

namespace qv {

namespace {

// All sightings of one point from one station.
using Target = std::vector<std::pair<std::size_t, Sight>>; // with their records

std::vector<Target> TargetsOf(const Observations& records, std::size_t begin, std::size_t end)
{
    std::vector<Target> targets;
    std::map<std::string_view, std::size_t> places;
    for (std::size_t i = begin; i < end; ++i) {
        if (records[i].number.empty())
            continue;
        const auto [place, isNew] = places.try_emplace(records[i].number, targets.size());
        if (isNew)
            targets.emplace_back();
        targets[place->second].emplace_back(i, SightOf(records[i]));
    }
    return targets;
}

// By how much the telescope looks beside its right angle. The readings of both positions differ by twice as much, and
// those of a single one can be put right.
double CollimationOf(const std::vector<Target>& targets)
{
    constexpr double sound = 0.02; // beyond it is no instrument's but the surveyor's error; grads
    double sum = 0;
    int count = 0;
    for (const Target& target : targets)
        for (std::size_t i = 1; i < target.size(); ++i) {
            const Sight& a = target[i - 1].second;
            const Sight& b = target[i].second;
            if (!a.direction || !b.direction || a.isSecondPosition == b.isSecondPosition)
                continue;
            const double difference = std::remainder(*a.direction - *b.direction, CircleInGrads);
            sum += (a.isSecondPosition ? -difference : difference) / 2;
            ++count;
        }
    const double collimation = count > 0 ? sum / count : 0;
    return std::abs(collimation) < sound ? collimation : 0;
}

// What one station, in all its setups, saw of one point.
struct SeenPoint
{
    std::string_view number;
    std::size_t record = 0;
    std::vector<double> directions;
    std::vector<double> lengths;
};

struct SeenStation
{
    std::string_view number; // none: sightings before the first station
    std::size_t record = 0;
    std::vector<SeenPoint> points;
};

// Around the first one: north lies between some.
double Near(double direction, double first)
{
    return first + std::remainder(direction - first, CircleInGrads);
}

// How much the circle of a later setup is turned against that of the earlier ones. Nothing without a common point.
std::optional<double> TurnBetween(const SeenStation& earlier, const SeenStation& later)
{
    std::vector<double> turns;
    for (const SeenPoint& point : later.points) {
        const auto same = std::ranges::find(earlier.points, point.number, &SeenPoint::number);
        if (same == earlier.points.end() || same->directions.size() != 1 || point.directions.size() != 1)
            continue;
        const double turn = point.directions.front() - same->directions.front();
        turns.push_back(turns.empty() ? turn : Near(turn, turns.front()));
    }
    if (turns.empty())
        return {};
    return std::accumulate(turns.begin(), turns.end(), 0.0) / static_cast<double>(turns.size());
}

class Rows
{
public:
    explicit Rows(const Observations& records)
        : records_(records), isMarked_(std::ranges::count(records, RegisterKind::Station, &REGISTERDATA_STC::kind) > 0)
    {
    }

    // Some recorders do not mark their stations: there a row without any observation is one.
    bool IsStation(const REGISTERDATA_STC& record) const
    {
        return isMarked_ ? record.kind == RegisterKind::Station : record.direction.empty() && record.dist.empty();
    }

    void AddSetup(std::size_t begin, std::size_t end)
    {
        SeenStation setup{.record = begin};
        if (const REGISTERDATA_STC& first = records_[begin]; IsStation(first)) {
            setup.number = first.number;
            ++begin;
        }
        const std::vector<Target> targets = TargetsOf(records_, begin, end);
        const double collimation = CollimationOf(targets);
        for (const Target& target : targets)
            setup.points.push_back(SeenAt(setup.number, target, collimation));
        Join(std::move(setup));
    }

    FieldBookRows Finish()
    {
        for (SeenStation& station : stations_) {
            if (!station.number.empty())
                Add({true, std::string(station.number)}, station.record);
            for (SeenPoint& point : station.points)
                AddPoint(station.number, point);
        }
        for (const auto& [ends, rows] : sides_) {
            std::vector<double> lengths;
            for (const std::size_t row : rows)
                lengths.push_back(result_.rows[row].row.length);
            if (Average(lengths, UsualLengthError, "Bok %s - %s: różnica %.4lf m"_pl, ends.first, ends.second))
                for (const std::size_t row : rows)
                    result_.rows[row].row.length = lengths.front();
        }
        return std::move(result_);
    }

private:
    void Add(const NetworkSight& row, std::size_t record) { result_.rows.push_back({{row}, record}); }

    SeenPoint SeenAt(std::string_view station, const Target& target, double collimation)
    {
        SeenPoint seen{.number = records_[target.front().first].number, .record = target.front().first};
        for (const auto& [record, sight] : target) {
            if (sight.direction) {
                const double direction = *sight.direction + (sight.isSecondPosition ? collimation : -collimation);
                seen.directions.push_back(seen.directions.empty() ? direction
                                                                  : Near(direction, seen.directions.front()));
            }
            if (sight.length)
                seen.lengths.push_back(*sight.length);
        }
        AverageDirections(station, seen);
        return seen;
    }

    // The network has one circle for each station. A setup that has no point in common with the others keeps its own.
    void Join(SeenStation setup)
    {
        const auto isSame = [&](const SeenStation& other) {
            return !setup.number.empty() && other.number == setup.number && TurnBetween(other, setup);
        };
        const auto earlier = std::ranges::find_if(stations_, isSame);
        if (earlier == stations_.end()) {
            stations_.push_back(std::move(setup));
            return;
        }
        const double turn = *TurnBetween(*earlier, setup);
        for (SeenPoint& point : setup.points) {
            for (double& direction : point.directions)
                direction -= turn;
            const auto same = std::ranges::find(earlier->points, point.number, &SeenPoint::number);
            if (same == earlier->points.end()) {
                earlier->points.push_back(std::move(point));
                continue;
            }
            for (const double direction : point.directions)
                same->directions.push_back(same->directions.empty() ? direction
                                                                    : Near(direction, same->directions.front()));
            same->lengths.insert(same->lengths.end(), point.lengths.begin(), point.lengths.end());
            AverageDirections(earlier->number, *same);
        }
    }

    void AverageDirections(std::string_view station, SeenPoint& point)
    {
        Average(point.directions, UsualAngleError, "Kierunek %s - %s: różnica %.4lf g"_pl, station, point.number);
    }

    void AddPoint(std::string_view station, SeenPoint& point)
    {
        std::vector<double>& lengths = point.lengths;
        Average(lengths, UsualLengthError, "Bok %s - %s: różnica %.4lf m"_pl, station, point.number);
        for (std::size_t i = 0; i < std::max({std::size_t{1}, point.directions.size(), lengths.size()}); ++i) {
            NetworkSight row{.number = std::string(point.number)};
            if (i < point.directions.size())
                row.angle = std::fmod(std::fmod(point.directions[i], CircleInGrads) + CircleInGrads, CircleInGrads);
            if (i < lengths.size()) {
                row.length = lengths[i];
                sides_[std::minmax({station, point.number})].push_back(result_.rows.size());
            }
            Add(row, point.record);
        }
    }

    // False when the values contradict each other. They stay as they are then.
    bool Average(std::vector<double>& values, double meanError, const char* text, std::string_view from,
                 std::string_view to)
    {
        constexpr double sure = 3;
        constexpr double rounding = 1e-9;
        if (values.size() < 2)
            return !values.empty();
        const auto [least, greatest] = std::ranges::minmax(values);
        if (greatest - least > sure * std::numbers::sqrt2 * meanError)
            return false;
        if (greatest - least > rounding)
            result_.averaged.push_back({std::string(from), std::string(to), Format(text, from, to, greatest - least)});
        values = {std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size())};
        return true;
    }

    const Observations& records_;
    bool isMarked_;
    FieldBookRows result_;
    std::vector<SeenStation> stations_;
    std::map<std::pair<std::string_view, std::string_view>, std::vector<std::size_t>> sides_; // rows with a length
};

} // namespace

FieldBookRows RowsOfFieldBook(const Observations& records)
{
    Rows rows(records);
    const auto isStation = [&](const REGISTERDATA_STC& record) { return rows.IsStation(record); };
    for (auto begin = records.begin(); begin != records.end();) {
        const auto end = std::find_if(begin + 1, records.end(), isStation);
        rows.AddSetup(static_cast<std::size_t>(begin - records.begin()),
                      static_cast<std::size_t>(end - records.begin()));
        begin = end;
    }
    return rows.Finish();
}

} // namespace qv
