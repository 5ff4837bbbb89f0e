// Which objects were erased for good. The job has no record of them any more, but whoever works on a copy of it may
// still have them, or wonder why they do not come back.
#pragma once

#include <string>
#include <vector>

class CGDatabase;

namespace qv {

// Their identifiers, sorted.
std::vector<std::string> CollectErased(const CGDatabase& database);

} // namespace qv
