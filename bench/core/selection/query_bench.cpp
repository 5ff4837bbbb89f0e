/*
 * Times reading and editing of one large generated database: select queries, object names, the
 * values of a field, changes of an attribute and selection by a small window. The benchmarks share
 * the county that Loaded builds for the first of them and keeps until the program ends. By default
 * they run in the order of registration, and that order matters. StampParcels commits changes into
 * the shared county, so whatever runs after it sees the stamped parcels, and the first of the two
 * CollectValues runs must stay ahead of the second.
 */
#include "../database/county.h"
#include "core/attributes/defaultvalues.h"
#include "core/attributes/dictionaries.h"
#include "core/attributes/objectdescformat.h"
#include "core/selection/areaselection.h"
#include "core/selection/queryrun.h"

#include <benchmark/benchmark.h>

namespace {

// A million objects.
County& Loaded()
{
    // The static is initialised once, by the first caller. The callers ask for it before their
    // loops, so building the county is not timed.
    static const std::unique_ptr<County> county = [] {
        auto made = std::make_unique<County>(200'000);
        if (made->database.Load({}, made->MakeObjects()).IsError())
            std::abort();
        return made;
    }();
    return *county;
}

void Query(benchmark::State& state, const char* conditions)
{
    const CGDatabase& database = Loaded().database;
    const std::string text = std::string("SELECT * FROM \"<Wszystkie grupy>\" ") + conditions;
    // The text is parsed once, ahead of the loop, so the time is that of the search alone. The
    // first case parses SELECT * FROM "<Wszystkie grupy>" WHERE _number = '123'.
    const qv::Result<QUERYSTC> query = ExecuteSelect(database.GetRegister(), text);
    // After SkipWithError the loop below makes no pass, so the value of a refused query is not
    // run.
    if (query.IsError())
        state.SkipWithError("refused");
    // The counter is overwritten in each pass and ends as the count of the last one. It shows
    // whether a condition found what was expected.
    for (auto _ : state)
        state.counters["found"] = static_cast<double>(RunSelectQuery(database, query.value).size());
}
BENCHMARK_CAPTURE(Query, number, "WHERE _number = '123'")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Query, identifier, "WHERE _identifier = '00000000000000000000000000000123'")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Query, code, "WHERE _code = 'GESBUD'")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Query, attribute, "WHERE _creation_date = '2020-01-01'")->Unit(benchmark::kMillisecond);
// The pattern fixes only the end of the value, so there is no known beginning to search by.
BENCHMARK_CAPTURE(Query, like, "WHERE _creation_date LIKE '%77'")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Query, name, "WHERE _name LIKE '%77'")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Query, sorted, "WHERE _number LIKE '%7' ORDER BY _number")->Unit(benchmark::kMillisecond);

void FormatNames(benchmark::State& state)
{
    const CGDatabase& database = Loaded().database;
    for (auto _ : state)
        database.ForEachObject(OBJSEL::Areas, [&](const MapObject& object) {
            benchmark::DoNotOptimize(FormatObjectName(database, object));
        });
    // Turns the time of a pass into objects per second: passes times the number of areas visited
    // in each.
    state.SetItemsProcessed(static_cast<std::int64_t>(state.iterations() * database.CountObjects(OBJSEL::Areas)));
}
BENCHMARK(FormatNames)->Unit(benchmark::kMillisecond);

void CollectValues(benchmark::State& state)
{
    const CGDatabase& database = Loaded().database;
    const FIELDDEFSTC& field =
        *database.GetRegister().GetCodeFieldDef("_creation_date", database.GetRegister().GetCodeByName("GESDZI"));
    for (auto _ : state)
        state.counters["found"] = static_cast<double>(CollectFieldValues(database, field).size());
}
// One iteration, so this measures the first collection by itself. The next registration repeats
// the same call many times and shows what a later one costs.
BENCHMARK(CollectValues)->Name("CollectValues/first")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(CollectValues)->Unit(benchmark::kMicrosecond);

void StampParcels(benchmark::State& state)
{
    CGDatabase& database = Loaded().database;
    // Takes the handles of the first 1000 parcels, so the county must have at least that many.
    const auto parcels = database.GetObjectsOfCode(*database.GetRegister().GetCodeByName("GESDZI")).first(1000);
    int job = 0;
    for (auto _ : state) {
        // A new number for each pass, J.1, J.2 and so on, so that within a run a commit does not
        // write the value that the pass before it left.
        ++job;
        // Walks a copy of the handles, so the commits inside the loop do not touch the sequence
        // being walked.
        for (const OBJHANDLE parcel : std::vector(parcels.begin(), parcels.end())) {
            MapObject edited = *database.GetObjectByHandle(parcel);
            SetJobNumberAttr(database, edited, "J." + std::to_string(job));
            if (database.CommitObjectChange(std::move(edited)).IsError())
                state.SkipWithError("refused");
        }
    }
}
BENCHMARK(StampParcels)->Unit(benchmark::kMillisecond);

void Click(benchmark::State& state)
{
    const County& county = Loaded();
    unsigned seed = 0;
    for (auto _ : state) {
        // The large step takes each click to another seed. The seed is unsigned, so it wraps round
        // instead of overflowing. The window is a square of 1 x 1 that begins 9 away from the
        // stone in both directions.
        const CQvPoint2 place = county.AnyStone(seed += 7919);
        benchmark::DoNotOptimize(SelectObjectsInArea(
            county.database, {.window = {place.x + 9, place.y + 9, place.x + 10, place.y + 10}, .single = true}));
    }
}
BENCHMARK(Click)->Unit(benchmark::kMicrosecond);

} // namespace
