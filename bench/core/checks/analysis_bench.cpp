// The analysis of a whole county, as it runs before the job is saved.
#include "core/checks/objectanalysis.h"
#include "core/checks/structurecheck.h"
#include "core/exchange/jobfiles.h"
#include "core/operationhost.h"
#include "county.h"
#include "qvcommon/files/paths.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

// The handles in objects belong to this database and are gathered once by the constructor, so the
// list is complete only as long as nothing is added afterwards.
struct County
{
    explicit County(std::int64_t objectCount)
        : codes(LoadDemoRegister(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini")), database(*codes)
    {
        if (MakeCounty(database, static_cast<std::size_t>(objectCount)).IsError())
            std::abort();
        database.ForEachObject(OBJSEL::All, [&](const MapObject& object) { objects.push_back(object.handle); });
    }

    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
    std::vector<OBJHANDLE> objects; // with plain vertex points
};

void Analyse(benchmark::State& state)
{
    // Building the county takes place before the loop, so it is not part of the measured time.
    const County county(state.range(0));
    // Each bit selects one part of the analysis: 1, 2, 4 and 8 run a single part, and 15 = 1 + 2 +
    // 4 + 8 runs the four together.
    const auto parts = AnalysisParts::FromBits(static_cast<std::uint8_t>(state.range(1)));
    std::size_t errors = 0, warnings = 0;
    for (auto _ : state) {
        const auto found = qv::AnalyseObjects(county.database, county.objects, parts);
        // Errors are the findings whose isWarning is false, and warnings are the rest: 10 findings
        // with 4 warnings give 6 errors. Each pass overwrites both numbers, so the counters show
        // the last one.
        errors = static_cast<std::size_t>(std::ranges::count(*found, false, &qv::FaultyObject::isWarning));
        warnings = found->size() - errors;
    }
    state.counters["checked"] = static_cast<double>(county.objects.size());
    state.counters["errors"] = static_cast<double>(errors);
    state.counters["warnings"] = static_cast<double>(warnings);
}
// Attributes, geometry, relations and free points alone, then all of them.
BENCHMARK(Analyse)
    ->ArgsProduct({{1'000'000}, {1, 2, 4, 8, 15}})
    ->Args({500'000, 15})
    ->Iterations(2)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

// Gaps and overlaps between the parcels of the county.
void CheckStructure(benchmark::State& state)
{
    const County county(state.range(0));
    // This is a view of handles held elsewhere, not a copy. It stays usable here because the
    // county is const and outlives the loop.
    const std::span<const OBJHANDLE> parcels = county.database.GetObjectsOfCode(*county.codes->GetCodeByName("GESDZI"));
    std::size_t edges = 0;
    for (auto _ : state)
        edges = qv::CheckStructure(county.database, parcels).size();
    state.counters["parcels"] = static_cast<double>(parcels.size());
    state.counters["edges"] = static_cast<double>(edges);
}
// Two passes are fixed, since one pass over the whole county is long enough to measure.
BENCHMARK(CheckStructure)->Arg(1'000'000)->Iterations(2)->UseRealTime()->Unit(benchmark::kMillisecond);

// What the analysis adds to saving.
void SaveJob(benchmark::State& state)
{
    County county(1'000'000);
    const QTemporaryDir folder;
    qv::SilentHost host;
    // Argument 0 saves without the analysis and 1 with it, so the difference between the two rows
    // is its cost. Each pass writes to the same path, so from the second one on a file is already
    // there.
    for (auto _ : state)
        if (qv::SaveJobFile(county.database, qv::PathFromQt(folder.path()) / "county.pqf",
                            {.checksObjects = state.range(0) != 0}, host)
                .IsError())
            state.SkipWithError("not saved");
}
BENCHMARK(SaveJob)->Arg(0)->Arg(1)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
