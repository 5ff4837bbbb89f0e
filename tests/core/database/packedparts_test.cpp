// What the memory of a job keeps for its objects is what they were given, and an edited copy leaves it alone.
#include "core/database/partspacker.h"
#include "databasefixture.h"

// Fills nearly all the lists of an object's parts, so that packing has something to lose in them,
// and compares a packed view with the parts it was made from.
class PackedParts : public DatabaseTest
{
protected:
    // Points are numbered from 0 and the flags alternate: Corners(3) gives 0 with Gap, 1 with
    // ArcStart and 2 with Gap. A lost, shifted or swapped vertex therefore shows in the
    // comparison.
    static std::vector<VERTSTC> Corners(std::uint32_t count)
    {
        std::vector<VERTSTC> corners;
        for (std::uint32_t i = 0; i < count; ++i)
            corners.push_back({i, i % 2 == 0 ? VertexFlag::Gap : VertexFlag::ArcStart});
        return corners;
    }
    ObjectParts FullParts() const
    {
        MapObject parcel(Code("PARCEL"));
        Set(parcel, "_number", "7/1");
        Set(parcel, "USE", "garden");
        ObjectParts parts = parcel.EditParts();
        parts.visible = Corners(5);
        parts.primary = Corners(3);
        parts.relations = {{nullptr, {ObjectKind::Info, 4}, true}};
        // The reason borrows the field of the first attribute, so the values must be set before
        // this line.
        parts.nilReasons = {{parts.attributes[0].field, nullptr, 2, NILREASON::Unknown}};
        parts.descriptionPlacements.resize(2);
        // Placement 0 keeps its defaults and placement 1 gets a key, so a default entry and a
        // filled one are both packed.
        parts.descriptionPlacements[1].key = database.Texts().Add("USE");
        parts.symbolPlacements.resize(1);
        parts.symbolPlacements[0].key = 'x';
        return parts;
    }
    static void ExpectSame(const PartsView& found, const ObjectParts& expected)
    {
        EXPECT_EQ(found.visible, expected.visible);
        EXPECT_EQ(found.primary, expected.primary);
        EXPECT_EQ(found.relations, expected.relations);
        // Values are compared through one member each, and a difference in length fails as well.
        EXPECT_TRUE(
            std::ranges::equal(found.attributes, expected.attributes, {}, &ATTRVALSTC::value, &ATTRVALSTC::value));
        EXPECT_TRUE(std::ranges::equal(found.nilReasons, expected.nilReasons, {}, &NILREASONSTC::occurrence,
                                       &NILREASONSTC::occurrence));
        EXPECT_TRUE(std::ranges::equal(found.descriptionPlacements, expected.descriptionPlacements, {},
                                       &DESCPLACESTC::key, &DESCPLACESTC::key));
        EXPECT_TRUE(std::ranges::equal(found.symbolPlacements, expected.symbolPlacements, {}, &SYMBPLACESTC::key,
                                       &SYMBPLACESTC::key));
        // Shared pointers are equal only when they point to the same container, so a drawing with
        // equal content would not do here.
        EXPECT_EQ(found.ownPrimitives, expected.ownPrimitives);
    }
};

TEST_F(PackedParts, StayAsTheyAreWhenACopyIsEdited)
{
    ObjectParts withDrawing = FullParts(), withLongList = FullParts();
    withDrawing.ownPrimitives = std::make_shared<CPrimObjContainer>();
    // With 70,000 corners neither the count nor the last point numbers fit in 16 bits.
    withLongList.visible = Corners(70'000);
    qv::Arena::Room room(database.Texts().Memory());
    qv::PartsPacker packer(room);
    for (const ObjectParts& parts : {ObjectParts(), FullParts(), withDrawing, withLongList}) {
        MapObject object(Code("PARCEL"));
        object.SetPackedParts(parts, packer);
        ExpectSame(object.Parts(), parts);

        MapObject copy = object;
        ObjectParts changed = parts;
        // The same edits go to the packed copy and to plain parts. The plain parts then say what
        // the copy has to show, before and after it is packed again.
        for (ObjectParts* edited : {&copy.EditParts(), &changed}) {
            edited->visible.push_back({8, {}});
            edited->attributes.clear();
            edited->symbolPlacements.emplace_back();
        }
        ExpectSame(copy.Parts(), changed);
        copy.PackParts(packer);
        ExpectSame(copy.Parts(), changed);
        // The original is compared last, after the copy was edited and packed with the same
        // packer, so a write into memory that both use would show here.
        ExpectSame(object.Parts(), parts);
    }
}
