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
#include "core/exchange/pqf/renumbering.h"
#include "core/exchange/registersearch.h"
#include "core/operationhost.h"
#include "core/register/offices.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <mutex>

namespace {

int ScaleBit(std::string_view denominator, int otherwise)
{
    for (const auto scale : CQvBaseScale::All)
        if (CQvScale::GetScaleDenomStr(scale) == denominator)
            return static_cast<int>(scale);
    return otherwise;
}

JobData JobOfHeader(const qv::JobHeader& header, qv::JobTexts texts, std::vector<RASTERSTC> rasters)
{
    JobData job;
    job.mapScale = ScaleBit(header.scale, job.mapScale);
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
    job.view = {{}, header.viewX, header.viewY, header.zoom};
    job.rightsLines = std::move(texts.rightsLines);
    job.optionLines = std::move(texts.optionLines);
    job.addresses = std::move(texts.addresses);
    job.rasters = std::move(rasters);
    return job;
}

class JobFileReader
{
public:
    JobFileReader(std::string_view file, const std::filesystem::path& path, qv::OperationHost& host)
        : file_(file), path_(path), host_(host)
    {
    }

    qv::OpenedJob Read(const DatabaseSettings& settings, const qv::CodeSetChooser& chooseCodeSet);

private:
    qv::ByteReader At(const qv::TablePlace& place) const
    {
        qv::ByteReader bytes(file_);
        bytes.Seek(place.offset);
        return bytes;
    }
    CQvError LoadRegister(const qv::JobTexts& texts, const DatabaseSettings& settings,
                          const qv::CodeSetChooser& chooseCodeSet, int mapScale);
    void ReadDrawing(const qv::ReadNames& names, std::uint64_t endOfObjects);
    std::vector<MapObject> ReadObjects(const qv::ReadNames& names, std::uint64_t& end);
    void Keep(const CQvError& error);

    std::string_view file_;
    const std::filesystem::path& path_;
    qv::OperationHost& host_;
    qv::JobHeader header_;
    qv::OpenedJob job_;
    std::mutex errorLock_;
    bool stopped_ = false;
};

// The first failure is the one that the user sees; all are in the log.
void JobFileReader::Keep(const CQvError& error)
{
    const std::scoped_lock lock(errorLock_);
    if (!job_.error.IsError())
        job_.error = error;
}

CQvError JobFileReader::LoadRegister(const qv::JobTexts& texts, const DatabaseSettings& settings,
                                     const qv::CodeSetChooser& chooseCodeSet, int mapScale)
{
    const auto wish = qv::FindRegister(path_, texts.registerFile, qv::FindOfficeIndex(texts.office), chooseCodeSet);
    if (!wish)
        return qv::StoppedByUser();
    auto loaded = CGCodeRegister::Load(wish->registerFile, {wish->officeIndex, texts.configuration, path_}, host_);
    if (loaded.IsError())
        return loaded.error.SetErrFileAndLine();
    job_.codeRegister = std::move(loaded.value);
    return job_.codeRegister->SetMapScale(mapScale, settings.pointNameHeight).SetErrFileAndLine();
}

std::vector<MapObject> JobFileReader::ReadObjects(const qv::ReadNames& names, std::uint64_t& end)
{
    qv::ByteReader bytes = At(header_.objects);
    std::vector<qv::ByteReader> records;
    for (std::uint32_t i = 0; i < header_.objects.count; ++i) {
        const std::size_t size = qv::MeasureObjectRecord(bytes, header_.version);
        if (size == 0) {
            Keep(qv::DamagedFile());
            break;
        }
        records.push_back(bytes.ReadBlock(size));
    }
    end = bytes.Position();

    constexpr std::size_t blockSize = 5000;
    std::vector<MapObject> objects(records.size());
    host_.BeginStep("Czytanie obiektów..."_pl);
    stopped_ = !qv::ForBlocks(
        records.size(), blockSize,
        [&](std::size_t first, std::size_t last) {
            qv::ObjectRecordReader reader(header_.version, names, *job_.codeRegister, job_.database->Texts());
            for (std::size_t i = first; i < last; ++i) {
                qv::Result<MapObject> object = reader.Read(records[i]);
                if (object.IsError())
                    Keep(object.error);
                objects[i] = std::move(object.value);
            }
        },
        [this](double percent) { return host_.Progress(percent); });
    return objects;
}

void JobFileReader::ReadDrawing(const qv::ReadNames& names, std::uint64_t endOfObjects)
{
    JobDrawing& drawing = job_.database->Drawing();
    const auto read = [&](const qv::TablePlace& place, auto readTable) {
        if (place.count == 0)
            return;
        qv::JobReader stream(At(place), names, job_.database->Texts());
        readTable(stream, place.count, drawing);
        if (!stream.IsValid())
            Keep(qv::DamagedFile("Błędne dane prymitywu w pliku PQF!"_pl));
    };
    read(header_.blocks, qv::ReadBlockDefs);
    read(header_.patterns, qv::ReadLinePatterns);
    read(header_.layers, qv::ReadLayers);
    qv::TablePlace elements = header_.primitives;
    if (elements.offset == 0)
        elements.offset = static_cast<std::uint32_t>(endOfObjects);
    read(elements, [this](qv::JobReader& stream, std::size_t count, JobDrawing& target) {
        qv::ReadElements(stream, count, header_.version, *job_.codeRegister, target);
    });
}

qv::OpenedJob JobFileReader::Read(const DatabaseSettings& settings, const qv::CodeSetChooser& chooseCodeSet)
{
    auto header = qv::ReadJobHeader(file_);
    if (header.IsError())
        return {nullptr, nullptr, false, header.error.SetErrFileAndLine()};
    header_ = std::move(header.value);

    auto rasters = qv::ReadRasters(At(header_.rasters), header_.rasters.count);
    if (rasters.IsError())
        Keep(rasters.error);
    qv::ByteReader textBytes = At(header_.jobTexts);
    qv::JobTexts texts = qv::ReadJobTexts(textBytes, header_.jobTexts.count);
    JobData job = JobOfHeader(header_, texts, std::move(rasters.value));
    if (CQvError error = LoadRegister(texts, settings, chooseCodeSet, job.mapScale); error.IsError())
        return {nullptr, nullptr, false, error.SetErrFileAndLine()};
    if (const auto ucs = GetAllowedUcs(header_.ucs, job_.codeRegister->GetOffice()))
        job.ucs = *ucs;
    else
        Keep(CQvError("Błędny lub nieobsługiwany układ współrzędnych!"_pl, {}, qv::ErrorCoordinateSystem)
                 .SetErrFileAndLine());

    ApplyCodeRights(*job_.codeRegister, job.rightsLines);
    for (std::string& line : job.optionLines)
        line = NormalizeFileOption(line, job_.codeRegister->GetVersion());
    DropForeignAddresses(job, job_.codeRegister->GetOffice());

    job_.database = std::make_unique<CGDatabase>(*job_.codeRegister, settings);
    const std::string_view nameBytes = file_.substr(std::min<std::size_t>(header_.names.offset, file_.size()));
    const qv::ReadNames names(nameBytes, header_.names.count, job_.database->Texts());
    std::uint64_t endOfObjects = 0;
    std::vector<MapObject> objects = ReadObjects(names, endOfObjects);
    if (stopped_)
        return {nullptr, nullptr, false, qv::StoppedByUser()};
    if (!qv::RenumberObjects(objects))
        Keep(qv::DamagedFile());
    ReadDrawing(names, endOfObjects);
    if (CQvError error = job_.database->Load(std::move(job), std::move(objects)); error.IsError())
        return {nullptr, nullptr, false, error.SetErrFileAndLine()};
    job_.complete = !job_.error.IsError();
    return std::move(job_);
}

} // namespace

qv::OpenedJob qv::ReadJobFile(const std::filesystem::path& path, const DatabaseSettings& settings,
                              const CodeSetChooser& chooseCodeSet, OperationHost& host)
{
    std::string file;
    if (CQvError error = ReadWholeFile(path, file); error.IsError())
        return {nullptr, nullptr, false, error.SetErrFileAndLine()};
    return JobFileReader(file, path, host).Read(settings, chooseCodeSet);
}
