// Automatic copies of unsaved work: where they lie, what they say of themselves, and how the one of a job is found
// again. Neither name nor date of a copy tell whose work it holds: praca.pqf and praca.pqv share the names of their
// copies, and dates change whenever somebody moves a folder. So every copy says it itself.
#pragma once

#include "gui/shell/filestamp.h"
#include "qvcommon/base/result.h"
#include "qvcommon/files/heldfile.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace qv {

struct CopyOrigin
{
    std::filesystem::path job = {}; // whose changes the copy holds; empty: of a job without a file
    FileStamp jobState = {};        // of that file when the work on it began
    std::string maker = {};         // user and machine
    std::int64_t time = 0;          // milliseconds since 1970
    std::string jobSum = {};        // of that file's content; empty: nobody found it out

    // Of this user, now.
    static CopyOrigin Now(const std::filesystem::path& job, const FileStamp& jobState);
    std::string ToNote() const;
    // Nothing: the copy does not say it, as those of earlier versions.
    static std::optional<CopyOrigin> FromNote(const std::string& note);
};

// Found once for each state of a file, since a county's takes its time.
class FileSum
{
public:
    // Empty when the file is in another state.
    std::string Of(const std::filesystem::path& file, const FileStamp& state);

private:
    std::filesystem::path file_;
    FileStamp state_;
    std::string sum_;
};

// A copy that nobody works with: its program was ended by accident.
struct LeftCopy
{
    std::filesystem::path file;
    CopyOrigin origin;

    // The job's file was written after the work on the copy began, so the copy lacks what is new there.
    bool IsJobNewer() const;
    bool IsOfSomebodyElse() const;
};

// `place` is the file beside which a copy lies: the job itself, or where a job without a file would be saved.
// The newest copy counts, and none that the user declined. Without one, the job may have had another name.
std::optional<LeftCopy> FindLeftCopy(const std::filesystem::path& job, const std::filesystem::path& place);
// The user does not want the copy. It stays, but is not found again.
void DeclineCopy(const std::filesystem::path& copy);

struct TakenCopy
{
    std::filesystem::path file = {};
    HeldFile held = {};
};
// The first free name, which no other program gets from then on. When all are taken, the oldest copy goes
// that no running program works with.
Result<TakenCopy> TakeCopyName(const std::filesystem::path& place);
// For copies of a job whose own folder takes none.
std::filesystem::path SecondPlace(const std::filesystem::path& place);

bool IsCopyName(const std::filesystem::path& file);

} // namespace qv
