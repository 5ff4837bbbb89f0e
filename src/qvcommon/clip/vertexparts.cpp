/*
 * Cuts an area or a line by a cutter and returns the pieces inside it. The geometry is copied into
 * the cutter's frame, where areas go through a polygon intersection and lines are split segment by
 * segment. If nothing was really cut off, the result is empty. Otherwise each part is moved back,
 * lines get their arcs again, and heights are filled in last, because they are matched by place
 * with the original geometry.
 */
#include "qvcommon/clip/vertexparts.h"

#include "qvcommon/clip/polygonpoints.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/intersection.h"
#include "qvcommon/geometry/localframe.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

using Parts = std::vector<QvPoints3>;

Parts AreaParts(const QvPoints3& area, std::span<const CQvPoint3> cutter)
{
    constexpr double wholeHole = 0.99999;
    const PO_POLYGON common = POPolygonClip(QvPoOp::Intersection, POGetPolygon(area), POGetPolygon(cutter));
    Parts parts;
    // Outer contours come first, so that each hole in the second pass finds all candidates.
    for (const PO_VERTEX_LIST& contour : common)
        if (!contour.isHole)
            parts.push_back(POGetPointArr4SingleRing(contour));
    for (const PO_VERTEX_LIST& contour : common) {
        if (!contour.isHole)
            continue;
        const QvPoints3 hole = POGetPointArr4SingleRing(contour);
        const double area = GMPolyArea(hole, 0);
        const auto part = std::ranges::find_if(parts, [&](const QvPoints3& outer) {
            // Compares with the outer contour alone, since holes may already be appended behind
            // it. Rounding keeps the overlap from being exact: a hole of area 50 needs more than
            // 49.9995 of it inside. A hole that fits no part is dropped.
            return qv::ContourIntArea(qv::ContourAt(outer, 0), hole) > wholeHole * area;
        });
        if (part != parts.end())
            part->insert(part->end(), hole.begin(), hole.end());
    }
    return parts;
}

// The ends of a segment and its crossings with the cutter, in order.
QvPoints3 CutSegment(const CQvPoint3& from, const CQvPoint3& to, std::span<const CQvPoint3> cutter)
{
    QvPoints3 cuts;
    qv::VisitEdges(cutter, [&](const CQvPoint2& edgeFrom, const CQvPoint2& edgeTo) {
        const GMIntersection crossing = GMInters(from, to, edgeFrom, edgeTo, GMLineMode::Segments);
        CQvPoint3 cut(crossing.point);
        // Crossings at the ends of the segment are left out, as the ends are added below and would
        // come twice.
        if (crossing.meeting == GMMeeting::Crossing && !cut.EqualsXY(from, qv::SamePlace) &&
            !cut.EqualsXY(to, qv::SamePlace)) {
            // A cut between points of an arc has to be marked like them, or the arc could not be
            // made again from the part.
            if (from.flags.HasAny(VertexFlag::ArcStart | VertexFlag::OnArc))
                cut.flags = VertexFlag::OnArc;
            cuts.push_back(cut);
        }
        return true;
    });
    // The edges come in the order of the cutter, not of the segment. All cuts lie on the segment,
    // so the distance from its start orders them: crossings found at 7 and 3 of a length of 10
    // give 0, 3, 7, 10.
    std::ranges::sort(cuts, {}, [&](const CQvPoint3& cut) { return GMVectLen(from, cut); });
    cuts.insert(cuts.begin(), from);
    cuts.push_back(to);
    return cuts;
}

Parts LineParts(const QvPoints3& line, std::span<const CQvPoint3> cutter)
{
    Parts parts(1);
    // Opens a new part only when the last one has points, so at most the last part is empty, and
    // that one is removed at the end.
    const auto closePart = [&] {
        if (!parts.back().empty())
            parts.emplace_back();
    };
    for (std::size_t i = 0; i + 1 < line.size(); ++i) {
        if (line[i].flags.Has(VertexFlag::Gap)) {
            closePart();
            continue;
        }
        const QvPoints3 cuts = CutSegment(line[i], line[i + 1], cutter);
        for (std::size_t cut = 1; cut < cuts.size(); ++cut) {
            // The middle decides for the whole piece, since the segment is split at its crossings;
            // a piece along the border counts as inside. With cuts 0, 3, 7, 10 and a cutter from 3
            // to 7 the middles are 1.5, 5 and 8.5, and only 3 to 7 stays.
            if (GMInPoly(cutter, qv::Middle(cuts[cut - 1], cuts[cut])) == GMPosition::Outside) {
                closePart();
                continue;
            }
            // An open part already ends where this piece begins, so just a new part needs the
            // start as well.
            if (parts.back().empty())
                parts.back().push_back(cuts[cut - 1]);
            parts.back().push_back(cuts[cut]);
        }
    }
    if (parts.back().empty())
        parts.pop_back();
    return parts;
}

// The middle points of arcs count as points on the arc, or else the arcs could not be made again.
void MarkMiddlePoints(QvPoints3& line)
{
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (!line[i].flags.Has(VertexFlag::ArcStart))
            continue;
        // Passes over the points already marked and marks the first that is not: ArcStart, OnArc,
        // none, OnArc, none has its third point marked. This must happen before the cutting, as
        // CutSegment reads the marks.
        const auto middle = std::find_if(line.begin() + static_cast<std::ptrdiff_t>(i) + 1, line.end(),
                                         [](const CQvPoint3& point) { return !point.flags.Has(VertexFlag::OnArc); });
        if (middle != line.end())
            middle->flags.Set(VertexFlag::OnArc);
    }
}

bool IsWholeArea(const Parts& parts, const QvPoints3& area)
{
    double sum = 0;
    for (const QvPoints3& part : parts)
        sum += GMPolyArea(part);
    // Allows for a loss as wide as SamePlace along the whole outline, so that rounding by the
    // clipping does not pass for a cut.
    return GMPolyArea(area) - sum <= qv::SamePlace * GMPolyLen(area);
}

bool IsWholeLine(const Parts& parts, const QvPoints3& line)
{
    const auto isSamePlace = [](const CQvPoint3& a, const CQvPoint3& b) { return a.EqualsXY(b, qv::SamePlace); };
    // A cut inside a segment adds a point, so the equal number of points already tells a cut line
    // from a whole one.
    return parts.size() == 1 && std::ranges::equal(parts[0], line, isSamePlace);
}

void TakeHeights(QvPoints3& part, std::span<const CQvPoint3> geometry)
{
    const auto hasHeight = [](const CQvPoint3& point) { return qv::IsSet(point.z); };
    for (CQvPoint3& point : part)
        for (const CQvPoint3& given : geometry)
            if (!hasHeight(point) && hasHeight(given) && given.EqualsXY(point, qv::SamePlace))
                point.z = given.z;
    // Heights are estimated only if the whole geometry has them; otherwise points without a match
    // stay without a height.
    if (!std::ranges::all_of(geometry, hasHeight))
        return;
    // The copy keeps estimated heights from serving as neighbours: 10, unset, unset, 16 gives 13
    // twice, while filling in place would give 13 and 14.5.
    const QvPoints3 known = part;
    for (std::size_t i = 0; i < part.size(); ++i) {
        if (hasHeight(known[i]))
            continue;
        const auto here = known.begin() + static_cast<std::ptrdiff_t>(i);
        const auto before = std::find_if(std::make_reverse_iterator(here), known.rend(), hasHeight);
        const auto after = std::find_if(here, known.end(), hasHeight);
        if (before != known.rend() && after != known.end())
            part[i].z = (before->z + after->z) / 2;
        else if (before != known.rend())
            part[i].z = before->z;
        else
            part[i].z = after != known.end() ? after->z : geometry.front().z;
    }
}

} // namespace

std::vector<QvPoints3> GMCreateVertexParts4Area(std::span<const CQvPoint3> geometry, std::span<const CQvPoint3> cutter,
                                                const CQvPoint2& origin, GMPartsOf kind)
{
    QvPoints3 local(geometry.begin(), geometry.end());
    // The returned point is the way back: shifting by it returns the parts to the frame of the
    // geometry.
    const CQvPoint2 back = GMNormalizePoly(local, origin);
    if (kind == GMPartsOf::Line)
        MarkMiddlePoints(local);
    Parts parts = kind == GMPartsOf::Area ? AreaParts(local, cutter) : LineParts(local, cutter);
    if (kind == GMPartsOf::Area ? IsWholeArea(parts, local) : IsWholeLine(parts, local))
        return {};
    for (QvPoints3& part : parts) {
        GMNormalizePoly(part, back);
        if (kind == GMPartsOf::Line)
            part = GMPoly2ArcPoly(part);
        TakeHeights(part, geometry);
    }
    return parts;
}
