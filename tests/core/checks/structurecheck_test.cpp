/*
 * Lays out small parcels and counts the edges that qv::CheckStructure returns for them. Count
 * splits the answer into edges with one area and the rest. A side shared by exactly two areas is
 * in order and does not come back, so the expected pairs follow from counting sides by hand.
 */
#include "../attributes/attributesfixture.h"
#include "core/checks/structurecheck.h"

#include <algorithm>
#include <gmock/gmock.h>

namespace {

class StructureCheck : public AttributesTest
{
protected:
    OBJHANDLE Square(double x, double y, double width = 10)
    {
        return AddShape("PLOT", {{x, y}, {x + 10, y}, {x + 10, y + width}, {x, y + width}, {x, y}});
    }
    // The number of edges by the number of their areas.
    std::pair<int, int> Count(std::vector<OBJHANDLE> areas)
    {
        const std::vector<qv::DoubtfulEdge> edges = qv::CheckStructure(database, areas);
        const auto lonely = std::ranges::count(edges, 1, &qv::DoubtfulEdge::areas);
        return {int(lonely), int(edges.size()) - int(lonely)};
    }
};

} // namespace

TEST_F(StructureCheck, FindsWhatIsNotSharedByTwo)
{
    // a and over cover the same ground. Their side at y = 10 also belongs to b, so three areas
    // meet there and give the 1 in (3, 1); the other three sides of b give the 3.
    const OBJHANDLE a = Square(0, 0), b = Square(0, 10), over = Square(0, 0);
    EXPECT_EQ(Count({a, b}), std::pair(6, 0));
    EXPECT_EQ(Count({a, b, a}), std::pair(6, 0)) << "an area listed twice counts once";
    EXPECT_EQ(Count({a, b, over}), std::pair(3, 1));
    EXPECT_EQ(Count({b, Square(0, 20.01)}), std::pair(8, 0)) << "a gap";
    EXPECT_EQ(Count({}), std::pair(0, 0));
}

TEST_F(StructureCheck, ComparesArcs)
{
    const auto bowed = [&](bool isLeft) {
        MapObject area(Code("PLOT"));
        auto& list = area.EditParts().visible;
        const double side = isLeft ? -10 : 10;
        for (const CQvPoint2& place : {CQvPoint2{0, 0}, CQvPoint2{5, 1}, CQvPoint2{10, 0}, CQvPoint2{10, side},
                                       CQvPoint2{0, side}, CQvPoint2{0, 0}})
            list.push_back({database.AddVertexPoint(place).Index(), {}});
        // Vertices 0 to 2 become one arc edge over (5, 1), which both areas share: 2 * 4 edges
        // less 2 leaves 6.
        list[0].flags.Set(VertexFlag::ArcStart);
        return database.AddObject(area);
    };
    const std::vector<OBJHANDLE> areas = {bowed(true), bowed(false)};
    EXPECT_EQ(Count(areas), std::pair(6, 0));
    const std::vector<qv::DoubtfulEdge> alone = qv::CheckStructure(database, std::vector{areas[0]});
    ASSERT_EQ(alone.size(), 4u);
    // The arc must come back as a run of points along its curve, not as its three vertices.
    EXPECT_GT(alone[0].line.size(), 4u);
}
