#include "county.h"

#include "core/operationhost.h"
#include "core/register/offices.h"
#include "village.h"

#include <stdexcept>

namespace {

constexpr int officeIndex = 4;
constexpr double spacing = 1350; // between villages

void Build(Village& village)
{
    PlanStreets(village);
    PlanParcels(village);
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

// Villages fill a square from its middle outwards, so that every county contains the smaller ones.
CQvPoint2 PlaceOfVillage(int number)
{
    int north = 0, east = 0, towardsNorth = 0, towardsEast = 1;
    for (int left = number, run = 1, turn = 0; left > 0; --left) {
        north += towardsNorth;
        east += towardsEast;
        if (++turn % run == 0) {
            std::swap(towardsNorth, towardsEast);
            towardsEast = -towardsEast;
            if (towardsNorth == 0) {
                ++run;
            }
            turn = 0;
        }
    }
    return {5701300 + north * spacing, 6498200 + east * spacing};
}

JobData MakeJob(const CGCodeRegister& codes)
{
    JobData job;
    job.ucs = *GetAllowedUcs("2000_18", codes.GetOffice());
    job.mapScale = codes.GetMapScale();
    return job;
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

CQvError MakeCounty(CGDatabase& database, std::size_t objectCount)
{
    JobBuilder builder(database.GetRegister(), database.Texts());
    JobData job = MakeJob(database.GetRegister());
    for (int i = 0; builder.Count() < objectCount; ++i) {
        Random random(static_cast<std::uint64_t>(i) + 2026);
        const double bearing = random.Between(-0.35, 0.35);
        Village village(builder, PlaceOfVillage(i), bearing, random, i);
        Build(village);
        CCityStreetsDictionary& streets = job.addresses.emplace_back();
        streets.city = village.name;
        for (const Street& street : village.streets)
            streets.streets.push_back(street.name);
    }
    return database.Load(std::move(job), builder.TakeObjects());
}
