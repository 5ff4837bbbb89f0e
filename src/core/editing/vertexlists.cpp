/*
 * Takes vertex lists apart by edge or contour, turns them round, and puts vertex marks into words
 * and signs. Turning is more than reversing the order, because gap and arc marks speak of what
 * follows their vertex and contour marks of where a run begins. An outline with two edges is
 * therefore split, each edge turned by itself and the two put together again. The functions keep
 * no state and leave their arguments as they were.
 */
#include "core/editing/vertexlists.h"

#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace qv {

namespace {

StoredVertices ReversedPlain(const StoredVertices& list)
{
    // These marks depend on the direction and are set anew below; edge marks stay with their
    // vertex.
    constexpr VertexFlags moving = ContourStart | VertexFlag::Gap | VertexFlag::ArcStart;
    const std::size_t count = list.size();
    StoredVertices result(list.rbegin(), list.rend());
    for (VERTSTC& vertex : result)
        vertex.flags = vertex.flags.Without(moving);
    std::size_t contour = 0;
    for (std::size_t i = 0; i < count; ++i) {
        // In A B C a gap at A lies before B. Turned to C B A, A is at i = 2 and B at 1 takes the
        // mark. A gap on the last vertex wraps round to the new last one, so a second turn
        // restores it.
        const VertexFlags flags = list[count - 1 - i].flags;
        // A gap lies before its vertex now, and an arc starts where it ended.
        if (flags.Has(VertexFlag::Gap))
            result[(i + count - 1) % count].flags |= VertexFlag::Gap;
        // The arc A B C starts at C once turned, two places before A. A start without two vertices
        // after it loses its mark.
        if (flags.Has(VertexFlag::ArcStart) && i >= 2)
            result[i - 2].flags |= VertexFlag::ArcStart;
        // The marked vertex now ends its contour, so the mark moves to that contour's new first
        // vertex. A B and C D, marked at A and C, become D C B A with marks at D and B.
        if (flags.HasAny(ContourStart)) {
            result[contour].flags |= flags & ContourStart;
            contour = i + 1;
        }
    }
    return result;
}

} // namespace

Edges SplitEdges(const StoredVertices& list)
{
    Edges edges;
    for (const VERTSTC& vertex : list) {
        if (vertex.flags.Has(VertexFlag::FirstEdge))
            edges.first.push_back({vertex.point, vertex.flags.Without(VertexFlag::SecondEdge)});
        if (vertex.flags.Has(VertexFlag::SecondEdge))
            edges.second.push_back({vertex.point, vertex.flags.Without(VertexFlag::FirstEdge)});
    }
    return edges;
}

std::vector<StoredVertices> SplitContours(const StoredVertices& list)
{
    std::vector<StoredVertices> contours;
    for (const VERTSTC& vertex : list) {
        // Unlike the marks, the first contour is opened by any vertex.
        if (contours.empty() || vertex.flags.HasAny(ContourStart))
            contours.emplace_back();
        contours.back().push_back(vertex);
    }
    return contours;
}

StoredVertices Reversed(const StoredVertices& list)
{
    const Edges edges = SplitEdges(list);
    // Splitting would lose a vertex that belongs to neither edge.
    const bool isOutline = !edges.first.empty() && !edges.second.empty() &&
                           std::ranges::all_of(list, [](const VERTSTC& v) { return v.flags.HasAny(AnyEdge); });
    if (!isOutline)
        return ReversedPlain(list);
    StoredVertices result = ReversedPlain(edges.first);
    StoredVertices second = ReversedPlain(edges.second);
    if (result.back().point == second.front().point) {
        // The edges A B and C A turn into B A and A C. A then stands once, for both edges: B A C.
        second.front().flags |= result.back().flags | AnyEdge;
        result.pop_back();
    }
    result.insert(result.end(), second.begin(), second.end());
    return result;
}

} // namespace qv

const char* VertexGeometryName(VertexGeometry geometry, const CODESTC& code, bool shortForm)
{
    switch (geometry) {
    case VertexGeometry::Primary:
        return shortForm ? "P" : "Pierwotny";
    case VertexGeometry::Visible:
        return shortForm ? "W" : code.flags.Has(CodeFlag::Directional) ? "Polilinia kierunkowa" : "Widoczny";
    case VertexGeometry::Plain:
        break;
    }
    return shortForm ? "Z" : "Zwykły"_pl;
}

std::string VertexEdgeFlagsName(VertexFlags flags, bool shortForm)
{
    std::string name;
    const auto add = [&](VertexFlag flag, const char* longWord, const char* shortWord) {
        if (!flags.Has(flag))
            return;
        // Short words run together, as in "12"; long ones are separated by commas.
        if (!shortForm && !name.empty())
            name += ", ";
        name += shortForm ? shortWord : longWord;
    };
    add(VertexFlag::ArcStart, "Początek łuku"_pl, "Ł"_pl);
    add(VertexFlag::FirstEdge, "1. krawędź"_pl, "1");
    add(VertexFlag::SecondEdge, "2. krawędź"_pl, "2");
    // Gap and contour marks have no word here, so a vertex with only those is named like one
    // without marks.
    return !name.empty() ? name : shortForm ? "O" : "W osi";
}

const char* VertexStarMark(VertexFlags flags)
{
    return flags.Has(VertexFlag::Gap) ? "*" : "";
}

const char* VertexArrowMark(VertexFlags flags)
{
    return flags.HasAny(ContourStart) ? ">" : "";
}
