// What the surveyor hands back to the documentation centre: the new and changed objects of a job in one archive, with
// a control file that lets the centre see whether they arrived as they were sent.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/progress.h"
#include "qvcommon/base/result.h"

#include <filesystem>
#include <string>
#include <vector>

namespace qv {

class OperationHost;

struct ChangesForCentre
{
    std::vector<OBJHANDLE> objects;
    std::vector<OBJHANDLE> onlyRedrawn; // their labels or symbols moved, nothing else
    std::string leftOut = {};           // names those that the job has no rights to, and the way out

    bool IsEmpty() const { return objects.empty() && onlyRedrawn.empty(); }
    std::vector<OBJHANDLE> Joined() const;
};

// While a stage is being corrected only what belongs to it. An error when an object among them has faults, or when
// there is nothing to hand back.
Result<ChangesForCentre> CollectChangesForCentre(const CGDatabase& database, const ProgressFunction& progress = {});

struct PackageOptions
{
    std::filesystem::path folder;
    std::filesystem::path name; // of the job, without an ending
    CQvDateTime time;           // becomes the time of submission
    bool isSplit = false;       // one file for each database of the centre
    bool fullPrecision = true;  // of coordinates
};

// The archive stands complete in the folder, or everything is as it was: files, the job's time of submission and the
// marks of its objects. Gives the path of the archive.
Result<std::filesystem::path> WriteCentrePackage(CGDatabase& database, const std::vector<OBJHANDLE>& objects,
                                                 const PackageOptions& options, OperationHost& host);

} // namespace qv
