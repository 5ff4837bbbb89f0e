/*
 * Checks that relations stay consistent while an object is edited: which partners are accepted,
 * how a reason for having none gives way to partners, and what changing or removing relations
 * leaves behind. Stored objects are made first, then Begin opens one of them, the RelationEdit
 * changes it, and the checks read the lists back from the edited object. Nothing is committed, so
 * the results concern the object under edit and not the stored one.
 */
#include "../attributes/attributesfixture.h"
#include "core/editing/relationedit.h"

#include <gmock/gmock.h>

using testing::IsEmpty;
using testing::SizeIs;

namespace {

class RelationEditTest : public AttributesTest
{
protected:
    PartList<OBJRELSTC> Relations() const { return edit.Object().Parts().relations; }
    PartList<NILREASONSTC> Reasons() const { return edit.Object().Parts().nilReasons; }
    // Gives the entry of the code table itself, so tests may compare addresses. The name has to
    // exist there, since the result is dereferenced.
    const RELATIONSTC& Relation(std::string_view name) const { return *codes->GetRelation(name); }

    // Has to be declared before `relations`, which is built on it.
    qv::ObjectEdit edit{database};
    qv::RelationEdit relations{edit};
};

} // namespace

TEST_F(RelationEditTest, PartnersAndAReasonForHavingNoneExcludeEachOther)
{
    const OBJHANDLE self = Add(Make("HOUSE")), other = Add(Make("SHED")), stranger = Add(Make("MARK"));
    ASSERT_TRUE(edit.Begin(self));
    EXPECT_THAT(relations.Offered(), testing::IsSupersetOf({&Relation("Part of"), &Relation("Plain")}));
    ASSERT_TRUE(relations.TakesReason(Relation("Part of")));

    const std::vector<OBJHANDLE> chosen{self, other, stranger, other};
    // Only `other` is added: the object is not related to itself, a MARK is not accepted, and the
    // second `other` is a duplicate.
    EXPECT_EQ(relations.Add(Relation("Part of"), chosen), 1U);
    EXPECT_EQ(relations.Add(Relation("Part of"), chosen), 0U);
    relations.SetReason(Relation("Part of"), NILREASON::Unknown);
    EXPECT_THAT(Relations(), IsEmpty());
    EXPECT_THAT(Reasons(), SizeIs(1));
    EXPECT_EQ(relations.Add(Relation("Part of"), chosen), 1U);
    EXPECT_THAT(Reasons(), IsEmpty());
}

TEST_F(RelationEditTest, NothingIsTiedToWhatWasRemoved)
{
    const OBJHANDLE demolished = Add(Make("SHED")), present = Add(Make("SHED"));
    ASSERT_FALSE(database.RemoveObject(demolished).IsError());
    ASSERT_TRUE(edit.Begin(Add(Make("HOUSE"))));
    EXPECT_EQ(relations.Add(Relation("Part of"), std::vector{demolished, present}), 1U);
}

TEST_F(RelationEditTest, AnotherRelationPutsTheObjectOnTheSideWhereItsCodeStands)
{
    const OBJHANDLE fitting = Add(Make("GULKOP")), house = Add(Make("HOUSE"));
    ASSERT_TRUE(edit.Begin(house));
    relations.Add(Relation("Part of"), std::vector{fitting});
    const std::vector<std::size_t> first{0};
    relations.Retie(first, {}, Relation("Plain")); // knows no fittings
    EXPECT_EQ(Relations().front().relation, &Relation("Part of"));

    relations.Add(Relation("Part of"), std::vector{Add(Make("SHED"))});
    relations.Add(Relation("Plain"), std::vector{Relations()[1].other});
    const std::vector<std::size_t> second{1};
    // Row 1 is the shed under Part of, and the shed is under Plain as well. Retying would give two
    // equal relations, so the three become two.
    relations.Retie(second, {}, Relation("Plain")); // is there already
    EXPECT_THAT(Relations(), SizeIs(2));
    relations.Remove(std::vector<std::size_t>{0, 1}, {});
    EXPECT_THAT(Relations(), IsEmpty());
}

// Else the record could not be stored any more.
TEST_F(RelationEditTest, ARelationToAnErasedObjectMayBeRemoved)
{
    const OBJHANDLE house = Add(Make("HOUSE")), shed = Add(Make("SHED"));
    ASSERT_TRUE(edit.Begin(house));
    relations.Add(Relation("Part of"), std::vector{shed});
    ASSERT_FALSE(database.EraseObject(shed, false).IsError());
    // The edited object still names the erased shed, which is the fault found here.
    EXPECT_TRUE(qv::FindEditFault(database, edit.Object()).IsError());
    relations.Remove(std::vector<std::size_t>{0}, {});
    EXPECT_THAT(Relations(), IsEmpty());
}
