#include "core/exchange/jobfiles.h"

#include "core/coretext.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/pointlist.h"
#include "core/exchange/pqf/jobfile.h"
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

CQvError SavePacked(const CGDatabase& database, const std::filesystem::path& path, const qv::SaveOptions& options,
                    qv::OperationHost& host)
{
    qv::Result<std::string> packed = qv::PackJob(database, path, options.selection, host);
    if (packed.IsError())
        return packed.error.SetErrFileAndLine();
    return qv::WriteWholeFile(path, packed.value, options.keepBackup ? qv::Backup::KeepOldAsBak : qv::Backup::None)
        .SetErrFileAndLine();
}

// The register that lies beside the open job goes with it to another folder. Replacing another one there needs the
// user's consent.
CQvError KeepRegisterBeside(const std::filesystem::path& target, const qv::SaveOptions& options,
                            qv::OperationHost& host)
{
    using namespace qv;
    const JobFormat format = FormatOfFile(target);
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

qv::JobFormat qv::FormatOfFile(const std::filesystem::path& path)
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
    switch (FormatOfFile(path)) {
    case JobFormat::Job:
        return ReadJobFile(path, settings, chooseCodeSet, host);
    case JobFormat::Export:
        return ReadSortaJob(path, SortaKind::Pqv, settings, chooseCodeSet, host);
    case JobFormat::Sorta:
        return ReadSortaJob(path, SortaKind::Stq, settings, chooseCodeSet, host);
    default:
        return {nullptr, nullptr, false, UnknownFormat(path), {}};
    }
}

qv::Result<std::string> qv::PackJobFile(const CGDatabase& database, const std::filesystem::path& path)
{
    SilentHost host;
    return PackJob(database, path, std::nullopt, host);
}

CQvError qv::SaveJobFile(const CGDatabase& database, const std::filesystem::path& path, const SaveOptions& given,
                         OperationHost& host)
{
    const JobFormat format = FormatOfFile(path);
    SaveOptions options = given;
    std::vector<OBJHANDLE> selection;
    if (given.selection) {
        selection = GrowSelection(database, *given.selection,
                                  {given.withRelatedObjects, given.withVertexPoints || format == JobFormat::Job});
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
        return SavePacked(database, path, options, host);
    case JobFormat::Export:
        return WriteSorta(database, path, SortaKind::Pqv, options, host);
    case JobFormat::Sorta:
        return WriteSorta(database, path, SortaKind::Stq, options, host);
    case JobFormat::Points:
        return WritePointList(database, path, options);
    default:
        return UnknownFormat(path);
    }
}

qv::Result<qv::ReadingReport> qv::ImportFile(CGDatabase& database, const std::filesystem::path& path,
                                             OperationHost& host)
{
    switch (FormatOfFile(path)) {
    case JobFormat::Export:
        return ImportSorta(database, path, SortaKind::Pqv, host);
    case JobFormat::Sorta:
        return ImportSorta(database, path, SortaKind::Stq, host);
    case JobFormat::Job:
        return CQvError("Funkcja wprowadzania wsadowego\nnie obsługuje formatu PQF."_pl).SetErrFileAndLine();
    default:
        return UnknownFormat(path);
    }
}
