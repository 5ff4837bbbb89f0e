// Writing a file so that the old one survives every failure: the new content grows in a file beside the
// target and takes its place only when it is complete on the disk.
#pragma once

#include "qvcommon/base/qverror.h"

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
    SafeFile(SafeFile&&) noexcept;
    SafeFile& operator=(SafeFile&&) noexcept;

    CQvError Open();
    // Failures are kept and reported by Commit, so that writers need no test after every piece.
    void Write(std::string_view bytes);
    void Write(std::span<const std::byte> bytes);
    // Goes back to an earlier place, for headers that are known only at the end.
    void Seek(std::uint64_t position);
    std::uint64_t Position() const;
    // Brings everything to the disk, still beside the target: for files that take their places together or not at all.
    CQvError Prepare();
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

} // namespace qv
