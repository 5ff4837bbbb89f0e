// Trees, hedges and woods, and the heights that were measured between them.
#include "qvcommon/text/numbers.h"
#include "village.h"

#include <algorithm>
#include <cmath>

namespace {

void AddTree(Village& village, const CQvPoint2& place, double needles)
{
    const bool hasNeedles = village.random.Chance(needles);
    village.job.Add(hasNeedles ? "BOPDRI" : "BOPDRL", {{"BLP", "2"}, {"SPD", "1"}}, place);
}

void AddHeight(Village& village, const CQvPoint2& place, bool isPaved)
{
    village.job.Add(isPaved ? "BOPPIS" : "BOPPIK",
                    {{"_H", qv::FormatFixed(village.land.Height(place), 2)}, {"BLP", "1"}, {"SPD", "1"}}, place);
}

// along and across are shares of the block, whose centimetres become metres: from 1000 to 3000, a
// share of 0.25 gives 15 m.
CQvPoint2 PlaceIn(Village& village, const Block& block, double along, double across)
{
    return village.land.Place((block.west + (block.east - block.west) * along) / 100,
                              (block.south + (block.north - block.south) * across) / 100);
}

// The margin of 1.5 m comes on top of the circle, so a building with a radius of 7.2 m keeps trees
// 8.7 m from its centre.
bool IsFree(const Village& village, const CQvPoint2& place)
{
    return std::ranges::none_of(village.occupied, [&](const Occupied& taken) {
        return std::hypot(taken.centre.x - place.x, taken.centre.y - place.y) < taken.radius + 1.5;
    });
}

// A few trees where neither house nor label stands.
void PlantGarden(Village& village, const Parcel& parcel, int count, double needles)
{
    // The count is an upper limit, as a place that is taken is skipped and not drawn again. A
    // planted tree occupies 1.5 m itself, which with the margin keeps the next at least 3 m away.
    const Block ground = parcel.Homestead();
    for (int i = 0; i < count; ++i) {
        const double along = village.random.Between(0.1, 0.9), across = village.random.Between(0.1, 0.9);
        const CQvPoint2 place = PlaceIn(village, ground, along, across);
        if (!IsFree(village, place))
            continue;
        AddTree(village, place, needles);
        village.occupied.push_back({place, 1.5});
    }
}

// Planting adds to the job and to village.occupied but leaves village.parcels alone, so
// DrawGreenery can go through the parcels by reference while this runs.
void DrawParcelGreenery(Village& village, const Parcel& parcel)
{
    switch (parcel.use) {
    case Use::House:
        return PlantGarden(village, parcel, 1 + village.random.Below(4), 0.3);
    case Use::Farm:
        return PlantGarden(village, parcel, village.random.Below(4), 0.1);
    case Use::Church:
    case Use::School:
        return PlantGarden(village, parcel, 14, 0.2);
    case Use::Cemetery:
        return PlantGarden(village, parcel, 22, 0.6);
    case Use::Park:
        return PlantGarden(village, parcel, 34, 0.25);
    case Use::Forest:
        // Outline takes its points from the shared corners, so the wood meets its neighbours
        // without gaps.
        village.job.AddArea("BOSLAS", village.boundaries.Outline(parcel.ground));
        return;
    case Use::Field:
    case Use::Meadow:
        if (parcel.isOutlying)
            return;
        for (const double across : {0.25, 0.75})
            AddHeight(village, PlaceIn(village, parcel.ground, village.random.Between(0.2, 0.8), across), false);
        return;
    default:
        return;
    }
}

} // namespace

void DrawGreenery(Village& village)
{
    // Copied, since planting adds to the village.
    for (const Parcel& parcel : village.parcels)
        DrawParcelGreenery(village, parcel);
    // Trees along the banks come after the gardens and keep clear of them. They need not be
    // entered as occupied, because the steps of 9 m or more already hold them apart.
    for (double along = 10; along < village.length; along += village.random.Between(9, 30)) {
        const double across = village.random.Chance(0.5) ? northBank + village.random.Between(1.5, 4)
                                                         : southBank - village.random.Between(1.5, 4);
        const CQvPoint2 place = village.land.Place(along, across);
        if (IsFree(village, place))
            AddTree(village, place, 0);
    }
    for (const Street& street : village.streets) {
        // Stations may fall along a street, and the sign lets one loop serve both ways. From 0 to
        // -120 the heights stand at -22 and -77; the next, -132, lies past the end. The last one
        // stays more than 8 m before the end.
        const double direction = street.end > street.begin ? 1 : -1;
        constexpr double spacing = 55;
        for (double station = street.begin + direction * 22; (street.end - station) * direction > 8;
             station += direction * spacing)
            AddHeight(village, street.Place(village.land, station, 0), true);
    }
}
