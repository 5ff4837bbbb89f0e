#include "../database/databasefixture.h"
#include "../database/vertextext.h"
#include "core/database/geometry.h"
#include "core/editing/vertexedit.h"
#include "qvcommon/geometry/vectors.h"

#include <gmock/gmock.h>
#include <numbers>
#include <random>

using qv::VertexEdit;
using testing::ElementsAre;

class VertexEditTest : public DatabaseTest
{
public:
    VertexEditTest()
    {
        for (int i = 0; i < 10; ++i)
            AddCorner(i, i % 3);
    }

    MapObject Area(const std::string& vertices) const
    {
        MapObject area(Code("PARCEL"));
        area.EditParts().visible = VerticesOf(vertices);
        return area;
    }

    VertexEdit Edit(MapObject& object)
    {
        return {database, object, [this](const CQvPoint2& position) { return database.AddVertexPoint(position); }};
    }
};

TEST_F(VertexEditTest, RingsOfAnAreaAreMarkedWhileTheyGrow)
{
    MapObject area = Area("1 2 3 1 4 5 6 4");
    VertexEdit edit = Edit(area);
    const auto arrows = [&] {
        std::string text;
        for (const qv::EditedVertex& vertex : edit.GetVertices())
            text += vertex.flags.HasAny(ContourStart) ? '>' : '.';
        return text;
    };
    EXPECT_EQ(arrows(), ">...>...");
    EXPECT_FALSE(edit.GetSideLength(4));
    EXPECT_EQ(edit.GetSideLength(5), GMVectLen({4, 1}, {5, 2}));
    EXPECT_FALSE(edit.IsModified());
    edit.Remove({3});
    EXPECT_EQ(arrows(), "......."); // 1 2 3 4 5 6 4: the first ring is open
    EXPECT_EQ(TextOf(area.Parts().visible), "1 2 3 4 5 6 4");
    edit.Undo();
    EXPECT_EQ(arrows(), ">...>...");
}

TEST_F(VertexEditTest, ReversingRowsExchangesPointsAndLeavesMarks)
{
    MapObject fence(Code("FENCE"));
    fence.EditParts().visible = VerticesOf("0( 1 2* 3 4 5 6 7 8 9");
    VertexEdit edit = Edit(fence);
    edit.Reverse({2, 5, 9});
    EXPECT_EQ(TextOf(fence.Parts().visible), "0( 1 9* 3 4 5 6 7 8 2");
    edit.Undo();
    edit.Reverse({4});
    EXPECT_EQ(TextOf(fence.Parts().visible), "9 8 7 6 5 4 3* 2( 1 0");
}

TEST_F(VertexEditTest, WhatIsInsertedFollowsTheCurrentRow)
{
    MapObject fence(Code("FENCE"));
    VertexEdit edit = Edit(fence);
    edit.SetMarks({0}, VertexFlag::FirstEdge); // of the row that is still to come
    EXPECT_FALSE(edit.CanUndo());
    edit.Insert(OBJHANDLE(ObjectKind::Point, 3));
    edit.Insert(OBJHANDLE(ObjectKind::Point, 4));
    edit.SetMarks({1}, VertexFlag::SecondEdge | VertexFlag::ArcStart);
    edit.SetCurrent(1);
    edit.InsertAt({100, 100});
    EXPECT_EQ(TextOf(fence.Parts().visible), "3a 10b 4(b");
    EXPECT_EQ(edit.GetCurrent(), 2u);
    EXPECT_FALSE(edit.GetCommonMarks({0, 1}));
    EXPECT_EQ(edit.GetCommonGap({0, 1}), false);
    edit.SetCurrent({});
    EXPECT_EQ(edit.GetPreviousPoint()->handle.Index(), 4u);
    EXPECT_FALSE(edit.Insert({}));
}

TEST_F(VertexEditTest, ACircleIsTwoArcs)
{
    MapObject area = Area("");
    VertexEdit edit = Edit(area);
    ASSERT_TRUE(edit.InsertCircle({50, 50}, 5));
    EXPECT_EQ(edit.GetVertices().front().point, edit.GetVertices().back().point);
    EXPECT_NEAR(GetObjectArea(database, area).value, 25 * std::numbers::pi, 0.01);
}

TEST_F(VertexEditTest, MovedVerticesThatShareAPointStayTogether)
{
    MapObject area = Area("1 2 3 1");
    const OBJHANDLE stone = database.AddObject(MapObject(Code("STONE"), {7, 7}));
    VertexEdit edit = Edit(area);
    edit.Insert(stone);
    edit.Move({0, 3, 4}, {1, 1}, {2, 11});
    const auto& rows = edit.GetVertices();
    EXPECT_EQ(rows[0].point, rows[3].point);
    EXPECT_EQ(edit.GetPoint(0)->position, (CQvPoint2{2, 11}));
    EXPECT_EQ(rows[4].point, stone.Index());
    EXPECT_EQ(database.GetVertexPoint({1, {}})->position, (CQvPoint2{1, 1})); // neighbours keep theirs
}

TEST_F(VertexEditTest, RevertedGeometryStandsOnLivePoints)
{
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {20, 0}), "S1");
    MapObject line = Shape("FENCE", {OBJHANDLE(ObjectKind::Point, 0), stone, OBJHANDLE(ObjectKind::Point, 5)});
    const OBJHANDLE handle = AddDownloaded(line, "F1");
    // The stone moves, and one corner is given up.
    EXPECT_FALSE(database.MovePoint(stone, {30, 0}).IsError());
    MapObject edited = Get(handle);
    edited.EditParts().visible = VerticesOf("0 1");
    EXPECT_FALSE(database.CommitObjectChange(edited).IsError());

    edited = Get(handle);
    VertexEdit edit = Edit(edited);
    ASSERT_TRUE(edit.RevertGeometry());
    ASSERT_EQ(edit.GetVertices().size(), 3u);
    EXPECT_EQ(edit.GetPoint(1)->position, (CQvPoint2{20, 0}));
    EXPECT_TRUE(edit.GetPoint(1)->IsLive());
    EXPECT_FALSE(database.CommitObjectChange(edited).IsError());
    MapObject fresh(Code("FENCE"));
    EXPECT_FALSE(Edit(fresh).RevertGeometry());
}

// Against lists that are copied whole for every step.
TEST_F(VertexEditTest, UndoAndRedoGiveEqualListsWhateverWasDone)
{
    struct State
    {
        std::string vertices;
        std::optional<std::size_t> current;
        bool operator==(const State&) const = default;
    };
    std::mt19937 random(7);
    const auto below = [&](std::size_t limit) {
        return std::uniform_int_distribution<std::size_t>(0, limit - 1)(random);
    };
    for (const char* code : {"PARCEL", "FENCE"}) {
        MapObject object(Code(code));
        object.EditParts().visible = VerticesOf("1 2 3 4 1");
        VertexEdit edit = Edit(object);
        std::size_t rowCount = edit.GetVertices().size();
        edit.SetListener([&](const VertexEdit::RowChange& change) { rowCount += change.inserted - change.removed; });
        const auto state = [&] { return State{TextOf(object.Parts().visible), edit.GetCurrent()}; };
        std::vector<State> undo, redo;
        for (int i = 0; i < 3000; ++i) {
            const std::size_t count = edit.GetVertices().size();
            VertexEdit::Rows rows;
            for (std::size_t row = 0; row <= count; ++row)
                if (below(3) == 0)
                    rows.push_back(row);
            if (below(3) == 0)
                edit.SetCurrent(below(count + 1));
            const State before = state();
            switch (below(8)) {
            case 0:
                if (edit.Undo()) {
                    ASSERT_EQ(state(), undo.back());
                    undo.pop_back();
                    redo.push_back(before);
                }
                continue;
            case 1:
                if (edit.Redo()) {
                    ASSERT_EQ(state(), redo.back());
                    redo.pop_back();
                    undo.push_back(before);
                }
                continue;
            case 2:
                edit.SetMarks(rows, VertexFlags::FromBits(static_cast<std::uint16_t>(below(4) << 5)));
                break;
            case 3:
                edit.SetGap(rows, below(2) == 0);
                break;
            case 4:
                edit.Reverse(rows);
                break;
            case 5:
                if (count > 6)
                    edit.Remove(rows);
                break;
            default:
                edit.Insert(OBJHANDLE(ObjectKind::Point, static_cast<std::uint32_t>(below(10))));
            }
            ASSERT_EQ(rowCount, edit.GetVertices().size());
            if (state().vertices != before.vertices) {
                undo.push_back(before);
                redo.clear();
            }
        }
    }
}
