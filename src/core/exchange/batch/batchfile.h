// Batch files ("wsd", "eks"): delimited text by which objects go to other survey programs and come from them. A file
// consists of parts:
//
//     #EGiB=_code.n|_status|_number ...     the columns of the objects, behind the category of their codes
//     #_PUNKTY=_code.n|_number|...          those of the points that lines and areas stand on
//     GESDZI|1|17/3                         an object
//     PKTZAL||||||5700050|6500000||Z        its vertices, one on each line
//     #_KONIEC
//
// Relations between objects have no place in them.
#pragma once

#include "core/exchange/jobfiles.h"
#include "core/exchange/readinglog.h"

namespace qv {

OpenedJob ReadBatchJob(const std::filesystem::path& path, const DatabaseSettings& settings,
                       const CodeSetChooser& chooseCodeSet, OperationHost& host, ReadingLog& log);
Result<ReadingReport> ImportBatch(CGDatabase& database, const std::filesystem::path& path, OperationHost& host,
                                  ReadingLog& log);
// Gives the number of objects in the file.
Result<std::size_t> WriteBatch(const CGDatabase& database, const std::filesystem::path& path,
                               const SaveOptions& options, OperationHost& host);

} // namespace qv
