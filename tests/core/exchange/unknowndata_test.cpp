// The centre's code set knows more than the surveyor's: what his lacks goes with the objects all the same, whatever he
// does with them, and is an ordinary value again wherever the new set is.
#include "core/attributes/attributes.h"
#include "core/database/objectset.h"
#include "core/database/unknownvalues.h"
#include "core/editing/attributeform.h"
#include "core/editing/codechange.h"
#include "core/editing/objectedit.h"
#include "core/editing/objectparts.h"
#include "qvcommon/text/codepage.h"
#include "updatefile.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// Checks that values and relations a smaller code set cannot name survive opening, editing,
// saving, importing and packaging, and come back under the fuller set. The fixture keeps two
// copies of the register, "old" with some fields and relations cut out and "new" untouched, and
// puts the same job in both folders, so the folder a job is opened from settles what it can name.
// The base's database plays the centre: tests change it untracked, write an update from it and
// import that into a surveyor's job. Results are compared as text, either read with the new set or
// taken from the package meant for the centre.
class UnknownData : public JobTest
{
protected:
    struct Host : ImpatientHost
    {
        Host() : ImpatientHost(std::numeric_limits<int>::max()) {}
    };

    // Builds both sets first and the job after them, since the job is saved beside each set at the
    // end. Checks here are non-fatal, so a failed step shows up as a failure but the test body
    // still runs.
    UnknownData()
    {
        for (const char* name : {"old", "new"})
            std::filesystem::copy(codes->GetRegisterFile().parent_path(), folder / name);
        std::string text, older;
        EXPECT_FALSE(qv::ReadWholeFile(codes->GetRegisterFile(), text).IsError());
        // The verdict outlives the line it was made on. WART and OBIEKTY lines don't decide anew
        // but share the fate of the line above, so dropping "POLE=RFB," also drops the WART lines
        // under it; otherwise these would end up under the preceding field.
        bool isKnown = true;
        qv::LineReader lines(text);
        for (std::string_view line; lines.Next(line);) {
            if (!line.starts_with("WART=") && !line.starts_with("OBIEKTY"))
                isKnown = std::ranges::none_of(newInSet, [&](std::string_view name) { return line.starts_with(name); });
            if (isKnown)
                older.append(line) += "\r\n";
        }
        EXPECT_FALSE(qv::WriteWholeFile(folder / "old/QvOrvex.ini", older).IsError());

        codes->ResetCodeRights(true);
        JobData data = database.GetJob();
        data.serviceAddress = "https://odgik.example";
        data.materialCode = 7;
        data.takesUpdates = true;
        data.lastExport = data.lastUpdate = CQvDateTime("2026-11-05 10:30:00");
        database.SetJob(data);
        // The ring is closed by repeating the first corner. It is a triangle, and the address at 5
        // and 1 from that corner lies inside it.
        MapObject house = Shape("GESBUD", {AddCorner(5700000, 6500000), AddCorner(5700010, 6500000),
                                           AddCorner(5700010, 6500010), AddCorner(5700000, 6500000)});
        MapObject address(*codes->GetCodeByName("GEPADR"), {5700005, 6500001});
        for (MapObject* object : {&house, &address})
            for (const auto& [field, value] : {std::pair("_version_number", "1"),
                                               {"_counter", "1"},
                                               {"_creation_date", "2020-01-01"},
                                               {"_modification_date", "2020-01-01"}})
                Set(*object, field, value);
        Set(house, "_identifier", "PL.B");
        Set(address, "_identifier", "PL.A");
        Set(house, "_number", "12");
        Set(house, "RFB", "m", "mieszkalny");
        Set(house, "KRG.n", "4021");
        Set(house, "KRG.d", "inwentaryzacja");
        // LOK gets three occurrences, PUZ just the first and the third. The gap at index 1 shows
        // whether a value stays at its own occurrence or slides into an empty one.
        for (const auto& [field, i, value] :
             {std::tuple("LOK", 0, "1"), {"PUZ", 0, "40.5"}, {"LOK", 1, "2"}, {"LOK", 2, "3"}, {"PUZ", 2, "61"}})
            EXPECT_EQ(SetAttrValue(database, house, field, value, static_cast<std::uint32_t>(i)), SetResult::Stored);
        // One reason for missing data sits on a new field, the other on a new relation, so both
        // kinds have to survive without any value beside them.
        EXPECT_EQ(SetNilReason(database, house, "ROK", NILREASON::Withheld), SetResult::Stored);
        EXPECT_EQ(SetNilReason(database, address, "Adresy przy ulicy", NILREASON::Missing), SetResult::Stored);
        // From here to the end of the constructor additions count as received from the centre, not
        // as the surveyor's own work. Tests about reverting, the Changed flag and lost codes
        // depend on that difference.
        const CGDatabase::Untracked fromCentre(database);
        // The address goes in first because the house needs its stored handle for the relation.
        // The relation is given on the house alone; adding the house supplies the address's side,
        // which Known checks.
        const OBJHANDLE stored = database.AddObject(std::move(address));
        house.EditParts().relations.push_back({codes->GetRelation("Adresy budynków"_pl), stored, false});
        EXPECT_TRUE(database.AddObject(std::move(house)));
        EXPECT_FALSE(qv::SaveJobFile(database, folder / "old/job.pqv", {}, host).IsError());
        EXPECT_FALSE(qv::SaveJobFile(database, folder / "new/job.pqv", {}, host).IsError());
    }

    // Opens a job by its path below the test folder, accepting whatever code set is proposed, and
    // expects nothing to be left out. Jobs that are meant to open incomplete go through Open
    // instead. Messages end up in user.closing.
    qv::OpenedJob OpenWhole(const std::filesystem::path& path)
    {
        qv::OpenedJob job = qv::OpenJobFile(
            folder / path, {}, [](const qv::CodeSetWish& wish) { return wish; }, user);
        EXPECT_TRUE(job.complete) << path << job.error.GetMessageExt();
        job.codeRegister->ResetCodeRights(true);
        return job;
    }

    // Dereferences at once, so the identifier must exist in the job; where absence is possible,
    // call FindByIdentifier and test the pointer. The reference points into the job, hence the
    // copies that tests make before editing.
    static const MapObject& Find(const CGDatabase& job, const char* identifier)
    {
        return *job.FindByIdentifier(identifier);
    }

    // Makes a surveyor's change to a field both sets know: copy, set, store. It returns void
    // because the ASSERT macros need that, and a failure leaves this helper only, not the calling
    // test.
    static void Renumber(CGDatabase& job, const char* number)
    {
        MapObject house = Find(job, "PL.B");
        ASSERT_EQ(SetAttrValue(job, house, "_number", number), SetResult::Stored);
        const CQvError error = qv::StoreChanged(job, std::move(house));
        ASSERT_FALSE(error.IsError()) << error.GetMessageExt();
    }

    // What only the new set knows, as that one sees it.
    static std::string Known(const CGDatabase& job)
    {
        // Condenses the new fields and relations into one string for comparison with the member
        // all. The string is a copy, so the job may be a temporary that dies with the expression.
        const MapObject &house = Find(job, "PL.B"), &address = Find(job, "PL.A");
        std::string text;
        for (const char* field : {"RFB", "KRG.n", "KRG.d"})
            text.append(FormatAttrValue(job, house, field)) += '|';
        // Writes three slots whatever is there, with "-" for an occurrence without a value: 40.5,
        // nothing and 61 give "40.5,-,61,". Position is thus part of what gets compared.
        for (std::uint32_t i = 0; i < 3; ++i)
            text.append(house.Parts().attributes.empty() ? "" : ObjGetAttrValue(house, "PUZ", i).value_or("-")) += ',';
        // Two digits without a separator, first the house's reason, then the address's: Withheld
        // is 5 and Missing is 2, giving "52".
        text += std::to_string(static_cast<int>(ObjGetNilReason(house, "ROK"))) +
                std::to_string(static_cast<int>(ObjGetNilReason(address, "Adresy przy ulicy")));
        for (const OBJRELSTC& tie : house.Parts().relations)
            text.append("|" + tie.relation->name + ":").append(job.GetLiveObject(tie.other)->ValueOf("_identifier"));
        // The loop above reads the house's relations only. A relation that lost its counterpart at
        // the address would look right there, so the suffix spoils the comparison.
        return text + (address.Parts().relations.size() == 1 ? "" : " on one side only");
    }

    // As the centre gets it.
    std::string PackageOf(CGDatabase& job, const char* identifier)
    {
        return PackageOf(job, Find(job, identifier).handle);
    }
    // Saves a package for the centre with this one object selected and returns its text from the
    // object section on, which keeps header differences out of comparisons. Taking a handle, it
    // also serves objects whose identifier the test doesn't know. The same file is overwritten by
    // each call, and a package without the section makes substr throw.
    std::string PackageOf(CGDatabase& job, OBJHANDLE object)
    {
        const std::vector<OBJHANDLE> objects{object};
        const qv::ObjectSet package(objects);
        EXPECT_FALSE(
            qv::SaveJobFile(job, folder / "package.pqv",
                            {.keepBackup = false, .isForCentre = true, .package = &package, .selection = objects}, host)
                .IsError());
        std::string text;
        EXPECT_FALSE(qv::ReadWholeFile(folder / "package.pqv", text).IsError());
        return text.substr(text.find("[OBIEKTY]"));
    }

    // Prefixes of the register lines that the old set lacks. The comma ends a name, so "POLE=RFB,"
    // can't match a longer one, while the dot in "POLE=KRG." takes in both KRG.n and KRG.d. LOK is
    // not listed and stays an ordinary field in both sets.
    static constexpr std::array<std::string_view, 6> newInSet = {
        "POLE=RFB,", "POLE=ROK,", "POLE=PUZ,", "POLE=KRG.", "RELACJA=Adresy bud", "RELACJA=Adresy przy"};
    // What Known returns for an undamaged job. It must be kept in step with the values set in the
    // constructor and with the order in which Known writes them.
    const std::string all = "m - mieszkalny|4021|inwentaryzacja|40.5,-,61,52|Adresy budynków:PL.A"_pl;
    // Opens and imports report here while saves use the base's host, so user.closing isn't mixed
    // with anything said during a save.
    Host user;
};

} // namespace

TEST_F(UnknownData, StaysWithItsObjectOnEveryRoad)
{
    // Guards the rest of the test: were the starting job not as described, the later comparisons
    // with the same string would mean nothing.
    ASSERT_EQ(Known(database), all);
    std::optional<qv::OpenedJob> job = OpenWhole("old/job.pqv");
    EXPECT_THAT(user.closing.GetMessage(),
                AllOf(HasSubstr("'RFB'"), HasSubstr("'ROK'"), HasSubstr("'PUZ'"), HasSubstr("'Adresy budynków'"_pl)));
    EXPECT_EQ(Known(*job->database).find("mieszkalny"), std::string::npos) << "the old set must lack something";

    // Saved in each format, changed, taken back, changed again.
    for (const char* name : {"job.pqf", "copy.stq", "copy.pqv"}) {
        SCOPED_TRACE(name);
        // On the first pass the number goes 12, 13, back to 12, then 14. Storing and reverting
        // both replace the object's contents, and the unknown values have to come through either.
        Renumber(*job->database, "13");
        ASSERT_FALSE(job->database->RevertObjects({{Find(*job->database, "PL.B").handle}}).IsError());
        Renumber(*job->database, "14");
        ASSERT_FALSE(qv::SaveJobFile(*job->database, folder / "old" / name, {}, host).IsError());
        // The file written under the old set is copied as it is and read with the new one, so what
        // is checked is what the old set wrote. copy_file fails on an existing target, which is
        // why the last name is copy.pqv: new/job.pqv is already there.
        std::filesystem::copy_file(folder / "old" / name, folder / "new" / name);
        EXPECT_EQ(Known(*OpenWhole(std::filesystem::path("new") / name).database), all);
        if (std::string_view(name) != "copy.stq") // which tells nothing of the centre
            job = OpenWhole(std::filesystem::path("old") / name);
    }

    // The centre changes one of the new fields, the surveyor has changed another one.
    const CGDatabase::Untracked ofCentre(database);
    MapObject house = Find(database, "PL.B");
    Set(house, "RFB", "b", "biurowe");
    // Version and counter rise from 1 to 2 along with the value, marking this as a later state of
    // the object than the one the surveyor's job holds.
    for (const char* field : {"_version_number", "_counter"})
        Set(house, field, "2");
    ASSERT_FALSE(database.CommitObjectChange(std::move(house)).IsError());
    WriteUpdateFile(database, folder / "update.pqv", "2026-12-01 08:00:00");
    const auto updated = qv::ImportFile(*job->database, folder / "update.pqv", user);
    ASSERT_FALSE(updated.IsError()) << updated.error.GetMessageExt();
    EXPECT_THAT(user.closing.GetMessage(), HasSubstr("'RFB'"));
    // The update still carries number 12, as the centre never touched it. The surveyor's 14 must
    // stay while the centre's new RFB comes in.
    EXPECT_EQ(Find(*job->database, "PL.B").ValueOf("_number"), "14");

    // A package has the lines that came.
    const auto linesOf = [](const std::string& text) {
        std::multiset<std::string> found;
        qv::LineReader lines(text);
        for (std::string_view line; lines.Next(line);)
            for (const char* name : {"C,RFB", "C,ROK.v", "C,PUZ", "C,KRG", "E,"})
                if (line.starts_with(name) && line.back() != '=')
                    found.emplace(line);
        return found;
    };
    for (const char* object : {"PL.B", "PL.A"})
        EXPECT_EQ(linesOf(PackageOf(*job->database, object)), linesOf(PackageOf(database, object)));
    // Equal sets of lines could also both be empty or both be outdated; this pins the centre's
    // changed value, b instead of m, in the surveyor's package.
    EXPECT_THAT(PackageOf(*job->database, "PL.B"), HasSubstr("C,RFB.n=b"));
}

TEST_F(UnknownData, AColleagueWithTheOldSetTakesNothingAway)
{
    const qv::OpenedJob own = OpenWhole("new/job.pqv"), his = OpenWhole("old/job.pqv");
    Renumber(*his.database, "15");
    // Pairs the file the colleague sends with the set the receiver works with. The receiving job
    // is opened afresh on each pass, so nothing from an earlier import can make a later one
    // succeed.
    for (const auto& [name, set] :
         {std::pair("his.pqv", "new"), {"his.stq", "new"}, {"his.wsd", "old"}, {"his.wsd", "new"}}) {
        SCOPED_TRACE(name);
        ASSERT_FALSE(qv::SaveJobFile(*his.database, folder / name, {}, host).IsError());
        const qv::OpenedJob job = OpenWhole(std::filesystem::path(set) / "job.pqv");
        const auto imported = qv::ImportFile(*job.database, folder / name, user);
        ASSERT_FALSE(imported.IsError()) << imported.error.GetMessageExt();
        EXPECT_EQ(Find(*job.database, "PL.B").ValueOf("_number"), "15");
        // Even a receiver with the old set is checked through a file reopened with the new one,
        // because only there can the values be read by name.
        ASSERT_FALSE(qv::SaveJobFile(*job.database, folder / "new/after.pqf", {}, host).IsError());
        EXPECT_EQ(Known(*OpenWhole("new/after.pqf").database), all);
    }

    // What the one with the new set changes there reaches the centre through the other one, too; of new objects only
    // what the centre has elsewhere, since its set may be older.
    std::vector<std::string> added;
    // Two new objects, alike but for the code. The job with the old set already holds RFB from the
    // centre on a GESBUD, namely PL.B, but on no GESBWB. So the first package below carries RFB
    // and the second leaves it out.
    for (const char* code : {"GESBUD", "GESBWB"}) {
        MapObject next = CopyObjectParts(*own.database, MapObject(*own.codeRegister->GetCodeByName(code)),
                                         Find(*own.database, "PL.B"), ObjectPart::Geometry | ObjectPart::Relations);
        ASSERT_EQ(SetAttrValue(*own.database, next, "RFB", "g"), SetResult::Stored);
        const OBJHANDLE stored = own.database->AddObject(std::move(next));
        ASSERT_TRUE(stored);
        added.emplace_back(own.database->GetLiveObject(stored)->ValueOf("_identifier"));
    }
    MapObject house = Find(*own.database, "PL.B");
    ASSERT_EQ(SetAttrValue(*own.database, house, "RFB", "g"), SetResult::Stored);
    // The date lies far beyond that of the colleague's renumbering, and AsGiven makes the commit
    // keep it, so the incoming object counts as the later one.
    ASSERT_EQ(SetAttrValue(*own.database, house, "_modification_date", "2100-01-01"), SetResult::Stored);
    ASSERT_FALSE(own.database->CommitObjectChange(std::move(house), ChangeDate::AsGiven).IsError());
    ASSERT_FALSE(qv::SaveJobFile(*own.database, folder / "own.pqv", {}, host).IsError());
    ASSERT_FALSE(qv::ImportFile(*his.database, folder / "own.pqv", user).IsError());
    // Both sides changed PL.B since the centre sent it: the number became 15 here, RFB became g
    // there. The later date doesn't let the incoming 12 win, as that side never changed the
    // number.
    EXPECT_EQ(Find(*his.database, "PL.B").ValueOf("_number"), "15");
    EXPECT_TRUE(Find(*his.database, "PL.B").flags.Has(ObjectFlag::Changed));
    EXPECT_THAT(PackageOf(*his.database, "PL.B"), HasSubstr("C,RFB.n=g"));
    EXPECT_THAT(PackageOf(*his.database, added[0].c_str()),
                AllOf(HasSubstr("C,RFB.n=g"), HasSubstr("E,PL.A,Adresy budynków"_pl)));
    EXPECT_THAT(PackageOf(*his.database, added[1].c_str()), Not(HasSubstr("RFB")));
}

TEST_F(UnknownData, IsNothingThatOtherObjectsGet)
{
    const qv::OpenedJob opened = OpenWhole("old/job.pqv");
    CGDatabase& job = *opened.database;
    // A new code may have no such fields; nobody here can tell.
    const CODESTC& other = *opened.codeRegister->GetCodeByName("GESBWB");
    EXPECT_THAT(DescribeLostValues(job, {{Find(job, "PL.B").handle}}, other), HasSubstr("RFB"));
    // Returns the recoded object without storing it. PL.B therefore stays in the job with its
    // unknown values, and the copy further down still has something it could wrongly take along.
    const auto changed = ChangeObjectCode(job, Find(job, "PL.B"), other, [](const MapObject&) { return CQvError(); });
    ASSERT_FALSE(changed.IsError()) << changed.error.GetMessageExt();
    EXPECT_TRUE(qv::UnknownValues(changed.value).empty());
    EXPECT_TRUE(changed.value.Parts().relations.empty());

    const MapObject& house = Find(job, "PL.B");
    MapObject copy = CopyObjectParts(job, MapObject(*house.code), house,
                                     ObjectPart::Values | ObjectPart::Geometry | ObjectPart::Relations);
    const OBJHANDLE added = job.AddObject(std::move(copy));
    ASSERT_TRUE(added);
    // LOK=3 proves that ordinary values were copied. The line break in "\nE," ties the match to
    // the start of a line, so that "E," inside some value doesn't count as a relation.
    EXPECT_THAT(PackageOf(job, added), AllOf(HasSubstr("C,LOK=3"), Not(HasSubstr("RFB")), Not(HasSubstr("\nE,"))));
}

// What the surveyor changed with one set stays when the centre's update meets the job with another one.
TEST_F(UnknownData, IsJoinedFieldByField)
{
    std::optional<qv::OpenedJob> job = OpenWhole("new/job.pqv");
    MapObject own = Find(*job->database, "PL.B");
    // Set while RFB is an ordinary field, then carried into a job opened with the old set. The
    // surveyor's change thus has to be recognised later among values that set can't name.
    ASSERT_EQ(SetAttrValue(*job->database, own, "RFB", "g"), SetResult::Stored);
    ASSERT_FALSE(qv::StoreChanged(*job->database, std::move(own)).IsError());
    ASSERT_FALSE(qv::SaveJobFile(*job->database, folder / "old/job.pqf", {}, host).IsError());
    job = OpenWhole("old/job.pqf");

    const CGDatabase::Untracked ofCentre(database);
    MapObject house = Find(database, "PL.B");
    for (const auto& [field, value] : {std::pair("KRG.n", "77"), {"_version_number", "2"}, {"_counter", "2"}})
        Set(house, field, value);
    ASSERT_FALSE(database.CommitObjectChange(std::move(house)).IsError());
    WriteUpdateFile(database, folder / "update.pqv", "2026-12-01 08:00:00");
    ASSERT_FALSE(qv::ImportFile(*job->database, folder / "update.pqv", user).IsError());
    EXPECT_TRUE(Find(*job->database, "PL.B").flags.Has(ObjectFlag::Changed));
    // RFB went from m to g at the surveyor's and stayed m at the centre, so g stands. KRG.n went
    // from 4021 to 77 at the centre and was untouched here, so 77 comes in. Taking the unknown
    // values as one block would lose one of the two.
    EXPECT_THAT(PackageOf(*job->database, "PL.B"), AllOf(HasSubstr("C,RFB.n=g"), HasSubstr("C,KRG.n=77")));
}

// A job from before the new set has no lines for what came with it: that empties nothing.
TEST_F(UnknownData, IsNotEmptiedByWhoeverNeverHadIt)
{
    const qv::OpenedJob former = OpenWhole("old/job.pqv");
    // Applies a change to PL.B in the former job as if the centre had made it: tracking is off
    // just for the duration of the call.
    const auto asCentre = [&](const std::function<void(MapObject&)>& change) {
        const CGDatabase::Untracked ofCentre(*former.database);
        MapObject house = Find(*former.database, "PL.B");
        change(house);
        ASSERT_FALSE(former.database->CommitObjectChange(std::move(house)).IsError());
    };
    // Strips the fields the old set can't name, which leaves the house as it would be in a job
    // that never received them.
    asCentre([](MapObject& house) {
        std::erase_if(house.EditParts().attributes, [](const ATTRVALSTC& value) { return value.field->isUnknown; });
    });
    MapObject his = Find(*former.database, "PL.B");
    for (const auto& [field, value] : {std::pair("_number", "15"), {"_modification_date", "2100-01-01"}})
        ASSERT_EQ(SetAttrValue(*former.database, his, field, value), SetResult::Stored);
    ASSERT_FALSE(former.database->CommitObjectChange(std::move(his), ChangeDate::AsGiven).IsError());
    ASSERT_FALSE(qv::SaveJobFile(*former.database, folder / "colleague.pqv", {}, host).IsError());
    // Takes the colleague's number back once his file is written. The centre's version below then
    // starts from the unchanged house, and the two files differ in who made the change.
    ASSERT_FALSE(former.database->RevertObjects({{Find(*former.database, "PL.B").handle}}).IsError());
    asCentre([&](MapObject& house) {
        for (const auto& [field, value] : {std::pair("_number", "15"), {"_version_number", "2"}, {"_counter", "2"}})
            ASSERT_EQ(SetAttrValue(*former.database, house, field, value), SetResult::Stored);
    });
    WriteUpdateFile(*former.database, folder / "update.pqv", "2026-12-01 08:00:00");

    // The first name is the set the surveyor's job is reopened with, the second the file that
    // meets it. RFB is set to g under the new set in each case, so in the last one it is already
    // an unknown value when the update arrives.
    for (const auto& [set, file] : {std::pair("new", "colleague.pqv"), {"new", "update.pqv"}, {"old", "update.pqv"}}) {
        SCOPED_TRACE(std::string(set) + file);
        std::optional<qv::OpenedJob> job = OpenWhole("new/job.pqv");
        MapObject own = Find(*job->database, "PL.B");
        ASSERT_EQ(SetAttrValue(*job->database, own, "RFB", "g"), SetResult::Stored);
        ASSERT_FALSE(qv::StoreChanged(*job->database, std::move(own)).IsError());
        ASSERT_FALSE(qv::SaveJobFile(*job->database, folder / set / "own.pqf", {}, host).IsError());
        job = OpenWhole(std::filesystem::path(set) / "own.pqf");
        const auto imported = qv::ImportFile(*job->database, folder / file, user);
        ASSERT_FALSE(imported.IsError()) << imported.error.GetMessageExt();
        EXPECT_EQ(Find(*job->database, "PL.B").ValueOf("_number"), "15");
        EXPECT_TRUE(Find(*job->database, "PL.B").flags.Has(ObjectFlag::Changed));
        ASSERT_FALSE(qv::SaveJobFile(*job->database, folder / "new/after.pqf", {}, host).IsError());
        // Just the code before the dash is compared for RFB. The second part ends after the digit
        // for ROK, so the address's reason and the relation are not checked here.
        EXPECT_THAT(Known(*OpenWhole("new/after.pqf").database),
                    AllOf(HasSubstr("g - "), HasSubstr("|4021|inwentaryzacja|40.5,-,61,5")));
    }
}

// What vanishes from the surveyor's sight when he changes the code set is named then, and not each morning.
TEST_F(UnknownData, IsNamedWhereTheCodeSetChanges)
{
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "old/own.pqf", {}, host).IsError());
    const qv::OpenedJob job = OpenWhole("old/own.pqf"); // it names the installed set
    EXPECT_THAT(user.closing.GetMessage(), HasSubstr("'RFB'"));
    ASSERT_FALSE(qv::SaveJobFile(*job.database, folder / "old/own.pqf", {}, host).IsError());
    // Clears the message from the first opening; otherwise it would still stand here if the second
    // opening reported nothing, which is what is expected.
    user.closing = {};
    OpenWhole("old/own.pqf");
    EXPECT_EQ(user.closing.GetMessage(), "");
}

// The area of a flat is new in the set, the flats are not.
TEST_F(UnknownData, GoesWithItsRepetition)
{
    const qv::OpenedJob opened = OpenWhole("old/job.pqv");
    // Runs one edit on PL.B in the old-set job, saves it, and reads the three pairs of LOK and PUZ
    // back with the new set. The job is shared between calls, so the second call starts from what
    // the first left.
    const auto after = [&](const char* name, const std::function<void(qv::ObjectEdit&)>& change) {
        qv::ObjectEdit edit(*opened.database);
        EXPECT_TRUE(edit.Begin(Find(*opened.database, "PL.B").handle));
        change(edit);
        EXPECT_FALSE(edit.Commit().IsError());
        EXPECT_FALSE(qv::SaveJobFile(*opened.database, folder / "new" / name, {}, host).IsError());
        const qv::OpenedJob job = OpenWhole(std::filesystem::path("new") / name);
        std::string flats;
        for (std::uint32_t i = 0; i < 3; ++i)
            flats += ObjGetAttrValue(Find(*job.database, "PL.B"), "LOK", i).value_or("-") + ":" +
                     ObjGetAttrValue(Find(*job.database, "PL.B"), "PUZ", i).value_or("-") + " ";
        return flats;
    };
    EXPECT_EQ(after("one.pqf", [](qv::ObjectEdit&) {}), "1:40.5 2:- 3:61 ");
    EXPECT_EQ(after("two.pqf",
                    [](qv::ObjectEdit& edit) {
                        qv::AttributeForm form(edit);
                        form.Build(CAttributeConfigInterface(edit.Database().GetRegister(), "none.ini"), true);
                        // The first group head belongs to the first flat. The search has no upper
                        // bound and relies on the form having such a row.
                        std::size_t row = 0;
                        while (form.Rows()[row].kind != qv::FormRow::Kind::GroupHead)
                            ++row;
                        form.RemoveOccurrence(row);
                    }),
              "2:- 3:61 -:- ");
}

// Only the surveyor has what he entered or changed; the centre sends everything else again.
TEST_F(UnknownData, OfCodesNamesTheSurveyorsOwnWork)
{
    std::optional<qv::OpenedJob> job = OpenWhole("old/job.pqv");
    Renumber(*job->database, "77");
    ASSERT_FALSE(qv::SaveJobFile(*job->database, folder / "old/job.pqf", {}, host).IsError());
    // Closes the job before its register is rewritten; the next opening then reads both from disk.
    job.reset();
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(folder / "old/QvOrvex.ini", text).IsError());
    for (const char* code : {"KOD=1401,GESBUD", "KOD=1503,GEPADR"})
        if (const std::size_t at = text.find(code); at != text.npos)
            text.replace(at, 4, ";KOD");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "old/QvOrvex.ini", text).IsError());
    // Open and not OpenWhole, since objects without a code are bound to be left out. The house is
    // named because of its new number 77; the address came from the centre unchanged and isn't
    // mentioned.
    const qv::OpenedJob poorer = Open(folder / "old/job.pqf");
    EXPECT_FALSE(poorer.complete);
    EXPECT_THAT(poorer.error.GetMessage(),
                AllOf(HasSubstr("'77' (PL.B)"), Not(HasSubstr("PL.A")), HasSubstr("poprzednim zestawem")));
}

// He gave his house another code, as he was told to: it can still go back to what the centre sent.
TEST_F(UnknownData, OfCodesLeavesTheFormerVersionOfWhatHasANewCode)
{
    std::optional<qv::OpenedJob> job = OpenWhole("old/job.pqv");
    Renumber(*job->database, "77");
    auto recoded =
        ChangeObjectCode(*job->database, Find(*job->database, "PL.B"), *job->codeRegister->GetCodeByName("GESBWB"),
                         [](const MapObject&) { return CQvError(); });
    ASSERT_FALSE(recoded.IsError()) << recoded.error.GetMessageExt();
    // Committing keeps the house as the centre sent it as a former version, reachable through the
    // original handle. That version still has the code GESBUD, which is removed from the set next.
    ASSERT_FALSE(job->database->CommitObjectChange(std::move(recoded.value)).IsError());
    ASSERT_FALSE(qv::SaveJobFile(*job->database, folder / "old/job.pqf", {}, host).IsError());
    job.reset();
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(folder / "old/QvOrvex.ini", text).IsError());
    // Were the line not found, replace would throw on the npos position, so the test can't go on
    // with the code still in place.
    text.replace(text.find("KOD=1401,GESBUD"), 4, ";KOD");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "old/QvOrvex.ini", text).IsError());
    const qv::OpenedJob later = OpenWhole("old/job.pqf");
    const MapObject& house = Find(*later.database, "PL.B");
    EXPECT_EQ(house.ValueOf("_number"), "77");
    const MapObject* former = later.database->GetObjectByHandle(house.original);
    ASSERT_TRUE(former);
    // With GESBUD gone the former version is read under the code the house has now. Its values
    // remain the centre's, number 12 and not 77, so reverting still has something to return to.
    EXPECT_EQ(former->code->name, "GESBWB");
    EXPECT_EQ(former->ValueOf("_number"), "12");
}

// Lines of the centre come again with an update, the surveyor's own do not.
TEST_F(UnknownData, OfAPointLeavesWhatTheSurveyorDrewToIt)
{
    std::optional<qv::OpenedJob> job = OpenWhole("old/job.pqv");
    const auto add = [&](MapObject object, const char* identifier) {
        EXPECT_EQ(SetAttrValue(*job->database, object, "_identifier", identifier), SetResult::Stored);
        return job->database->AddObject(std::move(object));
    };
    const auto codeOf = [&](const char* name) { return MapObject(*job->codeRegister->GetCodeByName(name)); };
    OBJHANDLE pole, end;
    // Captures by reference and reads end and pole when called. The end point must therefore be
    // set before each call, and the two cables share the pole but start from different points.
    const auto cable = [&] {
        MapObject line = codeOf("GULENN");
        line.EditParts().visible = {{end.Index(), {}}, {pole.Index(), {}}};
        return line;
    };
    {
        // The transformer, the first end point and PL.OLD are the centre's. Once this block closes
        // tracking is on again, which makes PL.NEW the surveyor's own.
        const CGDatabase::Untracked ofCentre(*job->database);
        MapObject transformer = codeOf("GUPETR");
        transformer.position = {5700030, 6500000};
        pole = add(std::move(transformer), "PL.T");
        end = job->database->AddVertexPoint({5700020, 6500000});
        add(cable(), "PL.OLD");
    }
    end = job->database->AddVertexPoint({5700020, 6500020});
    add(cable(), "PL.NEW");
    ASSERT_FALSE(qv::SaveJobFile(*job->database, folder / "old/job.pqf", {}, host).IsError());
    job.reset();
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(folder / "old/QvOrvex.ini", text).IsError());
    text.replace(text.find("KOD=2504,GUPETR"), 4, ";KOD");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "old/QvOrvex.ini", text).IsError());
    const qv::OpenedJob poorer = Open(folder / "old/job.pqf");
    const MapObject* own = poorer.database->FindByIdentifier("PL.NEW");
    ASSERT_TRUE(own);
    // Index 1 is the corner that referred to the transformer. With its code gone, the cable must
    // keep its shape through a plain vertex point at the same coordinates.
    const MapObject* place = poorer.database->GetVertexPoint(own->Parts().visible[1]);
    ASSERT_TRUE(place && place->IsVertexPoint());
    EXPECT_EQ(place->position, CQvPoint2(5700030, 6500000));
    for (const char* ofCentre : {"PL.T", "PL.OLD"})
        EXPECT_FALSE(poorer.database->FindByIdentifier(ofCentre)) << ofCentre;
}

TEST_F(UnknownData, OfCodesTellsTheWayOutWhereAnUpdateFails)
{
    const qv::OpenedJob job = OpenWhole("old/job.pqv");
    const CGDatabase::Untracked ofCentre(database);
    MapObject house = Find(database, "PL.B");
    for (const char* field : {"_version_number", "_counter"})
        Set(house, field, "2");
    ASSERT_FALSE(database.CommitObjectChange(std::move(house)).IsError());
    WriteUpdateFile(database, folder / "update.pqv", "2026-12-01 08:00:00");
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(folder / "update.pqv", text).IsError());
    // Cuts off the old checksum, since the text is altered below and gets a new one when the file
    // is written again.
    text.resize(text.rfind(qv::ChecksumMarker));
    std::erase(text, '\r');
    // Gives the first object of that code another one of the same length. The rest of the update
    // stays as it was written, so the code is what the import has to stumble over.
    text.replace(text.find("A,GESBUD"), 8, "A,BOPKRY");
    qv::ChecksummedFile sealed(folder / "update.pqv");
    ASSERT_FALSE(sealed.Open().IsError());
    sealed.Write(text);
    ASSERT_FALSE(sealed.Commit().IsError());
    const auto updated = qv::ImportFile(*job.database, folder / "update.pqv", user);
    // The message has to name the code and also point to the job's folder, where a code set
    // belongs.
    EXPECT_THAT(updated.error.GetMessage(), AllOf(HasSubstr("'BOPKRY'"), HasSubstr("do katalogu roboty"_pl)));
}
