#include "core/exchange/jobfiles.h"

#include "core/coretext.h"
#include "core/exchange/batch/batchfile.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/filehead.h"
#include "core/exchange/pointlist.h"
#include "core/exchange/pqf/jobfile.h"
#include "core/exchange/readinglog.h"
#include "core/exchange/registersearch.h"
#include "core/exchange/sorta/sortafile.h"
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

qv::OpenedJob ReadJob(const std::filesystem::path& path, const DatabaseSettings& settings,
                      const qv::CodeSetChooser& chooseCodeSet, qv::OperationHost& host, qv::ReadingLog& log)
{
    switch (qv::GetFileFormatByExt(path)) {
    case qv::JobFormat::Job:
        return qv::ReadJobFile(path, settings, chooseCodeSet, host, log);
    case qv::JobFormat::Export:
        return qv::ReadSortaJob(path, qv::SortaKind::Pqv, settings, chooseCodeSet, host, log);
    case qv::JobFormat::Sorta:
        return qv::ReadSortaJob(path, qv::SortaKind::Stq, settings, chooseCodeSet, host, log);
    case qv::JobFormat::Batch:
        return qv::ReadBatchJob(path, settings, chooseCodeSet, host, log);
    default:
        return {nullptr, nullptr, false, UnknownFormat(path), {}};
    }
}

qv::Result<qv::ReadingReport> ImportObjects(CGDatabase& database, const std::filesystem::path& path,
                                            qv::OperationHost& host, qv::ReadingLog& log)
{
    switch (qv::GetFileFormatByExt(path)) {
    case qv::JobFormat::Export:
        return qv::ImportSorta(database, path, qv::SortaKind::Pqv, host, log);
    case qv::JobFormat::Sorta:
        return qv::ImportSorta(database, path, qv::SortaKind::Stq, host, log);
    case qv::JobFormat::Batch:
        return qv::ImportBatch(database, path, host, log);
    case qv::JobFormat::Job:
        return CQvError("Funkcja wprowadzania wsadowego\nnie obsługuje formatu PQF."_pl).SetErrFileAndLine();
    default:
        return UnknownFormat(path);
    }
}

CQvError SavePacked(const CGDatabase& database, const std::filesystem::path& path, const qv::SaveOptions& options,
                    qv::OperationHost& host)
{
    qv::Result<qv::FilePieces> packed = qv::PackJob(database, path, options.selection, host);
    if (packed.IsError())
        return packed.error;
    return qv::WriteWholeFile(path, packed.value, options.keepBackup ? qv::Backup::KeepOldAsBak : qv::Backup::None);
}

// The register that lies beside the open job goes with it to another folder. Replacing another one there needs the
// user's consent.
CQvError KeepRegisterBeside(const std::filesystem::path& target, const qv::SaveOptions& options,
                            qv::OperationHost& host)
{
    using namespace qv;
    const JobFormat format = GetFileFormatByExt(target);
    if (!options.codeRegister || (format != JobFormat::Job && format != JobFormat::Export) ||
        options.currentFile.empty())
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

qv::JobFormat qv::GetFileFormatByExt(const std::filesystem::path& path)
{
    const std::string extension = ToLower(TextFromPath(path.extension()));
    for (const auto& [known, format] : {std::pair{".pqf", JobFormat::Job},
                                        {".pqv", JobFormat::Export},
                                        {".stq", JobFormat::Sorta},
                                        {".wsd", JobFormat::Batch},
                                        {".eks", JobFormat::Batch},
                                        {".txt", JobFormat::Points}})
        if (extension == known)
            return format;
    // Autosaved copies are job files.
    return extension.starts_with(".az") ? JobFormat::Job : JobFormat::Unknown;
}

qv::OpenedJob qv::OpenJobFile(const std::filesystem::path& path, const DatabaseSettings& settings,
                              const CodeSetChooser& chooseCodeSet, OperationHost& host)
{
    ReadingLog log;
    OpenedJob job = ReadJob(path, settings, chooseCodeSet, host, log);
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
    const JobFormat format = GetFileFormatByExt(path);
    SaveOptions options = given;
    std::vector<OBJHANDLE> selection;
    if (given.selection) {
        selection = ExtendWriteSelection(
            database, *given.selection, {given.withRelatedObjects, given.withVertexPoints || format == JobFormat::Job});
        options.selection = selection;
    }
    if (options.checksObjects && format == JobFormat::Batch)
        if (CQvError refused = AskAboutRelations(database, options.selection, host); refused.IsError())
            return refused;
    if (options.checksObjects)
        if (CQvError refused = AskAboutFaults(database, options.selection, host); refused.IsError())
            return refused;
    if (CQvError refused = KeepRegisterBeside(path, options, host); refused.IsError())
        return refused;
    switch (format) {
    case JobFormat::Job:
        return NotSaved(path, SavePacked(database, path, options, host));
    case JobFormat::Export:
        return NotSaved(path, WriteSorta(database, path, SortaKind::Pqv, options, host));
    case JobFormat::Sorta:
        return NotSaved(path, WriteSorta(database, path, SortaKind::Stq, options, host));
    case JobFormat::Batch:
        return NotSaved(path, WriteBatch(database, path, options, host));
    case JobFormat::Points:
        return NotSaved(path, WritePointList(database, path, options));
    default:
        return UnknownFormat(path);
    }
}

qv::Result<qv::ReadingReport> qv::ImportFile(CGDatabase& database, const std::filesystem::path& path,
                                             OperationHost& host)
{
    ReadingLog log;
    Result<ReadingReport> outcome = ImportObjects(database, path, host, log);
    const CQvError& error = outcome.error;
    CloseLog(log,
             error.IsError() ? Format("%s\nBłąd importu (%i). Nie wczytano żadnych obiektów."_pl, error.GetMessage(),
                                      error.GetCode())
                             : CountsText(outcome.value),
             path, database.GetRegister().GetOffice(), outcome.value, host);
    return outcome;
}
