#include "analysisfixture.h"
#include "core/attributes/parcelidentifier.h"
#include "core/checks/duplicates.h"
#include "core/checks/modification.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

namespace {

constexpr AnalysisParts everything = ObjectDefinition | AnalysisPart::FreePoints;

class ObjectAnalysisTest : public AnalysisTest
{
protected:
    OBJHANDLE AddParcel(const char* outline, const char* number, const char* previous = "")
    {
        MapObject parcel = Make(Code("GESDZI"), outline);
        Set(parcel, "_number", number);
        Set(parcel, "NRI", previous);
        return database.AddObject(std::move(parcel));
    }
    static constexpr const char* square = "0,0> 0,9 9,9 9,0 0,0";
};

} // namespace

TEST_F(ObjectAnalysisTest, MessagesNameTheObjectAndTheFirstErrorEndsTheAnalysis)
{
    MapObject parcel = Make(Code("GESDZI"), "0,0> 9,9 0,9 9,0 0,0");
    EXPECT_THAT(CheckObjectDefinition(database, parcel, everything).error.GetMessage(),
                StartsWith("Błąd definicji geometrii obiektu 'GESDZI'.\n"_pl));
    EXPECT_EQ(Check(parcel, AnalysisPart::Attributes), 233); // no number
    parcel = Make(Code("GESDZI"), square);
    EXPECT_EQ(Check(parcel, everything), 233);
    Set(parcel, "_number", "12/3");
    // A parcel wants one deed.
    EXPECT_EQ(Check(parcel, everything), 235);

    const OBJHANDLE stored = database.AddObject(parcel);
    const MapObject copy = Get(stored);
    ASSERT_FALSE(database.EraseObject(stored).IsError());
    EXPECT_EQ(Check(copy, everything), 200);
}

TEST_F(ObjectAnalysisTest, RelationsLeadToLiveObjectsOfTheirCodes)
{
    MapObject parcel = Make(Code("GESDZI"), square);
    const OBJHANDLE deed = database.AddObject(MapObject(Code("DEED"))),
                    next = database.AddObject(MapObject(Code("DEED"))),
                    other = database.AddObject(MapObject(Code("DEED")));
    const RELATIONSTC* deeds = codes->GetRelation("Deeds");
    auto& relations = parcel.EditParts().relations;
    const auto check = [&](std::vector<OBJRELSTC> entries) {
        relations = std::move(entries);
        return Check(parcel, AnalysisPart::Relations);
    };
    EXPECT_EQ(check({{deeds, deed, true}}), 0);
    EXPECT_EQ(check({}), 235);
    EXPECT_EQ(check({{deeds, deed, true}, {deeds, next, true}}), 235);
    EXPECT_EQ(check({{deeds, deed, false}}), 203);
    EXPECT_EQ(check({{nullptr, deed, true}}), 203);
    ASSERT_FALSE(database.EraseObject(deed).IsError());
    EXPECT_EQ(check({{deeds, next, true}, {deeds, deed, true}}), 202);
    const RELATIONSTC* plans = codes->GetRelation("Plans"); // one or none
    EXPECT_EQ(check({{deeds, next, true}, {plans, next, true}}), 0);
    EXPECT_EQ(check({{deeds, next, true}, {plans, next, true}, {plans, other, true}}), 235);
    relations.clear();
    parcel.EditParts().nilReasons = {{nullptr, deeds, 0, NILREASON::Unknown}};
    EXPECT_EQ(Check(parcel, AnalysisPart::Relations), 0);
}

TEST_F(ObjectAnalysisTest, FreePointsAreWarnings)
{
    const OBJHANDLE stone = AddPoint("GEPPGD", Place(0, 0)), device = AddPoint("GSPPRB", Place(1, 1));
    const auto check = [&](OBJHANDLE point) {
        const CQvError found = CheckObjectDefinition(database, Get(point), AnalysisPart::FreePoints).error;
        EXPECT_FALSE(found.IsError());
        return found.IsWarning();
    };
    EXPECT_TRUE(check(stone));
    EXPECT_TRUE(check(device));
    EXPECT_FALSE(check(AddPoint("TREE", Place(2, 2))));
    MapObject pipe = Make(Code("PIPE"), "5,5");
    pipe.EditParts().visible.push_back({device.Index(), {}});
    database.AddObject(pipe);
    EXPECT_FALSE(check(device));
    MapObject parcel = Make(Code("GESDZI"), square);
    parcel.EditParts().visible.front().point = parcel.EditParts().visible.back().point = stone.Index();
    const OBJHANDLE user = database.AddObject(parcel);
    EXPECT_FALSE(check(stone));
    database.SetObjectFlags(user, ObjectFlag::Entered, {}); // the centre knows it, so it stays as a removed one
    ASSERT_FALSE(database.RemoveObject(user).IsError());
    EXPECT_TRUE(check(stone));
}

TEST_F(ObjectAnalysisTest, ManyObjectsAreAnalysedInTheirOrder)
{
    std::vector<OBJHANDLE> objects;
    for (int i = 0; i < 5000; ++i)
        objects.push_back(AddPoint(i % 1000 == 7 ? "GSPPRB" : "TREE", i % 1000 == 8 ? CQvPoint2{1, 2} : Place(i, i)));
    objects.push_back(OBJHANDLE(ObjectKind::Area, 4711));
    const auto found = qv::AnalyseObjects(database, objects, everything);
    ASSERT_TRUE(found);
    ASSERT_EQ(found->size(), 10u);
    for (std::size_t i = 0; i < found->size(); ++i) {
        EXPECT_EQ((*found)[i].object, objects[i / 2 * 1000 + 7 + i % 2]);
        EXPECT_EQ((*found)[i].isWarning, i % 2 == 0);
    }
    EXPECT_FALSE(qv::AnalyseObjects(database, objects, everything, [](double) { return false; }));
}

TEST_F(ObjectAnalysisTest, DuplicatesAreFoundByNumberPlaceAndShape)
{
    const auto kindsOf = [&](const MapObject& object) {
        const FoundDuplicates found = CheckObjectDuplicates(database, object);
        EXPECT_EQ(found.kinds.IsEmpty(), !found.error.IsError());
        return found.kinds;
    };
    const OBJHANDLE stone = AddPoint("GEPPGD", Place(0, 0), "7a");
    MapObject point(Code("GEPPGD"), Place(0.05, 0));
    EXPECT_EQ(kindsOf(point), Duplicate::Position);
    Set(point, "_number", "7A");
    EXPECT_EQ(kindsOf(point), Duplicate::Position);
    Set(point, "_number", "7a");
    EXPECT_EQ(kindsOf(point), Duplicate::Number | Duplicate::Position);
    point.position = {};
    EXPECT_TRUE(kindsOf(point).IsEmpty());
    EXPECT_TRUE(kindsOf(Get(stone)).IsEmpty());
    // All boundary points share their places, a tree may stand there.
    EXPECT_EQ(kindsOf(MapObject(Code("GEPPGO"), Place(0, 0))), Duplicate::Position);
    EXPECT_TRUE(kindsOf(MapObject(Code("TREE"), Place(0, 0))).IsEmpty());
    EXPECT_EQ(CheckPointExists(database, Place(0.05, 0.05)).GetCode(), 4);
    EXPECT_EQ(CheckPointExists(database, Place(0.2, 0)).GetCode(), 0);

    const OBJHANDLE parcel = AddParcel(square, "1", "2");
    MapObject twin = Get(parcel);
    twin.handle = {};
    EXPECT_EQ(kindsOf(twin), Duplicate::Number | Duplicate::PreviousNumber | Duplicate::Shape);
    Set(twin, "NRI", "3");
    EXPECT_EQ(kindsOf(twin), Duplicate::Number);

    MapObject pipe = Make(Code("PIPE"), "3,3 4,4");
    database.AddObject(pipe);
    EXPECT_TRUE(kindsOf(pipe).IsEmpty());
    Set(pipe, "_number", "9");
    EXPECT_EQ(kindsOf(pipe), Duplicate::Shape);
    pipe.EditParts().primary = Vertices("3,3 4,5");
    EXPECT_TRUE(kindsOf(pipe).IsEmpty()) << "another one, drawn at the same place";
}

// Every village has its parcel 115 and its boundary point 302.
TEST_F(ObjectAnalysisTest, ANumberIsTakenOnlyWithinItsPrecinct)
{
    const auto parcelOf = [&](const char* precinct, const char* number, const char* outline) {
        MapObject parcel = Make(Code("GESDZI"), outline);
        Set(parcel, "_number", number);
        Set(parcel, "_s.Jednostka_ewidencyjna.n", "120401_2");
        Set(parcel, "_s.Obręb.n"_pl, precinct);
        Set(parcel, "IDD", MakeParcelIdentifier(parcel));
        return parcel;
    };
    const auto kindsOf = [&](const MapObject& object, const MapObject* before = nullptr) {
        return CheckObjectDuplicates(database, object, {}, before).kinds;
    };
    database.AddObject(parcelOf("0001", "115", square));
    EXPECT_TRUE(kindsOf(parcelOf("0002", "115", "0,7000> 0,7009 9,7009 9,7000 0,7000")).IsEmpty());
    database.AddObject(parcelOf("0002", "115", "0,7000> 0,7009 9,7009 9,7000 0,7000"));
    MapObject second = parcelOf("0001", "115", "20,0> 20,9 29,9 29,0 20,0");
    EXPECT_EQ(kindsOf(second), Duplicate::Number | Duplicate::Identifier);

    // Who changes something else in a double of the centre has read of it once.
    second = Get(database.AddObject(second));
    const MapObject before = second;
    Set(second, "NRI", "7");
    EXPECT_TRUE(kindsOf(second, &before).IsEmpty());
    Set(second, "_number", "116");
    EXPECT_TRUE(kindsOf(second, &before).IsEmpty());
    Set(second, "IDD", "120401_2.0002.115");
    EXPECT_EQ(kindsOf(second, &before), Duplicate::Identifier);

    // Points say nothing of their precinct: the parcels do.
    AddPoint("GEPPGD", Place(0, 0), "302");
    EXPECT_TRUE(kindsOf(MapObject(Get(AddPoint("GEPPGD", Place(0, 7000), "302")))).IsEmpty());
    EXPECT_EQ(kindsOf(MapObject(Get(AddPoint("GEPPGD", Place(4, 4), "302")))), Duplicate::Number);
}

TEST_F(ObjectAnalysisTest, APointMovesOnlyWhereItsLinesAndAreasStaySound)
{
    const OBJHANDLE stone = AddPoint("GEPPGD", Place(0, 0));
    MapObject parcel = Make(Code("GESDZI"), square);
    parcel.EditParts().visible.front().point = parcel.EditParts().visible.back().point = stone.Index();
    database.AddObject(parcel);
    MapObject edited = Get(stone);
    edited.position = Place(1, 1);
    EXPECT_FALSE(CheckObjectModification(database, edited).IsError());
    edited.position = Place(20, 5); // over the opposite side
    const CQvError refused = CheckObjectModification(database, edited);
    EXPECT_EQ(refused.GetCode(), 200);
    EXPECT_THAT(refused.GetMessage(), HasSubstr("powierzchniowego"));
    EXPECT_EQ(Get(stone).position, Place(0, 0));
    edited = Get(stone);
    edited.code = &Code("TREE");
    EXPECT_TRUE(CheckPointChange(database, edited).IsError());
}
