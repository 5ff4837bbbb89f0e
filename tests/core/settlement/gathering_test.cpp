// The right objects of the job take part in a settlement, with their whole outline.
#include "../exchange/jobfixture.h"
#include "core/settlement/gathering.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class Gathering : public JobTest
{
protected:
    Gathering() { codes->ResetCodeRights(true); }

    std::vector<VERTSTC> Corners(double x0, double y0, double x1, double y1,
                                 VertexFlag start = VertexFlag::OuterContour)
    {
        std::vector<VERTSTC> corners;
        for (const auto& [x, y] : {std::pair(x0, y0), {x0, y1}, {x1, y1}, {x1, y0}, {x0, y0}})
            corners.push_back(
                {AddCorner(5700000 + x, 6500000 + y).Index(), corners.empty() ? VertexFlags(start) : VertexFlags()});
        return corners;
    }
    OBJHANDLE Add(const char* code, std::vector<VERTSTC> corners, const char* identifier = nullptr)
    {
        MapObject area(*codes->GetCodeByName(code));
        area.EditParts().visible = std::move(corners);
        if (identifier) // from the centre
            Set(area, "_identifier", identifier);
        CGDatabase::Untracked fromCentre(database);
        if (!identifier)
            fromCentre.End();
        const OBJHANDLE added = database.AddObject(std::move(area));
        EXPECT_TRUE(added) << code;
        return added;
    }
    std::vector<OBJHANDLE> Classifying(OBJHANDLE parcel, qv::SettlementKind kind)
    {
        input = GatherSettlement(database, std::vector{parcel, parcel}, GetClassifyingCodes(*codes, kind).codes, 4);
        std::vector<OBJHANDLE> objects;
        for (const qv::ClassifiedArea& area : input.classified)
            objects.push_back(area.object);
        return objects;
    }

    qv::SettlementInput input;
};

} // namespace

TEST_F(Gathering, SettlesNewParcelsAgainstRemovedOnes)
{
    const OBJHANDLE old = Add("GESDZI", Corners(0, 0, 100, 100), "PL.1");
    const CQvError removal = database.RemoveObject(old);
    ASSERT_FALSE(removal.IsError()) << removal.GetMessage();
    const OBJHANDLE made = Add("GESDZI", Corners(0, 0, 100, 50));
    EXPECT_THAT(Classifying(made, qv::SettlementKind::OldParcels), ElementsAre(old));
    ASSERT_EQ(input.parcels.size(), 1U); // chosen twice
    EXPECT_NEAR(input.parcels[0].planeArea, 5000, 1e-6);
    EXPECT_NEAR(input.parcels[0].correctedArea, 5000.77, 0.005); // the map is smaller there than the ground
    EXPECT_TRUE(input.faulty.empty());
}

// 7/1 and 7/2 are joined and divided anew.
TEST_F(Gathering, FormerParcelsAreThoseOfBefore)
{
    const OBJHANDLE first = Add("GESDZI", Corners(0, 0, 100, 50), "PL.1"),
                    second = Add("GESDZI", Corners(0, 50, 100, 100), "PL.2");
    MapObject joined = *database.GetLiveObject(first);
    joined.EditParts().visible = Corners(0, 0, 100, 100);
    joined.EditParts().primary.clear();
    ASSERT_FALSE(database.CommitObjectChange(std::move(joined)).IsError());
    ASSERT_FALSE(database.RemoveObject(second).IsError());
    const OBJHANDLE made = Add("GESDZI", Corners(0, 30, 100, 100));
    EXPECT_THAT(Classifying(made, qv::SettlementKind::OldParcels), ElementsAre(first, second));
    const auto settled = SettleAreas(input.parcels, input.classified, {0, 1, false, QvRoundErrType::BySize});
    ASSERT_TRUE(settled);
    ASSERT_EQ(settled->front().pieces.size(), 2U);
    EXPECT_EQ(settled->front().pieces[0].area + settled->front().pieces[1].area, 7000);
}

TEST_F(Gathering, FormerParcelsLastWithoutTheirPoints)
{
    const OBJHANDLE removed = Add("GESDZI", Corners(0, 0, 100, 50), "PL.1"),
                    moved = Add("GESDZI", Corners(0, 50, 100, 100), "PL.2");
    const OBJHANDLE made = Add("GESDZI", Corners(0, 0, 100, 100));
    ASSERT_FALSE(database.RemoveObject(removed).IsError());
    for (const OBJHANDLE handle : {removed, moved}) {
        const OBJHANDLE corner(ObjectKind::Point, database.GetLiveObject(handle)->Parts().visible[1].point);
        MapObject point = *database.GetLiveObject(corner);
        point.position.x -= 0.4;
        ASSERT_FALSE((handle == removed ? database.RemoveObject(corner) : database.CommitObjectChange(std::move(point)))
                         .IsError());
    }
    EXPECT_THAT(Classifying(made, qv::SettlementKind::OldParcels), ElementsAre(removed, moved));
    EXPECT_TRUE(input.faulty.empty());
}

TEST_F(Gathering, LeavesOutTheHolesOfContours)
{
    std::vector<VERTSTC> contour = Corners(0, 0, 100, 100);
    const std::vector<VERTSTC> hole = Corners(20, 20, 40, 40, VertexFlag::Hole);
    contour.insert(contour.end(), hole.begin(), hole.end());
    ASSERT_FALSE(database.RemoveObject(Add("GESKLU", Corners(0, 0, 50, 50), "PL.1")).IsError()); // no use any more
    const OBJHANDLE land = Add("GESKLU", contour), parcel = Add("GESDZI", Corners(0, 0, 50, 50));
    ASSERT_THAT(Classifying(parcel, qv::SettlementKind::LandClasses), ElementsAre(land));
    const auto settled = SettleAreas(input.parcels, input.classified, {0, 1, false, QvRoundErrType::BySize});
    ASSERT_TRUE(settled);
    ASSERT_EQ(settled->front().summed.size(), 1U);
    EXPECT_EQ(settled->front().summed[0].area, 2500 - 400);
}

TEST_F(Gathering, AChosenLineIsSettledByItsLength)
{
    const auto line = [&](std::initializer_list<double> places) {
        std::vector<VERTSTC> vertices;
        for (const double y : places)
            vertices.push_back({AddCorner(5700000, 6500000 + y).Index()});
        return vertices;
    };
    const OBJHANDLE pipe = Add("GULKSP", line({0, 100})), besidePipe = Add("GULKSP", line({70, 130}));
    const OBJHANDLE parcel = Add("GESDZI", Corners(-10, 0, 10, 40), "PL.1");
    const std::vector<qv::ClassifyingCode> classes = {{codes->GetCodeByName("GESDZI"), CQvDescriptionFormat("'P'")},
                                                      {codes->GetCodeByName("GULKSP"), CQvDescriptionFormat("'L'")}};
    input = GatherSettlement(database, std::vector{pipe, parcel}, classes, 4, std::vector{besidePipe});
    ASSERT_EQ(input.parcels.size(), 1U);
    EXPECT_NEAR(input.parcels[0].planeArea, 100, 1e-6);
    const auto settled = SettleAreas(input.parcels, input.classified, {0, 1, false, QvRoundErrType::BySize});
    ASSERT_TRUE(settled);
    ASSERT_EQ(settled->front().pieces.size(), 2U);
    EXPECT_EQ(settled->front().pieces[0].key, "P");
    EXPECT_EQ(settled->front().pieces[0].area, 40);
    EXPECT_EQ(settled->front().pieces[1].key, "L");
    EXPECT_EQ(settled->front().pieces[1].area, 30);
}
