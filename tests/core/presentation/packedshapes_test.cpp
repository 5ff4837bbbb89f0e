/*
 * Packs an area, a line and a point into one PackedShapes, walks them again with ForEach and
 * ForEachPoint, and compares object, bounds and contours with the table they came from.
 */
#include "core/presentation/packedshapes.h"

#include <gmock/gmock.h>

using namespace qv;

// Short and long steps in all directions, contours, and single places.
TEST(PackedShapes, GiveBackWhatWasAdded)
{
    using Place = PackedShapes::Place;
    using Contours = std::vector<std::vector<Place>>;
    using Shape = std::tuple<OBJHANDLE, Place, Place, Contours>;
    // The step from -farthest to farthest is 4,000,000,000, which a signed 32-bit number cannot
    // hold.
    constexpr std::int32_t farthest = 2'000'000'000;
    // The two places behind the handle are the bounds over all contours together: in the first row
    // the lowest comes from the second contour and the highest from the first.
    const std::vector<Shape> shapes = {
        {{ObjectKind::Area, 7}, {-1, -8192}, {64, 200}, {{{0, 0}, {64, 0}, {63, 200}}, {{-1, 127}, {1, -8192}}}},
        {{ObjectKind::Line, 1u << 27}, {-farthest, -5}, {farthest, 5}, {{{-farthest, 5}, {farthest, -5}}}},
        {{ObjectKind::Point, 0}, {3, 4}, {3, 4}, {}},
    };
    PackedShapes packed;
    packed.Add(std::get<0>(shapes[0]), std::get<Contours>(shapes[0]));
    packed.Add(std::get<0>(shapes[1]), std::get<Contours>(shapes[1]));
    // A point goes in as one contour of one place but comes back without contours; its place is
    // then found in the bounds.
    packed.Add(std::get<0>(shapes[2]), Contours{{{3, 4}}});

    std::vector<Shape> found;
    packed.ForEach([&](const PackedShapes::Shape& shape) {
        Contours contours;
        PackedShapes::ForEachPoint(shape, [&](const Place& place, bool startsContour) {
            // The first place must come with startsContour set, or back() would be called on an
            // empty list.
            if (startsContour)
                contours.emplace_back();
            contours.back().push_back(place);
        });
        found.emplace_back(shape.object, shape.lowest, shape.highest, contours);
    });
    EXPECT_THAT(found, testing::ElementsAreArray(shapes));
}
