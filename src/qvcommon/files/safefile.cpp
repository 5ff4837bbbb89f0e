#include "qvcommon/files/safefile.h"

#include "qvcommon/files/fileblocks.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"

#include <QSaveFile>

#ifdef __unix__
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

#include <cerrno>

namespace fs = std::filesystem;

namespace {

// Network disks report a full disk only here, and QSaveFile passes over that.
bool ReachedTheDisk(int file)
{
#ifdef __unix__
    return fsync(file) == 0 || errno == EINVAL || errno == ENOTSUP;
#else
    return file != -1;
#endif
}

// The rights of a group mean little when the new file belongs to another one.
void GiveRightsOf([[maybe_unused]] const fs::path& model, [[maybe_unused]] int file)
{
#ifdef __unix__
    struct stat old = {};
    if (stat(model.c_str(), &old) != 0)
        return;
    constexpr uid_t asItIs = -1; // only the system's owner may give files away
    const bool hasGroup = fchown(file, old.st_uid, old.st_gid) == 0 || fchown(file, asItIs, old.st_gid) == 0;
    constexpr mode_t ofOwner = 0700, ofGroup = 0070, ofOthers = 0007;
    // What was open to one group must not open to another, which gets what everybody has.
    const mode_t group = hasGroup ? old.st_mode & ofGroup : (old.st_mode & ofOthers) << 3;
    fchmod(file, (old.st_mode & (ofOwner | ofOthers)) | group);
#endif
}

// Most disks take no longer name. What would be too much is left out before the ending, at the border of a letter;
// `room` stays free for what somebody else appends.
fs::path WithEnding(const fs::path& file, std::u8string_view ending, std::size_t room = 0)
{
    constexpr std::size_t longest = 255;
    std::u8string name = file.filename().u8string();
    if (std::size_t size = longest - ending.size() - room; name.size() > size) {
        while (size > 0 && (name[size] & 0xC0) == 0x80)
            --size;
        name.resize(size);
    }
    return file.parent_path() / name.append(ending);
}

// The new content grows under a name that is seven letters longer. Where there is no room for these, it does so under
// another one.
fs::path NameWhileWritten(const fs::path& target)
{
    constexpr std::size_t addedLetters = 7;
    fs::path name = WithEnding(target, {}, addedLetters);
    std::error_code error;
    for (char8_t number = u8'0'; name != target && number <= u8'9'; ++number) {
        name = WithEnding(target, std::u8string{u8'~', number}, addedLetters);
        if (!fs::exists(name, error))
            break;
    }
    return name;
}

// The backup appears whole or not at all; until then the one before it stays.
std::error_code MakeBackupFile(const fs::path& target)
{
    std::error_code error;
    const fs::path old = fs::canonical(target, error);
    if (error)
        return error == std::errc::no_such_file_or_directory ? std::error_code() : error;
    const fs::path backup = WithEnding(target, u8".bak");
    const fs::path unfinished = WithEnding(target, u8".bak~");
    fs::remove(unfinished, error);
    // The target is replaced, never written into, so a second name for the old file is as good as a copy.
    fs::create_hard_link(old, unfinished, error);
    if (error)
        fs::copy_file(old, unfinished, fs::copy_options::overwrite_existing, error);
    if (!error)
        fs::rename(unfinished, backup, error);
    if (std::error_code ignored; error)
        fs::remove(unfinished, ignored);
    return error;
}

} // namespace

bool qv::DidFolderReachTheDisk([[maybe_unused]] const fs::path& target)
{
#ifdef __unix__
    std::error_code isNotThere;
    const fs::path real = fs::canonical(target, isNotThere); // a link keeps its place, its file is replaced
    const int folder = open((isNotThere ? fs::absolute(target) : real).parent_path().c_str(), O_RDONLY | O_CLOEXEC);
    if (folder < 0)
        return true; // a folder that may be written into but not read
    const bool reached = ReachedTheDisk(folder);
    close(folder);
    return reached;
#else
    return true;
#endif
}

namespace qv {

struct SafeFile::State
{
    State(fs::path path, Backup wanted)
        : target(std::move(path)), backup(wanted), rightsOf(target), written(NameWhileWritten(target)),
          file(PathToQt(written))
    {
    }

    void NoteFailure()
    {
        if (!failure.IsError())
            failure = FileError(3213, target, file.errorString());
    }

    fs::path target;
    Backup backup;
    fs::path rightsOf;
    fs::path written; // as a rule the target
    QSaveFile file;
    CQvError failure; // the first one; what comes later is only its consequence
};

SafeFile::SafeFile(fs::path target, Backup backup) : state_(std::make_unique<State>(std::move(target), backup)) {}
SafeFile::~SafeFile() = default;
void SafeFile::TakeRightsOf(const fs::path& file)
{
    state_->rightsOf = file;
}

CQvError SafeFile::Open()
{
    if (state_->file.open(QIODevice::WriteOnly))
        GiveRightsOf(state_->rightsOf, state_->file.handle());
    else
        state_->failure = FileError(3200, state_->target, state_->file.errorString());
    return CQvError(state_->failure).SetErrFileAndLine();
}

void SafeFile::Write(std::string_view bytes)
{
    // A full disk takes a part at first, and says why only when it is asked for the rest.
    while (!bytes.empty() && !state_->failure.IsError()) {
        const qint64 written = state_->file.write(bytes.data(), static_cast<qint64>(bytes.size()));
        if (written > 0)
            bytes.remove_prefix(static_cast<std::size_t>(written));
        else
            state_->NoteFailure();
    }
}

void SafeFile::Write(std::span<const std::byte> bytes)
{
    Write(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
}

void SafeFile::Seek(std::uint64_t position)
{
    if (!state_->file.seek(static_cast<qint64>(position)))
        state_->NoteFailure();
}

CQvError SafeFile::Prepare()
{
    auto& [target, backup, rightsOf, written, file, failure] = *state_;
    if (!file.isOpen() || !file.flush() || !ReachedTheDisk(file.handle()))
        state_->NoteFailure();
    return CQvError(failure).SetErrFileAndLine();
}

HeldFile SafeFile::Hold() const
{
    return state_->file.isOpen() ? HeldFile::OfOpenFile(state_->file.handle()) : HeldFile();
}

CQvError SafeFile::Commit()
{
    auto& [target, backup, rightsOf, written, file, failure] = *state_;
    static_cast<void>(Prepare()); // notes its failure
    if (!failure.IsError() && backup == Backup::KeepOldAsBak)
        if (const std::error_code error = MakeBackupFile(target))
            failure = FileError(3214, target, error);
    if (failure.IsError())
        file.cancelWriting();
    if (file.isOpen() && !(file.commit() && DidFolderReachTheDisk(target)))
        state_->NoteFailure();
    if (std::error_code error; !failure.IsError() && written != target) {
        fs::rename(written, target, error);
        if (error || !DidFolderReachTheDisk(target))
            failure = FileError(3213, target, error);
        fs::remove(written, error); // of a failure
    }
    return CQvError(failure).SetErrFileAndLine();
}

CQvError WriteWholeFile(const fs::path& target, std::string_view content, Backup backup)
{
    SafeFile file(target, backup);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    file.Write(content);
    return file.Commit().SetErrFileAndLine();
}

CQvError WriteWholeFile(const fs::path& target, const FilePieces& content, Backup backup)
{
    SafeFile file(target, backup);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    for (const std::string& piece : content)
        file.Write(piece);
    return file.Commit().SetErrFileAndLine();
}

CQvError ReadWholeFile(const fs::path& path, std::string& content, std::uint64_t sizeLimit)
{
    content.clear();
    std::error_code unknown;
    const std::uintmax_t size = fs::file_size(path, unknown);
    if (!unknown && size > sizeLimit)
        return FileError(3212, path);
    // Appending touches each page of the memory once; filling a resized text would do it twice.
    content.reserve(unknown ? 0 : size);
    CQvError error = ReadInBlocks(path, [&](std::string_view block) { content.append(block); });
    if (error.IsError())
        content.clear();
    return error.SetErrFileAndLine();
}

bool HaveSameContent(const fs::path& one, const fs::path& other)
{
    std::string content, otherContent;
    return !ReadWholeFile(one, content).IsError() && !ReadWholeFile(other, otherContent).IsError() &&
           content == otherContent;
}

CQvError RemoveForGood(const fs::path& file)
{
    std::error_code error;
    const bool wasThere = fs::remove(file, error);
    if (!error && wasThere && !DidFolderReachTheDisk(file))
        error = std::make_error_code(std::errc::io_error);
    return error ? CQvError(FilledText(8001, {TextFromPath(file), SystemMessage(error)})).SetErrFileAndLine()
                 : CQvError();
}

} // namespace qv
