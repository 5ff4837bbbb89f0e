/*
 * Makes villages out of random numbers and loads them into a database as one job. A village is
 * planned and drawn into a JobBuilder of its own, and its seed and place follow from its number
 * alone. The demonstration job takes village 0 without outlying fields, while a county makes
 * villages in parallel batches and joins them in the order of their numbers. The objects are
 * handed over together with the job data and the street names of the villages used.
 */
#include "county.h"

#include "core/operationhost.h"
#include "core/register/offices.h"
#include "qvcommon/base/parallel.h"
#include "village.h"

#include <stdexcept>

namespace {

constexpr int officeIndex = 4;
const CQvPoint2 middle = {5701300, 6498200}; // of the county

// Planning comes first, since the drawing steps take outlines from corners that must be known by
// then. Buildings precede details, which put steps at their front walls, and greenery comes after
// both because it plants around the places they occupy.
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
    // The runs are 1, 1, 2, 2, 3, 3 and so on, with a left turn after each; the length grows when
    // the way turns back to east or west. Village 1 lies one spacing east, 2 north of it, 3 and 4
    // westwards from there, so 4 is 3400 m north and 3400 m west of the middle.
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
    // New parcels get identifiers like those that are there.
    job.cadastralUnit = "029902_2";
    job.cadastralPrecinct = "0001";
    return job;
}

// The builder is held by pointer, so it stays at one address for the Village that refers to it,
// also when the result is moved.
struct MadeVillage
{
    std::unique_ptr<JobBuilder> records;
    CCityStreetsDictionary streets;
};

MadeVillage MakeVillage(CGDatabase& database, int number, double bearing, bool withAllFields)
{
    constexpr int seed = 2026;
    MadeVillage made{std::make_unique<JobBuilder>(database.GetRegister(), database.Texts()), {}};
    Village village(*made.records, PlaceOfVillage(number), bearing, Random(static_cast<std::uint64_t>(seed + number)),
                    number);
    Build(village, withAllFields);
    made.streets.city = village.name;
    for (const Street& street : village.streets)
        made.streets.streets.push_back(street.name);
    return made;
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
    JobData job = MakeJob(database.GetRegister());
    MadeVillage village = MakeVillage(database, 0, bearing, false);
    job.addresses.push_back(std::move(village.streets));
    return database.Load(std::move(job), village.records->TakeObjects());
}

CQvError MakeCounty(CGDatabase& database, std::size_t objectCount)
{
    constexpr std::size_t batch = 16; // villages made at once
    JobBuilder county(database.GetRegister(), database.Texts());
    JobData job = MakeJob(database.GetRegister());
    // Asked again before each village is joined, so the county exceeds the wanted count by less
    // than one village. What is left of the last batch is dropped, with its streets.
    for (std::size_t first = 0; county.Count() < objectCount; first += batch) {
        std::vector<MadeVillage> villages(batch);
        // Each call writes just its own element, and the seed depends on the number, so the result
        // does not hang on which village is finished first.
        qv::ForBlocks(batch, 1, [&](std::size_t i, std::size_t) {
            villages[i] = MakeVillage(database, static_cast<int>(first + i), 0, true);
        });
        for (MadeVillage& village : villages) {
            if (county.Count() >= objectCount)
                break;
            county.Append(std::move(*village.records));
            job.addresses.push_back(std::move(village.streets));
        }
    }
    return database.Load(std::move(job), county.TakeObjects());
}
