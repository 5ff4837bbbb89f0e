// The streets of a village: where they run, and their roadways.
#include "names.h"
#include "village.h"

#include <algorithm>

namespace {

// A measured point on the edge of a roadway. No line follows it where another roadway begins.
struct EdgePoint
{
    JobBuilder::PointIndex point = 0;
    bool isOpen = false;
};
using Edge = std::vector<EdgePoint>;

constexpr double roadwayStep = 18; // between the measured points of an edge
// Shared by MouthOf and DrawCorner: the curve has to begin where the mouth leaves the edge of the
// road.
constexpr double mouthRadius = 4;

// `isOpen` speaks of the line after a point, and backwards that line belongs to the other of its
// ends. So each point takes the flag of the one now behind it, and the last gets none. The loop
// must go upwards, as it reads the next flag before changing it.
Edge Reversed(const Edge& edge)
{
    Edge reversed(edge.rbegin(), edge.rend());
    for (std::size_t i = 0; i < reversed.size(); ++i)
        reversed[i].isOpen = i + 1 < reversed.size() && reversed[i + 1].isOpen;
    return reversed;
}

// Both edges run the same way. The ends between them stay open.
void AddRoadway(Village& village, const Street& street, const Edge& left, const Edge& right)
{
    Edge outline = left;
    std::ranges::copy(Reversed(right), std::back_inserter(outline));
    // The line is made without points, as each vertex needs its own flags. The count of vertices
    // so far then tells which edge a point is from.
    const OBJHANDLE roadway = village.job.AddLine("BOLJEZ", {}, {{"MAT", street.surface}});
    std::vector<VERTSTC>& vertices = village.job.Edit(roadway).EditParts().visible;
    for (const EdgePoint& point : outline) {
        const bool isLeft = vertices.size() < left.size();
        vertices.push_back({point.point, isLeft ? VertexFlag::FirstEdge : VertexFlag::SecondEdge});
        if (point.isOpen)
            vertices.back().flags |= VertexFlag::Gap;
    }
}

// Where the roadway of a side street meets the edge of a road along the village.
struct Mouth
{
    // Stations along the road that is met, not along the side street.
    double west, east;
    // Set by DrawEdge. The side roadway then begins at these very points, so that both roadways
    // share them.
    JobBuilder::PointIndex westPoint = 0, eastPoint = 0;
};

Mouth MouthOf(const Street& side)
{
    const double half = side.halfRoadway + mouthRadius;
    return {side.axis - half, side.axis + half};
}

// One edge of a road along the village, from west to east, open where side streets meet it.
Edge DrawEdge(Village& village, const Street& road, double offset, std::vector<Mouth>& mouths)
{
    Edge edge;
    const auto add = [&](double station, bool isOpen) {
        edge.push_back({village.job.AddCorner(road.Place(village.land, station, offset)), isOpen});
        return edge.back().point;
    };
    double station = road.begin;
    const auto goTo = [&](double end) {
        // Stops a third of a step early, so that no point crowds the one that follows at `end`.
        // From 0 to a mouth at 163.75 the last is at 144, as 162 would lie less than 6 m before
        // it.
        for (; station < end - roadwayStep / 3; station += roadwayStep)
            add(station, false);
    };
    for (Mouth& mouth : mouths) {
        goTo(mouth.west);
        mouth.westPoint = add(mouth.west, true);
        mouth.eastPoint = add(mouth.east, false);
        station = mouth.east + roadwayStep;
    }
    goTo(road.end);
    add(road.end, false);
    return edge;
}

// The rounded corner between the edge of the road and that of the side street, nearest to the road first. `direction`
// leads away from the road, `sign` tells the edge.
Edge DrawCorner(Village& village, const Street& side, double roadEdge, double direction, double sign)
{
    Edge corner;
    for (const double turn : {0.2, 0.45, 0.75}) {
        const double outwards = mouthRadius * (1 - turn) * (1 - turn), onwards = mouthRadius * turn * turn;
        corner.push_back({village.job.AddCorner(
            side.Place(village.land, roadEdge + direction * onwards, sign * (side.halfRoadway + outwards)))});
    }
    return corner;
}

struct Junction
{
    Mouth mouth;
    // Across the village and signed: 2.9 north of the main road, -2.9 south of it.
    double roadEdge;
};

// Without `end` the street stops freely. Both edges are drawn away from the main road, as
// AddRoadway needs them.
void DrawSideRoadway(Village& village, const Street& side, const Junction& start, const Junction* end)
{
    const double direction = side.end > side.begin ? 1 : -1;
    const double first = start.roadEdge + direction * mouthRadius;
    // At a junction the edge of the other road counts, not `side.end`, which is just the edge of
    // the parcel there.
    const double last = end ? end->roadEdge - direction * mouthRadius : side.end - direction * 1.5;
    const auto edgeOf = [&](double sign) {
        Edge edge = {{sign < 0 ? start.mouth.westPoint : start.mouth.eastPoint}};
        std::ranges::copy(DrawCorner(village, side, start.roadEdge, direction, sign), std::back_inserter(edge));
        const int steps = std::max(1, static_cast<int>(std::abs(last - first) / roadwayStep));
        for (int i = 0; i <= steps; ++i)
            edge.push_back({village.job.AddCorner(
                side.Place(village.land, first + (last - first) * i / steps, sign * side.halfRoadway))});
        if (end) {
            // DrawCorner begins nearest to the road, but here the edge arrives at it, so the
            // direction is turned and the points are taken backwards.
            std::ranges::reverse_copy(DrawCorner(village, side, end->roadEdge, -direction, sign),
                                      std::back_inserter(edge));
            edge.push_back({sign < 0 ? end->mouth.westPoint : end->mouth.eastPoint});
        }
        return edge;
    };
    const Edge west = edgeOf(-1);
    AddRoadway(village, side, west, edgeOf(1));
}

} // namespace

// The order of the streets matters: DrawRoadways takes the first as the main road and the last as
// the back road, and expects those between from west to east on each side. Each draw moves the
// random sequence on, so a change here alters all that is planned later.
void PlanStreets(Village& village)
{
    Random& random = village.random;
    StreetNames names(random);
    village.length = random.Between(900, 960);
    village.streets.push_back({names.MainRoad(), false, 0, 0, village.length, 7, 2.9});
    double place = random.Between(160, 190);
    for (int i = 0; i < 5; ++i, place += random.Between(112, 136))
        village.streets.push_back(
            {names.Next(), true, place, 7, backRoadAcross - 4, 5, 2.25, random.Chance(0.6) ? "as" : "ko"});
    place = random.Between(125, 150);
    // `i` has already grown when the gap is chosen, so the wide one lies before the last street,
    // the one that goes on over the stream. That street still has its last house at the meadows.
    for (int i = 0; i < 4; ++i, place += i == 3 ? random.Between(170, 185) : random.Between(120, 140)) {
        const double end = i == 3 ? southEnd : meadowAcross;
        village.streets.push_back(
            {names.Next(), true, place, -7, end, 5, 2.25, i == 3 ? "as" : "ko", true, meadowAcross});
    }
    village.streets.push_back({names.Next(), false, backRoadAcross, 0, village.length, 4, 1.75, "zw", false});
}

// Roads along the village come first, because drawing them gives the mouths their points.
void DrawRoadways(Village& village)
{
    const Street& mainRoad = village.streets.front();
    const Street& backRoad = village.streets.back();
    std::vector<Mouth> north, south, back;
    for (const Street& street : village.streets)
        if (street.isSide)
            (street.end > 0 ? north : south).push_back(MouthOf(street));
    // Copied before anything is drawn: the same streets meet the back road at other points, which
    // DrawEdge puts into this copy.
    back = north;
    std::vector<Mouth> none;
    const auto draw = [&](const Street& road, std::vector<Mouth>& northern, std::vector<Mouth>& southern) {
        const Edge left = DrawEdge(village, road, road.halfRoadway, northern);
        AddRoadway(village, road, left, DrawEdge(village, road, -road.halfRoadway, southern));
    };
    draw(mainRoad, north, south);
    draw(backRoad, none, back);

    // Mouths were collected in the order of the streets, so one counter for each side finds them
    // again. `northern` serves both ends and moves on after the far one has been taken.
    std::size_t northern = 0, southern = 0;
    for (const Street& street : village.streets) {
        if (!street.isSide)
            continue;
        if (street.end > 0) {
            const Junction end{back[northern], backRoad.axis - backRoad.halfRoadway};
            DrawSideRoadway(village, street, {north[northern++], mainRoad.halfRoadway}, &end);
        } else {
            DrawSideRoadway(village, street, {south[southern++], -mainRoad.halfRoadway}, nullptr);
        }
    }
}
