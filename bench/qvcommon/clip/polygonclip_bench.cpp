// The four Boolean operations beside those of another library, on winding areas with holes.
#include "geos.h"
#include "randomareas.h"

#include <benchmark/benchmark.h>

namespace {

struct Pair
{
    PO_POLYGON subject;
    PO_POLYGON clip;
};

std::vector<Pair> Pairs(int vertices)
{
    RandomAreas random(7);
    std::vector<Pair> pairs;
    for (int i = 0; i < 8; ++i) {
        const PO_POLYGON subject = random.Area({5600000, 7500000}, 1000, vertices);
        const CQvPoint2 centre{5600000 + random.Between(-700, 700), 7500000 + random.Between(-700, 700)};
        pairs.push_back({subject, random.Area(centre, 1000, vertices)});
    }
    return pairs;
}

void Clip(benchmark::State& state)
{
    const auto operation = static_cast<QvPoOp>(state.range(0));
    const std::vector<Pair> pairs = Pairs(static_cast<int>(state.range(1)));
    for (auto _ : state)
        for (const Pair& pair : pairs)
            benchmark::DoNotOptimize(POPolygonClip(operation, pair.subject, pair.clip));
}

void ClipWithGeos(benchmark::State& state)
{
    const Geos geos;
    const auto operation = static_cast<QvPoOp>(state.range(0));
    std::vector<std::pair<Geos::Geometry, Geos::Geometry>> pairs;
    for (const Pair& pair : Pairs(static_cast<int>(state.range(1))))
        pairs.emplace_back(Geos::FromPolygon(pair.subject), Geos::FromPolygon(pair.clip));
    for (auto _ : state)
        for (const auto& [subject, clip] : pairs)
            benchmark::DoNotOptimize(Geos::Clip(operation, subject.get(), clip.get()));
}

void Arguments(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"operation", "vertices"})
        ->ArgsProduct({{0, 1, 2, 3}, {10, 100, 1000, 5000, 10000}})
        ->Unit(benchmark::kMicrosecond)
        ->MinTime(0.1);
}

BENCHMARK(Clip)->Apply(Arguments);
BENCHMARK(ClipWithGeos)->Apply(Arguments);

} // namespace
