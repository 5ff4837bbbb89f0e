// Writing a file so that the old one survives every failure: the new content grows in a file beside the
// target and takes its place only when it is complete on the disk.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/files/heldfile.h"

#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

enum class Backup
{
    None,
    KeepOldAsBak
};

class SafeFile
{
public:
    // Without Commit the target stays as it was.
    explicit SafeFile(std::filesystem::path target, Backup backup = Backup::None);
    ~SafeFile();

    // Owner, group and rights are those of the target. A new file may take them from another one.
    void TakeRightsOf(const std::filesystem::path& file);

    CQvError Open();
    // Failures are kept and reported by Commit, so that writers need no test after every piece.
    void Write(std::string_view bytes);
    void Write(std::span<const std::byte> bytes);
    // Goes back to an earlier place, for headers that are known only at the end.
    void Seek(std::uint64_t position);
    // Brings everything to the disk, still beside the target: for files that take their places together or not at all.
    CQvError Prepare();
    // The new content is held before it takes its place, so there is no moment in which it seems left behind.
    HeldFile Hold() const;
    CQvError Commit();

private:
    struct State;
    std::unique_ptr<State> state_;
};

// A large content in the order of the file. Joining it would take longer than making it.
using FilePieces = std::vector<std::string>;

// The whole content in one call.
CQvError WriteWholeFile(const std::filesystem::path& target, std::string_view content, Backup backup = Backup::None);
CQvError WriteWholeFile(const std::filesystem::path& target, const FilePieces& content, Backup backup = Backup::None);
// `sizeLimit` guards against files that no sensible caller means.
CQvError ReadWholeFile(const std::filesystem::path& path, std::string& content,
                       std::uint64_t sizeLimit = std::uint64_t(4) << 30);
// False also when one of them cannot be read.
bool HaveSameContent(const std::filesystem::path& one, const std::filesystem::path& other);
// Names of files stand in their folder. Until that is on the disk, a power cut brings back what it held before.
bool DidFolderReachTheDisk(const std::filesystem::path& file);
// Returns when no power cut can bring the file back. One that is not there is no failure.
CQvError RemoveForGood(const std::filesystem::path& file);

} // namespace qv
