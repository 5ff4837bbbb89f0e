/*
 * Packs a job into the pieces of one PQF file held in memory: a header, tables of rasters, names,
 * drawing parts and texts, then the objects and finally the drawing elements. JobPacker takes
 * everything except the objects from the database when it is built, then collects the names and
 * numbers of the objects, then packs. That order matters, because records refer to names and
 * objects by number and the header holds offsets known only at the end. PackJob works on the live
 * database and can be stopped through its host, while PrepareJob copies the objects and returns a
 * function that does the packing later.
 */
#include "core/database/handedindrawing.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/pqf/drawingrecord.h"
#include "core/exchange/pqf/jobfile.h"
#include "core/exchange/pqf/jobheader.h"
#include "core/exchange/pqf/jobtexts.h"
#include "core/exchange/pqf/objectrecord.h"
#include "core/exchange/pqf/rasterrecord.h"
#include "core/exchange/registersearch.h"
#include "core/operationhost.h"
#include "core/register/offices.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <optional>

namespace {

// Records per parallel task. The code below finds the slot of a task as first / blockSize, so the
// same size has to go to ForBlocks and to CountBlocks.
constexpr std::size_t blockSize = 5000;

std::size_t CountBlocks(std::size_t records)
{
    // Rounds up, so a last block that is only partly full gets its slot: 5000 records give 1
    // block, 5001 give 2 and none give 0.
    return (records + blockSize - 1) / blockSize;
}

qv::JobHeader HeaderOfJob(const JobData& job)
{
    qv::JobHeader header;
    header.ucs = job.ucs.GetName();
    header.scale = CQvScale::GetScaleDenomStr(static_cast<CQvBaseScale::QvScales>(job.mapScale));
    // East comes from Y and north from X, as X points north in the job's coordinates. Pairing them
    // the other way would swap the axes of the saved view.
    header.viewEast = job.view.originY;
    header.viewNorth = job.view.originX;
    header.zoom = job.view.zoom;
    // Descriptions may be cut; what binds the job to its centre must fit whole.
    header.cadastralUnit = job.cadastralUnit.substr(0, qv::JobHeader::LongestPlace);
    header.cadastralPrecinct = job.cadastralPrecinct.substr(0, qv::JobHeader::LongestPlace);
    header.cadastralSheet = job.cadastralSheet.substr(0, qv::JobHeader::LongestPlace);
    header.jobIdentifier = job.jobIdentifier;
    header.stage = job.stage;
    header.state = job.state;
    header.lastExport = job.lastExport.ToText();
    header.lastUpdate = job.lastUpdate.ToText();
    header.lastSubmission = job.lastSubmission.ToText();
    header.printStamp = job.printStamp.substr(0, qv::JobHeader::LongestStamp);
    header.serviceAddress = job.serviceAddress;
    header.materialCode = job.materialCode;
    return header;
}

qv::JobTexts TextsOfJob(const CGDatabase& database, const std::filesystem::path& path)
{
    const JobData& job = database.GetJob();
    const CGCodeRegister& codeRegister = database.GetRegister();
    qv::JobTexts texts;
    texts.rightsLines = job.rightsLines;
    texts.addresses = job.addresses;
    texts.optionLines = job.optionLines;
    texts.correctsStage = job.correctsStage;
    texts.lastDecision = job.lastDecision;
    texts.centreSystem = job.centreSystem;
    texts.changedSince = database.CollectChangedSince();
    texts.drawingsHandedIn = qv::CollectDrawingsHandedIn(database);
    texts.decisions = job.decisions;
    texts.registerFile = qv::RegisterAsNamed(codeRegister.GetRegisterFile(), path);
    texts.office = codeRegister.GetOfficeName();
    // The name is written only when it differs from the current job configuration; otherwise the
    // field keeps its default.
    if (codeRegister.GetConfigurationName() != CGCodeRegister::CurrentJobConfiguration())
        texts.configuration = codeRegister.GetConfigurationName();
    return texts;
}

// Returns pointers into the database, which must stay unchanged while they are in use. No
// selection means the whole job, removed objects included but unused drafts left out. A selection,
// even an empty one, gives just its live objects in its own order, and handles without a live
// object are skipped.
std::vector<const MapObject*> ObjectsToWrite(const CGDatabase& database,
                                             std::optional<std::span<const OBJHANDLE>> selection)
{
    std::vector<const MapObject*> objects;
    if (!selection) {
        database.WithRemoved().ForEachObject(
            OBJSEL::All,
            [&](const MapObject& object) {
                if (!database.IsUnusedDraft(object.handle))
                    objects.push_back(&object);
            },
            true);
        return objects;
    }
    for (const OBJHANDLE handle : *selection)
        if (const MapObject* object = database.GetLiveObject(handle))
            objects.push_back(object);
    return objects;
}

CQvError DrawingDoesNotFit()
{
    return CQvError("Wprowadzono elementy rysunkowe nieobsługiwane w formacie PQF!"_pl, {}, qv::ErrorDamaged);
}

struct PackedTable
{
    std::size_t count = 0;
    std::string bytes;
};

// Gathers the tables and their places in the file. The note has to be set before Pack, because its
// length shifts every offset behind the header.
class JobPacker
{
public:
    // Takes all but the objects; nothing of it looks at the database afterwards.
    JobPacker(const CGDatabase& database, const std::filesystem::path& path);

    void SetNote(std::string note) { header_.note = std::move(note); }

    // The records refer to names and to each other by numbers.
    void CollectNames(const std::vector<const MapObject*>& objects);
    // Once, after that. The objects are in table order.
    qv::Result<qv::FilePieces> Pack(const std::vector<const MapObject*>& objects, qv::OperationHost& host);

private:
    void TakeDrawing(const JobDrawing& drawing);
    void TakeElements(const JobDrawing& drawing, const std::vector<PRIMHANDLE>& elements);
    // As if one record after another were asked; `add` puts the names of one into a table.
    template <typename Record, typename Add>
    void AddNamesOf(const std::vector<Record>& records, Add add);
    // Puts a table behind what stands there and notes its place.
    void Append(qv::TablePlace& place, PackedTable table)
    {
        // The offset is the size before this table is added. With 1000 bytes in place, a table of
        // 4 records and 300 bytes gets {4, 1000} and the next one starts at 1300; a table without
        // records gets offset 0.
        place = {static_cast<std::uint32_t>(table.count), table.count ? static_cast<std::uint32_t>(size_) : 0};
        // Only the start of a table must be within reach, its end may lie beyond. Once false the
        // flag stays false, and Pack then fails, so an offset cut by the cast above never gets
        // into a finished file.
        fits_ = fits_ && size_ <= largestOffset;
        Append(std::move(table.bytes));
    }
    void Append(std::string bytes)
    {
        size_ += bytes.size();
        file_.push_back(std::move(bytes));
    }
    CQvError AppendObjects(const std::vector<const MapObject*>& objects, qv::OperationHost& host);
    void AppendElements();

    static constexpr std::size_t largestOffset = 0x7FFFFFFF; // a signed 32-bit number
    static constexpr std::size_t largestFile = 0xFFFFFFFF;

    std::vector<RASTERSTC> rasters_;
    qv::PackedTexts texts_;
    PackedTable blocks_, patterns_, layers_;
    std::vector<PackedTable> elements_; // in blocks
    // The constructor has no way to return an error, so a drawing that cannot be written is
    // remembered here and reported by Pack.
    bool isDrawingValid_ = true;
    qv::JobHeader header_;
    qv::FileNumbering numbers_;
    qv::NameTable names_;
    // The first piece is the header, and size_ is the sum of the lengths of all pieces.
    qv::FilePieces file_;
    std::size_t size_ = 0;
    bool fits_ = true;
};

JobPacker::JobPacker(const CGDatabase& database, const std::filesystem::path& path)
    : rasters_(database.GetJob().rasters), texts_(qv::PackJobTexts(TextsOfJob(database, path))),
      header_(HeaderOfJob(database.GetJob()))
{
    // Rasters without a picture are dropped here, before packing, so the count in the header
    // matches the records written.
    std::erase_if(rasters_, [](const RASTERSTC& raster) { return !raster.picture; });
    for (const std::string_view name : {SystemField::X, SystemField::Y, SystemField::Status})
        names_.Add(name);
    TakeDrawing(database.Drawing());
}

void JobPacker::TakeDrawing(const JobDrawing& drawing)
{
    const std::vector<PRIMHANDLE> elements = drawing.Elements();
    // Names go in before anything is packed, since the writers below take their numbers from
    // names_. Object names are added after these bytes exist, so names_ may only grow at its end
    // and must not renumber.
    AddNamesOf(elements,
               [&drawing](qv::NameTable& names, PRIMHANDLE element) { qv::AddNames(names, *drawing.Find(element)); });
    const auto pack = [&](std::size_t count, auto write) {
        qv::JobWriter stream(names_);
        write(stream, drawing);
        // The count must fit in 16 bits: 65535 records pass, 65536 make the whole drawing invalid.
        // An earlier failure is kept.
        isDrawingValid_ = isDrawingValid_ && stream.IsValid() && count <= std::numeric_limits<std::uint16_t>::max();
        return PackedTable{count, stream.Take()};
    };
    blocks_ = pack(drawing.BlockDefs().size(), qv::WriteBlockDefs);
    patterns_ = pack(drawing.LinePatterns().size(), qv::WriteLinePatterns);
    layers_ = pack(drawing.Layers().size(), qv::WriteLayers);
    TakeElements(drawing, elements);
}

// An imported drawing has as many elements as a town has objects, and the window may wait for this.
void JobPacker::TakeElements(const JobDrawing& drawing, const std::vector<PRIMHANDLE>& elements)
{
    // All slots exist before the tasks start, so each task writes to its own block and the vector
    // never moves under them.
    elements_.resize(CountBlocks(elements.size()));
    std::atomic<bool> isValid = true;
    qv::ForBlocks(elements.size(), blockSize, [&](std::size_t first, std::size_t last) {
        qv::JobWriter stream(names_);
        PackedTable& block = elements_[first / blockSize];
        for (std::size_t i = first; i < last; ++i)
            if (qv::WriteElement(stream, *drawing.Find(elements[i])))
                ++block.count;
        if (!stream.IsValid())
            isValid = false;
        block.bytes = stream.Take();
    });
    isDrawingValid_ = isDrawingValid_ && isValid;
}

template <typename Record, typename Add>
void JobPacker::AddNamesOf(const std::vector<Record>& records, Add add)
{
    // Each block fills a table of its own, and these are merged in block order after all tasks are
    // done. The numbering therefore doesn't depend on thread timing: with 12000 records, names
    // from records 0 to 4999 come first, then those from 5000 to 9999, then the rest.
    std::vector<qv::NameTable> ofBlocks(CountBlocks(records.size()));
    qv::ForBlocks(records.size(), blockSize, [&](std::size_t first, std::size_t last) {
        for (std::size_t i = first; i < last; ++i)
            add(ofBlocks[first / blockSize], records[i]);
    });
    for (const qv::NameTable& block : ofBlocks)
        for (const std::string& name : block.Names())
            names_.Add(name);
}

void JobPacker::CollectNames(const std::vector<const MapObject*>& objects)
{
    // All handles get their numbers before any record is written, because an object may refer to
    // one that comes later. This runs serially, as the order of the calls matters.
    for (const MapObject* object : objects)
        numbers_.Add(object->handle);
    AddNamesOf(objects, [](qv::NameTable& names, const MapObject* object) { qv::AddNames(names, *object); });
}

CQvError JobPacker::AppendObjects(const std::vector<const MapObject*>& objects, qv::OperationHost& host)
{
    std::vector<std::string> blocks(CountBlocks(objects.size()));
    std::vector<CQvError> errors(blocks.size());
    host.BeginStep("Zapis obiektów..."_pl);
    const bool finished = qv::ForBlocks(
        objects.size(), blockSize,
        [&](std::size_t first, std::size_t last) {
            qv::JobWriter stream(names_);
            CQvError& error = errors[first / blockSize];
            // A block stops at its first error while the others carry on.
            for (std::size_t i = first; i < last && !error.IsError(); ++i)
                error = qv::WriteObjectRecord(stream, *objects[i], numbers_);
            blocks[first / blockSize] = stream.Take();
        },
        [&host](double percent) { return host.Progress(percent); });
    // Checked before the errors, because after a stop some blocks may never have been written.
    if (!finished)
        return qv::StoppedByUser();
    // Takes the error of the earliest block, so the same job reports the same object whichever
    // task failed first.
    for (CQvError& error : errors)
        if (error.IsError())
            return error.SetErrFileAndLine();

    // Notes count and offset with no bytes, so the place is that of the first block; the blocks
    // then follow one after another without being joined into one string.
    Append(header_.objects, {objects.size(), {}});
    for (std::string& block : blocks)
        Append(std::move(block));
    return {};
}

// Without an offset they are looked for behind the last object, so objects may go beyond the reach of one.
void JobPacker::AppendElements()
{
    std::size_t count = 0;
    for (const PackedTable& block : elements_)
        count += block.count;
    // Doesn't go through the Append that notes a place, as that would fail the file for a far
    // offset. If the objects end at 0x80000000, the count is still written and the offset is 0;
    // only the limit on the whole file applies.
    const bool hasOffset = count > 0 && size_ <= largestOffset;
    header_.primitives = {static_cast<std::uint32_t>(count), hasOffset ? static_cast<std::uint32_t>(size_) : 0};
    for (PackedTable& block : elements_)
        Append(std::move(block.bytes));
}

// Works once per packer, because it moves the tables and the finished pieces out. The checks on
// names and texts come before the rasters are packed, so those failures need no waiting.
qv::Result<qv::FilePieces> JobPacker::Pack(const std::vector<const MapObject*>& objects, qv::OperationHost& host)
{
    if (!names_.FitsFormat())
        return CQvError("Za dużo nazw w robocie, by zapisać ją w formacie PQF!"_pl, {}, qv::ErrorDamaged)
            .SetErrFileAndLine();
    if (!texts_.tooLong.empty())
        return CQvError(qv::Format("Tekst roboty jest za długi dla formatu PQF:\n'%s'"_pl, texts_.tooLong), {},
                        qv::ErrorDamaged)
            .SetErrFileAndLine();
    qv::Result packedRasters = std::string();
    if (!qv::RunAside([&] { packedRasters = qv::PackRasters(rasters_); }, [&host] { return host.Progress(0); }))
        return qv::StoppedByUser();
    if (packedRasters.IsError())
        return packedRasters.error;
    if (!isDrawingValid_)
        return DrawingDoesNotFit().SetErrFileAndLine();

    // Zeros hold the place of the header so that offsets count from the start of the file. The
    // real header replaces them below and must have exactly this length, or every offset would be
    // wrong.
    Append(std::string(qv::JobHeader::Size + header_.note.size(), '\0')); // known at the end
    Append(header_.rasters, {rasters_.size(), std::move(packedRasters.value)});
    Append(header_.names, {names_.Count(), names_.Write()});
    Append(header_.blocks, std::move(blocks_));
    Append(header_.patterns, std::move(patterns_));
    Append(header_.layers, std::move(layers_));
    Append(header_.jobTexts, {texts_.count, std::move(texts_.bytes)});
    if (CQvError error = AppendObjects(objects, host); error.IsError())
        return error.SetErrFileAndLine();
    // Has to come right behind the objects, since a file without an offset for the elements relies
    // on that position.
    AppendElements();
    if (!fits_ || size_ > largestFile)
        return CQvError("Robota jest za duża dla formatu PQF!"_pl, {}, qv::ErrorDamaged).SetErrFileAndLine();

    auto header = qv::WriteJobHeader(header_);
    if (header.IsError())
        return header.error;
    // Only now are all counts and offsets in header_ filled in.
    file_.front() = std::move(header.value);
    return std::move(file_);
}

// The records as they are now. Most of them share their lists with the database, which never changes those.
std::vector<std::vector<MapObject>> CopyObjects(const CGDatabase& database)
{
    std::vector<std::vector<MapObject>> blocks;
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area}) {
        const std::size_t size = database.TableSize(kind);
        // Blocks are not shared between kinds. After 5001 Info entries in slots 0 and 1, the first
        // Point block is slot 2, even though slot 1 is nearly empty.
        const std::size_t before = blocks.size();
        blocks.resize(before + CountBlocks(size));
        qv::ForBlocks(size, blockSize, [&](std::size_t first, std::size_t last) {
            std::vector<MapObject>& block = blocks[before + first / blockSize];
            // An upper bound, as skipped entries leave the block shorter.
            block.reserve(last - first);
            for (std::size_t i = first; i < last; ++i)
                if (const MapObject* object = database.GetLiveObject({kind, static_cast<std::uint32_t>(i)}))
                    if (object->code && !database.IsUnusedDraft(object->handle))
                        block.push_back(*object);
        });
    }
    return blocks;
}

} // namespace

qv::Result<qv::FilePieces> qv::PackJob(const CGDatabase& database, const std::filesystem::path& path,
                                       std::optional<std::span<const OBJHANDLE>> selection, OperationHost& host)
{
    // An imported drawing has as many elements as a town has objects.
    std::optional<JobPacker> packer;
    std::vector<const MapObject*> objects;
    const auto prepare = [&] {
        packer.emplace(database, path);
        objects = ObjectsToWrite(database, selection);
        packer->CollectNames(objects);
    };
    if (!RunAside(prepare, [&host] { return host.Progress(0); }))
        return StoppedByUser();
    return packer->Pack(objects, host);
}

std::function<qv::Result<qv::FilePieces>()>
qv::PrepareJob(const CGDatabase& database, const std::filesystem::path& path, std::function<std::string()> note)
{
    // Shared pointers make the returned function copyable, as std::function demands. Its copies
    // share one packer, so only one call in total may be made.
    const auto packer = std::make_shared<JobPacker>(database, path);
    return [packer, note = std::move(note),
            blocks = std::make_shared<std::vector<std::vector<MapObject>>>(CopyObjects(database))] {
        // These point into the copied blocks, which the function keeps alive through its capture,
        // so the database is not read here.
        std::vector<const MapObject*> objects;
        for (const std::vector<MapObject>& block : *blocks)
            for (const MapObject& object : block)
                objects.push_back(&object);
        packer->CollectNames(objects);
        // The note is asked for when the function runs, not when it is prepared, and before Pack,
        // which reserves room for it.
        if (note)
            packer->SetNote(note());
        SilentHost host;
        return packer->Pack(objects, host);
    };
}
