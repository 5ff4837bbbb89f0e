// A county's job goes from one coordinate system into another.
#include "../database/county.h"
#include "core/register/offices.h"
#include "core/transformation/jobtransformation.h"
#include "core/transformation/systemtransformation.h"

#include <benchmark/benchmark.h>

namespace {

void ChangeSystem(benchmark::State& state)
{
    // The argument counts objects and County takes a fifth of it: 1,000,000 gives 200,000.
    County county(static_cast<int>(state.range(0)) / 5);
    JobData job;
    job.ucs = *GetAllowedUcs("2000_18", 0);
    std::vector<MapObject> objects = county.MakeObjects();
    // Moves the county to where coordinates of the 2000 system with the meridian 18 lie, whose y
    // is 6,500,000 on that meridian. Objects without a position are left as they are.
    for (MapObject& object : objects)
        if (!object.position.IsNull()) {
            object.position.x += 5'700'000;
            object.position.y += 6'500'000;
        }
    if (county.database.Load(job, std::move(objects)).IsError())
        throw std::runtime_error("no county");
    const auto there = qv::MakeSystemTransformation("2000_18-1992", 0),
               back = qv::MakeSystemTransformation("1992-2000_18", 0);
    if (there.IsError() || back.IsError())
        throw std::runtime_error("no transformation");
    // Tells which system the job is in now. Each pass starts where the last one ended, so the
    // three iterations go there, back and there again without loading the county anew.
    bool isAway = false;
    for (auto _ : state) {
        const CQvGlobalTransformation& used = (isAway ? back : there).value;
        // The lambda keeps a reference to the transformation, which lives outside the loop and so
        // outlasts the call that uses it.
        const qv::JobTransformation transformation{[&](const CQvPoint2& place) { return used.TransXY(place); }};
        const auto target = *GetAllowedUcs(isAway ? "2000_18" : "1992", 0);
        if (const CQvError error = ChangeJobSystem(county.database, transformation, {target, false, true});
            error.IsError())
            throw std::runtime_error(error.GetMessageExt());
        isAway = !isAway;
    }
}
BENCHMARK(ChangeSystem)->Arg(1'000'000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);

} // namespace
