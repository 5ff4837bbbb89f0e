// Keeps a copy of unsaved work beside the job file while the surveyor goes on working. Only who drops it makes it go,
// so it is still there when the program ends by accident.
#pragma once

#include "gui/shell/jobcopy.h"
#include "qvcommon/files/safefile.h"

#include <QFuture>

#include <filesystem>
#include <functional>

namespace qv {

class AutoSaver
{
public:
    ~AutoSaver();

    // Packs and writes in the background, under the same name until the copy is dropped. A folder that takes none is
    // replaced by the user's own one. How it went is told from there.
    using Packing = std::function<Result<FilePieces>()>;
    void Write(Packing pack, const std::filesystem::path& place, std::function<void(const CQvError&)> done);
    bool IsWriting() const { return writing_.isRunning(); }
    // False while writing and after a failure: the work is then not safe yet.
    bool Succeeded() const;
    void Wait() { writing_.waitForFinished(); }
    // The job was saved or closed: the copy is no longer needed.
    void DropCopy();
    // The open job came from this copy.
    void Adopt(TakenCopy copy);

private:
    CQvError WriteSomewhere(const FilePieces& bytes, const std::filesystem::path& place);
    CQvError WriteTo(TakenCopy& copy, const FilePieces& bytes, const std::filesystem::path& place) const;

    TakenCopy copy_; // belongs to the writing while that runs
    QFuture<CQvError> writing_;
};

} // namespace qv
