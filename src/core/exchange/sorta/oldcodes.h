// Codes of older registers that files still carry.
#pragma once

#include <cstdint>
#include <string_view>

namespace qv {

// What the change of a code does to the vertices of its objects.
enum class OutlineChange : std::uint8_t
{
    None,
    DropEdges,    // the marks of both edges go
    MoveToPrimary // and the outline becomes the primary one
};

struct CodeSuccessor
{
    std::string_view oldCode;
    std::string_view newCode;
    OutlineChange outline;
};

// Null for a code without a successor.
const CodeSuccessor* FindSuccessor(std::string_view oldCode);

} // namespace qv
