// A data file of 5,000 points and 24,000 observations: read into the lists, and made ready for the computation.
#include "core/network/networkfile.h"
#include "core/network/networkpreparation.h"
#include "randomnetwork.h"

#include <benchmark/benchmark.h>

namespace {

// Turns a generated network into the text of a data file. The text is kept in memory, so no disk
// access enters the time.
std::string DataFile()
{
    const QvNetwork network = RandomNetwork(100, 50, 1).network;
    // Observations in the network refer to points by index, while the model refers to them by
    // name.
    const auto name = [&](std::size_t point) { return network.points[point].name; };
    qv::NetworkModel model;
    // Only fixed points are written with coordinates. The others reach the file just as names
    // within observations, so a point that is neither fixed nor observed would be lost and the
    // count of 5000 checked later would not be met.
    for (const QvNetworkPoint& point : network.points)
        if (point.isFixed)
            model.AddFixed({"P", point.name, point.position.x, point.position.y});
    for (const QvDistanceObservation& distance : network.distances)
        model.Add(EDGEDATA_STC{
            .from = name(distance.from), .to = name(distance.to), .length = distance.value, .lengthError = 0.005});
    for (const QvAngleObservation& angle : network.angles)
        model.Add(ANGLEDATA_STC{.left = name(angle.left),
                                .centre = name(angle.centre),
                                .right = name(angle.right),
                                .angle = angle.value / 1e4,
                                .angleError = 0.002});
    return qv::WriteNetworkData(model, "");
}

void ReadAndPrepare(benchmark::State& state)
{
    const std::string file = DataFile();
    for (auto _ : state) {
        // A new model for each pass, so that the rows read do not pile up or conflict with those
        // of the pass before.
        qv::NetworkModel model;
        // Conflicts are not expected in this file; should one appear, the answer is to stop.
        const auto never = [](const std::string&) { return qv::ConflictAnswer::Stop; };
        const qv::NetworkImport import = qv::ReadNetworkData(model, file, never);
        const qv::PreparedNetwork prepared = qv::PrepareObservations(model, qv::NetworkPurpose::Approximation, {},
                                                                     [](const std::string&) { return false; });
        // The 5000 is 100 * 50 from the call of RandomNetwork and must change with it.
        if (prepared.fault || prepared.network.points.size() != 5000)
            state.SkipWithError("not the whole network");
        state.counters["rows"] = static_cast<double>(import.angles + import.edges);
    }
}
BENCHMARK(ReadAndPrepare)->Unit(benchmark::kMillisecond);

} // namespace
