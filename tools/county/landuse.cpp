// Draws the parcels of the plan, the land uses in them and the contours of equal soil across them.
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "village.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr const char* unitCode = "029902_2";

// Villages count from 0 and precincts from 1: village 0 has 0001.
std::string PrecinctCode(const Village& village)
{
    return qv::FormatPadded(village.number + 1, 4);
}

// The last figure of a land register number tells typing errors.
std::string RegisterNumber(const std::string& court, int number)
{
    // The place of a character in this list is its value, so the court may hold no others. For
    // WZ1W and 10000 the court gives 31 + 99 + 7 + 31 = 168 and the figure 1 adds 3; 171 ends in
    // 1, hence WZ1W/00010000/1.
    constexpr std::string_view letters = "0123456789XABCDEFGHIJKLMNOPRSTUWYZ";
    constexpr std::size_t weights[] = {1, 3, 7};
    const std::string digits = qv::FormatPadded(number, 8), all = court + digits;
    std::size_t sum = 0;
    for (std::size_t i = 0; i < all.size(); ++i)
        sum += letters.find(all[i]) * weights[i % std::size(weights)];
    return court + "/" + digits + "/" + std::to_string(sum % 10);
}

double AreaOf(JobBuilder& job, const std::vector<JobBuilder::PointIndex>& outline)
{
    // Measured from the first point, which must exist, so that the products stay small and large
    // map coordinates cost no precision.
    const CQvPoint2 origin = job.PlaceOf(outline.front());
    double doubled = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const CQvPoint2 &a = job.PlaceOf(outline[i]), &b = job.PlaceOf(outline[(i + 1) % outline.size()]);
        doubled += (a.x - origin.x) * (b.y - origin.y) - (b.x - origin.x) * (a.y - origin.y);
    }
    // The sum is twice the area, its sign depending on the direction of the outline: 20 by 30
    // metres sums to 1200 either way and gives 600.
    return std::abs(doubled) / 2;
}

void DrawParcel(Village& village, Parcel& parcel)
{
    const std::vector<JobBuilder::PointIndex> outline = village.boundaries.Outline(parcel.ground);
    const std::string precinct = PrecinctCode(village);
    const std::string identifier = std::string(unitCode) + "." + precinct + "." + parcel.number;
    JobBuilder& job = village.job;
    // Kept for PlaceRoadLabels, so DrawParcels has to run before DrawLandUse.
    parcel.object = job.AddArea("GESDZI", outline,
                                {{"_number", parcel.number},
                                 {"IDD", identifier},
                                 {"POW", qv::FormatFixed(AreaOf(job, outline), 0)},
                                 {"_s.Jednostka_ewidencyjna.n", unitCode},
                                 {"_s.Obręb.n"_pl, precinct}});
    job.Set(parcel.object, "NKW", RegisterNumber("WZ1W", 10000 + village.number * 300 + village.random.Below(30000)));
    job.Set(parcel.object, "NKS", "WZ1W");
}

// An empty `soil` means that neither of the soil fields is written.
struct LandUse
{
    std::string use;
    std::string soilUse = {};
    std::string soil = {};
};

LandUse LandUseOf(const Parcel& parcel)
{
    switch (parcel.use) {
    case Use::House:
        return {"B"};
    case Use::Farm:
        return {"Br", "R", "IIIb"};
    case Use::BuildingPlot:
        return {"Bp"};
    case Use::Field:
        // The substitute serves the land use only; DrawSoilContours looks at the parcel itself and
        // draws no contour where its soil is empty.
        return {"R", "R", parcel.soil.empty() ? "IIIb" : parcel.soil};
    case Use::Meadow:
        return {"Ł"_pl, "Ł"_pl, parcel.soil};
    case Use::Orchard:
        return {"S", "R", "IIIb"};
    case Use::Forest:
        return {"Ls", "Ls", "V"};
    case Use::Road:
        return {"dr"};
    case Use::Stream:
        return {"Wp"};
    case Use::Park:
        return {"Bz"};
    default:
        return {"Bi"};
    }
}

// The code decides the fields: GESKLU takes the use and the soil, GESKKL only the soil, GESUZY
// only the use.
OBJHANDLE DrawLandUse(Village& village, const char* code, const Block& ground, const LandUse& use)
{
    const OBJHANDLE object = village.job.AddArea(code, village.boundaries.Outline(ground));
    const std::string_view name = code;
    if (name != "GESKKL")
        village.job.Set(object, "SPU.n", use.use);
    if (name != "GESUZY" && !use.soil.empty()) {
        village.job.Set(object, "UZK.n", use.soilUse);
        village.job.Set(object, "KLU.n", use.soil);
    }
    return object;
}

// Away from the middle, where the name of the street stands.
void PlaceRoadLabels(Village& village, const Parcel& parcel)
{
    const Street& street = village.streets[static_cast<std::size_t>(parcel.street)];
    // Also right for a street whose end lies below its begin: from 0 to -200 it gives -54.
    const double station = street.begin + (street.end - street.begin) * 0.27;
    const CQvPoint2 place = street.Place(village.land, station, 0);
    village.job.PlaceLabel(parcel.object, "_number", place, 0);
    // Both labels get the same place, and the 3 millimetres keep this one clear of the number.
    village.job.PlaceLabel(parcel.landUse, "SPU.n", place, 3);
}

// Neighbouring fields in one row with the same soil lie in one contour.
void DrawSoilContours(Village& village)
{
    const std::vector<Parcel>& parcels = village.parcels;
    for (std::size_t i = 0; i < parcels.size();) {
        Block contour = parcels[i].ground;
        std::size_t next = i + 1;
        // Only parcels that follow each other in the list are joined, so its order matters. Fields
        // from 0 to 30, 30 to 55 and 55 to 90 with equal use, soil and southern edge make one
        // contour from 0 to 90.
        for (; next < parcels.size() && parcels[next].use == parcels[i].use && parcels[next].soil == parcels[i].soil &&
               parcels[next].ground.west == contour.east && parcels[next].ground.south == contour.south;
             ++next)
            contour.east = parcels[next].ground.east;
        if (!parcels[i].soil.empty()) {
            const bool isForest = parcels[i].use == Use::Forest;
            const OBJHANDLE object =
                DrawLandUse(village, isForest ? "GESUZY" : "GESKKL", contour, LandUseOf(parcels[i]));
            // The land uses within it tell the class of the soil.
            village.job.HideLabel(object, isForest ? "SPU.n" : "UZK.n");
        }
        // Goes on behind the whole run, also when it had no soil and nothing was drawn.
        i = next;
    }
}

} // namespace

void DrawParcels(Village& village)
{
    JobBuilder& job = village.job;
    village.boundaries.SetPrecinct(village.precinct);
    for (Parcel& parcel : village.parcels)
        DrawParcel(village, parcel);
    const std::vector<JobBuilder::PointIndex> outline = village.boundaries.Outline(village.precinct);
    job.AddArea("GESOBR", outline, {{"_number", PrecinctCode(village)}, {"NAZ", village.name}});
    village.locality = job.AddArea("GESMSC", outline, {{"MJS.n", village.name}});
    // Above that of the precinct, which has the same outline.
    const Block& ground = village.precinct;
    // Dividing by 200 takes the mean of two edges and turns centimetres into metres: 0 and 40000
    // give 200. The negative distance lifts the label.
    job.PlaceLabel(village.locality, "MJS.n",
                   village.land.Place((ground.west + ground.east) / 200.0, (ground.south + ground.north) / 200.0), -8,
                   JobBuilder::SmallScales);
}

void DrawLandUse(Village& village)
{
    for (Parcel& parcel : village.parcels) {
        const Block homestead = parcel.Homestead();
        // Set before PlaceRoadLabels, which moves the label of this object.
        parcel.landUse = DrawLandUse(village, "GESKLU", homestead, LandUseOf(parcel));
        if (parcel.use == Use::Road)
            PlaceRoadLabels(village, parcel);
        if (parcel.yard == 0)
            continue;
        // The rest of the parcel behind the homestead. With the front to the south, a parcel from
        // 0 to 12000 and a homestead up to 5000, the field runs from 5000 to 12000.
        Block field = parcel.ground;
        (parcel.front == Side::South ? field.south : field.north) =
            parcel.front == Side::South ? homestead.north : homestead.south;
        DrawLandUse(village, "GESKLU", field, {"R", "R", "IIIb"});
    }
    DrawSoilContours(village);
}
