/*
 * Cuts the line through two points with the edges of an area and picks one piece of it. The
 * constructor gathers the edges that count and puts their boxes into a tree; CutsOf asks the tree
 * for edges near the line and notes how far along it each cut lies. Find sorts these cuts, merges
 * equal ones and, if more than two are left, asks the locator which pieces lie inside.
 */
#include "qvcommon/geometry/chords.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/vectors.h"

namespace {

// The start vertices of edges that are no boundary: gaps, and both halves of an arc that begins at a gap.
std::vector<bool> GapsOf(qv::Vertices area)
{
    std::vector<bool> gaps(area.size());
    for (std::size_t i = 0; i < area.size(); ++i) {
        if (!area[i].flags.Has(VertexFlag::Gap))
            continue;
        gaps[i] = true;
        if (i + 1 < area.size() && area[i].flags.Has(VertexFlag::ArcStart) &&
            !area[i + 1].flags.Has(VertexFlag::ArcStart))
            gaps[i + 1] = true;
    }
    return gaps;
}

// Which of the two points tells the wanted chord: inside goes before on an edge, and that before at a vertex.
const CQvPoint2* Reference(const qv::AreaLocator& area, const CQvPoint2& p1, const CQvPoint2& p2)
{
    const GMPosition position1 = area.Locate(p1);
    const GMPosition position2 = area.Locate(p2);
    // At equal rank p1 wins. The result points at one of the arguments, so that Find can tell by
    // the address which one it is.
    for (const GMPosition wanted : {GMPosition::Inside, GMPosition::OnEdge, GMPosition::AtVertex}) {
        if (position1 == wanted)
            return &p1;
        if (position2 == wanted)
            return &p2;
    }
    return nullptr;
}

} // namespace

namespace qv {

std::vector<ChordFinder::Edge> ChordFinder::EdgesOf(std::span<const CQvPoint3> area)
{
    const std::vector<bool> gaps = GapsOf(area);
    std::vector<Edge> edges;
    VisitEdges(area, [&](const CQvPoint3& from, const CQvPoint3& to) {
        // The address gives the index of the vertex, as VisitEdges hands out references into
        // `area` itself. Edges without length, such as the closing one after a repeated first
        // vertex, have no direction and are left out.
        if (!gaps[static_cast<std::size_t>(&from - area.data())] && CQvPoint2(from) != CQvPoint2(to))
            edges.push_back({from, to});
        return true;
    });
    return edges;
}

std::vector<CQvRect> ChordFinder::BoxesOf(const std::vector<Edge>& edges)
{
    std::vector<CQvRect> boxes(edges.size());
    for (std::size_t i = 0; i < edges.size(); ++i) {
        boxes[i].Include(edges[i].from);
        boxes[i].Include(edges[i].to);
    }
    return boxes;
}

ChordFinder::ChordFinder(std::span<const CQvPoint3> area)
    : edges_(EdgesOf(area)), tree_(BoxesOf(edges_)), locator_(area)
{
}

std::vector<ChordFinder::Cut> ChordFinder::CutsOf(const CQvPoint2& p1, const CQvPoint2& p2) const
{
    const CQvPoint2 direction = Difference(p1, p2);
    const double length = GMVectLen(p1, p2);
    const auto touchesLine = [&](const CQvRect& box) {
        const CQvPoint2 middle = Middle({box.minX, box.minY}, {box.maxX, box.maxY});
        // Both sides of the comparison are distances times `length`, which saves a division. For
        // direction (10, 0) and a box 2 high, reach is 10, so its middle may lie 1 from the line.
        // A box around an accepted one is accepted too, as VisitWhere needs.
        const double reach = std::abs(direction.x) * (box.maxY - box.minY) / 2 +
                             std::abs(direction.y) * (box.maxX - box.minX) / 2 + 2 * SamePlace * length;
        return std::abs(Cross(direction, Difference(p1, middle))) <= reach;
    };
    std::vector<Cut> cuts;
    tree_.VisitWhere(touchesLine, [&](std::size_t i) {
        if (const auto point = CutByLine(edges_[i].from, edges_[i].to, p1, p2))
            cuts.push_back({Dot(direction, Difference(p1, *point)) / length, *point});
    });
    return cuts;
}

GMChord ChordFinder::Find(const CQvPoint2& p1, const CQvPoint2& p2) const
{
    std::vector<Cut> cuts = CutsOf(p1, p2);
    if (cuts.empty())
        return {};
    // Taken before sorting, while the cuts still follow the order of the edges: of two cuts, the
    // one found first becomes out1.
    const double foundFirst = cuts.front().along;
    // The cuts are put in order of growing x, then y, whichever of the two points comes first.
    const bool runsBack = p2.x < p1.x || (p2.x == p1.x && p2.y < p1.y);
    std::sort(cuts.begin(), cuts.end(),
              [runsBack](const Cut& a, const Cut& b) { return runsBack ? a.along > b.along : a.along < b.along; });
    // A cut through a vertex is found on both of its edges.
    const auto isSame = [](const Cut& a, const Cut& b) { return std::abs(a.along - b.along) <= SamePlace; };
    cuts.erase(std::unique(cuts.begin(), cuts.end(), isSame), cuts.end());
    if (cuts.size() == 1)
        return {GMMeeting::EndPoint, cuts[0].point, cuts[0].point};
    if (cuts.size() == 2) {
        const std::size_t first = std::abs(cuts[0].along - foundFirst) <= SamePlace ? 0 : 1;
        return {GMMeeting::Crossing, cuts[first].point, cuts[1 - first].point};
    }

    const CQvPoint2* reference = Reference(locator_, p1, p2);
    const double wanted = reference == &p2 ? GMVectLen(p1, p2) : 0;
    GMChord chord;
    for (std::size_t i = 1; i < cuts.size(); ++i) {
        const Cut& from = cuts[i - 1];
        const Cut& to = cuts[i];
        if (locator_.Locate(Middle(from.point, to.point)) != GMPosition::Inside)
            continue;
        // Each inside piece replaces the one before, so the last stays if none holds the
        // reference. With cuts at 2, 4, 8 and 12 and the reference at 10, the piece from 8 to 12
        // ends the search. Without a reference the first inside piece does.
        chord = {GMMeeting::Crossing, from.point, to.point};
        const auto [low, high] = std::minmax(from.along, to.along);
        if (!reference || (wanted >= low - SamePlace && wanted <= high + SamePlace))
            break;
    }
    return chord;
}

} // namespace qv

GMChord GMIntersAreaVect(std::span<const CQvPoint3> area, const CQvPoint2& p1, const CQvPoint2& p2)
{
    return qv::ChordFinder(area).Find(p1, p2);
}
