/*
 * Checks the editing of vertex lists: inserting, removing, moving, reversing and marking vertices
 * while rings stay closed and arcs stay whole, with undo and redo. Lists are written as text in
 * which the numbers are point indexes. A Record ties a VertexEdit to an ObjectEdit, and its text
 * is read from the edited object, so a change has to reach the object to be seen. Further tests
 * cover the letters used for vertices and the joining of two parcels.
 */
#include "../database/databasefixture.h"
#include "../database/vertextext.h"
#include "../exchange/jobfixture.h"
#include "core/attributes/attributes.h"
#include "core/database/geometry.h"
#include "core/editing/vertexedit.h"
#include "core/editing/vertexlists.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"

#include <functional>
#include <gmock/gmock.h>
#include <numbers>
#include <random>

using qv::VertexEdit;
using testing::ElementsAre;

class VertexEditTest : public DatabaseTest
{
public:
    // Corner i gets index i and stands at (i, i % 3), so 4 is at (4, 1) and 5 at (5, 2). The tests
    // name corners by index and count on these ten being the first points; the next one added gets
    // 10.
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

    // A record whose vertices are edited.
    struct Record
    {
        // The VertexEdit is attached before the object is opened, so it has to pick up the
        // vertices when the ObjectEdit begins.
        Record(CGDatabase& database, MapObject object) : edit(database), vertices(edit)
        {
            edit.BeginNew(std::move(object));
        }
        Record(CGDatabase& database, OBJHANDLE stored) : edit(database), vertices(edit) { edit.Begin(stored); }
        std::string Text() const { return TextOf(edit.Object().Parts().visible); }

        // Has to be declared before `vertices`, which is built on it.
        qv::ObjectEdit edit;
        VertexEdit vertices;
    };
};

TEST_F(VertexEditTest, RingsOfAnAreaAreMarkedWhileTheyGrow)
{
    Record record(database, Area("1 2 3 1 4 5 6 4"));
    VertexEdit& edit = record.vertices;
    const auto arrows = [&] {
        std::string text;
        for (const qv::EditedVertex& vertex : edit.GetVertices())
            text += vertex.flags.HasAny(ContourStart) ? '>' : '.';
        return text;
    };
    EXPECT_EQ(arrows(), ">...>...");
    // Row 4 starts the second ring, so no side leads to it from row 3.
    EXPECT_FALSE(edit.GetSideLength(4));
    EXPECT_EQ(edit.GetSideLength(5), GMVectLen({4, 1}, {5, 2}));
    // Marking the starts of the rings does not count as a change to the object.
    EXPECT_FALSE(record.edit.IsModified());
    edit.Remove({3});
    EXPECT_EQ(arrows(), "......."); // 1 2 3 4 5 6 4: the first ring is open
    EXPECT_EQ(record.Text(), "1 2 3 4 5 6 4");
    edit.Undo();
    EXPECT_EQ(arrows(), ">...>...");
}

TEST_F(VertexEditTest, ReversingRowsExchangesPointsAndLeavesMarks)
{
    MapObject fence(Code("FENCE"));
    fence.EditParts().visible = VerticesOf("0( 1 2* 3 4 5 6 7 8 9");
    Record record(database, fence);
    VertexEdit& edit = record.vertices;
    // Points are exchanged among the chosen rows only: 2 and 9 swap, the middle row 5 keeps its
    // point, and the mark stays in row 2.
    edit.Reverse({2, 5, 9});
    EXPECT_EQ(record.Text(), "0( 1 9* 3 4 5 6 7 8 2");
    edit.Undo();
    // A single row reverses the whole list. Here marks follow their edges: the arc over 0 1 2 now
    // starts at 2, and what stood at 2 for the edge to 3 now stands at 3.
    edit.Reverse({4});
    EXPECT_EQ(record.Text(), "9 8 7 6 5 4 3* 2( 1 0");
}

TEST_F(VertexEditTest, WhatIsInsertedFollowsTheCurrentRow)
{
    Record record(database, MapObject(Code("FENCE")));
    VertexEdit& edit = record.vertices;
    // The mark waits for the first vertex inserted, which becomes `3a`. Waiting is no step to
    // undo.
    edit.SetMarks({0}, VertexFlag::FirstEdge); // of the row that is still to come
    EXPECT_FALSE(edit.CanUndo());
    edit.Insert(OBJHANDLE(ObjectKind::Point, 3));
    edit.Insert(OBJHANDLE(ObjectKind::Point, 4));
    edit.SetMarks({1}, VertexFlag::SecondEdge | VertexFlag::ArcStart);
    edit.SetCurrent(1);
    // The new point gets index 10 and goes in before vertex 4. It carries the edge mark `b` but
    // starts no arc, and the current row moves on to 2, which is vertex 4 again.
    edit.InsertAt({100, 100});
    // Here `a` stands for FirstEdge, `b` for SecondEdge and `(` for ArcStart.
    EXPECT_EQ(record.Text(), "3a 10b 4(b");
    EXPECT_EQ(edit.GetCurrent(), 2u);
    // The marks of the two rows differ, so they have none in common. Neither row has a gap, and
    // that is a common answer: false, not empty.
    EXPECT_FALSE(edit.GetCommonMarks({0, 1}));
    EXPECT_EQ(edit.GetCommonGap({0, 1}), false);
    // With no current row the place of insertion is the end, so the previous point is the last
    // one.
    edit.SetCurrent({});
    EXPECT_EQ(edit.GetPreviousPoint()->handle.Index(), 4u);
    EXPECT_FALSE(edit.Insert({}));
}

TEST_F(VertexEditTest, ACircleIsTwoArcs)
{
    Record record(database, Area(""));
    VertexEdit& edit = record.vertices;
    ASSERT_TRUE(edit.InsertCircle({50, 50}, 5));
    EXPECT_EQ(edit.GetVertices().front().point, edit.GetVertices().back().point);
    // A radius of 5 gives 25 pi. Straight sides between the vertices would enclose less, so the
    // arcs have to be there.
    EXPECT_NEAR(GetObjectArea(database, record.edit.Object()).value, 25 * std::numbers::pi, 0.01);

    Record parcel(database, Area("1+ 2 3 1"));
    // Row 2 lies within the ring, which must not be cut open: the circle goes behind it as a
    // contour of its own.
    parcel.vertices.SetCurrent(2);
    ASSERT_TRUE(parcel.vertices.InsertCircle({50, 50}, 5));
    EXPECT_TRUE(parcel.Text().starts_with("1+ 2 3 1 ")) << parcel.Text();
}

TEST_F(VertexEditTest, MovedVerticesThatShareAPointStayTogether)
{
    const OBJHANDLE stone = database.AddObject(MapObject(Code("STONE"), {7, 7}));
    Record record(database, Area("1 2 3 1"));
    VertexEdit& edit = record.vertices;
    edit.Insert(stone);
    // The shift is (1, 10). Rows 0 and 3 both stand on corner 1 and have to end on one point at
    // {2, 11}, or the ring would open. The stone in row 4 keeps its own point.
    edit.Move({0, 3, 4}, {1, 1}, {2, 11});
    const auto& rows = edit.GetVertices();
    EXPECT_EQ(rows[0].point, rows[3].point);
    EXPECT_EQ(edit.GetPoint(0)->position, (CQvPoint2{2, 11}));
    EXPECT_EQ(rows[4].point, stone.Index());
    EXPECT_EQ(database.GetVertexPoint({1, {}})->position, (CQvPoint2{1, 1})); // neighbours keep theirs
}

TEST_F(VertexEditTest, ARingStaysClosedWhateverHappensToItsStart)
{
    const auto insertAt = [](std::size_t row, std::initializer_list<std::uint32_t> points) {
        // The points are copied into a vector, because the array behind an initializer_list may be
        // gone by the time the returned function runs.
        return [=, added = std::vector(points)](VertexEdit& edit) {
            edit.SetCurrent(row);
            for (const std::uint32_t point : added)
                edit.Insert(OBJHANDLE(ObjectKind::Point, point));
        };
    };
    const auto move = [](std::size_t row) {
        // A shift by (3, 0) keeps i % 3, so corner 1 lands exactly on corner 4, and that point is
        // used instead of a new one.
        return [=](VertexEdit& edit) { edit.Move({row}, {0, 0}, {3, 0}); }; // to the corner three further on
    };
    const auto remove = [](const VertexEdit::Rows& rows) { return [=](VertexEdit& edit) { edit.Remove(rows); }; };
    struct Case
    {
        const char* before;
        std::function<void(VertexEdit&)> change;
        const char* after;
    };
    // In these texts `+` stands at the first vertex of a ring. Inserting 8 and 9 before row 0
    // makes 8 the start, so the closing row changes from 1 to 8. With 7 8 9 7 the second 7 closes
    // a ring of its own, and the old ring starts and ends with 1 again. Two 8s in a row close
    // nothing.
    for (const Case& c :
         {Case{"1+ 2 3 1", insertAt(0, {8, 9}), "8+ 9 1 2 3 8"},
          Case{"1+ 2 3 1 4+ 5 6 4", insertAt(4, {8}), "1+ 2 3 1 8+ 4 5 6 8"},
          Case{"1+ 2 3 1", insertAt(0, {7, 8, 9, 7}), "7+ 8 9 7 1+ 2 3 1"}, // a contour of its own
          Case{"1+ 2 3 1", insertAt(0, {8, 8}), "8+ 8 1 2 3 8"}, Case{"1+ 2 3 1", move(0), "4+ 2 3 4"},
          Case{"1+ 2 3 1", move(3), "4+ 2 3 4"},
          Case{"1+ 2 3 4 1",
               [](VertexEdit& edit) {
                   // Rows 0 and 2 exchange 1 and 3, and the closing row follows the new start 3.
                   edit.Reverse({0, 2});
               },
               "3+ 2 1 4 3"},
          Case{"1+ 2 3 4 1", remove({0}), "2+ 3 4 2"}, Case{"1+ 2 3 4 5 1", remove({0, 1}), "3+ 4 5 3"}}) {
        Record record(database, Area(c.before));
        c.change(record.vertices);
        EXPECT_EQ(record.Text(), c.after);
        // Several insertions are several steps, so undo is repeated until it returns false.
        while (record.vertices.Undo()) {
        }
        EXPECT_EQ(record.Text(), c.before);
    }
}

TEST_F(VertexEditTest, AnArcThatLosesAVertexBendsOverNoOther)
{
    struct Case
    {
        const char* before;
        std::size_t removed;
        const char* after;
    };
    // An arc covers three vertices, from the marked one on. Losing row 1 or 2 of the arc 1 2 3
    // ends it, while losing 4 does not touch it. In the fourth case vertex 4 ends one arc and
    // starts another, so both go. In the fifth the removed start was also the end of the arc 4 5
    // 1. In the last the arc lies in the other ring and stays.
    for (const Case& c : {Case{"1+( 2 3 4 5 1", 1, "1+ 3 4 5 1"}, Case{"1+( 2 3 4 5 1", 2, "1+ 2 4 5 1"},
                          Case{"1+( 2 3 4 5 1", 3, "1(+ 2 3 5 1"}, Case{"1+ 2( 3 4( 5 6 1", 3, "1+ 2 3 5 6 1"},
                          Case{"1+ 2 3 4( 5 1", 0, "2+ 3 4 5 2"}, Case{"1+ 2 3( 1 4+ 5 6 4", 4, "1+ 2 3( 1 5+ 6 5"}}) {
        Record record(database, Area(c.before));
        record.vertices.Remove({c.removed});
        EXPECT_EQ(record.Text(), c.after) << c.before;
    }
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

    Record record(database, handle);
    VertexEdit& edit = record.vertices;
    // The downloaded line went through the stone, which now stands at {30, 0}. Its middle vertex
    // therefore needs a live point at {20, 0}, without moving the stone back.
    ASSERT_TRUE(edit.RevertGeometry());
    ASSERT_EQ(edit.GetVertices().size(), 3u);
    EXPECT_EQ(edit.GetPoint(1)->position, (CQvPoint2{20, 0}));
    EXPECT_TRUE(edit.GetPoint(1)->IsLive());
    EXPECT_FALSE(record.edit.Commit().error.IsError());
    EXPECT_FALSE(edit.CanUndo());
    record.edit.BeginNew(MapObject(Code("FENCE")));
    // A new object has no downloaded geometry to go back to.
    EXPECT_FALSE(edit.RevertGeometry());
}

// Against lists that are copied whole for every step.
TEST_F(VertexEditTest, UndoAndRedoGiveEqualListsWhateverWasDone)
{
    // What undo and redo have to bring back: the vertices and also the current row.
    struct State
    {
        std::string vertices;
        std::optional<std::size_t> current;
        bool operator==(const State&) const = default;
    };
    // The fixed seed repeats the same steps, so a failure can be reproduced.
    std::mt19937 random(7);
    const auto below = [&](std::size_t limit) {
        // `limit` has to be at least 1, since limit - 1 would wrap around for 0.
        return std::uniform_int_distribution<std::size_t>(0, limit - 1)(random);
    };
    for (const char* code : {"PARCEL", "FENCE"}) {
        MapObject object(Code(code));
        object.EditParts().visible = VerticesOf("1 2 3 4 1");
        Record record(database, object);
        VertexEdit& edit = record.vertices;
        std::size_t rowCount = edit.GetVertices().size();
        // Counts rows from the reported changes alone. The count has to agree with the list after
        // each step, or a view that relies on the listener would go wrong.
        edit.SetListener([&](const VertexEdit::RowChange& change) { rowCount += change.inserted - change.removed; });
        const auto state = [&] { return State{record.Text(), edit.GetCurrent()}; };
        std::vector<State> undo, redo;
        for (int i = 0; i < 3000; ++i) {
            const std::size_t count = edit.GetVertices().size();
            VertexEdit::Rows rows;
            // Goes one beyond the last row on purpose: the row still to come may be chosen too.
            for (std::size_t row = 0; row <= count; ++row)
                if (below(3) == 0)
                    rows.push_back(row);
            if (below(3) == 0)
                edit.SetCurrent(below(count + 1));
            // Taken after the current row may have been set, because undo restores that row as it
            // was just before the step.
            const State before = state();
            switch (below(9)) {
            case 0:
                if (edit.Undo()) {
                    ASSERT_EQ(state(), undo.back());
                    undo.pop_back();
                    redo.push_back(before);
                }
                // Undo and redo have moved the states between the stacks themselves, so the
                // bookkeeping below must be skipped.
                continue;
            case 1:
                if (edit.Redo()) {
                    ASSERT_EQ(state(), redo.back());
                    redo.pop_back();
                    undo.push_back(before);
                }
                continue;
            case 2:
                // below(4) gives 0 to 3, so two neighbouring bits are set in each combination,
                // none included.
                edit.SetMarks(rows, VertexFlags::FromBits(static_cast<std::uint16_t>(below(4) << 5)));
                break;
            case 3:
                edit.SetGap(rows, below(2) == 0);
                break;
            case 4:
                edit.Reverse(rows);
                break;
            case 5: // another page changes the object
                // This goes past the VertexEdit, yet its rows, the listener and the undo steps
                // have to follow.
                record.edit.Change(qv::EditedPart::Vertices,
                                   [&](MapObject& copy) { copy.EditParts().visible = VerticesOf("4+ 5 6 7 4 2"); });
                break;
            case 6:
                // About a third of the rows is chosen each time, so without this limit the list
                // would soon run empty.
                if (count > 6)
                    edit.Remove(rows);
                break;
            default:
                // Covers 7 and 8, which makes insertion twice as likely as any other step and lets
                // the lists grow.
                edit.Insert(OBJHANDLE(ObjectKind::Point, static_cast<std::uint32_t>(below(10))));
            }
            ASSERT_EQ(rowCount, edit.GetVertices().size());
            // A step that leaves the vertices as they were is no undo step and must not discard
            // what can be redone.
            if (state().vertices != before.vertices) {
                undo.push_back(before);
                redo.clear();
            }
        }
    }
}

// One letter each: reports and lists have no room for more.
TEST_F(VertexEditTest, LettersTellVerticesApart)
{
    const CODESTC& parcel = Code("PARCEL");
    using enum VertexGeometry;
    const auto letter = [&](VertexGeometry geometry) {
        return std::string(VertexGeometryName(geometry, parcel, true));
    };
    EXPECT_EQ(letter(Primary) + letter(Visible) + letter(Plain), "PWZ");
    // Flags are written one after another with one character each. No flag at all has the letter O
    // instead of an empty text.
    EXPECT_EQ(VertexEdgeFlagsName(VertexFlag::ArcStart | VertexFlag::SecondEdge, true), "Ł2"_pl);
    EXPECT_EQ(VertexEdgeFlagsName({}, true), "O");
}

TEST_F(JobTest, AJoinedParcelGetsTheOutlineAndNothingElse)
{
    std::vector<OBJHANDLE> corners;
    // Six corners in pairs, 20 apart within a pair and 30 from one pair to the next: two parcels
    // of 20 by 30 that share the side from corner 2 to corner 3.
    for (int i = 0; i < 6; ++i)
        corners.push_back(AddCorner(5700000 + i % 2 * 20, 6500000 + i / 2 * 30));
    const auto parcel = [&](std::size_t first) {
        // The order +0, +1, +3, +2 walks around the rectangle; plain counting order would cross
        // itself.
        MapObject made = Shape(
            "GESDZI", {corners[first], corners[first + 1], corners[first + 3], corners[first + 2], corners[first]});
        Set(made, "POW", "600");
        return database.AddObject(qv::Normalized(database, made));
    };
    const OBJHANDLE one = parcel(0), other = parcel(2);
    MapObject building = Shape("GESBUD", {corners[4], corners[5], corners[3], corners[4]});
    // The relation is set on the building, but the other parcel shows it as well, as the last
    // check relies on.
    building.EditParts().relations = {{codes->GetRelation("Budynki na działkach"_pl), other, true}};
    database.AddObject(qv::Normalized(database, building));
    qv::ObjectEdit edit(database);
    ASSERT_TRUE(edit.Begin(one));
    ASSERT_TRUE(VertexEdit(edit).Join(*database.GetLiveObject(other)));
    ASSERT_FALSE(edit.Commit().error.IsError());
    const MapObject& joined = *database.GetLiveObject(one);
    // Two parcels of 600 give 1200, while POW below remains 600: the attribute is neither summed
    // nor computed anew.
    EXPECT_EQ(GetObjectArea(database, joined).value, 1200);
    EXPECT_EQ(joined.ValueOf("POW"), "600");
    EXPECT_TRUE(joined.Parts().relations.empty());
    // Joining takes nothing from the other parcel, which is still live and keeps its building.
    EXPECT_EQ(database.GetLiveObject(other)->Parts().relations.size(), 1U);
}
