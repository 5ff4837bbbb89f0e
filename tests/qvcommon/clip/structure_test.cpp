/*
 * Checks how areas kept as one list of points are judged, reversed, split into contours and
 * cleaned of repeated points. A contour in such a list begins with a point marked Outer or Hole
 * and ends with the same place again, unmarked. The check of definitions runs over a table of
 * named shapes, while the other tests compare whole lists or single points with what is expected.
 * Shapes are mostly put together from Box and +, so an index in an expectation counts through the
 * joined list.
 */
#include "qvcommon/clip/polydef.h"
#include "qvcommon/clip/repeatedpoints.h"
#include "qvcommon/geometry/closedcontours.h"
#include "qvcommon/geometry/reversal.h"
#include "shapes.h"

#include <gmock/gmock.h>

namespace {

constexpr VertexFlag Arc = VertexFlag::ArcStart;
constexpr VertexFlag OnArc = VertexFlag::OnArc;
constexpr VertexFlag Gap = VertexFlag::Gap;
constexpr VertexFlag Edge1 = VertexFlag::FirstEdge;
constexpr VertexFlag Edge2 = VertexFlag::SecondEdge;

struct DefinitionCase
{
    const char* name;
    QvPoints3 structure;
    GMPolyFault fault;
    // Counts through the whole list, not within a contour: a box takes five points, so 5 is the
    // start of the second one. It is 0 when there is no fault.
    std::size_t index;
};

// Without this GoogleTest would show the bytes of the structure instead of its name.
void PrintTo(const DefinitionCase& definition, std::ostream* out)
{
    *out << definition.name;
}

class Definition : public testing::TestWithParam<DefinitionCase>
{
};

} // namespace

TEST_P(Definition, FindsTheSameFaultEverywhere)
{
    // The same shape has to give the same answer far from the origin, where differences of
    // coordinates are less exact.
    for (const CQvPoint2 origin : {CQvPoint2{0, 0}, National}) {
        const GMPolyDefinition found = GMCheckPolyDef(Moved(GetParam().structure, origin));
        EXPECT_EQ(found.fault, GetParam().fault);
        EXPECT_EQ(found.index, GetParam().index);
    }
}

// Kinds follow nesting, so an outer contour directly in another one is wrong, but one in a hole is
// right. Contours may share a corner but not a side, and a gap of 0.0005 does not count as
// sharing. The two halves of "bowTie" cancel out to an area of 0, which is reported before its
// crossing; in "unevenBowTie" 25 remain, so there the crossing is found.
INSTANTIATE_TEST_SUITE_P(
    Shapes, Definition,
    testing::Values(
        DefinitionCase{"empty", {}, GMPolyFault::None, 0}, DefinitionCase{"point", {{1, 1}}, GMPolyFault::None, 0},
        DefinitionCase{"markedPoint", {{1, 1, Outer}}, GMPolyFault::WrongKind, 0},
        DefinitionCase{"square", Box(0, 0, 10, 10), GMPolyFault::None, 0},
        DefinitionCase{"unmarked", Box(0, 0, 10, 10, VertexFlags()), GMPolyFault::WrongKind, 0},
        DefinitionCase{"onlyHole", Box(0, 0, 10, 10, Hole), GMPolyFault::WrongKind, 0},
        DefinitionCase{"hole", Box(0, 0, 10, 10) + Box(4, 4, 6, 6, Hole), GMPolyFault::None, 0},
        DefinitionCase{"holeFirst", Box(4, 4, 6, 6, Hole) + Box(0, 0, 10, 10), GMPolyFault::WrongKind, 0},
        DefinitionCase{"outerInOuter", Box(0, 0, 10, 10) + Box(4, 4, 6, 6), GMPolyFault::WrongKind, 5},
        DefinitionCase{"islandInHole", Box(0, 0, 10, 10) + Box(2, 2, 8, 8, Hole) + Box(4, 4, 6, 6), GMPolyFault::None,
                       0},
        DefinitionCase{"holeReachesOut", Box(0, 0, 10, 10) + Box(4, 4, 16, 6, Hole), GMPolyFault::Crossing, 0},
        DefinitionCase{"holeOutside", Box(0, 0, 10, 10) + Box(20, 0, 30, 10, Hole), GMPolyFault::WrongKind, 5},
        DefinitionCase{"touchingCorner", Box(0, 0, 10, 10) + Box(10, 10, 20, 20), GMPolyFault::None, 0},
        DefinitionCase{"almostTouching", Box(0, 0, 10, 10) + Box(10.0005, 2, 20, 8), GMPolyFault::None, 0},
        DefinitionCase{"sharedSide", Box(0, 0, 10, 10) + Box(10, 2, 20, 8), GMPolyFault::SharedEdge, 1},
        DefinitionCase{"bowTie", {{0, 0, Outer}, {10, 10}, {10, 0}, {0, 10}, {0, 0}}, GMPolyFault::NoArea, 0},
        DefinitionCase{"unevenBowTie", {{0, 0, Outer}, {10, 10}, {10, 0}, {0, 5}, {0, 0}}, GMPolyFault::Crossing, 0},
        DefinitionCase{"repeated", {{0, 0, Outer}, {10, 0}, {10, 10}, {10, 10}, {0, 0}}, GMPolyFault::RepeatedPoint, 2},
        DefinitionCase{"twoPoints", {{0, 0, Outer}, {10, 0}}, GMPolyFault::TooFewPoints, 0},
        DefinitionCase{"touchesItself",
                       {{0, 0, Outer}, {10, 0}, {5, 5}, {10, 10}, {0, 10}, {5, 5}, {0, 0}},
                       GMPolyFault::Crossing,
                       1}),
    [](const auto& info) { return std::string(info.param.name); });

// A mark on a point speaks of what follows it, so reversal has to put it at the other end. The gap
// from (1, 0) to (2, 0) is marked at (1, 0) before and at (2, 0) after. Marks of the two edges
// change places, and the contours themselves come in reverse order, the hole first.
TEST(Reversal, MarksMoveToTheNewStarts)
{
    struct
    {
        const char* what;
        QvPoints3 points;
        QvPoints3 reversed;
    } const cases[] = {
        {"arc", {{0, 0, Arc}, {1, 1}, {2, 0}, {3, 0}}, {{3, 0}, {2, 0, Arc}, {1, 1}, {0, 0}}},
        {"two arcs",
         {{0, 0, Arc}, {1, 1}, {2, 0, Arc}, {3, 1}, {4, 0}},
         {{4, 0, Arc}, {3, 1}, {2, 0, Arc}, {1, 1}, {0, 0}}},
        {"arc points",
         {{0, 0, Arc}, {1, 1, OnArc}, {2, 1, OnArc}, {3, 0}},
         {{3, 0, Arc}, {2, 1, OnArc}, {1, 1, OnArc}, {0, 0}}},
        {"gap", {{0, 0}, {1, 0, Gap}, {2, 0}, {3, 0}}, {{3, 0}, {2, 0, Gap}, {1, 0}, {0, 0}}},
        {"edges",
         {{0, 0, Edge1}, {1, 0, Edge1 | Edge2}, {2, 0, Edge2}},
         {{2, 0, Edge1}, {1, 0, Edge1 | Edge2}, {0, 0, Edge2}}},
        {"contours", Box(0, 0, 9, 9) + Box(4, 4, 5, 5, Hole),
         QvPoints3{{4, 4, Hole}, {4, 5}, {5, 5}, {5, 4}, {4, 4}, {0, 0, Outer}, {0, 9}, {9, 9}, {9, 0}, {0, 0}}},
    };
    // Reversing twice must give the beginning again, so each case is tested in both directions.
    for (const auto& [what, points, reversed] : cases) {
        EXPECT_EQ(GMChngPolylineDirect(points), reversed) << what;
        EXPECT_EQ(GMChngPolylineDirect(reversed), points) << what;
    }
}

TEST(Reversal, AMarkedEdgeStaysAtTheStart)
{
    // The top edge 0-1, the bottom edge 2-3.
    const QvPoints3 slope{{0, 0, Outer | Edge1}, {10, 0, Edge1}, {10, 5, Edge2}, {0, 5, Edge2}, {0, 0}};
    // A plain reversal would go from (0, 0) to (0, 5) first. The start moves to (10, 0) instead,
    // so the first side is still the one marked Edge1; the outer mark and the closing point move
    // with it.
    const QvPoints3 twisted = GMChngPolylineTwist(slope);
    // The indices below need five points, so the test stops here if there are fewer or more.
    ASSERT_EQ(twisted.size(), 5u);
    EXPECT_EQ(twisted[0], CQvPoint3(10, 0, Outer | Edge1));
    EXPECT_EQ(twisted[1], CQvPoint3(0, 0, Edge1));
    EXPECT_EQ(twisted[2], CQvPoint3(0, 5, Edge2));
    EXPECT_EQ(twisted[3], CQvPoint3(10, 5, Edge2));
    EXPECT_EQ(twisted[4], CQvPoint3(10, 0));
}

TEST(ClosedContours, ASequenceBecomesContoursWithTheirKinds)
{
    const VertexFlags none;
    const QvPoints3 inner = Box(4, 4, 6, 6, none);
    // The inner box is given first and neither has a mark: the kinds and the order come from which
    // contour lies in which.
    EXPECT_EQ(GMArea2ClosedContours(inner + Box(0, 0, 10, 10, none)), Box(0, 0, 10, 10) + Box(4, 4, 6, 6, Hole));
    // A contour with nothing around it is outer, whatever its mark said.
    EXPECT_EQ(GMArea2ClosedContours(Box(0, 0, 10, 10, Hole)), Box(0, 0, 10, 10));

    // Open, with a spike, and touching itself in (5, 5).
    const QvPoints3 loops{{0, 0}, {5, 5}, {5, 9}, {9, 9}, {9, 5}, {5, 5}, {0, 9}, {-3, 12}, {0, 9}};
    // The path comes back to (5, 5), which cuts off the square as a contour of its own. What is
    // left runs 0,0 to 5,5 to 0,9; the spike to (-3, 12) goes, and the end is joined to the start.
    const QvPoints3 expected =
        QvPoints3{{5, 5, Outer}, {5, 9}, {9, 9}, {9, 5}, {5, 5}} + QvPoints3{{0, 0, Outer}, {5, 5}, {0, 9}, {0, 0}};
    EXPECT_EQ(GMArea2ClosedContours(loops), expected);
}

TEST(RepeatedPoints, FragmentsGoAndTheContourStaysClosed)
{
    const QvPoints3 square = Box(0, 0, 10, 10);
    const QvPoints3 fragments[] = {
        {{0, 0, Outer}, {0, 0}, {10, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {0, 0}},           // repeated
        {{0, 0, Outer}, {10, 0}, {15, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}},                  // a spike
        {{0, 0, Outer}, {-5, 0}, {-9, 0}, {-5, 0}, {0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}, // one at the start
        {{-5, 0, Outer}, {0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {-5, 0}},                  // one across the start
    };
    // The last fragment begins at the tip of a spike, so its outer mark has to pass to (0, 0), the
    // first point that stays.
    for (const QvPoints3& contour : fragments) {
        EXPECT_EQ(GMDeleteDoubleStcFrtrs(contour), square);
        // The first contour ends where the second begins. That is no repetition, and the two must
        // not be merged.
        EXPECT_EQ(GMDeleteDoubleStcFrtrs(contour + contour), square + square);
    }
    // With open ends the closing point counts as a repetition of the first, so four points remain.
    EXPECT_EQ(GMDeleteDoubleStcFrtrs(fragments[0], GMContourEnds::StayOpen),
              QvPoints3(square.begin(), square.end() - 1));
    // A contour that goes out to (3, 3) and back the same way encloses nothing and disappears
    // together with its mark.
    EXPECT_EQ(GMDeleteDoubleStcFrtrs(square + QvPoints3{{1, 1, Hole}, {2, 2}, {3, 3}, {2, 2}, {1, 1}}), square);
}
