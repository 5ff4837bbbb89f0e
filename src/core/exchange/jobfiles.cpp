#include "core/exchange/jobfiles.h"

#include "core/exchange/pqf/jobfile.h"
#include "core/exchange/sorta/sortafile.h"
#include "core/operationhost.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

namespace {

CQvError UnknownFormat(const std::filesystem::path& path)
{
    return CQvError("Nieznany rodzaj pliku:\n"_pl + qv::TextFromPath(path)).SetErrFileAndLine();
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

CQvError qv::SaveJobFile(const CGDatabase& database, const std::filesystem::path& path, const SaveOptions& options,
                         OperationHost& host)
{
    const JobFormat format = FormatOfFile(path);
    if (format == JobFormat::Batch || format == JobFormat::Points || format == JobFormat::Unknown)
        return UnknownFormat(path);
    if (options.check)
        if (CQvError refused = options.check(database); refused.IsError())
            return refused.SetErrFileAndLine();
    if (format == JobFormat::Export || format == JobFormat::Sorta)
        return WriteSorta(database, path, format == JobFormat::Export ? SortaKind::Pqv : SortaKind::Stq, options, host);
    Result<std::string> packed = PackJob(database, path, options.selection, host);
    if (packed.IsError())
        return packed.error.SetErrFileAndLine();
    return WriteWholeFile(path, packed.value, options.keepBackup ? Backup::KeepOldAsBak : Backup::None)
        .SetErrFileAndLine();
}

qv::Result<qv::ReadingReport> qv::ImportFile(CGDatabase& database, const std::filesystem::path& path,
                                             OperationHost& host)
{
    switch (FormatOfFile(path)) {
    case JobFormat::Export:
        return ImportSorta(database, path, SortaKind::Pqv, host);
    case JobFormat::Sorta:
        return ImportSorta(database, path, SortaKind::Stq, host);
    default:
        return UnknownFormat(path);
    }
}
