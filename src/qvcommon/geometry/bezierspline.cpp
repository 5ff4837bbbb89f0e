// The control points of the smooth curve: those of the natural spline, pulled towards their knots so that the curve
// keeps close to the given line and does not swing back where that runs on.
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace {

CQvPoint2 Along(const CQvPoint2& from, const CQvPoint2& to, double share)
{
    return {from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)};
}

// The equations x(i-1) + diagonal(i) x(i) + x(i+1) = right(i).
QvPoints2 SolveChain(std::span<const double> diagonal, QvPoints2 right)
{
    // Elimination runs forwards and the solution backwards, with the same pivots for x and y. At
    // least one equation is needed. With the diagonals used in this code no pivot falls below 2,
    // so the divisions hold.
    std::vector<double> pivots(right.size());
    pivots[0] = diagonal[0];
    for (std::size_t i = 1; i < right.size(); ++i) {
        pivots[i] = diagonal[i] - 1 / pivots[i - 1];
        right[i].x -= right[i - 1].x / pivots[i - 1];
        right[i].y -= right[i - 1].y / pivots[i - 1];
    }
    // The last equation has no following unknown, so the backward run begins with zero.
    CQvPoint2 next{0, 0};
    for (std::size_t i = right.size(); i-- > 0;) {
        right[i] = {(right[i].x - next.x) / pivots[i], (right[i].y - next.y) / pivots[i]};
        next = right[i];
    }
    return right;
}

// The same equations with 4 on the diagonal, closed to a ring: solved as a chain, whose ends are then joined by a
// correction of rank one (Sherman and Morrison).
QvPoints2 SolveRing(const QvPoints2& right)
{
    // The first diagonal entry becomes 8 and the last 4.25. This takes out what the correction
    // adds to them along with the two corner entries of 1 that close the ring.
    constexpr double gamma = -4;
    const std::size_t last = right.size() - 1;
    std::vector<double> diagonal(right.size(), 4);
    diagonal[0] -= gamma;
    diagonal[last] -= 1 / gamma;
    QvPoints2 ends(right.size(), CQvPoint2{0, 0});
    // Only x is filled, since one correction serves both coordinates; that is why correction[i].x
    // is also used for y below.
    ends[0].x = gamma;
    ends[last].x = 1;
    const QvPoints2 correction = SolveChain(diagonal, ends);
    QvPoints2 result = SolveChain(diagonal, right);
    const double denominator = 1 + correction[0].x + correction[last].x / gamma;
    const double fx = (result[0].x + result[last].x / gamma) / denominator;
    const double fy = (result[0].y + result[last].y / gamma) / denominator;
    for (std::size_t i = 0; i < result.size(); ++i) {
        result[i].x -= fx * correction[i].x;
        result[i].y -= fy * correction[i].x;
    }
    return result;
}

// At most two thirds of the way to the neighbouring knot.
CQvPoint2 Limited(const CQvPoint2& control, const CQvPoint2& knot, const CQvPoint2& neighbour)
{
    // With knots 9 apart the reach is 6, so a control point at 8 is drawn back to 6 in the same
    // direction. If both points lie on the knot, nothing is divided.
    const double reach = GMVectLen(knot, neighbour) * 2 / 3;
    const double length = GMVectLen(knot, control);
    return length > reach ? Along(knot, control, reach / length) : control;
}

// Where the knots run on in both coordinates but the control point lies behind, it is mirrored at the bisector.
CQvPoint2 TurnedForward(const CQvPoint2& control, const CQvPoint2& before, const CQvPoint2& knot,
                        const CQvPoint2& after)
{
    const auto isBackward = [](double previous, double middle, double next, double tested) {
        return (previous < middle && middle < next && tested < middle) ||
               (previous > middle && middle > next && tested > middle);
    };
    // The control point must lie behind in x and in y to be moved. Passing this test also means
    // that the knots differ, so the unit vectors below can be formed.
    if (!isBackward(before.x, knot.x, after.x, control.x) || !isBackward(before.y, knot.y, after.y, control.y))
        return control;
    const CQvPoint2 toBefore = Along({0, 0}, qv::Difference(knot, before), 1 / GMVectLen(knot, before));
    const CQvPoint2 toAfter = Along({0, 0}, qv::Difference(knot, after), 1 / GMVectLen(knot, after));
    const CQvPoint2 bisector{toBefore.x + toAfter.x, toBefore.y + toAfter.y};
    const double square = qv::Dot(bisector, bisector);
    // The neighbours lie in exactly opposite directions, so there is no bisector to mirror at.
    if (square == 0)
        return control;
    // For the knots (0, 0), (4, 3), (7, 7) and the control point (3, 2), the arm (-1, -1) is at
    // right angles to the bisector. The result is (5, 4), ahead of the knot and equally far from
    // it.
    const CQvPoint2 arm = qv::Difference(knot, control);
    const double along = 2 * qv::Dot(arm, bisector) / square;
    return {knot.x + along * bisector.x - arm.x, knot.y + along * bisector.y - arm.y};
}

// Half-way from the knot to the solved point first, then the limit; this is what pulls the curve
// towards the given line.
CQvPoint2 FirstControl(const CQvPoint2& solved, const CQvPoint2& knot, const CQvPoint2& next)
{
    return Limited(qv::Middle(knot, solved), knot, next);
}

CQvPoint2 Mirrored(const CQvPoint2& control, const CQvPoint2& knot)
{
    return {2 * knot.x - control.x, 2 * knot.y - control.y};
}

void AppendStraight(QvPoints2& controls, const CQvPoint2& from, const CQvPoint2& to)
{
    // Adds three points for a piece and leaves out its end, which comes from the next piece or
    // from the caller.
    controls.insert(controls.end(), {from, Along(from, to, 1.0 / 3), Along(from, to, 2.0 / 3)});
}

// Returns three points for each piece and then the last knot: four knots make three pieces and ten
// points.
QvPoints2 OpenCurve(std::span<const CQvPoint2> knots)
{
    const std::size_t n = knots.size() - 1;
    QvPoints2 controls;
    if (n == 1) {
        AppendStraight(controls, knots[0], knots[1]);
        controls.push_back(knots[1]);
        return controls;
    }
    std::vector<double> diagonal(n, 4);
    diagonal[0] = 2;
    // The last equation of the natural spline has 2 and 7 as its coefficients. It is halved to 1
    // and 3.5, as SolveChain expects 1 beside the diagonal; the right side is halved to match.
    diagonal[n - 1] = 3.5;
    QvPoints2 right(n);
    for (std::size_t i = 0; i < n; ++i)
        right[i] = {4 * knots[i].x + 2 * knots[i + 1].x, 4 * knots[i].y + 2 * knots[i + 1].y};
    right[0] = {knots[0].x + 2 * knots[1].x, knots[0].y + 2 * knots[1].y};
    right[n - 1] = {(8 * knots[n - 1].x + knots[n].x) / 2, (8 * knots[n - 1].y + knots[n].y) / 2};
    QvPoints2 first = SolveChain(diagonal, right);
    // Replaced only after solving, because the other unknowns depend on the solved value.
    first[0] = knots[0];
    for (std::size_t i = 1; i < n; ++i)
        first[i] = TurnedForward(FirstControl(first[i], knots[i], knots[i + 1]), knots[i - 1], knots[i], knots[i + 1]);
    // A separate loop, since each piece below reads the first control point of the next one in its
    // final form.
    for (std::size_t i = 0; i < n; ++i) {
        // Mirroring gives both pieces the same direction at their common knot: a control point (5,
        // 4) after the knot (4, 3) puts (3, 2) before it. The last piece has no successor and
        // takes the middle between its first control point and the end.
        const CQvPoint2 second = i + 1 < n ? Mirrored(first[i + 1], knots[i + 1]) : qv::Middle(first[n - 1], knots[n]);
        controls.insert(controls.end(), {knots[i], first[i], Limited(second, knots[i + 1], knots[i])});
    }
    controls.push_back(knots[n]);
    return controls;
}

// The last knot, which repeats the first, is not among them.
QvPoints2 ClosedCurve(std::span<const CQvPoint2> knots)
{
    const std::size_t n = knots.size();
    QvPoints2 controls;
    // Too few knots for the ring equations. Two knots give a straight line there and back, seven
    // points in all.
    if (n < 3) {
        for (std::size_t i = 0; i < n; ++i)
            AppendStraight(controls, knots[i], knots[(i + 1) % n]);
        controls.push_back(knots[0]);
        return controls;
    }
    QvPoints2 right(n);
    for (std::size_t i = 0; i < n; ++i) {
        // The index wraps, so the last knot has the first one as its neighbour.
        const CQvPoint2& next = knots[(i + 1) % n];
        right[i] = {4 * knots[i].x + 2 * next.x, 4 * knots[i].y + 2 * next.y};
    }
    QvPoints2 first = SolveRing(right);
    for (std::size_t i = 0; i < n; ++i) {
        first[i] = FirstControl(first[i], knots[i], knots[(i + 1) % n]);
        if (i > 0 && i + 1 < n)
            first[i] = TurnedForward(first[i], knots[i - 1], knots[i], knots[i + 1]);
    }
    // Again only after all first control points are final: the last piece reads the one of the
    // first piece.
    for (std::size_t i = 0; i < n; ++i) {
        const std::size_t next = (i + 1) % n;
        const CQvPoint2 second = Limited(Mirrored(first[next], knots[next]), knots[next], knots[i]);
        controls.insert(controls.end(), {knots[i], first[i], second});
    }
    controls.push_back(knots[0]);
    return controls;
}

// The cross product is the distance from the chord times the chord's length, so the limit is
// scaled instead of dividing. With a chord of 10 and a tolerance of 0.01 the limit is 0.1; a
// control point 0.02 off gives 0.2 and the piece is split.
bool IsFlat(const std::array<CQvPoint2, 4>& p, double tolerance)
{
    const CQvPoint2 chord = qv::Difference(p[0], p[3]);
    const double limit = tolerance * GMVectLen(p[0], p[3]);
    return std::abs(qv::Cross(chord, qv::Difference(p[0], p[1]))) <= limit &&
           std::abs(qv::Cross(chord, qv::Difference(p[0], p[2]))) <= limit;
}

// Halves the piece at its midpoint by repeated averaging (de Casteljau) until it is flat or the
// depth is used up. Only end points are added, so the caller must have placed the start.
void Flatten(const std::array<CQvPoint2, 4>& p, double tolerance, int depth, QvPoints2& line)
{
    if (depth == 0 || IsFlat(p, tolerance)) {
        line.push_back(p[3]);
        return;
    }
    const CQvPoint2 a = qv::Middle(p[0], p[1]);
    const CQvPoint2 b = qv::Middle(p[1], p[2]);
    const CQvPoint2 c = qv::Middle(p[2], p[3]);
    const CQvPoint2 ab = qv::Middle(a, b);
    const CQvPoint2 bc = qv::Middle(b, c);
    const CQvPoint2 middle = qv::Middle(ab, bc);
    // The first half must go first, as the points are appended in the order of the curve; it ends
    // at `middle`, which the second half does not add again.
    Flatten({p[0], a, ab, middle}, tolerance, depth - 1, line);
    Flatten({middle, bc, c, p[3]}, tolerance, depth - 1, line);
}

} // namespace

QvPoints2 CBezierSpline::GetBSplineKnots(std::span<const CQvPoint2> knots)
{
    if (knots.size() < 2)
        return {};
    // Equal first and last knots mean a closed curve; the repeated knot is removed because
    // ClosedCurve adds it again at the end.
    return knots.front() == knots.back() ? ClosedCurve(knots.first(knots.size() - 1)) : OpenCurve(knots);
}

QvPoints2 CBezierSpline::BSpline2Polyline(const std::array<CQvPoint2, 4>& segment, double tolerance)
{
    constexpr int deepest = 16; // 65536 pieces: more would fill the memory for no visible gain
    // With a NaN each comparison in IsFlat is false, and the piece would be split to full depth.
    for (const CQvPoint2& point : segment)
        if (!std::isfinite(point.x) || !std::isfinite(point.y))
            return {};
    // The start goes in here, since Flatten adds only ends. A tolerance of zero or below is raised
    // to SamePoint.
    QvPoints2 line{segment[0]};
    Flatten(segment, std::max(tolerance, qv::SamePoint), deepest, line);
    return line;
}
