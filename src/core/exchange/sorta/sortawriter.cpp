/*
 * Writes a whole job or a selection of its objects to a text file with a checksum. After the
 * header come the objects and, for a selection, also the identifiers of the job's objects. The
 * texts are made in blocks that may run at the same time, but they reach the file in the order of
 * the list. The file is committed before the transaction that holds the time of submission, so the
 * job does not keep a time for a file that could not be finished.
 */
#include "core/exchange/fileerrors.h"
#include "core/exchange/sorta/header.h"
#include "core/exchange/sorta/objectwriter.h"
#include "core/exchange/sorta/sortafile.h"
#include "core/operationhost.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <functional>
#include <mutex>

namespace {

bool IsWritten(const MapObject& object, qv::SortaKind kind)
{
    // The plain form has no mark for original versions: they would come back as objects of their own.
    return !object.IsVertexPoint() && (kind == qv::SortaKind::Pqv || !object.flags.Has(ObjectFlag::Original));
}

std::vector<const MapObject*> ObjectsToWrite(const CGDatabase& database, qv::SortaKind kind,
                                             const std::optional<std::span<const OBJHANDLE>>& selection)
{
    std::vector<const MapObject*> objects;
    const auto add = [&](const MapObject& object) {
        if (IsWritten(object, kind))
            objects.push_back(&object);
    };
    if (!selection) {
        // Without a selection the removed objects are visited, too. The list has pointers into the
        // database, whose objects must therefore stay as they are until writing ends.
        database.WithRemoved().ForEachObject(OBJSEL::All, add, true);
        return objects;
    }
    // Handles without a live object are left out silently.
    for (const OBJHANDLE handle : *selection)
        if (const MapObject* object = database.GetLiveObject(handle))
            add(*object);
    // Sorting brings repeated choices side by side, where unique can drop them: the handles 7, 3,
    // 7 are written as 3, 7, whatever the order of choosing.
    std::ranges::sort(objects, {}, &MapObject::handle);
    objects.erase(std::ranges::unique(objects).begin(), objects.end());
    return objects;
}

// The centre and the job must agree on when the results were handed in.
void StampSubmission(CGDatabase& database)
{
    // A time that is already there is kept, so writing the results again states the same one.
    if (!database.GetJob().lastSubmission.IsNull())
        return;
    JobData job = database.GetJob();
    job.lastSubmission.SetCurrentDateTime();
    database.SetJob(std::move(job));
}

// What a file says about an object, added to its text.
using Append = std::function<CQvError(std::string&, const MapObject&)>;

// In portions, so that a large job is never in memory twice, and the window shows life between them.
CQvError WriteObjects(qv::ChecksummedFile& file, const std::vector<const MapObject*>& objects, const Append& append,
                      qv::OperationHost& host)
{
    // A portion is 8000 objects. For 20000 there are three, and the last, with 4000, fills only 8
    // of the 16 texts.
    constexpr std::size_t blockSize = 500, blocks = 16, portionSize = blockSize * blocks;
    std::vector<std::string> texts(blocks);
    CQvError failure;
    std::vector<std::string> warnings;
    std::mutex lock;
    for (std::size_t start = 0; start < objects.size(); start += portionSize) {
        // The size cannot be 0 here, as the loop would not run. With 20000 objects the second
        // portion begins at 40 percent.
        if (!host.Progress(100.0 * static_cast<double>(start) / static_cast<double>(objects.size())))
            return qv::StoppedByUser();
        const std::size_t count = std::min(portionSize, objects.size() - start);
        qv::ForBlocks(count, blockSize, [&](std::size_t first, std::size_t last) {
            // Each block has a text of its own and needs no lock for it. The index counts from the
            // start of the portion: first = 1500 gives texts[3].
            std::string& text = texts[first / blockSize];
            // The text of the portion before is still in it.
            text.clear();
            for (std::size_t i = first; i < last; ++i)
                if (CQvError error = append(text, *objects[start + i]); error.IsError() || error.IsWarning()) {
                    // The blocks share the failure and the warnings. A block goes on after an
                    // error, and of several errors the one stored last is returned.
                    const std::scoped_lock guard(lock);
                    if (error.IsError())
                        failure = std::move(error);
                    else
                        warnings.push_back(error.GetMessage());
                }
        });
        // Logged here, after all blocks have ended, and not from within them. This stands before
        // the test for failure, so that warnings are not lost with it.
        for (const std::string& warning : warnings)
            host.Log(warning);
        warnings.clear();
        if (failure.IsError())
            return failure;
        // Writes only the texts filled this time: a count of 1200 gives three. The others may
        // still have objects of the portion before.
        for (std::size_t i = 0; i * blockSize < count; ++i)
            file.Write(texts[i]);
    }
    return {};
}

// Whoever reads a part of a job learns here which objects the rest of it has.
CQvError WriteIdentifiers(qv::ChecksummedFile& file, const CGDatabase& database, qv::OperationHost& host)
{
    std::vector<const MapObject*> objects;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&objects](const MapObject& object) {
        if (!object.IsVertexPoint())
            objects.push_back(&object);
    });
    file.Write("\n[IDENTYFIKATORY_OB]\n");
    const auto append = [](std::string& text, const MapObject& object) {
        // Objects without an identifier get no line, as an empty one would tell the reader
        // nothing.
        if (const std::string_view identifier = object.ValueOf(SystemField::Identifier); !identifier.empty()) {
            qv::AppendOnLine(text, identifier);
            text += '\n';
        }
        return CQvError();
    };
    return WriteObjects(file, objects, append, host);
}

} // namespace

qv::Result<std::size_t> qv::WriteSorta(CGDatabase& database, const std::filesystem::path& path, SortaKind kind,
                                       const SaveOptions& options, OperationHost& host)
{
    host.BeginStep("Zapis obiektów..."_pl);
    ChecksummedFile file(path, options.keepBackup ? Backup::KeepOldAsBak : Backup::None);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    // The time of submission goes back with a file that was not finished.
    CGDatabase::Transaction submission(database);
    // Must come before the header is made, because that is made from the database's job.
    if (options.isForCentre)
        StampSubmission(database);
    file.Write(MakeSortaHeader(database, {kind, options.selection.has_value(), options.isForCentre, path}));
    const FieldNamesOfCodes names(database.GetRegister());
    // Declared out here because `package` may point to it for as long as the writer is in use.
    ObjectSet alone;
    const ObjectSet* package = options.package;
    // For the centre a selection without a package of its own is the package itself.
    if (options.isForCentre && options.selection && !package) {
        alone.Insert(*options.selection);
        package = &alone;
    }
    const SortaObjectWriter writer(database, names, {kind, options.fullPrecision, package});
    const std::vector<const MapObject*> objects = ObjectsToWrite(database, kind, options.selection);
    const auto append = [&writer](std::string& text, const MapObject& object) { return writer.Append(text, object); };
    if (CQvError error = WriteObjects(file, objects, append, host); error.IsError())
        return error.SetErrFileAndLine();
    if (options.selection)
        if (CQvError error = WriteIdentifiers(file, database, host); error.IsError())
            return error.SetErrFileAndLine();
    if (CQvError error = WaitForDisk(host, 100, [&] { return file.Prepare(); }); error.IsError())
        return error.SetErrFileAndLine();
    if (CQvError error = file.Commit(); error.IsError())
        return error.SetErrFileAndLine();
    submission.Commit();
    // Original versions are written but not counted, just as the reader leaves them out of the
    // number found.
    return static_cast<std::size_t>(std::ranges::count_if(
        objects, [](const MapObject* object) { return !object->flags.Has(ObjectFlag::Original); }));
}
