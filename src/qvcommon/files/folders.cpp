/*
 * Lists, counts, makes and removes folders and files through std::filesystem, with Qt for
 * patterns, disk names and temporary folders. Listing, counting and removing walk the sorted
 * entries that EntriesOf reads in advance, and IsOwnFolder keeps them from following links.
 * QvRemoveDirectory first refuses dangerous targets, then lets a Remover go through the tree and
 * returns its collected messages as one error.
 */
#include "qvcommon/files/folders.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/texttable.h"

#include <QDir>
#include <QFileInfo>
#include <QStorageInfo>
#include <QTemporaryDir>

#include <algorithm>
#include <charconv>

namespace fs = std::filesystem;

namespace {

// "*.*" is handled apart because QDir::match would ask for a point and pass over "README".
// QDir::match also takes several patterns split by spaces or semicolons, so "*.def;*.ini" finds
// either.
bool Matches(const fs::path& name, std::string_view pattern)
{
    return pattern.empty() || pattern == "*.*" || QDir::match(ToQt(pattern), qv::PathToQt(name));
}

// The list is complete before anybody works with it, so callers may remove entries while they go
// through it. A folder that cannot be read gives an empty list, not an error.
std::vector<fs::directory_entry> EntriesOf(const fs::path& folder)
{
    std::vector<fs::directory_entry> entries;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        entries.push_back(*entry);
    std::ranges::sort(entries);
    return entries;
}

// A link to a folder may lead back to where it stands.
bool IsOwnFolder(const fs::directory_entry& entry)
{
    std::error_code error;
    return entry.is_directory(error) && !entry.is_symlink(error);
}

// The pattern chooses files only; with recurse, sub-folders are entered whatever their names. A
// link to a folder is neither listed nor entered.
void ListFiles(const fs::path& folder, bool recurse, std::string_view pattern, std::vector<fs::path>& files)
{
    for (const fs::directory_entry& entry : EntriesOf(folder)) {
        if (std::error_code error; !entry.is_directory(error) && Matches(entry.path().filename(), pattern))
            files.push_back(entry.path());
        if (recurse && IsOwnFolder(entry))
            ListFiles(entry.path(), recurse, pattern, files);
    }
}

// Compares part by part: the folder holds the home folder when its parts run out first. "/home"
// against "/home/user" is used up and gives true; "/home/user/data" stops at "data" and gives
// false. The home folder itself gives true.
bool HoldsHomeFolder(const fs::path& folder)
{
    std::error_code error;
    const fs::path home = fs::weakly_canonical(qv::PathFromQt(QDir::homePath()), error);
    const fs::path removed = fs::weakly_canonical(folder, error);
    return std::ranges::mismatch(removed, home).in1 == removed.end();
}

class Remover
{
public:
    explicit Remover(QvReadOnlyFiles readOnly) : readOnly_(readOnly) {}

    // The folder needs its rights before its entries can be listed and removed, and it goes last
    // because fs::remove takes only empty folders. A file that stays therefore brings a second
    // message for each folder above it.
    void RemoveFolder(const fs::path& folder)
    {
        if (readOnly_ == QvReadOnlyFiles::Remove)
            MakeWritable(folder, fs::perms::owner_all);
        for (const fs::directory_entry& entry : EntriesOf(folder))
            if (IsOwnFolder(entry))
                RemoveFolder(entry.path());
            else
                RemoveFile(entry);
        Remove(folder, 8002);
    }

    CQvError Outcome() const { return messages_.empty() ? CQvError() : CQvError(messages_); }

private:
    void RemoveFile(const fs::directory_entry& entry)
    {
        std::error_code error;
        // A link counts as writable, because status would give the rights of what it leads to, and
        // MakeWritable would change them there. When the status cannot be read, the rights are
        // perms::unknown with the write bit set, and the removal itself is left to fail.
        const bool writable =
            entry.is_symlink(error) || (entry.status(error).permissions() & fs::perms::owner_write) != fs::perms::none;
        // Not every system protects such a file by itself.
        if (!writable && readOnly_ == QvReadOnlyFiles::Keep)
            return Note(8001, entry.path(), std::make_error_code(std::errc::permission_denied));
        if (!writable)
            MakeWritable(entry.path(), fs::perms::owner_write);
        Remove(entry.path(), 8001);
    }

    void MakeWritable(const fs::path& path, fs::perms permissions)
    {
        std::error_code ignored; // removing the file will tell
        fs::permissions(path, permissions, fs::perm_options::add, ignored);
    }

    void Remove(const fs::path& path, int text)
    {
        std::error_code error;
        // A path that is already gone gives false without an error; it is noted as a failure with
        // a reason of its own.
        if (!fs::remove(path, error))
            Note(text, path, error ? error : std::make_error_code(std::errc::no_such_file_or_directory));
    }

    void Note(int text, const fs::path& path, const std::error_code& error)
    {
        messages_ += qv::FilledText(text, {qv::TextFromPath(path), qv::SystemMessage(error)});
    }

    QvReadOnlyFiles readOnly_;
    std::string messages_;
};

// Made at the first call. QTemporaryDir removes the folder with its content when the static object
// is destroyed at the end of the program.
QTemporaryDir& PrivateFolder()
{
    static QTemporaryDir folder;
    return folder;
}

} // namespace

// A missing file is not read-only. The owner's bit alone is not enough: a file of another owner
// with rights 0644 has it, yet isWritable says no. The bit still counts for a user who may write
// everywhere.
bool qv::IsReadOnly(const fs::path& path)
{
    std::error_code unreadable;
    const auto status = fs::status(path, unreadable);
    return fs::exists(status) && ((status.permissions() & fs::perms::owner_write) == fs::perms::none ||
                                  !QFileInfo(PathToQt(path)).isWritable());
}

CQvError make_path(const fs::path& folder)
{
    std::error_code error;
    if (fs::is_directory(folder, error))
        return CQvError::Warning(qv::FilledText(3108, folder));
    fs::create_directories(folder, error);
    return error ? qv::FileError(3107, folder, error) : CQvError();
}

// Made absolute first, since a bare "lista.def" has no parent path; in "/dane" it becomes
// "/dane/lista.def" and leads to "/dane".
CQvError make_path_file(const fs::path& file)
{
    std::error_code error;
    return make_path(fs::absolute(file, error).lexically_normal().parent_path()).SetErrFileAndLine();
}

// "/dane/lista.def" gives an empty drive, "/dane/", "lista" and ".def". Appending "" adds the
// closing separator, and the root name is cut off the folder because it is returned as the drive.
QvPathParts QvSplitPath(const fs::path& path)
{
    std::error_code error;
    const fs::path whole = fs::absolute(path, error).lexically_normal();
    const fs::path folder = whole.parent_path() / "";
    return {qv::TextFromPath(whole.root_name()), qv::TextFromPath(folder).substr(whole.root_name().native().size()),
            qv::TextFromPath(whole.stem()), qv::TextFromPath(whole.extension())};
}

qv::Result<fs::path> QvGetTmpFileName(const fs::path& folder, std::string_view prefix, std::string_view extension)
{
    constexpr int lastNumber = 65534;
    fs::path path;
    for (int number = 0; number <= lastNumber; ++number) {
        // Numbers are written in hexadecimal, so 10 gives "a" and the last one "fffe", which fits
        // the buffer. The file stays on the disk, and the caller has to remove it.
        char digits[8];
        const char* end = std::to_chars(digits, std::end(digits), number, 16).ptr;
        path = folder / qv::PathFromText(
                            std::string(prefix).append(std::string_view(digits, end)).append(".").append(extension));
        // Creating only what does not exist leaves no moment in which another program could take the name.
        QFile file(qv::PathToQt(path));
        if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
            return path;
        // Opening failed although the name is free, so the folder itself refuses and further
        // numbers would not help.
        if (!file.exists())
            break;
    }
    return qv::FileError(3222, path);
}

CQvError QvRemoveDirectory(const fs::path& folder, QvReadOnlyFiles readOnly)
{
    std::error_code error;
    if (fs::is_symlink(folder, error)) {
        fs::remove(folder, error);
        return error ? qv::FileError(8002, folder, error) : CQvError();
    }
    // Resolved first, so that ".." or a link on the way cannot hide the real target. If that
    // fails, whole is empty, equals its empty root path and is refused too.
    const fs::path whole = fs::weakly_canonical(folder, error);
    if (!folder.empty() && whole == whole.root_path())
        return CQvError(qv::CommonText(8000)).SetErrFileAndLine();
    if (folder.empty() || HoldsHomeFolder(whole))
        return CQvError(qv::FilledText(8002, {qv::TextFromPath(folder), ""})).SetErrFileAndLine();
    Remover remover(readOnly);
    remover.RemoveFolder(whole);
    return remover.Outcome().SetErrFileAndLine();
}

std::vector<fs::path> QvFilesNameInPath(const fs::path& folder, bool recurse, std::string_view pattern)
{
    std::vector<fs::path> files;
    ListFiles(folder, recurse, pattern, files);
    return files;
}

int QvCountFilesInPath(const fs::path& folder, bool recurse, std::string_view pattern,
                       std::span<const std::string> excludedExtensions)
{
    int count = 0;
    for (const fs::directory_entry& entry : EntriesOf(folder)) {
        if (!Matches(entry.path().filename(), pattern))
            continue;
        if (IsOwnFolder(entry)) {
            if (recurse)
                count += QvCountFilesInPath(entry.path(), recurse, pattern, excludedExtensions);
            continue;
        }
        const std::string name = qv::TextFromPath(entry.path().filename());
        // Only what follows the last point counts: "a.tar.gz" has "gz". The excluded extensions
        // are thus given without a point, and a name without one is never excluded.
        const std::size_t point = name.rfind('.');
        const std::string extension = point == std::string::npos ? std::string() : name.substr(point + 1);
        const bool excluded = !extension.empty() && std::ranges::any_of(excludedExtensions, [&](const auto& other) {
            return qv::EqualNoCase(other, extension);
        });
        count += !excluded;
    }
    return count;
}

const fs::path& QvGetExtDBFilesDirectory()
{
    static const fs::path path = qv::PathFromQt(PrivateFolder().path());
    return path;
}

// Only the content goes. The folder stays, because its path is handed out for the whole run.
void QvCleanExtDBFilesDirectory()
{
    for (const fs::directory_entry& entry : EntriesOf(QvGetExtDBFilesDirectory())) {
        std::error_code ignored; // a file that is still in use goes with the process
        fs::remove_all(entry.path(), ignored);
    }
}

// A disk without a label gives an empty text; no value means that the path leads to no valid disk.
std::optional<std::string> GetVolumeLabel(const fs::path& path)
{
    const QStorageInfo storage(qv::PathToQt(path));
    return storage.isValid() ? std::optional(FromQt(storage.name())) : std::nullopt;
}
