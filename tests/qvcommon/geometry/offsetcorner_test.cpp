#include "qvcommon/geometry/offsetcorner.h"
#include "shapes.h"

TEST(OffsetCorner, LiesWhereBothParallelsMeet)
{
    struct Case
    {
        CQvPoint2 before, after;
        double distance;
        GMSide side;
        CQvPoint2 corner;
    };
    // The corner is at 0, 0; x runs north and y east.
    const Case cases[]{
        {{-10, 0}, {0, 10}, 2, GMSide::Right, {-2, 2}}, // north, then east: the inner side
        {{-10, 0}, {0, 10}, 2, GMSide::Left, {2, -2}},    {{-10, 0}, {10, 0}, 2, GMSide::Right, {0, 2}}, // straight on
        {{-10, 0}, {10, 1e-4}, 2, GMSide::Left, {0, -2}},                                                // nearly so
        {{-10, 0}, {-5, 0}, 2, GMSide::Right, {0, 2}}, // back again: no crossing
        {{-10, 0}, {0, 10}, 0, GMSide::Right, {0, 0}}, // no distance
        {{-10, 0}, {0, 10}, -2, GMSide::Right, {0, 0}},
    };
    for (const CQvPoint2& place : shapes::Places)
        for (const Case& c : cases)
            EXPECT_TRUE(shapes::Near(
                GetOffsetCorner(shapes::At(place, c.before), place, shapes::At(place, c.after), c.distance, c.side),
                shapes::At(place, c.corner), 1e-4))
                << c.after.x << " " << c.after.y << " " << c.distance;
}
