// An order for the relations of one object, so that two lists can be compared whatever the order of their entries.
#pragma once

#include "core/database/objecttypes.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace qv {

inline auto LinkKey(const OBJRELSTC& entry)
{
    return std::pair(entry.other, reinterpret_cast<std::uintptr_t>(entry.relation));
}

inline std::vector<OBJRELSTC> SortedByLink(std::vector<OBJRELSTC> entries)
{
    std::ranges::sort(entries, {}, LinkKey);
    return entries;
}

} // namespace qv
