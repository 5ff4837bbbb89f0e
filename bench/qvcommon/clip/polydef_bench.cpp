// The check of an area's definition beside the validity test of another library.
#include "geos.h"
#include "qvcommon/clip/polydef.h"
#include "qvcommon/clip/polygonpoints.h"
#include "randomareas.h"

#include <benchmark/benchmark.h>

namespace {

// Compares two checks of one area at 10 to 10,000 vertices. The generator starts from the same
// seed at each call, so both benchmarks get the same shape for the same argument. Making the area
// and converting it to the form a library takes stay outside the timed loops.
PO_POLYGON Area(const benchmark::State& state)
{
    return RandomAreas(5).Area({5600000, 7500000}, 1000, static_cast<int>(state.range(0)));
}

void CheckDefinition(benchmark::State& state)
{
    const QvPoints3 area = POGetPointArr(Area(state));
    for (auto _ : state)
        benchmark::DoNotOptimize(GMCheckPolyDef(area));
}

void CheckWithGeos(benchmark::State& state)
{
    const Geos geos;
    const auto area = Geos::FromPolygon(Area(state));
    for (auto _ : state)
        benchmark::DoNotOptimize(GEOSisValid(area.get()));
}

void Arguments(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("vertices")->Arg(10)->Arg(100)->Arg(1000)->Arg(10000)->MinTime(0.1);
}

BENCHMARK(CheckDefinition)->Apply(Arguments);
BENCHMARK(CheckWithGeos)->Apply(Arguments);

} // namespace
