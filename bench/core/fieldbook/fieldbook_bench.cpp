// A season's field book of 100,000 sightings: read, merged, completed from a job of a million objects, computed.
#include "../database/county.h"
#include "core/fieldbook/completion.h"
#include "core/fieldbook/fieldbook.h"
#include "core/fieldbook/merging.h"
#include "core/fieldbook/storing.h"
#include "core/fieldbook/tacheometry.h"

#include <benchmark/benchmark.h>

namespace {

// Each station writes two lines of its own and 98 sightings, so 1000 stations give the 100'000
// records.
constexpr int Stations = 1000;
constexpr int SightingsOfStation = 98;

std::string GsiBook()
{
    std::string text = "41....+00GEPPGD 87..10+00001500 88..10+00001500 \n";
    // Pads with zeros on the left, as the fields have a fixed width: 5'030'000 becomes 05030000.
    // The number must not be longer than the width, or the count of zeros would wrap round; the
    // largest used here, 14'990'000, just fits.
    const auto digits = [](long long value, std::size_t width) {
        std::string number = std::to_string(value);
        return std::string(width - number.size(), '0') + number;
    };
    for (int station = 0; station < Stations; ++station) {
        const std::string x = digits(5'000'000 + station * 10'000LL, 8);
        text += "110001+" + digits(9000000 + station, 8) + " 84..10+" + x + " 85..10+06000000 86..10+00100000 \n";
        text += "110002+" + digits(8000000 + station, 8) + " 21.102+01000000 81..10+" + x + " 82..10+06100000 \n";
        // Point numbers do not repeat between stations, as each has a hundred to itself: station 2
        // uses 201 to 298. The directions differ too, since the last, 97 * 400000 = 38'800'000, is
        // still below the modulus.
        for (int i = 0; i < SightingsOfStation; ++i)
            text += "110003+" + digits(station * 100 + i + 1, 8) + " 21.102+" + digits(i * 400000 % 40000000, 8) +
                    " 22.102+10000000 31..10+00050000 \n";
    }
    return text;
}

void ReadMergeCompleteAndCompute(benchmark::State& state)
{
    County county(200'000);
    if (county.database.Load({}, county.MakeObjects()).IsError())
        state.SkipWithError("no job");
    const std::string text = GsiBook();
    for (auto _ : state) {
        // The text is read again in each pass because the next two steps work on the records in
        // place. The order matters: coordinates have to be completed from the job before anything
        // can be computed from them.
        qv::Observations records =
            qv::MergeRecords(qv::ReadFieldBook(*qv::FindFieldBookFormat(8), text, {}).value.records);
        qv::CompleteCoordinates(county.database, records);
        benchmark::DoNotOptimize(qv::ComputeTacheometry(records, {}).isComputed);
        state.counters["records"] = static_cast<double>(records.size());
    }
}

void Store(benchmark::State& state)
{
    County county(200'000);
    if (county.database.Load({}, county.MakeObjects()).IsError())
        state.SkipWithError("no job");
    // Reading, merging and computing happen before the loop, so only the search for similar points
    // and the storing are timed.
    qv::Observations records =
        qv::MergeRecords(qv::ReadFieldBook(*qv::FindFieldBookFormat(8), GsiBook(), {}).value.records);
    (void)qv::ComputeTacheometry(records, {});
    for (auto _ : state) {
        // Asked before storing, as otherwise the search would meet the points just stored.
        benchmark::DoNotOptimize(qv::HasSimilarPoints(county.database, records));
        state.counters["stored"] =
            static_cast<double>(qv::StoreMeasuredPoints(county.database, records, {}).stored.size());
    }
}

} // namespace

// One pass only: storing changes the county and the records, so a second pass would start from a
// different state.
BENCHMARK(Store)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(ReadMergeCompleteAndCompute)->Unit(benchmark::kMillisecond);
