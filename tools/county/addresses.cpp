// Streets as objects with a name, and the addresses of the buildings, numbered as one walks along the street.
#include "qvcommon/text/codepage.h"
#include "village.h"

#include <algorithm>

namespace {

OBJHANDLE DrawStreet(Village& village, const Street& street)
{
    // The name stands in the middle of the line: begun a little later, it keeps clear of the one of the surface.
    constexpr double step = 60;
    const double begin = street.begin + std::clamp((street.end - street.begin) * 0.2, -30.0, 45.0);
    const int steps = std::max(1, static_cast<int>(std::abs(street.end - begin) / step));
    std::vector<JobBuilder::PointIndex> axis;
    for (int i = 0; i <= steps; ++i) {
        const double station = begin + (street.end - begin) * i / steps;
        axis.push_back(village.job.AddCorner(street.Place(village.land, station, 0)));
    }
    const OBJHANDLE object = village.job.AddLine("GELULI", axis, {{"MJS.n", village.name}, {"ULI.n", street.name}});
    village.job.Relate("Ulice w miejscowości"_pl, village.locality, object);
    return object;
}

// Even on one side, odd on the other.
void NumberBuildings(Village& village, std::size_t street)
{
    const double direction = village.streets[street].end >= village.streets[street].begin ? 1 : -1;
    for (const bool isEven : {true, false}) {
        std::vector<Building*> row;
        for (Building& building : village.buildings) {
            const Parcel& parcel = village.parcels[building.parcel];
            const bool isLeft = parcel.front == Side::South || parcel.front == Side::East;
            if (parcel.street == static_cast<int>(street) && isLeft == isEven)
                row.push_back(&building);
        }
        std::ranges::sort(row, {}, [direction](const Building* building) { return direction * building->station; });
        int number = isEven ? 2 : 1;
        for (Building* building : row) {
            building->houseNumber = std::to_string(number);
            number += 2;
        }
    }
}

} // namespace

void DrawAddresses(Village& village)
{
    for (std::size_t i = 0; i < village.streets.size(); ++i) {
        village.streets[i].object = DrawStreet(village, village.streets[i]);
        NumberBuildings(village, i);
    }
    JobBuilder& job = village.job;
    for (const Building& building : village.buildings) {
        const Street& street = village.streets[static_cast<std::size_t>(village.parcels[building.parcel].street)];
        const OBJHANDLE address =
            job.Add("GEPADR", {{"_number", building.houseNumber}, {"MJS.n", village.name}, {"ULI.n", street.name}},
                    building.entrance);
        job.Relate("Adresy w miejscowości"_pl, village.locality, address);
        job.Relate("Adresy przy ulicy", street.object, address);
        job.Relate("Adresy budynków"_pl, building.object, address);
    }
}
