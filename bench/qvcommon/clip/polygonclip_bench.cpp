// The four Boolean operations and buffers beside those of another library, on winding areas with holes.
#include "geos.h"
#include "qvcommon/clip/buffer.h"
#include "qvcommon/clip/polygonpoints.h"
#include "randomareas.h"

#include <benchmark/benchmark.h>

namespace {

// Times clipping and buffering against GEOS on the same generated shapes, and clipping alone on
// two nearly equal areas. The generators start from fixed seeds, so a benchmark and its GEOS
// counterpart work on equal input for equal arguments. Shapes are made and converted before the
// timed loop. An iteration runs through the whole set, so a reported time covers eight pairs or
// shapes, or four operations in the nearly equal case, and not a single call.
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
        // At most 700 aside along either axis, about 990 in a straight line, which is less than
        // the size of 1000 given to both areas. The braces also fix the order of the two draws, x
        // before y.
        const CQvPoint2 centre{5600000 + random.Between(-700, 700), 7500000 + random.Between(-700, 700)};
        pairs.push_back({subject, random.Area(centre, 1000, vertices)});
    }
    return pairs;
}

void Clip(benchmark::State& state)
{
    // The arguments 0 to 3 are cast straight to the operation, so they have to stay in step with
    // the values of QvPoOp.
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
    // The converted geometries are kept, and the list of pairs they came from is gone when this
    // loop ends.
    for (const Pair& pair : Pairs(static_cast<int>(state.range(1))))
        pairs.emplace_back(Geos::FromPolygon(pair.subject), Geos::FromPolygon(pair.clip));
    for (auto _ : state)
        for (const auto& [subject, clip] : pairs)
            benchmark::DoNotOptimize(Geos::Clip(operation, subject.get(), clip.get()));
}

void Arguments(benchmark::internal::Benchmark* benchmark)
{
    // Every operation with every size: 4 x 5 = 20 runs for each library.
    benchmark->ArgNames({"operation", "vertices"})
        ->ArgsProduct({{0, 1, 2, 3}, {10, 100, 1000, 5000, 10000}})
        ->Unit(benchmark::kMicrosecond)
        ->MinTime(0.1);
}

// Winding lines, areas with holes, and areas made smaller.
enum Kind
{
    // The kinds are passed as benchmark arguments, so the results show them as 0, 1 and 2.
    Line,
    Grown,
    Shrunk
};

struct Shapes
{
    std::vector<PO_POLYGON> shapes;
    double width;
};

Shapes ShapesFor(const benchmark::State& state)
{
    RandomAreas random(7);
    // The sign of the width decides the direction: -5 shrinks an area, while lines and grown areas
    // take 5.
    Shapes result{{}, state.range(0) == Shrunk ? -5. : 5.};
    for (int i = 0; i < 8; ++i)
        result.shapes.push_back(random.Area({5600000, 7500000}, 1000, static_cast<int>(state.range(1))));
    return result;
}

void Buffer(benchmark::State& state)
{
    const auto [shapes, width] = ShapesFor(state);
    std::vector<std::vector<QvPoints3>> geometries;
    // A line is the first contour alone, taken as an open string of points; an area keeps its
    // holes.
    for (const PO_POLYGON& shape : shapes)
        geometries.push_back({state.range(0) == Line ? QvPoints3(shape[0].vertices.begin(), shape[0].vertices.end())
                                                     : POGetPointArr(shape)});
    for (auto _ : state)
        for (const std::vector<QvPoints3>& geometry : geometries)
            benchmark::DoNotOptimize(GMBuffer(geometry, width));
}

void BufferWithGeos(benchmark::State& state)
{
    const Geos geos;
    const auto [shapes, width] = ShapesFor(state);
    std::vector<Geos::Geometry> geometries;
    for (const PO_POLYGON& shape : shapes)
        geometries.push_back(state.range(0) == Line ? Geos::FromLine(shape[0].vertices) : Geos::FromPolygon(shape));
    for (auto _ : state)
        for (const Geos::Geometry& geometry : geometries)
            benchmark::DoNotOptimize(Geos::Zone(geometry, width));
}

void BufferArguments(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"kind", "vertices"})
        ->ArgsProduct({{Line, Grown, Shrunk}, {10, 100, 1000, 10000}})
        ->Unit(benchmark::kMicrosecond)
        ->MinTime(0.1);
}

// An area and the same boundary measured anew, a millimetre beside the old one: in the same corners, or in others.
enum Corners
{
    Same,
    Others
};

QvPoints2 MeasuredAnew(const QvPoints2& boundary, Corners corners, RandomAreas& random)
{
    QvPoints2 result;
    for (std::size_t i = 0; i < boundary.size(); ++i) {
        const CQvPoint2& from = boundary[i];
        // After the last corner comes the first, so the closing edge gets a new point too: of four
        // corners, the one at 3 leads to 0.
        const CQvPoint2& to = boundary[i + 1 < boundary.size() ? i + 1 : 0];
        // The part of the edge to walk from its start. On an edge from (0, 0) to (10, 0) a share
        // of 0.5 gives (5, 0), and 0 stays in the corner; then each coordinate moves by up to
        // 0.001.
        const double share = corners == Same ? 0 : random.Between(0.2, 0.8);
        result.emplace_back(from.x + share * (to.x - from.x) + random.Between(-0.001, 0.001),
                            from.y + share * (to.y - from.y) + random.Between(-0.001, 0.001));
    }
    return result;
}

void ClipNearlyEqual(benchmark::State& state)
{
    RandomAreas random(7);
    const PO_POLYGON subject = random.Area({5600000, 7500000}, 1000, static_cast<int>(state.range(1)));
    // Starts as a copy, so whatever else a contour holds stays as in the subject and just the
    // vertices change.
    PO_POLYGON clip = subject;
    for (PO_VERTEX_LIST& contour : clip)
        contour.vertices = MeasuredAnew(contour.vertices, static_cast<Corners>(state.range(0)), random);
    for (auto _ : state)
        for (const auto operation : {QvPoOp::Difference, QvPoOp::Intersection, QvPoOp::Xor, QvPoOp::Union})
            benchmark::DoNotOptimize(POPolygonClip(operation, subject, clip));
}

BENCHMARK(Buffer)->Apply(BufferArguments);
BENCHMARK(BufferWithGeos)->Apply(BufferArguments);
BENCHMARK(ClipNearlyEqual)
    ->ArgNames({"corners", "vertices"})
    ->ArgsProduct({{Same, Others}, {1000, 10000, 100000}})
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(Clip)->Apply(Arguments);
BENCHMARK(ClipWithGeos)->Apply(Arguments);

} // namespace
