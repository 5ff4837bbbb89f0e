/*
 * Reads one exchange file and either opens it as a new job or brings its objects into a job that
 * is already open. Both ways begin alike: the bytes are read, the checksum is judged and the
 * header is parsed. The kind of file, its seal and a few header options then decide how the job
 * data is made and which import policy applies. ReadInto puts the objects into the database
 * through one import session, parsing them in portions. SortaFile goes through all these steps and
 * owns the bytes that the object texts point into, so it must outlive them. Imports into an open
 * job run in a transaction that is committed last, so an early return undoes them.
 */
#include "core/attributes/dictionaries.h"
#include "core/coretext.h"
#include "core/database/jobbinding.h"
#include "core/database/scalenames.h"
#include "core/editing/reconciliation.h"
#include "core/exchange/cutfile.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/jobafterimport.h"
#include "core/exchange/readahead.h"
#include "core/exchange/registersearch.h"
#include "core/exchange/sorta/header.h"
#include "core/exchange/sorta/objectreader.h"
#include "core/exchange/sorta/sortafile.h"
#include "core/exchange/sorta/updatesteps.h"
#include "core/exchange/unknowndata.h"
#include "core/operationhost.h"
#include "core/presentation/symbols.h"
#include "core/register/offices.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/fileblocks.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/tokenizer.h"

#include <algorithm>
#include <array>

namespace {

// The leading line break lets a match count only at the start of a line, so the marker within a
// line is not taken for the checksum.
const std::string ChecksumLine = "\n" + std::string(qv::ChecksumMarker);

// A file as it came.
struct SortaFile
{
    // The texts of the objects are views into these bytes, and IsDoubtful compares their addresses
    // with the end of them.
    qv::FileBytes text;
    qv::SortaHeader header;
    // Must be set before ReadFile is called, since the seal and the cut are judged by it.
    qv::SortaKind kind = qv::SortaKind::Stq;
    // The content is what the centre wrote: its checksum is there and right. Plain files may be edited by hand.
    bool isSealed = false;
    bool isCut = false; // the line of the checksum is missing

    // A part of the last object may be all that is left of it.
    bool IsDoubtful(const qv::ObjectLines& last) const
    {
        // Compares addresses, not positions in a list, because FindObjects changes the order. In a
        // sealed file only the part before the checksum line is parsed, so its last object ends
        // earlier and is not in doubt.
        const bool isAtEnd = last.text.data() + last.text.size() == text.View().data() + text.View().size();
        // An object at the end is whole if the checksum line follows within its own text.
        // Otherwise it is in doubt when that line should be there, or when the last line has no
        // line break: a value ending in 12 may have been 125.
        return isAtEnd && last.text.find(ChecksumLine) == last.text.npos && (isCut || !last.text.ends_with('\n'));
    }
    // A Pqv file needs a matching checksum. A plain one is at fault only if its checksum line is
    // gone, so a wrong sum after editing by hand does not count.
    bool IsFaulty() const { return kind == qv::SortaKind::Pqv ? !isSealed : isCut; }
    // A missing material code reads as 0 and means no. Without the seal the code is not believed,
    // whatever it is.
    bool ComesFromJobOfCentre() const { return isSealed && header.Number(qv::SortaKey::MaterialCode, 0) != 0; }
    bool IsUpdate() const
    {
        // The seal is not looked at here; a caller that wants to update must ask for it
        // separately, as ImportSorta does.
        return kind == qv::SortaKind::Pqv && !header.Value(qv::SortaKey::ServiceAddress).empty() &&
               header.Number(qv::SortaKey::IsUpdate, 0) != 0;
    }
};

bool HasValidChecksum(std::string_view text)
{
    // The sum is tried with either tail, and one match is enough.
    for (const qv::ChecksumTail tail : {qv::ChecksumTail::None, qv::ChecksumTail::Extra})
        if (qv::CheckTextChecksum(text, {qv::ChecksumMarker, tail}) == qv::ChecksumState::Match)
            return true;
    return false;
}

// What stands behind the last checksum line is not sealed by it.
std::string_view SealedPart(std::string_view text)
{
    // Searching from the end keeps an earlier line that looks like a checksum within the content.
    // Without such a line the result is empty, not the whole text.
    const std::size_t seal = text.rfind(ChecksumLine);
    return text.substr(0, seal == std::string_view::npos ? 0 : seal);
}

CQvError ReadFile(SortaFile& file, const std::filesystem::path& path)
{
    if (CQvError error = file.text.Read(path); error.IsError())
        return error.SetErrFileAndLine();
    const std::string_view text = file.text.View();
    const bool isExport = file.kind == qv::SortaKind::Pqv;
    // A plain file does not become sealed even if its sum is right, so what its header says of the
    // centre stays unused.
    file.isSealed = isExport && HasValidChecksum(text);
    // A plain file is expected to have the line only if it passes for one of this program. One
    // from elsewhere may lack it and is not cut.
    file.isCut = (isExport || qv::IsOfThisProgram(text, ";")) && text.rfind(ChecksumLine) == text.npos;
    return {};
}

CQvError ParseHeader(SortaFile& file)
{
    // An unsealed file is parsed whole, as SealedPart would give nothing for one without a
    // checksum line.
    qv::Result<qv::SortaHeader> header =
        qv::ParseSortaHeader(file.isSealed ? SealedPart(file.text.View()) : file.text.View());
    // The header is taken over even if parsing failed, so the returned error must be checked
    // before it is used.
    file.header = std::move(header.value);
    return std::move(header.error);
}

CQvError CheckSystem(const qv::SortaHeader& header, const CGCodeRegister& codeRegister)
{
    const qv::SortaHeader::Option* system = header.Find(qv::SortaKey::System);
    const std::string& own = codeRegister.GetSystemText();
    // A file that names no system passes. For a register with the system ABC, both abc and ABC_R
    // are right, while ABC_X gives an error at the line of the option.
    return !system || qv::EqualNoCase(system->value, own) || qv::EqualNoCase(system->value, own + "_R")
               ? CQvError()
               : qv::HeaderError("Błędny system pliku."_pl, system->line);
}

CQvError UcsError(const qv::SortaHeader& header)
{
    return qv::HeaderError("Błędny lub nieobsługiwany układ współrzędnych."_pl, header.Find(qv::SortaKey::Ucs)->line);
}

CQvError InLine(std::size_t line, const CQvError& error)
{
    // A stop by the user passes unchanged, so that it is not shown as a fault of some line. Other
    // errors keep their code and explanation, and only the message gains the line number.
    return error.IsCancelled() ? error
                               : CQvError(qv::FormatInserts(qv::CoreText(1317), line, error.GetMessage()),
                                          error.GetExplanation(), error.GetCode())
                                     .SetErrFileAndLine();
}

std::string_view ScaleNameOf(const qv::SortaHeader& header, const CGDatabase& database)
{
    // Without a scale in the header the objects count as drawn for the scale of the database, and
    // the two names handed to the reader are then equal.
    const auto* scale = header.Find(qv::SortaKey::Scale);
    return scale ? SheetScaleName(ScaleBitFromText(scale->value), database.GetRegister().GetVersion())
                 : database.GetScaleName();
}

// Points go first, so that lines find them wherever they stand in the file. Of both, those go first that the job has
// already: each one that changes there ends the waiting of the new ones before it. What a colleague changed is measured
// against the versions that he began with, so these go before all.
std::vector<qv::ObjectLines> FindObjects(const SortaFile& file, const CGDatabase& database)
{
    std::vector<qv::ObjectLines> objects = qv::SplitObjects(file.header.objects, file.header.objectsLine);
    constexpr std::size_t blockSize = 4096;
    constexpr int nameField = 4, flagsField = 7;
    // The blocks may run at the same time: each changes only its own objects, and the database is
    // only read. For 10000 objects there are three blocks, the last with 1808.
    qv::ForBlocks(objects.size(), blockSize, [&](std::size_t begin, std::size_t end) {
        for (qv::ObjectLines& object : std::span(objects).subspan(begin, end - begin)) {
            object.isInJob = database.FindByIdentifier(GetNumWord(object.text, nameField, ',')) != nullptr;
            const auto flags = static_cast<std::uint32_t>(qv::LeadingInteger(GetNumWord(object.text, flagsField, ',')));
            // Plain files have no mark for original versions, so the flag is not looked for there.
            object.isOriginal = file.kind == qv::SortaKind::Pqv && qv::FlagsFromSorta(flags).Has(ObjectFlag::Original);
        }
    });
    // The passes run from the weakest rule to the strongest, and being stable each keeps the order
    // made before it. A new line, a known line, a new point, a known point and an original line
    // come out as original line, known point, new point, known line, new line. An unstable
    // partition would mix the groups and lose the order of the file.
    std::ranges::stable_partition(objects, &qv::ObjectLines::isInJob);
    std::ranges::stable_partition(objects, &qv::ObjectLines::isPointLike);
    std::ranges::stable_partition(objects, &qv::ObjectLines::isOriginal);
    return objects;
}

// The job's object of which an update brings another version.
const MapObject* FindOutdated(const qv::ObjectLines& object, const CGDatabase& database)
{
    constexpr int nameField = 4;
    // Relies on isInJob, which FindObjects sets; an object without it is taken as new without
    // another search.
    const MapObject* stored =
        object.isInJob ? database.FindByIdentifier(GetNumWord(object.text, nameField, ',')) : nullptr;
    // Looks for the stored value as a whole line of the object's text. For a stored 1 it searches
    // for a line that ends in =1, and the character after it must end the line or the text, so
    // that a 12 in the file does not pass for 1.
    const auto isSame = [&](std::string_view field) {
        const std::string known = "\nC," + std::string(field) + "=" + std::string(stored->ValueOf(field));
        const std::size_t there = object.text.find(known);
        const std::size_t end = there + known.size();
        return there != std::string_view::npos &&
               (end == object.text.size() || object.text[end] == '\n' || object.text[end] == '\r');
    };
    // The test of the pointer must stay first, as isSame uses it. Null means that there is nothing
    // to replace: the object is new here, or both its counter and its version number are the same.
    // One difference is enough to make the stored one outdated.
    return stored && isSame(SystemField::Counter) && isSame(SystemField::VersionNumber) ? nullptr : stored;
}

// Objects that the surveyor changed, and that an update brings in another version.
std::size_t CountChangedByBoth(const std::vector<qv::ObjectLines>& objects, const CGDatabase& database)
{
    return static_cast<std::size_t>(std::ranges::count_if(objects, [&](const qv::ObjectLines& object) {
        const MapObject* stored = FindOutdated(object, database);
        return stored && qv::MayAskAboutUpdate(*stored);
    }));
}

// Before the first window opens he knows how many may come.
CQvError AnnounceMeetings(std::size_t count, qv::OperationHost& host)
{
    const std::string question = qv::Format("Obiekty zmienione i w tej robocie, i w ośrodku: %i.\n"
                                            "Program zapyta, co zapisać.\nKontynuować?"_pl,
                                            count);
    // For a count of 0 or 1 nothing is asked and reading goes on. From 2 up, any answer but Yes
    // counts as a stop by the user, which comes before the first object is stored.
    const bool goesOn = count < 2 || host.Ask(question, qv::Choices::YesNo, qv::Answer::Yes) == qv::Answer::Yes;
    return goesOn ? CQvError() : qv::StoppedByUser();
}

// Gives the number of objects met.
qv::Result<std::size_t> ReadObjects(const CGDatabase& database, const SortaFile& file, qv::ImportSession& session,
                                    qv::OperationHost& host, qv::UnknownCounts& unknown)
{
    std::vector<qv::ObjectLines> objects;
    // The search runs aside so that the host keeps being called meanwhile; a false result means
    // that the user stopped it.
    if (!qv::RunAside([&] { objects = FindObjects(file, database); }, [&] { return host.Progress(0); }))
        return qv::StoppedByUser();
    // The vector is no longer in the order of the file, so the last object is the one with the
    // highest line, not the one at the back.
    const auto last = std::ranges::max_element(objects, {}, &qv::ObjectLines::line);
    // 0 stands for no doubt. The error below is then empty, so no object can be given it by
    // mistake.
    const std::size_t doubtfulLine = last != objects.end() && file.IsDoubtful(*last) ? last->line : 0;
    // Settled once, before reading begins. A refusal is laid on that one object in `read`, so the
    // session gets it in the same way as an object that could not be parsed.
    const CQvError doubt = doubtfulLine ? qv::CheckLastObject(doubtfulLine, host) : CQvError();
    session.Expect(objects.size());
    if (file.IsUpdate()) {
        // Must be counted before anything is stored, because it compares the file with the
        // versions that the job has now.
        const std::size_t meetings = CountChangedByBoth(objects, database);
        if (CQvError error = AnnounceMeetings(meetings, host); error.IsError())
            return error;
        session.ExpectMeetings(meetings);
    }
    const qv::FieldNamesOfCodes names(database.GetRegister());
    host.BeginStep("Czytanie obiektów..."_pl);
    const qv::ScaleNames scales{database.GetScaleName(), ScaleNameOf(file.header, database)};
    // Each call has a reader of its own and fills only the places it was given. The object for
    // place k of a portion is objects[first + k], in the order made by FindObjects.
    const auto read = [&](std::size_t first, std::span<qv::ImportedObject> places) {
        qv::SortaObjectReader reader(database, names, file.kind, scales);
        for (qv::ImportedObject& place : places) {
            place = reader.Read(objects[first++]);
            if (place.line == doubtfulLine && doubt.IsError())
                place.error = doubt;
        }
    };
    std::size_t found = 0;
    const auto take = [&](qv::ImportedObject& imported) {
        // Objects with an error count as found, too, so the number found may be higher than the
        // number loaded. Original versions do not count.
        found += !imported.object.flags.Has(ObjectFlag::Original);
        // Kept aside because the object is moved away before an error message may need its line.
        const std::size_t line = imported.line;
        // Unknown names are counted only for objects that could be read; the contents of the
        // others are not relied on.
        if (!imported.error.IsError()) {
            qv::CountUnknown(unknown, imported.object);
            for (const qv::ImportedRelation& relation : imported.relations)
                if (relation.isUnknown)
                    qv::CountUnknownRelation(unknown, relation.name);
        }
        CQvError error = session.Store(std::move(imported));
        if (error.GetCode() == qv::ErrorUnknownCode) // only an update fails for that, and he cannot hand in without it
            error = CQvError(
                error.GetMessage() +
                    "\n\nOśrodek używa innego zestawu kodów niż ta robota. Jeżeli nowszego, skopiuj pliki "
                    "nowego zestawu do katalogu roboty, otwórz ją ponownie, wybierz ten zestaw, zapisz robotę "
                    "pod inną nazwą i zaktualizuj mapę.\nJeżeli to robota ma już nowy zestaw, a ośrodek jeszcze "
                    "poprzedni, wróć do poprzedniego pliku roboty i otwieraj go z poprzednim zestawem, aż "
                    "ośrodek zacznie używać nowego."_pl,
                error.GetExplanation(), error.GetCode());
        // The line is added after the longer text is made, so the message names the place in both
        // cases.
        return error.IsError() ? InLine(line, error) : CQvError();
    };
    if (CQvError error = qv::ReadInPortions<qv::ImportedObject>(objects.size(), host, read, take); error.IsError())
        return error;
    return found;
}

// Has the error beside what the session gives, so that one return value serves both. With an error
// set, the rest must not be used.
struct Outcome : qv::ImportOutcome
{
    CQvError error;
};

// On failure the database is as it was.
Outcome ReadInto(CGDatabase& database, const SortaFile& file, qv::ImportPolicy policy, qv::OperationHost& host,
                 qv::ReadingLog& log)
{
    qv::ImportSession session(database, std::move(policy), host, log);
    qv::UnknownCounts unknown;
    const qv::Result<std::size_t> found = ReadObjects(database, file, session, host, unknown);
    if (found.IsError())
        return {{}, found.error};
    qv::Result<qv::ImportOutcome> finished = session.Finish(found.value);
    Outcome outcome{std::move(finished.value), std::move(finished.error)};
    if (outcome.error.IsError())
        return outcome;
    // A file in order may have no objects and still be complete. With none found in a faulty file,
    // the loss may be total, so the outcome is not complete; if some were found, the session's own
    // verdict stands and the fault is only reported.
    outcome.isComplete &= found.value > 0 || !file.IsFaulty();
    if (file.IsFaulty())
        outcome.report.fileFault = qv::CoreText(1325);
    outcome.report.unknown = qv::DescribeUnknown(unknown);
    const auto keepAlive = [&host](double) {
        (void)host.Progress(100); // all is read, and the user cannot stop it any more
        return true;
    };
    // Comes after Finish, when the objects are in the database. Missing symbols are logged and do
    // not make the reading fail.
    if (const std::string missing = qv::GetMissingSymbolsText(database, keepAlive); !missing.empty())
        log.Add(missing);
    return outcome;
}

// The marks tell what still differs from the centre.
void SettleReceived(CGDatabase& database, Outcome& outcome)
{
    // Needs a reading without error and an open transaction, or in the case of an update also the
    // erasing done. The list of received objects is used up here.
    const std::vector<OBJHANDLE> restored = qv::SettleUpdate(database, std::move(outcome.received));
    outcome.report.changed.insert(outcome.report.changed.end(), restored.begin(), restored.end());
    // Goes last, so that these marks are put on top of those that SettleUpdate has just worked
    // out.
    for (const OBJHANDLE object : outcome.chosenAgain)
        qv::MarkAsChangedAgain(database, object);
}

// --- Opening

qv::Result<std::unique_ptr<CGCodeRegister>> LoadRegister(const SortaFile& file, const std::filesystem::path& path,
                                                         const qv::CodeSetChooser& chooseCodeSet,
                                                         qv::OperationHost& host)
{
    const qv::SortaHeader& header = file.header;
    // Plain files say nothing of a register, whatever stands in them.
    const auto value = [&](std::string_view key) { return file.isSealed ? header.Value(key) : std::string_view(); };
    const std::string_view named = value(qv::SortaKey::RegisterFile); // centres name none
    // An empty name is handed on as no name at all, not as a register file with an empty name.
    const auto wish = qv::FindRegister(path, named.empty() ? std::nullopt : std::optional(named),
                                       value(qv::SortaKey::Office), chooseCodeSet);
    if (!wish)
        return qv::StoppedByUser();
    return CGCodeRegister::Load(
        wish->registerFile,
        {wish->officeIndex, std::string(value(qv::SortaKey::Configuration)), path, wish->officeName}, host);
}

// How much of the header is used depends on the file. Any file gives the scale and the place, a
// Pqv file also the configuration lines, and only a sealed one the data of the centre, the
// decisions, the addresses and the rights. Each early return ends one of these stages, so a new
// field must be put after the return that protects it.
JobData JobOfHeader(const SortaFile& file, int registerVersion)
{
    const qv::SortaHeader& header = file.header;
    JobData job;
    if (const auto* scale = header.Find(qv::SortaKey::Scale))
        job.mapScale = ScaleBitFromText(scale->value);
    qv::TakePlace(job, header);
    if (file.kind != qv::SortaKind::Pqv)
        return job;
    // The lines are adapted to the version of the register, which must therefore be loaded before
    // this is called.
    for (const std::string_view line : header.configurations)
        job.optionLines.push_back(NormalizeFileOption(line, registerVersion));
    if (!file.isSealed)
        return job;
    qv::TakeCentreData(job, header);
    job.correctsStage = header.Number(qv::SortaKey::CorrectsStage, 0) != 0;
    job.lastDecision = header.Value(qv::SortaKey::LastDecision);
    job.centreSystem = header.Value(qv::SortaKey::CentreSystem);
    job.drawingsHandedIn = header.drawingsHandedIn;
    job.changedSince = header.changedSince;
    job.decisions = header.decisions;
    job.addresses = header.addresses;
    job.rightsLines = header.rightsLines;
    return job;
}

qv::ExchangeFormat FormatOf(qv::SortaKind kind)
{
    return kind == qv::SortaKind::Pqv ? qv::PqvFormat : qv::StqFormat;
}

// --- Importing

// Its objects are those of the job, and the job has got an update since.
bool IsOfOlderMap(const SortaFile& file, const JobData& job)
{
    JobData sent;
    qv::TakeCentreData(sent, file.header);
    // Equal times do not make the file older. A job whose service address is empty gets no
    // updates, and the answer for it is no.
    return file.ComesFromJobOfCentre() && !job.serviceAddress.empty() && sent.lastUpdate < job.lastUpdate;
}

// `job` is as the file leaves it: one of another delivery has ended its updates.
qv::ImportPolicy PolicyForImport(const SortaFile& file, const JobData& job)
{
    // A sealed file of the whole job brings the rights of the centre with it.
    const bool hasOwnRights = file.isSealed && !file.header.Value(qv::SortaKey::ServiceAddress).empty() &&
                              file.header.Find(qv::SortaKey::IsUpdate);
    // For the rights the mere presence of the update option counts, not its value: ImportSorta has
    // already sent sealed updates to ImportUpdate, so with a service address the value here is 0.
    qv::ImportPolicy policy{.road = file.ComesFromJobOfCentre() ? qv::ImportRoad::Colleague : qv::ImportRoad::Plain,
                            .format = FormatOf(file.kind),
                            .addMode = {file.kind != qv::SortaKind::Pqv, true},
                            .checksRights = !hasOwnRights,
                            .givenUpInSource = file.header.decisions,
                            .isOfOlderMap = IsOfOlderMap(file, job)};
    // The list of the source's objects is used only if the seal vouches for it; otherwise the
    // policy keeps its default.
    if (file.isSealed)
        policy.objectsOfSource = file.header.objectsOfSource;
    return policy;
}

// Objects of another delivery would make later updates of the job impossible.
CQvError CheckOrigin(const SortaFile& file, JobData& job, qv::OperationHost& host)
{
    if (!file.ComesFromJobOfCentre())
        return {};
    // Another job number is refused outright. The same job with another material code may go on,
    // but only at the price of the later updates.
    if (file.header.Value(qv::SortaKey::JobNumber) != job.jobIdentifier)
        return qv::HeaderError(
            "Plik importu pochodzi z innej pracy geodezyjnej niż bieżąca. Pliku nie można zaimportować."_pl);
    // A job without a service address has no updates to lose, so there is nothing to ask.
    if (job.serviceAddress.empty() || file.header.Number(qv::SortaKey::MaterialCode, 0) == job.materialCode)
        return {};
    constexpr const char* question =
        "Plik importu zawiera obiekty wyeksportowane z ODGiK w ramach innego materiału niż bieżący.\n"
        "Zaimportowanie danych z tego pliku uniemożliwi użycie funkcji 'Aktualizacja mapy danymi z ODGiK'.\n"
        "Kontynuować?"_pl;
    if (host.Ask(question, qv::Choices::YesNo, qv::Answer::No) != qv::Answer::Yes)
        return qv::StoppedByUser();
    // Changes only the caller's copy. The database learns of it through SetJob in the transaction,
    // so a reading that fails later leaves the updates possible.
    job.serviceAddress.clear();
    return {};
}

qv::Result<JobData> JobAfterPlainImport(const SortaFile& file, const CGDatabase& database, qv::OperationHost& host)
{
    const qv::SortaHeader& header = file.header;
    JobData job = database.GetJob();
    if (CQvError error = CheckSystem(header, database.GetRegister()); error.IsError())
        return error;
    // Without header options there is no coordinate system to compare and nothing to add, so the
    // job stays as it is.
    if (header.options.empty())
        return job;
    const int office = database.GetRegister().GetOffice();
    const std::string_view ucs = header.Value(qv::SortaKey::Ucs);
    JobData ofFile;
    // A job without a coordinate system takes that of the file, provided that the office allows
    // it. A job that has one accepts only the same name, apart from upper and lower case.
    if (job.ucs.GetName().empty()) {
        const auto allowed = GetAllowedUcs(ucs, office);
        if (!allowed)
            return UcsError(header);
        ofFile.ucs = *allowed;
    } else if (!qv::EqualNoCase(ucs, job.ucs.GetName())) {
        return UcsError(header);
    }
    // Comes after the checks that can refuse the file, so that the user is not asked about one
    // that cannot be imported anyway.
    if (CQvError error = CheckOrigin(file, job, host); error.IsError())
        return error;
    qv::TakePlace(ofFile, header);
    // Addresses from an unsealed file are not taken over.
    if (file.isSealed) {
        ofFile.addresses = header.addresses;
        DropForeignAddresses(ofFile, office);
    }
    return qv::JobAfterImport(std::move(job), ofFile);
}

// --- Updating

qv::Result<JobData> JobAfterUpdate(const SortaFile& file, const CGDatabase& database)
{
    const qv::SortaHeader& header = file.header;
    JobData job = database.GetJob();
    if (CQvError error = CheckSystem(header, database.GetRegister()); error.IsError())
        return error;
    // Stricter than a plain import: a job without a coordinate system does not take over that of
    // the update.
    if (!qv::EqualNoCase(header.Value(qv::SortaKey::Ucs), job.ucs.GetName()))
        return UcsError(header);
    JobData sent;
    qv::TakeCentreData(sent, header);
    if (sent.jobIdentifier != job.jobIdentifier)
        return qv::HeaderError("Niezgodny identyfikator pracy geodezyjnej pliku aktualizacji."_pl);
    if (sent.materialCode != job.materialCode)
        return qv::HeaderError("Niezgodny kod materiału pliku aktualizacji."_pl);
    // Each update must have been exported after the one before. The first one leaves its export
    // time in lastUpdate, so the same file read again compares equal times and is refused. A job
    // without a possible time there accepts any.
    if (IsPossibleTime(job.lastUpdate) && !(job.lastUpdate < sent.lastExport))
        return qv::HeaderError("Plik aktualizacji jest już nieaktualny."_pl);
    job.lastUpdate = sent.lastExport;
    // Tells a file that sends no addresses from one that sends an empty list: the former leaves
    // those of the job, the latter clears them.
    if (header.hasAddresses) {
        job.addresses = header.addresses;
        DropForeignAddresses(job, database.GetRegister().GetOffice());
    }
    return job;
}

// All of it or nothing.
qv::Result<qv::ReadingReport> ImportUpdate(CGDatabase& database, const SortaFile& file, qv::OperationHost& host,
                                           qv::ReadingLog& log)
{
    qv::Result<JobData> job = JobAfterUpdate(file, database);
    if (job.IsError())
        return job.error.SetErrFileAndLine();
    CGDatabase::Transaction transaction(database);
    // Set before reading, since FitToAddresses takes the new addresses from the database's job
    // later on.
    database.SetJob(std::move(job.value));
    Outcome outcome = ReadInto(database, file, {.road = qv::ImportRoad::Centre, .format = qv::PqvFormat}, host, log);
    if (outcome.error.IsError())
        return outcome.error.SetErrFileAndLine();
    // Stands between reading and settling: the new versions are in already, and SettleReceived can
    // still bring back points that the received objects need.
    const qv::Result<std::size_t> erased = qv::EraseDeletedObjects(database, file.header.deleted, log);
    if (erased.IsError())
        return erased.error;
    SettleReceived(database, outcome);
    std::vector<OBJHANDLE>& changed = outcome.report.changed;
    if (file.header.hasAddresses) {
        const auto poorer = qv::FitToAddresses(database);
        if (poorer.IsError())
            return poorer.error;
        changed.insert(changed.end(), poorer.value.begin(), poorer.value.end());
    }
    // One object may have got here by several ways, such as restoring and fitting to the
    // addresses. Only neighbours are compared by unique, so the list must be sorted first. Objects
    // that are no longer live are then dropped, as the report could not show them.
    std::ranges::sort(changed);
    changed.erase(std::ranges::unique(changed).begin(), changed.end());
    std::erase_if(changed, [&](OBJHANDLE object) { return !database.GetLiveObject(object); });
    transaction.Commit();
    outcome.report.closing = qv::FormatInserts(qv::CoreText(1318), outcome.report.loaded, outcome.report.found,
                                               erased.value, file.header.hasAddresses ? qv::CoreText(1320) : "");
    return std::move(outcome.report);
}

} // namespace

qv::OpenedJob qv::ReadSortaJob(const std::filesystem::path& path, SortaKind kind, const DatabaseSettings& settings,
                               const CodeSetChooser& chooseCodeSet, OperationHost& host, ReadingLog& log)
{
    const auto fail = [](CQvError error) {
        return OpenedJob{nullptr, nullptr, false, std::move(error.SetErrFileAndLine()), {}};
    };
    SortaFile file;
    file.kind = kind;
    if (CQvError error = WaitForDisk(host, 0, [&] { return ReadFile(file, path); }); error.IsError())
        return fail(std::move(error));
    // No question here, unlike in ImportSorta: a whole job is not opened from a Pqv file without a
    // valid seal.
    if (kind == SortaKind::Pqv && !file.isSealed)
        return fail(CQvError(CoreText(1325)));
    if (CQvError error = ParseHeader(file); error.IsError())
        return fail(std::move(error));
    if (file.IsUpdate())
        return fail(qv::HeaderError("Plik aktualizacji można tylko importować."_pl));

    // The database is built on the register that this holds, so both are handed over together and
    // the register must live as long as the database.
    OpenedJob job;
    auto codeRegister = LoadRegister(file, path, chooseCodeSet, host);
    if (codeRegister.IsError())
        return fail(std::move(codeRegister.error));
    job.codeRegister = std::move(codeRegister.value);
    if (CQvError error = CheckSystem(file.header, *job.codeRegister); error.IsError())
        return fail(std::move(error));
    // Needs the loaded register: its version adapts the configuration lines, and its office
    // decides below on the coordinate system, the stamp and the addresses.
    JobData data = JobOfHeader(file, job.codeRegister->GetVersion());
    const auto ucs = GetAllowedUcs(file.header.Value(SortaKey::Ucs), job.codeRegister->GetOffice());
    // A system that is not allowed is an error only if the file has header options. A file without
    // any opens with an empty one.
    if (!ucs && !file.header.options.empty())
        return fail(UcsError(file.header));
    data.ucs = ucs.value_or(CQvUcs());
    if (data.printStamp.empty())
        data.printStamp = UsualPrintStamp(job.codeRegister->GetOffice());
    // Done while no database stands on the register yet.
    if (CQvError error = job.codeRegister->SetMapScale(data.mapScale, settings.pointNameHeight); error.IsError())
        return fail(std::move(error));

    DropForeignAddresses(data, job.codeRegister->GetOffice());
    job.database = std::make_unique<CGDatabase>(*job.codeRegister, settings);
    if (CQvError error = job.database->Load(data, {}); error.IsError())
        return fail(std::move(error));
    // Needs no transaction: if this fails, the new database is thrown away together with `job`.
    Outcome outcome = ReadInto(*job.database, file, {.road = ImportRoad::NewJob, .format = FormatOf(kind)}, host, log);
    if (outcome.error.IsError())
        return fail(std::move(outcome.error));
    // The register gets these rights only after the objects have been read.
    ApplyCodeRights(*job.codeRegister, data.rightsLines);
    job.complete = outcome.isComplete;
    job.report = std::move(outcome.report);
    return job;
}

qv::Result<qv::ReadingReport> qv::ImportSorta(CGDatabase& database, const std::filesystem::path& path, SortaKind kind,
                                              OperationHost& host, ReadingLog& log)
{
    SortaFile file;
    file.kind = kind;
    if (CQvError error = WaitForDisk(host, 0, [&] { return ReadFile(file, path); }); error.IsError())
        return error;
    // If the user goes on, the file still counts as unsealed, so it is read without the checks and
    // data that rest on the seal.
    if (kind == SortaKind::Pqv && !file.isSealed &&
        host.Ask(CoreText(1325) + std::string("\nKontynuować?"_pl), Choices::YesNo, Answer::No) != Answer::Yes)
        return StoppedByUser();
    if (CQvError error = ParseHeader(file); error.IsError())
        return error.SetErrFileAndLine();
    // An update without a valid seal is refused even if the user has just agreed to go on.
    if (file.IsUpdate())
        return file.isSealed ? ImportUpdate(database, file, host, log)
                             : qv::HeaderError("Brak lub niepoprawna suma kontrolna CRC w pliku aktualizacji."_pl);
    // Made before the transaction opens, as it may ask the user and works on a copy of the job.
    Result<JobData> job = JobAfterPlainImport(file, database, host);
    if (job.IsError())
        return job.error.SetErrFileAndLine();

    CGDatabase::Transaction transaction(database);
    database.SetJob(std::move(job.value));
    // The policy must see the job as just set: CheckOrigin may have cleared its service address,
    // and then the file no longer counts as one of an older map.
    Outcome outcome = ReadInto(database, file, PolicyForImport(file, database.GetJob()), host, log);
    if (outcome.error.IsError())
        return outcome.error.SetErrFileAndLine();
    SettleReceived(database, outcome);
    transaction.Commit();
    return std::move(outcome.report);
}
