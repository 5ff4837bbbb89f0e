// Houses with their outbuildings, set square to the street and clear of the boundaries.
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "village.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Moved takes a direction as one metre long, so a vector of another length would stretch the
// distance. x points north and y east.
struct Vector
{
    double x = 0, y = 0;
};

CQvPoint2 Moved(const CQvPoint2& from, const Vector& direction, double distance)
{
    return {from.x + direction.x * distance, from.y + direction.y * distance};
}

// The ground between a street and the back of a homestead.
class Site
{
public:
    // The corners come as front left, front right, back right, back left, and the other methods
    // rely on that order. They are read back from the points of the boundaries, so the site sits
    // exactly on its parcel.
    Site(Village& village, const Parcel& parcel)
    {
        const std::array<Spot, 4> spots = CornersFrom(parcel.front, parcel.Homestead());
        for (std::size_t i = 0; i < spots.size(); ++i)
            corners_[i] = village.job.PlaceOf(village.boundaries.PointAt(spots[i]));
        // A front along the village has the same across at both ends and counts its stations
        // along; any other front counts them across. Spots are in centimetres, stations in metres.
        const bool isAlongVillage = spots[0].across == spots[1].across;
        leftStation_ = (isAlongVillage ? spots[0].along : spots[0].across) / 100.0;
        rightStation_ = (isAlongVillage ? spots[1].along : spots[1].across) / 100.0;
        width = std::hypot(corners_[1].x - corners_[0].x, corners_[1].y - corners_[0].y);
        depth = std::hypot(At(0.5, 1).x - At(0.5, 0).x, At(0.5, 1).y - At(0.5, 0).y);
        right = {(corners_[1].x - corners_[0].x) / width, (corners_[1].y - corners_[0].y) / width};
        // A quarter turn away from the street: with right pointing east, {0, 1}, inwards is {1,
        // 0}, north. Dividing by the width makes both one metre long, so the front must have some
        // length.
        inwards = {right.y, -right.x};
    }

    // Both in shares, from the left and from the street.
    CQvPoint2 At(double across, double back) const
    {
        // Goes by the share across on the front and on the back, then from one to the other by the
        // share back. At(0.5, 1) is the middle of the back.
        const auto between = [](double a, double b, double share) { return a + (b - a) * share; };
        const auto at = [&](double CQvPoint2::*axis) {
            return between(between(corners_[0].*axis, corners_[1].*axis, across),
                           between(corners_[3].*axis, corners_[2].*axis, across), back);
        };
        return {at(&CQvPoint2::x), at(&CQvPoint2::y)};
    }

    double StationAt(double across) const { return leftStation_ + (rightStation_ - leftStation_) * across; }
    // Negative where stations fall towards the right: from 120 on the left to 90 on the right over
    // 30 m gives -1.
    double StationsPerMetre() const { return (rightStation_ - leftStation_) / width; }

    // Of a place inside, from the nearest side.
    double Clearance(const CQvPoint2& place) const
    {
        double least = std::numeric_limits<double>::max();
        for (std::size_t i = 0; i < corners_.size(); ++i) {
            const CQvPoint2 &a = corners_[i], &b = corners_[(i + 1) % corners_.size()];
            const double length = std::hypot(b.x - a.x, b.y - a.y);
            // The cross product divided by the length of the side is the signed distance from it,
            // positive inwards for this order of corners. For the side from {0, 0} to {0, 10}, the
            // place {3, 5} gives 3 * 10 / 10 = 3. Beyond a side the value is negative, so a test
            // for a least clearance rejects such a place too.
            least = std::min(least, ((place.x - a.x) * (b.y - a.y) - (place.y - a.y) * (b.x - a.x)) / length);
        }
        return least;
    }

    double width, depth;
    Vector right, inwards;

private:
    std::array<CQvPoint2, 4> corners_;
    double leftStation_, rightStation_;
};

struct Design
{
    std::string kind;
    double width, depth;
    int storeys = 1;
    // With 0.6, the right-hand 60 % of the width reaches back to 62 % of the depth. 0 means a
    // plain rectangle.
    double wing = 0; // share of the width that is less deep
};

// Corners from the front left one on, as seen from the street.
std::vector<CQvPoint2> FootprintAt(const Site& site, const CQvPoint2& centre, const Design& design)
{
    const auto corner = [&](double right, double back) {
        return Moved(Moved(centre, site.right, (right - 0.5) * design.width), site.inwards,
                     (back - 0.5) * design.depth);
    };
    if (design.wing == 0)
        return {corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)};
    return {corner(0, 0), corner(1, 0), corner(1, 0.62), corner(1 - design.wing, 0.62), corner(1 - design.wing, 1),
            corner(0, 1)};
}

// Settles one parcel: Run chooses buildings by its use, Build fits and records them. The draws
// come from the random numbers of the village, so one draw more or less changes what is drawn
// afterwards.
class Builder
{
public:
    Builder(Village& village, std::size_t parcel)
        : village_(village), random_(village.random), parcel_(parcel), site_(village, village.parcels[parcel])
    {
    }

    void Run();

private:
    // False when the building would stand too near to a boundary.
    bool Build(Design design, double across, double metresBack, bool hasAddress);
    void AddVeranda(std::vector<JobBuilder::PointIndex>& outline, const std::vector<CQvPoint2>& footprint);
    void BuildHouse(double across, bool isFarm);
    void PlaceLabels(double across, double back);
    JobBuilder::PointIndex AddCorner(const CQvPoint2& place) { return village_.job.AddCorner(place); }

    Village& village_;
    Random& random_;
    std::size_t parcel_;
    Site site_;
};

// A building that does not fit is given up before anything is added to the job, so it uses up no
// number and leaves no stray corners.
bool Builder::Build(Design design, double across, double metresBack, bool hasAddress)
{
    constexpr double leastClearance = 1.5;
    // metresBack leads to the front wall and half the depth on to the centre: the church, with 16
    // and a depth of 34, is centred 33 m from the street.
    const CQvPoint2 centre = site_.At(across, (metresBack + design.depth / 2) / site_.depth);
    std::vector<CQvPoint2> footprint = FootprintAt(site_, centre, design);
    const auto isClear = [this](const CQvPoint2& corner) { return site_.Clearance(corner) >= leastClearance; };
    // Shrinks up to four times about the same centre, so the front wall draws back from the
    // street. After the fourth time a width of 12 m is down to 7.2 m.
    for (int tries = 0; !std::ranges::all_of(footprint, isClear); ++tries) {
        if (tries == 4)
            return false;
        design.width *= 0.88;
        design.depth *= 0.92;
        footprint = FootprintAt(site_, centre, design);
    }

    Building building{parcel_};
    // With an address the front wall gets three more points, at its quarters. These five, from
    // left to right, must be copied to frontWall before the back corners follow; DrawSteps uses
    // numbers 1 and 3.
    std::vector<JobBuilder::PointIndex> outline = {AddCorner(footprint[0])};
    if (hasAddress)
        for (const double entry : {0.25, 0.5, 0.75})
            outline.push_back(AddCorner(Moved(footprint[0], site_.right, design.width * entry)));
    outline.push_back(AddCorner(footprint[1]));
    if (hasAddress)
        std::ranges::copy(outline, building.frontWall.begin());
    for (std::size_t i = 2; i < footprint.size(); ++i)
        outline.push_back(AddCorner(footprint[i]));
    // AddVeranda counts on four corners with the back wall between the last two, hence no wing.
    if (hasAddress && design.wing == 0 && design.kind == "m" && random_.Chance(0.3))
        AddVeranda(outline, footprint);

    JobBuilder& job = village_.job;
    // The area leaves out the notch behind the wing: 42 by 24 m with a wing of 0.6 gives 1008 * (1
    // - 0.38 * 0.6), about 778.
    building.object =
        job.AddArea("GESBUD", outline,
                    {{"_number", std::to_string(++village_.buildingCount)},
                     {"RFB", design.kind},
                     {"LKN", std::to_string(design.storeys)},
                     {"ROK", std::to_string(1935 + random_.Below(88))},
                     {"PEW", qv::FormatFixed(design.width * design.depth * (1 - 0.38 * design.wing), 0)}});
    job.Relate("Budynki na działkach"_pl, village_.parcels[parcel_].object, building.object);
    // The circle reaches the corners of the full rectangle and keeps trees off later: 12 by 8 m
    // gives a radius of 7.2 m.
    village_.occupied.push_back({centre, std::hypot(design.width, design.depth) / 2});
    if (hasAddress) {
        building.station = site_.StationAt(across);
        building.stationsPerMetre = site_.StationsPerMetre();
        building.width = design.width;
        building.entrance = Moved(Moved(footprint[0], site_.right, design.width * 0.6), site_.inwards, -1.3);
        village_.buildings.push_back(building);
    }
    return true;
}

// Stands on the back wall, which it shares.
void Builder::AddVeranda(std::vector<JobBuilder::PointIndex>& outline, const std::vector<CQvPoint2>& footprint)
{
    const double length = std::hypot(footprint[3].x - footprint[2].x, footprint[3].y - footprint[2].y);
    const CQvPoint2 right = Moved(footprint[2], site_.right, -length * 0.2);
    const CQvPoint2 left = Moved(footprint[2], site_.right, -length * 0.65);
    const JobBuilder::PointIndex onWall[] = {AddCorner(right), AddCorner(left)};
    // The outline runs from the back right corner to the back left one, so the right point goes in
    // first, ahead of the last corner. House and veranda then share both points. On a wall of 10 m
    // they lie 2 m and 6.5 m from the right corner.
    outline.insert(outline.end() - 1, std::begin(onWall), std::end(onWall));
    const double depth = random_.Between(2, 3);
    const OBJHANDLE veranda =
        village_.job.AddArea("GESWER",
                             std::vector{onWall[1], onWall[0], AddCorner(Moved(right, site_.inwards, depth)),
                                         AddCorner(Moved(left, site_.inwards, depth))},
                             {{"RFB", "m"}});
    // The sign of the code opens from the wall.
    for (std::size_t i = 0; i < std::size(onWall); ++i)
        village_.job.Edit(veranda).EditParts().visible[i].flags |= VertexFlag::FirstEdge;
}

void Builder::BuildHouse(double across, bool isFarm)
{
    const bool isWide = random_.Chance(0.3);
    // Braces evaluate the draws from left to right, so a seed gives the same house with every
    // compiler; the arguments of a plain call have no such order.
    const Design house{"m", random_.Between(9, isWide ? 15 : 12), random_.Between(8, 11), random_.Chance(0.4) ? 2 : 1,
                       isWide ? random_.Between(0.35, 0.5) : 0};
    Build(house, across, random_.Between(isFarm ? 4 : 6, isFarm ? 8 : 8.5), true);
}

void Builder::Run()
{
    // Mirrors the layout by chance: 0.78 stays or becomes 0.22. Labels and the outbuilding at the
    // side use opposite halves and so keep apart.
    const bool leftYard = random_.Chance(0.5);
    const auto sideways = [leftYard](double share) { return leftYard ? share : 1 - share; };
    switch (village_.parcels[parcel_].use) {
    case Use::House:
        BuildHouse(random_.Between(0.44, 0.56), false);
        if (random_.Chance(0.5))
            Build({random_.Chance(0.6) ? "g" : "i", random_.Between(4, 7), random_.Between(5, 7)}, sideways(0.78),
                  site_.depth - 10.5, false);
        PlaceLabels(sideways(0.36), 1 - 7 / site_.depth);
        break;
    case Use::Farm:
        BuildHouse(sideways(0.38), true);
        Build({"g", random_.Between(5, 6.5), random_.Between(11, 15)}, sideways(0.8), 22, false);
        Build({"g", random_.Between(12, 18), random_.Between(8, 10)}, 0.5, site_.depth - 12.5, false);
        PlaceLabels(sideways(0.4), 30 / site_.depth);
        break;
    case Use::Church:
        Build({"k", 15, 34, 1, 0}, 0.5, 16, true);
        PlaceLabels(0.18, 0.8);
        break;
    case Use::School:
        Build({"k", 42, 24, 2, 0.6}, 0.5, 20, true);
        PlaceLabels(0.75, 0.75);
        break;
    case Use::Shop:
        Build({"h", 17, 12, 1, 0}, 0.5, 9, true);
        PlaceLabels(0.3, 0.6);
        break;
    case Use::FireStation:
        Build({"i", 14, 18, 2, 0}, 0.5, 8, true);
        PlaceLabels(0.4, 0.85);
        break;
    case Use::Cemetery:
    case Use::Park:
        PlaceLabels(0.7, 0.2);
        break;
    default:
        break;
    }
}

// The circle of 3 m keeps trees off the labels. Both are given the same place, and the second is
// lowered so that it does not cover the first.
void Builder::PlaceLabels(double across, double back)
{
    const Parcel& parcel = village_.parcels[parcel_];
    const CQvPoint2 place = site_.At(across, back);
    village_.occupied.push_back({place, 3});
    village_.job.PlaceLabel(parcel.object, "_number", place, 0);
    village_.job.PlaceLabel(parcel.landUse, "SPU.n", place, 3);
}

} // namespace

// Needs the planned parcels, and has to come before the details and the greenery, which read the
// buildings and occupied circles left here. Numbers of buildings run on from parcel to parcel.
void DrawBuildings(Village& village)
{
    for (std::size_t i = 0; i < village.parcels.size(); ++i)
        if (village.parcels[i].IsSettled())
            Builder(village, i).Run();
}
