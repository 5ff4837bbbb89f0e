// Labels that were moved after their object was handed in, here or at the centre.
#include "core/database/handedindrawing.h"
#include "core/editing/reconciliation.h"
#include "jobfixture.h"

#include <gmock/gmock.h>

namespace {

using Labels = std::vector<double>; // each by how far north it stands

// One row is the whole history of one object's labels. The last two lists are what the merge has
// to leave: first while the hand-in still waits, then once the job has taken it as accepted.
struct Case
{
    const char* what;
    Labels known, handedIn, now, received; // the centre's before, his, and the centre's new ones
    Labels whileWaiting, onceAccepted;
};

// Once accepted, what he handed in is the base for both sides. In the fourth row that is 100 and
// 200: he moved 100 to 110, the centre moved 200 to 220, and 110 and 220 remain. While it waits,
// his 110 and 200 stand.
const Case cases[] = {
    {"only the centre moved it", {100}, {100}, {100}, {120}, {120}, {120}},
    {"both moved it", {100}, {110}, {110}, {120}, {110}, {120}},
    {"he has moved it once more", {100}, {110}, {130}, {120}, {130}, {130}},
    {"the centre moved what he has copied", {100}, {100, 200}, {110, 200}, {100, 220}, {110, 200}, {110, 220}},
    {"the centre copied it", {100}, {110}, {110}, {100, 200}, {110, 200}, {100, 200}},
    // These came back from the centre as he had handed them in: so it has accepted them, heard or not.
    {"he has taken the copy out", {100}, {100, 200}, {100}, {100, 200}, {100}, {100}},
    {"he has taken it out and moved the other one", {100}, {100, 200}, {110}, {100, 200}, {110}, {110}},
    {"he has taken out what he had moved first", {100}, {110, 200}, {110}, {110, 200}, {110}, {110}},
    {"he has given it back to the code", {}, {100}, {}, {100}, {}, {}},
};

class HandedInDrawing : public JobTest, public testing::WithParamInterface<const char*>
{
protected:
    HandedInDrawing() { codes->ResetCodeRights(true); }

    // Labels differ by north alone. The received ones are made here at full precision while the
    // job's have been through a file, so a lost decimal must not count as a move.
    std::vector<DESCPLACESTC> Places(const Labels& labels)
    {
        std::vector<DESCPLACESTC> places;
        for (const double north : labels) {
            DESCPLACESTC place;
            place.scaleName = database.Texts().Add("NMW500");
            place.key = database.Texts().Add("_number");
            place.position = {5700000 + north, 6500000.123456};
            place.angle = 1.2345678901;
            place.flags = DESCPLACESTC::Flag::Shown;
            places.push_back(place);
        }
        return places;
    }
    // Each number gives its own position and identifier, so the rows share one job and are found
    // again by name.
    MapObject Point(std::size_t number, const char* version, const Labels& labels)
    {
        MapObject point(*codes->GetCodeByName("GEPADR"), {5700000, 6500000 + static_cast<double>(number)});
        for (const auto& [field, value] : {std::pair<const char*, std::string>{"_identifier", NameOf(number)},
                                           {"_version_number", version},
                                           {"_counter", version},
                                           {"_number", "7"}})
            Set(point, field, value);
        point.EditParts().descriptionPlacements = Places(labels);
        return point;
    }
    static std::string NameOf(std::size_t number) { return "PL." + std::to_string(number); }
};

} // namespace

TEST_P(HandedInDrawing, TellsWhoseLabelIsTheNewerOne)
{
    std::vector<OBJHANDLE> points;
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const OBJHANDLE point = [&] {
            // Untracked lasts just for this lambda: the object goes in as the centre's, and the
            // commits below count as his changes.
            const CGDatabase::Untracked fromCentre(database);
            return database.AddObject(Point(i, "1", cases[i].known));
        }();
        points.push_back(point);
        ASSERT_FALSE(database.CommitPlacements(point, Places(cases[i].handedIn), {}).IsError());
        // Has to stand between the two commits: labels committed before it are the handed-in ones,
        // those after it are newer.
        database.SetObjectFlags(point, ObjectFlag::Graphic, ObjectFlag::GraphicExported);
        if (cases[i].now != cases[i].handedIn) {
            ASSERT_FALSE(database.CommitPlacements(point, Places(cases[i].now), {}).IsError());
        }
    }
    // The waiting round must come first, because AcceptExported changes the shared database. The
    // merges go into the opened copy, so the first round leaves nothing behind for the second.
    for (const bool isAccepted : {false, true}) {
        if (isAccepted)
            database.AcceptExported();
        const std::filesystem::path file = folder / GetParam();
        ASSERT_FALSE(qv::SaveJobFile(database, file, {.keepBackup = false}, host).IsError());
        const qv::OpenedJob opened = Open(file);
        ASSERT_TRUE(opened.database);
        opened.codeRegister->ResetCodeRights(true);
        CGDatabase& job = *opened.database;
        for (std::size_t i = 0; i < std::size(cases); ++i) {
            MapObject received = Point(i, "2", cases[i].received);
            // The point was built with the fixture's code register, but the opened job has its
            // own. So the code is taken from the job's object, and each attribute's field is found
            // by name in that register.
            received.code = job.FindByIdentifier(NameOf(i))->code;
            for (ATTRVALSTC& value : received.EditParts().attributes)
                value.field = opened.codeRegister->GetCodeFieldDef(value.field->name, received.code);
            const auto there = MergeObjectData(job, job.FindByIdentifier(NameOf(i))->handle, std::move(received),
                                               [](qv::VersionMerge&) { return false; });
            ASSERT_FALSE(there.IsError()) << cases[i].what;
            Labels labels;
            for (const DESCPLACESTC& place : job.GetLiveObject(there.value)->Parts().descriptionPlacements)
                labels.push_back(place.position.x - 5700000);
            EXPECT_THAT(labels,
                        testing::UnorderedElementsAreArray(isAccepted ? cases[i].onceAccepted : cases[i].whileWaiting))
                << cases[i].what << (isAccepted ? ", accepted" : "");
        }
    }
}

// Both kinds of file must carry what was handed in and what has changed since, or the merge after
// opening could not tell the sides apart.
INSTANTIATE_TEST_SUITE_P(Job, HandedInDrawing, testing::Values("job.pqf", "job.pqv"));
