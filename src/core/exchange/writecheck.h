// What the user is asked before objects go into a file.
#pragma once

#include "core/database/objectset.h"
#include "core/exchange/jobfiles.h"

#include <optional>
#include <span>
#include <string>

namespace qv {

// Analyses the objects, or all of the job. Cancelled when the user would rather mend them first. Nobody is asked when
// all of the faulty ones are known; those that the user lets pass become so.
CQvError AskAboutFaults(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection,
                        OperationHost& host, ObjectSet* known = nullptr);
// Whether there is a relation of which both ends are written.
bool HasObjectRelations(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection);
// Asks before they go into a file of a format that holds none.
CQvError AskAboutRelations(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection,
                           OperationHost& host);

// What of the job a file of this name has no place for, as the user reads it; empty: it holds everything.
std::string FindLosses(const CGDatabase& database, const std::filesystem::path& file);
CQvError AskAboutLosses(const CGDatabase& database, const std::filesystem::path& file, OperationHost& host);

} // namespace qv
