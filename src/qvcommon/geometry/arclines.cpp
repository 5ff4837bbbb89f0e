/*
 * Turns arcs in vertex lists into chords and back, and measures their radii. An arc is read from
 * an ArcStart vertex and the two after it: CircleThrough gives the circle, GMArcDirection the
 * turn, and ArcSplitter puts points at equal angles between two vertices that its caller appends.
 * Where three points give no circle, the splitting functions leave the vertices joined by straight
 * lines. Generated points carry OnArc, by which GMPoly2ArcPoly finds the runs again.
 */
#include "qvcommon/geometry/arclines.h"

#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <cmath>

namespace {

// Where a sweep is a whole number of steps, rounding must not decide how many points it gets.
constexpr double stepSlack = 1e-9;
// A tenth of a degree, the same as MeasuringArcStep. Smaller steps are raised to it, which bounds
// the number of points that the angle asks for.
constexpr double finestStep = qv::FullCircle / 3600;

CQvPoint3 PointOnArc(const GMCircle& circle, double azimuth, VertexFlags marks)
{
    CQvPoint3 point(GMPolar(circle.centre, azimuth, circle.radius));
    point.flags = marks | VertexFlag::OnArc;
    return point;
}

class ArcSplitter
{
public:
    explicit ArcSplitter(double step) : step_(std::max(step, finestStep)) {}

    // Appends the points between `from` and `to`, at equal angles.
    void Split(const GMCircle& circle, const CQvPoint2& from, const CQvPoint2& to, int direction, VertexFlags marks,
               QvPoints3& line) const
    {
        const double start = GMVectAngle(circle.centre, from);
        const double sweep = qv::Sweep(start, GMVectAngle(circle.centre, to), direction);
        if (!(sweep <= qv::FullCircle))
            return; // from coordinates that are none
        // There is one chord more than points, so each turns by less than the step: 90 degrees at
        // a step of 5 give 18 points and 19 chords of about 4.74 degrees.
        const int count = std::max(static_cast<int>(sweep / step_ + stepSlack), CountForArea(circle.radius, sweep));
        for (int k = 1; k <= count; ++k)
            line.push_back(PointOnArc(circle, start + direction * k * sweep / (count + 1), marks));
    }

private:
    // Areas are computed with the finest step. An arc that hardly turns would get a few long chords, with square metres
    // between them and the arc.
    int CountForArea(double radius, double sweep) const
    {
        constexpr double missing = 0.001; // square metres
        constexpr double most = qv::FullCircle / finestStep;
        // Only the finest step asks for this count. The slack allows for MeasuringArcStep being
        // computed by another division.
        if (step_ > finestStep * (1 + stepSlack))
            return 0;
        // The area between arc and chord. With n chords it shrinks to about its n²-th part, so n
        // is the root of area over `missing`: radius 1000 and sweep 0.1 give 83.3 square metres
        // and 288 points, where the angle alone gives 57.
        const double beyondChord = radius * radius * (sweep - std::sin(sweep)) / 2;
        // The cap comes before the cast, as the count for a huge radius could exceed an int.
        return static_cast<int>(std::min(most, std::sqrt(beyondChord / missing)));
    }

    double step_;
};

bool IsStep(double step)
{
    return step > 0 && qv::IsSet(step);
}

bool IsArcStart(const CQvPoint3& point)
{
    return point.flags.Has(VertexFlag::ArcStart);
}

} // namespace

QvPoints3 GMArcPoly2Poly(std::span<const CQvPoint3> line, double step)
{
    if (line.size() == 1)
        return {CQvPoint3(line[0].x, line[0].y, line[0].z)};
    const auto arcs = static_cast<std::size_t>(std::count_if(line.begin(), line.end(), IsArcStart));
    if (!IsStep(step) || arcs == 0)
        return {line.begin(), line.end()};
    QvPoints3 result;
    result.reserve(line.size() + arcs * static_cast<std::size_t>(qv::Pi / std::max(step, finestStep)));
    const ArcSplitter splitter(step);
    for (std::size_t i = 0; i < line.size(); ++i) {
        result.push_back(line[i]);
        if (!IsArcStart(line[i]) || i + 2 >= line.size())
            continue;
        const auto circle = qv::CircleThrough(line[i], line[i + 1], line[i + 2]);
        if (!circle)
            continue;
        const int direction = GMArcDirection(line[i], line[i + 1], line[i + 2]);
        const VertexFlags marks = line[i].flags & AnyEdge;
        splitter.Split(*circle, line[i], line[i + 1], direction, marks, result);
        // The next vertex begins an arc itself and so is the end of this one; the loop appends it
        // in the next round.
        if (IsArcStart(line[i + 1]))
            continue;
        result.push_back(line[i + 1]);
        splitter.Split(*circle, line[i + 1], line[i + 2], direction, marks, result);
        // Skips the middle point. The arc's end is appended in the next round, where it may begin
        // another arc.
        ++i;
    }
    return result;
}

QvPoints3 GMArc2Poly(const CQvPoint3& p1, const CQvPoint3& p2, const CQvPoint3& p3, double step)
{
    QvPoints3 result{p1};
    result[0].flags |= VertexFlag::ArcStart;
    // p2 only fixes the circle and the turn. Without a circle or a step, just p1 and p3 remain.
    if (const auto circle = qv::CircleThrough(p1, p2, p3); circle && IsStep(step))
        ArcSplitter(step).Split(*circle, p1, p3, GMArcDirection(p1, p2, p3), {}, result);
    result.push_back(p3);
    return result;
}

double GMAngle4ArcPoly2Poly(double radius, double chordHeight)
{
    // A chord of angle a lies radius * (1 - cos(a / 2)) from its arc, solved here for a: radius
    // 100 and height 0.1 give 5.1 degrees, rounded down to 5. The limit -1 keeps acos defined for
    // heights above the diameter.
    const double chordAngle = 2 * std::acos(std::max(-1.0, 1 - chordHeight / radius));
    return std::clamp(std::floor(chordAngle / qv::Degree), 1.0, 20.0) * qv::Degree;
}

std::optional<GMRadii> GMArcPoly2MaxMinRadius(std::span<const CQvPoint3> line)
{
    std::optional<GMRadii> radii;
    for (std::size_t i = 0; i + 2 < line.size(); ++i) {
        if (!IsArcStart(line[i]) || line[i].flags.Has(VertexFlag::Gap))
            continue;
        const auto circle = qv::CircleThrough(line[i], line[i + 1], line[i + 2]);
        if (!circle)
            continue;
        if (!radii)
            radii = GMRadii{circle->radius, circle->radius};
        radii->max = std::max(radii->max, circle->radius);
        radii->min = std::min(radii->min, circle->radius);
    }
    return radii;
}

bool qv::HasArcs(std::span<const CQvPoint3> line)
{
    // The last two vertices cannot begin an arc. Three marked points on a line count here, though
    // GMArcPoly2MaxMinRadius finds no radius for them.
    return line.size() > 2 && std::any_of(line.begin(), line.end() - 2, [](const CQvPoint3& point) {
               return IsArcStart(point) && !point.flags.Has(VertexFlag::Gap);
           });
}

QvPoints3 GMPoly2ArcPoly(std::span<const CQvPoint3> line)
{
    constexpr VertexFlags arcMarks = VertexFlag::ArcStart | VertexFlag::OnArc;
    QvPoints3 result;
    const auto keep = [&](std::size_t index, bool startsArc) {
        result.push_back(line[index]);
        result.back().flags.Set(arcMarks, false);
        result.back().flags.Set(VertexFlag::ArcStart, startsArc);
    };
    for (std::size_t i = 0; i < line.size();) {
        if (!line[i].flags.HasAny(arcMarks) || i + 2 >= line.size()) {
            keep(i++, false);
            continue;
        }
        // A run of generated points ends with the first point that is none, or that begins the next arc.
        std::size_t end = i + 1;
        while (end + 1 < line.size() && (line[end].flags & arcMarks) == VertexFlags(VertexFlag::OnArc))
            ++end;
        // At least one point must lie between start and end to serve as the middle one. A start at
        // index 0 with 18 generated points has its end at 19 and takes point 9.
        const bool isArc = end - i >= 2;
        keep(i, isArc);
        if (isArc)
            keep(i + (end - i) / 2, false);
        // An end without marks is the end only; one that begins an arc is looked at again.
        i = end;
        if (!line[end].flags.Has(VertexFlag::ArcStart) || end + 2 >= line.size())
            keep(i++, false);
    }
    return result;
}

QvPoints3 GMArc2Points2Arc3Points(std::span<const CQvPoint3> line)
{
    QvPoints3 result;
    bool changed = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        result.push_back(line[i]);
        if (i + 3 >= line.size() || !IsArcStart(line[i]) || !IsArcStart(line[i + 1]))
            continue;
        const auto circle = qv::CircleThrough(line[i], line[i + 1], line[i + 2]);
        if (!circle) {
            result.back().flags.Set(VertexFlag::ArcStart, false);
            continue;
        }
        const int direction = GMArcDirection(line[i], line[i + 1], line[i + 2]);
        const double start = GMVectAngle(circle->centre, line[i]);
        const double sweep = qv::Sweep(start, GMVectAngle(circle->centre, line[i + 1]), direction);
        // Half the sweep gives the middle. The next round appends the old end, which still begins
        // the following arc.
        result.push_back(PointOnArc(*circle, start + direction * sweep / 2, line[i].flags & AnyEdge));
        changed = true;
    }
    return changed ? result : QvPoints3(line.begin(), line.end());
}
