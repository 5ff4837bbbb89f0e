/*
 * Tests how corner points are put into and taken out of the outlines that run through them. Cases
 * write an outline as text, such as "0( 1 2 3", where numbers are point indices and "(" opens an
 * arc of three points. TakePointOut and PutPointsBetween return a changed copy or an error, and
 * the copy is turned back into text for comparison. The last test uses ChangeBoundary, which
 * changes several stored objects together. The cases rely on the fixture's corners having the
 * indices 0 to 9.
 */
#include "../database/databasefixture.h"
#include "../database/vertextext.h"
#include "core/database/geometry.h"
#include "core/editing/boundarypoints.h"

#include <gmock/gmock.h>
#include <random>

using testing::HasSubstr;

class BoundaryPointsTest : public DatabaseTest
{
public:
    // Ten corners on a circle.
    BoundaryPointsTest()
    {
        for (int i = 0; i < 10; ++i)
            AddCorner(100 * std::cos(i * 0.6), 100 * std::sin(i * 0.6));
    }

    static OBJHANDLE Point(std::uint32_t index) { return {ObjectKind::Point, index}; }

    MapObject Drawn(std::string_view code, const std::string& vertices) const
    {
        MapObject object(Code(code));
        object.EditParts().visible = VerticesOf(vertices);
        return object;
    }
};

TEST_F(BoundaryPointsTest, APointGoesWithTheArcsThatNeedIt)
{
    struct Case
    {
        const char *code, *before;
        std::uint32_t point;
        const char* after; // empty: refused
    };
    // Taking a point out of an arc leaves straight sides: without 1, "0( 1 2" becomes "0 2", and
    // the other arc keeps its mark. A point that occurs twice goes at both places, and equal
    // neighbours left behind merge, so "0 1 0 2" gives "0 2" and not "0 0 2". A ring that loses
    // its first corner starts and closes at the next one. A line of two points and a ring of three
    // corners can spare none.
    for (const Case& c : {Case{"FENCE", "0 1 2 3", 2, "0 1 3"},
                          {"FENCE", "0 1 2 1 3", 1, "0 2 3"},
                          {"FENCE", "0 1 0 2", 1, "0 2"},
                          {"FENCE", "0( 1 2 3( 4 5", 1, "0 2 3( 4 5"},
                          {"FENCE", "0( 1 2 3( 4 5", 2, "0 1 3( 4 5"},
                          {"FENCE", "0( 1 2 3( 4 5", 3, "0( 1 2 4 5"},
                          {"FENCE", "0 1", 1, ""},
                          {"PARCEL", "0+ 1 2 3 0", 0, "1+ 2 3 1"},
                          {"PARCEL", "0+ 1 2 3( 4 0", 0, "1+ 2 3 4 1"},
                          {"PARCEL", "0+ 1 2 0", 1, ""}}) {
        const auto changed = qv::TakePointOut(database, Drawn(c.code, c.before), Point(c.point));
        EXPECT_EQ(changed.IsError() ? "" : TextOf(changed.value.Parts().visible), c.after) << c.before;
    }
}

TEST_F(BoundaryPointsTest, NewPointsTakeWhatBothEndsHave)
{
    struct Case
    {
        const char *code, *before;
        std::uint32_t from, to;
        const char* after; // 8 and 9 come between; empty: refused
    };
    // New points are given in the order from the first named end to the second, so asking from 1
    // to 0 stores 9 before 8 in a line that runs 0 1. They carry the "*" of the vertex where the
    // side begins. A side within an arc is refused, while 2 to 3 is straight, as the arc 0 1 2 has
    // ended there. The closing side of a ring, 2 to 0, is a side like the others.
    for (const Case& c : {Case{"FENCE", "0 1 2", 0, 1, "0 8 9 1 2"},
                          {"FENCE", "0 1 2", 1, 0, "0 9 8 1 2"},
                          {"FENCE", "0 1* 2", 1, 2, "0 1* 8* 9* 2"},
                          {"FENCE", "0( 1 2 3", 1, 2, ""},
                          {"FENCE", "0( 1 2 3", 2, 3, "0( 1 2 8 9 3"},
                          {"PARCEL", "0+ 1 2 0", 2, 0, "0+ 1 2 8 9 0"}}) {
        const OBJHANDLE added[] = {Point(8), Point(9)};
        const auto changed = qv::PutPointsBetween(database, Drawn(c.code, c.before), Point(c.from), Point(c.to), added);
        EXPECT_EQ(changed.IsError() ? "" : TextOf(changed.value.Parts().visible), c.after)
            << c.before << changed.error.GetMessage();
    }
}

// Between corners 0 and 1, by how far they are from 0 and how far beside the side.
TEST_F(BoundaryPointsTest, PointsOnASideStandInTheirOrderAlongIt)
{
    struct Case
    {
        std::vector<std::pair<double, double>> clicked;
        const char* after;
    };
    const CQvPoint2 from = Get(Point(0)).position, to = Get(Point(1)).position;
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    const CQvPoint2 along{(to.x - from.x) / length, (to.y - from.y) / length};
    // Points on the side are sorted by their distance from 0, and 0.03 beside it still counts as
    // on it. Once a point stands off by 0.08 or by 5, the clicked order holds: 9.99 stays after
    // 10, since sorting would change the shape.
    for (const Case& c : {Case{{{10, 0}, {20, 0}, {30, 0}}, "0 A B C 1"},
                          {{{30, 0}, {10, 0.03}, {20, 0}}, "0 B C A 1"},
                          {{{10, 5}, {30, 5}, {20, 0}}, "0 A B C 1"},            // a bay that runs back
                          {{{10, 0}, {9.99, 0.08}, {20, 0.08}}, "0 A B C 1"}}) { // a pilaster
        std::vector<OBJHANDLE> added;
        for (const auto& [far, beside] : c.clicked)
            added.push_back(
                AddCorner(from.x + far * along.x - beside * along.y, from.y + far * along.y + beside * along.x));
        // The side stored the other way round must give the same outline, though the call still
        // names 0 before 1.
        for (const bool isTurned : {false, true}) {
            const auto changed =
                qv::PutPointsBetween(database, Drawn("FENCE", isTurned ? "1 0" : "0 1"), Point(0), Point(1), added);
            std::string names;
            for (const VERTSTC& vertex : changed.value.Parts().visible) {
                const auto found = std::ranges::find(added, OBJHANDLE(ObjectKind::Point, vertex.point));
                const char name = found == added.end() ? char('0' + vertex.point) : char('A' + (found - added.begin()));
                names += names.empty() ? std::string(1, name) : std::string{' ', name};
            }
            if (isTurned)
                std::ranges::reverse(names);
            EXPECT_EQ(names, c.after) << changed.error.GetMessage();
        }
    }
}

// The valve is an object with a handle of its own, and the pipe's vertex list does not name it.
// The calls therefore have to recognise vertex 1 by its position.
TEST_F(BoundaryPointsTest, ADeviceOnAVertexHidesNeitherItNorTheSide)
{
    const OBJHANDLE pipe = database.AddObject(Drawn("FENCE", "0 1 2"));
    const OBJHANDLE valve = database.AddObject(MapObject(Code("STONE"), Get(Point(1)).position));
    EXPECT_THAT(qv::FindObjectsInPlace(database, valve), testing::ElementsAre(pipe));
    // The result is not stored, so the pipe still has vertex 1 for the checks that follow.
    EXPECT_EQ(TextOf(qv::TakePointOut(database, Get(pipe), valve).value.Parts().visible), "0 2");
    EXPECT_THAT(qv::FindObjectsOnSide(database, valve, Point(2)), testing::ElementsAre(pipe));
    EXPECT_THAT(qv::FindObjectsOnSide(database, Point(0), Point(2)), testing::IsEmpty()); // its ends are no neighbours
    const OBJHANDLE added = Point(5);
    EXPECT_EQ(TextOf(qv::PutPointsBetween(database, Get(pipe), valve, Point(2), {&added, 1}).value.Parts().visible),
              "0 1 5 2");
}

// Random rings and lines with arcs that share sides: what was put in and taken out again leaves everything as it was.
TEST_F(BoundaryPointsTest, NeighboursGoOnSharingTheirPoints)
{
    std::mt19937 random(3);
    for (int round = 0; round < 100; ++round) {
        const std::uint32_t count = 4 + random() % 5;
        std::string ring, line;
        for (std::uint32_t i = 0; i < count; ++i) {
            // An arc takes the points i to i + 2. Starting only at multiples of 3 keeps arcs from
            // overlapping, and i + 2 < count ends the last one before the ring closes.
            const char* arc = i + 2 < count && i % 3 == 0 && random() % 2 ? "( " : " ";
            ring += std::to_string(i) + arc;
            line = std::to_string(i) + " " + line;
        }
        const OBJHANDLE parcel = database.AddObject(Drawn("PARCEL", ring.replace(0, 1, "0+") + "0"));
        const OBJHANDLE fence = database.AddObject(Drawn("FENCE", line));
        const std::string parcelBefore = TextOf(Get(parcel).Parts().visible);
        const std::string fenceBefore = TextOf(Get(fence).Parts().visible);

        // The closing side from the last corner to 0 is left out, because the fence does not have
        // it.
        const std::uint32_t side = random() % (count - 1);
        const CQvPoint2 from = Get(Point(side)).position, to = Get(Point(side + 1)).position;
        const OBJHANDLE middle = AddCorner((from.x + to.x) / 2, (from.y + to.y) / 2);
        const std::vector<OBJHANDLE> objects = database.FindObjectsOnSegment(Point(side), Point(side + 1));
        ASSERT_EQ(objects.size(), 2u);
        const auto add = [&](const MapObject& object) {
            return qv::PutPointsBetween(database, object, Point(side), Point(side + 1), {&middle, 1});
        };
        // The parcel may refuse a point on its arc while the straight fence could take it. Both
        // must then stay as they were, or the shared side would come apart.
        const CQvError error = qv::ChangeBoundary(database, objects, add);
        if (error.IsError()) {
            EXPECT_THAT(error.GetMessage(), HasSubstr("uku"))
                << parcelBefore << " side " << side; // on an arc, so neither has the point
            EXPECT_TRUE(database.FindObjectsOnPoint(middle).empty());
        } else {
            EXPECT_EQ(database.FindObjectsOnPoint(middle).size(), 2u);
            const auto take = [&](const MapObject& object) { return qv::TakePointOut(database, object, middle); };
            EXPECT_FALSE(qv::ChangeBoundary(database, objects, take).IsError());
        }
        EXPECT_EQ(TextOf(Get(parcel).Parts().visible), parcelBefore);
        EXPECT_EQ(TextOf(Get(fence).Parts().visible), fenceBefore);
        // Later rounds use the same corners, and a leftover object would spoil the counts of two.
        EXPECT_FALSE(database.EraseObject(parcel, false).IsError());
        EXPECT_FALSE(database.EraseObject(fence, false).IsError());
    }
}
