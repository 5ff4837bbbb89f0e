/*
 * Checks which objects SelectObjectsInArea finds in a rectangle, and in which order. The fixture
 * holds a square area, a vertical line inside it and a point on that line, so that one small
 * window can touch all three.
 */
#include "../attributes/attributesfixture.h"
#include "core/selection/areaselection.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class AreaSelectionTest : public AttributesTest
{
protected:
    std::vector<OBJHANDLE> Select(const CQvRect& window, AreaSelection selection = {})
    {
        // Window and code types replace whatever the caller put there; the other members reach the
        // search as given.
        selection.window = window;
        selection.codeTypes = CodeType::Point | CodeType::Line | CodeType::Area;
        return SelectObjectsInArea(database, selection);
    }

    // Added in the reverse of the order expected below, so that the order of adding cannot make
    // the tests pass.
    const OBJHANDLE area = AddShape("PLOT", {{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}});
    const OBJHANDLE line = AddShape("WIRE", {{10, 10}, {10, 90}});
    const OBJHANDLE point = Add(Make("HOUSE", {{"_number", "7"}}, {10, 30}));
};

} // namespace

TEST_F(AreaSelectionTest, WhatIsEasiestToHitComesFirst)
{
    EXPECT_THAT(Select({9, 29, 11, 31}), ElementsAre(point, line, area));
    EXPECT_THAT(Select({9, 29, 11, 31}, {.single = true}), ElementsAre(point));
    EXPECT_THAT(Select({9, 19, 11, 21}, {.single = true}), ElementsAre(line));
    EXPECT_THAT(Select({60, 60, 61, 61}), ElementsAre(area)); // wholly inside it
    EXPECT_THAT(Select({-10, -10, 200, 200}), ElementsAre(point, line, area));
    EXPECT_THAT(Select({-10, -10, -5, -5}), ElementsAre());

    MapObject open = Get(area);
    // Vertex 2 is (100, 100), and its flag covers the side to (0, 100), which the window crosses.
    open.EditParts().visible[2].flags = VertexFlag::Gap;
    ASSERT_FALSE(database.CommitObjectChange(open).IsError());
    EXPECT_THAT(Select({40, 90, 60, 110}), ElementsAre(area)); // over the side that is not drawn
}

TEST_F(AreaSelectionTest, OnlyWantedObjectsAreSelected)
{
    const CQvRect all{-10, -10, 200, 200};
    EXPECT_THAT(Select(all, {.codes = {404}}), ElementsAre(line));
    EXPECT_THAT(Select(all, {.tables = {Code("HOUSE").table}}), ElementsAre(point));
    ASSERT_FALSE(database.RemoveObject(line).IsError());
    EXPECT_THAT(Select(all), ElementsAre(point, area));
    EXPECT_THAT(Select(all, {.withRemoved = true}), ElementsAre(point, line, area));
    ASSERT_FALSE(database.RestoreObject(line).IsError());
    codes->GetSettings(&Code("WIRE"))->visible = false;
    EXPECT_THAT(Select(all), ElementsAre(point, area));
    AreaSelection again{.window = all, .codeTypes = CodeType::Point | CodeType::Line | CodeType::Area};
    // The area handed in stays in front and is not repeated, though the window finds it too. The
    // line is missing because its code is still hidden.
    EXPECT_THAT(SelectObjectsInArea(database, again, {area}), ElementsAre(area, point));
}
