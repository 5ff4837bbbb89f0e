// Opening, saving and importing jobs; the kind of file follows from the ending of its name.
//
// Opening makes a new register and a new database, so the job that is open stays as it is until the caller puts
// the new one in its place. A failed import takes itself back.
#pragma once

#include "core/database/gdatabase.h"
#include "core/database/objectset.h"
#include "core/editing/reasoncounts.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/qverror.h"
#include "qvcommon/base/result.h"
#include "qvcommon/files/safefile.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

namespace qv {

class OperationHost;

// Asked when a data file leaves open which code register it needs, with what is known; nothing: the user gave up.
struct CodeSetWish
{
    std::filesystem::path registerFile;
    int officeIndex = 0;
    std::string officeName = {}; // as the file has it, also when no such centre is installed
    // The file names this one, too, while another lies beside it.
    std::filesystem::path otherRegister = {};
    // The set of the job is not here. Its name; empty when it lay beside the job, since such a set has none.
    std::optional<std::string> missingSet = {};
};
using CodeSetChooser = std::function<std::optional<CodeSetWish>(const CodeSetWish& wish)>;

// What came out of a data file, without plain vertex points.
struct ReadingReport
{
    std::size_t found = 0;
    std::size_t loaded = 0;
    std::size_t alreadyThere = 0;            // the job had this version, or a newer one
    Reasons refusals;                        // why objects were left out
    std::size_t lostOriginals = 0;           // versions to go back to; the objects themselves are there
    std::vector<std::string> leftOut = {};   // parts of objects that the job cannot have
    std::vector<std::string> unknown = {};   // what the code set does not know, kept: a line for each field
    std::vector<std::string> olderWork = {}; // of others, that objects edited later in the job lack
    std::size_t toCheck = 0;                 // objects that the log tells of
    std::string closing;                     // what the user is told in place of the numbers above
    std::string fileFault;                   // of the file as a whole, although its objects could be read
    std::filesystem::path log;               // beside the file; empty when there was nothing to log
    // Of an update from the centre: what is new or was changed without the surveyor, for him to look at.
    std::vector<OBJHANDLE> changed = {};

    std::size_t CountRefused() const { return found - std::min(found, loaded + alreadyThere); }
};

struct OpenedJob
{
    std::unique_ptr<CGCodeRegister> codeRegister;
    std::unique_ptr<CGDatabase> database; // stands on the register
    // Only a complete job may be saved over its file. What a stopped or damaged reading gave is still here.
    bool complete = false;
    CQvError error;
    ReadingReport report;
};
OpenedJob OpenJobFile(const std::filesystem::path& path, const DatabaseSettings& settings,
                      const CodeSetChooser& chooseCodeSet, OperationHost& host);

// Objects that the job cannot take are in the log; an error means that the job is as it was. The report tells of its
// log in either case.
Result<ReadingReport> ImportFile(CGDatabase& database, const std::filesystem::path& path, OperationHost& host);

struct PointColumns
{
    bool code = true;
    bool name = true;
};

struct SaveOptions
{
    bool keepBackup = true;
    bool fullPrecision = true;          // of coordinates in exchange files
    bool isForCentre = false;           // the file is part of what the documentation centre gets
    const ObjectSet* package = nullptr; // all of that; none: the selection
    // The objects are analysed first, and with faults the user decides whether to go on.
    bool checksObjects = false;
    // Of the open job: a register that lies beside its file goes with it to another folder.
    CGCodeRegister* codeRegister = nullptr;
    std::filesystem::path currentFile;
    std::optional<std::span<const OBJHANDLE>> selection; // none: all live objects
    // What goes with the selection. Job files always take the points.
    bool withVertexPoints = false;
    bool withRelatedObjects = false;
    PointColumns pointColumns; // of a point list
    // Gets the number of objects in the file, without plain vertices and versions from before a change.
    std::size_t* written = nullptr;
};
// For a copy that is made while the user goes on: takes the job as it is now. The result packs that into the bytes of a
// job file, once, on any thread and whatever becomes of the job; only database and register have to live until then.
// The note tells of the file itself, and is written there, too.
std::function<Result<FilePieces>()> PrepareJobFile(const CGDatabase& database, const std::filesystem::path& path,
                                                   std::function<std::string()> note = {});
// What stands in the head of a job file, without reading the rest.
std::string ReadJobFileNote(const std::filesystem::path& path);
// A file for the centre gives the job its time of submission, if it has none.
CQvError SaveJobFile(CGDatabase& database, const std::filesystem::path& path, const SaveOptions& options,
                     OperationHost& host);

} // namespace qv
