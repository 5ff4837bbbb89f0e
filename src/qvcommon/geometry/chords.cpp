#include "qvcommon/geometry/chords.h"

#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/vectors.h"

namespace {

// Cuts are told apart by their place along the line: by coordinates, rounding would exchange them on a line that runs
// along an axis.
struct Cut
{
    double along;
    CQvPoint2 point;
};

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

std::vector<Cut> CutsOf(qv::Vertices area, const CQvPoint2& p1, const CQvPoint2& p2)
{
    const CQvPoint2 direction = qv::Difference(p1, p2);
    const double length = GMVectLen(p1, p2);
    const std::vector<bool> gaps = GapsOf(area);
    std::vector<Cut> cuts;
    qv::VisitEdges(area, [&](const CQvPoint3& from, const CQvPoint3& to) {
        if (!gaps[static_cast<std::size_t>(&from - area.data())])
            if (const auto point = qv::CutByLine(from, to, p1, p2))
                cuts.push_back({qv::Dot(direction, qv::Difference(p1, *point)) / length, *point});
        return true;
    });
    return cuts;
}

// Which of the two points tells the wanted chord: inside goes before on an edge, and that before at a vertex.
const CQvPoint2* Reference(qv::Vertices area, const CQvPoint2& p1, const CQvPoint2& p2)
{
    const GMPosition position1 = GMInPoly(area, p1);
    const GMPosition position2 = GMInPoly(area, p2);
    for (const GMPosition wanted : {GMPosition::Inside, GMPosition::OnEdge, GMPosition::AtVertex}) {
        if (position1 == wanted)
            return &p1;
        if (position2 == wanted)
            return &p2;
    }
    return nullptr;
}

} // namespace

GMChord GMIntersAreaVect(std::span<const CQvPoint3> area, const CQvPoint2& p1, const CQvPoint2& p2)
{
    std::vector<Cut> cuts = CutsOf(area, p1, p2);
    if (cuts.empty())
        return {};
    const double foundFirst = cuts.front().along;
    const bool runsBack = p2.x < p1.x || (p2.x == p1.x && p2.y < p1.y);
    std::sort(cuts.begin(), cuts.end(),
              [runsBack](const Cut& a, const Cut& b) { return runsBack ? a.along > b.along : a.along < b.along; });
    // A cut through a vertex is found on both of its edges.
    const auto isSame = [](const Cut& a, const Cut& b) { return std::abs(a.along - b.along) <= qv::SamePlace; };
    cuts.erase(std::unique(cuts.begin(), cuts.end(), isSame), cuts.end());
    if (cuts.size() == 1)
        return {GMMeeting::EndPoint, cuts[0].point, cuts[0].point};
    if (cuts.size() == 2) {
        const std::size_t first = std::abs(cuts[0].along - foundFirst) <= qv::SamePlace ? 0 : 1;
        return {GMMeeting::Crossing, cuts[first].point, cuts[1 - first].point};
    }

    const CQvPoint2* reference = Reference(area, p1, p2);
    const double wanted = reference == &p2 ? GMVectLen(p1, p2) : 0;
    GMChord chord;
    for (std::size_t i = 1; i < cuts.size(); ++i) {
        const Cut& from = cuts[i - 1];
        const Cut& to = cuts[i];
        if (GMInPoly(area, qv::Middle(from.point, to.point)) != GMPosition::Inside)
            continue;
        chord = {GMMeeting::Crossing, from.point, to.point};
        const auto [low, high] = std::minmax(from.along, to.along);
        if (!reference || (wanted >= low - qv::SamePlace && wanted <= high + qv::SamePlace))
            break;
    }
    return chord;
}
