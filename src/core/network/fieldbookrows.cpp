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

// Beyond it is no instrument's but the surveyor's error; grads.
constexpr double soundAngle = 0.02;

// The mean error of one sight in one position, when the mean of both is good to 5"; grads.
constexpr double sightOfPlainInstrument = 0.0022;

// One of the values, so that few wrong ones do not touch it.
double MiddleOf(std::vector<double> values)
{
    const auto middle = values.begin() + static_cast<std::ptrdiff_t>((values.size() - 1) / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}

double MeanOf(std::span<const double> values)
{
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

// Of angles, without those that lie far from most of them.
double SoundMean(std::vector<double> angles)
{
    std::erase_if(angles, [middle = MiddleOf(angles)](double one) { return std::abs(one - middle) > soundAngle; });
    return MeanOf(angles);
}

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

// Where the sets of a station begin. From a turned circle on, the points that were seen before lie elsewhere, all by
// the same angle; a single one is an error.
std::vector<std::size_t> SetsOf(const Observations& records, std::size_t begin, std::size_t end)
{
    constexpr double least = 0.05; // nobody turns the circle by less; grads
    struct Moved
    {
        std::size_t record;
        double turn;
    };
    std::vector<std::size_t> sets{begin};
    std::map<std::string_view, double> seen;
    std::optional<Moved> first;
    for (std::size_t i = begin; i < end; ++i) {
        const auto direction = SightOf(records[i]).direction;
        if (records[i].number.empty() || !direction)
            continue;
        const auto [before, isNew] = seen.try_emplace(records[i].number, *direction);
        if (isNew)
            continue;
        const double turn = std::remainder(*direction - before->second, CircleInGrads);
        if (std::abs(turn) < least) {
            first.reset();
        } else if (first && std::abs(std::remainder(turn - first->turn, CircleInGrads)) < least) {
            sets.push_back(first->record);
            seen.clear();
            i = first->record - 1;
            first.reset();
        } else {
            first = {i, turn};
        }
    }
    return sets;
}

// By how much the telescope looks beside its right angle. The readings of both positions differ by twice as much, and
// those of a single one can be put right.
double CollimationOf(const std::vector<Target>& targets)
{
    std::vector<double> found;
    for (const Target& target : targets)
        for (std::size_t i = 1; i < target.size(); ++i) {
            const Sight& a = target[i - 1].second;
            const Sight& b = target[i].second;
            if (!a.direction || !b.direction || a.isSecondPosition == b.isSecondPosition)
                continue;
            const double difference = std::remainder(*a.direction - *b.direction, CircleInGrads);
            found.push_back((a.isSecondPosition ? -difference : difference) / 2);
        }
    const double collimation = found.empty() ? 0 : SoundMean(std::move(found));
    return std::abs(collimation) < soundAngle ? collimation : 0;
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
        if (same == earlier.points.end() || same->directions.empty() || point.directions.empty())
            continue;
        const double turn = SoundMean(point.directions) - SoundMean(same->directions);
        turns.push_back(turns.empty() ? turn : Near(turn, turns.front()));
    }
    return turns.empty() ? std::nullopt : std::optional(SoundMean(std::move(turns)));
}

// How far values of one thing may lie from each other. The usual mean error is that of a good instrument: the book
// itself tells how well it was measured, as half of its differences do, whatever the other half is like. A short one,
// of a free station, tells nothing, and the instrument may be a plain one.
class Tolerance
{
public:
    Tolerance(double ofGoodInstrument, double ofPlainInstrument)
        : good_(Greatest(ofGoodInstrument)), plain_(Greatest(ofPlainInstrument))
    {
    }

    void Learn(const std::vector<double>& values)
    {
        if (values.size() < 2)
            return;
        const double middle = MiddleOf(values);
        std::vector<double> distances;
        for (const double value : values)
            distances.push_back(std::abs(value - middle));
        std::ranges::sort(distances);
        differences_.insert(differences_.end(), distances.begin() + 1, distances.end()); // without the middle itself
    }

    double Get() const
    {
        constexpr std::size_t fewest = 5;
        constexpr double sure = 5;        // times the mean error, which few differences tell only roughly
        constexpr double ofHalf = 0.6745; // of the mean error: half of all errors are less
        return differences_.size() < fewest ? plain_ : std::max(good_, sure * MiddleOf(differences_) / ofHalf);
    }

private:
    static double Greatest(double meanError) { return 3 * std::numbers::sqrt2 * meanError; }

    double good_, plain_;
    std::vector<double> differences_;
};

struct Averaged
{
    const char* text;
    bool isSide;
};
constexpr Averaged averagedDirection{"Kierunek %s - %s: różnica %.4lf g"_pl, false};
constexpr Averaged averagedSide{"Bok %s - %s: różnica %.4lf m"_pl, true};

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
        for (std::size_t i = begin; i < end; ++i)
            result_.withoutNumber += records_[i].number.empty() && HasObservation(records_[i]);
        std::vector<std::size_t> sets = SetsOf(records_, begin, end);
        sets.push_back(end);
        for (std::size_t i = 1; i < sets.size(); ++i) {
            const std::vector<Target> targets = TargetsOf(records_, sets[i - 1], sets[i]);
            const double collimation = CollimationOf(targets);
            for (const Target& target : targets)
                setup.points.push_back(SeenAt(target, collimation));
            Join(std::exchange(setup, {setup.number, setup.record, {}}));
        }
    }

    FieldBookRows Finish()
    {
        for (const SeenStation& station : stations_)
            for (const SeenPoint& point : station.points) {
                directions_.Learn(point.directions);
                lengths_.Learn(point.lengths);
            }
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
            const auto [least, greatest] = std::ranges::minmax(lengths);
            if (greatest - least > lengths_.Get())
                continue;
            Average(lengths, lengths_, averagedSide, ends.first, ends.second);
            for (const std::size_t row : rows)
                result_.rows[row].row.length = lengths.front();
        }
        return std::move(result_);
    }

private:
    void Add(const NetworkSight& row, std::size_t record) { result_.rows.push_back({{row}, record}); }

    static bool HasObservation(const REGISTERDATA_STC& record)
    {
        return !record.direction.empty() || !record.dist.empty();
    }

    SeenPoint SeenAt(const Target& target, double collimation) const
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
        }
    }

    void AddPoint(std::string_view station, SeenPoint& point)
    {
        std::vector<double>& lengths = point.lengths;
        Average(point.directions, directions_, averagedDirection, station, point.number);
        Average(lengths, lengths_, averagedSide, station, point.number);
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

    // What contradicts most of the values stays apart, behind their mean.
    void Average(std::vector<double>& values, const Tolerance& tolerance, const Averaged& kind, std::string_view from,
                 std::string_view to)
    {
        constexpr double rounding = 1e-9;
        if (values.size() < 2)
            return;
        const auto isNear = [middle = MiddleOf(values), most = tolerance.Get()](double value) {
            return std::abs(value - middle) <= most;
        };
        const auto others = std::ranges::stable_partition(values, isNear);
        const std::span near(values.begin(), others.begin());
        if (near.size() < 2)
            return;
        const auto [least, greatest] = std::ranges::minmax(near);
        if (greatest - least > rounding)
            result_.averaged.push_back(
                {std::string(from), std::string(to), Format(kind.text, from, to, greatest - least), kind.isSide});
        values.front() = MeanOf(near);
        values.erase(values.begin() + 1, others.begin());
    }

    const Observations& records_;
    bool isMarked_;
    FieldBookRows result_;
    std::vector<SeenStation> stations_;
    Tolerance directions_{UsualAngleError, sightOfPlainInstrument};
    Tolerance lengths_{UsualLengthError, UsualLengthError};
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
