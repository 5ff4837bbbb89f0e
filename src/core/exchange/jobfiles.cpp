#include "core/exchange/jobfiles.h"

#include "core/exchange/pqf/jobfile.h"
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
    if (FormatOfFile(path) == JobFormat::Job)
        return ReadJobFile(path, settings, chooseCodeSet, host);
    return {nullptr, nullptr, false, UnknownFormat(path)};
}

qv::Result<std::string> qv::PackJobFile(const CGDatabase& database, const std::filesystem::path& path)
{
    SilentHost host;
    return PackJob(database, path, std::nullopt, host);
}

CQvError qv::SaveJobFile(const CGDatabase& database, const std::filesystem::path& path, const SaveOptions& options,
                         OperationHost& host)
{
    if (FormatOfFile(path) != JobFormat::Job)
        return UnknownFormat(path);
    if (options.check)
        if (CQvError refused = options.check(database); refused.IsError())
            return refused.SetErrFileAndLine();
    Result<std::string> packed = PackJob(database, path, options.selection, host);
    if (packed.IsError())
        return packed.error.SetErrFileAndLine();
    return WriteWholeFile(path, packed.value, options.keepBackup ? Backup::KeepOldAsBak : Backup::None)
        .SetErrFileAndLine();
}

CQvError qv::ImportFile(CGDatabase&, const std::filesystem::path& path, OperationHost&)
{
    return UnknownFormat(path);
}
