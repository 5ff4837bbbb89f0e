/*
 * Checks how a drawing hands out, frees and restores the places of its elements. A handle holds a
 * kind and an index, freed indexes are used again from the lowest up, and recorded changes can be
 * taken back to a mark. Layers and block definitions are found by name in any case.
 */
#include "core/database/jobdrawing.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(JobDrawing, TakesTheLowestFreedPlaceAgain)
{
    JobDrawing drawing;
    std::vector<PRIMHANDLE> points;
    for (int i = 0; i < 4; ++i)
        points.push_back(drawing.Add(CPrimPoint()));
    const PRIMHANDLE line = drawing.Add(CPrimPolyline());
    drawing.Remove(points[2]);
    drawing.Remove(points[1]);
    // Removing twice must not put the place on the free list twice.
    drawing.Remove(points[1]);
    // The line comes first though it was added last.
    EXPECT_THAT(drawing.Elements(), ElementsAre(line, points[0], points[3]));
    const std::uint64_t revision = drawing.Revision();
    EXPECT_EQ(drawing.Add(CPrimPoint()), points[1]);
    EXPECT_EQ(drawing.Add(CPrimPoint()), points[2]);
    EXPECT_GT(drawing.Revision(), revision);
    // A handle keeps its kind, so a text cannot take a point's place.
    EXPECT_FALSE(drawing.Replace(points[0], CPrimText()));
    EXPECT_EQ(drawing.Find(PRIMHANDLE(PRIMHANDLE::Kind::Block, 0)), nullptr);
}

TEST(JobDrawing, ChangesOfElementsAreTakenBackInTheirOrder)
{
    JobDrawing drawing;
    const PRIMHANDLE kept = drawing.Add(CPrimPoint{{}, 1, {}});
    const PRIMHANDLE removed = drawing.Add(CPrimPoint{{}, 2, {}});
    const std::size_t outer = drawing.StartRecording();
    drawing.Remove(removed);
    const std::size_t inner = drawing.StartRecording();
    // This point gets the place just freed, so it has to go before the removed one can return.
    drawing.Add(CPrimPoint{{}, 3, {}});
    drawing.Replace(kept, CPrimPoint{{}, 4, {}});
    drawing.TakeBack(inner);
    EXPECT_THAT(drawing.Elements(), ElementsAre(kept));
    drawing.TakeBack(outer);
    drawing.StopRecording();
    EXPECT_THAT(drawing.Elements(), ElementsAre(kept, removed));
    EXPECT_EQ(std::get<CPrimPoint>(*drawing.Find(kept)).style, 1);
    EXPECT_EQ(std::get<CPrimPoint>(*drawing.Find(removed)).style, 2);
    // Both old places are taken again, which leaves 2 as the next.
    EXPECT_EQ(drawing.Add(CPrimPoint()).Index(), 2u);
}

TEST(JobDrawing, NamesAreComparedWithoutCase)
{
    JobDrawing drawing;
    const PrimitiveLayer* layer = drawing.FindOrAddLayer("Ramka");
    EXPECT_EQ(drawing.FindOrAddLayer("RAMKA"), layer);
    EXPECT_TRUE(drawing.SetLayerVisible("ramka", false));
    EXPECT_FALSE(layer->visible);
    def_symbol block;
    block.name = "Blok";
    const def_symbol* added = drawing.AddBlockDef(block);
    // A second block of the same name is refused.
    EXPECT_EQ(drawing.AddBlockDef(block), nullptr);
    EXPECT_EQ(drawing.FindBlockDef("BLOK"), added);
}
