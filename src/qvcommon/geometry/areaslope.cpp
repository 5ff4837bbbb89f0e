/*
 * Cuts the outline into contours and fills each with hachures, either across the band from its top
 * edge or between its edge and a centre. SlopeContour sorts the vertices into top edge and rest,
 * and the shape of these two decides which kind of lines is drawn. GMGetLines4AreaSlope then turns
 * the lines into strokes, long and short by turns. The turn is carried over from one contour to
 * the next, so the order of the contours affects the result.
 */
#include "qvcommon/geometry/areaslope.h"

#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/axes.h"
#include "qvcommon/geometry/crosslines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace {

bool IsTop(const CQvPoint3& point)
{
    return point.flags.Has(VertexFlag::FirstEdge);
}

// A ring repeats its first vertex at the end with no tolerance, and the heights must agree as
// well.
bool IsClosed(const QvPoints3& line)
{
    return !line.empty() && line.front().EqualsXY(line.back(), 0) && line.front().z == line.back().z;
}

// Clockwise, with points in place of arcs.
QvPoints3 Prepared(std::span<const CQvPoint3> contour)
{
    // A contour without any contour or edge mark yields nothing here and keeps its direction. Arcs
    // are split only after the turn.
    if (GMPolyDirection(contour) > 0)
        if (const auto turned = GMRightDirectAxis(contour, contour))
            return GMArcPoly2Poly(*turned, qv::FineArcStep);
    return GMArcPoly2Poly(contour, qv::FineArcStep);
}

struct SlopeLines
{
    std::vector<CQvVector> lines;
    bool startsLong = false; // whatever came before
};

// One contour with its top edge and the rest of its boundary.
class SlopeContour
{
public:
    explicit SlopeContour(std::span<const CQvPoint3> contour) : boundary_(Prepared(contour))
    {
        // Finds the last vertex of the rest before the top edge begins.
        const auto isTurn = [](const CQvPoint3& a, const CQvPoint3& b) { return !IsTop(a) && IsTop(b); };
        const auto turn = std::adjacent_find(boundary_.begin(), boundary_.end(), isTurn);
        QvPoints3 ordered = boundary_;
        // On a ring, an edge that runs over the first vertex is taken from its own start.
        if (IsClosed(boundary_) && turn != boundary_.end() && IsTop(boundary_[0])) {
            // With A, B and E on top in the ring A B C D E A, the turn is at D and the order
            // becomes E A B C D: the top edge is E A B in one piece. The closing A is dropped, or
            // it would appear twice.
            ordered.assign(turn + 1, boundary_.end() - 1);
            ordered.insert(ordered.end(), boundary_.begin(), turn + 1);
        }
        for (const CQvPoint3& point : ordered)
            (IsTop(point) ? top_ : rest_).push_back(point);
        hasGap_ = std::any_of(boundary_.begin(), boundary_.end(),
                              [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::Gap); });
    }

    const QvPoints3& Top() const { return top_; }

    // Meant to be called once for each contour, because BandLines may close boundary_ for good.
    SlopeLines Lines(const GMSlopeStyle& style)
    {
        const bool isRing = IsClosed(boundary_);
        // The centre is above when a ring has no top edge, or when a single top vertex stands with
        // a closed rest; that vertex is then the centre. The next condition is the mirror case,
        // with the centre below.
        const bool fromCentre = (top_.empty() && isRing && style.centreForClosed) ||
                                (top_.size() == 1 && rest_.size() >= 4 && IsClosed(rest_));
        const bool toCentre =
            (rest_.empty() && isRing && style.centreForClosed) || (rest_.size() == 1 && IsClosed(top_));
        if (!fromCentre && !toCentre)
            return {BandLines(style.spacing)};
        if (hasGap_)
            return {};
        const QvPoints3& foot = fromCentre ? rest_ : top_;
        const QvPoints3& area = isRing ? boundary_ : foot;
        // Area by length is half the radius for a circle: with a radius of 10, 314 / 62.8 = 5.
        const double spacing = style.spacing > 0 ? style.spacing : GMPolyArea(area) / GMPolyLen(foot);
        if (!isRing)
            return {GMLines2Center4OneArea(area, spacing, toCentre, fromCentre ? top_[0] : rest_[0]).lines};
        GMCentreLines found = GMLines2Center4OneArea(area, spacing, toCentre);
        if (found.centre.IsNull())
            return {};
        // A line at the first vertex is put in front, running the same way as the others, from top
        // to foot. The flag returned with it makes the strokes begin with a long one.
        found.lines.insert(found.lines.begin(),
                           toCentre ? CQvVector{area[0], found.centre} : CQvVector{found.centre, area[0]});
        return {std::move(found.lines), true};
    }

private:
    std::vector<CQvVector> BandLines(double spacing)
    {
        if (top_.empty())
            return {};
        // An open contour is closed by its first vertex without the flags, so that the closing
        // vertex bears no edge or contour mark.
        if (!IsClosed(boundary_) && !rest_.empty()) {
            boundary_.push_back(boundary_[0]);
            boundary_.back().flags = {};
        }
        if (!IsClosed(boundary_))
            return {};
        // Half the mean width of the band: 30 long and 4 wide gives 120 / 60 = 2.
        return GMLines4OneAreaPoliline(boundary_, top_,
                                       spacing > 0 ? spacing : GMPolyArea(boundary_) / (2 * GMPolyLen(top_)));
    }

    QvPoints3 boundary_;
    QvPoints3 top_;
    QvPoints3 rest_;
    bool hasGap_ = false;
};

// Short ticks begin at the top edge.
GMStroke ShortTick(const CQvVector& line, const QvPoints3& top, double minLength)
{
    // The start of the line is tested first on each piece of the top edge. If neither end is found
    // there, the line keeps its direction.
    bool isTurned = false;
    for (std::size_t i = 1; i < top.size(); ++i) {
        if (GMCheckPntInLineSect(top[i - 1], top[i], line.from, qv::SamePlace))
            break;
        isTurned = GMCheckPntInLineSect(top[i - 1], top[i], line.to, qv::SamePlace);
        if (isTurned)
            break;
    }
    const CQvPoint2 from = isTurned ? line.to : line.from;
    const CQvPoint2 to = isTurned ? line.from : line.to;
    // A line of 4 with a minimum of 3 gives a share of 0.75; without a minimum it is 0.5. The
    // caller has already removed lines of almost no length, so the division holds.
    const double share = std::max(0.5, minLength / GMVectLen(from, to));
    return {from, {from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)}};
}

} // namespace

GMStrokes GMGetLines4AreaSlope(std::span<const CQvPoint3> outline, const GMSlopeStyle& style)
{
    GMStrokes strokes;
    if (outline.size() <= 3)
        return strokes;
    bool isLong = style.allLong;
    std::size_t start = 0;
    for (std::size_t end = 1; end <= outline.size(); ++end) {
        // The end of the outline closes the last contour. The search starts at vertex 1, so the
        // first contour needs no mark.
        if (end < outline.size() && !outline[end].flags.Has(VertexFlag::OuterContour))
            continue;
        SlopeContour contour(outline.subspan(start, end - start));
        start = end;
        auto [lines, startsLong] = contour.Lines(style);
        isLong = isLong || startsLong;
        // Must come before the strokes are dealt out, or a line that is not drawn would use up a
        // turn.
        std::erase_if(lines, [](const CQvVector& line) { return GMVectLen(line.from, line.to) < qv::SamePlace; });
        for (std::size_t i = 0; i < lines.size(); ++i) {
            // A contour does not end with a long stroke when they take turns: four lines begun
            // short give short, long, short, and the fourth is left out. The turn stays at long
            // for the next contour.
            if (!style.allLong && isLong && i + 1 == lines.size())
                break;
            strokes.push_back(isLong ? GMStroke{lines[i].from, lines[i].to}
                                     : ShortTick(lines[i], contour.Top(), style.minLength));
            isLong = style.allLong || !isLong;
        }
    }
    return strokes;
}
