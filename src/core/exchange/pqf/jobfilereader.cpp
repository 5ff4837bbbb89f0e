/*
 * Turns the bytes of a job file into a register, a database and a report of what was lost. Read
 * sets the order, since later steps use what earlier ones made: the office of the register decides
 * the coordinate system, and objects are decoded with the register, the names and the texts of the
 * database. Damage mostly goes to Keep, which logs it and lets reading go on; a returned error
 * gives up the job. Tables note where they lie as they are read, and CheckTables compares these
 * places at the end.
 */
#include "core/attributes/dictionaries.h"
#include "core/database/jobbinding.h"
#include "core/database/scalenames.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/pqf/drawingrecord.h"
#include "core/exchange/pqf/jobfile.h"
#include "core/exchange/pqf/jobheader.h"
#include "core/exchange/pqf/jobtexts.h"
#include "core/exchange/pqf/objectrecord.h"
#include "core/exchange/pqf/rasterrecord.h"
#include "core/exchange/pqf/recordfinder.h"
#include "core/exchange/pqf/renumbering.h"
#include "core/exchange/registersearch.h"
#include "core/operationhost.h"
#include "core/register/offices.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/base/startaside.h"
#include "qvcommon/files/fileblocks.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <span>
#include <unordered_map>
#include <utility>

namespace {

JobData JobOfHeader(const qv::JobHeader& header)
{
    JobData job;
    // Zero stands for a text that is no known scale. The job then keeps the scale it starts with.
    if (const int scale = ScaleBitFromText(header.scale); scale != 0)
        job.mapScale = scale;
    job.cadastralUnit = header.cadastralUnit;
    job.cadastralPrecinct = header.cadastralPrecinct;
    job.cadastralSheet = header.cadastralSheet;
    job.jobIdentifier = header.jobIdentifier;
    job.serviceAddress = header.serviceAddress;
    job.materialCode = header.materialCode;
    job.stage = header.stage;
    job.state = header.state;
    job.lastExport = CQvDateTime(header.lastExport);
    job.lastUpdate = CQvDateTime(header.lastUpdate);
    job.lastSubmission = CQvDateTime(header.lastSubmission);
    // The file does not keep this mark; a job that knows its centre took its data from there.
    job.takesUpdates = !header.serviceAddress.empty();
    job.printStamp = header.printStamp;
    job.view = {{}, header.viewNorth, header.viewEast, header.zoom};
    return job;
}

// Needs the loaded register: options are brought to its version, and streets are added for its
// office.
void TakeTexts(JobData& job, const qv::JobTexts& texts, const CGCodeRegister& codeRegister)
{
    job.rightsLines = texts.rightsLines;
    job.correctsStage = texts.correctsStage;
    job.lastDecision = texts.lastDecision;
    job.centreSystem = texts.centreSystem;
    job.changedSince = texts.changedSince;
    job.drawingsHandedIn = texts.drawingsHandedIn;
    job.decisions = texts.decisions;
    for (const std::string& line : texts.optionLines)
        job.optionLines.push_back(NormalizeFileOption(line, codeRegister.GetVersion()));
    // Streets are added one by one with their city, so a city without streets leaves nothing
    // behind.
    for (const CCityStreetsDictionary& city : texts.addresses)
        for (const std::string& street : city.streets)
            AddCityStreet(job, codeRegister.GetOffice(), city.city, city.secondText, street);
}

// What is wrong with single objects. Thousands may fail for one reason, such as a code that the register lacks.
class ObjectFaults
{
public:
    void Add(const CQvError& error)
    {
        // The size is the place that a new entry is about to take. A known message keeps its old
        // place. Errors are told apart by the message alone, and the explanation and code of the
        // first one stand for all.
        const auto [known, isNew] = indexes_.try_emplace(error.GetMessage(), faults_.size());
        if (isNew)
            faults_.emplace_back(error, 0);
        ++faults_[known->second].second;
    }
    // One error for each reason, in the order of the file.
    std::vector<CQvError> List() const
    {
        std::vector<CQvError> errors;
        // Three objects with one message and one with another give two errors, with the counts 3
        // and 1.
        for (const auto& [error, count] : faults_)
            errors.emplace_back(qv::Format("%s Odrzucone obiekty: %i."_pl, error.GetMessage(), count),
                                error.GetExplanation(), error.GetCode());
        return errors;
    }

private:
    // The vector keeps the order of the file; the map only finds the place of a message in it.
    std::vector<std::pair<CQvError, std::size_t>> faults_;
    std::unordered_map<std::string, std::size_t> indexes_;
};

// A record whose code the register lacks, and its place among the objects.
struct StrayRecord
{
    std::size_t index;
    // Still the bytes of the file, so that the record can be read a second time with another code.
    qv::ByteReader record;
    // Told only when no other code is found for the record.
    CQvError error;
};

// Keeps a view of the file and references to the path, the host and the log, so all four have to
// outlive it. Read is called once, and Take after it, when it gave no error.
class JobFileReader
{
public:
    JobFileReader(std::string_view file, const std::filesystem::path& path, qv::OperationHost& host,
                  qv::ReadingLog& log)
        : file_(file), path_(path), host_(host), log_(log)
    {
    }

    // An error leaves nothing to open. Whatever else is wrong with the file, the job holds what could be read.
    CQvError Read(const DatabaseSettings& settings, const qv::CodeSetChooser& chooseCodeSet);
    qv::OpenedJob Take() { return std::move(job_); }

private:
    // The reader reaches to the end of the file, not of the table: for most tables the end is
    // known only after reading.
    qv::ByteReader At(const qv::TablePlace& place) const
    {
        qv::ByteReader bytes(file_);
        bytes.Seek(place.offset);
        return bytes;
    }
    CQvError LoadRegister(const qv::JobTexts& texts, const DatabaseSettings& settings,
                          const qv::CodeSetChooser& chooseCodeSet, int mapScale);
    qv::JobTexts ReadTexts();
    CQvUcs FindUcs();
    CQvError ReadRasters(std::vector<RASTERSTC>& rasters);
    qv::ReadNames ReadNames();
    void NoteRecords(const qv::RecordFinder& records);
    CQvError ReadObjects(const qv::ReadNames& names);
    void ReadObjects(const qv::ReadNames& names, const qv::ProgressFunction& progress);
    std::vector<CQvError> ReadFormerVersions(const std::vector<std::vector<StrayRecord>>& strays,
                                             const qv::ReadNames& names);
    void ReadPlacesOfWork(const std::vector<std::vector<StrayRecord>>& points, const qv::ReadNames& names);
    CQvError BindObjects(JobData job);
    void TellOfLostWork(const std::vector<std::vector<std::string>>& objects);
    void ReadDrawing(const qv::ReadNames& names);
    void Keep(const CQvError& error);
    void NoteTable(std::size_t begin, std::size_t end) { tables_.emplace_back(begin, end); }
    void CheckTables();

    std::string_view file_;
    const std::filesystem::path& path_;
    qv::OperationHost& host_;
    qv::ReadingLog& log_;
    qv::JobHeader header_;
    qv::OpenedJob job_;
    std::vector<MapObject> objects_; // until the database takes them
    // The elements of the drawing begin here when the header names no place for them.
    std::uint32_t endOfObjects_ = 0;
    std::size_t lostObjects_ = 0; // behind the first damaged record, where no other can be found
    std::vector<std::pair<std::size_t, std::size_t>> tables_; // where each begins and ends
};

// The first failure is the one that the user sees at once; all are in the log.
void JobFileReader::Keep(const CQvError& error)
{
    log_.Add(error);
    if (!job_.error.IsError())
        job_.error = error;
}

// The tables lie one behind the other and fill the file. A wrong number or place in the header could otherwise pass for
// a job that has fewer objects, names or relations.
void JobFileReader::CheckTables()
{
    constexpr int firstWithoutGaps = 7; // of older files nobody knows what else they hold
    if (header_.version < firstWithoutGaps)
        return;
    // Tables are noted in the order of reading, which need not be their order in the file.
    std::ranges::sort(tables_);
    std::size_t end = std::min(header_.length, tables_.empty() ? 0 : tables_.front().first);
    // exchange gives the end of the table before and keeps that of this one. Tables from 100 to
    // 250 and from 250 to 400 join; one from 260 would leave a gap, one from 240 an overlap.
    const bool isWhole = std::ranges::all_of(
        tables_, [&end](const auto& table) { return std::exchange(end, table.second) == table.first; });
    // The last table has to end with the file, so bytes cut off or added there show as well.
    if (!isWhole || end != file_.size())
        Keep(qv::DamagedFile("Uszkodzony nagłówek pliku: tablice danych nie są kompletne."_pl));
}

CQvError JobFileReader::LoadRegister(const qv::JobTexts& texts, const DatabaseSettings& settings,
                                     const qv::CodeSetChooser& chooseCodeSet, int mapScale)
{
    // No answer means that the user gave up the choice, and without a register no object can be
    // read.
    const auto wish = qv::FindRegister(path_, texts.registerFile, texts.office, chooseCodeSet);
    if (!wish)
        return qv::StoppedByUser();
    auto loaded = CGCodeRegister::Load(wish->registerFile,
                                       {wish->officeIndex, texts.configuration, path_, wish->officeName}, host_);
    if (loaded.IsError())
        return loaded.error.SetErrFileAndLine();
    // Kept in the job before anything else is read, since the database and the record readers work
    // with this very register.
    job_.codeRegister = std::move(loaded.value);
    return job_.codeRegister->SetMapScale(mapScale, settings.pointNameHeight).SetErrFileAndLine();
}

qv::JobTexts JobFileReader::ReadTexts()
{
    qv::ByteReader bytes = At(header_.jobTexts);
    qv::JobTexts texts = qv::ReadJobTexts(bytes, header_.jobTexts.count);
    // Damaged texts are reported, yet what was read of them is still used. An empty table takes no
    // room in the file and is not noted.
    if (!bytes.IsValid())
        Keep(qv::DamagedFile());
    else if (header_.jobTexts.count > 0)
        NoteTable(header_.jobTexts.offset, bytes.Position());
    return texts;
}

CQvUcs JobFileReader::FindUcs()
{
    const int office = job_.codeRegister->GetOffice();
    // The system has to be one that the office of the register may use. Otherwise the fault is
    // kept, and reading goes on with an unset system.
    const auto ucs = GetAllowedUcs(header_.ucs, office);
    if (!ucs) {
        std::string message("Błędny lub nieobsługiwany układ współrzędnych!"_pl);
        // The user has just chosen the centre, perhaps not the one that the job is from.
        if (office != 0 && !CQvUcs::GetQvUcs(header_.ucs).IsError())
            message += qv::Format("\nRobota jest w układzie '%s', którego nie używa ośrodek '%s'."_pl, header_.ucs,
                                  qv::GetOffice(office).name);
        Keep(CQvError(message, {}, qv::ErrorCoordinateSystem).SetErrFileAndLine());
    }
    return ucs.value_or(CQvUcs());
}

// What cannot be unpacked is no picture any more. One of another size than its record tells may still be of use.
CQvError JobFileReader::ReadRasters(std::vector<RASTERSTC>& rasters)
{
    if (header_.rasters.count == 0 || header_.rasters.offset == 0)
        return {};
    qv::ByteReader bytes = At(header_.rasters);
    auto read = qv::ReadRasters(bytes, header_.rasters.count);
    if (read.IsError())
        Keep(read.error);
    NoteTable(header_.rasters.offset, bytes.Position());
    rasters = std::move(read.value);
    // Has to come before the check, which looks into each picture and stores its fault under the
    // same index.
    std::erase_if(rasters, [](const RASTERSTC& raster) { return !raster.picture; });
    host_.BeginStep("Raster...");
    std::vector<int> faults(rasters.size());
    // One picture to a block, and each block writes its own entry of `faults`, so the threads need
    // no lock.
    const bool finished = qv::ForBlocks(
        rasters.size(), 1, [&](std::size_t i, std::size_t) { faults[i] = qv::FindPackingFault(*rasters[i].picture); },
        [this](double percent) { return host_.Progress(percent); });
    for (std::size_t i = 0; i < faults.size(); ++i) {
        if (faults[i] == 0)
            continue;
        log_.Add(CQvError(qv::Format("Błąd biblioteki ZLib (%i). Raster %i z %i."_pl, faults[i], i + 1, rasters.size()),
                          {}, qv::ErrorPacking));
        if (faults[i] != qv::PictureOfOtherSize)
            rasters[i].picture = nullptr;
    }
    std::erase_if(rasters, [](const RASTERSTC& raster) { return !raster.picture; });
    // After a stop, pictures that were not looked at still have the fault 0 and stay. That does no
    // harm, as the caller then gives up the job.
    return finished ? CQvError() : qv::StoppedByUser();
}

qv::ReadNames JobFileReader::ReadNames()
{
    // The names go into the texts of the database, so the database has to exist by now.
    qv::ReadNames names(At(header_.names), header_.names.count, job_.database->Texts());
    if (names.Count() < header_.names.count)
        Keep(qv::DamagedFile());
    else if (names.Count() > 0)
        NoteTable(header_.names.offset, header_.names.offset + names.Count() * qv::NameTable::EntrySize);
    return names;
}

void JobFileReader::NoteRecords(const qv::RecordFinder& records)
{
    endOfObjects_ = static_cast<std::uint32_t>(records.End());
    if (records.Found() > 0)
        NoteTable(header_.objects.offset, records.End());
    // With 1000 objects in the header and 990 found, 10 are lost.
    lostObjects_ = header_.objects.count - records.Found();
    if (lostObjects_ > 0)
        Keep(qv::DamagedFile(qv::Format("Błędny lub uszkodzony plik! Nieodczytane obiekty: %i."_pl, lostObjects_)));
}

// Beside the window, which would stand still between two blocks of a county.
CQvError JobFileReader::ReadObjects(const qv::ReadNames& names)
{
    host_.BeginStep("Czytanie obiektów..."_pl);
    // The work and the host meet in two atomics only: the work stores its percentage and reads
    // whether to go on, and the second function of RunAside alone talks to the host.
    std::atomic<double> done = 0;
    std::atomic<bool> isWanted = host_.Progress(0);
    const auto progress = [&](double percent) {
        done = percent;
        return isWanted.load();
    };
    qv::RunAside([&] { ReadObjects(names, progress); }, [&] { return isWanted = host_.Progress(done); });
    return isWanted ? CQvError() : qv::StoppedByUser();
}

void JobFileReader::ReadObjects(const qv::ReadNames& names, const qv::ProgressFunction& progress)
{
    std::vector<MapObject>& objects = objects_;
    constexpr std::size_t blockSize = qv::RecordFinder::BlockSize;
    qv::RecordFinder records(At(header_.objects), header_.objects.count, header_.version);
    // Records have no fixed length, so their beginnings have to be searched for. That runs beside
    // the decoding, and a block waits only until its own records are found.
    std::future<void> search = qv::StartAside([&records] { records.Run(); });
    // An upper bound, as the search has just begun. The room is taken now because threads write
    // into the slots and the vector must not move; it is cut to the true number later.
    objects.resize(records.Most());
    // A list for each block, so that threads share none and the order of the file is kept. Two and
    // a half blocks give 3 lists; two full ones also give 3, the last of them empty.
    std::vector<std::vector<CQvError>> errors(objects.size() / blockSize + 1);
    std::vector<qv::UnknownCounts> unknown(errors.size());
    std::vector<std::vector<std::string>> lostWork(errors.size());
    std::vector<std::vector<StrayRecord>> strays(errors.size()), points(errors.size());
    std::atomic<std::size_t> nameless = 0;
    const bool finished = qv::ForBlocks(
        objects.size(), blockSize,
        [&](std::size_t first, std::size_t) {
            // A reader for each block, since it gathers counts and lost work while it reads.
            qv::ObjectRecordReader reader(header_.version, names, *job_.codeRegister, job_.database->Texts());
            qv::ByteReader bytes = records.WaitFor(first / blockSize);
            for (std::size_t i = first; bytes.Left() > 0; ++i) {
                // The record is cut out by its measured length, so a fault inside it does not
                // shift the next one.
                const qv::ByteReader record = bytes.ReadBlock(qv::MeasureObjectRecord(bytes, header_.version));
                qv::Result<MapObject> object = reader.Read(record);
                // A point without a known code may still be the end of a line, so its record is
                // kept for ReadPlacesOfWork. If it is a former version too, it goes into both
                // lists.
                if (object.IsError() && !object.value.code && object.value.handle.Kind() == ObjectKind::Point)
                    points[first / blockSize].push_back({i, record, {}});
                // Not yet counted as a fault: ReadFormerVersions may find another code for it.
                if (object.IsError() && !object.value.code && object.value.flags.Has(ObjectFlag::Original))
                    strays[first / blockSize].push_back({i, record, std::move(object.error)});
                else if (object.IsError())
                    errors[first / blockSize].push_back(std::move(object.error));
                // A failed object keeps its slot too. Later steps find it there by index and see
                // by the empty code that it failed.
                objects[i] = std::move(object.value);
            }
            unknown[first / blockSize] = reader.TakeUnknown();
            lostWork[first / blockSize] = reader.TakeLostWork();
            nameless += reader.CountNameless();
        },
        progress);
    // The search works on the local `records`, so it has to end before this function does, also
    // after a stop. Only then are the number and the end of the records final.
    search.get();
    if (!finished)
        return;
    NoteRecords(records);
    objects.resize(records.Found());
    // A list more, behind those of the blocks, for former versions that stay unreadable.
    errors.push_back(ReadFormerVersions(strays, names));

    // As the user counts them: a changed object and its former version are one.
    const auto countObjects = [&objects] {
        std::atomic<std::size_t> count = 0;
        qv::ForBlocks(objects.size(), blockSize, [&](std::size_t first, std::size_t last) {
            count += static_cast<std::size_t>(
                std::ranges::count_if(std::span(objects).subspan(first, last - first), [](const MapObject& object) {
                    return !object.IsVertexPoint() && !object.flags.Has(ObjectFlag::Original);
                }));
        });
        return count.load();
    };
    ObjectFaults faults;
    for (const std::vector<CQvError>& ofBlock : errors)
        for (const CQvError& error : ofBlock)
            faults.Add(error);
    // Counted before damaged objects go and places are added, so that the user sees what the file
    // held: with 10 lost and 990 read, 1000.
    job_.report.found = countObjects() + lostObjects_;
    // Has to come before the renumbering, since it matches vertices with points by the numbers of
    // the file.
    ReadPlacesOfWork(points, names);
    for (const MapObject& leftOut : qv::RenumberObjects(objects))
        faults.Add(qv::DamagedObject(leftOut, "Uszkodzony obiekt."_pl));
    job_.report.loaded = countObjects();
    // Goes before the other faults, because Keep shows the first error that it gets.
    TellOfLostWork(lostWork);
    for (const CQvError& error : faults.List())
        Keep(error);
    if (nameless > 0)
        Keep(qv::DamagedFile(qv::Format("Błędny lub uszkodzony plik! Wartości bez nazwy: %i."_pl, nameless.load())));
    qv::UnknownCounts all;
    for (const qv::UnknownCounts& ofBlock : unknown)
        qv::AddCounts(all, ofBlock);
    job_.report.unknown = qv::DescribeUnknown(all);
}

// The surveyor gave these objects a code that the set knows. Without its former version, in the code of today, nobody
// could tell later what else he changed.
std::vector<CQvError> JobFileReader::ReadFormerVersions(const std::vector<std::vector<StrayRecord>>& strays,
                                                        const qv::ReadNames& names)
{
    // From the handle of each former version to the code of the object that replaced it; null
    // until one is found.
    std::unordered_map<OBJHANDLE, const CODESTC*> codes;
    for (const std::vector<StrayRecord>& ofBlock : strays)
        for (const StrayRecord& stray : ofBlock)
            codes.emplace(objects_[stray.index].handle, nullptr);
    if (codes.empty())
        return {};
    // If object 12 has the code B and names 7 as its former version, the record of 7 is read again
    // as B. The test of `original` passes over objects that never had a former version.
    for (const MapObject& object : objects_)
        if (const auto former = codes.find(object.original); object.original && former != codes.end())
            former->second = object.code;
    std::vector<CQvError> errors;
    qv::ObjectRecordReader reader(header_.version, names, *job_.codeRegister, job_.database->Texts());
    for (const std::vector<StrayRecord>& ofBlock : strays)
        for (const StrayRecord& stray : ofBlock) {
            MapObject& object = objects_[stray.index];
            const CODESTC* code = codes[object.handle];
            // No code is found when no object names this version, or when that object failed
            // itself. The first error is told then.
            qv::Result<MapObject> read = code ? reader.Read(stray.record, code) : stray.error;
            if (read.IsError())
                errors.push_back(std::move(read.error));
            else
                object = std::move(read.value);
        }
    return errors;
}

// A cable that the surveyor drew to a pole stays where it ends, though the set lacks the code of the pole. It gets a
// point of its own: lines of the centre have to go, and come again with the new pole.
void JobFileReader::ReadPlacesOfWork(const std::vector<std::vector<StrayRecord>>& points, const qv::ReadNames& names)
{
    std::unordered_map<std::uint32_t, const StrayRecord*> missing;
    for (const std::vector<StrayRecord>& ofBlock : points)
        for (const StrayRecord& point : ofBlock)
            if (const MapObject& object = objects_[point.index]; !object.code)
                missing.emplace(object.handle.Index(), &point);
    if (missing.empty())
        return;
    // New points go behind the highest number in use, so with 40 as the highest the first one gets
    // 41.
    std::uint32_t next = 0;
    for (const MapObject& object : objects_)
        if (object.handle.Kind() == ObjectKind::Point)
            next = std::max(next, object.handle.Index() + 1);
    qv::ObjectRecordReader reader(header_.version, names, *job_.codeRegister, job_.database->Texts());
    std::unordered_map<std::uint32_t, MapObject> places;
    const auto findPlace = [&](std::uint32_t point, const CODESTC& user) {
        // One place for each missing point: two lines that end at the same pole share it. A
        // failure stays as an empty object, so the record is not tried again.
        const auto [place, isNew] = places.try_emplace(point);
        // The line that asks first decides the code of the shared place.
        const CODESTC* plain = isNew ? job_.codeRegister->GetVertexPointCode(user) : nullptr;
        const MapObject read = plain ? reader.Read(missing.at(point)->record, plain).value : MapObject();
        if (!read.position.IsNull()) {
            // Only the position is taken over. The other values belong to the object that the
            // register does not know.
            place->second = MapObject(*plain, read.position);
            place->second.handle = {ObjectKind::Point, next++};
        }
        return place->second.handle;
    };
    constexpr ObjectFlags ofSurveyor =
        ObjectFlag::Entered | ObjectFlag::Changed | ObjectFlag::ChangedExported | ObjectFlag::Original;
    const auto isMissing = [&missing](const VERTSTC& vertex) { return missing.contains(vertex.point); };
    // Tested first, so that only objects with such a vertex are edited. Those without these flags
    // are passed over.
    for (MapObject& object : objects_)
        if (object.code && object.flags.HasAny(ofSurveyor) && std::ranges::any_of(object.Parts().Vertices(), isMissing))
            object.EditVertices([&](VERTSTC& vertex) {
                // Without a place the vertex keeps its number.
                if (const OBJHANDLE place = isMissing(vertex) ? findPlace(vertex.point, *object.code) : OBJHANDLE())
                    vertex.point = place.Index();
            });
    // Added only now, since a growing vector would move the objects that the loop above walks
    // through. Places without a code are the failures.
    for (auto& [point, place] : places)
        if (place.code)
            objects_.push_back(std::move(place));
}

// First of all, since the centre sends everything else again.
void JobFileReader::TellOfLostWork(const std::vector<std::vector<std::string>>& objects)
{
    constexpr std::size_t mostShown = 10;
    std::size_t count = 0;
    std::string shown;
    for (const std::vector<std::string>& ofBlock : objects)
        for (const std::string& object : ofBlock) {
            // Counts on after the tenth. With 12 objects the message names 10, then dots, and
            // gives the number 12, while the log names all.
            if (++count <= mostShown)
                shown += "\n" + object;
            log_.Add("Obiekt wprowadzony lub zmieniony w tej robocie, którego kodu zestaw nie zna: "_pl + object);
        }
    if (count > 0)
        Keep(CQvError(
            qv::Format("Zestaw kodów nie zna kodów obiektów wprowadzonych lub zmienionych w tej robocie (%i):"_pl,
                       count) +
                shown + (count > mostShown ? "\n..." : "") +
                "\n\nSą nadal w pliku. Otwórz go z poprzednim zestawem, zmień kody tych obiektów na takie, które zna "
                "nowy zestaw, i zapisz. Potem otwórz go z nowym zestawem, zapisz pod inną nazwą i zaktualizuj mapę."_pl,
            {}, qv::ErrorUnknownCode));
}

void JobFileReader::ReadDrawing(const qv::ReadNames& names)
{
    JobDrawing& drawing = job_.database->Drawing();
    const auto read = [&](const qv::TablePlace& place, auto readTable) {
        if (place.count == 0)
            return;
        // A new stream for each table, so damage in one does not keep the next from being read.
        // Only a table read to its end is noted.
        qv::JobReader stream(At(place), names, job_.database->Texts());
        readTable(stream, place.count, drawing);
        if (!stream.IsValid())
            Keep(qv::DamagedFile("Błędne dane prymitywu w pliku PQF!"_pl));
        else
            NoteTable(place.offset, stream.Bytes().Position());
    };
    host_.BeginStep("Czytanie prymitywów..."_pl);
    // Definitions first, since elements look up their patterns and blocks by name.
    read(header_.blocks, qv::ReadBlockDefs);
    read(header_.patterns, qv::ReadLinePatterns);
    read(header_.layers, qv::ReadLayers);
    qv::TablePlace elements = header_.primitives;
    // Without a place of their own the elements follow the objects, so the objects have to be read
    // before.
    if (elements.offset == 0)
        elements.offset = endOfObjects_;
    read(elements, [this](qv::JobReader& stream, std::size_t count, JobDrawing& target) {
        std::size_t leftOut = 0;
        qv::RunAside([&] { leftOut = qv::ReadElements(stream, count, header_.version, *job_.codeRegister, target); },
                     [this] { return host_.Progress(0); });
        if (leftOut > 0)
            log_.Add(qv::Format("Pominięte elementy rysunku bez położenia: %i."_pl, leftOut));
    });
}

// Takes seconds in the job of a county, and the window lives on meanwhile.
CQvError JobFileReader::BindObjects(JobData job)
{
    host_.BeginStep("Odtwarzanie powiązań obiektów..."_pl);
    CQvError error;
    // The job and the objects are moved away, so `objects_` is of no use afterwards.
    const bool isWanted = qv::RunAside([&] { error = job_.database->Load(std::move(job), std::move(objects_)); },
                                       [&] { return host_.Progress(0); });
    // A stop goes before an error that the load may have given.
    return isWanted ? error : qv::StoppedByUser();
}

CQvError JobFileReader::Read(const DatabaseSettings& settings, const qv::CodeSetChooser& chooseCodeSet)
{
    auto header = qv::ReadJobHeader(file_);
    if (header.IsError())
        return header.error;
    header_ = std::move(header.value);

    JobData job = JobOfHeader(header_);
    // Pictures come first of the tables: they need neither register nor names.
    if (CQvError stopped = ReadRasters(job.rasters); stopped.IsError())
        return stopped;
    const qv::JobTexts texts = ReadTexts();
    if (CQvError error = LoadRegister(texts, settings, chooseCodeSet, job.mapScale); error.IsError())
        return error;
    job.ucs = FindUcs();
    // A stamp from the file goes before the usual one of the office.
    if (job.printStamp.empty())
        job.printStamp = UsualPrintStamp(job_.codeRegister->GetOffice());
    TakeTexts(job, texts, *job_.codeRegister);
    // The rights are set before the database is made from the register and before objects are
    // read.
    ApplyCodeRights(*job_.codeRegister, job.rightsLines);

    job_.database = std::make_unique<CGDatabase>(*job_.codeRegister, settings);
    const qv::ReadNames names = ReadNames();
    if (CQvError stopped = ReadObjects(names); stopped.IsError())
        return stopped;
    ReadDrawing(names);
    if (CQvError error = BindObjects(std::move(job)); error.IsError())
        return error;
    CheckTables();
    // Whatever Keep was told makes the job incomplete, though Read itself gives no error.
    job_.complete = !job_.error.IsError();
    return {};
}

} // namespace

qv::OpenedJob qv::ReadJobFile(const std::filesystem::path& path, const DatabaseSettings& settings,
                              const CodeSetChooser& chooseCodeSet, OperationHost& host, ReadingLog& log)
{
    FileBytes file;
    CQvError error;
    if (!RunAside([&] { error = file.Read(path); }, [&host] { return host.Progress(0); }))
        error = StoppedByUser();
    // On the heap, so that it can be let go aside, before this function ends. It looks into
    // `file`, which therefore stands before it.
    auto reader = std::make_unique<JobFileReader>(file.View(), path, host, log);
    if (!error.IsError())
        error = reader->Read(settings, chooseCodeSet);
    if (!error.IsError())
        return reader->Take();
    // What was read of a county takes its time to go.
    const auto forget = [&] {
        // In this order, since the reader holds views of the bytes of the file.
        reader.reset();
        file = {};
    };
    RunAside(forget, [&host] { return host.Progress(0); });
    return {nullptr, nullptr, false, error.SetErrFileAndLine(), {}};
}
