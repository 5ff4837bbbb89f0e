// What two surveyors both began with, from all that a file tells of it.
#include "core/exchange/commonversion.h"
#include "jobfixture.h"

class CommonVersionTest : public JobTest
{
protected:
    MapObject Version(const char* number, const char* version, ObjectFlags flags = {}) const
    {
        MapObject address(*codes->GetCodeByName("GEPADR"), {5700000, 6500000});
        Set(address, "_identifier", "PL.A");
        Set(address, "_number", number);
        for (const char* field : {"_version_number", "_counter"})
            if (*version)
                Set(address, field, version);
        address.flags = flags;
        return address;
    }
};

TEST_F(CommonVersionTest, FollowsFromOriginalsMarksAndVersions)
{
    const MapObject original = Version("both", "0");
    MapObject oursSince = Version("ours", "", ObjectFlag::Entered);
    Set(oursSince, "_modification_date", "2026-12-01");
    struct Case
    {
        const char* name;
        MapObject ours, theirs;
        const MapObject* original; // in the file
        qv::ExchangeFormat format;
        const char* common; // its number; null: nobody can tell
    };
    const Case cases[] = {
        {"the same map", Version("ours", "1"), Version("theirs", "1", ObjectFlag::Changed), &original, qv::PqvFormat,
         "ours"},
        {"an older map", Version("ours", "2"), Version("theirs", "1", ObjectFlag::Changed), &original, qv::PqvFormat,
         "both"},
        {"an older map, and no original version", Version("ours", "2"), Version("theirs", "1", ObjectFlag::Changed),
         nullptr, qv::PqvFormat, nullptr},
        {"an older map, and no marks", Version("ours", "2"), Version("theirs", "1"), nullptr, qv::StqFormat, nullptr},
        {"a newer map", Version("ours", "1"), Version("theirs", "2", ObjectFlag::Changed), &original, qv::PqvFormat,
         "ours"},
        {"ours was accepted", Version("ours", "1", ObjectFlag::Accepted), Version("theirs", "1", ObjectFlag::Changed),
         &original, qv::PqvFormat, "both"},
        {"he has only tied it", Version("ours", "2"), Version("theirs", "1", ObjectFlag::RelationChanged), nullptr,
         qv::PqvFormat, "theirs"},
        {"he has not heard that his new one was accepted", Version("ours", "1"),
         Version("theirs", "", ObjectFlag::Entered), nullptr, qv::PqvFormat, "theirs"},
        {"new to the centre, and changed here", oursSince, Version("theirs", "", ObjectFlag::Entered), nullptr,
         qv::PqvFormat, nullptr},
    };
    for (const Case& one : cases) {
        const auto common = FindCommonVersion(database, one.ours, one.theirs, one.original, one.format);
        EXPECT_EQ(common.object ? common.object->ValueOf("_number") : "", one.common ? one.common : "") << one.name;
    }
}
