// Keeps a copy of unsaved work beside the job file while the surveyor goes on working. Only who drops it makes it go,
// so it is still there when the program ends by accident.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/files/heldfile.h"
#include "qvcommon/files/safefile.h"

#include <QFuture>

#include <filesystem>
#include <functional>
#include <string>

namespace qv {

class AutoSaver
{
public:
    ~AutoSaver();

    // Writes the bytes in the background, under the same name until the copy is dropped. A failure is told from there.
    void Write(FilePieces bytes, const std::filesystem::path& jobFile, std::function<void(const CQvError&)> failed);
    bool IsWriting() const { return writing_.isRunning(); }
    // False while writing and after a failure: the work is then not safe yet.
    bool Succeeded() const;
    const std::filesystem::path& Copy() const { return copy_; }
    void Wait() { writing_.waitForFinished(); }
    // The job was saved or closed: the copy is no longer needed.
    void DropCopy();
    // The open job came from this copy.
    void Adopt(const std::filesystem::path& copy);

private:
    std::filesystem::path copy_;
    HeldFile held_; // so that no other program takes the copy for left behind; belongs to the writing while that runs
    QFuture<CQvError> writing_;
};

// The first free name "az$", "az1" ... "az9" beside the job file. When all are taken, the oldest copy goes that no
// running program works with; empty when there is none.
std::filesystem::path NextAutoSaveName(const std::filesystem::path& jobFile);
bool IsAutoSaveName(const std::filesystem::path& file);
// The last copy beside the job file that no running program works with: one ended by accident. Empty: none. Whether the
// job file is older says nothing, for copying and synchronising give it a new date.
std::filesystem::path FindLeftCopy(const std::filesystem::path& jobFile);

} // namespace qv
