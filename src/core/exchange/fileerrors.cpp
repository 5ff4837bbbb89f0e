#include "core/exchange/fileerrors.h"

#include "core/operationhost.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

namespace {

CQvError WithFile(const char* text, const std::filesystem::path& file, CQvError reason)
{
    if (!reason.IsError() || reason.IsCancelled())
        return reason;
    const std::string name = qv::TextFromPath(file), ending = ":\n'" + name + "'";
    // Errors of the file system name the file too; once is enough.
    std::string message = reason.GetMessage();
    if (message.ends_with(ending))
        message.replace(message.size() - ending.size(), ending.size(), ".");
    CQvError failure(qv::Format(text, name, message), reason.GetExplanation(), reason.GetCode());
    failure.SetErrStack(reason.GetStack());
    return failure;
}

} // namespace

CQvError qv::DamagedFile(std::string_view message, std::source_location where)
{
    return CQvError(message.empty() ? "Błędny lub uszkodzony plik!"_pl : message, {}, ErrorDamaged)
        .SetErrFileAndLine(where);
}

CQvError qv::StoppedByUser()
{
    return CQvError("Przerwanie użytkownika!"_pl, {}, CQvError::CodeCancelled).SetErrFileAndLine();
}

CQvError qv::WaitForDisk(OperationHost& host, double percent, const std::function<CQvError()>& work)
{
    CQvError error;
    const bool isWanted = RunAside([&] { error = work(); }, [&] { return host.Progress(percent); });
    return error.IsError() || isWanted ? error : StoppedByUser();
}

CQvError qv::NotSaved(const std::filesystem::path& file, CQvError reason)
{
    return WithFile("Błąd podczas zapisu do pliku '%s'.\n%s"_pl, file, std::move(reason));
}

CQvError qv::NotRead(const std::filesystem::path& file, CQvError reason)
{
    return WithFile("Błąd podczas odczytu pliku '%s'.\n%s"_pl, file, std::move(reason));
}
