/*
 * Joins the geometry of two objects and copies chosen parts from one object to another.
 * MergeVertexLists works on plain vertex lists, TakeGeometryFromObject gives the first object with
 * the geometry of the second joined on, and CopyObjectParts picks what to copy by ObjectPart
 * flags. The first two return nothing usable when there is no join, which the tests ask for before
 * they compare vertices, areas or values.
 */
#include "../database/databasefixture.h"
#include "../database/vertextext.h"
#include "core/attributes/attributes.h"
#include "core/database/geometry.h"
#include "core/editing/objectparts.h"
#include "core/editing/vertexlists.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(DatabaseTest, GeometriesJoinWhereTheyMeet)
{
    // Two rows of three points, ten metres apart, and a point half a metre beside the last one.
    for (const CQvPoint2 at : {CQvPoint2{0, 0}, {0, 10}, {0, 20}, {10, 0}, {10, 10}, {10, 20}, {10, 20.5}, {90, 90}})
        AddCorner(at.x, at.y);
    struct Case
    {
        const char *a, *b, *joined;
        bool byContours;
        double gap;
    };
    // An empty text stands for lists that do not join. Points 5 and 6 are 0.5 apart: a gap of 1
    // joins them and marks 5 with *, a gap of 0.4 does not. Rings join along a common side; 0 1 4
    // 3 and 4 5 7 share only point 4, so they stay apart.
    for (const Case& c : {Case{"0 1", "1 2", "0 1 2", false, 0},
                          {"0 1", "2 1", "0 1 2", false, 0},
                          {"1 0", "1 2", "2 1 0", false, 0},
                          {"3 4 5", "6 7", "3 4 5* 6 7", false, 1},
                          {"3 4", "6 7", "", false, 1},
                          {"3 4 5", "6 7", "", false, 0.4},
                          {"0a 1a 4b 3b", "1a 2a 5b 4b", "0a 1a 2a 5b 4b 3b", false, 0},
                          {"0+ 1 4 3 0", "1+ 2 5 4 1", "4+ 3 0 1 2 5 4", true, 0},
                          {"0 1 4 3 0", "1 4 5 2 1", "4 3 0 1 2 5 4", true, 0},
                          {"0 1 4 3 0", "0 1 4 3 0", "0 1 4 3 0", true, 0},
                          {"7+ 0 2 7 1- 4 3 1", "4 1 3 4", "7+ 0 2 7", true, 0}, // fills the hole
                          {"0 1 4 3 0", "4 5 7 4", "", true, 0},
                          // Only whole arcs stay: the first one runs on into the shared side.
                          {"0 3( 4 1 0", "1 4 5 2 1", "1 0 3 4 5 2 1", true, 0},
                          {"0( 3 4 1 0", "1 4 5( 2 1", "1 0( 3 4 5( 2 1", true, 0}}) {
        // In the first arc case, 3( 4 1 runs over the side 4 1 that disappears, so its mark goes.
        // In the second, 0( 3 4 and 5( 2 1 end before that side and keep theirs.
        const auto joined = qv::MergeVertexLists(database, VerticesOf(c.a), VerticesOf(c.b), c.byContours, c.gap);
        EXPECT_EQ(joined ? TextOf(joined->vertices) : "", c.joined) << c.a << " and " << c.b;
        EXPECT_LE(joined ? joined->gap : 0, c.gap);
    }
}

TEST_F(DatabaseTest, AnAreaThatClosesABayLeavesAHole)
{
    // A bay between 2 and 5, closed by 2 8 9 5.
    for (const CQvPoint2 at :
         {CQvPoint2{0, 0}, {30, 0}, {30, 10}, {10, 10}, {10, 20}, {30, 20}, {30, 30}, {0, 30}, {20, 10}, {20, 20}})
        AddCorner(at.x, at.y);
    MapObject yard(Code("PARCEL")), gate(Code("PARCEL"));
    // The gate fills only the outer half of the bay. So the side from 2 to 5 becomes outer
    // boundary, and 8 3 4 9, 10 by 10, is left as a hole.
    yard.EditParts().visible = VerticesOf("0 1 2 8 3 4 9 5 6 7 0");
    gate.EditParts().visible = VerticesOf("2 8 9 5 2");
    const auto joined = TakeGeometryFromObject(database, yard, gate);
    ASSERT_TRUE(joined);
    EXPECT_EQ(TextOf(joined->Parts().visible), "5+ 6 7 0 1 2 5 8- 3 4 9 8");
}

TEST_F(DatabaseTest, AnObjectWithoutGeometryTakesAllOfAnother)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(10, 10), d = AddCorner(10, 0);
    const MapObject half = Shape("PARCEL", {a, b, c, a}), other = Shape("PARCEL", {a, c, d, a});
    auto taken = TakeGeometryFromObject(database, MapObject(Code("PARCEL")), half);
    ASSERT_TRUE(taken);
    EXPECT_EQ(TextOf(taken->Parts().visible), "0+ 1 2 0");
    taken = TakeGeometryFromObject(database, *taken, other);
    ASSERT_TRUE(taken);
    // The two triangles share the diagonal from a to c: 50 and 50 make 100.
    EXPECT_EQ(GetObjectArea(database, *taken).value, 100);
    EXPECT_FALSE(TakeGeometryFromObject(database, *taken, MapObject(Code("PARCEL"))));
}

TEST_F(DatabaseTest, TheOldNumberGoesWhereTheCodeHasAPlaceForIt)
{
    struct Case
    {
        const char *from, *to, *number, *previous;
    };
    // Within one code the numbers are copied as they are. From PARCEL to FENCE, which has no NRI,
    // the old number becomes the number; the other way 5 goes into NRI and the parcel has no
    // number yet.
    for (const Case& c : {Case{"PARCEL", "PARCEL", "5", "old"},
                          {"PARCEL", "FENCE", "old", ""},
                          {"FENCE", "PARCEL", "", "5"},
                          {"FENCE", "FENCE", "5", ""}}) {
        MapObject source(Code(c.from));
        Set(source, "_number", "5");
        if (codes->GetCodeFieldDef("NRI", source.code))
            Set(source, "NRI", "old");
        const MapObject target = CopyObjectParts(database, MapObject(Code(c.to)), source, ObjectPart::Number);
        EXPECT_EQ(target.ValueOf("_number"), c.number) << c.from << " to " << c.to;
        EXPECT_EQ(target.ValueOf("NRI"), c.previous) << c.from << " to " << c.to;
    }
}

TEST_F(DatabaseTest, CopiesOnlyWhatTheCodeAllows)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10);
    const OBJHANDLE deed = database.AddObject(MapObject(Code("DEED")));
    MapObject fence = Shape("FENCE", {a, b});
    Set(fence, "_identifier", "F1");
    // The points are 10 apart, so 99 in the copy would show that the length was taken over instead
    // of worked out.
    Set(fence, "_length", "99");
    fence.EditParts().relations = {{codes->GetRelation("Deeds"), deed, true}};
    const ObjectPart all[] = {ObjectPart::Values, ObjectPart::Geometry, ObjectPart::Relations};
    const MapObject other = CopyObjectParts(database, MapObject(Code("FENCE")), fence, all[0] | all[1] | all[2]);
    EXPECT_EQ(other.ValueOf("_identifier"), "");
    EXPECT_EQ(other.ValueOf("_length"), "10");
    EXPECT_EQ(other.Parts().relations, fence.Parts().relations);
    const MapObject secondDeed = CopyObjectParts(database, MapObject(Code("DEED")), fence, all[2]);
    EXPECT_THAT(secondDeed.Parts().relations, IsEmpty());
}

TEST(CopiedValues, AreCalledAsTheListOfTheirNewCodeCallsThem)
{
    // Both codes have a KIND, but with lists of their own: 01 is House in one and Thing in the
    // other. The value is copied even where the new list lacks it, and its text is then empty.
    const auto codes = LoadSmallRegister(R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Houses,HOUSES,Houses
POLE=_code,1,2,8,0,0,Kod
POLE=KIND,2,2,0,0,0,Kind
WART=01,House
WART=02,Shed
KOD=1,HOUSE,House,1,0,,0,0,0
GRUPA=Things,THINGS,Things
POLE=_code,1,2,8,0,0,Kod
POLE=KIND,2,2,0,0,0,Kind
WART=01,Thing
KOD=2,THING,Thing,1,0,,0,0,0
)");
    CGDatabase database(*codes);
    MapObject house(*codes->GetCodeByName("HOUSE"));
    for (const auto& [value, told] : {std::pair("01", "Thing"), std::pair("02", "")}) { // no thing is "02"
        SetAttrValue(database, house, "KIND", value);
        const MapObject thing =
            CopyObjectParts(database, MapObject(*codes->GetCodeByName("THING")), house, ObjectPart::Values);
        EXPECT_EQ(thing.ValueOf("KIND"), value);
        EXPECT_EQ(ObjGetAttrDictText(thing, "KIND"), told);
    }
}
