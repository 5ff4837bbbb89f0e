/*
 * Gathers the changed objects of a job and writes them as an archive of data files, each with a
 * control file. CollectChangesForCentre picks objects by their flags and rights, adds the points
 * under them, sets aside those with nothing to tell and checks the rest for faults.
 * WriteCentrePackage then takes a list of objects, distributes it over one or several parts and
 * saves, digests and packs each part in a temporary folder. The archive moves to its target and
 * the database transaction is committed only at the very end, so an earlier error or refusal
 * leaves both as they were.
 */
#include "core/centre/centrepackage.h"

#include "core/centre/jobstaterules.h"
#include "core/checks/objectanalysis.h"
#include "core/database/jobbinding.h"
#include "core/database/objectset.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/jobfiles.h"
#include "core/exchange/packageties.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/base/startaside.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvmd5.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"

#include <QTemporaryDir>

#include <algorithm>
#include <future>
#include <utility>

namespace {

// Marks on data and ties, without those on drawing. An object with none of these, and no labels in
// the current stage, is listed as only redrawn.
constexpr ObjectFlags changeOfData = ObjectFlag::Changed | ObjectFlag::ChangedExported | ObjectFlag::RelationChanged |
                                     ObjectFlag::RelationChangedExported;

// The databases of the centre, by the categories of their codes.
struct PackagePart
{
    // The suffix follows the package name in both the data file and the control file. A part
    // without categories matches no object by itself.
    const char* suffix;
    std::vector<std::string_view> categories;
    std::vector<OBJHANDLE> objects = {};
};

std::vector<PackagePart> PartsOfPackage(bool isSplit)
{
    if (!isSplit)
        return {{"_DoOsr", {}}};
    // The last part has to be the one without categories, because Distribute puts there whatever
    // no other part claims.
    return {{"_EGiB_DoOsr", {"EGiB", "Proj. EGiB"}},
            {"_GESUT_DoOsr", {"GESUT", "Proj. GESUT"}},
            {"_PRPOG_BDSOG_DoOsr", {"PRPOG i BDSOG", "Proj. BDSOG"}},
            {"_BDOT500_DoOsr", {"BDOT500", "Proj. BDOT500"}},
            {"_InnaBD_DoOsr", {}}};
}

const CATEGORYSTC* CategoryOf(const MapObject& object)
{
    return object.code->table ? object.code->table->category : nullptr;
}

// A line is of no use to the centre without the new or changed points that it stands on.
void AddChangedPoints(const CGDatabase& database, std::vector<OBJHANDLE>& objects)
{
    qv::ObjectSet known(objects);
    // Points are appended to the vector being read, so the end is fixed beforehand and access goes
    // by index: an iterator might not outlive the growth.
    const std::size_t lines = objects.size();
    for (std::size_t i = 0; i < lines; ++i)
        for (const VERTSTC& vertex : database.GetObjectByHandle(objects[i])->Parts().Vertices()) {
            const MapObject* point = database.GetVertexPoint(vertex);
            // Insert refuses a handle that it already has, so a point shared by two lines is added
            // once. The rights of the point's code are not asked here, so one that was passed over
            // for its code can still come along.
            if (point && !point->IsVertexPoint() && point->flags.Has(ObjectFlag::Changed) &&
                known.Insert(point->handle))
                objects.push_back(point->handle);
        }
}

// Changed points of other databases go along with the lines and areas that stand on them.
void AddForeignPoints(const CGDatabase& database, std::vector<OBJHANDLE>& objects)
{
    qv::ObjectSet known(objects);
    // As in AddChangedPoints, the points added on the way are not searched themselves.
    const std::size_t own = objects.size();
    for (std::size_t i = 0; i < own; ++i) {
        const MapObject& object = *database.GetObjectByHandle(objects[i]);
        if (object.Kind() != ObjectKind::Line && object.Kind() != ObjectKind::Area)
            continue;
        for (const VERTSTC& vertex : object.Parts().Vertices()) {
            const MapObject* point = database.GetVertexPoint(vertex);
            // A point of the same category needs no help, as Distribute sorts it into the same
            // part. One of another category is repeated here, so it can stand in several parts:
            // its own and that of each line or area resting on it.
            if (point && !point->IsVertexPoint() && CategoryOf(*point) != CategoryOf(object) &&
                point->flags.HasAny(ObjectFlag::Entered | ObjectFlag::Changed | ObjectFlag::Graphic) &&
                known.Insert(point->handle))
                objects.push_back(point->handle);
        }
    }
}

std::vector<PackagePart> Distribute(const CGDatabase& database, const std::vector<OBJHANDLE>& objects, bool isSplit)
{
    std::vector<PackagePart> parts = PartsOfPackage(isSplit);
    for (const OBJHANDLE handle : objects) {
        const CATEGORYSTC* category = CategoryOf(*database.GetObjectByHandle(handle));
        // Split, an object of the category GESUT lands in the second part. One with an unlisted
        // category, or with none because its code has no table, matches nothing and lands in the
        // last.
        const auto part = std::ranges::find_if(parts, [category](const PackagePart& one) {
            return category && std::ranges::find(one.categories, category->name) != one.categories.end();
        });
        (part == parts.end() ? parts.back() : *part).objects.push_back(handle);
    }
    if (isSplit)
        for (PackagePart& part : parts)
            AddForeignPoints(database, part.objects);
    // Only now, since parts.back() above needs the full list. A part without objects gets no file.
    std::erase_if(parts, [](const PackagePart& part) { return part.objects.empty(); });
    return parts;
}

CQvError WriteControlFile(const std::filesystem::path& control, const std::string& digest, const std::string& time)
{
    // An empty digest is taken as the sign that the data file could not be read.
    if (digest.empty())
        return CQvError(qv::Format("Nie można utworzyć pliku kontrolnego '%s'."_pl, qv::TextFromPath(control)))
            .SetErrFileAndLine();
    // The first line is the time; the second joins the digest of the data file and the digest of
    // that time without anything between them.
    return qv::WriteWholeFile(control, time + '\n' + digest + CQvMD5::MD5String(time) + '\n');
}

// The parts of a package are no news of their own, but what the centre would not get whole is.
class PartHost : public qv::SilentHost
{
public:
    explicit PartHost(qv::OperationHost& host) : host_(host) {}
    // Whatever is logged while a part is saved is held back as a warning, to be put to the user in
    // one question by AcceptsWarnings.
    void Log(std::string_view line) override { warnings_.emplace_back(line); }
    bool AcceptsWarnings() const
    {
        constexpr std::size_t mostShown = 10;
        if (warnings_.empty())
            return true;
        std::string question =
            qv::Format("Wartości, których ośrodek może nie otrzymać w całości (%i):"_pl, warnings_.size());
        // Of 12 warnings the question gives the number 12, shows the first ten and ends the list
        // with three dots.
        for (std::size_t i = 0; i < std::min(mostShown, warnings_.size()); ++i)
            question += "\n" + warnings_[i];
        question += std::string(warnings_.size() > mostShown ? "\n..." : "") + "\n\nCzy eksportować mimo to?"_pl;
        // Any answer but Yes counts as a refusal, and No is also the default.
        return host_.Ask(question, qv::Choices::YesNo, qv::Answer::No) == qv::Answer::Yes;
    }
    void BeginStep(std::string_view title) override { host_.BeginStep(title); }
    bool Progress(double percent) override { return host_.Progress(percent); }
    qv::Answer Ask(std::string_view question, qv::Choices choices, qv::Answer defaultAnswer) override
    {
        return host_.Ask(question, choices, defaultAnswer);
    }

private:
    qv::OperationHost& host_;
    std::vector<std::string> warnings_;
};

// One database with its control file, added to the archive.
CQvError AddPart(CGDatabase& database, const PackagePart& part, const qv::ObjectSet& package,
                 const qv::PackageOptions& options, const std::filesystem::path& folder, CQvZip& archive,
                 qv::OperationHost& host)
{
    // Endings are appended and not replaced, so a dot in the name survives: A.12 becomes
    // A.12_DoOsr.pqv, where replacing the extension would lose the 12.
    std::filesystem::path data = folder / options.name, control = data;
    data += std::string(part.suffix) + ".pqv";
    control += std::string(part.suffix) + ".txt";
    // The selection is what this file holds, while the package names the objects of all parts
    // together.
    CQvError error = SaveJobFile(database, data,
                                 {.keepBackup = false,
                                  .fullPrecision = options.fullPrecision,
                                  .isForCentre = true,
                                  .package = &package,
                                  .selection = part.objects},
                                 host);
    if (error.IsError())
        return error;
    // A county's list of objects takes as long to digest as to pack.
    std::future<std::string> digest = qv::StartAside([&data] { return CQvMD5::MD5File(data); });
    error = qv::WaitForDisk(host, 100, [&] { return archive.AddFile(qv::TextFromPath(data.filename()), data); });
    // Waits for the digest if packing was the faster of the two. The control file can be written
    // only now, as it contains the digest.
    if (!error.IsError())
        error = WriteControlFile(control, digest.get(), options.time.ToText());
    if (!error.IsError())
        error = archive.AddFile(qv::TextFromPath(control.filename()), control);
    return error;
}

// Plain vertices have no record there: they went along with their lines.
void MarkHandedIn(CGDatabase& database, const std::vector<OBJHANDLE>& objects)
{
    for (const OBJHANDLE object : objects) {
        qv::MarkAfter(database, object, qv::StageEvent::HandedIn);
        // CollectChangesForCentre skips plain vertices, so they are missing from the list and have
        // to be found through the objects that use them.
        for (const VERTSTC& vertex : database.GetObjectByHandle(object)->Parts().Vertices())
            if (const MapObject* point = database.GetVertexPoint(vertex);
                point && point->IsVertexPoint() && point->flags.HasAny(AnyChange))
                qv::MarkAfter(database, point->handle, qv::StageEvent::HandedIn);
    }
}

// What was made here and removed again never existed for the centre.
bool IsNothingToCentre(const CGDatabase& database, const MapObject& object)
{
    // A removed object that came from elsewhere does not pass this test, so its removal is still
    // reported.
    return !object.active && (object.flags.Has(ObjectFlag::Entered) || database.IsOfThisJob(object));
}

// It was handed in and rejected, and is in no package any more: nobody will accept it.
void TakeOutRemoved(CGDatabase& database)
{
    // Handles are gathered first and marked afterwards, so that no flags change during the walk
    // over the objects.
    std::vector<OBJHANDLE> removed;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.flags.HasAny(qv::AnyExportedChange) && IsNothingToCentre(database, object))
            removed.push_back(object.handle);
    });
    for (const OBJHANDLE object : removed)
        qv::MarkAfter(database, object, qv::StageEvent::TakenOut);
}

// Its partners stay here as well, or are gone again: for the centre it is as it was.
bool IsTiedAsBefore(const CGDatabase& database, const MapObject& object, const qv::ObjectSet& package)
{
    // Sorted by partner and then by relation, so that a mere difference in order does not look
    // like a change of ties.
    const auto sorted = [](std::vector<OBJRELSTC> relations) {
        std::ranges::sort(relations, {}, [](const OBJRELSTC& entry) { return std::pair(entry.other, entry.relation); });
        return relations;
    };
    const std::vector<OBJRELSTC> known = sorted(database.GetKnownRelations(object)),
                                 now = sorted(object.Parts().relations);
    std::vector<OBJRELSTC> written = now;
    // Leaves the ties that the package would really carry: the partner must be live and one that
    // can be tied there.
    std::erase_if(written, [&](const OBJRELSTC& entry) {
        const MapObject* partner = database.GetLiveObject(entry.other);
        return !partner || !CanBeTiedInPackage(database, *partner, package);
    });
    // Known {P}, now {P, Q}: if Q cannot be tied in the package, {P} is left and the result is
    // true. If Q can, {P, Q} differs from what is known and the result is false. Ties that did not
    // change at all give false too.
    return known != now && known == written;
}

// The surveyor may leave out objects of which only labels moved, but not what he has handed in once: the centre accepts
// or rejects a stage as a whole.
bool HasLabelsInStage(const MapObject& object)
{
    return object.flags.Has(ObjectFlag::GraphicExported) && !object.flags.Has(ObjectFlag::Accepted);
}

// Who was only tied to others stays at home when nothing of that reaches the centre.
void LeaveAtHome(const CGDatabase& database, qv::ChangesForCentre& changes)
{
    constexpr ObjectFlags ofData = ObjectFlag::Changed | ObjectFlag::ChangedExported,
                          ofDrawing = ObjectFlag::Graphic | ObjectFlag::GraphicExported;
    // Made once, before anything is taken out, so the outcome for one object does not depend on
    // the order in which others are sifted.
    const qv::ObjectSet package(changes.Joined());
    std::erase_if(changes.objects, [&](OBJHANDLE handle) {
        const MapObject& object = *database.GetLiveObject(handle);
        if (object.flags.HasAny(ofData) || HasLabelsInStage(object) || !IsTiedAsBefore(database, object, package))
            return false;
        // Moved to the other list when its drawing changed, otherwise dropped altogether. The
        // vector that grows here is not the one being sifted.
        if (object.flags.HasAny(ofDrawing))
            changes.onlyRedrawn.push_back(handle);
        return true;
    });
}

// A code to which the centre gave the job no right at all is one of a newer set: what was entered or changed here got
// it when the codes were named anew. Of other codes the centre has decided itself that it wants none.
bool IsWithoutRights(const JobData& job, const MapObject& object)
{
    constexpr ObjectFlags ofData = ObjectFlag::Entered | ObjectFlag::Changed | ObjectFlag::ChangedExported;
    // A job without any rights lines reports nothing here, since then an empty right says nothing
    // about the code.
    return !job.rightsLines.empty() && object.code->settings.rights.IsEmpty() && object.flags.HasAny(ofData);
}

const char* CentreOf(const CGDatabase& database)
{
    return database.GetRegister().GetOffice() == qv::PortalOffice ? "PRX" : "ODGiK";
}

// An older package may be write-protected.
CQvError OpenPackage(qv::SafeFile& target, const std::filesystem::path& file, const char* centre)
{
    const CQvError error = target.Open();
    // With an error code exists does not throw; if it cannot tell, it gives false and the first
    // error is returned unchanged.
    std::error_code unknown;
    if (!error.IsError() || !std::filesystem::exists(file, unknown))
        return error;
    return CQvError(qv::Format("Nie można skasować pliku '%s'. Eksport dla %s został przerwany."_pl,
                               qv::TextFromPath(file), centre),
                    error.GetExplanation())
        .SetErrFileAndLine();
}

std::string DescribeLeftOut(const CGDatabase& database, const std::vector<OBJHANDLE>& objects, std::string_view centre)
{
    constexpr std::size_t mostShown = 10;
    // The empty text is what CollectChangesForCentre looks at to decide whether its error needs a
    // second paragraph.
    if (objects.empty())
        return {};
    std::string text =
        qv::Format("Nie trafią do %s obiekty, do których kodów robota nie ma praw (%i):"_pl, centre, objects.size());
    for (std::size_t i = 0; i < std::min(mostShown, objects.size()); ++i) {
        const MapObject& object = *database.GetLiveObject(objects[i]);
        text += qv::Format("\n%s %s (%s)", object.code->name, database.GetObjectName(object),
                           object.ValueOf(SystemField::Identifier));
    }
    return text + (objects.size() > mostShown ? "\n..." : "") +
           "\n\nPrawa daje ośrodek razem z robotą: poproś go, aby wydał ją ponownie z obecnym zestawem kodów. "
           "Swoją pracę zapisz jako plik PQV i wprowadź do nowej roboty poleceniem Plik > Import."_pl;
}

} // namespace

std::vector<OBJHANDLE> qv::ChangesForCentre::Joined() const
{
    std::vector<OBJHANDLE> all = objects;
    all.insert(all.end(), onlyRedrawn.begin(), onlyRedrawn.end());
    return all;
}

qv::Result<qv::ChangesForCentre> qv::CollectChangesForCentre(const CGDatabase& database,
                                                             const ProgressFunction& progress)
{
    // The flags that count depend on whether the job stands as rejected, so the same objects can
    // give another package after a rejection.
    const ObjectFlags wanted = MarksOfPackage(IsRejected(database.GetJob()));
    ChangesForCentre changes;
    std::vector<OBJHANDLE> withoutRights;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.IsVertexPoint() || !object.flags.HasAny(wanted) || IsNothingToCentre(database, object))
            return;
        // Objects without this right never enter the package. Those that IsWithoutRights
        // recognises are remembered, so that the user learns of them; the others are passed over
        // in silence.
        if (!object.code->settings.rights.Has(CodeRight::Further1)) {
            if (IsWithoutRights(database.GetJob(), object))
                withoutRights.push_back(object.handle);
            return;
        }
        (object.flags.HasAny(changeOfData) || HasLabelsInStage(object) ? changes.objects : changes.onlyRedrawn)
            .push_back(object.handle);
    });
    // Points come before the sifting, because LeaveAtHome judges ties by the package as it stands
    // and must know the added points as possible partners.
    AddChangedPoints(database, changes.objects);
    LeaveAtHome(database, changes);
    const char* centre = CentreOf(database);
    changes.leftOut = DescribeLeftOut(database, withoutRights, centre);
    if (changes.IsEmpty())
        return CQvError(Format("Nie wykonano eksportu z powodu braku zmodyfikowanych obiektów eksportowanych do %s."_pl,
                               centre) +
                        (changes.leftOut.empty() ? "" : "\n\n") + changes.leftOut)
            .SetErrFileAndLine();
    // Inactive objects stay in the package to report their removal, but are not analysed.
    std::vector<OBJHANDLE> present = changes.Joined();
    std::erase_if(present, [&](OBJHANDLE object) { return !database.GetLiveObject(object)->active; });
    // No result means that the analysis was broken off, which is passed on as a cancellation and
    // not as a fault.
    const auto faulty = AnalyseObjects(database, present, ObjectDefinition, progress);
    if (!faulty)
        return CQvError::Cancelled();
    // Warnings do not stop the export, a single real fault does.
    if (std::ranges::any_of(*faulty, [](const FaultyObject& object) { return !object.isWarning; }))
        return CQvError("Nie wykonano eksportu z powodu błędów w eksportowanych obiektach.\n"
                        "Należy uruchomić analizę obiektów i poprawić błędy."_pl)
            .SetErrFileAndLine();
    return changes;
}

qv::Result<std::filesystem::path> qv::WriteCentrePackage(CGDatabase& database, const std::vector<OBJHANDLE>& objects,
                                                         const PackageOptions& options, OperationHost& host)
{
    // The answer matters only for a job that is bound; any other may be exported regardless.
    const CQvError unavailable = CanAutoUpdate(database.GetJob());
    if (IsBoundToJob(database.GetJob()) && unavailable.IsError())
        return unavailable;
    // Qt deletes this folder with the object, on every way out. The archive is declared later and
    // so is destroyed before its folder goes.
    const QTemporaryDir made;
    if (!made.isValid())
        return CQvError("Nie można utworzyć folderu tymczasowego."_pl, FromQt(made.errorString())).SetErrFileAndLine();
    const std::filesystem::path folder = PathFromQt(made.path());
    std::filesystem::path name = options.name;
    name += "_DoOsr.zip";
    const std::filesystem::path file = options.folder / name;
    SafeFile target(file); // an older archive stays until this one is complete
    if (const CQvError refused = OpenPackage(target, file, CentreOf(database)); refused.IsError())
        return refused;

    CGDatabase::Transaction together(database); // takes back the time and the marks when anything fails
    JobData job = database.GetJob();
    // Set before the parts are saved, so that they are written from a database that already has
    // the new time.
    job.lastSubmission = options.time;
    database.SetJob(std::move(job));
    CQvZip archive;
    CQvError error = archive.Create(folder / name);
    const std::vector<PackagePart> parts = Distribute(database, objects, options.isSplit);
    // Filled from all parts before the first is saved, foreign points included, since each file is
    // written with regard to the whole package.
    ObjectSet package;
    for (const PackagePart& part : parts)
        package.Insert(part.objects);
    // One host for all parts, so that their warnings lead to a single question after the last.
    PartHost quiet(host);
    for (const PackagePart& part : parts)
        if (!error.IsError())
            error = AddPart(database, part, package, options, folder, archive, quiet);
    if (!error.IsError() && !quiet.AcceptsWarnings())
        return CQvError::Cancelled();
    // The marks change after the parts are saved, so the files are written from the objects as
    // they were before handing in. A job that is not bound keeps its marks.
    if (!error.IsError() && IsBoundToJob(database.GetJob())) {
        if (IsRejected(database.GetJob()))
            TakeOutRemoved(database);
        MarkHandedIn(database, objects);
        database.SetExportState(false); // what he does from now on belongs to the next stage
    }
    const auto finish = [&] {
        // The archive is closed before it is read back, and its bytes then go to the target, which
        // Prepare makes ready for the Commit below.
        std::string bytes;
        CQvError failure = archive.Close();
        if (!failure.IsError())
            failure = ReadWholeFile(folder / name, bytes);
        target.Write(bytes);
        return failure.IsError() ? failure : target.Prepare();
    };
    if (!error.IsError())
        error = WaitForDisk(host, 100, finish);
    // The file comes before the database: if it cannot be put in place, the transaction is still
    // open and is taken back on return.
    if (!error.IsError())
        error = target.Commit();
    if (error.IsError())
        return error;
    together.Commit();
    return file;
}
