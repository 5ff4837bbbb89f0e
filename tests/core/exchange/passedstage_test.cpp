// When a stage has passed, only the centre's map tells whether it was taken, and whose it was.
#include "core/centre/jobstaterules.h"
#include "core/database/jobbinding.h"
#include "core/editing/objectedit.h"
#include "qvcommon/text/qttext.h"
#include "updatefile.h"

#include <gmock/gmock.h>

namespace {

// One object on the centre's map. The shift moves it along the first coordinate, which is how a
// case shows a change that leaves the number alone.
struct Point
{
    const char *name, *version, *number;
    double shift = 0;
};

struct Case
{
    const char* name;
    int state;
    std::vector<Point> map;
    // told is a piece of the message to expect, or empty where none about changes may come.
    // handedIn joins the names of the objects that still wait for the next package, such as "ABN".
    const char *told, *handedIn;
    const char* number = "9"; // of A
};

class PassedStage : public JobTest, public testing::WithParamInterface<Case>
{
protected:
    struct Host : qv::SilentHost
    {
        void ShowMessage(const CQvError& message) override { told = message.GetMessage(); }
        // Notes the question and accepts it in one go. The test expects that it is not put at all.
        bool ChooseVersions(qv::VersionMerge&) override { return isAsked = true; }
        std::string told;
        bool isAsked = false;
    };

    PassedStage()
    {
        codes->ResetCodeRights(true);
        JobData job = database.GetJob();
        job.serviceAddress = "https://odgik.example";
        job.materialCode = 7;
        job.takesUpdates = true;
        job.stage = 1;
        job.state = JobState::InVerification;
        database.SetJob(job);
        // Version 1 and a number equal to the name: the state from which the user and the centre
        // both start.
        for (const char* name : {"A", "B", "C"})
            Put(database, name, "1", name);
    }

    // Numbers tell who changed an object.
    void Put(CGDatabase& target, const std::string& name, const char* version, const char* number, double shift = 0)
    {
        // The letter gives the place: 'A' is 65, so A lies at 5700065, B at 5700066 and C at
        // 5700067. A shift of 3 takes A to 5700068, clear of the others.
        MapObject point(*codes->GetCodeByName("GEPADR"));
        point.position = {5700000.0 + name[0] + shift, 6500000};
        for (const auto& [field, value] : {std::pair<const char*, std::string>{"_identifier", "PL." + name},
                                           {"_version_number", version},
                                           {"_counter", version},
                                           {"_modification_date", "2020-01-01"},
                                           {"_number", number}})
            Set(point, field, value);
        // While this stands, the object does not count as a change of the user. Otherwise C, which
        // he leaves alone, would turn up in HandedIn().
        const CGDatabase::Untracked fromCentre(target);
        ASSERT_TRUE(target.AddObject(std::move(point)));
    }

    // A has another number, B is removed, N is new.
    void HandIn()
    {
        MapObject numbered = *database.FindByIdentifier("PL.A");
        Set(numbered, "_number", "9");
        ASSERT_FALSE(qv::StoreChanged(database, std::move(numbered)).IsError());
        ASSERT_FALSE(database.RemoveObject(database.FindByIdentifier("PL.B")->handle).IsError());
        MapObject added(*codes->GetCodeByName("GEPADR"), {5700500, 6500000});
        Set(added, "_identifier", "PL.N");
        ASSERT_TRUE(database.AddObject(std::move(added)));
        // B is looked up after its removal and must still be found, as the removal itself is part
        // of what was handed in.
        for (const char* name : {"PL.A", "PL.B", "PL.N"})
            MarkAfter(database, database.FindByIdentifier(name)->handle, qv::StageEvent::HandedIn);
    }

    void Hear(int state)
    {
        const qv::CentreState reported{1, state};
        ApplyState(database, reported, ReactToState(qv::LastState(database.GetJob()), reported, {}, {}), false);
    }

    void Update(CGDatabase& centre, const char* time)
    {
        centre.SetJob(database.GetJob());
        // Where the centre has no B, the update file says so with the entry I=PL.B. A missing N
        // gets no such entry, so the import has to notice that by itself.
        WriteUpdateFile(centre, folder / "update.pqv", time, centre.FindByIdentifier("PL.B") ? "" : "I=PL.B");
        const auto report = qv::ImportFile(database, folder / "update.pqv", user);
        ASSERT_FALSE(report.IsError()) << report.error.GetMessageExt();
        toCheck = report.value.toCheck;
    }

    // What the next package takes.
    std::string HandedIn() const
    {
        std::string names;
        // Removed objects must be visited too, or B would be missing from the answer. Cutting the
        // three characters of "PL." turns PL.A and PL.N into "AN".
        database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            if (object.flags.HasAny(AnyChange | qv::AnyExportedChange))
                names += object.ValueOf("_identifier").substr(3);
        });
        return names;
    }

    Host user;
    std::size_t toCheck = 0;
};

} // namespace

TEST_P(PassedStage, CountsAsTakenWhereTheMapHasIt)
{
    const Case& one = GetParam();
    // The order is that of real work: the stage is handed in, its new state is heard, and then the
    // update brings the map that decides.
    HandIn();
    Hear(one.state);
    CGDatabase centre(*codes);
    for (const Point& point : one.map)
        Put(centre, point.name, point.version, point.number, point.shift);
    Update(centre, "2026-12-01 08:00:00");
    // Both messages that the cases expect contain "zmian", so where that word is missing, neither
    // of them was shown.
    if (*one.told)
        EXPECT_THAT(ToQt(user.told).toStdString(), testing::HasSubstr(one.told));
    else
        EXPECT_THAT(ToQt(user.told).toStdString(), testing::Not(testing::HasSubstr("zmian")));
    EXPECT_EQ(HandedIn(), one.handedIn);
    EXPECT_EQ(database.FindByIdentifier("PL.A")->ValueOf("_number"), one.number);
    EXPECT_FALSE(user.isAsked);
}

// The three are A with its new number, the removed B and the new N.
constexpr const char *awaited = "nie zawiera jeszcze zmian oddanych obiektów (3)",
                     *untaken = "których zmian nie ma w bazie ośrodka: ";

// In "InPart" the map has A with the number 9, which is taken, but still shows B and lacks N, so
// "BN" waits. In "OthersWorkInPlaceOfOwn" A has a new version and another place but its old
// number, so A alone waits. N counts as taken although the centre gave it the number 10.
INSTANTIATE_TEST_SUITE_P(
    , PassedStage,
    testing::Values(
        Case{"NotYet", 1, {{"A", "1", "A"}, {"B", "1", "B"}, {"C", "2", "7"}}, awaited, "ABN"},
        Case{"NotYetAndOthersWorkThere", 1, {{"A", "2", "A", 3}, {"B", "1", "B"}, {"C", "1", "C"}}, awaited, "ABN"},
        Case{"Whole", 1, {{"A", "2", "9"}, {"C", "1", "C"}, {"N", "1", "10"}}, "", ""},
        Case{"WholeAndCorrected", 1, {{"A", "2", "8"}, {"C", "1", "C"}, {"N", "1", "10"}}, "", "", "8"},
        Case{"InPart", 1, {{"A", "2", "9"}, {"B", "1", "B"}, {"C", "1", "C"}}, untaken, "BN"},
        Case{"OthersWorkInPlaceOfOwn", 1, {{"A", "2", "A", 3}, {"C", "1", "C"}, {"N", "1", "10"}}, untaken, "A"},
        Case{"OthersWorkOnRemoved",
             1,
             {{"A", "2", "9"}, {"B", "2", "7"}, {"C", "1", "C"}, {"N", "1", "10"}},
             untaken,
             "B"},
        Case{"NothingAfterBothChecks", 4, {{"A", "1", "A"}, {"B", "1", "B"}, {"C", "1", "C"}}, awaited, "ABN"},
        Case{
            "OnlyOthersWorkAfterBothChecks", 4, {{"A", "2", "A", 3}, {"B", "1", "B"}, {"C", "1", "C"}}, awaited, "ABN"},
        Case{"WholeAfterBothChecks", 4, {{"A", "2", "9"}, {"C", "1", "C"}, {"N", "1", "10"}}, "", ""}),
    [](const auto& one) { return one.param.name; });

// Nothing but labels was handed in. One of them is on the map, so the centre has moved the other one since.
class PassedLabels : public PassedStage
{
protected:
    void Arrange(CGDatabase& target, const char* name, double north)
    {
        // Changes nothing but the label. It counts as the user's work unless the caller holds an
        // Untracked, as the test does for the centre.
        DESCPLACESTC label = LabelAt(target, {north, 6500010});
        ASSERT_FALSE(target.CommitPlacements(target.FindByIdentifier(name)->handle, {label}, {}).IsError());
    }
};

TEST_F(PassedLabels, CountAsWorkOfTheStage)
{
    for (const char* name : {"PL.A", "PL.C"}) {
        Arrange(database, name, 5700030);
        MarkAfter(database, database.FindByIdentifier(name)->handle, qv::StageEvent::HandedIn);
    }
    Hear(1);
    CGDatabase centre(*codes);
    // A and C come in version 2, so both were touched at the centre, but C alone has a foreign
    // number. B stays in version 1.
    for (const char* name : {"A", "B", "C"})
        Put(centre, name, *name == 'B' ? "1" : "2", *name == 'C' ? "7" : name);
    {
        const CGDatabase::Untracked ofCentre(centre);
        Arrange(centre, "PL.A", 5700030);
        Arrange(centre, "PL.C", 5700040);
    }
    Update(centre, "2026-12-01 08:00:00");
    // C no longer waits although its label lies 10 away from where he put it, and the checks below
    // show that the centre's place and number have replaced his.
    EXPECT_EQ(HandedIn(), "");
    EXPECT_EQ(database.FindByIdentifier("PL.C")->Parts().descriptionPlacements[0].position.x, 5700040);
    EXPECT_EQ(database.FindByIdentifier("PL.C")->ValueOf("_number"), "7");
    EXPECT_EQ(toCheck, 0U); // the number was not his
}

// Nothing but a tie was handed in.
class PassedTie : public PassedStage
{
protected:
    void AddStreet(CGDatabase& target, const char* version)
    {
        const CGDatabase::Untracked fromCentre(target);
        MapObject street(*codes->GetCodeByName("GELULI"));
        street.EditParts().visible = {{target.AddVertexPoint({5700000, 6500100}).Index(), {}},
                                      {target.AddVertexPoint({5700000, 6500200}).Index(), {}}};
        for (const auto& [field, value] :
             {std::pair("_identifier", "PL.S"), {"_version_number", version}, {"_counter", version}})
            Set(street, field, value);
        ASSERT_TRUE(target.AddObject(std::move(street)));
    }

    void Tie(CGDatabase& target)
    {
        MapObject address = *target.FindByIdentifier("PL.A");
        // The true at the end says that the other object, the street, is the first in the
        // relation.
        address.EditParts().relations.push_back(
            {codes->GetRelation("Adresy przy ulicy"), target.FindByIdentifier("PL.S")->handle, true});
        ASSERT_FALSE(target.CommitObjectChange(std::move(address)).IsError());
    }
};

TEST_F(PassedTie, CountsAsTakenWhereTheMapHasIt)
{
    AddStreet(database, "1");
    Tie(database);
    // A tie changes what is known of both its ends, so both are marked, and both wait as "AS"
    // until the map has it.
    for (const char* name : {"PL.A", "PL.S"})
        MarkAfter(database, database.FindByIdentifier(name)->handle, qv::StageEvent::HandedIn);
    Hear(4);
    // A colleague's number first, then the tie.
    for (const bool isTaken : {false, true}) {
        // In the first round A comes in version 2 with a foreign number and without the tie. In
        // the second A has version 3, the street version 2, and the tie is there. The second file
        // also bears a later time.
        CGDatabase centre(*codes);
        Put(centre, "A", isTaken ? "3" : "2", "7");
        Put(centre, "B", "1", "B");
        AddStreet(centre, isTaken ? "2" : "1");
        if (isTaken) {
            const CGDatabase::Untracked ofCentre(centre);
            Tie(centre);
        }
        Update(centre, isTaken ? "2026-12-02 08:00:00" : "2026-12-01 08:00:00");
        EXPECT_EQ(database.FindByIdentifier("PL.A")->ValueOf("_number"), "7");
        // The tie must outlast the first update, which does not have it, and must not be doubled
        // by the second, which does.
        EXPECT_EQ(database.FindByIdentifier("PL.A")->Parts().relations.size(), 1U);
        EXPECT_EQ(HandedIn(), isTaken ? "" : "AS") << ToQt(user.told).toStdString();
    }
}
