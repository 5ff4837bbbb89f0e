/*
 * Runs the geometry code on small figures whose lengths, areas and positions can be worked out by
 * hand, and compares the results. Some tests build vertex lists or primitives directly; those on
 * the fixture put corners into its database first and refer to them by handle. Vertices name
 * points by index, so the order in which corners are added decides what a list such as "4 5 6 7"
 * means. Measures are read either as attributes of stored objects, which must follow each change
 * of a point or of the job, or from functions that take an object not stored at all.
 */
#include "core/database/geometry.h"
#include "core/editing/vertexlists.h"
#include "databasefixture.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "vertextext.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Text that is no number gives -1, so a missing measure fails a greater-than check instead of
// stopping the test.
double Value(const MapObject& object, std::string_view field)
{
    return qv::ParseReal(object.ValueOf(field)).value_or(-1);
}

} // namespace

TEST(VertexLists, ReversingKeepsTheMeaningOfTheMarks)
{
    // A mark that speaks of a stretch moves to the stretch's new start: "0*" becomes "1*", and the
    // three-point arc 2, 3, 4 starts at 4. Ring marks + and - stay at the head of their ring. With
    // two edges each is turned in itself, so the shared vertex "2ab" is written twice, as 2a and
    // 2b, and joined again on the way back.
    for (const auto& [list, reversed] : {std::pair("0* 1 2 3", "3 2 1* 0"),
                                         {"0 1 2( 3 4", "4( 3 2 1 0"},
                                         {"0+ 1 2 0 5- 6 7 5", "5- 7 6 5 0+ 2 1 0"},
                                         {"0a 1a 2ab 3b 4b", "2a 1a 0a 4b 3b 2b"},
                                         {"0a 1 2b", "2b 1 0a"}}) {
        // Both directions are checked, since reversing twice must give the first list again.
        EXPECT_EQ(TextOf(qv::Reversed(VerticesOf(list))), reversed);
        EXPECT_EQ(TextOf(qv::Reversed(VerticesOf(reversed))), list);
    }
}

TEST(OwnPrimitives, BulgesBecomeArcs)
{
    CPrimObjPolyline line;
    line.kind = PrimitiveKind::BulgedPolyline;
    line.vertices.resize(3);
    line.vertices[1].y = 10;
    line.vertices[2].y = 20;
    // A bulge is the tangent of a quarter of the arc's angle, so 1 means 180 degrees. From (0, 10)
    // to (0, 20) the radius is 5 and the middle of the arc lies at height 15.
    line.vertices[1].bulge = 1; // half a circle
    line.vertices[2].bulge = 1; // nothing follows
    const QvPoints3 points = PolylinePrimToPoints(line);
    // Three vertices and one added arc middle; the bulge of the last vertex adds nothing.
    ASSERT_EQ(points.size(), 4u);
    EXPECT_EQ(points[1].flags, VertexFlags(VertexFlag::ArcStart));
    // The absolute value leaves open to which side the arc swings.
    EXPECT_NEAR(std::abs(points[2].x), 5, 1e-9);
    EXPECT_NEAR(points[2].y, 15, 1e-9);
    // The same bulges count for nothing once the kind is a plain polyline.
    line.kind = PrimitiveKind::Polyline;
    EXPECT_EQ(PolylinePrimToPoints(line).size(), 3u);
}

TEST_F(DatabaseTest, ContoursOfAnAreaAreSortedByWhatLiesInWhat)
{
    // Three squares inside each other, and one beside them.
    for (const double size : {1.0, 2.0, 3.0}) {
        // The squares get the indexes 0 to 3, 4 to 7 and 8 to 11 from the inside outwards; the
        // figure beside them gets 12 to 14.
        AddCorner(10 - size, 10 - size);
        AddCorner(10 - size, 10 + size);
        AddCorner(10 + size, 10 + size);
        AddCorner(10 + size, 10 - size);
    }
    for (const CQvPoint2 corner : {CQvPoint2{50, 0}, {50, 9}, {59, 9}})
        AddCorner(corner.x, corner.y);
    // Outlines are marked + and holes -, alternating with depth: 8+, 4- and 0+ for the nested
    // squares. Open rings are closed, and repeats at the closing point go while the double 7
    // stays. A ring reached by a bridge, 6 to 0 and back, is cut out, and one that passes point 2
    // twice is split there. "4 5 4" encloses nothing and stays as it is.
    for (const auto& [list, normalized] :
         {std::pair("4 5 6 7 4", "4+ 5 6 7 4"),
          {"4 5 6 7", "4+ 5 6 7 4"},
          {"4 4 5 6 7 7 4 4", "4+ 5 6 7 7 4"},
          {"0+ 1 2 3 0 4 5 6 7 4 8 9 10 11 8 12 13 14 12", "8+ 9 10 11 8 4- 5 6 7 4 0+ 1 2 3 0 12+ 13 14 12"},
          {"4 5 6 0 1 2 0 6 7 4", "4+ 5 6 7 4 0- 1 2 0"},
          {"0 1 2 3 4 2 5 0", "2+ 3 4 2 0+ 1 2 5 0"},
          {"4 5 4", "4 5 4"}})
        EXPECT_EQ(TextOf(qv::NormalizedRings(database, VerticesOf(list))), normalized) << list;
}

TEST_F(DatabaseTest, MeasuresFollowTheGeometry)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(10, 10), d = AddCorner(10, 0);
    const OBJHANDLE parcel = database.AddObject(Shape("PARCEL", {a, b, c, d, a}));
    const OBJHANDLE fence = database.AddObject(Shape("FENCE", {a, b, c}));
    EXPECT_EQ(Get(parcel).ValueOf("_area"), "100");
    EXPECT_EQ(Get(fence).ValueOf("_length"), "20");
    // Moving the shared corner must renew both users: the parcel becomes a trapezoid, (10 + 20) /
    // 2 * 10 = 150, and the fence 10 + 20 = 30.
    EXPECT_FALSE(database.MovePoint(c, {20, 10}).IsError());
    EXPECT_EQ(Get(parcel).ValueOf("_area"), "150");
    EXPECT_EQ(Get(fence).ValueOf("_length"), "30");
    {
        // The points go first and in their old order, so that the indexes in the new shape fit the
        // second database as well. Loading has to measure the parcel too.
        std::vector<MapObject> file;
        for (const OBJHANDLE point : {a, b, c, d})
            file.push_back(Get(point));
        file.push_back(Shape("PARCEL", {a, b, c, d, a}));
        CGDatabase other(*codes);
        ASSERT_FALSE(other.Load({}, file).IsError());
        EXPECT_EQ(other.GetObjectByHandle({ObjectKind::Area, 0})->ValueOf("_area"), "150");
    }
    // Half a circle between the second and the last corner.
    MapObject round = Get(parcel);
    // The arc runs from b through c to d and swings outside the straight edges, hence more than
    // 150.
    round.EditParts().visible[1].flags = VertexFlag::ArcStart;
    EXPECT_FALSE(database.CommitObjectChange(round).IsError());
    EXPECT_GT(Value(Get(parcel), "_area"), 150);
    EXPECT_EQ(Get(parcel).ValueOf("_area"), Get(parcel).ValueOf("_geodesy_area"));
}

// An import of a village takes another road into the job than a single object.
TEST_F(DatabaseTest, ThousandsOfNewObjectsAreMeasuredInTheSystemOfTheJob)
{
    JobData job;
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    database.SetJob(job);
    constexpr int many = 10'100;
    std::vector<MapObject> objects;
    // Pairs of points 100 m apart, one pair per 100 m; the ring 0, 1, 3, 2 therefore walks round a
    // square without crossing itself.
    for (int i = 0; i < many; ++i)
        objects.emplace_back(Code("CORNER"), CQvPoint2{5'700'000. + 100 * (i / 2), 6'500'000. + 100 * (i % 2)});
    const auto corner = [](std::uint32_t index) { return OBJHANDLE(ObjectKind::Point, index); };
    const MapObject parcel = Shape("PARCEL", {corner(0), corner(1), corner(3), corner(2), corner(0)});
    objects.push_back(parcel);
    ASSERT_TRUE(database.AddObjects(std::move(objects), [] { return true; }));
    const MapObject& among = Get({ObjectKind::Area, 0});
    const MapObject& alone = Get(database.AddObject(parcel));
    // In this coordinate system the plain area and the geodetic one differ, so equal values would
    // mean that the job's system was not used.
    EXPECT_NE(among.ValueOf("_area"), among.ValueOf("_geodesy_area"));
    EXPECT_EQ(among.ValueOf("_geodesy_area"), alone.ValueOf("_geodesy_area"));
}

TEST(Points, KnowTheirBaseCadastralSheet)
{
    const auto codes = LoadSmallRegister(R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Points,POINTS,2,Points
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_s.Jednostka_segregująca.n,73,1,8,0,0,Sheet
KOD=101,STONE,Stone,1,0,,255,0,0
)"_pl);
    CGDatabase database(*codes);
    JobData job;
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    database.SetJob(job);
    const auto sheet = [&](OBJHANDLE point) {
        return database.GetObjectByHandle(point)->ValueOf("_s.Jednostka_segregująca.n"_pl);
    };
    MapObject stone(*codes->GetCodeByName("STONE"));
    stone.position = {5789123.4, 6512345.6};
    const OBJHANDLE point = database.AddObject(stone);
    // Sheets are 5 km high in this system: (5789123.4 - 4920000) / 5000 is 173.8, so band 173. It
    // ends at 5790000, and the move by 1000 m lands in 174.
    EXPECT_EQ(sheet(point), "6.173.22");
    EXPECT_FALSE(database.MovePoint(point, {5790123.4, 6512345.6}).IsError());
    EXPECT_EQ(sheet(point), "6.174.22");

    // Without a coordinate system no sheet can be told, so the field stays empty until the job
    // gets one. Setting the job must then reach points already loaded.
    job.ucs = CQvUcs();
    ASSERT_FALSE(database.Load(job, {stone}).IsError());
    const OBJHANDLE loaded(ObjectKind::Point, 0);
    EXPECT_EQ(sheet(loaded), "");
    job.ucs = CQvUcs::GetQvUcs("2000_18").value;
    database.SetJob(job);
    EXPECT_EQ(sheet(loaded), "6.173.22");
}

TEST_F(DatabaseTest, ThePermissibleAreaDifferenceNeedsSurveyedPoints)
{
    std::vector<OBJHANDLE> stones;
    for (const CQvPoint2 at : {CQvPoint2{0, 0}, {0, 40}, {30, 40}, {30, 0}}) {
        MapObject stone(Code("STONE"), at);
        Set(stone, "BLP", "1");
        stones.push_back(database.AddObject(stone));
    }
    const MapObject parcel = Shape("PARCEL", {stones[0], stones[1], stones[2], stones[3], stones[0]});
    const qv::Result<double> fine = GetDpMaxAreaObj(database, parcel);
    EXPECT_FALSE(fine.IsError());
    // The parcel itself stays untouched; the larger difference comes in through the points it
    // refers to.
    for (const OBJHANDLE stone : stones) {
        MapObject rough = Get(stone);
        Set(rough, "BLP", "2");
        ASSERT_FALSE(database.CommitObjectChange(rough).IsError());
    }
    EXPECT_GT(GetDpMaxAreaObj(database, parcel).value, fine.value);
    const OBJHANDLE corner = AddCorner(0, 0);
    // One CORNER in the ring, though it lies where a STONE does, is enough for the error.
    EXPECT_EQ(GetDpMaxAreaObj(database, Shape("PARCEL", {corner, stones[1], stones[2], corner})).error.GetCode(), -1);
}

TEST_F(DatabaseTest, ALineWithTwoEdgesIsAsLongAsItsAxis)
{
    // A road, ten metres wide and a hundred long, with a slanting end.
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 100), c = AddCorner(10, 104), d = AddCorner(10, 0);
    MapObject road = Shape("FENCE", {a, b, c, d});
    // The first edge runs up from a to b and the second comes back from c to d, so the four points
    // in order also go round the outline.
    for (std::size_t i = 0; i < 4; ++i)
        road.EditParts().visible[i].flags = i < 2 ? VertexFlag::FirstEdge : VertexFlag::SecondEdge;
    // The edges are 100 and 104 long, which makes 102 on average, and 102 * 10 gives the area of
    // 1020.
    EXPECT_NEAR(GetObjectLength(database, road).value, 102, 0.01);
    EXPECT_NEAR(GetOutlineArea(database, road).value, 1020, 0.01);
    EXPECT_NEAR(GetLabelPoint(database, road).position.y, 52, 2);

    const OBJHANDLE corner = AddCorner(10, 100);
    // For an area the length is the perimeter, 100 + 10 + 100 + 10.
    EXPECT_NEAR(GetObjectLength(database, Shape("PARCEL", {a, b, corner, d, a})).value, 220, 0.01) << "all around";
}

// A parcel of 50 by 100 metres, cut by the bend of a street. The widest ones turn by less than a degree.
TEST_F(DatabaseTest, TheAreaAtAWideBendIsExact)
{
    for (const double radius : {60.0, 400.0, 5'000.0, 60'000.0}) {
        // The chord is the parcel's side of 100, so half of it over the radius is the sine of half
        // the angle. The depth puts the middle point on the arc, inside the parcel.
        const double half = std::asin(50 / radius), depth = radius * (1 - std::cos(half));
        const OBJHANDLE a = AddCorner(0, 0), middle = AddCorner(depth, 50), b = AddCorner(0, 100),
                        c = AddCorner(50, 100), d = AddCorner(50, 0);
        MapObject parcel = Shape("PARCEL", {a, middle, b, c, d, a});
        parcel.EditParts().visible[0].flags |= VertexFlag::ArcStart;
        // The area between arc and chord. At a radius of 60000 the bend is 2 cm deep and still
        // cuts off about 1.39 square metres, far beyond the tolerance, so taking it as straight
        // would fail.
        const double cut = radius * radius * (half - std::sin(half) * std::cos(half));
        EXPECT_NEAR(GetObjectArea(database, parcel).value, 5000 - cut, 0.003) << radius;
    }
}

TEST_F(DatabaseTest, AnArcAtTheEndOfAnAreaClosesItsRing)
{
    // The arc starts at the third vertex and has one more behind it, so its end must be the first
    // vertex of the ring.
    const std::vector<CQvPoint3> half{{0, 0}, {0, 20}, {10, 20, VertexFlag::ArcStart}, {17.0710678, 7.0710678}};
    const QvPoints3 points = BuildArcPolyline(half, ObjectKind::Area, 30 * qv::Degree);
    EXPECT_GT(points.size(), 6u);
    // The closing point is not repeated at the end.
    EXPECT_NE(points.back(), points.front());
    // Behind the three leading vertices come the points put in along the arc, which carry the
    // OnArc mark, and the given fourth vertex, which must not.
    for (const CQvPoint3& point : std::span(points).subspan(3))
        EXPECT_EQ(point.flags.Has(VertexFlag::OnArc), point != half[3]);
}

TEST_F(DatabaseTest, FindsNeighboursAndTheNearestSegment)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(10, 10), d = AddCorner(10, 0);
    const OBJHANDLE fence = database.AddObject(Shape("FENCE", {a, b}));
    const OBJHANDLE other = database.AddObject(Shape("FENCE", {b, c}));
    const OBJHANDLE parcel = database.AddObject(Shape("PARCEL", {a, b, d, a}));
    const OBJHANDLE next = database.AddObject(Shape("PARCEL", {d, b, c, d}));
    // The other fence meets this one at its end b, and the parcel shares the segment from a to b.
    // The second parcel touches it in b alone and is not reported.
    EXPECT_THAT(FindConnectedObjects(database, Get(fence)), ElementsAre(other, parcel));
    ASSERT_FALSE(database.RemoveObject(next).IsError()); // it still holds its points
    // For an area a shared segment counts; the fence from b to c has just one point in common and
    // is left out.
    EXPECT_THAT(FindConnectedObjects(database, Get(parcel)), ElementsAre(fence, next));
    EXPECT_THAT(FindConnectedObjects(database, Get(c)), ElementsAre(other, next));
    // The place is 1 m from the segment a to b, so a reach of 2 finds it and 0.5 does not.
    const auto segment = FindNearestSegment(database, Get(parcel), {-1, 4}, 2);
    ASSERT_TRUE(segment);
    EXPECT_EQ(segment->from, a);
    EXPECT_EQ(segment->to, b);
    EXPECT_FALSE(FindNearestSegment(database, Get(parcel), {-1, 4}, 0.5));
    // Corner a is just 1.4 m away, but the foot of the perpendicular falls beyond the ends of both
    // segments there, and the slanting one is farther than 5.
    EXPECT_FALSE(FindNearestSegment(database, Get(parcel), {-1, -1}, 5));
}

TEST_F(DatabaseTest, PointsInOnePlaceMayBeTwoObjects)
{
    const OBJHANDLE stone = database.AddObject(MapObject(Code("STONE"), {10, 20}));
    const VERTSTC atStone{stone.Index(), {}};
    // Half a millionth of a metre still counts as the same place, two millionths do not.
    const VERTSTC corner{AddCorner(10, 20 + 5e-7).Index(), {}};
    const VERTSTC beside{AddCorner(10, 20 + 2e-6).Index(), {}};
    EXPECT_TRUE(ArePointsAtSamePosition(database, atStone, corner));
    EXPECT_FALSE(ArePointsAtSamePosition(database, atStone, beside));
    // An erased object takes no part, even though the vertex still carries its index.
    ASSERT_FALSE(database.EraseObject(stone).IsError());
    EXPECT_FALSE(ArePointsAtSamePosition(database, atStone, corner));
}
