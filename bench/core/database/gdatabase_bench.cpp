/*
 * Times the object database on generated counties: loading, building the indexes, looking objects
 * up, moving points, and adding and removing objects in transactions. The look-ups, the moves and
 * the removals share one county, built at the first call of Loaded(), while loading and adding
 * make their own with the clock stopped. The moves and the committed removal change the shared
 * county for whatever runs later, so the order of registration matters and that removal stands
 * last. Memory is taken as the difference between two readings for the whole process.
 */
#include "core/database/objectstore.h"
#include "county.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace {

// Large blocks are mapped outside the heap and counted separately, so both figures are added. The
// sum covers the whole process; only a difference between two calls says anything about one
// structure.
double AllocatedBytes()
{
    const struct mallinfo2 info = mallinfo2();
    return static_cast<double>(info.uordblks + info.hblkhd);
}

// The whole county, loaded once for all look-ups.
County& Loaded()
{
    // Made on the first call and kept until the program ends. A refused load aborts, since none of
    // the look-ups would mean anything without the objects.
    static const std::unique_ptr<County> county = [] {
        auto made = std::make_unique<County>(200'000);
        if (made->database.Load({}, made->MakeObjects()).IsError())
            std::abort();
        return made;
    }();
    return *county;
}

void LoadCounty(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        // Read before the county exists, so the bytes for each object also include the register
        // and the stored texts.
        const double before = AllocatedBytes();
        auto county = std::make_unique<County>(static_cast<int>(state.range(0)));
        std::vector<MapObject> objects = county->MakeObjects();
        state.ResumeTiming();
        if (county->database.Load({}, std::move(objects)).IsError())
            state.SkipWithError("refused");
        state.PauseTiming();
        objects = {};
        state.counters["objects"] = static_cast<double>(county->database.CountObjects(OBJSEL::All));
        state.counters["points"] = static_cast<double>(county->database.CountObjects(OBJSEL::All, true));
        state.counters["bytes/object"] = (AllocatedBytes() - before) / state.counters["objects"];
        // Freed while the clock is stopped; left to the end of the pass, the destruction would be
        // timed as loading.
        county.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(LoadCounty)->Arg(100'000)->Arg(200'000)->Iterations(2)->Unit(benchmark::kMillisecond);

// Without the records themselves.
void BuildIndexes(benchmark::State& state)
{
    const CGDatabase& database = Loaded().database;
    for (auto _ : state) {
        state.PauseTiming();
        // The kind of an object is the index of its table, so its values must stay below five. The
        // tables are filled anew in each pass because Load takes them over.
        std::array<qv::RecordTable, 5> tables;
        database.ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            tables[static_cast<std::size_t>(object.Kind())].Append(object);
        });
        const double before = AllocatedBytes();
        auto store = std::make_unique<qv::ObjectStore>();
        state.ResumeTiming();
        store->Load(std::move(tables));
        state.PauseTiming();
        state.counters["bytes"] = AllocatedBytes() - before;
        store.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(BuildIndexes)->Iterations(3)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void FindByHandle(benchmark::State& state)
{
    const CGDatabase& database = Loaded().database;
    std::uint32_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(
            database.GetLiveObject({ObjectKind::Area, (i += 7919) % static_cast<std::uint32_t>(200'000)}));
}
BENCHMARK(FindByHandle);

void FindByIdentifier(benchmark::State& state)
{
    const CGDatabase& database = Loaded().database;
    std::vector<std::string> identifiers;
    // Gives numbers from 1 to 900'000: 1, 7920, 15'839 and so on, all different for these 10'000.
    // They must be numbers the county has handed out, or the look-up reports them as missing. The
    // texts are made beforehand to keep formatting out of the time.
    for (std::uint32_t i = 0; i < 10'000; ++i)
        identifiers.push_back(County::IdentifierOf(i * 7919 % 900'000 + 1));
    std::size_t i = 0;
    for (auto _ : state)
        if (!database.FindByIdentifier(identifiers[++i % identifiers.size()]))
            state.SkipWithError("missing");
}
BENCHMARK(FindByIdentifier);

void FindByPosition(benchmark::State& state)
{
    const County& county = Loaded();
    unsigned i = 0;
    for (auto _ : state) {
        const CQvPoint2 stone = county.AnyStone(i += 7919);
        // The offset leads from the stone to the first corner of the house in that parcel. The
        // coordinates are whole numbers, which a double holds exactly, so a radius of 0 is enough.
        if (county.database.FindPointsNear({stone.x + 8, stone.y + 5}, 0).empty())
            state.SkipWithError("missing");
    }
}
BENCHMARK(FindByPosition);

void FindByNumber(benchmark::State& state)
{
    const County& county = Loaded();
    const CODESTC& code = *county.codes->GetCodeByName("GESDZI");
    unsigned i = 0;
    // Objects are numbered modulo 5000, and a step of 7 passes through all those numbers before
    // repeating one. Making the text is part of the time.
    for (auto _ : state)
        benchmark::DoNotOptimize(county.database.FindByNumber(code, std::to_string((i += 7) % 5000)));
}
BENCHMARK(FindByNumber);

void FindInWindow(benchmark::State& state)
{
    const County& county = Loaded();
    const double size = static_cast<double>(state.range(0));
    unsigned i = 0;
    for (auto _ : state) {
        const CQvPoint2 at = county.AnyStone(i += 7919);
        // Parcels are 40 by 25, so a window of 200 spans about 5 rows and 8 columns, and one of
        // 5000 about 125 by 200. Near the edge of the county part of the window is empty.
        benchmark::DoNotOptimize(county.database.FindInExtent({at.x, at.y, at.x + size, at.y + size}));
    }
}
BENCHMARK(FindInWindow)->Arg(1)->Arg(200)->Arg(5000)->Unit(benchmark::kMicrosecond);

void MoveParcelCorner(benchmark::State& state)
{
    County& county = Loaded();
    std::uint32_t i = 0;
    for (auto _ : state) {
        // The first 448 * 448 = 200'704 points are boundary stones, so a number below 190'000 is
        // always a stone. The house corners that FindByPosition expects stay where they are.
        const OBJHANDLE point(ObjectKind::Point, (i += 7919) % 190'000);
        const CQvPoint2 position = county.database.GetLiveObject(point)->position;
        if (county.database.MovePoint(point, {position.x + 1, position.y}).IsError())
            state.SkipWithError("refused");
    }
}
BENCHMARK(MoveParcelCorner)->Unit(benchmark::kMicrosecond);

// As an import stores them: one by one, in one transaction that may be taken back.
void AddObjects(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        auto county = std::make_unique<County>(40'000);
        std::vector<MapObject> objects = county->MakeObjects();
        state.ResumeTiming();
        {
            // The inner block ends the transaction while the clock still runs, so the argument 0
            // also measures taking everything back.
            CGDatabase::Transaction transaction(county->database);
            for (MapObject& object : objects)
                if (!county->database.AddObject(std::move(object)))
                    state.SkipWithError("refused");
            if (state.range(0))
                transaction.Commit();
        }
        // The objects were moved out one by one, but the vector keeps its length, so this is still
        // the number added.
        state.counters["objects"] = static_cast<double>(objects.size());
        state.PauseTiming();
        county.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(AddObjects)->ArgName("committed")->Arg(1)->Arg(0)->Iterations(1)->Unit(benchmark::kMillisecond);

// Only the end of the transaction, since nobody can be told of progress during it.
void EndRemoval(benchmark::State& state)
{
    CGDatabase& database = Loaded().database;
    for (auto _ : state) {
        state.PauseTiming();
        // Held in an optional so that it can begin while the clock is stopped and be ended by
        // reset() while it runs.
        std::optional<CGDatabase::Transaction> together(std::in_place, database);
        for (std::uint32_t i = 0; i < state.range(0); ++i)
            if (database.RemoveObject({i % 2 ? ObjectKind::Area : ObjectKind::Line, i / 2}).IsError())
                state.SkipWithError("refused");
        state.ResumeTiming();
        if (state.range(1))
            together->Commit();
        together.reset();
    }
}
// The uncommitted cases come first because they put the objects back for the next one. After the
// committed case the objects are gone, so it must be last and run only once.
BENCHMARK(EndRemoval)
    ->ArgNames({"objects", "committed"})
    ->Args({20'000, 0})
    ->Args({100'000, 0})
    ->Args({390'000, 0})
    ->Args({390'000, 1})
    ->Iterations(1)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
