#include "presentationfixture.h"

#include <gmock/gmock.h>

using namespace qv;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<OBJHANDLE> ObjectsIn(const MapContent& content, const Extent& window)
{
    std::vector<OBJHANDLE> objects;
    for (const DrawnObject& drawn : content.Query(window))
        objects.push_back(drawn.key.object);
    return objects;
}

} // namespace

TEST_F(PresentationTest, ObjectsAreDrawnInTheOrderOfTheirCodes)
{
    const OBJHANDLE corner = Add("GEPPGD", "0,0");
    const OBJHANDLE house = Add("GESBUD", "2,2 2,12 10,12 10,2 2,2");
    const OBJHANDLE parcel = Add("GESDZI", "0,0 0,30 30,30 30,0 0,0");
    const OBJHANDLE far = Add("GESDZI", "5000,0 5000,30 5030,30 5030,0 5000,0");
    const MapContent content(database, measure);
    // The ground below a house is hidden, so it stands in the picture twice.
    EXPECT_THAT(ObjectsIn(content, {0, 0, 30, 30}), ElementsAre(parcel, corner, house, house));
    EXPECT_THAT(ObjectsIn(content, {5010, 10, 5011, 11}), ElementsAre(far));
    EXPECT_EQ(content.Query({0, 0, 30, 30})[2].key.kind, DrawKind::Blanking);
}

TEST_F(PresentationTest, TheMapFollowsChanges)
{
    const OBJHANDLE house = Add("GESBUD", "2,2 2,12 10,12 10,2 2,2");
    MapContent content(database, measure);
    Extent changed;
    database.AddListener([&](const ChangeNotice& notice) { changed = content.Update(notice); });
    const Extent whole = content.GetWholeExtent();
    EXPECT_EQ(whole, content.GetList(house)->extent);

    EXPECT_FALSE(
        database.MovePoint(OBJHANDLE(ObjectKind::Point, Get(house).Parts().visible[1].point), {2, 500}).IsError());
    EXPECT_TRUE(changed.Contains({2, 500}));
    EXPECT_THAT(ObjectsIn(content, {1, 495, 3, 501}), ElementsAre(house, house));
    EXPECT_FALSE(database.EraseObject(house).IsError());
    EXPECT_THAT(ObjectsIn(content, {0, 0, 1000, 1000}), IsEmpty());
    EXPECT_TRUE(content.GetWholeExtent().IsEmpty());
}
