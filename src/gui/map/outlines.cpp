/*
 * Turns lines and outlines of map points into polygons in device pixels, and cuts these to a
 * rectangle or into dashes. Split does the conversion: it replaces arcs by short chords and starts
 * a new polygon at each contour, and for lines at gaps too. The other functions take such polygons
 * and work in device pixels alone. ClipSegment gives the visible part of a segment as fractions of
 * its length, on which both ClipLine and the Dasher build.
 */
#include "gui/map/outlines.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// Half of what an eye can see, in device pixels.
constexpr double arcError = 0.25;
// In radians. It keeps small circles round: a full one still gets 17 points between its ends.
constexpr double coarsestArcStep = 0.35;

bool IsArcStart(const CQvPoint3& point)
{
    return point.flags.Has(VertexFlag::ArcStart);
}

// Adds the arc after the point `line[i]`, which is there already, and gives the index of the point where it ends.
// Arcs that are no arcs stay as they are.
std::size_t AddArc(std::span<const CQvPoint3> line, std::size_t i, const MapToDevice& toDevice, QPolygonF& run)
{
    // If the next point starts an arc itself, this arc ends there, and the point after it just
    // helps to fix the circle. Otherwise the next point lies on the arc and the one after it is
    // the end. The caller makes sure that `line[i + 2]` exists.
    const bool isShort = IsArcStart(line[i + 1]);
    const std::size_t end = isShort ? i + 1 : i + 2;
    const auto circle = CircleThrough(line[i], line[i + 1], line[i + 2]);
    if (circle) {
        const int direction = GMArcDirection(line[i], line[i + 1], line[i + 2]);
        const double start = GMVectAngle(circle->centre, line[i]);
        const double radius = circle->radius * toDevice.scale;
        // A chord over the angle s leaves its arc by about radius x s² / 8. For a radius of 100
        // pixels the step is 2 x sqrt(0.5 / 100) = 0.14, which is off by 0.25 pixels. The lower
        // bound of the radius prevents a division by zero.
        const double step = std::min(coarsestArcStep, 2 * std::sqrt(2 * arcError / std::max(radius, arcError)));
        double sweep = Sweep(start, GMVectAngle(circle->centre, line[end]), direction);
        // Start and end in one place mean a whole circle, not an arc of no length.
        if (!isShort && line[i].EqualsXY(line[end], 0))
            sweep = FullCircle;
        // The sweep is shared out evenly, so no step is longer than allowed: a sweep of 1 with a
        // step of 0.35 gives 2 points between and three steps of 0.33.
        const int count = static_cast<int>(sweep / step);
        for (int k = 1; k <= count; ++k)
            run.append(toDevice(GMPolar(circle->centre, start + direction * k * sweep / (count + 1), circle->radius)));
    } else if (!isShort)
        run.append(toDevice(line[i + 1]));
    run.append(toDevice(line[end]));
    return end;
}

enum class Cut
{
    ContoursAndGaps,
    Contours
};

std::vector<QPolygonF> Split(std::span<const CQvPoint3> line, const MapToDevice& toDevice, Cut cut)
{
    std::vector<QPolygonF> runs;
    QPolygonF run;
    run.reserve(static_cast<qsizetype>(line.size()));
    const auto finish = [&] {
        // A single point makes no line and is dropped.
        if (run.size() > 1)
            runs.push_back(std::move(run));
        run = {};
    };
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (line[i].flags.HasAny(ContourStart))
            finish();
        run.append(toDevice(line[i]));
        const bool hasArc = IsArcStart(line[i]) && i + 2 < line.size();
        // A gap hides what follows its point, so the run ends here and the next one starts after
        // the gap.
        if (cut == Cut::ContoursAndGaps && line[i].flags.Has(VertexFlag::Gap)) {
            finish();
            // The middle point of a hidden arc must not start a run; the next one begins where the
            // arc ends.
            if (hasArc && !IsArcStart(line[i + 1]))
                ++i;
        } else if (hasArc) {
            // The end of the arc is the next point to look at, and it adds itself again.
            i = AddArc(line, i, toDevice, run) - 1;
            run.removeLast();
        }
    }
    finish();
    return runs;
}

// Keeps what lies on the inner side of one edge of the rectangle.
template <typename Inside, typename Cross>
QPolygonF CutAtEdge(const QPolygonF& contour, Inside isInside, Cross cross)
{
    QPolygonF result;
    result.reserve(contour.size() + 4);
    for (qsizetype i = 0; i < contour.size(); ++i) {
        // The first point is paired with the last, which closes the contour.
        const QPointF& previous = contour[i ? i - 1 : contour.size() - 1];
        const QPointF& current = contour[i];
        // The crossing goes in before the current point, to keep the order along the outline.
        if (isInside(previous) != isInside(current))
            result.append(cross(previous, current));
        if (isInside(current))
            result.append(current);
    }
    return result;
}

// Called for points on different sides of the edge, so their x differ and the division is defined.
QPointF AtX(const QPointF& a, const QPointF& b, double x)
{
    return {x, a.y() + (b.y() - a.y()) * (x - a.x()) / (b.x() - a.x())};
}

QPointF AtY(const QPointF& a, const QPointF& b, double y)
{
    return {a.x() + (b.x() - a.x()) * (y - a.y()) / (b.y() - a.y()), y};
}

// An outline that is cut somewhere keeps the corner where it starts and ends.
std::vector<QPolygonF> JoinedAtStart(std::vector<QPolygonF> pieces, const QPolygonF& line)
{
    // A closed line cut into A, B and C, where A leaves the start and C returns to it, becomes CA
    // and B. The start is in both pieces, so one copy is removed.
    if (pieces.size() > 1 && line.isClosed() && pieces.front().front() == line.front() &&
        pieces.back().back() == line.back()) {
        pieces.back().removeLast();
        pieces.front() = pieces.back() + pieces.front();
        pieces.pop_back();
    }
    return pieces;
}

// Cuts a line into dashes while it is walked from its start.
class Dasher
{
public:
    explicit Dasher(std::span<const double> pattern) : pattern_(pattern) {}

    void Walk(const QLineF& segment, const VisiblePart& visible)
    {
        const double length = segment.length();
        if (visible.from > 0)
            Finish();
        // Measured from the start of the line, hidden parts included, so that dashes stay in place
        // when the clip moves.
        pattern_.Find(travelled_ + visible.from * length);
        pattern_.Walk(
            segment, length, visible,
            [this](const QPointF& from, const QPointF& to) {
                // A dash that is still open continues from the last segment, and so bends round
                // the corner.
                if (dash_.isEmpty())
                    dash_.append(from);
                dash_.append(to);
            },
            [this] { Finish(); });
        if (visible.to < 1)
            Finish();
        travelled_ += length;
    }
    // Hidden segments still count with their length, or the dashes after them would shift.
    void Skip(const QLineF& segment)
    {
        Finish();
        travelled_ += segment.length();
    }
    std::vector<QPolygonF> Take()
    {
        Finish();
        return std::move(dashes_);
    }

private:
    void Finish()
    {
        if (dash_.size() > 1)
            dashes_.push_back(std::move(dash_));
        dash_ = {};
    }

    DashPattern pattern_;
    double travelled_ = 0;
    QPolygonF dash_;
    std::vector<QPolygonF> dashes_;
};

} // namespace

std::vector<QPolygonF> LineRuns(std::span<const CQvPoint3> line, const MapToDevice& toDevice)
{
    return Split(line, toDevice, Cut::ContoursAndGaps);
}

std::vector<QPolygonF> Contours(std::span<const CQvPoint3> outline, const MapToDevice& toDevice)
{
    return Split(outline, toDevice, Cut::Contours);
}

std::optional<VisiblePart> ClipSegment(const QLineF& segment, const QRectF& clip)
{
    // Starts as the whole segment and is narrowed by each side. From x = -10 to 30 with a clip
    // from 0 to 20, the left side sets `from` to 0.25 and the right side sets `to` to 0.75.
    VisiblePart part;
    // Each side allows the part of the segment where `change` x t <= `room`.
    const auto cut = [&part](double change, double room) {
        // Parallel to this side, the segment is either wholly within it or wholly outside.
        if (change == 0)
            return room >= 0;
        const double t = room / change;
        if (change > 0)
            part.to = std::min(part.to, t);
        else
            part.from = std::max(part.from, t);
        return part.from <= part.to;
    };
    if (cut(-segment.dx(), segment.x1() - clip.left()) && cut(segment.dx(), clip.right() - segment.x1()) &&
        cut(-segment.dy(), segment.y1() - clip.top()) && cut(segment.dy(), clip.bottom() - segment.y1()))
        return part;
    return {};
}

std::vector<QPolygonF> ClipLine(const QPolygonF& line, const QRectF& clip)
{
    if (std::all_of(line.begin(), line.end(), [&](const QPointF& point) { return clip.contains(point); }))
        return {line};
    std::vector<QPolygonF> pieces;
    QPolygonF piece;
    const auto finish = [&] {
        if (piece.size() > 1)
            pieces.push_back(std::move(piece));
        piece = {};
    };
    for (qsizetype i = 1; i < line.size(); ++i) {
        const QLineF segment(line[i - 1], line[i]);
        const auto visible = ClipSegment(segment, clip);
        // A segment that enters the clip on its way does not continue the piece before it.
        if (!visible || visible->from > 0)
            finish();
        if (!visible)
            continue;
        if (piece.isEmpty())
            piece.append(segment.pointAt(visible->from));
        piece.append(segment.pointAt(visible->to));
        if (visible->to < 1)
            finish();
    }
    finish();
    return JoinedAtStart(std::move(pieces), line);
}

void DashPattern::Find(double distance)
{
    // `left_` is first the distance into the pattern, then into one length, and at last what
    // remains of that length. With the lengths 6, 2, 1, 2 and a total of 11, the distance 18 gives
    // 7, then 1 into the second length, of which 1 is left.
    left_ = std::fmod(distance, total_);
    index_ = 0;
    while (index_ + 1 < lengths_.size() && left_ >= lengths_[index_])
        left_ -= lengths_[index_++];
    left_ = lengths_[index_] - left_;
}

// Each edge cuts what the one before it left. The result is one polygon, so separate visible
// pieces of an outline stay joined along the edge of the clip.
QPolygonF ClipContour(const QPolygonF& contour, const QRectF& clip)
{
    QPolygonF result = CutAtEdge(
        contour, [&](const QPointF& p) { return p.x() >= clip.left(); },
        [&](const QPointF& a, const QPointF& b) { return AtX(a, b, clip.left()); });
    result = CutAtEdge(
        result, [&](const QPointF& p) { return p.x() <= clip.right(); },
        [&](const QPointF& a, const QPointF& b) { return AtX(a, b, clip.right()); });
    result = CutAtEdge(
        result, [&](const QPointF& p) { return p.y() >= clip.top(); },
        [&](const QPointF& a, const QPointF& b) { return AtY(a, b, clip.top()); });
    return CutAtEdge(
        result, [&](const QPointF& p) { return p.y() <= clip.bottom(); },
        [&](const QPointF& a, const QPointF& b) { return AtY(a, b, clip.bottom()); });
}

std::vector<QPolygonF> DashLine(const QPolygonF& line, std::span<const double> pattern, const QRectF& clip)
{
    Dasher dasher(pattern);
    for (qsizetype i = 1; i < line.size(); ++i) {
        const QLineF segment(line[i - 1], line[i]);
        if (const auto visible = ClipSegment(segment, clip))
            dasher.Walk(segment, *visible);
        else
            dasher.Skip(segment);
    }
    return JoinedAtStart(dasher.Take(), line);
}

} // namespace qv
