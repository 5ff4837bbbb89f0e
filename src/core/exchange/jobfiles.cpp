#include "core/exchange/jobfiles.h"

#include "core/coretext.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/fileformats.h"
#include "core/exchange/filehead.h"
#include "core/exchange/pqf/jobfile.h"
#include "core/exchange/readinglog.h"
#include "core/exchange/registersearch.h"
#include "core/exchange/writecheck.h"
#include "core/exchange/writeselection.h"
#include "core/operationhost.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

namespace {

CQvError UnknownFormat(const std::filesystem::path& path)
{
    return CQvError("Wybrany format pliku nie jest obsługiwany:\n"_pl + qv::TextFromPath(path)).SetErrFileAndLine();
}

// Every reading ends here, so that what it noted reaches the user however it went.
void CloseLog(qv::ReadingLog& log, std::string_view outcome, const std::filesystem::path& dataFile, int officeIndex,
              qv::ReadingReport& report, qv::OperationHost& host)
{
    if (log.IsEmpty())
        return;
    log.Add(outcome);
    report.log = log.Write(dataFile, qv::ReleaseLine(officeIndex));
    host.Log(log.Text());
    if (!report.log.empty())
        host.OfferLog(report.log);
}

std::string CountsText(const qv::ReadingReport& report)
{
    return qv::FormatInserts(qv::CoreText(1316), report.loaded, report.found);
}

// The register that lies beside the open job goes with it to another folder. Replacing another one there needs the
// user's consent.
CQvError KeepRegisterBeside(const std::filesystem::path& target, const qv::SaveOptions& options,
                            qv::OperationHost& host)
{
    using namespace qv;
    if (!options.codeRegister || !FindFileFormat(target).takesRegister || options.currentFile.empty())
        return {};
    const std::filesystem::path registerFile = options.codeRegister->GetRegisterFile();
    if (!LiesBeside(registerFile, options.currentFile) || LiesBeside(registerFile, target))
        return {};
    std::error_code unknown;
    const std::filesystem::path folder = target.parent_path();
    if (std::filesystem::exists(FindWithoutCase(folder / registerFile.filename()), unknown) &&
        host.Ask(FormatInserts(CoreText(1335), TextFromPath(target)), Choices::OkCancel, Answer::Cancel) != Answer::Yes)
        return StoppedByUser();
    return options.codeRegister->CopyRegisterFiles(folder, !options.selection).SetErrFileAndLine();
}

} // namespace

qv::OpenedJob qv::OpenJobFile(const std::filesystem::path& path, const DatabaseSettings& settings,
                              const CodeSetChooser& chooseCodeSet, OperationHost& host)
{
    const FileFormat& format = FindFileFormat(path);
    if (!format.open)
        return {nullptr, nullptr, false, UnknownFormat(path), {}};
    ReadingLog log;
    OpenedJob job = format.open(path, settings, chooseCodeSet, host, log);
    CloseLog(log, job.database ? CountsText(job.report) : job.error.GetMessage(), path,
             job.codeRegister ? job.codeRegister->GetOffice() : 0, job.report, host);
    return job;
}

qv::Result<qv::FilePieces> qv::PackJobFile(const CGDatabase& database, const std::filesystem::path& path)
{
    SilentHost host;
    return PackJob(database, path, std::nullopt, host);
}

CQvError qv::SaveJobFile(CGDatabase& database, const std::filesystem::path& path, const SaveOptions& given,
                         OperationHost& host)
{
    const FileFormat& format = FindFileFormat(path);
    if (!format.write)
        return UnknownFormat(path);
    SaveOptions options = given;
    std::vector<OBJHANDLE> selection;
    if (given.selection) {
        selection = ExtendWriteSelection(database, *given.selection,
                                         {given.withRelatedObjects, given.withVertexPoints || format.holdsWholeJob});
        options.selection = selection;
    }
    if (options.checksObjects && !format.holdsRelations)
        if (CQvError refused = AskAboutRelations(database, options.selection, host); refused.IsError())
            return refused;
    if (options.checksObjects)
        if (CQvError refused = AskAboutFaults(database, options.selection, host); refused.IsError())
            return refused;
    if (CQvError refused = KeepRegisterBeside(path, options, host); refused.IsError())
        return refused;
    return NotSaved(path, format.write(database, path, options, host));
}

qv::Result<qv::ReadingReport> qv::ImportFile(CGDatabase& database, const std::filesystem::path& path,
                                             OperationHost& host)
{
    const FileFormat& format = FindFileFormat(path);
    if (format.format == JobFormat::Job)
        return CQvError("Funkcja wprowadzania wsadowego\nnie obsługuje formatu PQF."_pl).SetErrFileAndLine();
    if (!format.import)
        return UnknownFormat(path);
    ReadingLog log;
    Result<ReadingReport> outcome = format.import(database, path, host, log);
    const CQvError& error = outcome.error;
    CloseLog(log,
             error.IsError() ? Format("%s\nBłąd importu (%i). Nie wczytano żadnych obiektów."_pl, error.GetMessage(),
                                      error.GetCode())
                             : CountsText(outcome.value),
             path, database.GetRegister().GetOffice(), outcome.value, host);
    return outcome;
}
