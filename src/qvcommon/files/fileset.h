// Files that come into a folder together or not at all, even when the program is ended in the middle of it.
//
// They grow in a folder of their own. When they belong to another file, its replacement decides: until that has
// happened they count for nothing, from then on they take their places, and whoever opens something in the folder next
// finishes what an ended program left to do.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/files/heldfile.h"

#include <filesystem>
#include <string_view>

namespace qv {

class FileSet
{
public:
    explicit FileSet(std::filesystem::path folder, std::filesystem::path leader = {});
    // Without Commit nothing is left of them.
    ~FileSet();
    FileSet(const FileSet&) = delete;
    FileSet& operator=(const FileSet&) = delete;

    const std::filesystem::path& GetFolder() const { return folder_; }
    CQvError Open();
    CQvError Add(const std::filesystem::path& name, std::string_view content);
    // All are there. The leader may be replaced now.
    CQvError Prepare();
    CQvError Commit();

private:
    std::filesystem::path folder_;
    std::filesystem::path leader_;
    std::filesystem::path aside_;
    HeldFile held_; // nobody else may finish it yet
};

void FinishFileSets(const std::filesystem::path& folder);

} // namespace qv
