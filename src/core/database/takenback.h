// How many changes of a job were taken back until now, for what is derived from its objects in the middle of one:
// nobody is told when they go. Ask for it with GetDerived.
#pragma once

#include <cstddef>

class CGDatabase;

namespace qv {

struct TakenBackChanges
{
    explicit TakenBackChanges(const CGDatabase&) {}
    std::size_t count = 0;
};

} // namespace qv
