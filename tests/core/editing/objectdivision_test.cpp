/*
 * Divides areas and lines along a drawn line and checks the parts by their areas or vertices. The
 * line grows through AddPoint, which may refuse a point; once IsLineComplete says yes, Cut splits
 * the part that the line goes through, and DropLine throws a line away. The cuts gather in the
 * ObjectDivision, while the divided object in the database stays as it is. MakeParts gives the
 * vertex lists of the parts, and qv::StoreDivision finally puts the parts into the database and
 * takes the divided object out.
 */
#include "../database/databasefixture.h"
#include "../database/vertextext.h"
#include "core/database/geometry.h"
#include "core/editing/objectdivision.h"
#include "core/editing/objectedit.h"
#include "qvcommon/text/numbers.h"

#include <gmock/gmock.h>
#include <random>

using qv::ObjectDivision;
using testing::ElementsAre;
using testing::HasSubstr;

// Vertices are written as text: a number is the index of a corner in the order of the AddCorner
// calls, + begins the outer ring, - a hole, * a gap and ( an arc. So "0+ 1 2 3 0" is the square of
// 10000 square metres, and "4- 5 6 7 4" takes 400 out of it.
class ObjectDivisionTest : public DatabaseTest
{
public:
    // A square of 100 m with a hole of 20 m in its middle.
    ObjectDivisionTest()
    {
        for (const CQvPoint2 at :
             {CQvPoint2{0, 0}, {0, 100}, {100, 100}, {100, 0}, {40, 40}, {40, 60}, {60, 60}, {60, 40}})
            AddCorner(at.x, at.y);
    }

    ObjectDivision Begin(std::string_view code, const std::string& vertices)
    {
        MapObject object(Code(code));
        object.EditParts().visible = VerticesOf(vertices);
        return {database, database.AddObject(std::move(object))};
    }

    // The first refusal, or an empty text when the line is taken whole.
    static std::string Draw(ObjectDivision& division, std::initializer_list<CQvPoint2> line)
    {
        // Points taken before the refusal stay in the line.
        for (const CQvPoint2& point : line)
            if (const CQvError refusal = division.AddPoint(point); refusal.IsError())
                return refusal.GetMessage();
        return "";
    }

    std::vector<MapObject> Parts(const ObjectDivision& division)
    {
        std::vector<MapObject> parts;
        // A cut may need a place where there is no point yet; the callback makes one in the
        // database. The parts themselves are not stored here.
        const auto lists =
            division.MakeParts([this](const CQvPoint2& place) { return database.AddVertexPoint(place); });
        for (const std::vector<VERTSTC>& list : lists.value()) {
            MapObject part(*Get(division.GetDivided()).code);
            part.EditParts().visible = list;
            parts.push_back(qv::Normalized(database, std::move(part)));
        }
        return parts;
    }

    std::vector<double> Areas(const ObjectDivision& division)
    {
        std::vector<double> areas;
        for (const MapObject& part : Parts(division))
            areas.push_back(GetObjectArea(database, part).value);
        return areas;
    }
};

TEST_F(ObjectDivisionTest, ALineFromBoundaryToBoundaryMakesTwoParts)
{
    // The first line cuts off the corner at (100, 0): 50 by 50 is 2500, and 7500 remain. Its bend
    // at (50, 50) is boundary from then on, so the second line can start there and divide the 7500
    // into 2500 and 5000.
    ObjectDivision division = Begin("PARCEL", "0+ 1 2 3 0");
    EXPECT_EQ(Draw(division, {{50, 0}}), "");
    EXPECT_FALSE(division.IsLineComplete());
    EXPECT_EQ(Draw(division, {{50, 50}, {100, 50}}), "");
    ASSERT_TRUE(division.IsLineComplete());
    EXPECT_FALSE(division.Cut().IsError());
    EXPECT_THAT(Areas(division), ElementsAre(7500, 2500));
    // The second line goes through one of the parts, from the first line on.
    EXPECT_EQ(Draw(division, {{50, 25}, {0, 25}}), "");
    division.DropLine();
    EXPECT_EQ(Draw(division, {{50, 50}, {0, 50}}), "");
    EXPECT_FALSE(division.Cut().IsError());
    EXPECT_THAT(Areas(division), testing::UnorderedElementsAre(2500, 2500, 5000));
    EXPECT_EQ(TextOf(Get(division.GetDivided()).Parts().visible), "0+ 1 2 3 0");
}

TEST_F(ObjectDivisionTest, HolesGoWithTheirPartOrBecomeItsBoundary)
{
    struct Case
    {
        std::initializer_list<CQvPoint2> line;
        std::vector<double> areas;
    };
    // The line at 20 passes below the hole: 2000, and 8000 less 400 is 7600. The line at 40 runs
    // along a side of the hole: 4000, and 6000 less 400 is 5600. The last two share the hole out
    // evenly, so both parts lose 200 of their 5000.
    for (const Case& c :
         {Case{{{0, 20}, {100, 20}}, {2000, 7600}}, Case{{{0, 40}, {40, 40}, {60, 40}, {100, 40}}, {4000, 5600}},
          Case{{{0, 0}, {40, 40}, {40, 60}, {60, 60}, {100, 100}}, {4800, 4800}},
          // From side to side, round the hole.
          Case{{{50, 0}, {50, 40}, {60, 40}, {60, 60}, {50, 60}, {50, 100}}, {4800, 4800}}}) {
        ObjectDivision division = Begin("PARCEL", "0+ 1 2 3 0 4- 5 6 7 4");
        EXPECT_EQ(Draw(division, c.line), "");
        const CQvError error = division.Cut();
        EXPECT_FALSE(error.IsError()) << error.GetMessage();
        EXPECT_THAT(Areas(division), testing::UnorderedElementsAreArray(c.areas));
        EXPECT_FALSE(database.EraseObject(division.GetDivided(), false).IsError());
    }
}

// Clicks a few centimetres from a corner, where sides of other parts are near, too.
TEST_F(ObjectDivisionTest, PointsNearACornerBendNoSide)
{
    ObjectDivision division = Begin("PARCEL", "0+ 1 2 3 0");
    for (const std::initializer_list<CQvPoint2> line :
         {std::initializer_list<CQvPoint2>{{0, 50}, {100, 50}}, {{0, 50.05}, {100, 80}}, {{0.05, 50.08}, {100, 70}}}) {
        EXPECT_EQ(Draw(division, line), "");
        EXPECT_FALSE(division.Cut().IsError());
    }
    double sum = 0;
    for (const MapObject& part : Parts(division)) {
        sum += GetObjectArea(database, part).value;
        // Compares places, not indexes, as two different points could lie on one spot.
        const auto isTwice = [&](const VERTSTC& a, const VERTSTC& b) {
            return ArePointsAtSamePosition(database, a, b);
        };
        EXPECT_EQ(std::ranges::adjacent_find(part.Parts().visible, isTwice), part.Parts().visible.end());
    }
    EXPECT_NEAR(sum, 10000, 1e-6);
}

TEST_F(ObjectDivisionTest, PointsThatDoNotFitAreRefused)
{
    struct Case
    {
        const char* vertices;
        std::initializer_list<CQvPoint2> line;
        const char* refusal;
    };
    constexpr const char* WithHole = "0+ 1 2 3 0 4- 5 6 7 4";
    // Corner 9 at (30, 50) is the middle point of the arc from 0 to 1, whose circle has its centre
    // at (-26.67, 50) and a radius of 56.67. At y = 25 it passes x = 24.19, the point that is
    // refused below for lying on an arc.
    constexpr const char* WithArc = "0+( 9 1 2 3 0"; // it bulges into the parcel
    AddCorner(0, 50);                                // 8
    AddCorner(30, 50);
    // In each case all points but the last are taken, and the refusal is known by a piece of its
    // message. The line from (5, 0) to (65, 100) stays clear of the chords 0 to 9 and 9 to 1, but
    // at y = 25 it is at x = 20 while the arc is at 24.19; so a crossing has to be sought on the
    // arc itself.
    for (const Case& c :
         {Case{WithHole, {{20, 20}}, "zbyt daleko"}, Case{WithHole, {{0, 50}, {100, 50}}, "krzy"},
          Case{WithHole, {{0, 0}, {0, 100}}, "kolejno"}, Case{WithHole, {{0, 0}, {20, 10}, {20, 10}}, "Powt"},
          Case{WithHole, {{0, 0}, {20, 10}, {30, 30}, {20, 10}}, "wybrany punkt"},
          Case{WithHole, {{0, 0}, {40, 40}, {30, 50}, {40, 60}}, "wybrany punkt"},
          Case{WithHole, {{0, 0}, {40, 40}, {40, 60}, {0, 0}}, "wybrany punkt"},
          Case{WithHole, {{40, 40}, {20, 45}, {20, 55}, {40, 40}}, "wybrany punkt"},
          Case{WithHole, {{0, 0}, {-20, 50}}, "poza obszarem"}, Case{"0+ 8 1 2 3 0", {{0, 0}, {0, 100}}, "po granicy"},
          Case{"0+( 1 2 3 0", {{0, 100}}, "uk"}, Case{WithArc, {{24.19, 25}}, "uk"},
          Case{WithArc, {{5, 0}, {65, 100}}, "krzy"}}) {
        ObjectDivision division = Begin("PARCEL", c.vertices);
        const QvPoints2 before = division.GetLine();
        EXPECT_THAT(Draw(division, c.line), HasSubstr(c.refusal));
        EXPECT_EQ(division.GetLine().size(), c.line.size() - 1);
        EXPECT_FALSE(division.IsLineComplete());
        EXPECT_TRUE(division.Cut().IsError());
        EXPECT_FALSE(database.EraseObject(division.GetDivided(), false).IsError());
    }
}

TEST_F(ObjectDivisionTest, ALineIsCutAtOnePoint)
{
    ObjectDivision division = Begin("FENCE", "0 1* 2 3");
    EXPECT_THAT(Draw(division, {{0, 0}}), HasSubstr("wybrany punkt"));
    EXPECT_EQ(Draw(division, {{0, 100}}), "");
    EXPECT_FALSE(division.Cut().IsError());
    const std::vector<MapObject> parts = Parts(division);
    ASSERT_EQ(parts.size(), 2u);
    // The gap belongs to the vertex where it begins. So it goes with corner 1 into the second
    // part, and the same corner at the end of the first part has no mark.
    EXPECT_EQ(TextOf(parts[0].Parts().visible), "0 1");
    EXPECT_EQ(TextOf(parts[1].Parts().visible), "1* 2 3");
    // In the middle of a gap both halves stay one.
    ObjectDivision gap = Begin("FENCE", "0 1* 2 3");
    EXPECT_EQ(Draw(gap, {{50, 100}}), "");
    EXPECT_FALSE(gap.Cut().IsError());
    EXPECT_TRUE(Parts(gap).at(1).Parts().visible.front().flags.Has(VertexFlag::Gap));
    // A file may hold marks that only areas have.
    ObjectDivision marked = Begin("FENCE", "0 1 2- 3");
    EXPECT_EQ(Draw(marked, {{100, 50}}), "");
    EXPECT_FALSE(marked.Cut().IsError());
    EXPECT_EQ(Parts(marked).size(), 2u);
    MapObject edged(Code("FENCE"));
    edged.EditParts().visible = VerticesOf("0a 1a");
    EXPECT_TRUE(ObjectDivision::CheckObject(edged).IsError());
}

TEST_F(ObjectDivisionTest, TheDividedObjectGoesWhenItsPartsCome)
{
    ObjectDivision division = Begin("PARCEL", "0+ 1 2 3 0");
    const OBJHANDLE divided = division.GetDivided();
    MapObject numbered = Get(divided);
    Set(numbered, "_number", "7");
    Set(numbered, "USE", "x");
    ASSERT_FALSE(database.CommitObjectChange(numbered).IsError());
    ASSERT_EQ(Draw(division, {{50, 0}, {50, 100}}), "");
    ASSERT_FALSE(division.Cut().IsError());
    std::vector<MapObject> parts;
    for (const MapObject& part : Parts(division))
        parts.push_back(qv::MakeDividedPart(database, Get(divided), part.Parts().visible));
    EXPECT_EQ(parts[0].ValueOf("_number"), "");
    EXPECT_EQ(parts[0].ValueOf("USE"), "x");
    EXPECT_EQ(qv::LeadingReal(parts[0].ValueOf("_area")), 5000) << "the record of a part shows it";

    std::vector<MapObject> broken = parts;
    // No point has the index 9999. The first part is sound, yet it must not stay behind when the
    // second is refused: the count remains 1 and the divided parcel active.
    broken[1].EditParts().visible[1].point = 9999;
    EXPECT_TRUE(qv::StoreDivision(database, divided, true, broken).IsError());
    EXPECT_TRUE(Get(divided).active);
    EXPECT_EQ(database.GetObjectsOfCode(Code("PARCEL")).size(), 1u);

    EXPECT_FALSE(qv::StoreDivision(database, divided, true, parts).IsError());
    EXPECT_FALSE(Get(divided).active);
    EXPECT_EQ(database.GetObjectsOfCode(Code("PARCEL")).size(), 2u);
}

// The record in which a part was completed is long closed when all parts are stored.
TEST_F(ObjectDivisionTest, APartKeepsTheCornersThatItGotInItsRecord)
{
    ObjectDivision division = Begin("PARCEL", "0+ 1 2 3 0");
    ASSERT_EQ(Draw(division, {{50, 0}, {50, 100}}), "");
    ASSERT_FALSE(division.Cut().IsError());
    std::vector<MapObject> parts = Parts(division);
    {
        // The record makes its corner as a draft and drops it at the end of this block. The part
        // copied out of it still names that corner by index, so StoreDivision has to bring the
        // point back.
        qv::ObjectEdit record(database);
        record.BeginNew(parts[0]);
        const OBJHANDLE corner = record.AddPoint({-5, 50});
        record.Change(qv::EditedPart::Vertices, [&](MapObject& part) {
            qv::StoredVertices& ring = part.EditParts().visible;
            // Inserting before corner 1 puts the new corner on the side from 0. The triangle that
            // it adds is 100 by 5, halved 250, which turns 5000 into 5250.
            const auto next = std::ranges::find(ring, 1u, &VERTSTC::point); // behind the side from 0 to 1
            ring.insert(next, {corner.Index(), {}});
        });
        parts[0] = record.Object();
    }
    const CQvError error = qv::StoreDivision(database, division.GetDivided(), true, parts);
    EXPECT_FALSE(error.IsError()) << error.GetMessage();
    EXPECT_FALSE(Get(division.GetDivided()).active);
    std::vector<double> areas;
    for (const OBJHANDLE parcel : database.GetObjectsOfCode(Code("PARCEL")))
        areas.push_back(GetObjectArea(database, Get(parcel)).value);
    EXPECT_THAT(areas, testing::UnorderedElementsAre(5000, 5250));
}

TEST_F(ObjectDivisionTest, ALineThatEndsWhereItBeganCutsOutAPiece)
{
    ObjectDivision division = Begin("PARCEL", "0+ 1 2 3 0 4- 5 6 7 4");
    // The piece is a square of 40 by 40 (1600) with a triangle of 600 towards (0, 50). Less the
    // hole of 400, its 2200 become 1800; the rest is 10000 less 2200.
    ASSERT_EQ(Draw(division, {{0, 50}, {30, 30}, {70, 30}, {70, 70}, {30, 70}, {0, 50}}), ""); // round the hole
    ASSERT_FALSE(division.Cut().IsError());
    EXPECT_THAT(Areas(division), ElementsAre(1800, 7800));
    // A line through the rest meets the piece as it would meet any hole.
    ASSERT_EQ(Draw(division, {{30, 30}, {0, 30}}), "");
    EXPECT_FALSE(division.IsLineComplete());
}

TEST_F(ObjectDivisionTest, RandomCutsKeepTheWholeArea)
{
    // The sequence of mt19937 is fixed by the standard, no distribution is used, and braces are
    // evaluated from left to right. So this seed gives the same lines with every library.
    std::mt19937 random(11);
    const auto edgePoint = [&](std::size_t side) {
        const double along = 1 + random() % 98;
        return side == 0   ? CQvPoint2{0, along}
               : side == 1 ? CQvPoint2{along, 100}
               : side == 2 ? CQvPoint2{100, along}
                           : CQvPoint2{along, 0};
    };
    int cuts = 0;
    for (int round = 0; round < 60; ++round) {
        ObjectDivision division = Begin("PARCEL", "0+ 1 2 3 0 4- 5 6 7 4");
        // Two triangles are cut out first, so that the random lines also meet pieces which touch
        // the boundary in a single point.
        for (const std::initializer_list<CQvPoint2> piece :
             {std::initializer_list<CQvPoint2>{{0, 0}, {5, 20}, {20, 5}, {0, 0}},
              {{100, 50}, {80, 45}, {80, 55}, {100, 50}}}) {
            ASSERT_EQ(Draw(division, piece), "");
            ASSERT_FALSE(division.Cut().IsError());
        }
        for (int i = 0; i < 4; ++i) {
            const std::size_t side = random() % 4;
            const bool isTaken = Draw(division, {edgePoint(side), edgePoint((side + 1 + random() % 3) % 4)}).empty();
            // A line may be refused, incomplete or impossible to cut. It has to be dropped then,
            // or the next points would be added to it.
            if (!isTaken || !division.IsLineComplete() || division.Cut().IsError())
                division.DropLine();
            else
                ++cuts;
        }
        double sum = 0;
        for (const double area : Areas(division))
            sum += area;
        EXPECT_NEAR(sum, 9600, 1e-6);
        EXPECT_FALSE(database.EraseObject(division.GetDivided(), false).IsError());
    }
    EXPECT_GT(cuts, 30);
}
