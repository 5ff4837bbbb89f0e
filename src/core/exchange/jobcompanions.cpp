/*
 * Brings the files that stand beside one job file to the path of another. TakeCompanionsAlong goes
 * through a table that tells for each kind how its path is made and whether it goes along, and
 * TakeAlong copies the file or clears its place at the target.
 */
#include "core/exchange/jobcompanions.h"

#include "core/register/coderegister.h"
#include "qvcommon/files/safefile.h"

#include <string>

namespace {

std::filesystem::path ViewOf(std::filesystem::path jobFile)
{
    return CGCodeRegister::GetConfigFileName(CGCodeRegister::CurrentJobConfiguration(), jobFile);
}

// Automatic copies are not among them: they name the job whose work they hold, and may be all that is left of it.
struct Companion
{
    std::filesystem::path (*of)(std::filesystem::path jobFile);
    bool goesAlong;
};
constexpr Companion companions[] = {
    {ViewOf, true}, {qv::RequestFileOf, false}, // the centre answers once
};

CQvError TakeAlong(const std::filesystem::path& from, const std::filesystem::path& to)
{
    std::error_code unreadable;
    // Without a source the target is removed, or a file left there by another job would pass for a
    // companion of this one.
    if (from.empty() || !std::filesystem::exists(from, unreadable))
        return qv::RemoveForGood(to).SetErrFileAndLine();
    std::string content;
    if (CQvError error = qv::ReadWholeFile(from, content); error.IsError())
        return error.SetErrFileAndLine();
    return qv::WriteWholeFile(to, content).SetErrFileAndLine();
}

} // namespace

std::filesystem::path qv::RequestFileOf(std::filesystem::path jobFile)
{
    // Appended to the whole name: job.pqv gives job.pqv.token.
    return jobFile += ".token";
}

CQvError qv::TakeCompanionsAlong(const std::filesystem::path& from, const std::filesystem::path& to)
{
    // For one and the same file the loop would remove the job's own request file.
    std::error_code unreadable;
    if (std::filesystem::equivalent(from, to, unreadable))
        return {};
    CQvError first;
    for (const Companion& companion : companions) {
        const bool goes = companion.goesAlong && !from.empty();
        const CQvError error = TakeAlong(goes ? companion.of(from) : std::filesystem::path(), companion.of(to));
        // A failure does not keep the other companions from their turn; the first one is reported.
        if (error.IsError() && !first.IsError())
            first = error;
    }
    return first;
}
