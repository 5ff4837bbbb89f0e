// Walks the contours and edges of an area: one list of vertices, in which every further contour begins at a vertex
// marked OuterContour or Hole.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <algorithm>
#include <span>
#include <vector>

namespace qv {

using Vertices = std::span<const CQvPoint3>;

constexpr bool StartsContour(const CQvPoint3& vertex)
{
    return vertex.flags.HasAny(ContourStart);
}

// The contour that begins at vertex `start`.
inline Vertices ContourAt(Vertices area, std::size_t start)
{
    if (start >= area.size())
        return {};
    const Vertices rest = area.subspan(start);
    return rest.first(
        static_cast<std::size_t>(std::find_if(rest.begin() + 1, rest.end(), StartsContour) - rest.begin()));
}

inline std::vector<Vertices> ContoursOf(Vertices area)
{
    std::vector<Vertices> contours;
    for (std::size_t start = 0; start < area.size(); start += contours.back().size())
        contours.push_back(ContourAt(area, start));
    return contours;
}

// The stretches of a line between its gaps. A gap that begins with an arc covers the whole arc.
std::vector<Vertices> VisibleRuns(Vertices line);

// Calls visit(from, to) for every edge of every contour in order, the closing one included, until it returns false.
// A contour stored with its first vertex repeated has a closing edge without length.
template <typename Visit>
bool VisitEdges(Vertices area, Visit visit)
{
    std::size_t start = 0;
    for (std::size_t i = 0; i < area.size(); ++i) {
        const bool isLast = i + 1 == area.size() || StartsContour(area[i + 1]);
        if (!visit(area[i], area[isLast ? start : i + 1]))
            return false;
        if (isLast)
            start = i + 1;
    }
    return true;
}

} // namespace qv
