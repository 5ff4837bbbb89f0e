// The program's own job file: reading it whole, and packing a job into its bytes.
#pragma once

#include "core/exchange/jobfiles.h"
#include "core/exchange/readinglog.h"

#include <string>
#include <string_view>

namespace qv {

OpenedJob ReadJobFile(const std::filesystem::path& path, const DatabaseSettings& settings,
                      const CodeSetChooser& chooseCodeSet, OperationHost& host, ReadingLog& log);

// `path` decides whether the register has to be named. A selection is in table order and holds the points of its lines
// and areas; without one everything is written.
Result<FilePieces> PackJob(const CGDatabase& database, const std::filesystem::path& path,
                           std::optional<std::span<const OBJHANDLE>> selection, OperationHost& host);
// See PrepareJobFile. The note is for JobHeader.
std::function<Result<FilePieces>()> PrepareJob(const CGDatabase& database, const std::filesystem::path& path,
                                               std::function<std::string()> note);

} // namespace qv
