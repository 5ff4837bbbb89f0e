// Water, sewers, gas, power and telephone along the streets, with what belongs to them, and a connection to each
// house.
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
    {"GULENN", "GUPESL", "GUPESL", 6.2, 4.4, 40, 0, 0, 0, 1, true, 0},
    {"GULTPR", "GUPTST", "GUPTST", -5.8, -4.3, 95, 0, 0, 4, 0.55, false, 1.1, "B3"},
    {"GULEJN", "GUPELA", "GUPELA", 5.4, 3.9, 42, 0, 0, {}, 0, true, 0, "B2"},
};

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

    void Run();

private:
    double Offset(const Street& street) const { return street.isSide ? utility_.sideOffset : utility_.mainOffset; }
    JobBuilder::PointIndex AddNode(const Street& street, double station, bool isJunction);
    std::vector<Stop> Nodes(const Street& street);
    void Connect(std::vector<Stop>& stops, const Street& street, std::size_t index);
    void AddSections(const std::vector<Stop>& stops);
    OBJHANDLE AddLine(const std::vector<JobBuilder::PointIndex>& points, const char* function, double diameter);

    Village& village_;
    const Utility& utility_;
    std::map<const Street*, JobBuilder::PointIndex> junctions_; // where side streets begin, on the main road
};

JobBuilder::PointIndex Network::AddNode(const Street& street, double station, bool isJunction)
{
    const CQvPoint2 place = street.Place(village_.land, station, Offset(street));
    const OBJHANDLE node =
        village_.job.Add(isJunction ? utility_.junction : utility_.node, {{"BLP", "1"}, {"SPD", "1"}}, place);
    if (utility_.depth > 0) {
        const double height = village_.land.Height(place);
        village_.job.Set(node, "RZG", qv::FormatFixed(height, 2));
        village_.job.Set(node, "RZD", qv::FormatFixed(height - utility_.depth - village_.random.Between(-0.3, 0.3), 2));
    }
    return node.Index();
}

// Devices at both ends, at every side street, and between them as often as they are needed.
std::vector<Stop> Network::Nodes(const Street& street)
{
    constexpr double endGap = 5;
    const double direction = street.end > street.begin ? 1 : -1;
    std::vector<Stop> nodes;
    if (street.isSide) {
        nodes.push_back({village_.streets.front().axis + utility_.mainOffset, junctions_.at(&street), true});
    } else {
        nodes.push_back({street.begin + endGap, AddNode(street, street.begin + endGap, false), true});
        for (const Street& side : village_.streets)
            if (side.isSide && side.hasNetworks) {
                const double station = side.axis + utility_.sideOffset;
                nodes.push_back({station, junctions_[&side] = AddNode(street, station, true), true});
            }
    }
    const double end = street.end - direction * endGap;
    nodes.push_back({end, AddNode(street, end, false), true});
    std::ranges::sort(nodes, {}, [direction](const Stop& stop) { return direction * stop.station; });
    for (std::size_t i = 0, corners = nodes.size(); i + 1 < corners; ++i) {
        const double from = nodes[i].station, length = nodes[i + 1].station - from;
        const int pieces = static_cast<int>(std::ceil(std::abs(length) / utility_.spacing));
        for (int piece = 1; piece < pieces; ++piece) {
            const double station = from + length * piece / pieces;
            nodes.push_back({station, AddNode(street, station, false), true});
        }
    }
    return nodes;
}

void Network::Connect(std::vector<Stop>& stops, const Street& street, std::size_t index)
{
    const std::vector<Stop> nodes = stops;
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
        JobBuilder::PointIndex start = nearest.point;
        if (utility_.fromNodes)
            start = std::ranges::min_element(nodes, {}, distance(station))->point;
        else if (std::abs(nearest.station - station) > tooNear) {
            start = village_.job.AddCorner(street.Place(village_.land, station, Offset(street)));
            stops.push_back({station, start});
        }
        AddLine({start, building.frontWall[entry]}, "p", utility_.connectionDiameter);
    }
}

OBJHANDLE Network::AddLine(const std::vector<JobBuilder::PointIndex>& points, const char* function, double diameter)
{
    const OBJHANDLE line = village_.job.AddLine(
        utility_.line, points, {{"FNP", function}, {"WIA", "0"}, {"MPD", utility_.method}, {"ETP", "czynny"}});
    if (diameter > 0)
        village_.job.Set(line, "SSN", qv::FormatGeneral(diameter));
    else
        village_.job.SetNil(line, "SSN", NILREASON::Inapplicable);
    return line;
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

void Network::Run()
{
    for (std::size_t i = 0; i < village_.streets.size(); ++i) {
        const Street& street = village_.streets[i];
        if (!street.hasNetworks)
            continue;
        std::vector<Stop> stops = Nodes(street);
        if (utility_.entry)
            Connect(stops, street, i);
        std::ranges::sort(stops, {}, [&street](const Stop& stop) {
            return street.end > street.begin ? stop.station : -stop.station;
        });
        AddSections(stops);
    }
}

} // namespace

void DrawNetworks(Village& village)
{
    for (const Utility& utility : utilities)
        Network(village, utility).Run();
}
