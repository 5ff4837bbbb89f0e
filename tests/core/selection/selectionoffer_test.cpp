/*
 * Checks the two steps behind a selection command: FindSelectionOffer works out from the command's
 * limits which codes and tables to offer, and RunOfferedQuery searches one of those tables,
 * narrowed by criteria such as a region. Find joins the two steps on an area, a line inside it and
 * a point on that line.
 */
#include "../attributes/attributesfixture.h"
#include "core/selection/selectionoffer.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class SelectionOfferTest : public AttributesTest
{
protected:
    std::vector<OBJHANDLE> Find(SelectionLimits limits, SelectionCriteria criteria)
    {
        // Limits must leave at least one table, because front() needs one. Those of the Info case
        // below offer none and cannot be used here.
        const SelectionOffer offer = FindSelectionOffer(*codes, limits);
        return RunOfferedQuery(database, {.table = offer.tables.front()}, offer, criteria);
    }

    const OBJHANDLE area = AddShape("PLOT", {{0, 0}, {100, 0}, {100, 100}, {0, 100}, {0, 0}});
    const OBJHANDLE line = AddShape("WIRE", {{10, 10}, {10, 90}});
    const OBJHANDLE point = Add(Make("HOUSE", {{"_number", "7"}}, {10, 30}));
};

} // namespace

TEST_F(SelectionOfferTest, HoldsWhatTheCommandTakes)
{
    const SelectionOffer houses = FindSelectionOffer(*codes, {.codes = {201, 202}});
    EXPECT_THAT(houses.codes, ElementsAre(201, 202));
    EXPECT_THAT(houses.tables, ElementsAre(Code("HOUSE").table)); // no table of all groups over a single one
    const SelectionOffer points = FindSelectionOffer(*codes, {.kind = OBJSEL::Points, .codeTypes = CodeType::Point});
    EXPECT_THAT(points.codes, testing::Not(testing::Contains(402))); // a text
    // Where the offer spans several groups, the table of all groups comes first; it is the one
    // without an identifier.
    EXPECT_TRUE(points.tables.front()->identifier.empty());
    EXPECT_THAT(FindSelectionOffer(*codes, {.kind = OBJSEL::Info, .codeTypes = CodeType::Point}).tables, IsEmpty());
}

TEST_F(SelectionOfferTest, ARegionIsAPointALineOrAnArea)
{
    struct Case
    {
        QvPoints3 region;
        std::vector<OBJHANDLE> found;
    };
    // One point makes the region a point, two a line, four an area. A line region finds what it
    // crosses: from (5, 50) to (15, 50) it lies inside the plot without touching its boundary, so
    // the plot is not found.
    const Case cases[] = {
        {{{10, 30}}, {point, area}},   // a line has no inside
        {{{5, 50}, {15, 50}}, {line}}, // crosses the line alone
        {{{-5, 50}, {5, 50}}, {area}}, // crosses the boundary
        {{{5, 25}, {15, 25}, {15, 35}, {5, 35}}, {point, line, area}},
        {{{100, 0}, {150, 0}, {150, 100}, {100, 100}}, {}}, // a neighbour shares only the boundary
    };
    for (const Case& one : cases)
        EXPECT_EQ(Find({}, {.region = one.region}), one.found) << one.region.size() << " " << one.region.front().x;
}

TEST_F(SelectionOfferTest, CriteriaNarrowWhatIsFound)
{
    EXPECT_THAT(Find({.kind = OBJSEL::LinesAndAreas}, {}), ElementsAre(line, area));
    EXPECT_THAT(Find({}, {.changedOnly = true}), ElementsAre(point, line, area));
    // Until here all three count as changed because they were just added; clearing the flags
    // leaves none.
    database.SetAllObjectsFlags(AnyChange, {});
    EXPECT_THAT(Find({}, {.changedOnly = true}), IsEmpty());
    // Hiding the code matters only to the search that asks for visible codes.
    codes->GetSettings(&Code("WIRE"))->visible = false;
    EXPECT_THAT(Find({}, {.visibleCodesOnly = true}), ElementsAre(point, area));
}
