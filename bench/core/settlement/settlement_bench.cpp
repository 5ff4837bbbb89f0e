// A county's parcels against its land uses, with one forest whose contour winds past thousands of them.
#include "core/settlement/settlement.h"

#include <benchmark/benchmark.h>
#include <cmath>

namespace {

// A closed ring: the first corner comes again as the fifth point. Height goes along x and width
// along y, so Box(0, 0, 60, 40) ends at x = 60 and y = 40.
QvPoints3 Box(double x, double y, double height, double width)
{
    return {{x, y}, {x, y + width}, {x + height, y + width}, {x + height, y}, {x, y}};
}

void Settle(benchmark::State& state)
{
    const int side = static_cast<int>(state.range(0));
    std::vector<qv::ParcelToSettle> parcels;
    std::vector<qv::ClassifiedArea> land;
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) {
            qv::ParcelToSettle parcel;
            parcel.outline = Box(row * 60.0, column * 40.0, 60, 40);
            // The outline is 60 x 40 = 2400, which is 0.24 when divided by 10,000, as from square
            // metres to hectares.
            parcel.planeArea = parcel.correctedArea = 0.24;
            parcels.push_back(std::move(parcel));
            // Three strips of 20 fill the 60 of the parcel along x. The shift of 7 along y takes
            // each strip from 7 to 47, past the border at 40, so it is cut between two
            // neighbouring parcels.
            for (int use = 0; use < 3; ++use)
                land.push_back(
                    {{}, use == 1 ? "R IIIb " : "Br ", "", Box(row * 60.0 + use * 20, column * 40.0 + 7, 20, 40), 0});
        }
    QvPoints3 forest;
    constexpr int vertices = 50'000;
    const double middle = side * 25.0;
    for (int i = 0; i <= vertices; ++i) {
        // The radius swings 300 times between 0.75 and 0.85 of middle. For a side of 100 that is
        // 1875 to 2125 around the point (2500, 2500).
        const double turn = 2 * 3.14159265358979 * i / vertices, reach = middle * (0.8 + 0.05 * std::sin(turn * 300));
        forest.emplace_back(middle + reach * std::cos(turn), middle + reach * std::sin(turn));
    }
    land.push_back({{}, "Ls ", "", std::move(forest), 1});
    for (auto _ : state)
        benchmark::DoNotOptimize(qv::SettleAreas(parcels, land, {}));
    state.counters["parcels"] = static_cast<double>(parcels.size());
}
BENCHMARK(Settle)->Arg(70)->Arg(100)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
