// What is proposed where two versions of an object meet.
#include "../attributes/attributesfixture.h"
#include "core/editing/reconciliation.h"

#include <gtest/gtest.h>

using qv::MeetingRule;
using qv::Version;

class ProposalTest : public AttributesTest
{
public:
    // `place` is a number, too: the point lies so far north.
    MapObject Point(const char* number, double place = 1, bool isActive = true) const
    {
        // With the default place a point stands at {1, 2}, so two versions differ in shape only
        // where a case passes another place, such as 9.
        MapObject object = Make("HOUSE", {{"_identifier", "H1"}, {"_number", number}}, {place, 2});
        object.active = isActive;
        return object;
    }
};

TEST_F(ProposalTest, EachPartComesFromWhoeverChangedIt)
{
    struct Case
    {
        const char* name;
        std::optional<MapObject> common;
        MapObject ours, theirs;
        bool isYounger; // ours
        Version value, shape;
        bool isAsked;
    };
    // Equal places leave the shape to the received version while a common version is known.
    // Without one the younger side settles the shape as well, so the last case expects Current
    // although both points stand at {1, 2}.
    const auto both = Version::Received;
    const Case cases[] = {
        {"only ours", Point("1"), Point("2"), Point("1"), false, Version::Current, both, false},
        {"only theirs", Point("1"), Point("1"), Point("2"), false, Version::Received, both, false},
        {"both, theirs is younger", Point("1"), Point("2"), Point("3"), false, Version::Received, both, true},
        {"both, ours is younger", Point("1"), Point("2"), Point("3"), true, Version::Current, both, true},
        {"another part each", Point("1"), Point("2"), Point("1", 9), false, Version::Current, Version::Received, false},
        {"both places", Point("1"), Point("2", 5), Point("1", 9), true, Version::Current, Version::Current, true},
        {"they removed what we changed", Point("1"), Point("2"), Point("1", 1, false), false, Version::Current, both,
         true},
        {"nobody knows what both began with", {}, Point("1"), Point("2"), false, Version::Received, both, true},
        {"nor does anybody, ours is younger",
         {},
         Point("1"),
         Point("2"),
         true,
         Version::Current,
         Version::Current,
         true},
    };
    for (const Case& one : cases) {
        // Each case adds an object with the same identifier, H1, so each gets a transaction of its
        // own.
        const CGDatabase::Transaction passing(database);
        const OBJHANDLE stored = Add(one.ours);
        const qv::VersionMerge merge(database, stored, one.theirs);
        const MeetingRule rule{qv::Standing::Changed, MeetingRule::From::Original, one.isYounger,
                               MeetingRule::Asked::ForWhatBothChanged};
        // A null common version means that nothing shows who made a change: the younger side is
        // proposed, and the proposal is marked as one to ask about.
        const qv::Proposal proposal = Decide(database, merge, one.common ? &*one.common : nullptr, rule);
        EXPECT_EQ(proposal.isAsked, one.isAsked) << one.name;
        EXPECT_EQ(proposal.shape, one.shape) << one.name;
        for (std::size_t i = 0; i < merge.GetAttributes().size(); ++i)
            if (merge.GetAttributes()[i].field == "_number") {
                // An empty proposed value leaves the choice to the merge, so the check falls back
                // on the side that the merge takes by itself. at() would throw if the proposal had
                // fewer entries than the merge has rows.
                EXPECT_EQ(proposal.values.at(i).value_or(*merge.TakenFrom(i)), one.value) << one.name;
            }
    }
}
