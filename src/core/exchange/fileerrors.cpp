#include "core/exchange/fileerrors.h"

#include "core/operationhost.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

namespace {

// Errors of the file system name the file too; once is enough.
std::string WithoutFile(std::string message, const std::filesystem::path& file)
{
    const std::string ending = ":\n'" + qv::TextFromPath(file) + "'";
    if (message.ends_with(ending))
        message.replace(message.size() - ending.size(), ending.size(), ".");
    return message;
}

CQvError WithFile(const char* text, const std::filesystem::path& file, CQvError reason, std::string_view why)
{
    if (!reason.IsError() || reason.IsCancelled())
        return reason;
    CQvError failure(qv::Format(text, qv::TextFromPath(file), why), reason.GetExplanation(), reason.GetCode());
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
    const auto is = [&](int text) { return reason.GetMessage() == FilledText(text, file); };
    const std::string why = is(3200)   ? "Błąd otwarcia pliku do zapisu."_pl
                            : is(3213) ? "Błąd zapisu do pliku."_pl
                                       : WithoutFile(reason.GetMessage(), file);
    return WithFile("Błąd podczas zapisu do pliku '%s'.\n%s"_pl, file, std::move(reason), why);
}

CQvError qv::NotRead(const std::filesystem::path& file, CQvError reason)
{
    const std::string why = WithoutFile(reason.GetMessage(), file);
    return WithFile("Błąd podczas odczytu pliku '%s'.\n%s"_pl, file, std::move(reason), why);
}
