// Changes of the centre reach the open job whole: new, changed and removed objects, and what the surveyor changed, too.
#include "core/attributes/attributes.h"
#include "core/centre/jobstaterules.h"
#include "core/editing/objectchanges.h"
#include "core/editing/objectedit.h"
#include "core/editing/versionmerge.h"
#include "core/transformation/jobtransformation.h"
#include "updatefile.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class UpdateImport : public JobTest
{
protected:
    struct Host : qv::SilentHost
    {
        void ShowMessage(const CQvError& message) override { told = message.GetMessage(); }
        bool ChooseVersions(qv::VersionMerge& merge) override
        {
            ++merges;
            turns += std::to_string(merge.GetTurn().number) + " z " + std::to_string(merge.GetTurn().count) + ", ";
            for (std::size_t i = 0; keepsOwn && i < merge.GetAttributes().size(); ++i)
                merge.TakeAttribute(i, qv::Version::Current);
            if (keepsOwn) {
                merge.TakeCode(qv::Version::Current);
                merge.TakeGeometry(qv::Version::Current);
            }
            return !givesUp;
        }
        qv::Answer Ask(std::string_view question, qv::Choices, qv::Answer defaultAnswer) override
        {
            asked = question;
            return agrees ? qv::Answer::Yes : defaultAnswer;
        }
        std::string told, asked, turns;
        int merges = 0;
        bool givesUp = false, agrees = false;
        bool keepsOwn = false;
    };

    struct TrustingHost : Host
    {
        bool ChooseVersions(qv::VersionMerge& merge) override
        {
            return merge.TakeAttribute(0, qv::Version::Received); // whether it is there
        }
    };

    UpdateImport()
    {
        codes->ResetCodeRights(true);
        JobData job = database.GetJob();
        job.serviceAddress = "https://odgik.example";
        job.materialCode = 7;
        job.takesUpdates = true;
        job.lastExport = job.lastUpdate = CQvDateTime("2026-11-05 10:30:00");
        database.SetJob(job);
        for (const char* name : {"A", "B", "C"})
            AddFromCentre(database, name, "1", 5700000 + name[0]);
        centre.SetJob(job);
    }

    void AddFromCentre(CGDatabase& target, const std::string& name, const char* version, double x,
                       const char* code = "GEPADR")
    {
        MapObject point(*codes->GetCodeByName(code));
        point.position = {x, 6500000};
        for (const auto& [field, value] : {std::pair<const char*, std::string>{"_identifier", "PL." + name},
                                           {"_version_number", version},
                                           {"_counter", version},
                                           {"_modification_date", std::string("2020-01-0") + version},
                                           {"_number", name}})
            Set(point, field, value);
        const CGDatabase::Untracked fromCentre(target);
        ASSERT_TRUE(target.AddObject(std::move(point)));
    }

    void MakeLineAtCentre(const char* identifier)
    {
        MapObject line(*codes->GetCodeByName("GULKSP"));
        line.EditParts().visible = {{centre.AddVertexPoint({5700100, 6500000}).Index(), {}},
                                    {centre.AddVertexPoint({5700200, 6500000}).Index(), {}}};
        for (const auto& [field, value] :
             {std::pair("_identifier", identifier), {"_version_number", "2"}, {"_counter", "2"}})
            Set(line, field, value);
        ASSERT_TRUE(centre.AddObject(std::move(line)));
    }

    void WriteUpdate(const std::string& deleted = {}, const char* time = "2026-12-01 08:00:00")
    {
        WriteUpdateFile(centre, folder / "update.pqv", time, deleted);
    }
    qv::Result<qv::ReadingReport> Import() { return qv::ImportFile(database, folder / "update.pqv", user); }
    const MapObject* Find(const char* identifier) { return database.FindByIdentifier(identifier); }

    CGDatabase centre{*codes};
    Host user;
    TrustingHost trusting;
};

} // namespace

TEST_F(UpdateImport, BringsWhatIsNewChangedAndGone)
{
    AddFromCentre(centre, "A", "1", 5700900); // the same version: whatever stands there, the job has it
    AddFromCentre(centre, "B", "2", 5700500);
    AddFromCentre(centre, "D", "1", 5700600);
    WriteUpdate("I=PL.C\nI=PL.X");
    const auto report = Import();
    ASSERT_FALSE(report.IsError()) << report.error.GetMessageExt();
    EXPECT_EQ(Find("PL.A")->position.x, 5700000 + 'A');
    EXPECT_EQ(Find("PL.B")->position.x, 5700500);
    EXPECT_EQ(Find("PL.C"), nullptr);
    ASSERT_TRUE(Find("PL.D"));
    EXPECT_THAT(report.value.changed, ElementsAre(Find("PL.B")->handle, Find("PL.D")->handle));
    EXPECT_EQ(database.CountChangedObjects(), 0U); // the centre knows all this
    EXPECT_EQ(database.GetJob().lastUpdate.ToText(), "2026-12-01 08:00:00");
    EXPECT_THAT(user.told, HasSubstr("skasowano 1"));
    EXPECT_TRUE(Import().IsError()); // the same file again is out of date
}

TEST_F(UpdateImport, AsksWhereTheSurveyorChangedAnObjectToo)
{
    const OBJHANDLE changed = Find("PL.A")->handle;
    ASSERT_FALSE(database.MovePoint(changed, {5700111, 6500000}).IsError());
    AddFromCentre(centre, "A", "2", 5700222);
    AddFromCentre(centre, "D", "1", 5700600);
    WriteUpdate();
    user.givesUp = true;
    EXPECT_TRUE(Import().error.IsCancelled());
    EXPECT_EQ(Find("PL.D"), nullptr); // all or nothing
    EXPECT_EQ(Find("PL.A")->position.x, 5700111);
    EXPECT_EQ(database.GetJob().lastUpdate.ToText(), "2026-11-05 10:30:00");

    user.givesUp = false;
    const auto report = Import();
    ASSERT_FALSE(report.IsError()) << report.error.GetMessageExt();
    EXPECT_EQ(user.merges, 2);
    EXPECT_EQ(Find("PL.A")->handle, changed);
    EXPECT_EQ(Find("PL.A")->position.x, 5700222); // nothing was chosen, so the centre's version holds
    EXPECT_EQ(Find("PL.A")->ValueOf("_version_number"), "2");
}

// Else the next update would bring the same version once more.
TEST_F(UpdateImport, WhatTheSurveyorKeepsCountsAsTheCentresLatestVersion)
{
    AddFromCentre(database, "H", "1", 5700500, "GUPWHN");
    ASSERT_FALSE(database.MovePoint(Find("PL.H")->handle, {5700501, 6500000}).IsError());
    AddFromCentre(centre, "H", "5", 5700500, "GUPWHP");
    {
        const CGDatabase::Untracked byTheCentre(centre);
        MapObject drawn = *centre.FindByIdentifier("PL.H");
        drawn.EditParts().symbolPlacements = {{centre.Texts().Add("NMW500"), SYMBPLACESTC::Kind::OwnPrimitives}};
        drawn.EditParts().ownPrimitives = std::make_shared<CPrimObjContainer>(CPrimObjContainer{.points = {{}}});
        ASSERT_FALSE(centre.CommitObjectChange(std::move(drawn)).IsError());
    }
    WriteUpdate();
    user.keepsOwn = true;
    ASSERT_FALSE(Import().IsError());
    EXPECT_EQ(user.merges, 1);
    EXPECT_EQ(Find("PL.H")->code->name, "GUPWHN");
    EXPECT_EQ(Find("PL.H")->ValueOf("_counter"), "5");
    EXPECT_EQ(Find("PL.H")->ValueOf("_version_number"), "5");
    EXPECT_TRUE(Find("PL.H")->Parts().ownPrimitives) << "what the centre drew is no choice between the two";
}

TEST_F(UpdateImport, ALineComesInThePlaceOfAPointWhileANewOneIsOnItsWay)
{
    for (const char* identifier : {"PL.A", "PL.NEW"})
        MakeLineAtCentre(identifier);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    for (const char* identifier : {"PL.A", "PL.NEW"}) {
        ASSERT_EQ(Find(identifier)->Kind(), ObjectKind::Line);
        EXPECT_EQ(database.GetVertexPoint(Find(identifier)->Parts().visible[1])->position.x, 5700200);
    }
}

// He handed in a number and took that back, the centre accepted it and then made something else of the point.
TEST_F(UpdateImport, APointThatTheSurveyorKeepsWhereTheCentreHasALineGoesIntoTheNextPackage)
{
    const auto setNumber = [&](const char* number) {
        MapObject changed = *Find("PL.A");
        Set(changed, "_number", number);
        ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    };
    setNumber("9");
    setNumber("A");
    database.SetObjectFlags(Find("PL.A")->handle, {}, ObjectFlag::Accepted);
    MakeLineAtCentre("PL.A");
    WriteUpdate();
    user.keepsOwn = true;
    ASSERT_FALSE(Import().IsError()) << user.told;
    ASSERT_EQ(Find("PL.A")->Kind(), ObjectKind::Point);
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed));
}

// The centre can also deliver its objects whole, once more or for a larger area.
TEST_F(UpdateImport, AnotherDeliveryLeavesTheSurveyorsWork)
{
    MapObject changed = *Find("PL.A");
    Set(changed, "_number", "9");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    ASSERT_FALSE(database.MovePoint(Find("PL.B")->handle, {5700111, 6500000}).IsError());
    for (const char* name : {"A", "B", "C"})
        AddFromCentre(centre, name, "2", 5700500 + name[0]);
    ASSERT_FALSE(qv::SaveJobFile(centre, folder / "delivery.pqv", {}, host).IsError());
    ASSERT_FALSE(qv::ImportFile(database, folder / "delivery.pqv", user).IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
    EXPECT_EQ(Find("PL.A")->position.x, 5700500 + 'A');
    EXPECT_EQ(user.merges, 2);
    EXPECT_EQ(Find("PL.C")->position.x, 5700500 + 'C');
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed));
    EXPECT_FALSE(Find("PL.C")->flags.Has(ObjectFlag::Changed));
    // What he hands in is no news from the centre.
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "own.pqv", {}, host).IsError());
    ASSERT_FALSE(qv::ImportFile(database, folder / "own.pqv", user).IsError()) << user.told;
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed));
    ASSERT_FALSE(database.RevertObjects({{Find("PL.A")->handle}}).IsError());
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "A");
    EXPECT_EQ(Find("PL.A")->position.x, 5700500 + 'A');
}

TEST_F(UpdateImport, APackageOfAColleagueLeavesTheSurveyorsWork)
{
    MapObject changed = *Find("PL.A");
    Set(changed, "_number", "9");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    AddFromCentre(centre, "A", "1", 5700000 + 'A'); // here it is the colleague's job
    MapObject moved = *centre.FindByIdentifier("PL.A");
    moved.position.x = 5700111;
    Set(moved, "_modification_date", "2100-01-01");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(moved), ChangeDate::AsGiven).IsError());
    ASSERT_FALSE(qv::SaveJobFile(centre, folder / "package.pqv", {}, host).IsError());
    ASSERT_FALSE(qv::ImportFile(database, folder / "package.pqv", user).IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
    EXPECT_EQ(Find("PL.A")->position.x, 5700111);
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed));
    ASSERT_FALSE(database.RevertObjects({{Find("PL.A")->handle}}).IsError());
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "A");
    EXPECT_EQ(Find("PL.A")->position.x, 5700000 + 'A');
}

// Such files tell nothing of what he began with, but the job knows what the centre had.
TEST_F(UpdateImport, APlainFileOfAColleagueLeavesTheSurveyorsWork)
{
    ASSERT_FALSE(database.MovePoint(Find("PL.A")->handle, {5700111, 6500000}).IsError());
    AddFromCentre(centre, "A", "1", 5700000 + 'A');
    MapObject renumbered = *centre.FindByIdentifier("PL.A");
    Set(renumbered, "_number", "8");
    Set(renumbered, "_modification_date", "2100-01-01 00:00:00");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(renumbered), ChangeDate::AsGiven).IsError());
    for (const char* file : {"colleague.stq", "colleague.wsd"}) {
        const CGDatabase::Transaction takenBack(database);
        ASSERT_FALSE(qv::SaveJobFile(centre, folder / file, {}, host).IsError());
        ASSERT_FALSE(qv::ImportFile(database, folder / file, user).IsError()) << user.told;
        EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "8") << file;
        EXPECT_EQ(Find("PL.A")->position.x, 5700111) << file;
        EXPECT_EQ(user.merges, 0) << file;
        ASSERT_FALSE(database.RevertObjects({{Find("PL.A")->handle}}).IsError());
        EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "A") << file;
        EXPECT_EQ(Find("PL.A")->position.x, 5700000 + 'A') << file;
    }
}

// What came with the batch file has the colleague's date already.
TEST_F(UpdateImport, APackageOfAColleagueBringsWhatHisBatchFileHadNoRoomFor)
{
    AddFromCentre(centre, "A", "1", 5700000 + 'A'); // here it is the colleague's job
    MapObject changed = *centre.FindByIdentifier("PL.A");
    Set(changed, "_number", "8");
    changed.EditParts().descriptionPlacements = {
        {.scaleName = centre.Texts().Add("NMW1000"), .key = centre.Texts().Add("_number"), .position = {1, 2}}};
    ASSERT_FALSE(centre.CommitObjectChange(std::move(changed)).IsError());
    for (const char* file : {"colleague.wsd", "colleague.pqv"}) {
        ASSERT_FALSE(qv::SaveJobFile(centre, folder / file, {}, host).IsError());
        ASSERT_FALSE(qv::ImportFile(database, folder / file, user).IsError()) << user.told;
        EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "8") << file;
    }
    EXPECT_EQ(Find("PL.A")->Parts().descriptionPlacements.size(), 1U);
    EXPECT_EQ(user.merges, 0);
}

// Both worked on the same objects, and the surveyor was the last.
TEST_F(UpdateImport, AnOlderPackageOfAColleagueTellsWhatTheJobLacksOfIt)
{
    const auto change = [&](CGDatabase& job, const char* name, const char* number, double x, const char* date) {
        MapObject object = *job.FindByIdentifier(name);
        Set(object, "_number", number);
        object.position.x += x;
        Set(object, "_modification_date", date);
        ASSERT_FALSE(job.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
    };
    for (const char* name : {"A", "B", "C"})
        AddFromCentre(centre, name, "1", 5700000 + name[0]);
    change(centre, "PL.A", "8", 0, "2026-12-01");
    change(centre, "PL.B", "B", 5, "2026-12-01");
    change(centre, "PL.C", "7", 0, "2026-12-01");
    change(database, "PL.A", "9", 0, "2026-12-02");
    change(database, "PL.B", "6", 0, "2026-12-02");
    change(database, "PL.C", "7", 2, "2026-12-02"); // has the colleague's number already
    ASSERT_FALSE(qv::SaveJobFile(centre, folder / "package.pqv", {}, host).IsError());
    const auto report = qv::ImportFile(database, folder / "package.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
    ASSERT_EQ(report.value.olderWork.size(), 1U) << user.told;
    EXPECT_THAT(report.value.olderWork[0], testing::EndsWith("„8”"_pl));
    EXPECT_THAT(user.told, HasSubstr(report.value.olderWork[0]));
    // Each changed something else there.
    EXPECT_EQ(Find("PL.B")->ValueOf("_number"), "6");
    EXPECT_EQ(Find("PL.B")->position.x, 5700005 + 'B');
    EXPECT_EQ(Find("PL.C")->position.x, 5700002 + 'C');
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, testing::AllOf(HasSubstr("(PL.A)"), HasSubstr("(PL.B)"), testing::Not(HasSubstr("(PL.C)"))));
}

// The colleague's file comes a second time, and labels were arranged in another scale since.
TEST_F(UpdateImport, LabelsThatTheJobHasFromAColleagueAreNotCalledPassedOver)
{
    const auto arrange = [this](CGDatabase& job, const char* name, std::vector<DESCPLACESTC> labels, const char* date) {
        MapObject object = *job.FindByIdentifier(name);
        object.EditParts().descriptionPlacements = std::move(labels);
        Set(object, "_modification_date", date);
        ASSERT_FALSE(job.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
    };
    const CQvPoint2 his{5700010, 6500010}, later{5700020, 6500010};
    DESCPLACESTC inOtherScale = LabelAt(database, later);
    inOtherScale.scaleName = database.Texts().Add("NMW1000");
    for (const char* name : {"A", "B"}) {
        AddFromCentre(centre, name, "1", 5700000 + name[0]);
        arrange(centre, (std::string("PL.") + name).c_str(), {LabelAt(centre, his)}, "2026-12-01");
    }
    arrange(database, "PL.A", {LabelAt(database, his), inOtherScale}, "2026-12-02");
    arrange(database, "PL.B", {LabelAt(database, later)}, "2026-12-02");
    ASSERT_FALSE(qv::SaveJobFile(centre, folder / "package.pqv", {}, host).IsError());
    const auto report = qv::ImportFile(database, folder / "package.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_THAT(report.value.olderWork, ElementsAre("GEPADR B: redakcja"));
}

TEST_F(UpdateImport, WhatTheSurveyorRestoredOutlivesTheRemovalInAnOlderPackage)
{
    const OBJHANDLE object = Find("PL.A")->handle;
    const auto renumber = [&](const char* number, const char* date) {
        MapObject changed = *database.GetLiveObject(object);
        Set(changed, "_number", number);
        Set(changed, "_modification_date", date);
        ASSERT_FALSE(database.CommitObjectChange(std::move(changed), ChangeDate::AsGiven).IsError());
    };
    ASSERT_FALSE(database.RemoveObject(object).IsError());
    renumber("8", "2026-12-01");
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    ASSERT_FALSE(database.RestoreObject(object).IsError());
    renumber("9", "2026-12-02");
    const auto report = qv::ImportFile(database, folder / "colleague.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_TRUE(Find("PL.A")->active);
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
    EXPECT_EQ(report.value.olderWork.size(), 1U) << user.told;
}

// What the centre has never seen goes into the next package, whatever became of it in between.
TEST_F(UpdateImport, APointThatAColleagueEnteredRemovedAndRestoredIsStillNew)
{
    AddFromCentre(centre, "N", "1", 5700700, "GEPPGD"); // here it is the colleague's job
    const auto receive = [&](bool isThere, const char* date) {
        MapObject point = *centre.FindByIdentifier("PL.N");
        point.active = isThere;
        Set(point, "_modification_date", date);
        ASSERT_FALSE(centre.CommitObjectChange(std::move(point), ChangeDate::AsGiven).IsError());
        ASSERT_FALSE(qv::SaveJobFile(centre, folder / "colleague.stq", {}, host).IsError());
        ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.stq", trusting).IsError()) << trusting.told;
        EXPECT_EQ(Find("PL.N")->active, isThere);
        EXPECT_TRUE(Find("PL.N")->flags.Has(ObjectFlag::Changed)) << date;
    };
    receive(true, "2026-12-01");
    receive(false, "2026-12-02");
    receive(true, "2026-12-03");
}

// The surveyor moved a label and tied two documents, and the colleague went on from there.
TEST_F(UpdateImport, WhatAColleagueDidToTheSurveyorsOwnWorkArrivesOrIsNamed)
{
    AddFromCentre(database, "P", "1", 5700700, "GEPPGD");
    for (const char* name : {"D", "E"})
        AddFromCentre(database, name, "1", 5700800, "GOIDOK");
    const auto change = [&](double label, std::initializer_list<const char*> documents, const char* date) {
        DESCPLACESTC place = LabelAt(database, {label, 6500000});
        place.flags = DESCPLACESTC::Flag::Shown;
        ASSERT_FALSE(database.CommitPlacements(Find("PL.P")->handle, {place}, {}).IsError());
        MapObject object = *Find("PL.P");
        Set(object, "_modification_date", date);
        object.EditParts().relations.clear();
        for (const char* document : documents)
            object.EditParts().relations.push_back(
                {codes->GetRelation("Dokumenty obiektów"_pl), Find(document)->handle, false});
        ASSERT_FALSE(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
    };
    change(5700701, {"PL.D", "PL.E"}, "2026-12-01");
    {
        const CGDatabase::Transaction ofColleague(database);
        change(5700702, {"PL.E"}, "2026-12-02");
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    }
    const auto report = qv::ImportFile(database, folder / "colleague.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    ASSERT_EQ(Find("PL.P")->Parts().descriptionPlacements.size(), 1U);
    EXPECT_EQ(Find("PL.P")->Parts().descriptionPlacements.front().position.x, 5700702);
    EXPECT_EQ(Find("PL.P")->Parts().relations.size(), 2U);
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, testing::AllOf(HasSubstr("nowsze"), HasSubstr("zmian powi")));
}

// The second object meets the marks that the first has left on their common partners.
TEST_F(UpdateImport, TiesThatOnlyAColleagueChangedNeedNoCheck)
{
    for (const char* name : {"D", "E"})
        AddFromCentre(database, name, "1", 5700800, "GOIDOK");
    for (const char* name : {"P", "Q", "R"})
        AddFromCentre(database, name, "1", 5700700 + name[0], "GEPPGD");
    const auto tieAll = [&](const char* document, const char* date) {
        for (const char* point : {"PL.P", "PL.Q", "PL.R"}) {
            MapObject object = *Find(point);
            Set(object, "_modification_date", date);
            object.EditParts().relations = {
                {codes->GetRelation("Dokumenty obiektów"_pl), Find(document)->handle, false}};
            ASSERT_FALSE(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
        }
    };
    {
        const CGDatabase::Untracked fromCentre(database);
        tieAll("PL.D", "2020-01-01");
    }
    {
        const CGDatabase::Transaction ofColleague(database);
        tieAll("PL.E", "2026-12-02");
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    }
    const auto report = qv::ImportFile(database, folder / "colleague.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_EQ(Find("PL.E")->Parts().relations.size(), 3U);
    EXPECT_EQ(report.value.toCheck, 0U);
}

// The centre may still accept what he handed in, although both surveyors have gone back on it.
TEST_F(UpdateImport, WhatAColleagueTookBackOfAStageStaysInIt)
{
    const auto remove = [&](bool isThere, const char* date) {
        MapObject object = *Find("PL.A");
        object.active = isThere;
        Set(object, "_modification_date", date);
        ASSERT_FALSE(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
    };
    remove(false, "2026-12-01");
    const OBJHANDLE point = Find("PL.A")->handle;
    database.SetObjectFlags(point, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    {
        const CGDatabase::Transaction ofColleague(database);
        remove(true, "2026-12-02");
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    }
    ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.pqv", trusting).IsError()) << trusting.told;
    ASSERT_TRUE(Find("PL.A")->active);
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed | ObjectFlag::ChangedExported));
}

// He keeps his own number and place, which only the other one has moved, and imports the same file once more.
TEST_F(UpdateImport, ADecisionHoldsWhenTheSameFileComesAgain)
{
    const auto change = [&](const char* number, const char* date, double x) {
        MapObject object = *Find("PL.A");
        Set(object, "_number", number);
        Set(object, "_modification_date", date);
        object.position.x = x;
        ASSERT_FALSE(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
    };
    for (const char* file : {"colleague.pqv", "colleague.stq", "colleague.wsd"}) {
        const CGDatabase::Transaction takenBack(database);
        const double place = Find("PL.A")->position.x;
        change("8", "2026-12-01", place);
        {
            const CGDatabase::Transaction ofColleague(database);
            change("9", "2026-12-02", place + 5);
            ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
        }
        user.keepsOwn = true;
        user.merges = 0;
        for (int times = 0; times < 2; ++times) {
            ASSERT_FALSE(qv::ImportFile(database, folder / file, user).IsError()) << user.told;
            EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "8") << file;
            EXPECT_EQ(Find("PL.A")->position.x, place) << file;
            EXPECT_EQ(user.merges, 1) << file;
        }
        { // nor did he decide on what a third one had done before
            const CGDatabase::Transaction ofThird(database);
            change("8", "2026-12-01 12:00:00", place + 7);
            ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
        }
        ASSERT_FALSE(qv::ImportFile(database, folder / file, user).IsError()) << user.told;
        EXPECT_EQ(Find("PL.A")->position.x, place + 7) << file;
    }
}

TEST_F(UpdateImport, AShapeThatTheSurveyorDeclinesLeavesNoPoints)
{
    for (const char* file : {"colleague.pqv", "colleague.stq"}) {
        const CGDatabase::Transaction takenBack(database);
        MapObject line = Shape("GULKSP", {AddCorner(5700100, 6500000), AddCorner(5700200, 6500000)});
        Set(line, "_identifier", "PL.L");
        Set(line, "_version_number", "2");
        Set(line, "_counter", "2");
        std::optional<CGDatabase::Untracked> fromCentre(database);
        ASSERT_TRUE(database.AddObject(std::move(line)));
        fromCentre.reset();
        const auto moveEnd = [&](double y, const char* date) {
            MapObject moved = *Find("PL.L");
            moved.EditParts().visible[1].point = AddCorner(5700200, y).Index();
            Set(moved, "_modification_date", date);
            ASSERT_FALSE(database.CommitObjectChange(std::move(moved), ChangeDate::AsGiven).IsError());
        };
        {
            const CGDatabase::Transaction ofColleague(database);
            moveEnd(6500020, "2026-12-02");
            ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
        }
        moveEnd(6500010, "2026-12-01");
        user.keepsOwn = true;
        ASSERT_FALSE(qv::ImportFile(database, folder / file, user).IsError()) << user.told;
        EXPECT_EQ(database.GetVertexPoint(Find("PL.L")->Parts().visible[1])->position.y, 6500010) << file;
        EXPECT_TRUE(database.WithRemoved().FindPointsNear({5700200, 6500020}, 0.1).empty()) << file;
    }
}

// He cut the colleague's tie, who still has it and changes only the other end.
TEST_F(UpdateImport, ATieThatComesBackAfterItWasCutIsNamed)
{
    AddFromCentre(database, "P", "1", 5700700, "GEPPGD");
    AddFromCentre(database, "D", "1", 5700800, "GOIDOK");
    const auto tie = [&](bool isTied) {
        MapObject object = *Find("PL.P");
        object.EditParts().relations.clear();
        if (isTied)
            object.EditParts().relations = {{codes->GetRelation("Dokumenty obiektów"_pl), Find("PL.D")->handle, false}};
        ASSERT_FALSE(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
    };
    tie(true);
    {
        const CGDatabase::Transaction ofColleague(database);
        MapObject document = *Find("PL.D");
        Set(document, "_number", "2");
        Set(document, "_modification_date", "2026-12-02");
        ASSERT_FALSE(database.CommitObjectChange(std::move(document), ChangeDate::AsGiven).IsError());
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    }
    tie(false);
    const auto report = qv::ImportFile(database, folder / "colleague.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_TRUE(Find("PL.P")->Parts().relations.empty() || log.find("Przyj") != log.npos) << log;
}

TEST_F(UpdateImport, WhatOneSurveyorGaveUpTheOtherHearsOfAndKeepsAway)
{
    AddFromCentre(database, "P", "1", 5700700, "GEPPGD");
    AddFromCentre(database, "D", "1", 5700800, "GOIDOK");
    const auto writeOfColleague = [&](const char* date) {
        const CGDatabase::Transaction takenBack(database);
        MapObject object = *Find("PL.P");
        Set(object, "_number", "9");
        Set(object, "_modification_date", date);
        object.EditParts().relations = {{codes->GetRelation("Dokumenty obiektów"_pl), Find("PL.D")->handle, false}};
        ASSERT_FALSE(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    };
    writeOfColleague("2026-12-02");
    ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.pqv", user).IsError()) << user.told;
    ASSERT_EQ(Find("PL.P")->Parts().relations.size(), 1U);
    std::optional<CGDatabase::Transaction> ofHim(std::in_place, database);
    ASSERT_FALSE(database.RevertObjects(std::array{Find("PL.P")->handle}).IsError());
    writeOfColleague("2026-12-04");
    ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.pqv", user).IsError()) << user.told;
    EXPECT_TRUE(Find("PL.P")->Parts().relations.empty());
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    ofHim.reset(); // the other one still has it
    const auto report = qv::ImportFile(database, folder / "colleague.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, HasSubstr("to, co ma ta robota"));
}

TEST_F(UpdateImport, WhoOnlyArrangedLabelsHearsOfNoPlaceThatTheOtherGaveUp)
{
    std::optional<CGDatabase::Transaction> ofHim(std::in_place, database);
    ASSERT_FALSE(database.MovePoint(Find("PL.A")->handle, {5700111, 6500000}).IsError());
    AddFromCentre(centre, "A", "2", 5700222);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    ASSERT_EQ(user.merges, 1);
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    ofHim.reset();
    ASSERT_FALSE(
        database.CommitPlacements(Find("PL.A")->handle, {LabelAt(database, {5700230, 6500010})}, {}).IsError());
    const auto report = qv::ImportFile(database, folder / "colleague.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->position.x, 5700222);
    EXPECT_THAT(user.told, testing::Not(HasSubstr("do sprawdzenia")));
}

// Who goes back to what the centre has seems to have changed nothing.
TEST_F(UpdateImport, NeitherOfTwoSurveyorsGoesBackOnTheOthersWorkWithoutAWord)
{
    AddFromCentre(database, "P", "1", 5700700, "GEPPGD");
    AddFromCentre(database, "D", "1", 5700800, "GOIDOK");
    const auto change = [&](const char* number, bool isTied, const char* date) {
        MapObject object = *Find("PL.P");
        Set(object, "_number", number);
        Set(object, "_modification_date", date);
        object.EditParts().relations.clear();
        if (isTied)
            object.EditParts().relations = {{codes->GetRelation("Dokumenty obiektów"_pl), Find("PL.D")->handle, false}};
        ASSERT_FALSE(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven).IsError());
    };
    for (const char* file : {"colleague.pqv", "colleague.stq"})
        for (const bool isTied : {false, true}) { // at the centre
            const CGDatabase::Transaction takenBack(database);
            {
                const CGDatabase::Untracked fromCentre(database);
                change("P", isTied, "2020-01-01");
            }
            change("9", !isTied, "2026-12-01");
            {
                const CGDatabase::Transaction ofColleague(database);
                change("P", isTied, "2026-12-02");
                ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
            }
            const auto report = qv::ImportFile(database, folder / file, user);
            ASSERT_FALSE(report.IsError()) << user.told;
            EXPECT_EQ(Find("PL.P")->ValueOf("_number"), "9") << file;
            EXPECT_EQ(Find("PL.P")->Parts().relations.size(), isTied ? 0U : 1U) << file;
            std::string log;
            ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError()) << file;
            EXPECT_THAT(log, testing::AllOf(HasSubstr("zmian danych"), HasSubstr("zmian powiązań"))) << file;

            // The surveyor goes back on it, and the other one still has it.
            ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
            change("9", isTied, "2026-12-03");
            ASSERT_FALSE(qv::ImportFile(database, folder / file, user).IsError()) << user.told;
            EXPECT_EQ(Find("PL.P")->Parts().relations.size(), isTied ? 1U : 0U) << file;
        }
}

// Two surveyors, one has updated and the other one has not.
TEST_F(UpdateImport, AColleaguesOlderMapBringsOnlyWhatHeChanged)
{
    const std::array chosen = {Find("PL.A")->handle};
    {
        const CGDatabase::Transaction ofColleague(database);
        MapObject address = *Find("PL.A");
        Set(address, "_number", "9");
        Set(address, "_modification_date", "2026-12-02");
        ASSERT_FALSE(database.CommitObjectChange(std::move(address), ChangeDate::AsGiven).IsError());
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {.selection = chosen}, host).IsError());
    }
    AddFromCentre(centre, "A", "2", 5700222);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError());
    for (int i = 0; i < 2; ++i) { // once more changes nothing
        ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.pqv", user).IsError()) << user.told;
        EXPECT_EQ(Find("PL.A")->position.x, 5700222);
        EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
        EXPECT_EQ(Find("PL.A")->ValueOf("_version_number"), "2");
    }
    EXPECT_EQ(user.merges, 0);
}

// Within the job's own system the objects really move, also those that the centre doesn't know yet.
TEST_F(UpdateImport, AColleaguesOlderCopyTakesNoTransformedPointBack)
{
    const OBJHANDLE own = database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), {5700300, 6500000}));
    const auto renumber = [&](const char* number, const char* date) {
        for (const OBJHANDLE point : {own, Find("PL.A")->handle}) {
            MapObject address = *database.GetLiveObject(point);
            Set(address, "_number", number);
            Set(address, "_modification_date", date);
            ASSERT_FALSE(database.CommitObjectChange(std::move(address), ChangeDate::AsGiven).IsError());
        }
    };
    renumber("8", "2020-02-02");
    {
        const CGDatabase::Transaction ofColleague(database);
        renumber("9", "2020-03-03");
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    }
    const qv::JobTransformation shift{[](const CQvPoint2& place) -> qv::Result<CQvPoint2> {
        return CQvPoint2{place.x + 0.35, place.y};
    }};
    ASSERT_FALSE(ChangeJobSystem(database, shift, {database.GetJob().ucs}).IsError());
    ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.pqv", user).IsError()) << user.told;
    EXPECT_EQ(database.GetLiveObject(own)->position.x, 5700300.35);
    for (const char* name : {"A", "B", "C"})
        EXPECT_EQ(Find((std::string("PL.") + name).c_str())->position.x, 5700000.35 + name[0]) << name;
}

TEST_F(UpdateImport, AColleaguesOlderMapBringsNothingBackThatTheCentreHasDeleted)
{
    MapObject drawn(*codes->GetCodeByName("GEPADR"), {5700900, 6500000});
    Set(drawn, "_identifier", "PL.N");
    drawn.flags |= ObjectFlag::Entered;
    const OBJHANDLE own = database.AddObject(std::move(drawn));
    {
        const CGDatabase::Transaction ofColleague(database);
        ASSERT_FALSE(database.MovePoint(Find("PL.A")->handle, {5700111, 6500000}).IsError());
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    }
    ASSERT_FALSE(database.EraseObject(own).IsError());
    WriteUpdate("I=PL.A\nI=PL.B");
    ASSERT_FALSE(Import().IsError()) << user.told;
    ASSERT_FALSE(Find("PL.A") || Find("PL.B"));

    const auto report = qv::ImportFile(database, folder / "colleague.pqv", user);
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_FALSE(Find("PL.A") || Find("PL.B"));
    EXPECT_TRUE(Find("PL.N")); // the centre never had it
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, testing::AllOf(HasSubstr("(PL.A)"), testing::Not(HasSubstr("(PL.B)"))));

    // Another delivery has its own objects, and ends the updates.
    database.EditJob([](JobData& job) { job.materialCode = 8; });
    user.agrees = true;
    ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.pqv", user).IsError()) << user.told;
    EXPECT_TRUE(Find("PL.A") && Find("PL.B"));
    EXPECT_TRUE(database.GetJob().serviceAddress.empty());
}

TEST_F(UpdateImport, WhatTheSurveyorTookBackStaysSoWhereAColleagueGoesOnWithIt)
{
    const auto write = [&](const char* file, double x, const char* date) {
        MapObject address = *Find("PL.A");
        address.position.x = x;
        Set(address, "_number", "9");
        Set(address, "_modification_date", date);
        ASSERT_FALSE(database.CommitObjectChange(std::move(address), ChangeDate::AsGiven).IsError());
        ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
    };
    const double place = Find("PL.A")->position.x;
    {
        const CGDatabase::Transaction ofColleague(database);
        write("first.pqv", place, "2026-12-02");
        write("second.pqv", place + 1, "2099-12-03");
    }
    const std::map<const char*, std::function<CQvError()>> ways = {
        {"takes the change back", [&] { return database.RevertObjects(std::array{Find("PL.A")->handle}); }},
        {"types the former value", [&] {
             MapObject address = *Find("PL.A");
             Set(address, "_number", "A");
             return database.CommitObjectChange(std::move(address));
         }}};
    for (const auto& [way, takeBack] : ways) {
        SCOPED_TRACE(way);
        const CGDatabase::Transaction ofThisWay(database);
        ASSERT_FALSE(qv::ImportFile(database, folder / "first.pqv", user).IsError()) << user.told;
        ASSERT_EQ(Find("PL.A")->ValueOf("_number"), "9");
        ASSERT_FALSE(takeBack().IsError());

        for (const char* job : {"job.pqf", "job.pqv"}) { // they remember it
            ASSERT_FALSE(qv::SaveJobFile(database, folder / job, {}, host).IsError());
            EXPECT_EQ(Open(folder / job).database->GetJob().decisions, database.GetJob().decisions) << job;
        }
        ASSERT_FALSE(qv::ImportFile(database, folder / "first.pqv", user).IsError()) << user.told;
        EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "A");
        const auto report = qv::ImportFile(database, folder / "second.pqv", user);
        ASSERT_FALSE(report.IsError()) << user.told;
        EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "A");
        EXPECT_EQ(Find("PL.A")->position.x, place + 1);
        std::string log;
        ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
        EXPECT_THAT(log, HasSubstr("wycofano lub odrzucono"));
    }
    EXPECT_TRUE(database.GetJob().decisions.empty()); // gone with the transactions
}

// A file for others may hold fewer decimals than the place had.
TEST_F(UpdateImport, APlaceOfHalfACentimetreThatWasTakenBackStaysAway)
{
    const CQvPoint2 home = Find("PL.A")->position;
    for (const int decimals : {0, 1, 2, 3}) {
        const CGDatabase::Transaction takenBack(database);
        database.SetSettings({.coordinateDecimals = decimals});
        ASSERT_FALSE(database.MovePoint(Find("PL.A")->handle, {home.x + 1.005, home.y}).IsError());
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "his.pqv", {.fullPrecision = false}, host).IsError());
        ASSERT_FALSE(database.RevertObjects(std::array{Find("PL.A")->handle}).IsError());
        ASSERT_FALSE(qv::ImportFile(database, folder / "his.pqv", user).IsError());
        EXPECT_EQ(Find("PL.A")->position, home) << decimals;
    }
}

TEST_F(UpdateImport, WhatTheSurveyorRestoredStaysThereWhereAColleagueHasItRemoved)
{
    const OBJHANDLE address = Find("PL.A")->handle;
    ASSERT_FALSE(database.RemoveObject(address).IsError());
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    ASSERT_FALSE(database.RestoreObject(address).IsError());
    ASSERT_FALSE(database.RevertObjects(std::array{address}).IsError());
    ASSERT_FALSE(qv::ImportFile(database, folder / "colleague.pqv", user).IsError()) << user.told;
    EXPECT_TRUE(Find("PL.A")->active);
}

TEST_F(UpdateImport, TellsOfChangedObjectsThatTheCentreRemoved)
{
    const OBJHANDLE changed = Find("PL.A")->handle;
    ASSERT_FALSE(database.MovePoint(changed, {5700111, 6500000}).IsError());
    AddFromCentre(centre, "A", "2", 5700222);
    const OBJHANDLE removed = centre.FindByIdentifier("PL.A")->handle;
    ASSERT_FALSE(centre.RemoveObject(removed).IsError());
    WriteUpdate();
    const auto report = Import();
    ASSERT_FALSE(report.IsError()) << report.error.GetMessageExt();
    EXPECT_EQ(user.merges, 0);
    EXPECT_FALSE(Find("PL.A")->active);
    EXPECT_THAT(report.value.changed, ElementsAre(changed));
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, HasSubstr("(PL.A)"));

    // One that is gone altogether stands in the log.
    ASSERT_FALSE(database.MovePoint(Find("PL.B")->handle, {5700333, 6500000}).IsError());
    WriteUpdate("I=PL.B\nI=PL.C", "2026-12-02 08:00:00");
    const auto next = Import();
    ASSERT_FALSE(next.IsError()) << next.error.GetMessageExt();
    ASSERT_FALSE(qv::ReadWholeFile(next.value.log, log).IsError());
    EXPECT_THAT(log, HasSubstr("(PL.B)"));
    EXPECT_THAT(log, testing::Not(HasSubstr("PL.C")));
}

TEST_F(UpdateImport, RefusesWhatBelongsToAnotherJob)
{
    JobData job = centre.GetJob();
    job.jobIdentifier = "KRG.1";
    centre.SetJob(job);
    AddFromCentre(centre, "D", "1", 5700600);
    WriteUpdate();
    EXPECT_TRUE(Import().IsError());
    EXPECT_EQ(Find("PL.D"), nullptr);
}

TEST_F(UpdateImport, KeepsWhatTheCentreHides)
{
    const auto addParcel = [&](CGDatabase& target, const char* version, const char* landRegister) {
        const CGDatabase::Untracked fromCentre(target);
        MapObject parcel(*codes->GetCodeByName("GESDZI"));
        for (const auto& [x, y] : {std::pair(0, 0), {0, 30}, {30, 30}, {30, 0}, {0, 0}}) {
            const CQvPoint2 place{5700700.0 + x, 6500000.0 + y};
            MapObject stone(*codes->GetCodeByName("GEPPGD"));
            stone.position = place;
            Set(stone, "_identifier", "PL.S");
            const bool isStone = &target == &database && x == 30 && y == 30; // the centre has none there any more
            const OBJHANDLE corner = isStone ? target.AddObject(std::move(stone)) : target.AddVertexPoint(place);
            parcel.EditParts().visible.push_back({corner.Index(), parcel.Parts().visible.empty()
                                                                      ? VertexFlags(VertexFlag::OuterContour)
                                                                      : VertexFlags()});
        }
        for (const auto& [field, value] : {std::pair("_identifier", "PL.P"),
                                           {"_version_number", version},
                                           {"_counter", version},
                                           {"NKW", landRegister}})
            Set(parcel, field, value);
        ASSERT_TRUE(target.AddObject(std::move(parcel)));
    };
    addParcel(database, "1", "KR1P/00012345/6");
    ASSERT_TRUE(Find("PL.S"));
    // The stone goes; the parcel that stands on it is as it was.
    WriteUpdate("I=PL.S");
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.S"), nullptr);
    const auto corner = [&] { return database.GetVertexPoint(Find("PL.P")->Parts().visible[2])->position; };
    EXPECT_EQ(corner(), (CQvPoint2{5700730, 6500030}));

    addParcel(centre, "2", "*****");
    WriteUpdate("", "2026-12-02 08:00:00");
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.P")->ValueOf("_version_number"), "2");
    EXPECT_EQ(Find("PL.P")->ValueOf("NKW"), "KR1P/00012345/6");
    EXPECT_EQ(corner(), (CQvPoint2{5700730, 6500030}));

    // What the surveyor wrote there is still his change.
    MapObject changed = *Find("PL.P");
    Set(changed, "NKW", "KR1P/00054321/0");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    ASSERT_TRUE(Find("PL.P")->flags.Has(ObjectFlag::Changed));
    MapObject newer = *centre.FindByIdentifier("PL.P");
    for (const char* field : {"_version_number", "_counter"})
        Set(newer, field, "3");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(newer)).IsError());
    WriteUpdate("", "2026-12-03 08:00:00");
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.P")->ValueOf("_counter"), "3");
    EXPECT_EQ(Find("PL.P")->ValueOf("NKW"), "KR1P/00054321/0");
    EXPECT_TRUE(Find("PL.P")->flags.Has(ObjectFlag::Changed));
}

TEST_F(UpdateImport, KeepsTheSurveyorsReasonsForMissingRelations)
{
    const std::string street = "Adresy przy ulicy"_pl;
    const auto setReason = [&](CGDatabase& target, const char* identifier, NILREASON reason) {
        MapObject object = *target.FindByIdentifier(identifier);
        ASSERT_EQ(SetNilReason(target, object, street, reason), SetResult::Stored);
        ASSERT_FALSE(target.CommitObjectChange(std::move(object)).IsError());
    };
    const auto reasonOf = [&](const char* identifier) { return ObjGetNilReason(*Find(identifier), street); };
    CGDatabase::Untracked fromCentre(database);
    setReason(database, "PL.C", NILREASON::Template);
    fromCentre.End();
    setReason(database, "PL.A", NILREASON::Unknown);
    for (const char* name : {"A", "B", "C"})
        AddFromCentre(centre, name, "2", 5700500 + name[0]);
    setReason(centre, "PL.B", NILREASON::Withheld);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 1);
    EXPECT_EQ(reasonOf("PL.A"), NILREASON::Unknown);
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed));
    EXPECT_EQ(reasonOf("PL.B"), NILREASON::Withheld);
    EXPECT_EQ(reasonOf("PL.C"), NILREASON::None);
    EXPECT_EQ(database.CountChangedObjects(), 1U);
    ASSERT_FALSE(database.RevertObjects(database.CollectRevertSet(Find("PL.A")->handle)).IsError());
    EXPECT_EQ(reasonOf("PL.A"), NILREASON::None);
    EXPECT_EQ(Find("PL.A")->position.x, 5700500 + 'A');
}

// An object that was changed in the time of a correction counts as accepted with it, although the centre never got it.
TEST_F(UpdateImport, BringsLabelsOfObjectsChangedSinceAStageWasHandedIn)
{
    MapObject changed = *Find("PL.A");
    Set(changed, "_number", "9");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    database.SetObjectFlags(Find("PL.A")->handle, {}, ObjectFlag::Accepted);
    AddFromCentre(centre, "A", "2", 5700000 + 'A');
    DESCPLACESTC label = LabelAt(centre, {5700100, 6500100});
    label.heightFactor = 1;
    ASSERT_FALSE(centre.CommitPlacements(centre.FindByIdentifier("PL.A")->handle, {label}, {}).IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
    ASSERT_EQ(Find("PL.A")->Parts().descriptionPlacements.size(), 1U);
    EXPECT_EQ(Find("PL.A")->Parts().descriptionPlacements[0].position, label.position);
}

// The map may get the stage days later, and other news of the centre before it.
TEST_F(UpdateImport, LeavesWhatIsAcceptedUntilTheCentreSendsAnotherVersion)
{
    MapObject numbered = *Find("PL.A");
    Set(numbered, "_number", "9");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(numbered)).IsError());
    database.SetObjectFlags(Find("PL.A")->handle, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    database.AcceptExported();
    EXPECT_EQ(database.CountChangedObjects(), 0U);
    AddFromCentre(centre, "A", "1", 5700000 + 'A');
    AddFromCentre(centre, "B", "2", 5700222);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
    EXPECT_EQ(Find("PL.B")->position.x, 5700222);
    EXPECT_EQ(database.CountChangedObjects(), 0U);

    MapObject newer = *centre.FindByIdentifier("PL.A");
    for (const char* field : {"_version_number", "_counter"})
        Set(newer, field, "2");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(newer)).IsError());
    WriteUpdate("", "2026-12-02 08:00:00");
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "A");
    EXPECT_EQ(user.merges, 0);
}

// He has worked on and handed that in, too, before the map has the first stage.
TEST_F(UpdateImport, BringsTheFirstStageWhileTheSecondOneIsOut)
{
    MapObject drawn(*codes->GetCodeByName("GEPADR"), {5700900, 6500000});
    Set(drawn, "_identifier", "PL.N");
    drawn.flags |= ObjectFlag::Entered;
    ASSERT_TRUE(database.AddObject(std::move(drawn)));
    const std::array labels = {LabelAt(database, {5700910, 6500000}), LabelAt(database, {5700920, 6500000})};
    for (const int stage : {0, 1}) {
        MapObject changed = *Find("PL.N");
        Set(changed, "_number", stage == 0 ? "50" : "91");
        ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
        if (stage == 1)
            database.AcceptExported(); // the answer to the first one
        ASSERT_FALSE(database.CommitPlacements(Find("PL.N")->handle, {labels[stage]}, {}).IsError());
        MarkAfter(database, Find("PL.N")->handle, qv::StageEvent::HandedIn);
    }
    AddFromCentre(centre, "N", "2", 5700900);
    MapObject first = *centre.FindByIdentifier("PL.N");
    Set(first, "_number", "50");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(first)).IsError());
    ASSERT_FALSE(
        centre.CommitPlacements(centre.FindByIdentifier("PL.N")->handle, {LabelAt(centre, labels[0].position)}, {})
            .IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.N")->ValueOf("_number"), "91");
    EXPECT_EQ(Find("PL.N")->Parts().descriptionPlacements[0].position, labels[1].position);
    EXPECT_TRUE(Find("PL.N")->flags.HasAny(qv::MarksOfPackage(true))) << "where the second one is rejected";
}

TEST_F(UpdateImport, KeepsAcceptedWorkThatWasCalledUnmodifiedSince)
{
    const auto number = [&](const char* identifier, const char* value) {
        MapObject numbered = *Find(identifier);
        Set(numbered, "_number", value);
        ASSERT_FALSE(qv::StoreChanged(database, std::move(numbered)).IsError());
    };
    for (const char* identifier : {"PL.A", "PL.B"}) {
        number(identifier, "9");
        database.SetObjectFlags(Find(identifier)->handle, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    }
    database.AcceptExported();
    number("PL.B", "10");
    for (const char* identifier : {"PL.A", "PL.B", "PL.C"})
        ASSERT_FALSE(qv::GiveUpChanges(database, *Find(identifier)).IsError());
    EXPECT_EQ(Find("PL.C")->ValueOf("_counter"), "0"); // comes again with the next update
    EXPECT_EQ(Find("PL.C")->flags, ObjectFlags());
    for (const char* name : {"A", "B"})
        AddFromCentre(centre, name, "1", 5700000 + name[0]); // whose map does not have the stage yet
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
    EXPECT_EQ(Find("PL.B")->ValueOf("_number"), "10");
}

// He took the centre's version in place of what he had handed in, and then the centre accepts that after all.
TEST_F(UpdateImport, AsksAgainWhenTheCentreAcceptsWhatWasGivenUp)
{
    const OBJHANDLE point = Find("PL.A")->handle;
    ASSERT_FALSE(database.MovePoint(point, {5700111, 6500000}).IsError());
    database.SetObjectFlags(point, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    AddFromCentre(centre, "A", "2", 5700222);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->position.x, 5700222);
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed | ObjectFlag::ChangedExported));

    database.AcceptExported();
    MapObject accepted = *centre.FindByIdentifier("PL.A");
    accepted.position.x = 5700111;
    for (const char* field : {"_version_number", "_counter"})
        Set(accepted, field, "3");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(accepted)).IsError());
    WriteUpdate("", "2026-12-02 08:00:00");
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 2);
}

// The centre sends back what it accepted. Whoever only agrees to the proposal must not lose what is younger than that.
TEST_F(UpdateImport, ProposesWhatChangedSinceItWasHandedIn)
{
    const auto setNumber = [&](const char* identifier, const char* number) {
        MapObject changed = *Find(identifier);
        Set(changed, "_number", number);
        ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    };
    MapObject drawn(*codes->GetCodeByName("GEPADR"), {5700900, 6500000});
    Set(drawn, "_identifier", "PL.N");
    drawn.flags |= ObjectFlag::Entered;
    ASSERT_TRUE(database.AddObject(std::move(drawn)));
    for (const char* identifier : {"PL.A", "PL.N"}) {
        setNumber(identifier, "8");
        database.SetObjectFlags(Find(identifier)->handle, ObjectFlag::Changed, ObjectFlag::ChangedExported);
        setNumber(identifier, "9");
    }
    database.AcceptExported();
    AddFromCentre(centre, "A", "2", 5700000 + 'A');
    AddFromCentre(centre, "N", "2", 5700900);
    for (const char* identifier : {"PL.A", "PL.N"}) {
        MapObject accepted = *centre.FindByIdentifier(identifier);
        Set(accepted, "_number", "8");
        ASSERT_FALSE(centre.CommitObjectChange(std::move(accepted)).IsError());
    }
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 2);
    for (const char* identifier : {"PL.A", "PL.N"}) {
        EXPECT_EQ(Find(identifier)->ValueOf("_number"), "9") << identifier;
        EXPECT_TRUE(Find(identifier)->flags.Has(ObjectFlag::Changed)) << identifier;
    }
}

// Another copy of the job has handed it in.
TEST_F(UpdateImport, ProposesTheNewerVersionOfWhatThisFileNeverHandedIn)
{
    for (const char* name : {"N", "O"}) {
        MapObject drawn(*codes->GetCodeByName("GEPADR"), {5700900, 6500000});
        Set(drawn, "_identifier", std::string("PL.") + name);
        drawn.flags |= ObjectFlag::Entered;
        ASSERT_TRUE(database.AddObject(std::move(drawn)));
        AddFromCentre(centre, name, "2", 5700900.4);
    }
    MapObject newer = *centre.FindByIdentifier("PL.N");
    Set(newer, "_modification_date", "2999-01-01 00:00:00");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(newer), ChangeDate::AsGiven).IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 2);
    EXPECT_EQ(Find("PL.N")->position.x, 5700900.4);
    EXPECT_EQ(Find("PL.O")->position.x, 5700900);
}

// Of what he has handed in once he has changed something else since then, before the answer (S, N) or after it (T, M),
// or nothing (U): the package was not delivered.
TEST_F(UpdateImport, ProposesTheCentresCorrectionOfWhatDidNotChangeSince)
{
    const std::array all = {"PL.S", "PL.T", "PL.U", "PL.N", "PL.M"};
    const auto placeOf = [](const char* identifier) { return 5700700.0 + identifier[3]; };
    for (const char* identifier : {"PL.S", "PL.T", "PL.U"})
        AddFromCentre(database, identifier + 3, "1", placeOf(identifier), "GUPKST");
    for (const char* identifier : {"PL.N", "PL.M"}) {
        MapObject drawn(*codes->GetCodeByName("GUPKST"), {placeOf(identifier), 6500000});
        Set(drawn, "_identifier", identifier);
        drawn.flags |= ObjectFlag::Entered;
        ASSERT_TRUE(database.AddObject(std::move(drawn)));
    }
    const auto change = [&](const char* identifier, const char* field, const char* value) {
        MapObject changed = *Find(identifier);
        Set(changed, field, value);
        ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    };
    for (const char* identifier : all) {
        change(identifier, "_number", "1");
        MarkAfter(database, Find(identifier)->handle, qv::StageEvent::HandedIn);
    }
    change("PL.S", "RZG", "181.9");
    change("PL.N", "RZG", "181.9");
    MarkAfter(database, Find("PL.U")->handle, qv::StageEvent::NotDelivered);
    const ChangedParts since = {{"PL.S", {"RZG"}}, {"PL.N", {"RZG"}}, {"PL.U", {}}};
    for (const char* file : {"job.pqf", "job.pqv"}) {
        ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
        EXPECT_EQ(Open(folder / file).database->CollectChangedSince(), since) << file;
    }
    database.AcceptExported();
    change("PL.T", "RZG", "181.9");
    change("PL.M", "RZG", "181.9");
    for (const char* identifier : all) {
        AddFromCentre(centre, identifier + 3, "2", placeOf(identifier), "GUPKST");
        MapObject corrected = *centre.FindByIdentifier(identifier);
        Set(corrected, "_number", "3");
        ASSERT_FALSE(centre.CommitObjectChange(std::move(corrected)).IsError());
    }
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 5);
    for (const char* identifier : all) {
        EXPECT_EQ(Find(identifier)->ValueOf("_number"), "3") << identifier;
        EXPECT_EQ(Find(identifier)->ValueOf("RZG"), identifier[3] == 'U' ? "" : "181.9") << identifier;
    }
}

// The centre may send what it accepted before the program has heard of the acceptance.
TEST_F(UpdateImport, BringsAnAcceptedStageThatTheProgramHasNotHeardOf)
{
    MapObject drawn(*codes->GetCodeByName("GEPADR"), {5700900, 6500000});
    Set(drawn, "_identifier", "PL.N");
    drawn.flags |= ObjectFlag::Entered;
    ASSERT_TRUE(database.AddObject(std::move(drawn)));
    for (const char* identifier : {"PL.A", "PL.B", "PL.N"}) {
        const OBJHANDLE point = Find(identifier)->handle;
        ASSERT_FALSE(database.MovePoint(point, {5700800.1234, 6500000}).IsError());
        database.SetObjectFlags(point, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    }
    ASSERT_FALSE(database.RevertObjects({{Find("PL.A")->handle}}).IsError());
    for (const char* name : {"A", "B", "N"})
        AddFromCentre(centre, name, "2", 5700800.12);
    MapObject renumbered = *centre.FindByIdentifier("PL.B");
    Set(renumbered, "_number", "B");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(renumbered)).IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 1);                          // nobody asks about the centre's rounding and numbers
    EXPECT_EQ(Find("PL.A")->position.x, 5700000 + 'A'); // he had gone back there
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed));
    EXPECT_EQ(Find("PL.B")->position.x, 5700800.12);
    EXPECT_EQ(Find("PL.N")->ValueOf("_number"), "N"); // the centre has numbered it
    for (const char* identifier : {"PL.B", "PL.N"})
        EXPECT_FALSE(Find(identifier)->flags.HasAny(AnyChange)) << identifier;
}

// It moved the point after he had handed in his number, and accepts the point as he had it then.
TEST_F(UpdateImport, AsksWhereAnAcceptedStageTakesBackWhatTheCentreChangedMeanwhile)
{
    MapObject numbered = *Find("PL.A");
    Set(numbered, "_number", "9");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(numbered)).IsError());
    database.SetObjectFlags(Find("PL.A")->handle, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    AddFromCentre(centre, "A", "2", 5700222);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 0);
    database.AcceptExported();
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed)); // in case that this was before

    MapObject accepted = *centre.FindByIdentifier("PL.A");
    accepted.position.x = 5700000 + 'A';
    for (const auto& [field, value] : {std::pair("_version_number", "3"), {"_counter", "3"}, {"_number", "9"}})
        Set(accepted, field, value);
    ASSERT_FALSE(centre.CommitObjectChange(std::move(accepted)).IsError());
    WriteUpdate("", "2026-12-02 08:00:00");
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 1);
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "9");
}

// He had handed in a tie only, but the whole object went along, without the label that the centre has set since.
TEST_F(UpdateImport, AnAcceptedTieDoesNotTakeBackTheCentresLaterWorkWithoutAQuestion)
{
    DESCPLACESTC label = LabelAt(centre, {5700230, 6500010});
    const OBJHANDLE point = Find("PL.A")->handle;
    database.SetObjectFlags(point, {}, ObjectFlag::RelationChangedExported);
    AddFromCentre(centre, "A", "2", 5700222);
    const OBJHANDLE there = centre.FindByIdentifier("PL.A")->handle;
    ASSERT_FALSE(centre.CommitPlacements(there, {label}, {}).IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    MapObject numbered = *Find("PL.A");
    Set(numbered, "_number", "9");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(numbered)).IsError());
    database.SetObjectFlags(point, {}, ObjectFlag::RelationChangedExported);

    MapObject accepted = *centre.GetLiveObject(there);
    accepted.position.x = 5700000 + 'A';
    accepted.EditParts().descriptionPlacements.clear();
    for (const char* field : {"_version_number", "_counter"})
        Set(accepted, field, "3");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(accepted)).IsError());
    WriteUpdate("", "2026-12-02 08:00:00");
    user.keepsOwn = true;
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 1);
    EXPECT_EQ(Find("PL.A")->position.x, 5700222);
    EXPECT_EQ(Find("PL.A")->Parts().descriptionPlacements.size(), 1U);
}

// He has only moved its label, handed that in and moved it again. Whoever agrees to the proposal must not undo the
// centre's work.
TEST_F(UpdateImport, ProposesTheCentresDataWhereOnlyLabelsWereHandedIn)
{
    DESCPLACESTC label = LabelAt(database, {5700230, 6500010});
    const OBJHANDLE point = Find("PL.A")->handle;
    ASSERT_FALSE(database.CommitPlacements(point, {label}, {}).IsError());
    database.SetObjectFlags(point, ObjectFlag::Graphic, ObjectFlag::GraphicExported);
    label.position = {5700240, 6500020};
    ASSERT_FALSE(database.CommitPlacements(point, {label}, {}).IsError());
    database.AcceptExported();
    AddFromCentre(centre, "A", "2", 5700000 + 'A');
    MapObject numbered = *centre.FindByIdentifier("PL.A");
    Set(numbered, "_number", "26X");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(numbered)).IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->ValueOf("_number"), "26X");
    EXPECT_EQ(Find("PL.A")->Parts().descriptionPlacements[0].position, label.position);
}

// He dragged it with the mouse, and the centre keeps whole centimetres.
TEST_F(UpdateImport, AnAcceptedLabelIsNoNews)
{
    DESCPLACESTC label = LabelAt(database, {5700230.123456789, 6500010.987654321});
    const OBJHANDLE point = Find("PL.A")->handle;
    ASSERT_FALSE(database.CommitPlacements(point, {label}, {}).IsError());
    database.SetObjectFlags(point, ObjectFlag::Graphic, ObjectFlag::GraphicExported);
    database.AcceptExported();
    AddFromCentre(centre, "A", "2", 5700000 + 'A');
    label.position = {5700230.12, 6500010.99};
    ASSERT_FALSE(centre.CommitPlacements(centre.FindByIdentifier("PL.A")->handle, {label}, {}).IsError());
    WriteUpdate();
    const auto report = Import();
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_TRUE(report.value.changed.empty());
    EXPECT_EQ(database.CountChangedObjects(), 0U);
}

TEST_F(UpdateImport, TellsBeforehandHowManyObjectsBothChanged)
{
    for (const char* name : {"A", "B"}) {
        const OBJHANDLE point = Find((std::string("PL.") + name).c_str())->handle;
        ASSERT_FALSE(database.MovePoint(point, {5700111, 6500000}).IsError());
    }
    // Its label joins the centre's version unasked.
    ASSERT_FALSE(
        database.CommitPlacements(Find("PL.C")->handle, {LabelAt(database, {5700230, 6500010})}, {}).IsError());
    for (const char* name : {"A", "B", "C"})
        AddFromCentre(centre, name, "2", 5700222);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_THAT(user.asked, HasSubstr("w ośrodku: 2."_pl));
    EXPECT_EQ(user.turns, "1 z 2, 2 z 2, ");
}

// The label of A went along when he moved the point; that of B he had placed himself.
TEST_F(UpdateImport, LabelsComeBackWithAPointThatIsTakenFromTheCentreUnlessHePlacedThem)
{
    const auto move = [](CGDatabase& job, const char* name, double north) {
        qv::ObjectEdit edit(job);
        ASSERT_TRUE(edit.Begin(job.FindByIdentifier(name)->handle));
        edit.Change(qv::EditedPart::Values, [&](MapObject& point) { point.position.x = north; });
        ASSERT_FALSE(edit.Commit().IsError());
    };
    const auto place = [](CGDatabase& job, const char* name, const CQvPoint2& label) {
        ASSERT_FALSE(job.CommitPlacements(job.FindByIdentifier(name)->handle, {LabelAt(job, label)}, {}).IsError());
    };
    const auto labelOf = [this](const char* name) { return Find(name)->Parts().descriptionPlacements[0].position; };
    for (const char* name : {"A", "B"})
        AddFromCentre(centre, name, "2", 5700000 + name[0]);
    const CGDatabase::Untracked atCentre(centre);
    {
        const CGDatabase::Untracked fromCentre(database);
        for (CGDatabase* job : {&database, &centre})
            for (const char* name : {"PL.A", "PL.B"})
                place(*job, name, {5700002. + name[3], 6500003});
    }
    place(database, "PL.B", {5700070, 6500020});
    move(database, "PL.A", 5700100);
    move(database, "PL.B", 5700200);
    ASSERT_EQ(labelOf("PL.A"), CQvPoint2(5700102, 6500003));
    const CQvPoint2 own = labelOf("PL.B");
    move(centre, "PL.A", 5700060);
    move(centre, "PL.B", 5700160);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.A")->position.x, 5700060);
    EXPECT_EQ(labelOf("PL.A"), CQvPoint2(5700062, 6500003));
    EXPECT_EQ(Find("PL.B")->position.x, 5700160);
    EXPECT_EQ(labelOf("PL.B"), own);
}

TEST_F(UpdateImport, ALevelledPointKeepsItsHeightWhereTheCentreMovesIt)
{
    AddFromCentre(database, "S", "1", 5700700, "GUPKST");
    MapObject levelled = *Find("PL.S");
    Set(levelled, "_H", "181.9");
    ASSERT_FALSE(qv::StoreChanged(database, std::move(levelled)).IsError());
    AddFromCentre(centre, "S", "2", 5700700.2, "GUPKST");
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(Find("PL.S")->position.x, 5700700.2);
    EXPECT_EQ(Find("PL.S")->ValueOf("_H"), "181.9");
    EXPECT_TRUE(Find("PL.S")->flags.Has(ObjectFlag::Changed));
}

// He handed in a label, took it back while he waited, and changed the number, too.
class LabelsTakenBack : public UpdateImport, public testing::WithParamInterface<bool>
{
};

TEST_P(LabelsTakenBack, AfterHandingThemInStaySo)
{
    const bool isHeardLate = GetParam(); // that the centre has accepted them
    DESCPLACESTC label = LabelAt(database, {5700710, 6500010});
    const auto setNumber = [&](const char* identifier, const char* number) {
        MapObject changed = *Find(identifier);
        Set(changed, "_number", number);
        ASSERT_FALSE(qv::StoreChanged(database, std::move(changed)).IsError());
    };
    for (const char* name : {"A", "B"}) {
        const std::string identifier = std::string("PL.") + name;
        ASSERT_FALSE(database.CommitPlacements(Find(identifier.c_str())->handle, {label}, {}).IsError());
        AddFromCentre(centre, name, "2", 5700000 + name[0]);
        ASSERT_FALSE(centre.CommitPlacements(centre.FindByIdentifier(identifier)->handle, {label}, {}).IsError());
    }
    const OBJHANDLE moved = Find("PL.A")->handle, reverted = Find("PL.B")->handle;
    setNumber("PL.B", "8"); // goes out with the label
    database.SetObjectFlags(moved, ObjectFlag::Graphic, ObjectFlag::GraphicExported);
    database.SetObjectFlags(reverted, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    ASSERT_FALSE(database.CommitPlacements(moved, {}, {}).IsError());
    ASSERT_FALSE(database.RevertObjects({{reverted}}).IsError());
    setNumber("PL.A", "9");
    setNumber("PL.B", "9");
    if (!isHeardLate)
        database.AcceptExported();
    WriteUpdate();
    user.keepsOwn = true;
    ASSERT_FALSE(Import().IsError()) << user.told;
    if (isHeardLate)
        database.AcceptExported();
    for (const OBJHANDLE point : {moved, reverted}) {
        EXPECT_EQ(database.GetLiveObject(point)->ValueOf("_number"), "9");
        EXPECT_TRUE(database.GetLiveObject(point)->Parts().descriptionPlacements.empty());
        EXPECT_TRUE(database.GetLiveObject(point)->flags.Has(ObjectFlag::Changed));
    }
}

INSTANTIATE_TEST_SUITE_P(Update, LabelsTakenBack, testing::Bool());

// He had handed in another place of the point, without a label.
TEST_F(UpdateImport, BringsTheCentresLabelOfWhatWasTakenBack)
{
    const OBJHANDLE point = Find("PL.A")->handle;
    ASSERT_FALSE(database.MovePoint(point, {5700111, 6500000}).IsError());
    database.SetObjectFlags(point, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    ASSERT_FALSE(database.RevertObjects({{point}}).IsError());
    database.AcceptExported();
    AddFromCentre(centre, "A", "2", 5700111);
    DESCPLACESTC label = LabelAt(centre, {5700710, 6500010});
    ASSERT_FALSE(centre.CommitPlacements(centre.FindByIdentifier("PL.A")->handle, {label}, {}).IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 1);
    EXPECT_EQ(Find("PL.A")->Parts().descriptionPlacements.size(), 1U);
}

// While he waits for the answer, he puts the map in order.
TEST_F(UpdateImport, LeavesLabelsOfNewObjectsThatWereMovedAfterHandingThemIn)
{
    MapObject made(*codes->GetCodeByName("GEPADR"), {5700700, 6500000});
    const OBJHANDLE point = database.AddObject(std::move(made));
    database.SetObjectFlags(point, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    const std::string identifier(database.GetLiveObject(point)->ValueOf("_identifier"));
    DESCPLACESTC label = LabelAt(database, {5700710, 6500010});
    ASSERT_FALSE(database.CommitPlacements(point, {label}, {}).IsError());
    database.AcceptExported();

    AddFromCentre(centre, "N", "1", 5700700);
    MapObject accepted = *centre.FindByIdentifier("PL.N");
    Set(accepted, "_identifier", identifier);
    Set(accepted, "_number", "");
    ASSERT_FALSE(centre.CommitObjectChange(std::move(accepted)).IsError());
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(user.merges, 0);
    ASSERT_EQ(database.GetLiveObject(point)->Parts().descriptionPlacements.size(), 1U);
    EXPECT_EQ(database.GetLiveObject(point)->Parts().descriptionPlacements[0].position, label.position);
    EXPECT_EQ(database.GetLiveObject(point)->flags, ObjectFlags(ObjectFlag::Graphic));
}

TEST_F(UpdateImport, LeavesTheSurveyorsTieWhereOnlyOneMayBe)
{
    codes->ResetCodeRights(true);
    const RELATIONSTC* onStreet = codes->GetRelation("Adresy przy ulicy");
    const auto tie = [&](CGDatabase& target, const char* street) {
        MapObject address = *target.FindByIdentifier("PL.A");
        address.EditParts().relations = {{onStreet, target.FindByIdentifier(street)->handle, true}};
        ASSERT_FALSE(target.CommitObjectChange(std::move(address)).IsError());
    };
    AddFromCentre(centre, "A", "2", 5700000 + 'A');
    for (CGDatabase* side : {&database, &centre}) {
        const CGDatabase::Untracked fromCentre(*side);
        for (const char* name : {"PL.S1", "PL.S2"}) {
            MapObject street(*codes->GetCodeByName("GELULI"));
            for (const int y : {0, 50})
                street.EditParts().visible.push_back(
                    {side->AddVertexPoint({5700800.0 + name[4], 6500000.0 + y}).Index(), {}});
            for (const auto& [field, value] :
                 {std::pair("_identifier", name), {"_version_number", "1"}, {"_counter", "1"}})
                Set(street, field, value);
            ASSERT_TRUE(side->AddObject(std::move(street)));
        }
    }
    tie(database, "PL.S1");
    tie(centre, "PL.S2");
    WriteUpdate();
    const auto report = Import();
    ASSERT_FALSE(report.IsError()) << user.told;
    ASSERT_EQ(Find("PL.A")->Parts().relations.size(), 1U);
    EXPECT_EQ(Find("PL.A")->Parts().relations[0].other, Find("PL.S1")->handle);
    EXPECT_TRUE(Find("PL.A")->flags.Has(ObjectFlag::Changed));
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, HasSubstr("(PL.A)"));
}

TEST_F(UpdateImport, LinesTellWhereAPointWasMovedThatTheCentreDeleted)
{
    AddFromCentre(database, "M", "1", 5700700, "GUPKST");
    CGDatabase::Untracked fromCentre(database);
    MapObject sewer = Shape("GULKSP", {Find("PL.M")->handle, AddCorner(5700710, 6500000)});
    Set(sewer, "_identifier", "PL.L");
    ASSERT_TRUE(database.AddObject(std::move(sewer)));
    fromCentre.End();
    const OBJHANDLE manhole = Find("PL.M")->handle;
    ASSERT_FALSE(database.MovePoint(manhole, {5700701, 6500000}).IsError());
    database.SetObjectFlags(manhole, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    database.AcceptExported();
    WriteUpdate("I=PL.M");
    const auto report = Import();
    ASSERT_FALSE(report.IsError()) << user.told;
    EXPECT_TRUE(Find("PL.L")->flags.Has(ObjectFlag::Changed));
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, HasSubstr("(PL.M)"));
}

TEST_F(UpdateImport, TellsOfRemovedObjectsThatTheCentreChanged)
{
    ASSERT_FALSE(database.RemoveObject(Find("PL.A")->handle).IsError());
    AddFromCentre(centre, "A", "2", 5700222);
    AddFromCentre(centre, "B", "2", 5700333);
    WriteUpdate();
    const auto report = Import();
    ASSERT_FALSE(report.IsError()) << report.error.GetMessageExt();
    EXPECT_FALSE(Find("PL.A")->active);
    std::string log;
    ASSERT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
    EXPECT_THAT(log, testing::AllOf(HasSubstr("(PL.A)"), testing::Not(HasSubstr("(PL.B)"))));
}

class NeighboursInUpdate : public UpdateImport
{
protected:
    NeighboursInUpdate()
    {
        corner = AddParcels(database, "1", 5700700);
        EXPECT_FALSE(database.MovePoint(corner, {5700701, 6500010}).IsError());
    }

    // Two with a common corner.
    OBJHANDLE AddParcels(CGDatabase& target, const char* version, double x)
    {
        const CGDatabase::Untracked fromCentre(target);
        const auto at = [&](double north, double east) {
            return VERTSTC{target.AddVertexPoint({north, east}).Index(), {}};
        };
        for (const auto& [name, side] : {std::pair("PL.1", -10), {"PL.2", 10}}) {
            MapObject parcel(*codes->GetCodeByName("GESDZI"));
            parcel.EditParts().visible = {at(5700700, 6500000), at(x, 6500010), at(5700700, 6500020),
                                          at(5700700 + side, 6500010), at(5700700, 6500000)};
            parcel.EditParts().visible.front().flags = VertexFlag::OuterContour;
            for (const auto& [field, value] :
                 {std::pair("_identifier", name), {"_version_number", version}, {"_counter", version}})
                Set(parcel, field, value);
            EXPECT_TRUE(target.AddObject(std::move(parcel)));
        }
        return target.AddVertexPoint({x, 6500010});
    }
    double CornerOf(const char* parcel)
    {
        return database.GetVertexPoint(Find(parcel)->Parts().visible[1])->position.x;
    }

    OBJHANDLE corner;
};

TEST_F(NeighboursInUpdate, GoBackTogetherToWhereTheCentreMovedTheirCorner)
{
    AddParcels(centre, "2", 5700700.5);
    WriteUpdate();
    user.keepsOwn = true;
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(CornerOf("PL.1"), 5700701);
    ASSERT_FALSE(database.RevertObjects({{Find("PL.2")->handle}}).IsError());
    EXPECT_EQ(CornerOf("PL.1"), 5700700.5);
    EXPECT_EQ(CornerOf("PL.2"), 5700700.5);
    EXPECT_EQ(database.CountChangedObjects(), 0U);
}

// Both surveyors moved the corner, and the colleague's package has the later place.
TEST_F(NeighboursInUpdate, GoBackTogetherFromTheCornerOfAColleague)
{
    const OBJHANDLE theirs = AddParcels(centre, "1", 5700700); // here it is the colleague's job
    ASSERT_FALSE(centre.MovePoint(theirs, {5700702, 6500010}).IsError());
    for (const char* name : {"PL.1", "PL.2"}) {
        MapObject later = *centre.FindByIdentifier(name);
        Set(later, "_modification_date", "2100-01-01");
        ASSERT_FALSE(centre.CommitObjectChange(std::move(later), ChangeDate::AsGiven).IsError());
    }
    ASSERT_FALSE(qv::SaveJobFile(centre, folder / "package.pqv", {}, host).IsError());
    ASSERT_FALSE(qv::ImportFile(database, folder / "package.pqv", user).IsError()) << user.told;
    EXPECT_EQ(CornerOf("PL.1"), 5700702);
    ASSERT_FALSE(database.RevertObjects({{Find("PL.1")->handle}}).IsError());
    EXPECT_EQ(CornerOf("PL.1"), 5700700);
    EXPECT_EQ(CornerOf("PL.2"), 5700700);
}

// The centre keeps whole centimetres. Its rounding is no change that could win over the surveyor's.
TEST_F(NeighboursInUpdate, KeepTheirNewShapeWhereTheCentreOnlyRoundedTheLastOne)
{
    ASSERT_FALSE(database.MovePoint(corner, {5700701.2345, 6500010}).IsError());
    database.SetAllObjectsFlags(ObjectFlag::Changed, ObjectFlag::ChangedExported);
    database.AcceptExported();
    ASSERT_FALSE(database.MovePoint(corner, {5700702, 6500010}).IsError());
    AddParcels(centre, "2", 5700701.23);
    WriteUpdate();
    ASSERT_FALSE(Import().IsError()) << user.told;
    EXPECT_EQ(CornerOf("PL.1"), 5700702);
    EXPECT_EQ(CornerOf("PL.2"), 5700702);
}

// What came from the centre stands on a corner of its own where the common one was.
TEST_F(NeighboursInUpdate, ShareTheCornerAgainWithWhatCameMeanwhile)
{
    CGDatabase::Untracked fromCentre(database);
    MapObject sewer = Shape("GULKSP", {AddCorner(5700700, 6500010), AddCorner(5700750, 6500010)});
    const OBJHANDLE added = database.AddObject(std::move(sewer));
    fromCentre.End();
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.pqv", {}, user).IsError());
    const qv::OpenedJob opened = Open(folder / "job.pqv");
    ASSERT_TRUE(opened.complete);
    const OBJHANDLE parcel = Find("PL.2")->handle;
    EXPECT_EQ(opened.database->CollectRevertSet(opened.database->FindByIdentifier("PL.2")->handle).size(),
              database.CollectRevertSet(parcel).size());
    ASSERT_FALSE(database.RevertObjects({{parcel}}).IsError());
    EXPECT_EQ(Find("PL.1")->Parts().visible[1].point, database.GetLiveObject(added)->Parts().visible[0].point);
}

// One parcel was led to a new vertex of its neighbour, which stands on the common corner as before.
TEST_F(NeighboursInUpdate, GoBackAloneWhereOnlyOneOfThemLeftTheCorner)
{
    ASSERT_FALSE(database.RevertObjects({{Find("PL.1")->handle}}).IsError());
    const VERTSTC added{database.AddVertexPoint({5700700, 6500012}).Index(), {}};
    MapObject neighbour = *Find("PL.2"), parcel = *Find("PL.1");
    neighbour.EditParts().visible.insert(neighbour.EditParts().visible.begin() + 2, added);
    parcel.EditParts().visible[1] = added;
    ASSERT_FALSE(database.CommitObjectChange(std::move(neighbour)).IsError());
    ASSERT_FALSE(database.CommitObjectChange(std::move(parcel)).IsError());
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.pqv", {}, user).IsError());
    const qv::OpenedJob opened = Open(folder / "job.pqv");
    ASSERT_TRUE(opened.complete);
    for (const CGDatabase* job : {&database, opened.database.get()})
        EXPECT_EQ(job->CollectRevertSet(job->FindByIdentifier("PL.1")->handle).size(), 1U);
}

// An exchange file has no records for plain vertices. Where neighbours had one together, they still have.
TEST_F(UpdateImport, NeighboursGoBackTogetherAlsoAfterSavingAsPqv)
{
    CGDatabase::Untracked fromCentre(database);
    const OBJHANDLE corner = AddCorner(5700700, 6500010);
    for (const auto& [name, side] : {std::pair("PL.1", -10), {"PL.2", 10}}) {
        MapObject parcel = Shape("GESDZI", {AddCorner(5700700, 6500000), corner, AddCorner(5700700, 6500020),
                                            AddCorner(5700700 + side, 6500010), AddCorner(5700700, 6500000)});
        parcel.EditParts().visible.front().flags = VertexFlag::OuterContour;
        Set(parcel, "_identifier", name);
        ASSERT_TRUE(database.AddObject(std::move(parcel)));
    }
    fromCentre.End();
    ASSERT_FALSE(database.MovePoint(corner, {5700701, 6500010}).IsError());
    const auto countReverted = [](const CGDatabase& job) {
        return job.CollectRevertSet(job.FindByIdentifier("PL.2")->handle).size();
    };
    const auto expectSameAfterSaving = [&] {
        ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.pqv", {}, user).IsError());
        const qv::OpenedJob opened = Open(folder / "job.pqv");
        ASSERT_TRUE(opened.complete);
        EXPECT_EQ(countReverted(*opened.database), countReverted(database));
    };
    MapObject first = *Find("PL.1"); // gets a vertex beside it
    first.EditParts().visible.insert(first.EditParts().visible.begin() + 1,
                                     {AddCorner(5700700.5, 6500005).Index(), {}});
    ASSERT_FALSE(database.CommitObjectChange(std::move(first)).IsError());
    expectSameAfterSaving();
    MapObject second = *Find("PL.2"); // no longer stands on it
    second.EditParts().visible.erase(second.EditParts().visible.begin() + 1);
    ASSERT_FALSE(database.CommitObjectChange(std::move(second)).IsError());
    expectSameAfterSaving();
}
