// A surveyor and the centre change the same few objects in random order, and now and then an update brings both
// together. Whatever came before: what only one of them changed holds, and what both changed is his to decide.
//
// QV_SEED starts with another history than the first. A failure prints the shortest one that still fails.
#include "core/attributes/attributes.h"
#include "core/database/exportmarks.h"
#include "core/editing/versionmerge.h"
#include "updatefile.h"

#include <map>
#include <random>
#include <set>

namespace {

// Run and Tell both decode a kind: 0 to 3 are the surveyor's changes, 4 to 7 the same four at the
// centre, 8 and 9 an update, 10 taking back, 11 saving or handing in. A new kind needs a branch in
// both.
constexpr int kinds = 12; // of steps

struct Step
{
    // `which` is read by remainder, differently for each kind. With 9, a change concerns P3 (9 % 7
    // = 2), an update keeps his own version (odd), and kind 11 hands in (9 % 4 = 1).
    unsigned kind = 0, which = 0;
};
using Steps = std::vector<Step>;

// What an object says, by its identifier and the part of it: "P1 place". Relations stand with the building.
using World = std::map<std::string, std::string>;

// Fill has to create every one of these in both databases, because lookups are dereferenced
// without a check. No step adds or removes objects. The order decides which object a seed means.
const std::vector<std::string> identifiers = {"P1", "P2", "P3", "P4", "D1", "A1", "B1"};

// Whole hundredths, so tiny differences left by writing and reading a file don't count as a move.
// 5700000.05 becomes 570000005, which still fits a 32-bit long.
std::string PlaceOf(const CQvPoint2& place)
{
    return std::to_string(std::lround(place.x * 100)) + "," + std::to_string(std::lround(place.y * 100));
}

World Look(const CGDatabase& database)
{
    World world;
    for (const std::string& name : identifiers) {
        const MapObject& object = *database.FindByIdentifier(name);
        world[name + " number"] = object.ValueOf("_number");
        if (object.Kind() == ObjectKind::Point)
            world[name + " place"] = PlaceOf(object.position);
        // Creates the entry even for a point, whose shape stays empty. The reference survives the
        // insertions below, as those into a std::map do not move its elements.
        std::string& shape = world[name + " shape"];
        for (const VERTSTC& vertex : object.Parts().visible) {
            const MapObject& point = *database.GetVertexPoint(vertex);
            // A plain vertex is told by its place, an object point by its identifier. Moving P1
            // therefore changes "P1 place" but not "D1 shape", while moving a plain vertex changes
            // the shape of the object that uses it.
            shape +=
                (point.IsVertexPoint() ? PlaceOf(point.position) : std::string(point.ValueOf("_identifier"))) + " ";
        }
        for (const DESCPLACESTC& label : object.Parts().descriptionPlacements)
            world[name + " label"] = PlaceOf(label.position);
        if (name == "B1")
            for (const OBJRELSTC& relation : object.Parts().relations)
                world["B1 tie to " + std::string(database.GetLiveObject(relation.other)->ValueOf("_identifier"))] = "1";
    }
    return world;
}

// A part that is missing reads as empty, so a label or tie that exists on one side only can be
// compared like any other value.
std::string In(const World& world, const std::string& part)
{
    const auto found = world.find(part);
    return found == world.end() ? std::string() : found->second;
}

// Gives the same answer for the geometry and for every attribute of an object, so that Update can
// work out beforehand what the result must be. It also notes whom it was asked about.
class Surveyor : public qv::SilentHost
{
public:
    bool ChooseVersions(qv::VersionMerge& merge) override
    {
        asked.insert(std::string(merge.GetCurrent().ValueOf("_identifier")));
        merge.TakeGeometry(taste);
        for (std::size_t i = 0; i < merge.GetAttributes().size(); ++i)
            merge.TakeAttribute(i, taste);
        return true;
    }
    // Gathers over imports until it is cleared; Update clears it before the second import to see
    // that nothing is asked again.
    std::set<std::string> asked;
    qv::Version taste = qv::Version::Current;
};

} // namespace

// Run builds two equal databases and plays the steps on them. Update and TakeBack compare
// snapshots made by Look with known_ and return the first fault as text, which lets the test
// shorten a failing history by running it again.
class UpdateHistory : public JobTest
{
protected:
    // Gives what went wrong, and nothing when all is well.
    std::string Run(const Steps& steps);
    std::string Tell(const Steps& steps) const;

private:
    void Fill(CGDatabase& target) const;
    void Change(CGDatabase& target, const Step& step, int number) const;
    void ChangeAtCentre(const Step& step, int number);
    std::string Update(unsigned taste);
    std::string TakeBack(unsigned which);
    void SaveAndOpen();

    qv::OpenedJob job_;
    std::unique_ptr<CGDatabase> centre_;
    // The centre's state as of the last update, or as filled in. It is the common base against
    // which a change on either side is recognised.
    World known_;
    // Not reset by Run, so each update file gets a later time than the one before, also when a
    // history is replayed.
    int updates_ = 0;
};

void UpdateHistory::Fill(CGDatabase& target) const
{
    const CGCodeRegister& codes = target.GetRegister();
    // Has to stay in scope to the end, through the commit that ties B1 to A1.
    const CGDatabase::Untracked fromCentre(target);
    std::vector<VERTSTC> corners;
    const auto add = [&](const char* name, const char* code, const CQvPoint2& place, std::vector<VERTSTC> shape = {}) {
        MapObject object(*codes.GetCodeByName(code), place);
        for (const auto& [field, value] :
             {std::pair("_identifier", name), {"_number", "1"}, {"_version_number", "1"}, {"_counter", "1"}})
            static_cast<void>(SetAttrValue(target, object, field, value));
        if (!shape.empty())
            object.EditParts().visible = std::move(shape);
        return target.AddObject(std::move(object));
    };
    for (const auto& [name, x, y] : {std::tuple("P1", 0, 0), {"P2", 0, 30}, {"P3", 30, 30}, {"P4", 30, 0}})
        corners.push_back({add(name, "GEPPGD", {5700000.0 + x, 6500000.0 + y}).Index(), {}});
    // The fifth vertex, index 4, is a plain one on the side between P4 and P1. Change moves
    // visible[4], so the order of the corners matters.
    corners.push_back({target.AddVertexPoint({5700015, 6500000}).Index(), {}});
    corners.push_back(corners.front());
    // Set only after the first corner was copied to the end, so the closing vertex does not carry
    // the flag.
    corners.front().flags = VertexFlag::OuterContour;
    add("D1", "GESDZI", {}, corners);
    const OBJHANDLE address = add("A1", "GEPADR", {5700010, 6500010});
    std::vector<VERTSTC> walls;
    // The fifth place repeats the first to close the contour. Index 4, which Change moves, is here
    // the closing vertex.
    for (const auto& [x, y] : {std::pair(5, 5), {5, 9}, {9, 9}, {9, 5}, {5, 5}})
        walls.push_back({target.AddVertexPoint({5700000.0 + x, 6500000.0 + y}).Index(), {}});
    walls.front().flags = VertexFlag::OuterContour;
    MapObject building = *target.GetLiveObject(add("B1", "GESBUD", {}, walls));
    building.EditParts().relations = {{codes.GetRelation("Adresy budynków"_pl), address, false}};
    EXPECT_FALSE(target.CommitObjectChange(building).IsError());
}

// Both sides do the same kinds of things.
void UpdateHistory::Change(CGDatabase& target, const Step& step, int number) const
{
    MapObject object = *target.FindByIdentifier(identifiers[step.which % identifiers.size()]);
    CQvError error;
    // Kinds 4 to 7 fall on the same cases as 0 to 3. The order of the cases must match the texts
    // in Tell.
    switch (step.kind % 4) {
    case 0:
        // The number grows with each step and starts at 2, so no two steps set the same value and
        // none sets the initial 1 again.
        static_cast<void>(SetAttrValue(target, object, "_number", std::to_string(number)));
        error = target.CommitObjectChange(std::move(object));
        break;
    case 1: {
        // A point object has no fifth vertex to read, hence the 0, which is not used because the
        // next line then takes the object's own handle.
        const OBJHANDLE corner(ObjectKind::Point,
                               object.Kind() >= ObjectKind::Line ? object.Parts().visible[4].point : 0);
        const OBJHANDLE point = object.Kind() == ObjectKind::Point ? object.handle : corner;
        const CQvPoint2 place = target.GetLiveObject(point)->position;
        // Step number 5 adds 0.05, which PlaceOf shows as 5 more. Moves only ever add, so moving
        // again does not bring a point back.
        error = target.MovePoint(point, {place.x + number / 100.0, place.y});
        break;
    }
    case 2: {
        // The label is always that of D1 and the tie below always that of B1, whatever `which`
        // says; Tell leaves out the name for both.
        object = *target.FindByIdentifier("D1");
        DESCPLACESTC label = LabelAt(target, {5700000.0 + number, 6500010});
        error = target.CommitPlacements(object.handle, {label}, {});
        break;
    }
    case 3: {
        object = *target.FindByIdentifier("B1");
        std::vector<OBJRELSTC>& relations = object.EditParts().relations;
        // A switch: done twice, it restores the first state. This is how an object can end up
        // changed and changed back.
        if (relations.empty())
            relations = {
                {target.GetRegister().GetRelation("Adresy budynków"_pl), target.FindByIdentifier("A1")->handle, false}};
        else
            relations.clear();
        error = target.CommitObjectChange(std::move(object));
        break;
    }
    }
    EXPECT_FALSE(error.IsError()) << error.GetMessage();
}

// Finds out by comparing two snapshots which objects the step really altered, and raises the
// counter of just those. Moving P1 raises the counter of P1 and not of D1, whose shape names P1 by
// identifier.
void UpdateHistory::ChangeAtCentre(const Step& step, int number)
{
    const World before = Look(*centre_);
    const CGDatabase::Untracked fromCentre(*centre_);
    Change(*centre_, step, number);
    const World now = Look(*centre_);
    for (const std::string& name : identifiers) {
        const auto isChanged = [&](const char* part) { return In(before, name + part) != In(now, name + part); };
        // Only B1 can have a tie; for the others both sides read as empty and count as unchanged.
        if (!isChanged(" number") && !isChanged(" place") && !isChanged(" shape") && !isChanged(" label") &&
            !isChanged(" tie to A1"))
            continue;
        MapObject object = *centre_->FindByIdentifier(name);
        static_cast<void>(SetAttrValue(*centre_, object, "_counter", std::to_string(number)));
        EXPECT_FALSE(centre_->CommitObjectChange(std::move(object)).IsError());
    }
}

// Compares three states part by part: his own before the import (s), the one known from the last
// update (k) and the centre's (c). From these it works out the wanted result, then checks the
// values, the marks and that a second import does nothing.
std::string UpdateHistory::Update(unsigned taste)
{
    CGDatabase& job = *job_.database;
    const std::filesystem::path path = folder / "update.pqv";
    // Both have to be taken before the import, which changes the job.
    const World own = Look(job), theirs = Look(*centre_);
    const auto isMarked = [&job](const std::string& name) {
        return job.FindByIdentifier(name)->flags.HasAny(AnyChange | qv::AnyExportedChange);
    };
    std::set<std::string> marked; // before; who changes something and changes it back keeps the mark
    for (const std::string& name : identifiers)
        if (isMarked(name))
            marked.insert(name);
    Surveyor surveyor;
    surveyor.taste = taste % 2 ? qv::Version::Current : qv::Version::Received;
    const auto import = [&] {
        WriteUpdateFile(*centre_, path, std::to_string(2030 + ++updates_) + "-01-01 08:00:00");
        return qv::ImportFile(job, path, surveyor).error;
    };
    if (const CQvError error = import(); error.IsError())
        return "the update failed: " + error.GetMessage();
    const World now = Look(job);
    // Only the parts' names matter here. All three worlds are joined because a label or tie may be
    // present in just one of them, for example after he cleared it.
    World all = own;
    all.insert(theirs.begin(), theirs.end());
    all.insert(known_.begin(), known_.end());
    std::set<std::string> different;
    for (const auto& [part, unused] : all) {
        const std::string name = part.substr(0, part.find(' ')), s = In(own, part), k = In(known_, part),
                          c = In(theirs, part);
        // Labels and ties are left out of the question: there his own change holds, even if the
        // centre changed the same one.
        const bool isChosen = surveyor.asked.contains(name) && !part.ends_with("label") && !part.ends_with("A1");
        // With k = 1, s = 5 and c = 7 both have changed and disagree, so he must be asked. With s
        // = c = 5 there is nothing to decide.
        const bool bothChanged = s != k && c != k && s != c;
        if (bothChanged && !surveyor.asked.contains(name) && !part.ends_with("label") && !part.ends_with("A1"))
            return part + " was decided without him";
        // Once he is asked about an object, his answer covers its number, place and shape,
        // including a part that only one side changed. Otherwise his value holds if it differs
        // from the known one, and the centre's if not.
        const std::string& wanted = isChosen ? (taste % 2 ? s : c) : s != k ? s : c;
        if (In(now, part) != wanted)
            return part + " is " + In(now, part) + " instead of " + wanted;
        if (wanted != c)
            different.insert(name);
    }
    // An object that still differs from the centre must be marked. One that agrees may be marked
    // only if it was before the import.
    for (const std::string& name : identifiers)
        if (different.contains(name) ? !isMarked(name) : isMarked(name) && !marked.contains(name))
            return name + (isMarked(name) ? " is marked without a change" : " is changed without a mark");
    // The base moves on even where he kept his own version. His value then still differs from it,
    // so it counts as his change at the next update.
    known_ = theirs;
    surveyor.asked.clear();
    if (import().IsError() || Look(job) != now || !surveyor.asked.empty())
        return "the same update changed something the second time";
    return {};
}

std::string UpdateHistory::TakeBack(unsigned which)
{
    CGDatabase& job = *job_.database;
    const std::string name = identifiers[which % identifiers.size()];
    const MapObject& object = *job.FindByIdentifier(name);
    // Nothing to take back is no fault: the step then does nothing.
    if (!object.original || !object.flags.HasAny(ObjectFlag::Changed | ObjectFlag::Graphic))
        return {};
    if (const CQvError error = job.RevertObjects({{object.handle}}); error.IsError())
        return "taking back failed: " + error.GetMessage();
    // Taking back must lead to the centre's state at the last update, not to the one the job began
    // with.
    const World now = Look(job);
    for (const char* part : {" number", " place", " shape", " label", " tie to A1"})
        if (In(now, name + part) != In(known_, name + part))
            return name + part + " is " + In(now, name + part) + " after taking back, the centre has " +
                   In(known_, name + part);
    return {};
}

void UpdateHistory::SaveAndOpen()
{
    const std::filesystem::path path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(*job_.database, path, {.keepBackup = false}, host).IsError());
    // Replaces the database, so no reference to the old one may be kept across this step; Update
    // and TakeBack fetch it anew.
    job_ = Open(path);
    ASSERT_TRUE(job_.complete);
    // The opened job comes with its own register, so the rights Run gave to `codes` have to be
    // given again.
    job_.codeRegister->ResetCodeRights(true);
}

// Starts from fresh databases each time, so the same steps can be run again and again while a
// history is being shortened.
std::string UpdateHistory::Run(const Steps& steps)
{
    codes->ResetCodeRights(true);
    JobData data = database.GetJob();
    data.serviceAddress = "https://odgik.example";
    data.materialCode = 7;
    data.takesUpdates = true;
    job_ = {};
    job_.database = std::make_unique<CGDatabase>(*codes);
    centre_ = std::make_unique<CGDatabase>(*codes);
    for (CGDatabase* side : {job_.database.get(), centre_.get()}) {
        side->SetJob(data);
        Fill(*side);
    }
    known_ = Look(*centre_);
    int number = 1;
    for (const Step& step : steps) {
        // Counts every step, also those that change nothing, so leaving out a step lowers the
        // numbers of all later ones.
        ++number;
        std::string fault;
        if (step.kind < 4)
            Change(*job_.database, step, number);
        else if (step.kind < 8)
            ChangeAtCentre(step, number);
        else if (step.kind < 10)
            fault = Update(step.which);
        else if (step.kind == 10)
            fault = TakeBack(step.which);
        else if (step.which % 4 == 0)
            SaveAndOpen();
        else
            for (const std::string& name : identifiers) // as if it were handed in
                for (const auto& [change, exported] : qv::ExportMarks)
                    if (const MapObject& object = *job_.database->FindByIdentifier(name); object.flags.Has(change))
                        job_.database->SetObjectFlags(object.handle, change, exported);
        if (!fault.empty())
            return fault;
    }
    return {};
}

std::string UpdateHistory::Tell(const Steps& steps) const
{
    // Indexed by kind % 4. The first two end in a blank because the object's name follows.
    static const std::array what = {"number of ", "place of ", "label of D1", "tie of B1 and A1"};
    std::string text;
    for (const auto& [kind, which] : steps) {
        const std::string& name = identifiers[which % identifiers.size()];
        if (kind < 8)
            text += std::string(kind < 4 ? "surveyor" : "centre") + " changes the " + what[kind % 4] +
                    (kind % 4 < 2 ? name : "");
        else if (kind < 10)
            text += which % 2 ? "update, his own version where he is asked" : "update, the centre's version";
        else
            text += kind == 10 ? "surveyor takes back " + name : which % 4 == 0 ? "save and open" : "hand in";
        text += "\n";
    }
    return text;
}

TEST_F(UpdateHistory, NothingIsLostWhereTheSurveyorAndTheCentreMeet)
{
    constexpr unsigned histories = 20, length = 24;
    const char* const given = std::getenv("QV_SEED");
    // QV_SEED=5 runs the seeds 5 to 24, so the seed from a failure message comes first.
    const unsigned first = given ? static_cast<unsigned>(std::atoi(given)) : 1;
    for (unsigned seed = first; seed < first + histories; ++seed) {
        // The standard fixes the numbers this generator gives, so a seed means the same history
        // with every library. Remainders are used below because the standard's distributions give
        // no such promise.
        std::minstd_rand random(seed * 7919);
        Steps steps(length);
        for (Step& step : steps) {
            step.kind = static_cast<unsigned>(random() >> 8) % kinds;
            // 28 is divisible by 7 and by 4, so every object and every remainder that Run looks at
            // gets an equal share.
            step.which = static_cast<unsigned>(random() >> 8) % 28;
        }
        if (Run(steps).empty())
            continue;
        // Leaves out one step at a time. If the rest still fails, in whatever way, it is kept and
        // i stays, since the next step has moved into its place; if it passes, the step is needed
        // and i goes on.
        for (std::size_t i = 0; i < steps.size();) {
            Steps fewer = steps;
            fewer.erase(fewer.begin() + static_cast<std::ptrdiff_t>(i));
            if (Run(fewer).empty())
                ++i;
            else
                steps = std::move(fewer);
        }
        // Runs the shortened history once more, because the last run may have been one that
        // passed. FAIL leaves the test, so later seeds are not tried.
        FAIL() << "QV_SEED=" << seed << "\n" << Tell(steps) << ">> " << Run(steps);
    }
}
