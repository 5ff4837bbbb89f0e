#include "county.h"

#include "core/operationhost.h"
#include "core/register/offices.h"
#include "village.h"

#include <stdexcept>

namespace {

constexpr int officeIndex = 4;
const CQvPoint2 middle = {5701300, 6498200}; // of the county

void Build(Village& village, bool withAllFields)
{
    PlanStreets(village);
    PlanParcels(village);
    if (withAllFields)
        PlanOutlyingFields(village);
    DrawParcels(village);
    DrawLandUse(village);
    DrawBuildings(village);
    DrawRoadways(village);
    DrawAddresses(village);
    DrawNetworks(village);
    DrawFences(village);
    DrawStream(village);
    DrawDetails(village);
    DrawGreenery(village);
    DrawRecords(village);
}

// Villages lie on a spiral, so that a county grows by adding more.
CQvPoint2 PlaceOfVillage(int number)
{
    constexpr double spacing = 3400;
    int north = 0, east = 0, towardsNorth = 0, towardsEast = 1;
    for (int i = 0, run = 1, walked = 0; i < number; ++i) {
        north += towardsNorth;
        east += towardsEast;
        if (++walked < run)
            continue;
        walked = 0;
        std::swap(towardsNorth, towardsEast);
        towardsEast = -towardsEast;
        if (towardsNorth == 0)
            ++run;
    }
    return {middle.x + north * spacing, middle.y + east * spacing};
}

JobData MakeJob(const CGCodeRegister& codes)
{
    JobData job;
    job.ucs = *GetAllowedUcs("2000_18", codes.GetOffice());
    job.mapScale = codes.GetMapScale();
    return job;
}

CQvError MakeVillages(CGDatabase& database, std::size_t objectCount, double bearing, bool withAllFields)
{
    JobBuilder builder(database.GetRegister(), database.Texts());
    JobData job = MakeJob(database.GetRegister());
    for (int i = 0; builder.Count() < objectCount; ++i) {
        constexpr std::uint64_t seed = 2026;
        Village village(builder, PlaceOfVillage(i), bearing, Random(seed + static_cast<std::uint64_t>(i)), i);
        Build(village, withAllFields);
        CCityStreetsDictionary& streets = job.addresses.emplace_back();
        streets.city = village.name;
        for (const Street& street : village.streets)
            streets.streets.push_back(street.name);
    }
    return database.Load(std::move(job), builder.TakeObjects());
}

} // namespace

std::unique_ptr<CGCodeRegister> LoadDemoRegister(const std::filesystem::path& registerFile)
{
    qv::SilentHost host;
    auto codes = CGCodeRegister::Load(registerFile, {officeIndex, {}, {}}, host);
    if (codes.IsError())
        throw std::runtime_error(codes.error.GetMessage());
    constexpr int scale500 = 2;
    constexpr double nameHeight = 1.8;
    if (const CQvError error = codes.value->SetMapScale(scale500, nameHeight); error.IsError())
        throw std::runtime_error(error.GetMessage());
    return std::move(codes.value);
}

CQvError MakeDemoJob(CGDatabase& database)
{
    constexpr double bearing = -0.29;
    return MakeVillages(database, 1, bearing, false);
}

CQvError MakeCounty(CGDatabase& database, std::size_t objectCount)
{
    return MakeVillages(database, objectCount, 0, true);
}
