/*
 * Subtracts one area from another and checks that what remains is made of the given vertices with
 * their heights unchanged. The heights serve as labels: the area is numbered from 100 and the
 * subtracted one from 200, so a vertex moved or given the wrong height matches neither. A table of
 * shapes gives the area that should remain and its number of contours, or says that subtraction
 * must fail. It runs at the origin and at National, and the messages of two failures are checked
 * separately.
 */
#include "qvcommon/clip/polydef.h"
#include "qvcommon/clip/subtraction.h"
#include "qvcommon/geometry/measures.h"
#include "shapes.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// Heights hold numbers of points, as the division of objects uses them.
QvPoints3 Numbered(QvPoints3 points, int first)
{
    // The list must not be empty, because its first and last points are compared below.
    for (std::size_t i = 0; i < points.size(); ++i)
        points[i].z = first + static_cast<int>(i);
    // The closing vertex is the first one again and needs the same number: a box from 100 gets
    // 100, 101, 102, 103, 100. With several contours just the two ends of the whole list are
    // compared.
    if (points.front().EqualsXY(points.back(), 0))
        points.back().z = points.front().z;
    return points;
}

// With vertices in the middle of the sides, where strips end.
const QvPoints3 Land{{0, 0, Outer}, {4, 0}, {6, 0}, {10, 0}, {10, 10}, {6, 10}, {4, 10}, {0, 10}, {0, 0}};

struct SubtractionCase
{
    const char* name;
    QvPoints3 area;
    QvPoints3 subtracted;
    double rest; // -1: fails
    // Not looked at when the case is to fail.
    std::size_t contours;
};

void PrintTo(const SubtractionCase& subtraction, std::ostream* out)
{
    *out << subtraction.name;
}

class Subtraction : public testing::TestWithParam<SubtractionCase>
{
};

} // namespace

TEST_P(Subtraction, KeepsEveryVertexAndItsHeight)
{
    for (const CQvPoint2 origin : {CQvPoint2{0, 0}, National}) {
        const QvPoints3 area = Numbered(Moved(GetParam().area, origin), 100);
        const QvPoints3 subtracted = Numbered(Moved(GetParam().subtracted, origin), 200);
        const auto [rest, error] = GMSubStcFromStc(area, subtracted);
        // Stops the test when failure and expectation differ, since `rest` would mean nothing in
        // the checks below.
        ASSERT_EQ(error.IsError(), GetParam().rest < 0) << error.GetMessage();
        if (error.IsError())
            continue;
        EXPECT_NEAR(GMPolyArea(rest), GetParam().rest, 1e-6);
        EXPECT_EQ(GMCheckPolyDef(rest).fault, GMPolyFault::None);
        // A contour has one marked start, so counting the marks counts the contours.
        EXPECT_EQ(std::ranges::count_if(rest, [](const CQvPoint3& p) { return p.flags.HasAny(ContourStart); }),
                  GetParam().contours);
        for (const CQvPoint3& point : rest) {
            // Compared with a tolerance of 0: the rest must copy vertices, and one computed at a
            // crossing of sides would not pass.
            const auto isIt = [&](const CQvPoint3& given) { return given.EqualsXY(point, 0) && given.z == point.z; };
            EXPECT_TRUE(std::ranges::any_of(area, isIt) || std::ranges::any_of(subtracted, isIt)) << point.z;
        }
    }
}

// The outlines may meet at vertices they have in common. "pointOnSide" touches the bottom at 5,
// where Land has vertices at 4 and 6 but none between, and "crossesSide" leaves through (10, 5),
// so both fail. Parts outside do not count: "reachesOut" has an area of 10, but 5 of it lies in
// Land, which leaves 95. A piece wholly inside becomes a hole, and a hole in that piece becomes an
// island: 100 - 9 + 1 = 92 in three contours.
INSTANTIATE_TEST_SUITE_P(
    Shapes, Subtraction,
    testing::Values(
        SubtractionCase{"inside", Land, Box(1, 1, 2, 2), 99, 2},
        SubtractionCase{"insideWithHole", Land, Box(1, 1, 4, 4) + Box(2, 2, 3, 3, Hole), 92, 3},
        SubtractionCase{"markedAsHoles", Box(0, 0, 10, 10, Hole), Box(1, 1, 2, 2, Hole), 99, 2},
        SubtractionCase{"strip", Land, Box(4, 0, 6, 10), 80, 2},
        SubtractionCase{"stripTheOtherWay", Land, {{4, 0, Outer}, {4, 10}, {6, 10}, {6, 0}, {4, 0}}, 80, 2},
        SubtractionCase{"notch", Land, {{4, 0, Outer}, {6, 0}, {5, 5}, {4, 0}}, 95, 1},
        SubtractionCase{"reachesOut", Land, {{4, 0, Outer}, {5, -5}, {6, 0}, {5, 5}, {4, 0}}, 95, 1},
        SubtractionCase{"cutsCornerOff", Land, {{4, 0, Outer}, {5, 5}, {10, 10}, {20, 0}, {4, 0}}, 60, 1},
        SubtractionCase{"fourCornersLeft",
                        {{0, 0, Outer}, {5, 0}, {10, 0}, {10, 5}, {10, 10}, {5, 10}, {0, 10}, {0, 5}, {0, 0}},
                        {{5, 0, Outer}, {10, 5}, {5, 10}, {0, 5}, {5, 0}},
                        50,
                        4},
        SubtractionCase{"liesBesideSomeEdges",
                        {{0, 0, Outer}, {10, 0}, {10, 4}, {10, 10}, {7, 10}, {7, 4}, {3, 4}, {3, 10}, {0, 10}, {0, 0}},
                        {{3, 4, Outer}, {7, 4}, {10, 4}, {10, 10}, {7, 10}, {3, 10}, {3, 4}},
                        58,
                        1},
        SubtractionCase{"touchesOneVertex", Land, {{4, 0, Outer}, {5, 5}, {3, 5}, {4, 0}}, 95, 2},
        SubtractionCase{
            "touchesFirstVertex", Box(0, 0, 10, 10), {{0, 0, Outer}, {5, 2}, {6, 6}, {2, 5}, {0, 0}}, 82, 2},
        SubtractionCase{
            "growsHole", Box(0, 0, 10, 10) + Box(2, 2, 4, 4, Hole), {{4, 2, Outer}, {4, 4}, {6, 3}, {4, 2}}, 94, 2},
        SubtractionCase{"apart", Land, Box(20, 0, 30, 10), -1, 0},
        SubtractionCase{"pointOnSide", Land, {{5, 0, Outer}, {6, 5}, {4, 5}, {5, 0}}, -1, 0},
        SubtractionCase{"crossesSide", Land, {{4, 0, Outer}, {5, 5}, {15, 5}, {4, 0}}, -1, 0},
        SubtractionCase{"verticesInTwoContours",
                        Box(0, 0, 10, 10) + Box(2, 2, 4, 4, Hole),
                        {{0, 0, Outer}, {2, 2}, {1, 5}, {0, 0}},
                        -1,
                        0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SubtractionErrors, TellWhatIsWrong)
{
    const QvPoints3 ring = Box(0, 0, 10, 10) + Box(2, 2, 4, 4, Hole);
    // The text is in two pieces because a hexadecimal escape takes as many digits as follow, and
    // the "c" of "ci" would be one more.
    EXPECT_THAT(GMSubStcFromStc(ring, Box(20, 20, 30, 30)).error.GetMessage(), HasSubstr("nie maj\xB9 cz\xEA\x9C"
                                                                                         "ci"));
    // This triangle has one vertex on the outer contour, (0, 0), and one on the hole, (2, 2).
    EXPECT_THAT(GMSubStcFromStc(ring, QvPoints3{{0, 0, Outer}, {2, 2}, {1, 5}, {0, 0}}).error.GetMessage(),
                HasSubstr("r\xF3\xBFnych kontur\xF3w"));
}
