// What the map does most often; a million points in an area also with the reference library's prepared geometry.
#include "geosarea.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/crosslines.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/measures.h"
#include "randomareas.h"

#include <benchmark/benchmark.h>

namespace {

// Times the geometry the map relies on: points in areas, common areas, parallels, hatching and
// arcs. The three point benchmarks build their job from the same seed, so for equal vertex counts
// they ask about the same area and the same million points. Their counters of points inside can
// then be compared as a check that the methods agree. Input is made before the timed loops, while
// the preparation of an area for many questions is timed with them.
constexpr CQvPoint2 centre{5600000, 7500000};

struct Job
{
    explicit Job(int vertices)
    {
        shapes::RandomAreas random(1);
        area = random.Area(centre, 100, vertices);
        // Drawn after the area from the same generator, so changing the order would change both.
        for (int i = 0; i < 1000000; ++i)
            points.push_back(random.PointNear(centre, 100));
    }

    QvPoints3 area;
    QvPoints2 points;
};

void Locator(benchmark::State& state)
{
    const Job job(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // Built in the loop on purpose of comparison: its cost counts here just as GEOSPrepare
        // does below.
        const qv::AreaLocator locator(job.area);
        int inside = 0;
        for (const CQvPoint2& point : job.points)
            inside += locator.Locate(point) != GMPosition::Outside;
        benchmark::DoNotOptimize(inside);
        state.counters["inside"] = inside;
    }
}

void InPoly(benchmark::State& state)
{
    const Job job(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        int inside = 0;
        for (const CQvPoint2& point : job.points)
            inside += GMInPoly(job.area, point) != GMPosition::Outside;
        state.counters["inside"] = inside;
    }
}

void GeosPrepared(benchmark::State& state)
{
    // Has to precede the other GEOS calls; the null handlers mean that its messages go nowhere.
    initGEOS(nullptr, nullptr);
    const Job job(static_cast<int>(state.range(0)));
    const geos::Geometry area = geos::Area(job.area);
    for (auto _ : state) {
        // Refers to the area without owning it, so the area must outlive it.
        const GEOSPreparedGeometry* prepared = GEOSPrepare(area.get());
        int inside = 0;
        // Intersects is true on the boundary too, matching the test for anything but Outside
        // above. Making the GEOS point is part of the time.
        for (const CQvPoint2& point : job.points)
            inside += GEOSPreparedIntersects(prepared, geos::Point(point).get());
        GEOSPreparedGeom_destroy(prepared);
        state.counters["inside"] = inside;
    }
}

void CommonArea(benchmark::State& state)
{
    shapes::RandomAreas random(2);
    const int vertices = static_cast<int>(state.range(0));
    const QvPoints3 a = random.Area(centre, 100, vertices);
    // Moved by (30, 20), about 36 in all, against a size of 100, so that the two areas overlap in
    // part.
    const QvPoints3 b = random.Area({centre.x + 30, centre.y + 20}, 100, vertices);
    for (auto _ : state)
        benchmark::DoNotOptimize(GMPolyIntArea(a, b));
}

void Parallel(benchmark::State& state)
{
    shapes::RandomAreas random(2);
    const double vertices = static_cast<double>(state.range(0));
    // The size grows with the number of vertices to keep the edges alike. At a fixed size of 100,
    // 4000 vertices would leave edges of about 0.16, far below the distance of 2.
    const QvPoints3 area = random.Area(centre, vertices, static_cast<int>(vertices)); // edges of about 6 m
    for (auto _ : state)
        benchmark::DoNotOptimize(GMDistBuffer(area, 2));
}

// A band 10 m wide along a winding line, hatched every metre.
void CrossLines(benchmark::State& state)
{
    shapes::RandomAreas random(4);
    QvPoints3 axis;
    // Points follow each other at 20 along x and stray around the line; 16 of them span about 300.
    for (int i = 0; i < state.range(0); ++i)
        axis.emplace_back(random.PointNear({centre.x + 20 * i, centre.y}, 5));
    const QvPoints3 outline = GMAxis2Outline(axis, 5);
    for (auto _ : state)
        benchmark::DoNotOptimize(GMLines4OneAreaPoliline(outline, axis, 1));
}

void DensifyArcs(benchmark::State& state)
{
    QvPoints3 line;
    // Marks the points 0, 4, 8 and so on as starts of arcs, 250 of the 1000, while y alternates
    // between 0 and 1 so that the points do not lie on one line.
    for (int i = 0; i < 1000; ++i)
        line.emplace_back(centre.x + i, centre.y + i % 2, i % 4 ? VertexFlags() : VertexFlag::ArcStart);
    for (auto _ : state)
        benchmark::DoNotOptimize(GMArcPoly2Poly(line, qv::UsualArcStep));
}

} // namespace

BENCHMARK(Locator)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(GeosPrepared)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(InPoly)->Arg(10)->Arg(1000)->Unit(benchmark::kMillisecond);
// Between its ends Range takes powers of the multiplier, so the sizes are 1000, 1024, 2048, 4096
// and 8000.
BENCHMARK(CommonArea)->RangeMultiplier(2)->Range(1000, 8000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Parallel)->Arg(10)->Arg(100)->Arg(1000)->Arg(2000)->Arg(4000)->Unit(benchmark::kMicrosecond);
BENCHMARK(CrossLines)->RangeMultiplier(2)->Range(16, 256)->Unit(benchmark::kMicrosecond);
BENCHMARK(DensifyArcs)->Unit(benchmark::kMicrosecond);
