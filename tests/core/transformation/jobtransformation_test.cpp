// A job in another coordinate system.
#include "../database/databasefixture.h"
#include "../presentation/presentationfixture.h"
#include "core/attributes/attributes.h"
#include "core/database/jobbinding.h"
#include "core/register/offices.h"
#include "core/transformation/jobtransformation.h"
#include "qvcommon/geometry/angles.h"

#include <atomic>

namespace {

class JobTransformationTest : public DatabaseTest
{
public:
    JobTransformationTest()
    {
        JobData job = database.GetJob();
        job.ucs = *GetAllowedUcs("2000_18", 0);
        database.SetJob(job);
    }

    static qv::SystemChange ToNational() { return {*GetAllowedUcs("1992", 0)}; }

    // Far from any real formula, so that nothing fits by chance.
    qv::JobTransformation shift{[](const CQvPoint2& place) -> qv::Result<CQvPoint2> {
        if (place.x > 5'800'000)
            return CQvError("outside");
        return CQvPoint2{place.x - 5'000'000, place.y - 6'000'000};
    }};
};

TEST_F(JobTransformationTest, MovesEverythingOfEveryVersionInOneStep)
{
    const OBJHANDLE a = AddCorner(5'700'000, 6'500'000), b = AddCorner(5'700'000, 6'500'100),
                    c = AddCorner(5'700'100, 6'500'100);
    MapObject parcel = Shape("PARCEL", {a, b, c});
    Set(parcel, "_number", "7");
    DESCPLACESTC label;
    label.position = {5'700'050, 6'500'050};
    label.leader = {5'700'060, 6'500'060};
    parcel.EditParts().descriptionPlacements = {label};
    auto drawing = std::make_shared<CPrimObjContainer>();
    drawing->points.emplace_back().position = {5'700'010, 6'500'010, 0};
    for (const std::array<double, 3>& alignment : {std::array{0., 5'700'020., 6'500'020.}, std::array{0., 0., 0.}}) {
        CPrimObjText& text = drawing->texts.emplace_back();
        text.x = 5'700'010;
        text.y = 6'500'010;
        text.kept = alignment;
    }
    CPrimObjBlock& block = drawing->blocks.emplace_back();
    block.x = 5'700'010;
    block.y = 6'500'010;
    block.attributes.emplace_back().kept = {0, 1, 5'700'030, 6'500'030, 0};
    parcel.EditParts().ownPrimitives = drawing;
    const OBJHANDLE area = AddDownloaded(std::move(parcel), "P");
    int notices = 0;
    database.AddListener([&](const ChangeNotice&) { ++notices; });

    ASSERT_FALSE(ChangeJobSystem(database, shift, ToNational()).IsError());
    EXPECT_EQ(notices, 1);
    EXPECT_EQ(database.GetJob().ucs.GetName(), "1992");
    EXPECT_EQ(Get(a).position, (CQvPoint2{700'000, 500'000}));
    const PartsView parts = Get(area).Parts();
    EXPECT_EQ(parts.descriptionPlacements[0].position, (CQvPoint2{700'050, 500'050}));
    EXPECT_EQ(parts.descriptionPlacements[0].leader, (CQvPoint2{700'060, 500'060}));
    EXPECT_EQ(parts.ownPrimitives->points.at(0).position.x, 700'010);
    EXPECT_EQ(parts.ownPrimitives->texts.at(0).kept, (std::array{0., 700'020., 500'020.}));
    EXPECT_EQ(parts.ownPrimitives->texts.at(1).kept, (std::array{0., 0., 0.}));
    EXPECT_EQ(parts.ownPrimitives->blocks.at(0).attributes.at(0).kept, (std::array{0., 1., 700'030., 500'030., 0.}));
    EXPECT_TRUE(database.FindInExtent({700'020, 500'060, 700'030, 500'070}, OBJSEL::Areas) ==
                std::vector<OBJHANDLE>{area});
    EXPECT_TRUE(Get(area).flags.Has(ObjectFlag::Changed));

    // Going back to the centre's version must not lead back into the old system.
    ASSERT_TRUE(Get(area).original);
    const std::vector<OBJHANDLE> reverted = database.CollectRevertSet(area);
    ASSERT_FALSE(database.RevertObjects(reverted).IsError());
    EXPECT_EQ(Get(area).Parts().descriptionPlacements[0].position, (CQvPoint2{700'050, 500'050}));
    EXPECT_EQ(database.GetVertexPoint(Get(area).Parts().visible[0])->position, (CQvPoint2{700'000, 500'000}));
}

// Its coordinates would get onto the centre's map.
TEST_F(JobTransformationTest, AJobOfACentreIsHandedInOnlyInTheCentresSystem)
{
    MapObject dated(Code("STONE"), {5'700'000, 6'500'000});
    Set(dated, "_modification_date", "2020-05-05T12:00:00");
    const OBJHANDLE still = AddDownloaded(std::move(dated), "S"),
                    moved = AddDownloaded(MapObject(Code("STONE"), {5'700'010, 6'500'000}), "M");
    JobData job = database.GetJob();
    std::tie(job.serviceAddress, job.jobIdentifier, job.materialCode) = std::tuple("https://a.example", "GK.1", 7);
    database.SetJob(job);
    ASSERT_FALSE(database.MovePoint(moved, {5'700'011, 6'500'000}).IsError());
    const OBJHANDLE handedIn = database.AddObject(MapObject(Code("STONE"), {5'700'020, 6'500'000}));
    database.SetObjectFlags(handedIn, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    ASSERT_FALSE(ChangeJobSystem(database, shift, ToNational()).IsError());
    EXPECT_EQ(database.GetJob().centreSystem, "2000_18");
    EXPECT_TRUE(CanAutoUpdate(database.GetJob()).IsError());

    const qv::JobTransformation back{[](const CQvPoint2& place) -> qv::Result<CQvPoint2> {
        return CQvPoint2{place.x + 5'000'000, place.y + 6'000'000};
    }};
    ASSERT_FALSE(ChangeJobSystem(database, back, {*GetAllowedUcs("2000_18", 0)}).IsError());
    EXPECT_FALSE(CanAutoUpdate(database.GetJob()).IsError());
    EXPECT_FALSE(Get(still).flags.HasAny(AnyChange));
    EXPECT_EQ(Get(still).ValueOf("_modification_date"), "2020-05-05T12:00:00");
    EXPECT_FALSE(Get(handedIn).flags.HasAny(AnyChange));
    EXPECT_TRUE(Get(moved).flags.Has(ObjectFlag::Changed));
}

TEST_F(JobTransformationTest, WhatPointsSomewhereTurnsWithTheMap)
{
    constexpr double turn = 0.5, scale = 1.001, east = qv::Pi / 2;
    const CQvPoint2 place{5'700'000, 6'500'000};
    shift.places = [&](const CQvPoint2& at) -> qv::Result<CQvPoint2> {
        const double x = scale * (at.x - place.x), y = scale * (at.y - place.y);
        return CQvPoint2{700'000 + x * std::cos(turn) - y * std::sin(turn),
                         500'000 + x * std::sin(turn) + y * std::cos(turn)};
    };
    MapObject stone(Code("STONE"), place);
    ObjectParts& parts = stone.EditParts();
    // Level texts and upright symbols stay so; what has only an angle lies where its code puts it.
    for (const double angle : {east, 1.0, qv::NotSet})
        parts.descriptionPlacements.emplace_back().angle = angle;
    parts.descriptionPlacements[0].position = place;
    for (const double angle : {0.0, 6.0, qv::NotSet}) {
        parts.symbolPlacements.emplace_back().position = place;
        parts.symbolPlacements.back().parameters[1] = angle;
    }
    auto drawing = std::make_shared<CPrimObjContainer>();
    CPrimObjArc& arc = drawing->arcs.emplace_back();
    arc.centre = {place.x, place.y, 0};
    arc.radius = 20;
    arc.startAngle = 0;
    arc.endAngle = 6;
    parts.ownPrimitives = drawing;
    const OBJHANDLE handle = database.AddObject(std::move(stone));

    ASSERT_FALSE(ChangeJobSystem(database, shift, ToNational()).IsError());
    const PartsView moved = Get(handle).Parts();
    EXPECT_EQ(moved.descriptionPlacements[0].angle, east);
    EXPECT_NEAR(moved.descriptionPlacements[1].angle, 1 + turn, 1e-9);
    EXPECT_EQ(moved.descriptionPlacements[2].angle, qv::NotSet);
    EXPECT_EQ(moved.symbolPlacements[0].parameters[1], 0);
    EXPECT_NEAR(moved.symbolPlacements[1].parameters[1], 6 + turn - qv::FullCircle, 1e-9);
    EXPECT_EQ(moved.symbolPlacements[2].parameters[1], qv::NotSet);
    const CPrimObjArc& turned = moved.ownPrimitives->arcs.at(0);
    EXPECT_NEAR(turned.radius, 20 * scale, 1e-6);
    EXPECT_NEAR(turned.startAngle, turn, 1e-9);
    EXPECT_NEAR(turned.endAngle, 6 + turn - qv::FullCircle, 1e-9);
}

// The demonstration's codes, but with auxiliary coordinates for manholes.
std::string WithAuxiliaryFields()
{
    std::string text;
    EXPECT_FALSE(qv::ReadWholeFile(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini", text, 1 << 24).IsError());
    const std::size_t manholes = text.find("POLE=RZD", text.find("WART=GUPKST"));
    return text.insert(manholes, "POLE=_aux_coord_syst_ID,80,1,0,0,0,System\r\nPOLE=_aux_X,81,3,0,11,2,X\r\n"
                                 "POLE=_aux_Y,82,3,0,11,2,Y\r\nPOLE=_aux_H,83,3,0,11,2,H\r\n");
}

// Between two systems of heights everything that is a height goes along, there and back, typed or taken from the point.
TEST(JobHeights, CoversBottomsAndContoursGoAlong)
{
    struct Heights : PresentationTest
    {
        Heights() : PresentationTest(WithAuxiliaryFields()) {}
        void TestBody() override {}
        using PresentationTest::database;
    } job;
    CGDatabase& database = job.database;
    JobData data = database.GetJob();
    data.ucs = *GetAllowedUcs("2000_18", 0);
    database.SetJob(data);
    const OBJHANDLE manhole = job.Add("GUPKST", "5700000,6500000", {{"_H", "86.5"}, {"RZG", "86.55"}, {"RZD", "84.2"}}),
                    contour = job.Add("BOLWAR", "5700000,6500000 5700010,6500010", {{"_H", "85"}});
    const auto heights = [&] {
        std::string text;
        for (const auto& [object, field] :
             {std::pair(manhole, "_H"), {manhole, "RZG"}, {manhole, "RZD"}, {contour, "_H"}})
            text += std::string(job.Get(object).ValueOf(field)) + " ";
        return text;
    };
    const auto by = [](double north, double east) -> qv::PointTransformation {
        return [=](const CQvPoint2& at) -> qv::Result<CQvPoint2> { return CQvPoint2{at.x + north, at.y + east}; };
    };
    const qv::SystemChange there{*GetAllowedUcs("1992", 0)}, back{*GetAllowedUcs("2000_18", 0)};
    const std::string before = heights(), after = "86.67 86.72 84.37 85.17 ";
    ASSERT_FALSE(ChangeJobSystem(database, {.places = by(-5e6, -6e6), .heightShift = 0.17}, there).IsError());
    EXPECT_EQ(heights(), after);
    for (const auto& [shift, differing] : {std::pair(-0.17, 0U), {-0.3, 1U}})
        EXPECT_EQ(qv::FindAuxiliaryOffsets(database, {.places = by(5e6, 6e6), .heightShift = shift}, back.target).count,
                  differing);
    ASSERT_FALSE(ChangeJobSystem(database, {.places = by(5e6, 6e6), .heightShift = -0.17}, back).IsError());
    EXPECT_EQ(heights(), before);
    ASSERT_FALSE(ChangeJobSystem(database, {.places = by(-5e6, -6e6), .heightShift = 0.17}, there).IsError());
    ASSERT_FALSE(ChangeJobSystem(database, {.places = by(5e6, 6e6)}, back).IsError());
    EXPECT_EQ(heights(), "86.5 86.55 84.2 85.17 ") << "the manhole knows its height there";
    ASSERT_FALSE(ChangeJobSystem(database, {.heightShift = 0.17}, back).IsError());
    EXPECT_EQ(heights(), "86.67 86.72 84.37 85.34 ");
}

TEST_F(JobTransformationTest, PointsWithoutAPlaceStayWithoutOne)
{
    const OBJHANDLE nowhere = database.AddObject(MapObject(Code("STONE")));
    const OBJHANDLE corner = AddCorner(5'700'000, 6'500'000);
    EXPECT_FALSE(ChangeJobSystem(database, shift, ToNational()).IsError());
    EXPECT_TRUE(Get(nowhere).position.IsNull());
    EXPECT_EQ(Get(corner).position.x, 700'000);
    EXPECT_FALSE(qv::SetAuxiliaryCoordinates(database, std::array{nowhere}, shift, "1992", true).IsError());
}

TEST_F(JobTransformationTest, OnePointThatCannotGoStopsAll)
{
    const OBJHANDLE inside = AddCorner(5'700'000, 6'500'000);
    AddCorner(5'900'000, 6'500'000);
    const CQvError error = ChangeJobSystem(database, shift, ToNational());
    EXPECT_TRUE(error.IsError());
    EXPECT_EQ(Get(inside).position.x, 5'700'000);
    EXPECT_EQ(database.GetJob().ucs.GetName(), "2000_18");
}

TEST_F(JobTransformationTest, WhoeverStopsItKeepsHisJob)
{
    const OBJHANDLE corner = AddCorner(5'700'000, 6'500'000);
    std::atomic<bool> isAsked = false;
    shift.places = [&](const CQvPoint2& at) -> qv::Result<CQvPoint2> {
        isAsked.wait(false);
        return CQvPoint2{at.x - 5'000'000, at.y - 6'000'000};
    };
    const CQvError error = ChangeJobSystem(database, shift, ToNational(), [&](double) {
        isAsked = true;
        isAsked.notify_all();
        return false;
    });
    EXPECT_TRUE(error.IsCancelled());
    EXPECT_EQ(database.GetJob().ucs.GetName(), "2000_18");
    EXPECT_EQ(Get(corner).position.x, 5'700'000);
}

TEST_F(JobTransformationTest, TiedPointsGoExactlyWhereTheyBelong)
{
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {5'700'000, 6'500'000}), "S");
    const OBJHANDLE corner = AddCorner(5'700'000, 6'500'000);
    shift.ties[{5'700'000, 6'500'000}] = {stone, {700'000.03, 500'000.04}};
    ASSERT_FALSE(ChangeJobSystem(database, shift, ToNational()).IsError());
    EXPECT_EQ(Get(stone).position, (CQvPoint2{700'000.03, 500'000.04}));
    EXPECT_EQ(Get(Get(stone).original).position, Get(stone).position);
    EXPECT_EQ(Get(corner).position, Get(stone).position); // what stood in one place stays together
}

TEST_F(JobTransformationTest, PointsThatWouldLeaveTheSystemAreCountedBefore)
{
    const std::array points{AddCorner(5'700'000, 6'500'000), AddCorner(5'700'010, 6'500'000),
                            AddCorner(5'900'000, 6'500'000)}; // the last one cannot go at all
    const CQvUcs target = *GetAllowedUcs("1992", 0);
    EXPECT_EQ(FindPointsOutside(database, points, shift, target).count, 1u);
    shift.places = [](const CQvPoint2& place) -> qv::Result<CQvPoint2> { return CQvPoint2{place.y, place.x}; };
    const qv::PointsOutside outside = FindPointsOutside(database, points, shift, target);
    EXPECT_EQ(std::pair(outside.count, outside.of), std::pair(std::size_t(3), std::size_t(3)));
    EXPECT_FALSE(outside.reason.empty());
}

TEST_F(JobTransformationTest, WhatTiePointsDoToSizesIsKnownBefore)
{
    struct Case
    {
        double north, east, scale;
        bool isMirrored;
    };
    for (const Case& c : {Case{1, 1, 1, false}, {1, 1.1, 1.1, false}, {0.9, 1.01, 0.9, false}, {-1, 1, 1, true}}) {
        const auto places = [&](const CQvPoint2& at) -> qv::Result<CQvPoint2> {
            return CQvPoint2{c.north * at.x + 7, c.east * at.y - 3};
        };
        const qv::Distortion distortion = qv::FindDistortion(places, {100, 200});
        EXPECT_NEAR(distortion.scale, c.scale, 1e-9);
        EXPECT_EQ(distortion.isMirrored, c.isMirrored);
    }
}

} // namespace
