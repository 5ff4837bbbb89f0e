// Divides the land between the streets into parcels, and draws them with their boundary points.
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "village.h"

#include <algorithm>

namespace {

// Cuts the land around the streets into numbered rectangles, in whole centimetres, and leaves
// their corners in village.boundaries, where later cuts look for points to fall on. Farms, estates
// and the centre come first, then the roads, then fields, meadows and the stream, so the order of
// the steps decides who adapts to whom. The outlying strips are a second call, which starts from
// the precinct that the first one stored. Parcels, boundaries and random numbers belong to the
// village; a planner itself keeps just the last parcel number.
struct Widths
{
    // In metres, while the stretches to be cut are in centimetres. They steer the number of pieces
    // and do not bound the result.
    double least, most;
};

class Planner
{
public:
    // Goes on from the number of parcels. NumberParts takes numbers back, so the last number given
    // is at most that count, and a second planner cannot repeat one.
    explicit Planner(Village& village)
        : village_(village), random_(village.random), lastNumber_(static_cast<int>(village.parcels.size()))
    {
    }

    void AddVillage();
    void AddOutlyingFields();

private:
    // Cuts a stretch into pieces of such widths. `snap` may move a cut to where one lies already.
    template <typename Snap>
    std::vector<int> Cuts(int from, int to, Widths widths, Snap snap);

    // The reference points into the vector of parcels and holds only until the next Add.
    Parcel& Add(const Block& ground, Use use, Side front, std::size_t street);
    std::string NextNumber() { return std::to_string(++lastNumber_); }
    void NumberParts(std::size_t first);

    void AddBends(const Block& strip, bool isAlongVillage, double spacing);
    void AddRoads();
    void AddEstate(const Block& ground, std::size_t westStreet, std::size_t eastStreet, bool isNorth);
    void AddFarms(const Block& ground, bool isNorth);
    void AddCentre(const Block& ground, std::size_t westStreet, std::size_t eastStreet);
    void AddFields(const Block& ground, Side front, std::size_t street, Widths widths, Use use);
    void AddStrips(const Block& ground, Side front);

    Village& village_;
    // Shared with the rest of the village: a draw added, dropped or moved here changes all that is
    // drawn after it from the same seed.
    Random& random_;
    int lastNumber_; // of the parcels
};

// Spreads the cuts evenly, shifts each inner one by a random stray and then lets `snap` have the
// last word. The result holds both ends, so n cuts make n - 1 pieces and there is at least one
// piece.
template <typename Snap>
std::vector<int> Planner::Cuts(int from, int to, Widths widths, Snap snap)
{
    const double mean = (widths.least + widths.most) / 2, length = (to - from) / 100.0;
    // Rounded to the nearest count: 100 m at {20, 27} gives 100 / 23.5 = 4.26, so 4 pieces of
    // about 25 m. A stretch of 30 m stays one piece, though that is wider than `most`.
    const int count = std::max(1, static_cast<int>(length / mean + 0.5));
    // A quarter of the range, because two neighbouring cuts may stray towards each other. At {20,
    // 27} it is 1.75 m, so pieces of 25 m end up between 21.5 and 28.5 m before snapping.
    const double stray = (widths.most - widths.least) / 4;
    std::vector<int> cuts = {from};
    for (int i = 1; i < count; ++i)
        cuts.push_back(snap(from + Centimetres(length * i / count + random_.Between(-stray, stray))));
    // The ends are not snapped, so the pieces fill the stretch exactly.
    cuts.push_back(to);
    return cuts;
}

// The corners are recorded at once, which lets the next call of Cuts snap to them.
Parcel& Planner::Add(const Block& ground, Use use, Side front, std::size_t street)
{
    village_.boundaries.AddCorners(ground);
    return village_.parcels.emplace_back(Parcel{ground, use, NextNumber(), front, static_cast<int>(street)});
}

// Parcels since `first` came from one that was divided: they keep its number and count its parts.
void Planner::NumberParts(std::size_t first)
{
    // Works on the tail of the list, so it must be called right after the last part is added. The
    // first part must still have a plain number.
    std::vector<Parcel>& parcels = village_.parcels;
    const std::string whole = parcels[first].number;
    // Takes back the numbers the other parts had used: 12, 13 and 14 become 12/1, 12/2 and 12/3,
    // and the next parcel is 13.
    lastNumber_ = static_cast<int>(qv::LeadingInteger(whole));
    for (std::size_t i = first; i < parcels.size(); ++i)
        parcels[i].number = whole + "/" + std::to_string(i - first + 1);
}

// Corners on both sides of a narrow strip, so that its boundary follows its turns.
void Planner::AddBends(const Block& strip, bool isAlongVillage, double spacing)
{
    // The strip runs from `begin` to `end`, west to east or south to north. Its two long sides are
    // the lines held fixed below.
    const int begin = isAlongVillage ? strip.west : strip.south, end = isAlongVillage ? strip.east : strip.north;
    for (const bool isLow : {true, false}) {
        const int line = isAlongVillage ? (isLow ? strip.south : strip.north) : (isLow ? strip.west : strip.east);
        // Each side gets cuts of its own, so the bends need not face each other. For a spacing of
        // 45 the widths are 36 to 54 m and the stray is 4.5 m. Snapping takes over corners that
        // parcels beside the strip have already left.
        for (const int place : Cuts(begin, end, {spacing * 0.8, spacing * 1.2}, [&](int place) {
                 return isAlongVillage ? village_.boundaries.SnapAlong(place, line)
                                       : village_.boundaries.SnapAcross(line, place);
             }))
            village_.boundaries.AddCorner(isAlongVillage ? Spot{place, line} : Spot{line, place});
    }
}

void Planner::AddRoads()
{
    for (std::size_t i = 0; i < village_.streets.size(); ++i) {
        const Street& street = village_.streets[i];
        const int low = Centimetres(street.axis - street.halfParcel),
                  high = Centimetres(street.axis + street.halfParcel);
        // A street may run towards smaller coordinates, as those south of the main road do, but a
        // block needs its lower edge first.
        const int begin = Centimetres(std::min(street.begin, street.end)),
                  end = Centimetres(std::max(street.begin, street.end));
        // A block lists west, east, south, north. A side street therefore has its width in the
        // first pair, any other street in the second.
        const Block ground = street.isSide ? Block{low, high, begin, end} : Block{begin, end, low, high};
        Add(ground, Use::Road, Side::South, i);
        AddBends(ground, !street.isSide, 45);
    }
}

// Houses along the main road, and behind them two rows, back to back, at the side streets.
void Planner::AddEstate(const Block& ground, std::size_t westStreet, std::size_t eastStreet, bool isNorth)
{
    // One depth for the whole front row, so that its back is a straight line from which the rows
    // behind can start.
    const int depth = Centimetres(random_.Between(38, 46));
    const auto houseOrPlot = [this] { return random_.Chance(0.9) ? Use::House : Use::BuildingPlot; };
    const auto anywhere = [](int place) { return place; };

    const int rowsEnd = isNorth ? ground.south + depth : ground.north - depth;
    const Block front = isNorth ? Block{ground.west, ground.east, ground.south, rowsEnd}
                                : Block{ground.west, ground.east, rowsEnd, ground.north};
    // Nothing to meet yet along the main road: the roads are added later and adapt to these cuts.
    const std::vector<int> cuts = Cuts(ground.west, ground.east, {20, 27}, anywhere);
    std::size_t first = village_.parcels.size();
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i)
        Add({cuts[i], cuts[i + 1], front.south, front.north}, houseOrPlot(), isNorth ? Side::South : Side::North, 0);
    // Half of the front rows count as one divided parcel; the others keep a number for each house.
    if (random_.Chance(0.5))
        NumberParts(first);

    const Block rows = isNorth ? Block{ground.west, ground.east, rowsEnd, ground.north}
                               : Block{ground.west, ground.east, ground.south, rowsEnd};
    // The line between the two rows, within 4 m of the centre. It may move to a corner that the
    // front row has left on `rowsEnd`, which is why that row must be added first.
    const int middle =
        village_.boundaries.SnapAlong((rows.west + rows.east) / 2 + Centimetres(random_.Between(-4, 4)), rowsEnd);
    for (const bool isWest : {true, false}) {
        // The west row goes first and leaves its corners on the middle line, where the cuts of the
        // east row can then snap to them.
        const std::vector<int> rowCuts = Cuts(rows.south, rows.north, {20, 29},
                                              [&](int place) { return village_.boundaries.SnapAcross(middle, place); });
        first = village_.parcels.size();
        for (std::size_t i = 0; i + 1 < rowCuts.size(); ++i) {
            const Block ground = isWest ? Block{rows.west, middle, rowCuts[i], rowCuts[i + 1]}
                                        : Block{middle, rows.east, rowCuts[i], rowCuts[i + 1]};
            Add(ground, houseOrPlot(), isWest ? Side::West : Side::East, isWest ? westStreet : eastStreet);
        }
        // Without a draw, unlike the front row: each of the two rows is the division of one
        // parcel.
        NumberParts(first);
    }
}

// Long strips with the farmstead at the main road.
void Planner::AddFarms(const Block& ground, bool isNorth)
{
    const std::vector<int> cuts = Cuts(ground.west, ground.east, {21, 37}, [](int place) { return place; });
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
        const int front = isNorth ? ground.south : ground.north;
        // The yard reaches 56 to 76 m from the main road, northwards or southwards.
        const int wish = front + (isNorth ? 1 : -1) * Centimetres(random_.Between(56, 76));
        // Looks on the west edge of the strip, where the yard before it has left its back corner.
        // Yards of nearly the same depth so get one common line.
        const int yardEnd = village_.boundaries.SnapAcross(cuts[i], wish);
        const Block yard{cuts[i], cuts[i + 1], isNorth ? front : yardEnd, isNorth ? yardEnd : front};
        // Recorded even if the strip stays whole, since the next strip looks for the corner on its
        // own west edge.
        village_.boundaries.AddCorners(yard);
        const Side side = isNorth ? Side::South : Side::North;
        const std::size_t first = village_.parcels.size();
        // Only strips north of the main road are divided, because their far end lies at the back
        // road, the last street. For the others the test stops before the draw.
        if (isNorth && random_.Chance(0.35)) {
            Add(yard, Use::Farm, side, 0);
            Add({yard.west, yard.east, yardEnd, ground.north}, random_.Chance(0.3) ? Use::Orchard : Use::Field,
                Side::North, village_.streets.size() - 1);
            NumberParts(first);
        } else {
            // The strip stays one parcel and just remembers the depth of its yard in centimetres,
            // which Homestead turns into a block.
            Add({yard.west, yard.east, ground.south, ground.north}, Use::Farm, side, 0).yard =
                std::abs(yardEnd - front);
        }
    }
}

// Church, school and shop.
void Planner::AddCentre(const Block& ground, std::size_t westStreet, std::size_t eastStreet)
{
    // Three columns between two side streets: church, school and shop, each with other uses behind
    // it. The school takes the width that is left. Each draw has its own statement, which fixes
    // the order of the draws.
    const int churchEast = ground.west + Centimetres(random_.Between(52, 60));
    const int shopWest = ground.east - Centimetres(random_.Between(38, 44));
    const int churchBack = ground.north - Centimetres(random_.Between(72, 80));
    const int schoolBack = ground.north - Centimetres(random_.Between(86, 96));
    const int shopBack = ground.north - Centimetres(random_.Between(40, 46));
    // Measured from the back of the shop, so the fire station ends 74 to 86 m from the main road.
    // The two houses halve what remains to the south.
    const int stationBack = shopBack - Centimetres(random_.Between(34, 40));
    Add({ground.west, churchEast, churchBack, ground.north}, Use::Church, Side::North, 0);
    Add({ground.west, churchEast, ground.south, churchBack}, Use::Cemetery, Side::West, westStreet);
    Add({churchEast, shopWest, schoolBack, ground.north}, Use::School, Side::North, 0);
    Add({churchEast, shopWest, ground.south, schoolBack}, Use::Park, Side::South, 0);
    Add({shopWest, ground.east, shopBack, ground.north}, Use::Shop, Side::North, 0);
    Add({shopWest, ground.east, stationBack, shopBack}, Use::FireStation, Side::East, eastStreet);
    const std::size_t first = village_.parcels.size();
    const int middle = (ground.south + stationBack) / 2;
    Add({shopWest, ground.east, middle, stationBack}, Use::House, Side::East, eastStreet);
    Add({shopWest, ground.east, ground.south, middle}, Use::House, Side::East, eastStreet);
    NumberParts(first);
}

void Planner::AddFields(const Block& ground, Side front, std::size_t street, Widths widths, Use use)
{
    // The edge at the front, where a road or the village's parcels have already left corners for
    // the cuts to snap to.
    const int shared = front == Side::North ? ground.north : ground.south;
    const std::vector<int> cuts =
        Cuts(ground.west, ground.east, widths, [&](int place) { return village_.boundaries.SnapAlong(place, shared); });
    static const std::string soils[] = {"II", "IIIa", "IIIb", "IVa", "IVb", "V"};
    static const std::string grassSoils[] = {"III", "IV", "V"};
    const auto newSoil = [&] { return use == Use::Meadow ? random_.Of(grassSoils) : random_.Of(soils); };
    std::string soil = newSoil();
    // Soil runs on from field to field: each has a chance of 0.3 to draw again, and the draw may
    // give the same class.
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
        Parcel& parcel = Add({cuts[i], cuts[i + 1], ground.south, ground.north}, use, front, street);
        if (random_.Chance(0.3))
            soil = newSoil();
        parcel.soil = soil;
    }
}

void Planner::AddVillage()
{
    // Indices of the side streets on either side of the main road. The code needs at least one to
    // the north and two to the south, each list in order from west to east, since neighbours in it
    // bound a block.
    std::vector<std::size_t> north, south;
    for (std::size_t i = 0; i < village_.streets.size(); ++i)
        if (village_.streets[i].isSide)
            (village_.streets[i].end > 0 ? north : south).push_back(i);
    // The boundary of a street's own parcel: -1 gives its west edge, 1 its east edge.
    const auto edge = [this](std::size_t street, double sign) {
        return Centimetres(village_.streets[street].axis + sign * village_.streets[street].halfParcel);
    };
    const int end = Centimetres(village_.length), mainEdge = Centimetres(village_.streets.front().halfParcel);
    // Leaves 8 m for the back road. AddRoads takes the width from that street's halfParcel, so the
    // two have to agree.
    const int backSouth = Centimetres(backRoadAcross - 4), backNorth = Centimetres(backRoadAcross + 4);
    const int meadows = Centimetres(meadowAcross);
    const std::size_t backRoad = village_.streets.size() - 1;

    AddFarms({0, edge(north.front(), -1), mainEdge, backSouth}, true);
    for (std::size_t i = 0; i + 1 < north.size(); ++i)
        AddEstate({edge(north[i], 1), edge(north[i + 1], -1), mainEdge, backSouth}, north[i], north[i + 1], true);
    AddFarms({edge(north.back(), 1), end, mainEdge, backSouth}, true);

    AddFarms({0, edge(south.front(), -1), meadows, -mainEdge}, false);
    // One gap fewer than in the north, because the last one is kept for the centre. With four
    // streets, estates fill the first two gaps.
    for (std::size_t i = 0; i + 2 < south.size(); ++i)
        AddEstate({edge(south[i], 1), edge(south[i + 1], -1), meadows, -mainEdge}, south[i], south[i + 1], false);
    AddCentre({edge(south[south.size() - 2], 1), edge(south.back(), -1), meadows, -mainEdge}, south[south.size() - 2],
              south.back());
    AddFarms({edge(south.back(), 1), end, meadows, -mainEdge}, false);

    // Where the stream meets a street, no bend of the street may lie a step beside the bank.
    const int bridgeWest = edge(south.back(), -1), bridgeEast = edge(south.back(), 1);
    village_.boundaries.AddCorners({bridgeWest, bridgeEast, Centimetres(southBank), Centimetres(northBank)});
    // After the houses and farms, whose corners the bends take over, and before the fields, which
    // snap to the bends.
    AddRoads();
    AddFields({0, end - 12000, backNorth, Centimetres(fieldsEnd)}, Side::South, backRoad, {22, 42}, Use::Field);
    // The easternmost 120 m are forest, in wider pieces than the fields.
    AddFields({end - 12000, end, backNorth, Centimetres(fieldsEnd)}, Side::South, backRoad, {50, 90}, Use::Forest);
    // Only the last southern street cuts through these strips; the land south of the meadow line
    // is otherwise unbroken.
    for (const auto& [west, east] : {std::pair{0, bridgeWest}, std::pair{bridgeEast, end}}) {
        AddFields({west, east, Centimetres(northBank), meadows}, Side::North, south.back(), {26, 48}, Use::Meadow);
        const Block stream{west, east, Centimetres(southBank), Centimetres(northBank)};
        AddFields({west, east, Centimetres(southEnd), stream.south}, Side::South, south.back(), {28, 54}, Use::Field);
        // After the meadows and fields, which have by now left corners on both banks for the bends
        // to snap to.
        Add(stream, Use::Stream, Side::North, south.back());
        AddBends(stream, true, 17);
    }
}

// Fields that go on where those before them end, so that both have the same corners.
void Planner::AddStrips(const Block& ground, Side front)
{
    const int shared = front == Side::North ? ground.north : ground.south;
    const int least = Centimetres(22), most = Centimetres(60);
    std::vector<int> cuts = {ground.west};
    // Takes over corners in order from west to east and skips those that would leave less than 22
    // m on either side. With corners at 10, 30 and 95 m, it skips 10 and takes 30. The step to 95
    // is over 60 m, so it stops there.
    for (const int corner : village_.boundaries.CornersAlong(shared, ground.west, ground.east))
        if (corner - cuts.back() >= least && ground.east - corner >= least) {
            if (corner - cuts.back() > most)
                break;
            cuts.push_back(corner);
        }
    // Cuts the rest afresh, from the last corner taken to the east end.
    const std::vector<int> rest = Cuts(cuts.back(), ground.east, {26, 38},
                                       [&](int place) { return village_.boundaries.SnapAlong(place, shared); });
    // The first cut of the rest is already the last one in the list; twice would make a strip
    // without width.
    cuts.insert(cuts.end(), rest.begin() + 1, rest.end());
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
        const Block strip{cuts[i], cuts[i + 1], ground.south, ground.north};
        Parcel& parcel = Add(strip, Use::Field, front, village_.streets.size() - 1);
        // Changes after every twelve strips, without a draw: 0 to 11 are IVa, 12 to 23 IIIb, then
        // IVa again.
        parcel.soil = i / 12 % 2 == 0 ? "IVa" : "IIIb";
        parcel.isOutlying = true;
    }
}

void Planner::AddOutlyingFields()
{
    // A copy, so the old bounds stay at hand while the fields grow around them.
    const Block village = village_.precinct;
    const int outskirts = Centimetres(1050), depth = Centimetres(152);
    constexpr int rows = 7;
    const Block all{village.west - outskirts, village.east + outskirts, village.south - rows * depth,
                    village.north + rows * depth};
    // First the land west and east of the village, in bands from south to north. Each band takes
    // its cuts from the one below it.
    for (const bool isWest : {true, false}) {
        const int line = isWest ? village.west : village.east;
        const std::vector<int> cuts = Cuts(village.south, village.north, {150, 186},
                                           [&](int place) { return village_.boundaries.SnapAcross(line, place); });
        for (std::size_t i = 0; i + 1 < cuts.size(); ++i)
            AddStrips({isWest ? all.west : line, isWest ? line : all.east, cuts[i], cuts[i + 1]}, Side::South);
    }
    // From the village outwards, since each row shares the edge nearer the village with what is
    // already there. The full width includes the bands at the sides.
    for (int row = 0; row < rows; ++row) {
        const int north = village.north + row * depth, south = village.south - row * depth;
        AddStrips({all.west, all.east, north, north + depth}, Side::South);
        AddStrips({all.west, all.east, south - depth, south}, Side::North);
    }
    // Last, so that the precinct covers the fields just added.
    village_.precinct = all;
}

} // namespace

// Turns the list so that it begins at the front. The first two corners are the ends of the front
// side as long as Side counts South, East, North, West from 0.
std::array<Spot, 4> CornersFrom(Side front, const Block& block)
{
    const std::array<Spot, 4> fromSouth = {Spot{block.west, block.south}, Spot{block.east, block.south},
                                           Spot{block.east, block.north}, Spot{block.west, block.north}};
    std::array<Spot, 4> corners;
    for (std::size_t i = 0; i < corners.size(); ++i)
        corners[i] = fromSouth[(i + static_cast<std::size_t>(front)) % corners.size()];
    return corners;
}

// A yard of 0 means that the whole ground is the homestead. Otherwise the block is cut off at that
// depth from the front: with a southern edge at 500 and a yard of 6000, the northern one becomes
// 6500. Any front but South is measured from the north.
Block Parcel::Homestead() const
{
    Block block = ground;
    if (yard != 0)
        (front == Side::South ? block.north : block.south) =
            front == Side::South ? block.south + yard : block.north - yard;
    return block;
}

void PlanParcels(Village& village)
{
    village.precinct = {0, Centimetres(village.length), Centimetres(southEnd), Centimetres(fieldsEnd)};
    Planner(village).AddVillage();
}

void PlanOutlyingFields(Village& village)
{
    // Needs PlanParcels before it, for the precinct and for the corners at the village's edge.
    Planner(village).AddOutlyingFields();
}
