/*
 * Gathers files in a side folder and renames them into the real one later. The calls go Open, Add
 * for each file, Prepare, replacing the leader, Commit. A held note in the side folder marks the
 * set as in use, and Prepare writes the leader's name and state into it. FinishFileSets takes sets
 * that nobody holds and compares that state with the present one, to finish or remove them.
 */
#include "qvcommon/files/fileset.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"

#include <string>
#include <utility>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view asideName = ".zestaw-";
constexpr std::string_view noteName = "~stan";

// Another one after every replacement.
std::string StateOf(const fs::path& file)
{
    // A missing file gives "-", so a leader that first appears after Prepare counts as replaced. A
    // present one gives time and size, such as "17000 1200".
    std::error_code isNotThere;
    const auto time = fs::last_write_time(file, isNotThere);
    return isNotThere ? "-"
                      : std::to_string(time.time_since_epoch().count()) + ' ' +
                            std::to_string(fs::file_size(file, isNotThere));
}

// A folder of that name may come from a stranger's archive. What it holds must not take the place of a job.
bool MayBelong(const fs::path& file)
{
    const QString name = qv::PathToQt(file.filename());
    return name.endsWith(u".def", Qt::CaseInsensitive) || name.endsWith(u".ini", Qt::CaseInsensitive);
}

// Also goes on where another program stopped.
CQvError PutInPlace(const fs::path& aside, const fs::path& folder)
{
    CQvError first;
    // One failure does not stop the others. The note goes only when nothing failed, so that a
    // later Finish finds it and tries again.
    for (const fs::path& file : QvFilesNameInPath(aside)) {
        std::error_code error;
        if (MayBelong(file))
            fs::rename(file, folder / file.filename(), error);
        if (error && error != std::errc::no_such_file_or_directory && !first.IsError())
            first = qv::FileError(3213, folder / file.filename(), error);
    }
    if (!first.IsError() && !qv::DidFolderReachTheDisk(aside)) // the places, before the note of them goes
        first = qv::FileError(3213, folder);
    if (!first.IsError())
        first = qv::RemoveForGood(aside / noteName);
    std::error_code ignored; // an empty folder does no harm
    if (!first.IsError())
        fs::remove(aside, ignored);
    return first;
}

void Finish(const fs::path& aside, const fs::path& folder)
{
    const qv::HeldFile held(aside / noteName);
    std::string note;
    if (!held || qv::ReadWholeFile(aside / noteName, note).IsError())
        return; // its program is still at work
    std::string_view leader, state;
    qv::LineReader lines(note);
    // A set ended before Prepare has an empty note, lacks the two lines and is removed. Without a
    // leader the first line is empty, and no states are compared.
    const bool isComplete = lines.Next(leader) && lines.Next(state);
    if (isComplete && (leader.empty() || StateOf(folder / qv::PathFromQt(QString::fromUtf8(leader))) != state))
        (void)PutInPlace(aside, folder); // what fails is tried again next time
    else
        (void)QvRemoveDirectory(aside);
}

} // namespace

qv::FileSet::FileSet(fs::path folder, fs::path leader) : folder_(std::move(folder)), leader_(std::move(leader)) {}

// Commit empties aside_, so a committed set is left alone here, even when moving it failed.
qv::FileSet::~FileSet()
{
    if (!aside_.empty())
        (void)QvRemoveDirectory(aside_);
}

CQvError qv::FileSet::Open()
{
    FinishFileSets(folder_);
    std::error_code error;
    constexpr int most = 100;
    for (int i = 0; i < most && !error; ++i) {
        const fs::path aside = folder_ / (std::string(asideName) + std::to_string(i));
        if (!fs::create_directory(aside, error))
            continue;
        aside_ = aside;
        held_ = HeldFile::TakeName(aside / noteName);
        if (held_)
            return {};
        break;
    }
    return FileError(3200, folder_, error);
}

CQvError qv::FileSet::Add(const fs::path& name, std::string_view content)
{
    // Stored under its target's filename, because PutInPlace moves by that name. Only names that
    // end in .def or .ini are moved.
    const fs::path target = FindWithoutCase(folder_ / name);
    SafeFile file(aside_ / target.filename());
    file.TakeRightsOf(target);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    file.Write(content);
    return file.Commit().SetErrFileAndLine();
}

// Must run before the leader is replaced: the old state is noted here, and a later difference is
// the sign to finish.
CQvError qv::FileSet::Prepare()
{
    SafeFile note(aside_ / noteName);
    if (CQvError error = note.Open(); error.IsError())
        return error.SetErrFileAndLine();
    note.Write(PathToQt(leader_.filename()).toStdString() + '\n' + StateOf(leader_) + '\n');
    // Held before Commit, so that the new note is already marked when it gets its name.
    HeldFile held = note.Hold();
    CQvError error = note.Commit();
    if (!error.IsError())
        held_ = std::move(held);
    return error.SetErrFileAndLine();
}

CQvError qv::FileSet::Commit()
{
    // From here on it is finished in any case, if not now, then by whoever comes next.
    return PutInPlace(std::exchange(aside_, {}), folder_).SetErrFileAndLine();
}

void qv::FinishFileSets(const fs::path& folder)
{
    std::error_code unreadable;
    // Listed first, since Finish renames and removes inside the folder being walked.
    std::vector<fs::path> left;
    for (fs::directory_iterator entry(folder, unreadable), end; !unreadable && entry != end;
         entry.increment(unreadable))
        if (PathToQt(entry->path().filename()).startsWith(QLatin1StringView(asideName)))
            left.push_back(entry->path());
    for (const fs::path& aside : left)
        Finish(aside, folder);
}
