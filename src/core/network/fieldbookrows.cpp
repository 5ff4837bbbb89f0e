#include "core/network/fieldbookrows.h"

#include "core/fieldbook/sight.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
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
        std::string_view station;
        if (const REGISTERDATA_STC& first = records_[begin]; IsStation(first)) {
            station = first.number;
            if (!station.empty())
                Add({true, first.number}, begin);
            ++begin;
        }
        const std::vector<Target> targets = TargetsOf(records_, begin, end);
        const double collimation = CollimationOf(targets);
        for (const Target& target : targets)
            AddTarget(station, target, collimation);
    }

    FieldBookRows Finish()
    {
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

    void AddTarget(std::string_view station, const Target& target, double collimation)
    {
        const std::string& number = records_[target.front().first].number;
        std::vector<double> directions;
        std::vector<double> lengths;
        for (const auto& [record, sight] : target) {
            if (sight.direction) {
                const double direction = *sight.direction + (sight.isSecondPosition ? collimation : -collimation);
                const double first = directions.empty() ? direction : directions.front();
                directions.push_back(first +
                                     std::remainder(direction - first, CircleInGrads)); // north lies between some
            }
            if (sight.length)
                lengths.push_back(*sight.length);
        }
        Average(directions, UsualAngleError, "Kierunek %s - %s: różnica %.4lf g"_pl, station, number);
        Average(lengths, UsualLengthError, "Bok %s - %s: różnica %.4lf m"_pl, station, number);
        for (std::size_t i = 0; i < std::max({std::size_t{1}, directions.size(), lengths.size()}); ++i) {
            NetworkSight row{.number = number};
            if (i < directions.size())
                row.angle = std::fmod(directions[i] + CircleInGrads, CircleInGrads);
            if (i < lengths.size()) {
                row.length = lengths[i];
                sides_[std::minmax({station, std::string_view(number)})].push_back(result_.rows.size());
            }
            Add(row, target.front().first);
        }
    }

    // False when the values contradict each other. They stay as they are then.
    bool Average(std::vector<double>& values, double meanError, const char* text, std::string_view from,
                 std::string_view to)
    {
        constexpr double sure = 3;
        if (values.size() < 2)
            return !values.empty();
        const auto [least, greatest] = std::ranges::minmax(values);
        if (greatest - least > sure * std::numbers::sqrt2 * meanError)
            return false;
        if (greatest > least)
            result_.averaged.push_back(Format(text, from, to, greatest - least));
        values = {std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size())};
        return true;
    }

    const Observations& records_;
    bool isMarked_;
    FieldBookRows result_;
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
