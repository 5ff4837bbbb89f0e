// The plan of one village and what has been built on it so far. The steps below fill it in this order; each of them
// draws its part of the map.
#pragma once

#include "boundaries.h"
#include "jobbuilder.h"
#include "land.h"
#include "names.h"
#include "random.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

// Lines across the plan of every village, in metres from its main road.
inline constexpr double fieldsEnd = 352;
inline constexpr double backRoadAcross = 234;
inline constexpr double meadowAcross = -160;
inline constexpr double northBank = -228;
inline constexpr double southBank = -242;
inline constexpr double southEnd = -320;

constexpr int Centimetres(double metres)
{
    return static_cast<int>(metres * 100 + (metres < 0 ? -0.5 : 0.5));
}

// A road with its houses. The main road runs along the village, side streets leave it at a right angle.
struct Street
{
    std::string name;
    bool isSide = false;
    double axis = 0;  // where it lies, across its own direction
    double begin = 0; // for a side street the edge of the parcel it starts from
    double end = 0;   // may lie below the beginning
    double halfParcel = 5;
    double halfRoadway = 2.25;
    const char* surface = "as";
    bool hasNetworks = true;
    double lastHouse = end; // networks go no further
    OBJHANDLE object = {};

    // `offset` is measured northwards, for side streets eastwards.
    CQvPoint2 Place(const Land& land, double station, double offset) const
    {
        return isSide ? land.Place(axis + offset, station) : land.Place(station, axis + offset);
    }
};

enum class Use
{
    House,
    Farm,
    BuildingPlot, // still empty
    Field,
    Meadow,
    Orchard,
    Forest,
    Road,
    Stream,
    Church, // the first of the public places

    School,
    Shop,
    FireStation,
    Cemetery,
    Park,
};

// The side of a parcel that its street lies on.
enum class Side
{
    South,
    East,
    North,
    West
};

struct Parcel
{
    Block ground;
    Use use = Use::Field;
    std::string number;
    Side front = Side::South;
    int street = -1;
    int yard = 0; // of farms: from the front to the fields, in centimetres
    std::string soil = {};
    bool isOutlying = false; // beyond the fields that a village is shown with
    OBJHANDLE landUse = {};
    OBJHANDLE object = {};

    // The part with the buildings; all of it, but for farms.
    Block Homestead() const;
    bool IsSettled() const { return use == Use::House || use == Use::Farm || use >= Use::Church; }
};

// Corners of a block as seen from the street: front left, front right, back right, back left.
std::array<Spot, 4> CornersFrom(Side front, const Block& block);

struct Building
{
    std::size_t parcel = 0;
    OBJHANDLE object = {};
    std::string houseNumber = {};
    double station = 0;          // of the centre, along the street
    double stationsPerMetre = 1; // along the front wall, from left to right
    double width = 0;
    CQvPoint2 entrance = {}; // just outside the front wall
    // On the front wall: both corners and, between them, where the pipes come in.
    std::array<JobBuilder::PointIndex, 5> frontWall = {};
};

// Ground that no tree may stand on.
struct Occupied
{
    CQvPoint2 centre;
    double radius = 0;
};

struct Village
{
    Village(JobBuilder& builder, const CQvPoint2& centre, double bearing, Random villageRandom, int villageNumber)
        : job(builder), random(villageRandom), land(centre, bearing, random), number(villageNumber),
          boundaries(builder, land)
    {
    }

    JobBuilder& job;
    Random random;
    Land land;
    int number;
    std::string name = VillageName(number);
    double length = 0;
    Block precinct;              // from boundary to boundary
    std::vector<Street> streets; // the main road first
    std::vector<Parcel> parcels;
    int buildingCount = 0;
    std::vector<Building> buildings; // those with an address
    std::vector<Occupied> occupied;
    Boundaries boundaries;
    OBJHANDLE locality;
};

void PlanStreets(Village& village);
void PlanParcels(Village& village);
// The rest of the precinct, as far as the next villages.
void PlanOutlyingFields(Village& village);

void DrawParcels(Village& village);
void DrawLandUse(Village& village);
void DrawBuildings(Village& village);
void DrawRoadways(Village& village);
void DrawAddresses(Village& village);
void DrawNetworks(Village& village);
void DrawFences(Village& village);
void DrawStream(Village& village);
void DrawDetails(Village& village);
void DrawGreenery(Village& village);
void DrawRecords(Village& village);
