/*
 * Walks the outline of an area and writes a bracketed length beside its edges, straight or round.
 * An arc that has its own middle vertex is taken in one step, so that vertex begins no edge. The
 * text follows the direction from start to end of the edge, turned where it would stand upside
 * down.
 */
#include "core/presentation/edgelengths.h"

#include "core/presentation/labellayout.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/numbers.h"

namespace qv {

namespace {

// An arc whose next vertex begins another one ends there already. Arcs through three points of a straight line are
// none.
double LengthOfArc(std::span<const CQvPoint3, 3> arc, bool hasMiddle)
{
    const double first = GMVectLen(arc[0], arc[1]), second = GMVectLen(arc[1], arc[2]);
    const GMArcLengths lengths = GMPartialArcLen(arc[0], arc[1], arc[2]);
    const bool isRound = IsSet(lengths.len12) && IsSet(lengths.len23);
    // Without a middle vertex only the first part counts, because the second belongs to the next
    // arc. On a straight line the distances between the vertices take the place of the arc
    // lengths.
    return (isRound ? lengths.len12 : first) + (hasMiddle ? isRound ? lengths.len23 : second : 0);
}

} // namespace

std::vector<TextItem> EdgeLengthTexts(std::span<const CQvPoint3> area, double height)
{
    constexpr double aboveEdge = 0.46; // in heights of the text
    std::vector<TextItem> texts;
    for (std::size_t i = 0; i + 1 < area.size(); ++i) {
        const bool isArc = area[i].flags.Has(VertexFlag::ArcStart) && i + 2 < area.size();
        const bool hasMiddle = isArc && !area[i + 1].flags.Has(VertexFlag::ArcStart);
        const double length =
            isArc ? LengthOfArc(area.subspan(i).first<3>(), hasMiddle) : GMVectLen(area[i], area[i + 1]);
        const CQvPoint2& from = area[i];
        const CQvPoint2& middle = area[i + 1];
        // Steps over the middle vertex, so that `to` and the next round begin at the end of the
        // arc.
        i += hasMiddle;
        const CQvPoint2& to = area[i + 1];
        // The jump from one contour to the next is no edge, and an edge without extent has no
        // direction.
        if (from == to || StartsContour(area[i + 1]))
            continue;
        const CQvPoint2 place = hasMiddle ? middle : Middle(from, to);
        double azimuth = GMVectAngle(from, to);
        // An edge running west at 270 degrees is written at 90, so the text reads eastwards and
        // stands 0.46 heights north of it.
        if (azimuth >= Pi)
            azimuth -= Pi;
        TextItem text;
        text.text = "(" + FormatFixed(length, 2) + ")";
        text.position = GMPolar(place, azimuth - Pi / 2, aboveEdge * height);
        text.height = height;
        text.angle = ItemAngle(azimuth);
        text.horizontal = TextItem::Horizontal::Centre;
        text.growsFrom = place;
        texts.push_back(std::move(text));
    }
    return texts;
}

} // namespace qv
