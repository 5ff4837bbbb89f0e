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
#include <limits>

namespace {

constexpr std::size_t blockSize = 5000;

qv::JobHeader HeaderOfJob(const JobData& job)
{
    qv::JobHeader header;
    header.ucs = job.ucs.GetName();
    header.scale = CQvScale::GetScaleDenomStr(static_cast<CQvBaseScale::QvScales>(job.mapScale));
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
    texts.registerFile = qv::RegisterAsNamed(codeRegister.GetRegisterFile(), path);
    if (codeRegister.GetOffice() != 0)
        texts.office = qv::GetOffice(codeRegister.GetOffice()).name;
    if (codeRegister.GetConfigurationName() != CGCodeRegister::CurrentJobConfiguration())
        texts.configuration = codeRegister.GetConfigurationName();
    return texts;
}

std::vector<const MapObject*> ObjectsToWrite(const CGDatabase& database,
                                             std::optional<std::span<const OBJHANDLE>> selection)
{
    std::vector<const MapObject*> objects;
    if (!selection) {
        database.ForEachObject(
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

class JobPacker
{
public:
    JobPacker(const CGDatabase& database, std::vector<const MapObject*> objects, qv::OperationHost& host,
              std::string note)
        : database_(database), objects_(std::move(objects)), host_(host), header_(HeaderOfJob(database.GetJob()))
    {
        header_.note = std::move(note);
    }

    qv::Result<qv::FilePieces> Pack(const std::filesystem::path& path);

private:
    // Puts a table behind what stands there and notes its place.
    void Append(qv::TablePlace& place, std::size_t count, std::string bytes)
    {
        place = {static_cast<std::uint32_t>(count), count ? static_cast<std::uint32_t>(size_) : 0};
        fits_ = fits_ && size_ <= largestOffset;
        Append(std::move(bytes));
    }
    void Append(std::string bytes)
    {
        size_ += bytes.size();
        file_.push_back(std::move(bytes));
    }
    void CollectNames();
    CQvError AppendDrawing();
    CQvError AppendObjects();
    CQvError AppendElements();

    static constexpr std::size_t largestOffset = 0x7FFFFFFF; // a signed 32-bit number
    static constexpr std::size_t largestFile = 0xFFFFFFFF;

    const CGDatabase& database_;
    std::vector<const MapObject*> objects_;
    qv::OperationHost& host_;
    qv::JobHeader header_;
    qv::FileNumbering numbers_;
    qv::NameTable names_;
    qv::FilePieces file_;
    std::size_t size_ = 0;
    bool fits_ = true;
};

void JobPacker::CollectNames()
{
    for (const char* name : {"_X", "_Y", "_status"})
        names_.Add(name);
    for (const MapObject* object : objects_)
        numbers_.Add(object->handle);
    std::vector<qv::NameTable> ofBlocks((objects_.size() + blockSize - 1) / blockSize);
    qv::ForBlocks(objects_.size(), blockSize, [&](std::size_t first, std::size_t last) {
        for (std::size_t i = first; i < last; ++i)
            qv::AddNames(ofBlocks[first / blockSize], *objects_[i]);
    });
    for (const qv::NameTable& block : ofBlocks)
        for (const std::string& name : block.Names())
            names_.Add(name);
    qv::AddNames(names_, database_.Drawing());
}

CQvError JobPacker::AppendDrawing()
{
    const JobDrawing& drawing = database_.Drawing();
    bool valid = true;
    const auto append = [&](qv::TablePlace& place, std::size_t count, auto write) {
        qv::JobWriter stream(names_);
        write(stream, drawing);
        valid = valid && stream.IsValid() && count <= std::numeric_limits<std::uint16_t>::max();
        Append(place, count, stream.Take());
    };
    append(header_.blocks, drawing.BlockDefs().size(), qv::WriteBlockDefs);
    append(header_.patterns, drawing.LinePatterns().size(), qv::WriteLinePatterns);
    append(header_.layers, drawing.Layers().size(), qv::WriteLayers);
    return valid ? CQvError() : DrawingDoesNotFit().SetErrFileAndLine();
}

CQvError JobPacker::AppendObjects()
{
    std::vector<std::string> blocks((objects_.size() + blockSize - 1) / blockSize);
    std::vector<CQvError> errors(blocks.size());
    host_.BeginStep("Zapis obiektów..."_pl);
    const bool finished = qv::ForBlocks(
        objects_.size(), blockSize,
        [&](std::size_t first, std::size_t last) {
            qv::JobWriter stream(names_);
            CQvError& error = errors[first / blockSize];
            for (std::size_t i = first; i < last && !error.IsError(); ++i)
                error = qv::WriteObjectRecord(stream, *objects_[i], numbers_);
            blocks[first / blockSize] = stream.Take();
        },
        [this](double percent) { return host_.Progress(percent); });
    if (!finished)
        return qv::StoppedByUser();
    for (CQvError& error : errors)
        if (error.IsError())
            return error.SetErrFileAndLine();

    Append(header_.objects, objects_.size(), {});
    for (std::string& block : blocks)
        Append(std::move(block));
    return {};
}

// Without an offset they are looked for behind the last object, so objects may go beyond the reach of one.
CQvError JobPacker::AppendElements()
{
    qv::JobWriter elements(names_);
    const std::size_t count = qv::WriteElements(elements, database_.Drawing());
    if (!elements.IsValid())
        return DrawingDoesNotFit().SetErrFileAndLine();
    const bool hasOffset = count > 0 && size_ <= largestOffset;
    header_.primitives = {static_cast<std::uint32_t>(count), hasOffset ? static_cast<std::uint32_t>(size_) : 0};
    Append(elements.Take());
    return {};
}

qv::Result<qv::FilePieces> JobPacker::Pack(const std::filesystem::path& path)
{
    CollectNames();
    if (!names_.FitsFormat())
        return CQvError("Za dużo nazw w robocie, by zapisać ją w formacie PQF!"_pl, {}, qv::ErrorDamaged)
            .SetErrFileAndLine();
    std::vector<RASTERSTC> rasters = database_.GetJob().rasters;
    std::erase_if(rasters, [](const RASTERSTC& raster) { return !raster.picture; });
    const auto packedRasters = qv::PackRasters(rasters);
    const qv::PackedTexts texts = qv::PackJobTexts(TextsOfJob(database_, path));
    if (!texts.tooLong.empty())
        return CQvError(qv::Format("Tekst roboty jest za długi dla formatu PQF:\n'%s'"_pl, texts.tooLong), {},
                        qv::ErrorDamaged)
            .SetErrFileAndLine();
    if (packedRasters.IsError())
        return packedRasters.error;

    Append(std::string(qv::JobHeader::Size + header_.note.size(), '\0')); // known at the end
    Append(header_.rasters, rasters.size(), packedRasters.value);
    Append(header_.names, names_.Count(), names_.Write());
    if (CQvError error = AppendDrawing(); error.IsError())
        return error.SetErrFileAndLine();
    Append(header_.jobTexts, texts.count, texts.bytes);
    if (CQvError error = AppendObjects(); error.IsError())
        return error.SetErrFileAndLine();
    if (CQvError error = AppendElements(); error.IsError())
        return error.SetErrFileAndLine();
    if (!fits_ || size_ > largestFile)
        return CQvError("Robota jest za duża dla formatu PQF!"_pl, {}, qv::ErrorDamaged).SetErrFileAndLine();

    auto header = qv::WriteJobHeader(header_);
    if (header.IsError())
        return header.error;
    file_.front() = std::move(header.value);
    return std::move(file_);
}

} // namespace

qv::Result<qv::FilePieces> qv::PackJob(const CGDatabase& database, const std::filesystem::path& path,
                                       std::optional<std::span<const OBJHANDLE>> selection, OperationHost& host,
                                       std::string note)
{
    return JobPacker(database, ObjectsToWrite(database, selection), host, std::move(note)).Pack(path);
}
