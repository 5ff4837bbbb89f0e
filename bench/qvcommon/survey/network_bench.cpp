// Adjustment of a network of 5,000 points and 24,000 observations, beside the bare solution of its equations.
#include "qvcommon/survey/approximatecoordinates.h"
#include "qvcommon/survey/networkadjustment.h"
#include "randomnetwork.h"

#include <Eigen/SparseCholesky>
#include <benchmark/benchmark.h>

namespace {

// Times the adjustment of a generated network, the finding of approximate coordinates for it, and
// a bare sparse solution of a system of the same size. Networks are made from the number of points
// alone, so the benchmarks get the same one for the same argument. The bare solution shows how
// much of the adjustment is linear algebra and how much is work around it.
constexpr std::size_t Columns = 50;

RandomNetwork NetworkOf(const benchmark::State& state)
{
    // Whole rows of 50 points: 5000 gives 100 rows, and a remainder would be dropped by the
    // division.
    return {static_cast<std::size_t>(state.range(0)) / Columns, Columns, 1};
}

void Adjust(benchmark::State& state)
{
    RandomNetwork made = NetworkOf(state);
    std::mt19937 random(2);
    std::uniform_real_distribution<double> off(-0.5, 0.5);
    // Moves the free points by up to 0.5 along either axis, so the adjustment has corrections to
    // find. Fixed points keep their places, as they hold the network.
    for (QvNetworkPoint& point : made.network.points)
        if (!point.isFixed)
            point.position = {point.position.x + off(random), point.position.y + off(random)};
    std::size_t iterations = 0;
    for (auto _ : state) {
        // Set back for each run, so the counter shows the progress calls of the last run and not
        // their sum.
        iterations = 0;
        QvNetworkListener listener;
        listener.progress = [&](double) { return ++iterations > 0; };
        const auto result = AdjustmentHorizontalNetwork(made.network, {}, 3, listener);
        if (result.error.GetCode() != 0)
            state.SkipWithError(result.error.GetMessage().c_str());
        benchmark::DoNotOptimize(result.value.unitError);
    }
    state.counters["observations"] = static_cast<double>(made.network.distances.size() + made.network.angles.size());
    state.counters["iterations"] = static_cast<double>(iterations);
}
BENCHMARK(Adjust)->Arg(5000)->Arg(10000)->Unit(benchmark::kMillisecond);

void Approximate(benchmark::State& state)
{
    RandomNetwork made = NetworkOf(state);
    made.Forget();
    for (auto _ : state) {
        const auto result = ApproximateCoordinates(made.network);
        if (!result.value.isClean)
            state.SkipWithError(result.value.assessment.c_str());
    }
}
BENCHMARK(Approximate)->Arg(5000)->Arg(10000)->Unit(benchmark::kMillisecond);

// The same normal equations, already built: once ordered, factored and solved as often as the adjustment does.
void SolveOnly(benchmark::State& state)
{
    const RandomNetwork made = NetworkOf(state);
    std::vector<Eigen::Triplet<double>> elements;
    // Joins two points by a 2 x 2 block, with point p owning the unknowns 2p and 2p + 1. Equal
    // axes get the value and mixed ones half of it.
    const auto couple = [&](std::size_t a, std::size_t b, double value) {
        for (std::size_t i = 0; i < 2; ++i)
            for (std::size_t j = 0; j < 2; ++j)
                if (2 * a + i >= 2 * b + j)
                    elements.emplace_back(2 * a + i, 2 * b + j, i == j ? value : value / 2);
                else
                    elements.emplace_back(2 * b + j, 2 * a + i, i == j ? value : value / 2);
    };
    for (const QvDistanceObservation& distance : made.network.distances)
        couple(distance.from, distance.to, -1);
    for (const QvAngleObservation& angle : made.network.angles) {
        couple(angle.left, angle.centre, -1);
        couple(angle.right, angle.centre, -1);
        couple(angle.left, angle.right, -1);
    }
    const auto size = static_cast<Eigen::Index>(2 * made.truth.size());
    // A coupling adds at most 1.5 to the absolute sum of a row, so with up to 66 couplings to a
    // point the diagonal of 100 outweighs them and the matrix is positive definite.
    for (Eigen::Index i = 0; i < size; ++i)
        elements.emplace_back(i, i, 100);
    Eigen::SparseMatrix<double> normals(size, size);
    // Adds up elements that fall on the same place, as happens when several observations join the
    // same two points.
    normals.setFromTriplets(elements.begin(), elements.end());
    const Eigen::VectorXd right = Eigen::VectorXd::Ones(size);
    for (auto _ : state) {
        Eigen::SimplicialLDLT<Eigen::SparseMatrix<double>> solver;
        // Ordering depends just on where the elements stand, so it is done once, and the numeric
        // factoring is repeated below.
        solver.analyzePattern(normals);
        for (int i = 0; i < state.range(1); ++i) {
            solver.factorize(normals);
            benchmark::DoNotOptimize(solver.solve(right).eval().norm());
        }
    }
}
// One round against four: the difference is the cost of three more factorings and solutions.
BENCHMARK(SolveOnly)->Args({5000, 1})->Args({5000, 4})->Unit(benchmark::kMillisecond);

} // namespace
