#include "../../core/presentation/presentationfixture.h"
#include "gui/map/snapping.h"
#include "samplemap.h"

#include <gmock/gmock.h>

using qv::ViewMode;

namespace {

// A parcel with a pipe through it, a round flower bed, an address point, and a line of the job's own drawing.
class SnappingTest : public PresentationTest
{
protected:
    SnappingTest()
    {
        Add("GESDZI", "0,0 100,0 100,100 0,100 0,0");
        Add("BOLOGT", "30,-10 30,110");
        Add("BOLOGT", "200,0( 210,10 220,0");
        Add("GEPADR", "80.2,80.1");
        CPrimPolyline line;
        line.points = {{-50, 0}, {-50, 100}};
        database.Drawing().Add(line);
        line.points = {{-60, 50}, {-40, 50}};
        database.Drawing().Add(line);
        Add("BOLOGT", "100,200 100,300");
        line.points = {{101, 200}, {101, 250}};
        database.Drawing().Add(line);
        line.points = {{-20, 70}, {0, 70}};
        database.Drawing().Add(line);
    }

    std::optional<CQvPoint2> SnapNear(ViewMode mode, double north, double east) const
    {
        qv::MapContent content(database, measure);
        const qv::ContentSource source(content);
        const qv::ViewClick click{{north, east}, {north - 1, east - 1, north + 1, east + 1}};
        return Snap({database, content, source, style}, mode, click);
    }

    qv::MapStyle style = qv::test::PlainStyle();
};

} // namespace

TEST_F(SnappingTest, FindsTheExactPlaceThatAClickMeans)
{
    struct Case
    {
        const char* what;
        ViewMode mode;
        CQvPoint2 click;
        std::optional<CQvPoint2> found;
    };
    const Case cases[] = {
        {"anywhere", ViewMode::FreePoint, {55.5, 44.4}, {{55.5, 44.4}}},
        {"a point", ViewMode::SnapToPoint, {80, 80}, {{80.2, 80.1}}},
        {"no point on a plain line", ViewMode::SnapToPoint, {0.3, 50}, {}},
        {"a crossing", ViewMode::SnapToIntersection, {30.4, 0.6}, {{30, 0}}},
        {"one line has no crossing", ViewMode::SnapToIntersection, {30.4, 50}, {}},
        {"beside a line", ViewMode::SnapToNearest, {30.4, 50}, {{30, 50}}},
        {"a corner", ViewMode::SnapToVertex, {99.5, 100.7}, {{100, 100}}},
        {"the middle of an arc is no corner", ViewMode::SnapToVertex, {202.93, 7.07}, {}},
        {"its centre", ViewMode::SnapToCentre, {202.93, 7.07}, {{210, 0}}},
        {"a straight line has none", ViewMode::SnapToCentre, {30, 50}, {}},
        {"on the drawing", ViewMode::SnapToNearest, {-50.5, 20}, {{-50, 20}}},
        {"a crossing of the drawing", ViewMode::SnapToIntersection, {-50.5, 50.2}, {{-50, 50}}},
        {"a corner of an object beside one of the drawing", ViewMode::SnapToVertex, {100.9, 200}, {{100, 200}}},
        {"its line beside one of the drawing", ViewMode::SnapToNearest, {100.9, 220}, {{100, 220}}},
        {"a drawn line that ends on a side", ViewMode::SnapToVertex, {0.3, 70.2}, {{0, 70}}},
        {"nothing there", ViewMode::SnapToNearest, {500, 500}, {}},
        {"a crossing beside it", ViewMode::SnapToIntersection, {31.2, 0.1}, {}},
    };
    for (const Case& one : cases) {
        const auto found = SnapNear(one.mode, one.click.x, one.click.y);
        ASSERT_EQ(found.has_value(), one.found.has_value())
            << one.what << (found ? found->x : 0) << " " << (found ? found->y : 0);
        if (found) {
            EXPECT_NEAR(found->x, one.found->x, 1e-6) << one.what;
            EXPECT_NEAR(found->y, one.found->y, 1e-6) << one.what;
        }
    }
}

TEST_F(SnappingTest, AClickOnTheEdgeOfAWideLineMeansItsAxis)
{
    Add("BOLOGT", "500,0 500,100");
    EXPECT_FALSE(SnapNear(ViewMode::SnapToNearest, 502, 50));
    style.lineWidths = true;
    style.metresPerMillimetre = 20;
    EXPECT_EQ(SnapNear(ViewMode::SnapToNearest, 502, 50), CQvPoint2(500, 50));
}

TEST_F(SnappingTest, MeetsAWideBendWhereItIsDrawn)
{
    Add("BOLOGT", "1000,0( 1003.1373,50 1000,100"); // with a radius of 400 metres
    const CQvPoint2 onTheBend{1001.3756, 12.5};
    const auto found = SnapNear(ViewMode::SnapToNearest, onTheBend.x, onTheBend.y);
    ASSERT_TRUE(found);
    EXPECT_NEAR(found->x, onTheBend.x, 0.001);
    EXPECT_NEAR(found->y, onTheBend.y, 0.001);
}
