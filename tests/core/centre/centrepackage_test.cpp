// The package for the documentation centre holds what is new and changed, or nothing of it was written.
#include "../exchange/jobfixture.h"
#include "core/centre/centrepackage.h"
#include "core/centre/jobstaterules.h"
#include "core/centre/mapupdate.h"
#include "core/checks/relationrules.h"
#include "core/database/jobbinding.h"
#include "core/editing/codechange.h"
#include "qvcommon/files/qvmd5.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Starts each test with three addresses known to the centre, PL.1.1 to PL.1.3, without a mark of
// change on them. What a test then does to the job decides what the package may hold.
class CentrePackage : public JobTest
{
protected:
    CentrePackage()
    {
        codes->ResetCodeRights(true);
        // Tracking is off until the constructor ends; otherwise the points would count as changes
        // and be collected along with those of the test.
        const CGDatabase::Untracked fromCentre(database); // as the centre sent them
        for (int i = 0; i < 3; ++i) {
            MapObject point(*codes->GetCodeByName("GEPADR"));
            point.position = {5700000.0 + i, 6500000.0 + i};
            Set(point, "_identifier", "PL.1." + std::to_string(i + 1)); // else it counts as made here
            points.push_back(database.AddObject(std::move(point)));
        }
    }
    // Lists the names in the order of the archive, since the tests fetch entries by index.
    std::vector<std::string> Entries(const std::filesystem::path& archive)
    {
        CQvZip zip;
        EXPECT_FALSE(zip.Open(archive).IsError());
        std::vector<std::string> names;
        for (int i = 0; i < zip.GetNoItems().value; ++i)
            names.push_back(zip.GetZipItemData(i).value.name);
        return names;
    }

    // Fixed, because the control text and the job's lastSubmission are compared with it.
    const CQvDateTime time = CQvDateTime("2026-12-01 10:00:00");
    std::vector<OBJHANDLE> points;
};

} // namespace

TEST_F(CentrePackage, HoldsWhatWasChanged)
{
    EXPECT_TRUE(qv::CollectChangesForCentre(database).IsError()); // nothing to hand back
    // A move is a change of the object. The Graphic flag alone puts the next point among the
    // redrawn ones, which are listed apart.
    ASSERT_FALSE(database.MovePoint(points[1], {5700010, 6500010}).IsError());
    database.SetObjectFlags(points[2], {}, ObjectFlag::Graphic);

    const auto changes = qv::CollectChangesForCentre(database);
    ASSERT_FALSE(changes.IsError()) << changes.error.GetMessage();
    EXPECT_THAT(changes.value.objects, ElementsAre(points[1]));
    EXPECT_THAT(changes.value.onlyRedrawn, ElementsAre(points[2]));

    const auto archive = WriteCentrePackage(database, changes.value.objects, {folder, "Robota", time}, host);
    ASSERT_FALSE(archive.IsError()) << archive.error.GetMessage();
    EXPECT_THAT(Entries(archive.value), ElementsAre("Robota_DoOsr.pqv", "Robota_DoOsr.txt"));
    EXPECT_EQ(database.GetJob().lastSubmission, time);

    CQvZip zip;
    ASSERT_FALSE(zip.Open(archive.value).IsError());
    std::string control;
    const auto data = zip.UnzipItemIntoFolder(0, folder), text = zip.UnzipItemIntoFolder(1, folder);
    ASSERT_FALSE(qv::ReadWholeFile(text.value, control).IsError());
    // Entry 1 is the control text for the data in entry 0. Its second line is the digest of the
    // data file followed at once by the digest of the time text, so a change to either no longer
    // fits.
    EXPECT_EQ(control,
              "2026-12-01 10:00:00\n" + CQvMD5::MD5File(data.value) + CQvMD5::MD5String("2026-12-01 10:00:00") + "\n");
}

// The centre named the codes anew, and the job has rights to the old names only.
TEST_F(CentrePackage, NamesWhatItLeavesOutForWantOfRights)
{
    ASSERT_FALSE(database.MovePoint(points[1], {5700010, 6500010}).IsError());
    // The point that was moved is a GEPADR: rights to GESDZI alone leave it out, and it must then
    // be named by its identifier. Either line for GEPADR lets it through.
    for (const auto& [line, isNamed] :
         {std::pair("K=GESDZI=11", true), {"K=GEPADR=3", false}, {"K=GEPADR=11", false}}) {
        SCOPED_TRACE(line);
        JobData job = database.GetJob();
        job.rightsLines = {line};
        database.SetJob(job);
        ApplyCodeRights(*codes, job.rightsLines);
        const auto changes = qv::CollectChangesForCentre(database);
        // The names may come in either place, in the error of a failed call or in leftOut beside
        // what was collected.
        const std::string told = changes.IsError() ? changes.error.GetMessage() : changes.value.leftOut;
        EXPECT_EQ(told.find("PL.1.2") != told.npos, isNamed) << told;
        EXPECT_EQ(told.find("PL.1.1"), told.npos) << "not changed";
    }
}

TEST_F(CentrePackage, HoldsAMovedLabelThatWasHandedInOnce)
{
    // Graphic alone keeps a point among the redrawn, while GraphicExported says it was handed in
    // before and puts it among the objects.
    database.SetObjectFlags(points[1], {}, ObjectFlag::Graphic);
    database.SetObjectFlags(points[2], {}, ObjectFlag::GraphicExported);
    const auto changes = qv::CollectChangesForCentre(database);
    ASSERT_FALSE(changes.IsError()) << changes.error.GetMessage();
    EXPECT_THAT(changes.value.objects, ElementsAre(points[2]));
    EXPECT_THAT(changes.value.onlyRedrawn, ElementsAre(points[1]));
}

TEST_F(CentrePackage, OfABoundJobMarksEachKindOfChangeAsExported)
{
    JobData job = database.GetJob();
    // A service address and a material code bind the job to the centre. Marks of change are then
    // turned into exported ones on writing, which wait for the centre's answer.
    job.serviceAddress = "https://odgik.example/";
    job.materialCode = 7;
    database.SetJob(job);
    const std::pair<ObjectFlag, ObjectFlag> marks[] = {
        {ObjectFlag::Changed, ObjectFlag::ChangedExported},
        {ObjectFlag::RelationChanged, ObjectFlag::RelationChangedExported},
        {ObjectFlag::Graphic, ObjectFlag::GraphicExported}};
    for (std::size_t i = 0; i < points.size(); ++i)
        database.SetObjectFlags(points[i], {}, marks[i].first);
    ASSERT_FALSE(WriteCentrePackage(database, points, {folder, "Robota", time}, host).IsError());
    // Compared as a whole: the old mark must be gone and no other may have come along.
    for (std::size_t i = 0; i < points.size(); ++i)
        EXPECT_EQ(database.GetObjectByHandle(points[i])->flags, ObjectFlags(marks[i].second)) << i;
}

// The fence belongs to another database than the boundary point on which it stands.
TEST_F(CentrePackage, EachDatabaseGetsTheChangedPointsOfTheOthers)
{
    // Ended by hand below, so that corners and fence count as known and the move after it as a
    // change.
    CGDatabase::Untracked fromCentre(database);
    std::vector<OBJHANDLE> corners;
    for (const char* identifier : {"PL.moved", "PL.still"}) {
        MapObject corner(*codes->GetCodeByName("GEPPGD"), {5700100.0 + static_cast<double>(corners.size()), 6500100});
        Set(corner, "_identifier", identifier);
        corners.push_back(database.AddObject(std::move(corner)));
    }
    MapObject shape = Shape("BOLOGT", {corners[0], corners[1]});
    Set(shape, "_identifier", "PL.fence");
    const OBJHANDLE fence = database.AddObject(std::move(shape));
    fromCentre.End();
    ASSERT_FALSE(database.MovePoint(corners[0], {5700110, 6500110}).IsError());

    // Neither corner is in the list. The last setting splits the package, giving data and control
    // text for each database.
    const auto archive = WriteCentrePackage(database, {points[0], fence}, {folder, "Robota", time, true}, host);
    ASSERT_FALSE(archive.IsError()) << archive.error.GetMessage();
    EXPECT_THAT(Entries(archive.value), ElementsAre("Robota_EGiB_DoOsr.pqv", "Robota_EGiB_DoOsr.txt",
                                                    "Robota_BDOT500_DoOsr.pqv", "Robota_BDOT500_DoOsr.txt"));
    CQvZip zip;
    ASSERT_FALSE(zip.Open(archive.value).IsError());
    std::string text;
    // Entry 2 is the data of BDOT500. The moved corner is there with the fence that stands on it,
    // and the address from the other database is not.
    ASSERT_FALSE(qv::ReadWholeFile(zip.UnzipItemIntoFolder(2, folder).value, text).IsError());
    EXPECT_THAT(text, testing::HasSubstr("_identifier=PL.fence"));
    EXPECT_THAT(text, testing::HasSubstr("_identifier=PL.moved"));
    EXPECT_THAT(text, testing::Not(testing::HasSubstr("_identifier=PL.1")));
}

TEST_F(CentrePackage, LeavesEverythingAsItWasWhenItFails)
{
    ASSERT_FALSE(database.MovePoint(points[0], {5700010, 6500010}).IsError());
    // The folder does not exist, so writing fails. The job must then look as if nothing was tried:
    // no time of submission, the mark still set, and no file left behind.
    const auto archive = WriteCentrePackage(database, {points[0]}, {folder / "missing", "Robota", time}, host);
    EXPECT_TRUE(archive.IsError());
    EXPECT_TRUE(database.GetJob().lastSubmission.IsNull());
    EXPECT_TRUE(database.GetObjectByHandle(points[0])->flags.Has(ObjectFlag::Changed));
    EXPECT_TRUE(std::filesystem::is_empty(folder));
}

TEST_F(CentrePackage, NamesTheOlderOneThatCannotBeReplaced)
{
    // A directory with the archive's name stands in the way, and the message has to give its full
    // path.
    const auto older = folder / "Robota_DoOsr.zip";
    std::filesystem::create_directory(older);
    const auto archive = WriteCentrePackage(database, {points[0]}, {folder, "Robota", time}, host);
    EXPECT_EQ(archive.error.GetMessage(),
              "Nie można skasować pliku '"_pl + qv::TextFromPath(older) + "'. Eksport dla ODGiK został przerwany."_pl);
}

TEST_F(CentrePackage, TellsTheCentreWhatWasRemoved)
{
    MapObject made(*codes->GetCodeByName("GEPADR"));
    made.position = {5700050, 6500050};
    const OBJHANDLE own = database.AddObject(std::move(made));
    // Both are removed, one known to the centre and one made here without an identifier.
    for (const OBJHANDLE object : {points[0], own})
        ASSERT_FALSE(database.RemoveObject(object).IsError());
    const auto changes = qv::CollectChangesForCentre(database);
    ASSERT_FALSE(changes.IsError()) << changes.error.GetMessage();
    EXPECT_THAT(changes.value.objects, ElementsAre(points[0])); // the centre never heard of the other one

    const auto archive = WriteCentrePackage(database, changes.value.objects, {folder, "Robota", time}, host);
    ASSERT_FALSE(archive.IsError()) << archive.error.GetMessage();
    CQvZip zip;
    ASSERT_FALSE(zip.Open(archive.value).IsError());
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(zip.UnzipItemIntoFolder(0, folder).value, text).IsError());
    // The removed object is still written, with status 0, as the centre learns of its removal from
    // this entry.
    EXPECT_THAT(text, testing::HasSubstr("_identifier=PL.1"));
    EXPECT_THAT(text, testing::HasSubstr("_status=0"));
    EXPECT_THAT(text, testing::HasSubstr("2026-12-01 10:00:00"));
}

TEST_F(CentrePackage, HoldsOnlyTheStageThatIsCorrected)
{
    ASSERT_FALSE(database.MovePoint(points[0], {5700010, 6500010}).IsError());
    // Marks the point as part of the stage already handed in, while the moved one is new work.
    database.SetObjectFlags(points[1], {}, ObjectFlag::ChangedExported);
    JobData job = database.GetJob();
    for (const int stage : {1, -1}) {
        job.state = JobState::VerificationFailed;
        job.stage = stage;
        database.SetJob(job);
        // With stage 1 under correction only the exported point is collected. A stage of -1 sets
        // no such limit, so both are.
        EXPECT_EQ(qv::CollectChangesForCentre(database).value.objects.size(), stage < 0 ? 2U : 1U);
    }
}

// It may have been on its way: what is rejected then is corrected as a whole.
TEST_F(CentrePackage, ThatIsDeliveredLateIsStillTheStage)
{
    for (const OBJHANDLE point : {points[0], points[1]})
        ASSERT_FALSE(database.MovePoint(point, {5700010, 6500010}).IsError());
    JobData job = database.GetJob();
    std::tie(job.serviceAddress, job.materialCode) = std::pair("https://odgik.example/", 7);
    std::tie(job.stage, job.state) = std::pair(1, 7);
    database.SetJob(job);
    ASSERT_FALSE(WriteCentrePackage(database, {points[0], points[1]}, {folder, "Robota", time}, host).IsError());
    // Plays one answer of the centre: compares it with what the job knows, applies the reaction
    // and tells whether the package is taken for undelivered.
    const auto report = [&](qv::CentreState state, const char* now) {
        const JobData& known = database.GetJob();
        const auto reaction = ReactToState({known.stage, known.state}, state, known.lastSubmission, CQvDateTime(now));
        ApplyState(database, state, reaction, true);
        return reaction.isUndelivered;
    };
    // The package went out at 10:00, and twelve hours are the limit: one second before 22:00 it
    // may still be on its way, at 22:00 it counts as undelivered.
    EXPECT_FALSE(report({1, 7}, "2026-12-01 21:59:59"));
    EXPECT_TRUE(report({1, 7}, "2026-12-01 22:00:00"));
    EXPECT_EQ(qv::CollectChangesForCentre(database).value.objects.size(), 2U); // goes out again
    // The time of submission outlives the verdict of undelivered and is cleared by the rejection.
    EXPECT_FALSE(database.GetJob().lastSubmission.IsNull());
    report({1, JobState::VerificationFailed}, "2026-12-04 08:00:00");
    EXPECT_TRUE(database.GetJob().lastSubmission.IsNull());
    ASSERT_FALSE(database.MovePoint(points[0], {5700020, 6500010}).IsError());
    // Only points[0] was moved again, but the rejected stage is handed in whole, so points[1]
    // comes along.
    EXPECT_THAT(qv::CollectChangesForCentre(database).value.objects, ElementsAre(points[0], points[1]));

    // Takes the point out of the stage under correction. Its change is not lost: accepting the
    // rest does not cover it, and it turns up again in stage 2.
    MarkAfter(database, points[1], qv::StageEvent::TakenOut);
    EXPECT_THAT(qv::CollectChangesForCentre(database).value.objects, ElementsAre(points[0]));
    database.AcceptExported();
    report({2, 7}, "2026-12-05 08:00:00");
    const auto next = qv::CollectChangesForCentre(database);
    EXPECT_THAT(next.value.objects, testing::Contains(points[1])); // waited for the next stage
}

// While he waits for the answer he works on.
TEST_F(CentrePackage, OfACorrectedStageEndsTheCorrection)
{
    JobData job = database.GetJob();
    std::tie(job.serviceAddress, job.materialCode) = std::pair("https://odgik.example/", 7);
    std::tie(job.stage, job.state) = std::pair(1, JobState::VerificationFailed);
    database.SetJob(job);
    // While this is on, changes are marked as part of the stage under correction. Writing the
    // package has to switch it off, or the next object would join a stage that is already out.
    database.SetExportState(true);
    ASSERT_FALSE(database.MovePoint(points[0], {5700010, 6500010}).IsError());
    ASSERT_FALSE(WriteCentrePackage(database, {points[0]}, {folder, "Robota", time}, host).IsError());
    const OBJHANDLE next = database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), {5700200, 6500200}));
    EXPECT_FALSE(database.GetLiveObject(next)->flags.HasAny(qv::AnyExportedChange));
    EXPECT_TRUE(database.GetObjectRights(*database.GetLiveObject(next)).Has(CodeRight::Erase));
    // He was asked again before the package was registered, and said yes.
    database.SetExportState(true);
    // Drawn with the switch on again, after the package was written. Acceptance covers what was in
    // the package, so this object and next both remain to be handed in.
    const OBJHANDLE drawn = database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), {5700300, 6500200}));
    const qv::CentreState accepted{1, JobState::VerificationPassed};
    ApplyState(database, accepted, ReactToState({1, JobState::VerificationFailed}, accepted, time, time), false);
    EXPECT_THAT(qv::CollectChangesForCentre(database).value.objects, ElementsAre(next, drawn));
}

TEST_F(CentrePackage, IsPrecededByAListOfWhatTheCentreKnows)
{
    CGDatabase::Untracked fromCentre(database);
    // The list takes identifiers of 32 characters but not of 33, and it needs a counter, so PL.9
    // stays out.
    for (const auto& [identifier, counter] :
         {std::pair(std::string(32, 'a'), "4"), {std::string(33, 'b'), "4"}, {"PL.9", ""}, {"PL.8", "5"}}) {
        MapObject point(*codes->GetCodeByName("GEPADR"));
        // PL.9 and PL.8 have identifiers of equal length, so the first character of the counter,
        // taken as a number, keeps their places apart.
        point.position = {5700100.0 + static_cast<double>(identifier.size()), 6500100.0 + *counter};
        Set(point, "_identifier", identifier);
        Set(point, "_version_number", "2");
        if (*counter)
            Set(point, "_counter", counter);
        ASSERT_TRUE(database.AddObject(std::move(point)));
    }
    fromCentre.End();
    // Lines of identifier, version and counter. The fixture's points were given neither of the
    // last two and are missing here.
    EXPECT_EQ(qv::PrepareMapUpdate(database, folder / "Robota.pqf").wish.objects,
              std::string(32, 'a') + ",2,4\nPL.8,2,5");
}

TEST_F(CentrePackage, OfACorrectedStageHoldsTheChangedPointsUnderItsLines)
{
    JobData job = database.GetJob();
    job.stage = 1;
    job.state = JobState::VerificationFailed;
    database.SetJob(job);
    CGDatabase::Untracked fromCentre(database);
    MapObject manhole(*codes->GetCodeByName("GUPKST"), {5700100, 6500100});
    Set(manhole, "_identifier", "PL.manhole");
    const OBJHANDLE end = database.AddObject(std::move(manhole));
    // The sewer ends in the manhole, so moving the manhole changes the sewer's course without an
    // edit of the sewer itself.
    MapObject shape = Shape("GULKSP", {end, AddCorner(5700120, 6500100)});
    Set(shape, "_identifier", "PL.sewer");
    const OBJHANDLE sewer = database.AddObject(std::move(shape));
    fromCentre.End();
    database.SetObjectFlags(sewer, {}, ObjectFlag::ChangedExported);
    ASSERT_FALSE(database.MovePoint(end, {5700101, 6500100}).IsError());
    ASSERT_FALSE(database.MovePoint(points[0], {5700010, 6500010}).IsError()); // belongs to the next stage
    const auto changes = qv::CollectChangesForCentre(database);
    ASSERT_FALSE(changes.IsError()) << changes.error.GetMessage();
    // The manhole was not marked as exported but comes with the line that ends in it; points[0]
    // has no such tie and stays out.
    EXPECT_THAT(changes.value.objects, ElementsAre(sewer, end));

    job.lastDecision = "2026-12-02 08:00:00";
    job.centreSystem = "1992";
    database.SetJob(job);
    // The sign that a stage is corrected, the last decision and the centre's system must survive
    // both formats of the job file.
    database.SetExportState(true);
    for (const char* name : {"job.pqf", "job.pqv"}) {
        ASSERT_FALSE(qv::SaveJobFile(database, folder / name, {}, host).IsError());
        const JobData read = Open(folder / name).database->GetJob();
        EXPECT_TRUE(read.correctsStage) << name;
        EXPECT_EQ(read.lastDecision, job.lastDecision) << name;
        EXPECT_EQ(read.centreSystem, job.centreSystem) << name;
    }
}

// The centre checks twice: the files first, then the work.
TEST_F(CentrePackage, HoldsOnlyWhatIsCorrectedWhenTheFirstOfTwoChecksWasPassed)
{
    // Reports a state of stage 1 against the state the job has, so each call builds on the one
    // before.
    const auto report = [&](int state) {
        const qv::CentreState known{1, database.GetJob().state}, reported{1, state};
        ApplyState(database, reported, ReactToState(known, reported, {}, time), true);
    };
    report(JobState::InVerification);
    for (const OBJHANDLE point : {points[0], points[1]}) {
        ASSERT_FALSE(database.MovePoint(point, {5700010, 6500010}).IsError());
        MarkAfter(database, point, qv::StageEvent::HandedIn);
    }
    report(JobState::VerificationPassed);
    EXPECT_TRUE(qv::CollectChangesForCentre(database).IsError()); // nothing is left to hand in
    // The first check accepted both points, so a failure of the second brings back neither by
    // itself. Only points[1], moved since, is collected.
    report(JobState::ControlFailed);
    ASSERT_FALSE(database.MovePoint(points[1], {5700020, 6500010}).IsError());
    EXPECT_THAT(qv::CollectChangesForCentre(database).value.objects, ElementsAre(points[1]));
}

// Else it would come back with the accepted stage.
TEST_F(CentrePackage, KeepsNewObjectsFromBeingErasedUntilItIsRejected)
{
    const OBJHANDLE made = database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), {5700020, 6500000}));
    // Asks without erasing, so the same object can be tested in each state.
    const auto canErase = [&] { return !database.CheckEraseObject(*database.GetLiveObject(made), true).IsError(); };
    EXPECT_TRUE(canErase());
    // Now it counts as handed in, and erasing is refused until a rejection gives the stage back
    // for correction.
    database.SetObjectFlags(made, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    EXPECT_FALSE(canErase());
    JobData job = database.GetJob();
    std::tie(job.serviceAddress, job.materialCode) = std::pair("https://odgik.example/", 7);
    std::tie(job.stage, job.state) = std::pair(1, int(JobState::VerificationFailed));
    database.SetJob(job);
    EXPECT_TRUE(canErase());
    // Writing the corrected package closes the stage again, and with it the way to erase.
    ASSERT_FALSE(WriteCentrePackage(database, {made}, {folder, "Robota", time}, host).IsError());
    EXPECT_FALSE(canErase()) << "the corrected stage is out";
}

// It was in the rejected package, and is not in the corrected one.
TEST_F(CentrePackage, LeavesOutNewObjectsThatWereRemovedSoThatNobodyAcceptsThem)
{
    JobData job = database.GetJob();
    std::tie(job.serviceAddress, job.materialCode) = std::pair("https://odgik.example/", 7);
    std::tie(job.stage, job.state) = std::pair(1, int(JobState::VerificationFailed));
    database.SetJob(job);
    const OBJHANDLE made = database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), {5700020, 6500000}));
    // Both count as handed in with the rejected package, but made is new and points[0] was known
    // to the centre before.
    for (const OBJHANDLE object : {made, points[0]})
        database.SetObjectFlags(object, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    ASSERT_FALSE(database.RemoveObject(made).IsError());
    const auto changes = qv::CollectChangesForCentre(database);
    EXPECT_THAT(changes.value.objects, ElementsAre(points[0]));
    ASSERT_FALSE(WriteCentrePackage(database, changes.value.objects, {folder, "Robota", time}, host).IsError());
    // The point waits for an answer with its exported mark. The removed object lost its mark, so
    // accepting the stage cannot reach it.
    EXPECT_TRUE(database.GetLiveObject(points[0])->flags.HasAny(qv::AnyExportedChange));
    EXPECT_FALSE(database.GetLiveObject(made)->flags.HasAny(qv::AnyExportedChange));
}

// The next update must not take it for one that still waits for the first acceptance.
TEST_F(CentrePackage, AnAcceptedObjectThatIsHandedInAgainWaitsForAnAnswer)
{
    JobData job = database.GetJob();
    std::tie(job.serviceAddress, job.materialCode) = std::pair("https://odgik.example/", 7);
    database.SetJob(job);
    // Accepted earlier, then changed and handed in again: the earlier acceptance must not hide
    // that an answer is due.
    database.SetObjectFlags(points[0], {}, ObjectFlag::Accepted);
    ASSERT_FALSE(database.MovePoint(points[0], {5700010, 6500010}).IsError());
    ASSERT_FALSE(WriteCentrePackage(database, {points[0]}, {folder, "Robota", time}, host).IsError());
    EXPECT_TRUE(qv::IsUnanswered(database.GetLiveObject(points[0])->flags));
}

TEST_F(CentrePackage, OnceAcceptedIsWhereLaterChangesGoBackTo)
{
    const OBJHANDLE point = points[0];
    ASSERT_FALSE(database.MovePoint(point, {5700010, 6500010}).IsError());
    database.SetObjectFlags(point, ObjectFlag::Changed, ObjectFlag::ChangedExported);
    // Makes the moved position the accepted one. Reverting the later number goes back to it, not
    // to the place the fixture gave.
    database.AcceptExported();
    MapObject changed = *database.GetLiveObject(point);
    Set(changed, "_number", "7");
    ASSERT_FALSE(database.CommitObjectChange(changed).IsError());
    ASSERT_FALSE(database.RevertObjects({{point}}).IsError());
    EXPECT_EQ(database.GetLiveObject(point)->position, (CQvPoint2{5700010, 6500010}));
    EXPECT_EQ(database.CountChangedObjects(), 0U);
}

TEST_F(CentrePackage, HoldsWhatGotOrLostARelation)
{
    CGDatabase::Untracked fromCentre(database);
    MapObject made = Shape("GELULI", {AddCorner(5700000, 6500100), AddCorner(5700000, 6500200)});
    Set(made, "_identifier", "PL.street");
    const OBJHANDLE street = database.AddObject(std::move(made));
    fromCentre.End();
    MapObject address = *database.GetObjectByHandle(points[0]);
    // The relation is added on the address alone. The street gets no Changed mark, yet it has to
    // be collected, as it is the other end.
    address.EditParts().relations.push_back({codes->GetRelation("Adresy przy ulicy"), street, true});
    ASSERT_FALSE(database.CommitObjectChange(std::move(address)).IsError());
    EXPECT_FALSE(database.GetObjectByHandle(street)->flags.Has(ObjectFlag::Changed));
    const auto changes = qv::CollectChangesForCentre(database);
    ASSERT_FALSE(changes.IsError()) << changes.error.GetMessage();
    EXPECT_THAT(changes.value.objects, testing::UnorderedElementsAre(points[0], street));
}

// Of a relation both ends are in the package or at the centre. The job keeps those with removed objects, which may come
// back.
TEST_F(CentrePackage, TiesNothingToWhatIsGoneOrStaysHere)
{
    const auto addStreet = [&](const char* identifier, double north) {
        MapObject street = Shape("GELULI", {AddCorner(north, 6500100), AddCorner(north, 6500200)});
        if (identifier)
            Set(street, "_identifier", identifier);
        return database.AddObject(std::move(street));
    };
    const auto tie = [&](OBJHANDLE address, OBJHANDLE street) {
        MapObject tied = *database.GetLiveObject(address);
        tied.EditParts().relations.push_back({codes->GetRelation("Adresy przy ulicy"), street, true});
        ASSERT_FALSE(database.CommitObjectChange(std::move(tied)).IsError());
    };
    // Both are made untracked, so the centre knows them, and former is already tied to points[0]
    // there.
    OBJHANDLE former, quiet;
    {
        const CGDatabase::Untracked fromCentre(database);
        former = addStreet("PL.former", 5700000);
        quiet = addStreet("PL.quiet", 5700010);
        tie(points[0], former);
    }
    const OBJHANDLE drawn = addStreet(nullptr, 5700020), takenAway = addStreet(nullptr, 5700030);
    ASSERT_FALSE(database.RemoveObject(former).IsError());
    tie(points[0], drawn);
    MapObject given = *database.GetLiveObject(takenAway);
    // Here the relation is given from the street's side and to points[1]. Removing the street then
    // leaves points[1] with nothing to report.
    given.EditParts().relations.push_back({codes->GetRelation("Adresy przy ulicy"), points[1], false});
    ASSERT_FALSE(database.CommitObjectChange(std::move(given)).IsError());
    ASSERT_FALSE(database.RemoveObject(takenAway).IsError());

    // points[0] is tied to one removed street and one live one, and the check must not complain of
    // this relation.
    EXPECT_THAT(CheckObjectRelations(database, *database.GetLiveObject(points[0])).error.GetMessage(),
                testing::Not(testing::HasSubstr("Adresy przy ulicy")));
    const auto changes = qv::CollectChangesForCentre(database);
    ASSERT_FALSE(changes.IsError()) << changes.error.GetMessage();
    // former goes as a removal and drawn as new. quiet was not touched, and takenAway came and
    // went without the centre knowing.
    EXPECT_THAT(changes.value.objects, testing::UnorderedElementsAre(points[0], former, drawn));
    const auto archive = WriteCentrePackage(database, changes.value.objects, {folder, "Robota", time}, host);
    ASSERT_FALSE(archive.IsError()) << archive.error.GetMessage();
    CQvZip zip;
    ASSERT_FALSE(zip.Open(archive.value).IsError());
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(zip.UnzipItemIntoFolder(0, folder).value, text).IsError());
    // addStreet set no identifier for drawn, so the one it has is read from the database, and only
    // after the package is written.
    const std::string identifier(database.GetLiveObject(drawn)->ValueOf("_identifier"));
    EXPECT_THAT(text, testing::HasSubstr("E," + identifier + ",Adresy przy ulicy"));
    // The tie to the removed street is left out of the package, while the job itself keeps both
    // relations.
    EXPECT_THAT(text, testing::Not(testing::HasSubstr("E,PL.former,")));
    EXPECT_EQ(database.GetLiveObject(points[0])->Parts().relations.size(), 2U);
}

TEST_F(CentrePackage, AsksBeforeAValueIsCut)
{
    MapObject wordy = *database.GetLiveObject(points[0]);
    Set(wordy, "_number", std::string(1100, 'x'));
    ASSERT_FALSE(database.CommitObjectChange(std::move(wordy)).IsError());
    // The fixture's host does not agree to cutting the long number, so the call ends as cancelled
    // and leaves no archive.
    EXPECT_TRUE(WriteCentrePackage(database, {points[0]}, {folder, "Robota", time}, host).error.IsCancelled());
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    ImpatientHost agrees(1000);
    EXPECT_FALSE(WriteCentrePackage(database, {points[0]}, {folder, "Robota", time}, agrees).IsError());
}

// The centre hears nothing of notes, but it must hear that its own object is gone.
TEST_F(CentrePackage, TellsTheCentreOfWhatBecameANote)
{
    const CODESTC& note = *codes->GetCodeByName("GEPPGO");
    codes->GetSettings(&note)->rights = CodeRight::Insert | CodeRight::Edit | CodeRight::Remove | CodeRight::Erase;
    const MapObject& stored = *database.GetLiveObject(points[0]);
    MapObject changed = stored;
    changed.code = &note;
    changed.EditParts().attributes.clear();
    // Copied, since stored refers into the database and storing may change what it shows.
    const CQvPoint2 place = stored.position;
    ASSERT_FALSE(StoreWithNewCode(database, points[0], changed).IsError());
    // The object does not turn into the note: it stays under its handle as a removed one, which
    // the centre is told of, and the note is a new object in the same place.
    EXPECT_FALSE(database.GetLiveObject(points[0])->active);
    EXPECT_THAT(qv::CollectChangesForCentre(database).value.objects, ElementsAre(points[0]));
    ASSERT_EQ(database.GetObjectsOfCode(note).size(), 1U);
    EXPECT_EQ(database.GetLiveObject(database.GetObjectsOfCode(note).front())->position, place);
}
