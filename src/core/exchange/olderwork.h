// A colleague's package may be older than what the surveyor did to the same objects since. The job's versions stay
// then, and he is told what of the colleague's work they lack.
#pragma once

#include "core/exchange/importsession.h"

#include <string>

namespace qv {

// `before` is the version that the colleague began with; none where the file does not hold it. Empty when the job has
// all that he changed.
std::string DescribeMissingWork(const CGDatabase& database, const ImportedObject& older, const ImportedObject* before,
                                bool hasRelations);

} // namespace qv
