// What the user is asked before objects go into a file.
#pragma once

#include "core/exchange/jobfiles.h"

#include <optional>
#include <span>

namespace qv {

// Analyses the objects, or all of the job. Cancelled when the user would rather mend them first.
CQvError AskAboutFaults(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection,
                        OperationHost& host);
// Whether there is a relation of which both ends are written.
bool HasObjectRelations(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection);
// Asks before they go into a file of a format that holds none.
CQvError AskAboutRelations(const CGDatabase& database, std::optional<std::span<const OBJHANDLE>> selection,
                           OperationHost& host);

} // namespace qv
