// What surveyors add to a map: control points, names, documents and the area of a running job.
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "village.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

// Adds survey records to a finished map through village.job: points with heights, names, documents
// of divided parcels and the outline of one job. The steps read the streets, parcels and buildings
// and do not change them, so planning and drawing have to be done before. Streets and shares of
// blocks are turned into places by village.land; parcels lead to their documents by the slash in
// their numbers. Of the steps here, only the documents draw from village.random.
void AddControlPoint(Village& village, const char* code, const std::string& number, const CQvPoint2& place)
{
    const OBJHANDLE point =
        village.job.Add(code, {{"_number", number}, {"BLP", "1"}, {"SPD", "1"}, {"KLS", "3"}}, place);
    village.job.Set(point, "_H", qv::FormatFixed(village.land.Height(place), 2));
}

void DrawControlPoints(Village& village)
{
    const Street& mainRoad = village.streets.front();
    // The first part of the point numbers: four fixed digits and two from the village, to which
    // three from the counter are added. The remainder keeps the village's part within two digits.
    const std::string sheet = "1843" + qv::FormatPadded(village.number % 100, 2);
    constexpr double verge = 6.6;
    int number = 0;
    // The sign of the offset puts the points on alternate sides of the road.
    for (const auto& [share, offset] : {std::pair{0.13, -verge}, {0.55, verge}, {0.93, -verge}})
        AddControlPoint(village, "OSPSZC", sheet + qv::FormatPadded(++number, 3),
                        mainRoad.Place(village.land, village.length * share, offset));
    // A second series, 1001 and up, with two points for each side street.
    number = 1000;
    for (const Street& street : village.streets)
        if (street.isSide)
            for (const double share : {0.3, 0.85})
                AddControlPoint(village, "OSPPOM", std::to_string(++number),
                                street.Place(village.land, street.begin + (street.end - street.begin) * share, 4.6));
    // Leaves two numbers for each village: village 3 starts at 27 and village 4 at 29.
    int benchmark = 21 + village.number * 2;
    // Benchmarks are set into the walls of solid buildings.
    for (const Building& building : village.buildings)
        if (const Use use = village.parcels[building.parcel].use; use == Use::Church || use == Use::School)
            AddControlPoint(village, "OSPWYS", "Rp." + std::to_string(benchmark++),
                            village.job.PlaceOf(building.frontWall.back()));
}

void AddText(Village& village, const char* code, const std::string& text, const CQvPoint2& place)
{
    village.job.Add(code, {{"_number", text}}, place);
}

void DrawNames(Village& village)
{
    // Where a parcel has room for its name: in shares from the west and from the south.
    struct Name
    {
        Use use;
        std::string text;
        double along, across;
    };
    // Shares of the block keep a name inside whatever size was drawn. With a church parcel from
    // 100 to 156 m, 0.1 puts the name at 105.6 m.
    const Name names[] = {
        {Use::Church, "Kościół"_pl, 0.1, 0.25},  {Use::School, "Szkoła Podstawowa"_pl, 0.08, 0.36},
        {Use::Shop, "Sklep", 0.12, 0.4},         {Use::FireStation, "OSP", 0.1, 0.62},
        {Use::Cemetery, "Cmentarz", 0.35, 0.62}, {Use::Park, "Park", 0.2, 0.7},
    };
    for (const Name& name : names) {
        // The result of the search is used without a test, so the village needs a parcel of each
        // use named above. AddCentre adds one of each.
        const Block& ground = std::ranges::find(village.parcels, name.use, &Parcel::use)->ground;
        AddText(village, "BOTNAZ", name.text,
                village.land.Place((ground.west + (ground.east - ground.west) * name.along) / 100,
                                   (ground.south + (ground.north - ground.south) * name.across) / 100));
    }
    for (const double share : {0.2, 0.72})
        AddText(village, "BOTWOD", "Struga", village.land.Place(village.length * share, (northBank + southBank) / 2));
    // Stands 3 m beyond the eastern end of the main road and names the village with the next
    // number.
    AddText(village, "BOTNAZ", "kier. " + VillageName(village.number + 1), village.land.Place(village.length + 3, 0));
}

// The parts of a divided parcel share the decision that divided it.
void DrawDocuments(Village& village)
{
    // From the number before the slash to its document: 12/1 and 12/2 both look up 12.
    std::map<std::string, OBJHANDLE> divisions;
    for (const Parcel& parcel : village.parcels) {
        const std::size_t slash = parcel.number.find('/');
        if (slash == std::string::npos)
            continue;
        // Makes an empty entry at the first part, which is filled below; later parts find the
        // handle there.
        const auto [division, isNew] = divisions.try_emplace(parcel.number.substr(0, slash));
        if (isNew) {
            const int year = 1996 + village.random.Below(28);
            // Days stop at 28, so that the date exists in every month.
            const int month = 1 + village.random.Below(12), day = 1 + village.random.Below(28);
            const std::string date =
                std::to_string(year) + "-" + qv::FormatPadded(month, 2) + "-" + qv::FormatPadded(day, 2);
            division->second = village.job.Add(
                "GOIDOK",
                {{"_number", "GK.6831." + std::to_string(1 + village.random.Below(180)) + "." + std::to_string(year)},
                 {"DDO", date},
                 {"DOP", "Podział działki "_pl + division->first},
                 {"DOR", "de"}});
        }
        // Runs for each part, new document or not, and needs the parcel's object to be drawn
        // already.
        village.job.Relate("Dokumenty obiektów"_pl, parcel.object, division->second);
    }
}

// Somebody is surveying a new house just now.
void DrawJobArea(Village& village)
{
    // Takes the first building plot. Plots are a matter of chance, so a village may have none and
    // then gets no job area.
    const auto parcel = std::ranges::find(village.parcels, Use::BuildingPlot, &Parcel::use);
    if (parcel == village.parcels.end())
        return;
    const Block& ground = parcel->ground;
    constexpr double margin = 6;
    const double west = ground.west / 100.0 - margin, east = ground.east / 100.0 + margin;
    const double south = ground.south / 100.0 - margin, north = ground.north / 100.0 + margin;
    std::vector<JobBuilder::PointIndex> outline;
    // Round the plot from the south-west corner, 6 m outside its boundary on each side.
    for (const auto& [along, across] : {std::pair{west, south}, {east, south}, {east, north}, {west, north}})
        outline.push_back(village.job.AddCorner(village.land.Place(along, across)));
    village.job.AddArea("GOSRBG", outline, {{"KRG.n", "GK.6640." + std::to_string(214 + village.number) + ".2026"}});
}

} // namespace

void DrawRecords(Village& village)
{
    DrawControlPoints(village);
    DrawNames(village);
    DrawDocuments(village);
    DrawJobArea(village);
}
