// SORTA exchange files: the plain form ("stq") that other programs read and write, and the form of the documentation
// centre's system ("pqv"), sealed by a checksum.
#pragma once

#include "core/exchange/jobfiles.h"
#include "core/exchange/readinglog.h"
#include "core/exchange/sorta/records.h"

namespace qv {

OpenedJob ReadSortaJob(const std::filesystem::path& path, SortaKind kind, const DatabaseSettings& settings,
                       const CodeSetChooser& chooseCodeSet, OperationHost& host, ReadingLog& log);
Result<ReadingReport> ImportSorta(CGDatabase& database, const std::filesystem::path& path, SortaKind kind,
                                  OperationHost& host, ReadingLog& log);
// Gives the number of objects in the file.
Result<std::size_t> WriteSorta(CGDatabase& database, const std::filesystem::path& path, SortaKind kind,
                               const SaveOptions& options, OperationHost& host);

} // namespace qv
