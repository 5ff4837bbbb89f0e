// The stream with its banks, and the bridge that the last southern street crosses it on.
#include "village.h"

#include <algorithm>

namespace {

using Points = std::vector<JobBuilder::PointIndex>;

// Comes to -235, so the water, 3 m to either side, lies between -238 and -232.
constexpr double streamAxis = (northBank + southBank) / 2;
constexpr double halfWater = 3;

// Both edges of a strip along the village.
struct Strip
{
    Points north, south;

    // Goes out along the south and back along the north, so that the ring does not cross itself.
    Points Outline() const
    {
        Points outline = south;
        outline.insert(outline.end(), north.rbegin(), north.rend());
        return outline;
    }
};

// Stretches get no shorter than `step` if there is room for one: 35 m at a step of 9 gives 3 of
// 11.67 m. At least one is kept, since the loop divides by their number.
Strip AddStrip(Village& village, double from, double to, double step, double south, double north, double stray)
{
    Strip strip;
    const int steps = std::max(1, static_cast<int>((to - from) / step));
    for (int i = 0; i <= steps; ++i) {
        const double along = from + (to - from) * i / steps;
        const auto add = [&](double across) {
            return village.job.AddCorner(village.land.Place(along, across + village.random.Between(-stray, stray)));
        };
        strip.south.push_back(add(south));
        strip.north.push_back(add(north));
    }
    return strip;
}

// The outline of a slope is its primary form, its upper edge the one that the hachures start from.
void AddSlope(Village& village, double from, double to, bool isNorthern)
{
    // North: top -228.6, foot -231.4. South: top -241.4, foot -238.6. The foot keeps 0.6 m from
    // the water because the two may stray towards each other, by 0.15 and 0.35 m.
    const double top = isNorthern ? northBank - 0.6 : southBank + 0.6;
    const double foot = streamAxis + (isNorthern ? halfWater + 0.6 : -halfWater - 0.6);
    // AddStrip wants the southern edge first: the foot of a northern slope, but the top of a
    // southern one.
    const Strip strip = AddStrip(village, from, to, 9, std::min(top, foot), std::max(top, foot), 0.15);
    const OBJHANDLE slope = village.job.AddArea("BOSSKA", strip.Outline());
    ObjectParts& parts = village.job.Edit(slope).EditParts();
    parts.primary = std::move(parts.visible);
    // A vector that was moved from may still hold something.
    parts.visible.clear();
    for (const JobBuilder::PointIndex point : isNorthern ? strip.north : strip.south)
        parts.visible.push_back({point, {}});
}

// The road rises to the bridge on an embankment with its upper edge at the road.
void AddEmbankment(Village& village, const Street& street, double sign)
{
    const double begin = northBank + 1, end = begin + 26;
    const auto edge = [&](double offset) {
        Points points;
        for (int i = 0; i <= 3; ++i)
            points.push_back(
                village.job.AddCorner(street.Place(village.land, begin + (end - begin) * i / 3, sign * offset)));
        return points;
    };
    const Points top = edge(3), foot = edge(4.7);
    Points outline = top;
    outline.insert(outline.end(), foot.rbegin(), foot.rend());
    const OBJHANDLE slope = village.job.AddArea("BOSNAS", outline);
    // Relies on one vertex for each corner in the order of the outline: four of the top, then four
    // of the foot.
    std::vector<VERTSTC>& vertices = village.job.Edit(slope).EditParts().visible;
    for (std::size_t i = 0; i < outline.size(); ++i)
        vertices[i].flags |= i < top.size() ? VertexFlag::FirstEdge : VertexFlag::SecondEdge;
}

} // namespace

void DrawStream(Village& village)
{
    JobBuilder& job = village.job;
    const Strip water = AddStrip(village, 0, village.length, 8, streamAxis - halfWater, streamAxis + halfWater, 0.35);
    job.AddArea("BOSWOD", water.Outline());

    // PlanStreets must have run. Comparing doubles exactly works because it stores this very
    // constant as the end of the last southern street.
    const Street& street = *std::ranges::find(village.streets, southEnd, &Street::end);
    constexpr double halfBridge = 3.4;
    const auto bridgeCorner = [&](double offset, double across) {
        return job.AddCorner(street.Place(village.land, across, offset));
    };
    job.AddArea("BOSMOS", std::vector{bridgeCorner(-halfBridge, southBank), bridgeCorner(halfBridge, southBank),
                                      bridgeCorner(halfBridge, northBank), bridgeCorner(-halfBridge, northBank)});
    AddEmbankment(village, street, -1);
    AddEmbankment(village, street, 1);

    // A slope is at most 65 m long and the next begins at least 75 m further on, so they never
    // overlap.
    for (double along = 25; along < village.length - 90; along += village.random.Between(75, 170)) {
        const double length = village.random.Between(35, 65);
        // Two stretches overlap when each begins before the other ends. With the street at 580, a
        // slope from 540 to 580 meets 572 to 588 and is left out.
        const bool meetsBridge = along < street.axis + 8 && along + length > street.axis - 8;
        if (!meetsBridge)
            AddSlope(village, along, along + length, village.random.Chance(0.5));
    }
}
