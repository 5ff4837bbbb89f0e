// The small things that make a map of a village: pavements, a car park, steps, a monument, a wayside cross.
#include "village.h"

#include <algorithm>
#include <cmath>

namespace {

using Points = std::vector<JobBuilder::PointIndex>;

// A rectangle on the plan, in metres.
Points AddRectangle(Village& village, double west, double east, double south, double north)
{
    // The order is south-west, south-east, north-east, north-west. AddArea closes the ring, so the
    // first corner is not repeated here.
    Points points;
    for (const auto& [along, across] : {std::pair{west, south}, {east, south}, {east, north}, {west, north}})
        points.push_back(village.job.AddCorner(village.land.Place(along, across)));
    return points;
}

// On the northern side of the main road, between the mouths of the side streets.
void DrawPavements(Village& village)
{
    // The main road has to be the first street of the plan.
    const Street& mainRoad = village.streets.front();
    constexpr double inner = 3.2, outer = 4.7, mouth = 7.5, step = 24;
    const auto draw = [&](double from, double to) {
        // Rounds down, so long stretches get points at least 24 m apart: 60 m makes two steps of
        // 30 m. A stretch shorter than 48 m is a single step.
        const int steps = std::max(1, static_cast<int>((to - from) / step));
        Points outline, back;
        for (int i = 0; i <= steps; ++i) {
            const double station = from + (to - from) * i / steps;
            outline.push_back(village.job.AddCorner(mainRoad.Place(village.land, station, inner)));
            back.push_back(village.job.AddCorner(mainRoad.Place(village.land, station, outer)));
        }
        // The outer edge is added backwards, so the outline goes out along the inner edge and
        // returns without crossing itself.
        outline.insert(outline.end(), back.rbegin(), back.rend());
        village.job.AddArea("BOSCHO", outline, {{"MAT", "ko"}});
    };
    double from = mainRoad.begin;
    // Relies on side streets sorted by their axis. With the road beginning at 0 and an axis at
    // 100, the first pavement ends at 92.5 and the next starts at 107.5. Streets with a negative
    // end leave on the other side and make no gap.
    for (const Street& street : village.streets) {
        if (!street.isSide || street.end < 0)
            continue;
        draw(from, street.axis - mouth);
        from = street.axis + mouth;
    }
    draw(from, mainRoad.end);
}

// The parcel must exist, since the result of the search is used at once. Where several have the
// use, the first one counts.
const Parcel& ParcelOf(const Village& village, Use use)
{
    return *std::ranges::find(village.parcels, use, &Parcel::use);
}

// At the front of a building, with the flight between its two edges.
void DrawSteps(Village& village, const Building& building)
{
    JobBuilder& job = village.job;
    // Points 1 and 3 lie at a quarter and three quarters of the front wall, so the flight takes
    // half its width. The building must have been built with an address, which is what fills
    // frontWall.
    const CQvPoint2 left = job.PlaceOf(building.frontWall[1]), right = job.PlaceOf(building.frontWall[3]);
    // Square to the wall and away from the house.
    constexpr double depth = 2;
    const double length = std::hypot(right.x - left.x, right.y - left.y);
    // Turns the wall by a quarter, opposite to the inwards of a site: for a wall running east the
    // steps lead south.
    const auto outside = [&](const CQvPoint2& place) {
        return job.AddCorner(
            {place.x - (right.y - left.y) * depth / length, place.y + (right.x - left.x) * depth / length});
    };
    const Points outline = {outside(left), outside(right), building.frontWall[3], building.frontWall[1]};
    const OBJHANDLE steps = job.AddArea("GESSCH", outline, {{"RFB", "k"}});
    std::vector<VERTSTC>& vertices = job.Edit(steps).EditParts().visible;
    // The first two vertices are the foot of the steps, the other two lie on the wall. The flags
    // are added, not assigned, to keep the contour flag that AddArea set on the first vertex; the
    // closing fifth vertex gets none.
    for (std::size_t i = 0; i < outline.size(); ++i)
        vertices[i].flags |= i < 2 ? VertexFlag::FirstEdge : VertexFlag::SecondEdge;
}

} // namespace

void DrawDetails(Village& village)
{
    JobBuilder& job = village.job;
    DrawPavements(village);
    for (const Building& building : village.buildings)
        if (const Use use = village.parcels[building.parcel].use; use == Use::Church || use == Use::School)
            DrawSteps(village, building);

    const Block& shop = ParcelOf(village, Use::Shop).ground;
    job.AddArea("BOSPAR",
                AddRectangle(village, shop.west / 100.0 + 3, shop.east / 100.0 - 3, shop.south / 100.0 + 3,
                             shop.south / 100.0 + 12),
                {{"MAT", "ko"}});
    const Block& station = ParcelOf(village, Use::FireStation).ground;
    job.AddArea("BOSZBI", AddRectangle(village, station.west / 100.0 + 2.5, station.west / 100.0 + 9,
                                       station.south / 100.0 + 3, station.south / 100.0 + 8));
    const Block& park = ParcelOf(village, Use::Park).ground;
    // Dividing by 200 takes the mean and turns centimetres into metres: 4000 and 8000 give 60.
    const double along = (park.west + park.east) / 200.0, across = (park.south + park.north) / 200.0;
    job.AddArea("BOSPOM", AddRectangle(village, along - 1.2, along + 1.2, across - 1.2, across + 1.2));
    // Keeps trees off the monument, so the details must be drawn before the greenery.
    village.occupied.push_back({village.land.Place(along, across), 4});

    // The plan needs at least one side street, as the first one found is used directly.
    const auto side = std::ranges::find(village.streets, true, &Street::isSide);
    job.Add("BOPKAP", {{"BLP", "1"}}, village.land.Place(side->axis - 7, 6.4));
    for (const Street& street : village.streets)
        if (street.isSide)
            job.Add("BOPZNA", {{"BLP", "1"}}, street.Place(village.land, street.begin, -3.6));
}
