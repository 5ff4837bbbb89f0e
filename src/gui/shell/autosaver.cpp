/*
 * Writes the packed job to a copy file in a background task. Write starts one task at a time; it
 * packs the pieces and hands them to WriteSomewhere, which tries the copy already held, then the
 * given place, then a second one. The task and the other methods share copy_ without a lock, so
 * only waiting for the task keeps it whole. DropCopy waits by itself; Adopt does not, so nothing
 * may be writing when it is called.
 */
#include "gui/shell/autosaver.h"

#include "qvcommon/files/errorlog.h"
#include "qvcommon/files/folders.h"

#include <QtConcurrentRun>

#include <utility>

namespace {

void Remove(qv::TakenCopy copy)
{
    if (!copy.held.IsStillAt(copy.file))
        return; // whatever lies there now is not ours
    // No harm is done: the copy tells that the job's file is newer.
    if (const CQvError error = qv::RemoveForGood(copy.file); error.IsError())
        (void)qv::WriteToErrorLogFile(error);
}

} // namespace

qv::AutoSaver::~AutoSaver()
{
    // The task uses this object, so it must end before the members go.
    Wait();
}

CQvError qv::AutoSaver::WriteTo(TakenCopy& copy, const FilePieces& bytes, const std::filesystem::path& place) const
{
    SafeFile file(copy.file);
    file.TakeRightsOf(place); // who may not read the job may not read its copy
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    for (const std::string& piece : bytes)
        file.Write(piece);
    // The hold is taken before the commit but handed on only after a success, so a failed write
    // leaves the earlier hold in place.
    HeldFile held = file.Hold();
    CQvError error = file.Commit();
    if (!error.IsError())
        copy.held = std::move(held);
    return error.SetErrFileAndLine();
}

CQvError qv::AutoSaver::WriteSomewhere(const FilePieces& bytes, const std::filesystem::path& place)
{
    CQvError first;
    if (copy_.held.IsStillAt(copy_.file)) {
        first = WriteTo(copy_, bytes, place);
        if (!first.IsError())
            return first;
    }
    const std::filesystem::path second = SecondPlace(place);
    (void)make_path(second.parent_path()); // taking a name there tells
    for (const std::filesystem::path& where : {place, second}) {
        auto [taken, error] = TakeCopyName(where);
        if (!error.IsError()) {
            // An empty file was only taken as a name and may go if the write fails; one with
            // content stays.
            const bool isNew = StampOf(taken.file).size == 0;
            error = WriteTo(taken, bytes, place);
            if (!error.IsError()) {
                // The new copy is complete before the old one is removed, so there is no moment
                // without a copy.
                Remove(std::exchange(copy_, std::move(taken)));
                return {};
            }
            if (isNew)
                Remove(std::move(taken));
        }
        if (!first.IsError())
            first = error;
    }
    return first;
}

void qv::AutoSaver::Write(Packing pack, const std::filesystem::path& place, std::function<void(const CQvError&)> done)
{
    // One writing at a time: the caller waits here while an earlier one still runs.
    writing_.waitForFinished();
    writing_ = QtConcurrent::run([this, pack = std::move(pack), place, done = std::move(done)] {
        const Result<FilePieces> bytes = pack();
        CQvError written = bytes.IsError() ? bytes.error : WriteSomewhere(bytes.value, place);
        // Called in the background thread before the future finishes, so Succeeded is still false
        // in there.
        done(written);
        return written;
    });
}

bool qv::AutoSaver::Succeeded() const
{
    return writing_.isValid() && writing_.isFinished() && writing_.resultCount() > 0 && !writing_.result().IsError();
}

void qv::AutoSaver::Adopt(TakenCopy copy)
{
    copy_ = std::move(copy);
}

void qv::AutoSaver::DropCopy()
{
    writing_.waitForFinished();
    Remove(std::exchange(copy_, {}));
}
