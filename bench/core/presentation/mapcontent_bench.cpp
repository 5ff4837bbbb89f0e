// The map of a county of 1,000,000 objects: how long it takes to make it ready, to ask for a window, and to follow an
// edit.
#include "core/presentation/mapcontent.h"
#include "county.h"
#include "qvcommon/files/paths.h"

#include <benchmark/benchmark.h>

namespace {

// Supplies widths from the number of bytes and the height alone, so the map can be made without
// loading a font.
class EvenLetters : public qv::TextMeasure
{
public:
    double Width(std::string_view text, double height) const override
    {
        return 0.6 * height * static_cast<double>(text.size());
    }
};

struct County
{
    County() : codes(LoadDemoRegister(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini")), database(*codes)
    {
        constexpr std::size_t objects = 1'000'000;
        // The scale is set before the county is made, and if that fails the county is not made at
        // all.
        if (codes->SetMapScale(2, 1.8).IsError() || MakeCounty(database, objects).IsError())
            std::abort();
    }
    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
    std::shared_ptr<const qv::TextMeasure> measure = std::make_shared<EvenLetters>();
};

// Built on the first call and shared by all benchmarks here. Each of them calls it before its
// loop, so building is not timed, and none of them changes the database.
County& TheCounty()
{
    static County county;
    return county;
}

// Takes the middle of the list, so the register must know the code and the county must have at
// least one house.
OBJHANDLE SomeHouse()
{
    const auto houses = TheCounty().database.GetObjectsOfCode(*TheCounty().codes->GetCodeByName("GESBUD"));
    return houses[houses.size() / 2];
}

// The window is centred on the lowest corner of the house, not on its middle. A width of 300
// reaches 150 to each side of that corner.
CQvRect WindowAroundHouse(std::int64_t width)
{
    const CQvRect house = TheCounty().database.GetExtent(*TheCounty().database.GetObjectByHandle(SomeHouse()));
    const double reach = static_cast<double>(width) / 2;
    return {house.minX - reach, house.minY - reach, house.minX + reach, house.minY + reach};
}

void MakeReady(benchmark::State& state)
{
    const County& county = TheCounty();
    for (auto _ : state)
        qv::MapContent content(county.database, county.measure);
}
BENCHMARK(MakeReady)->Unit(benchmark::kMillisecond)->UseRealTime();

// Widths in metres. The first time every list has to be made.
void FirstWindow(benchmark::State& state)
{
    qv::MapContent content(TheCounty().database, TheCounty().measure);
    const CQvRect window = WindowAroundHouse(state.range(0));
    std::size_t count = 0;
    for (auto _ : state) {
        count = content.Query(window).size();
        state.PauseTiming();
        // Drops the lists while the clock is stopped, so the next query has to make them again.
        content.Reset();
        state.ResumeTiming();
    }
    state.counters["objects"] = static_cast<double>(count);
}
BENCHMARK(FirstWindow)->Arg(300)->Arg(3000)->Arg(60000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(2);

void NextWindow(benchmark::State& state)
{
    const qv::MapContent content(TheCounty().database, TheCounty().measure);
    const CQvRect window = WindowAroundHouse(state.range(0));
    // This query makes the lists before the clock starts, so the loop measures only windows whose
    // lists already exist.
    static_cast<void>(content.Query(window));
    for (auto _ : state)
        benchmark::DoNotOptimize(content.Query(window));
}
BENCHMARK(NextWindow)->Arg(10)->Arg(300)->Arg(3000)->Arg(60000)->Unit(benchmark::kMillisecond)->UseRealTime();

void FollowAnEdit(benchmark::State& state)
{
    qv::MapContent content(TheCounty().database, TheCounty().measure);
    const OBJHANDLE house = SomeHouse();
    for (auto _ : state)
        benchmark::DoNotOptimize(content.Update({.changed = {house}}));
}
BENCHMARK(FollowAnEdit)->Unit(benchmark::kMicrosecond)->UseRealTime();

} // namespace
