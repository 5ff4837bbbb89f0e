// Water, sewers, gas, power and telephone along the streets, with what belongs to them, and a connection to each
// house.
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/numbers.h"
#include "village.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

namespace {

struct Utility
{
    const char* line;
    const char* node;              // ends every section of a line
    const char* junction;          // the same where a side street begins
    double mainOffset, sideOffset; // from the axis of the street
    double spacing;                // between nodes, at most
    double diameter, connectionDiameter;
    std::optional<std::size_t> entry; // of a house, on its front wall
    double connected;                 // share of the houses
    bool fromNodes;                   // connections begin at a node, not anywhere on the line
    double depth;                     // of manholes
    const char* method = "B1";
};

constexpr Utility utilities[] = {
    {"GULWOP", "GUPWHN", "GUPWZA", -4.4, -3.3, 130, 0.11, 0.032, 1, 0.97, false, 0},
    {"GULKSP", "GUPKST", "GUPKST", 0.7, 0.5, 44, 0.2, 0.16, 2, 0.93, false, 2.4},
    {"GULGSP", "GUPGZA", "GUPGZA", 3.9, 3.3, 220, 0.063, 0.025, 3, 0.7, false, 0},
    {"GULTPR", "GUPTST", "GUPTST", -5.8, -4.3, 95, 0, 0, 4, 0.55, false, 1.1, "B3"},
    {"GULEJN", "GUPELA", "GUPELA", -6.5, -4.7, 42, 0, 0, {}, 0, true, 0, "B2"},
};

constexpr Utility lowVoltage = {"GULENN", "GUPESL", "GUPESL", 6.2, 4.4, 40, 0, 0, 0, 1, true, 0};
constexpr Utility mediumVoltage = {"GULESN", "GUPESL", "GUPESL", 0, 3, 60, 0, 0, {}, 0, true, 0};
// Its manholes stand between those of the sewer beside it, which leaves room for their heights.
constexpr Utility stormDrain = {"GULKDP", "GUPKST", "GUPKST", -1.3, 19, 50, 0.4, 0.2, {}, 0, true, 1.9};

// A place on the line along a street: a device, or where a connection leaves.
struct Stop
{
    double station;
    JobBuilder::PointIndex point = 0;
    bool isNode = false;
};

class Network
{
public:
    Network(Village& village, const Utility& utility) : village_(village), utility_(utility) {}

    void DrawAlongStreets();
    // With the connections of its houses; gives the nodes, in the direction of the street.
    std::vector<Stop> DrawAlong(std::size_t street);

    JobBuilder::PointIndex AddNode(const Street& street, double station, bool isJunction = false);
    void AddLine(const std::vector<JobBuilder::PointIndex>& points, const char* function, double diameter = 0);

private:
    double Offset(const Street& street) const { return street.isSide ? utility_.sideOffset : utility_.mainOffset; }
    std::vector<Stop> MakeNodes(const Street& street);
    void Connect(std::vector<Stop>& stops, std::size_t street);
    void AddSections(const std::vector<Stop>& stops);

    Village& village_;
    const Utility& utility_;
    std::map<const Street*, JobBuilder::PointIndex> junctions_; // where side streets begin, on the main road
};

JobBuilder::PointIndex Network::AddNode(const Street& street, double station, bool isJunction)
{
    const CQvPoint2 place = street.Place(village_.land, station, Offset(street));
    const OBJHANDLE node =
        village_.job.Add(isJunction ? utility_.junction : utility_.node, {{"BLP", "1"}, {"SPD", "1"}}, place);
    if (const std::string_view code = village_.job.Edit(node).code->name; code == "GUPWZA" || code == "GUPGZA") {
        // A valve lies along its pipe.
        const CQvPoint2 ahead = street.Place(village_.land, station + 1, Offset(street));
        village_.job.TurnSymbol(node, std::round(GMVectAngle(place, ahead) * 1000) / 1000);
    }
    if (utility_.depth > 0) {
        const double height = village_.land.Height(place);
        village_.job.Set(node, "RZG", qv::FormatFixed(height, 2));
        village_.job.Set(node, "RZD", qv::FormatFixed(height - utility_.depth - village_.random.Between(-0.3, 0.3), 2));
    }
    return node.Index();
}

// The devices at both ends and at every side street.
std::vector<Stop> Network::MakeNodes(const Street& street)
{
    constexpr double endGap = 5;
    const double direction = street.end > street.begin ? 1 : -1;
    std::vector<Stop> nodes;
    if (street.isSide) {
        nodes.push_back({village_.streets.front().axis + utility_.mainOffset, junctions_.at(&street), true});
    } else {
        nodes.push_back({street.begin + endGap, AddNode(street, street.begin + endGap), true});
        for (const Street& side : village_.streets)
            if (side.isSide && side.hasNetworks) {
                const double station = side.axis + utility_.sideOffset;
                nodes.push_back({station, junctions_[&side] = AddNode(street, station, true), true});
            }
    }
    const double end = street.lastHouse - direction * endGap;
    nodes.push_back({end, AddNode(street, end), true});
    std::ranges::sort(nodes, {}, [direction](const Stop& stop) { return direction * stop.station; });
    return nodes;
}

// Sorted stops get further ones between them, so that none are more than `spacing` apart.
template <typename Make>
void FillGaps(std::vector<Stop>& stops, double spacing, Make make)
{
    std::vector<Stop> filled;
    for (std::size_t i = 0; i < stops.size(); ++i) {
        filled.push_back(stops[i]);
        if (i + 1 == stops.size())
            break;
        const double from = stops[i].station, length = stops[i + 1].station - from;
        const int pieces = static_cast<int>(std::ceil(std::abs(length) / spacing));
        for (int piece = 1; piece < pieces; ++piece)
            filled.push_back(make(from + length * piece / pieces));
    }
    stops = std::move(filled);
}

void Network::Connect(std::vector<Stop>& stops, std::size_t index)
{
    const Street& street = village_.streets[index];
    std::vector<Stop> nodes = stops;
    std::erase_if(nodes, [](const Stop& stop) { return !stop.isNode; });
    const auto distance = [](double station) {
        return [station](const Stop& stop) { return std::abs(stop.station - station); };
    };
    for (const Building& building : village_.buildings) {
        if (village_.parcels[building.parcel].street != static_cast<int>(index) ||
            !village_.random.Chance(utility_.connected))
            continue;
        const std::size_t entry = *utility_.entry;
        const double across = (static_cast<double>(entry) / 4 - 0.5) * building.width;
        const double station = building.station + building.stationsPerMetre * across;
        const Stop& nearest = *std::ranges::min_element(stops, {}, distance(station));
        constexpr double tooNear = 0.8;
        // The line ends at its last node, also when the last house stands a little further on.
        const auto [lowest, highest] = std::ranges::minmax(nodes, {}, &Stop::station);
        const bool isOnLine = station > lowest.station && station < highest.station;
        JobBuilder::PointIndex start = nearest.point;
        if (utility_.fromNodes)
            start = std::ranges::min_element(nodes, {}, distance(station))->point;
        else if (isOnLine && std::abs(nearest.station - station) > tooNear) {
            start = village_.job.AddCorner(street.Place(village_.land, station, Offset(street)));
            stops.push_back({station, start});
        }
        AddLine({start, building.frontWall[entry]}, "p", utility_.connectionDiameter);
    }
}

void Network::AddLine(const std::vector<JobBuilder::PointIndex>& points, const char* function, double diameter)
{
    const OBJHANDLE line = village_.job.AddLine(
        utility_.line, points, {{"FNP", function}, {"WIA", "0"}, {"MPD", utility_.method}, {"ETP", "czynny"}});
    if (diameter > 0)
        village_.job.Set(line, "SSN", qv::FormatGeneral(diameter));
    else
        village_.job.SetNil(line, "SSN", NILREASON::Inapplicable);
}

void Network::AddSections(const std::vector<Stop>& stops)
{
    std::vector<JobBuilder::PointIndex> section;
    for (const Stop& stop : stops) {
        section.push_back(stop.point);
        if (!stop.isNode || section.size() == 1)
            continue;
        AddLine(section, "r", utility_.diameter);
        section = {stop.point};
    }
}

std::vector<Stop> Network::DrawAlong(std::size_t index)
{
    const Street& street = village_.streets[index];
    const auto byStation = [&street](const Stop& stop) {
        return street.end > street.begin ? stop.station : -stop.station;
    };
    std::vector<Stop> stops = MakeNodes(street);
    FillGaps(stops, utility_.spacing, [&](double station) { return Stop{station, AddNode(street, station), true}; });
    constexpr double straight = 45; // a longer piece would leave the bends of the street
    FillGaps(stops, straight, [&](double station) {
        return Stop{station, village_.job.AddCorner(street.Place(village_.land, station, Offset(street)))};
    });
    if (utility_.entry)
        Connect(stops, index);
    std::ranges::sort(stops, {}, byStation);
    AddSections(stops);
    std::erase_if(stops, [](const Stop& stop) { return !stop.isNode; });
    return stops;
}

void Network::DrawAlongStreets()
{
    for (std::size_t i = 0; i < village_.streets.size(); ++i)
        if (village_.streets[i].hasNetworks)
            DrawAlong(i);
}

// Overhead lines. The power comes over the fields to a transformer at the end of a side street.
void DrawPower(Village& village)
{
    constexpr std::size_t supplyStreet = 3;
    Network low(village, lowVoltage), medium(village, mediumVoltage);
    JobBuilder::PointIndex streetPole = 0;
    for (std::size_t i = 0; i < village.streets.size(); ++i)
        if (village.streets[i].hasNetworks)
            if (const std::vector<Stop> poles = low.DrawAlong(i); i == supplyStreet)
                streetPole = poles.back().point;

    const Street& street = village.streets[supplyStreet];
    const CQvPoint2 place = street.Place(village.land, backRoadAcross + 6, 3);
    JobBuilder::PointIndex last = village.job.AddPoint("GUPETR", place, {{"BLP", "1"}, {"SPD", "1"}});
    low.AddLine({last, streetPole}, "r");
    for (double across = backRoadAcross + 60; across < fieldsEnd; across += 54) {
        const JobBuilder::PointIndex pole = medium.AddNode(street, across);
        medium.AddLine({last, pole}, "g");
        last = pole;
    }
}

// Rain from the main road runs to inlets at both of its edges.
void DrawStormDrain(Village& village)
{
    const Street& road = village.streets.front();
    Network network(village, stormDrain);
    for (const Stop& node : network.DrawAlong(0))
        for (const double edge : {-1.0, 1.0}) {
            const CQvPoint2 place = road.Place(village.land, node.station + 4 * edge, edge * (road.halfRoadway - 0.25));
            const std::string height = qv::FormatFixed(village.land.Height(place) - 0.05, 2);
            const OBJHANDLE inlet = village.job.Add("GUPKWP", {{"BLP", "1"}, {"SPD", "1"}, {"RZG", height}}, place);
            network.AddLine({node.point, inlet.Index()}, "p", stormDrain.connectionDiameter);
        }
}

} // namespace

void DrawNetworks(Village& village)
{
    for (const Utility& utility : utilities)
        Network(village, utility).DrawAlongStreets();
    DrawPower(village);
    DrawStormDrain(village);
}
