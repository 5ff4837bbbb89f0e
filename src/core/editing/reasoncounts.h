// Counts why objects were refused. Messages that differ only in names and numbers tell the same reason.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace qv {

// A message, and how many were like it.
using Reasons = std::vector<std::pair<std::string, std::size_t>>;

class ReasonCounts
{
public:
    void Add(std::string_view message);
    // The commonest first.
    Reasons List() const;

private:
    struct Entry
    {
        std::string reason, example;
        std::size_t count = 0;
    };
    std::vector<Entry> entries_;
};

// Below a message, a line for each of the commonest reasons.
std::string ReasonLines(const Reasons& reasons);

} // namespace qv
