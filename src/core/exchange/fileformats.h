// Every kind of data file in one table: what it is called, how its names end, and what the program can do with it.
// Questions for files, opening, importing and writing all follow this table, so a new kind is one new row.
#pragma once

#include "core/exchange/jobfiles.h"
#include "core/exchange/readinglog.h"
#include "qvcommon/base/flags.h"

#include <span>
#include <string_view>
#include <vector>

namespace qv {

enum class JobFormat
{
    Job,    // the program's own
    Export, // of the centre's system
    Sorta,
    Batch,
    Points, // a table of points as text
    Unknown,
};

// The questions for a file that offer a kind.
enum class FileUse : unsigned
{
    OpenJob = 1,
    SaveJob = 2,
    Import = 4,
    Export = 8, // of chosen objects
};
QV_FLAG_OPERATORS(FileUse)

struct FileFormat
{
    JobFormat format = JobFormat::Unknown;
    std::string_view name;                    // in questions for a file
    std::vector<std::string_view> extensions; // in small letters; the first is the usual one
    Flags<FileUse> offeredFor;

    // Null: the program cannot do this with such a file.
    OpenedJob (*open)(const std::filesystem::path& path, const DatabaseSettings& settings,
                      const CodeSetChooser& chooseCodeSet, OperationHost& host, ReadingLog& log) = nullptr;
    Result<ReadingReport> (*import)(CGDatabase& database, const std::filesystem::path& path, OperationHost& host,
                                    ReadingLog& log) = nullptr;
    // Gives the number of objects in the file: see SaveOptions.
    Result<std::size_t> (*write)(CGDatabase& database, const std::filesystem::path& path, const SaveOptions& options,
                                 OperationHost& host) = nullptr;

    bool holdsWholeJob = false; // also the drawing, the rasters and what the map shows
    bool holdsRelations = true; // between objects
    bool takesRegister = false; // a register that lies beside the open job goes with the file to another folder
};

std::span<const FileFormat> FileFormats();
// By the ending of the name, without case. None has the kind Unknown and can nothing.
const FileFormat& FindFileFormat(const std::filesystem::path& path);
JobFormat GetFileFormatByExt(const std::filesystem::path& path);

// Copies that the program saves by itself end so, in this order.
std::span<const std::string_view> AutoSaveExtensions();

} // namespace qv
