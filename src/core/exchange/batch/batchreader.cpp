/*
 * Reads a batch file either into a new job (ReadBatchJob) or into an open one (ImportBatch). Both
 * decode the text, settle the job data and the coordinate system from the header, and hand the
 * text to BatchImport. Its Run splits the text into objects, reads them in portions and stores
 * them through one ImportSession, resolving each vertex to a point of the job on the way. Points
 * come first, since the vertices of later objects look them up. Faults of one object travel in its
 * ImportedObject, while a returned CQvError ends the whole import.
 */
#include "core/coretext.h"
#include "core/database/scalenames.h"
#include "core/exchange/batch/batchfile.h"
#include "core/exchange/batch/batchobjects.h"
#include "core/exchange/batch/batchpointnumbers.h"
#include "core/exchange/cutfile.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/jobafterimport.h"
#include "core/exchange/readahead.h"
#include "core/exchange/registersearch.h"
#include "core/operationhost.h"
#include "core/presentation/symbols.h"
#include "core/register/offices.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/utf8.h"

#include <algorithm>
#include <optional>

namespace {

using namespace qv;

// Puts the objects of a file into the database, points before what stands on them.
class BatchImport
{
public:
    BatchImport(CGDatabase& database, ImportPolicy policy, OperationHost& host, ReadingLog& log)
        : database_(database), host_(host), log_(log), reader_(database),
          session_(database, std::move(policy), host, log)
    {
    }

    // May run once for each BatchImport: the content, the number index and the count of extra
    // points are members that are not reset.
    Result<ImportOutcome> Run(std::string_view text)
    {
        BatchContent& content = content_;
        if (CQvError error = SplitBatch(text, database_.GetRegister(), content); error.IsError())
            return error;
        for (const auto& [warning, line] : content.warnings)
            log_.Add(warning, line);
        // Taken before the partition below, after which the last object of the vector need not be
        // the last one of the file. Zero means that no object is in doubt.
        const std::size_t doubtfulLine = content.isLastWhole ? 0 : content.objects.back().number;
        const CQvError doubt = doubtfulLine ? CheckLastObject(doubtfulLine, host_) : CQvError();
        // Stable, so that points keep the order of the file among themselves, and so do the other
        // objects. It must come before the first call of Numbers(), whose index points into this
        // vector.
        std::ranges::stable_partition(content.objects, [](const BatchObject& object) {
            return CodeTypeToKind(object.code->type) == ObjectKind::Point;
        });
        session_.Expect(content.objects.size());
        host_.BeginStep("Czytanie obiektów..."_pl);
        // `first` is the index of the object that belongs to the first place. Read is not const,
        // so every portion has a reader of its own instead of sharing reader_, which serves the
        // storing.
        const auto read = [&](std::size_t first, std::span<ReadObject> places) {
            BatchObjectReader reader(database_);
            for (ReadObject& place : places) {
                const BatchObject& object = content.objects[first++];
                place = {&object, reader.Read(object), ReadBatchVertices(object)};
                if (object.number == doubtfulLine && doubt.IsError()) {
                    place.imported.error = doubt;
                    place.imported.mayBeLeftOut = true;
                    // Without vertices, Store neither searches nor creates points for an object
                    // that may be left out.
                    place.vertices.clear();
                }
            }
        };
        // Errors get the line of the object that was being stored, even when a point made for one
        // of its vertices caused them.
        const auto take = [&](ReadObject& object) {
            const CQvError error = Store(object);
            return error.IsError() ? InBatchLine(object.source->number, error) : CQvError();
        };
        if (CQvError error = ReadInPortions<ReadObject>(content.objects.size(), host_, read, take); error.IsError())
            return error;
        // Points made from vertex lines are stored beside the objects of the file, so they count
        // as well. A file with 10 objects whose vertices brought 4 new points finishes with 14.
        Result<ImportOutcome> outcome = session_.Finish(content.objects.size() + pointsOfLines_);
        if (outcome.IsError())
            return std::move(outcome.error);
        if (const std::string missing = GetMissingSymbolsText(database_); !missing.empty())
            log_.Add(missing);
        // A cut file is no error here: what was read stays, and the report carries the fault.
        if (content.isCut)
            outcome.value.report.fileFault = "brak wiersza '#_KONIEC' na końcu albo dalszych grup obiektów."_pl;
        return outcome;
    }

private:
    struct ReadObject
    {
        const BatchObject* source = nullptr;
        ImportedObject imported;
        std::vector<BatchVertex> vertices;
    };

    // Resolves all vertices before the object itself is stored, so that a point which a vertex
    // needs is in the session ahead of the object that uses it.
    CQvError Store(ReadObject& object)
    {
        for (BatchVertex& vertex : object.vertices)
            if (CQvError error = AddVertex(object.imported, *object.source, vertex); error.IsError())
                return error;
        return Store(std::move(object.imported), object.source->part->objectColumns);
    }

    // An object that the job already has under the same identifier is compared with the stored one
    // first, so that fields without a column in the file are not taken for emptied ones. An object
    // without an identifier skips this.
    CQvError Store(ImportedObject&& imported, const BatchColumns& columns)
    {
        const std::string_view identifier = imported.object.ValueOf(SystemField::Identifier);
        if (const MapObject* stored = identifier.empty() ? nullptr : database_.FindByIdentifier(identifier))
            reader_.KeepWithoutColumn(imported.object, *stored, columns);
        return session_.Store(std::move(imported));
    }

    // Resolves one vertex and appends it to the primary or the visible list. The vertices are
    // taken in the order they were read, and one that has no point yet is appended too, with its
    // fault noted in `imported`.
    CQvError AddVertex(ImportedObject& imported, const BatchObject& object, BatchVertex& read)
    {
        ImportedVertex& vertex = read.vertex;
        const bool hasPlace = !vertex.position.IsNull();
        // These two cases call TakeWaiting before the search: a vertex that must be found by
        // number, and a tolerance wider than PointPlaces::CellSize. Its error stops the import
        // before the vertex is looked up.
        if (!hasPlace || object.part->tolerance > PointPlaces::CellSize)
            if (CQvError error = session_.TakeWaiting(); error.IsError())
                return error;
        CQvError error = hasPlace ? FindOrStore(object, object, *read.point, vertex)
                                  : FindByNumber(imported, object, *read.point, vertex);
        (read.isPrimary ? imported.primary : imported.visible).push_back(vertex);
        return error;
    }

    // The point that stands in a line of `owner`, for a vertex of `user`.
    CQvError FindOrStore(const BatchObject& user, const BatchObject& owner, const BatchPoint& point,
                         ImportedVertex& vertex)
    {
        const auto find = [&] {
            return FindBatchPointAt(session_.Job(), *user.code, *point.code, vertex, user.part->tolerance);
        };
        vertex.found = find();
        if (!vertex.found)
            vertex.found = FindMoved(user, point, vertex.position);
        // A plain vertex code has no point object to create, so its vertex may stay without a
        // handle.
        if (vertex.found || point.code->type == CodeType::Vertex)
            return {};
        if (CQvError error = Store(reader_.ReadPoint(owner, point), owner.part->pointColumns); error.IsError())
            return error;
        // Storing gives back no handle, so the same search runs again. When it still finds
        // nothing, the vertex stays without one.
        vertex.found = find();
        ++pointsOfLines_;
        return {};
    }

    // Built at the first request, which comes while objects are being stored, thus after Run has
    // put them in their final order.
    const BatchPointNumbers& Numbers()
    {
        if (!numbers_)
            numbers_.emplace(content_.objects, database_.GetSettings().checkPrecision);
        return *numbers_;
    }

    // A point of the file that the job has, too, but elsewhere since the surveyor moved it.
    OBJHANDLE FindMoved(const BatchObject& user, const BatchPoint& point, const CQvPoint2& position)
    {
        // A job that had no points before the import cannot hold a moved one, which spares the
        // building of the index.
        if (!hadPoints_ || point.code->type == CodeType::Vertex)
            return {};
        const auto [own, isAmbiguous] = Numbers().Find(*user.part, point);
        // The numbered line must lie exactly at the position of the vertex, without tolerance.
        // Otherwise it may speak of another point that only shares the number.
        if (!own || isAmbiguous || own->identifier.empty() || !(own->position == position))
            return {};
        const MapObject* there = database_.FindByIdentifier(own->identifier);
        // Only a point with an original or a change flag is taken. Say the file has it at x 100
        // and the job at x 105, marked as changed: the vertex then joins the point at 105 and no
        // second point arises at 100. An unmarked point leads back to FindOrStore, which stores
        // the line.
        const bool mayBeMoved = there && (there->original || there->flags.HasAny(AnyChange));
        return mayBeMoved ? there->handle : OBJHANDLE();
    }

    // Looks in the file first and in the job second. A number that cannot be resolved is written
    // into `imported` and the import goes on; the returned error is only that of a failed
    // FindOrStore.
    CQvError FindByNumber(ImportedObject& imported, const BatchObject& user, const BatchPoint& point,
                          ImportedVertex& vertex)
    {
        // The first fault of an object is kept, and its further vertices without coordinates are
        // not searched.
        if (imported.error.IsError())
            return {};
        auto [own, isAmbiguous] = Numbers().Find(*user.part, point);
        if (own) {
            // A known identifier settles the matter without a look at positions, so it also finds
            // a point that lies elsewhere in the job.
            if (const MapObject* known =
                    own->identifier.empty() ? nullptr : database_.FindByIdentifier(own->identifier)) {
                vertex.found = known->handle;
                return {};
            }
            // Stands in for the vertex during the search, with the coordinates that the file gives
            // elsewhere. The vertex itself keeps its empty position and takes only the handle.
            ImportedVertex there{.position = own->position};
            if (own->line) {
                if (CQvError error = FindOrStore(user, *own->object, *own->line, there); error.IsError())
                    return error;
            } else {
                there.found = FindBatchPointAt(session_.Job(), *user.code, *point.code, there, user.part->tolerance);
            }
            vertex.found = there.found;
        }
        // An ambiguity within the file is final. The job is asked only when the file has no
        // answer, or has one whose point was not found.
        if (!vertex.found && !isAmbiguous) {
            const MeantPoint meant = FindBatchPointByNumber(database_, *user.part, point);
            vertex.found = meant.point;
            isAmbiguous = meant.isAmbiguous;
        }
        // An object with an ambiguous number may be left out, one whose point is missing may not.
        imported.mayBeLeftOut = isAmbiguous;
        if (isAmbiguous)
            imported.error = AmbiguousNumber(*user.part, point);
        else if (!vertex.found)
            imported.error = CQvError("Nie znaleziono punktu!"_pl, {}, noPoint);
        return {};
    }

    // Names the own number in the message, or the previous one when the line has no own number.
    static CQvError AmbiguousNumber(const BatchPart& part, const BatchPoint& point)
    {
        const BatchLine line(point.line, part.pointColumns, part.separator);
        return CQvError(
            Format("Punkty '%s' '%s' leżą w różnych miejscach, a plik nie podaje współrzędnych!"_pl, point.code->name,
                   line[SystemField::Number].empty() ? line[SystemField::PreviousNumber] : line[SystemField::Number]),
            {}, noPoint);
    }

    static constexpr int noPoint = 123;

    // The order of the members matters: hadPoints_ reads database_ when it is initialised, so
    // database_ must be declared before it.
    CGDatabase& database_;
    OperationHost& host_;
    ReadingLog& log_;
    BatchContent content_;
    std::optional<BatchPointNumbers> numbers_;                          // few files ask for them
    const bool hadPoints_ = database_.TableSize(ObjectKind::Point) > 0; // the job, before this file came
    BatchObjectReader reader_;
    ImportSession session_;
    std::size_t pointsOfLines_ = 0; // that are no objects of the file themselves
};

CQvError ReadText(const std::filesystem::path& path, std::string& text)
{
    CQvError error = ReadWholeFile(path, text);
    text = DecodeTextFile(std::move(text));
    return error;
}

// Copies only what the header gives. A file with a sheet but no view changes the sheet and leaves
// the view of the job as it was.
void TakePlace(JobData& job, const BatchJob& header)
{
    for (const auto& [from, to] : {std::pair{&header.unit, &job.cadastralUnit},
                                   {&header.precinct, &job.cadastralPrecinct},
                                   {&header.sheet, &job.cadastralSheet},
                                   {&header.view, &job.view.name}})
        if (*from)
            *to = **from;
}

CQvError WrongUcs(const BatchJob& header)
{
    return InBatchLine(header.ucsLine,
                       CQvError("Błędny lub nieobsługiwany układ współrzędnych."_pl, {}, ErrorCoordinateSystem));
}

// A job has one coordinate system: it takes that of the file only when it has none.
CQvError TakeUcs(JobData& job, const BatchJob& header, int office)
{
    if (!header.ucs || EqualNoCase(*header.ucs, job.ucs.GetName()))
        return {};
    // A job that has a system gets no candidate at all, so another name in the file ends in the
    // error. A job without one accepts the name if GetAllowedUcs knows it for this office.
    const std::optional<CQvUcs> ucs =
        job.ucs.GetName().empty() ? GetAllowedUcs(*header.ucs, office) : std::optional<CQvUcs>();
    if (!ucs)
        return WrongUcs(header);
    job.ucs = *ucs;
    return {};
}

} // namespace

// The steps build on each other: the register comes before the header is applied, since its office
// decides on the coordinate system, and the map scale is set before the database is made on that
// register. Any failure returns an OpenedJob without register and database.
OpenedJob qv::ReadBatchJob(const std::filesystem::path& path, const DatabaseSettings& settings,
                           const CodeSetChooser& chooseCodeSet, OperationHost& host, ReadingLog& log)
{
    const auto fail = [](CQvError error) {
        return OpenedJob{nullptr, nullptr, false, std::move(error.SetErrFileAndLine()), {}};
    };
    std::string text;
    if (CQvError error = ReadText(path, text); error.IsError())
        return fail(std::move(error));
    const auto wish = FindRegister(path, {}, {}, chooseCodeSet);
    if (!wish)
        return fail(StoppedByUser());
    auto codes = CGCodeRegister::Load(wish->registerFile, {wish->officeIndex, {}, path}, host);
    if (codes.IsError())
        return fail(std::move(codes.error));

    OpenedJob job;
    job.codeRegister = std::move(codes.value);
    const BatchJob header = ReadBatchJobData(text);
    JobData data;
    // A missing scale and one that ScaleBitFromText turns into 0 both leave the default of
    // JobData.
    if (const int scale = header.scale ? ScaleBitFromText(*header.scale) : 0; scale != 0)
        data.mapScale = scale;
    TakePlace(data, header);
    if (CQvError error = TakeUcs(data, header, job.codeRegister->GetOffice()); error.IsError())
        return fail(std::move(error));
    if (CQvError error = job.codeRegister->SetMapScale(data.mapScale, settings.pointNameHeight); error.IsError())
        return fail(std::move(error));
    job.database = std::make_unique<CGDatabase>(*job.codeRegister, settings);
    job.database->SetJob(std::move(data));

    Result<ImportOutcome> outcome =
        BatchImport(*job.database, {.road = ImportRoad::NewJob, .format = BatchFormat, .addMode = {false, true}}, host,
                    log)
            .Run(text);
    if (outcome.IsError())
        return fail(std::move(outcome.error));
    job.report = std::move(outcome.value.report);
    // With nothing found, a fault of the file makes the job incomplete. With at least one object
    // found, the fault alone does not, and isComplete decides.
    job.complete = outcome.value.isComplete && (job.report.found > 0 || job.report.fileFault.empty());
    return job;
}

// Reading and the check of the coordinate system come before the transaction, so a file refused
// there has not touched the database.
Result<ReadingReport> qv::ImportBatch(CGDatabase& database, const std::filesystem::path& path, OperationHost& host,
                                      ReadingLog& log)
{
    std::string text;
    if (CQvError error = ReadText(path, text); error.IsError())
        return error.SetErrFileAndLine();
    const BatchJob header = ReadBatchJobData(text);
    JobData job = database.GetJob();
    if (CQvError error = TakeUcs(job, header, database.GetRegister().GetOffice()); error.IsError())
        return error.SetErrFileAndLine();
    // The place goes into empty job data first, so that JobAfterImport can weigh it against the
    // present job instead of finding it overwritten.
    JobData ofFile;
    TakePlace(ofFile, header);
    job = JobAfterImport(std::move(job), ofFile);

    // Opened before SetJob, so that the new job data and the objects belong to one transaction. A
    // failed import returns without reaching Commit.
    CGDatabase::Transaction transaction(database);
    database.SetJob(std::move(job));
    Result<ImportOutcome> outcome = BatchImport(database,
                                                {.road = ImportRoad::Plain,
                                                 .format = BatchFormat,
                                                 .addMode = {true, true},
                                                 .checksRights = true,
                                                 .endsAtFaults = true},
                                                host, log)
                                        .Run(text);
    if (outcome.IsError())
        return outcome.error.SetErrFileAndLine();
    transaction.Commit();
    return std::move(outcome.value.report);
}
