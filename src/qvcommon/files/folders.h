// Folders and the files in them: creating, listing, copying and removing, and names for temporary files.
#pragma once

#include "qvcommon/base/result.h"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Creates all missing levels. A folder that existed already gives a warning, so that callers can tell.
CQvError make_path(const std::filesystem::path& folder);
// The same for the folder of a file.
CQvError make_path_file(const std::filesystem::path& file);

struct QvPathParts
{
    std::string drive;
    std::string folder; // begins and ends with a separator
    std::string name;
    std::string extension; // with its point
};
QvPathParts QvSplitPath(const std::filesystem::path& path);

// Creates the first free one of prefix0.extension, prefix1.extension ... and leaves it empty.
qv::Result<std::filesystem::path> QvGetTmpFileName(const std::filesystem::path& folder, std::string_view prefix,
                                                   std::string_view extension);

namespace qv {
// Also a file of another owner.
bool IsReadOnly(const std::filesystem::path& path);
} // namespace qv

enum class QvReadOnlyFiles
{
    Keep,
    Remove
};
// Removes the folder with everything in it. Links are removed, what they lead to stays. Refuses whatever holds the
// user's home folder.
CQvError QvRemoveDirectory(const std::filesystem::path& folder, QvReadOnlyFiles readOnly = QvReadOnlyFiles::Keep);

// Patterns know "*" and "?" and pass over case; an empty one and "*.*" mean every file. Sorted by path.
std::vector<std::filesystem::path> QvFilesNameInPath(const std::filesystem::path& folder, bool recurse = false,
                                                     std::string_view pattern = {});
// Looks only into sub-folders that match the pattern too.
int QvCountFilesInPath(const std::filesystem::path& folder, bool recurse, std::string_view pattern = {},
                       std::span<const std::string> excludedExtensions = {});

// A folder for temporary files that belongs to this process alone and goes with it.
const std::filesystem::path& QvGetExtDBFilesDirectory();
void QvCleanExtDBFilesDirectory();

// The name that the user gave to the disk which holds the path.
std::optional<std::string> GetVolumeLabel(const std::filesystem::path& path);
