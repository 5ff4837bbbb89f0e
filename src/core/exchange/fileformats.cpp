#include "core/exchange/fileformats.h"

#include "core/exchange/batch/batchfile.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/pointlist.h"
#include "core/exchange/pqf/jobfile.h"
#include "core/exchange/sorta/sortafile.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::array<std::string_view, 10> autoSaveExtensions = {"az$", "az1", "az2", "az3", "az4",
                                                                 "az5", "az6", "az7", "az8", "az9"};

std::size_t CountWritten(const CGDatabase& database, const std::optional<std::span<const OBJHANDLE>>& selection)
{
    if (!selection)
        return database.WithRemoved().CountObjects(OBJSEL::All);
    return static_cast<std::size_t>(std::ranges::count_if(
        *selection, [&](OBJHANDLE handle) { return !database.GetObjectByHandle(handle)->IsVertexPoint(); }));
}

qv::Result<std::size_t> WriteJob(CGDatabase& database, const std::filesystem::path& path,
                                 const qv::SaveOptions& options, qv::OperationHost& host)
{
    qv::Result<qv::FilePieces> packed = qv::PackJob(database, path, options.selection, host);
    if (packed.IsError())
        return packed.error;
    qv::SafeFile file(path, options.keepBackup ? qv::Backup::KeepOldAsBak : qv::Backup::None);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    const auto write = [&] {
        // The memory goes here, too: that of a county takes its time.
        const qv::FilePieces pieces = std::move(packed.value);
        for (const std::string& piece : pieces)
            file.Write(piece);
        return file.Prepare();
    };
    if (CQvError error = qv::WaitForDisk(host, 100, write); error.IsError())
        return error.SetErrFileAndLine();
    if (CQvError error = file.Commit(); error.IsError())
        return error.SetErrFileAndLine();
    return CountWritten(database, options.selection);
}

template <qv::SortaKind Kind>
qv::OpenedJob OpenSorta(const std::filesystem::path& path, const DatabaseSettings& settings,
                        const qv::CodeSetChooser& chooseCodeSet, qv::OperationHost& host, qv::ReadingLog& log)
{
    return qv::ReadSortaJob(path, Kind, settings, chooseCodeSet, host, log);
}

template <qv::SortaKind Kind>
qv::Result<qv::ReadingReport> ImportSorta(CGDatabase& database, const std::filesystem::path& path,
                                          qv::OperationHost& host, qv::ReadingLog& log)
{
    return qv::ImportSorta(database, path, Kind, host, log);
}

template <qv::SortaKind Kind>
qv::Result<std::size_t> WriteSorta(CGDatabase& database, const std::filesystem::path& path,
                                   const qv::SaveOptions& options, qv::OperationHost& host)
{
    return qv::WriteSorta(database, path, Kind, options, host);
}

qv::Result<std::size_t> WritePoints(CGDatabase& database, const std::filesystem::path& path,
                                    const qv::SaveOptions& options, qv::OperationHost& host)
{
    return qv::WritePointList(database, path, options, host);
}

qv::Result<std::size_t> WriteBatch(CGDatabase& database, const std::filesystem::path& path,
                                   const qv::SaveOptions& options, qv::OperationHost& host)
{
    return qv::WriteBatch(database, path, options, host);
}

std::vector<qv::FileFormat> MakeFormats()
{
    using enum qv::FileUse;
    using enum qv::SortaKind;
    using qv::JobFormat;
    return {
        {.format = JobFormat::Job,
         .name = "Pliki PLANORIS Orvex",
         .extensions = {"pqf"},
         .offeredFor = OpenJob | SaveJob | Export,
         .open = qv::ReadJobFile,
         .write = WriteJob,
         .holdsWholeJob = true,
         .takesRegister = true},
        {.format = JobFormat::Export,
         .name = "Pliki eksportu w formacie PLANORIS V",
         .extensions = {"pqv"},
         .offeredFor = OpenJob | SaveJob | Import | Export,
         .open = OpenSorta<Pqv>,
         .import = ImportSorta<Pqv>,
         .write = WriteSorta<Pqv>,
         .takesRegister = true},
        {.format = JobFormat::Sorta,
         .name = "Pliki SORTA w formacie PLANORIS",
         .extensions = {"stq"},
         .offeredFor = Import | Export,
         .open = OpenSorta<Stq>,
         .import = ImportSorta<Stq>,
         .write = WriteSorta<Stq>},
        {.format = JobFormat::Batch,
         .name = "Pliki wsadowe PLANORIS",
         .extensions = {"wsd", "eks"},
         .offeredFor = Import | Export,
         .open = qv::ReadBatchJob,
         .import = qv::ImportBatch,
         .write = WriteBatch,
         .holdsRelations = false},
        {.format = JobFormat::Points,
         .name = "Pliki tekstowe",
         .extensions = {"txt"},
         .offeredFor = Export,
         .write = WritePoints},
        {.format = JobFormat::Job,
         .name = "Kopie automatyczne",
         .extensions = {autoSaveExtensions.begin(), autoSaveExtensions.end()},
         .offeredFor = OpenJob,
         .open = qv::ReadJobFile,
         .write = WriteJob,
         .holdsWholeJob = true},
    };
}

} // namespace

std::span<const qv::FileFormat> qv::FileFormats()
{
    static const std::vector<FileFormat> formats = MakeFormats();
    return formats;
}

const qv::FileFormat& qv::FindFileFormat(const std::filesystem::path& path)
{
    static const FileFormat unknown;
    const std::string ending = ToLower(TextFromPath(path.extension()));
    const auto found = std::ranges::find_if(FileFormats(), [&](const FileFormat& format) {
        return !ending.empty() &&
               std::ranges::find(format.extensions, std::string_view(ending).substr(1)) != format.extensions.end();
    });
    return found == FileFormats().end() ? unknown : *found;
}

qv::JobFormat qv::GetFileFormatByExt(const std::filesystem::path& path)
{
    return FindFileFormat(path).format;
}

std::span<const std::string_view> qv::AutoSaveExtensions()
{
    return autoSaveExtensions;
}
