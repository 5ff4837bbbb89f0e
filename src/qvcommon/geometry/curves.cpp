/*
 * Turns curves into points by stepping through angles around a centre, or by flattening cubic
 * segments one after another. Unusable sizes give an empty result.
 */
#include "qvcommon/geometry/curves.h"

#include "qvcommon/geometry/vectors.h"

QvPoints3 GMCircle2Poly(const CQvPoint2& centre, double radius, double step)
{
    constexpr double mostPoints = 3600;
    QvPoints3 points;
    if (radius <= 0 || !(step > 0))
        return points;
    // The small addition keeps a step that divides the circle evenly from losing a point to
    // rounding, and the limit applies before the cast, so a tiny step cannot overflow the integer.
    // A step of 50 degrees gives 7 points, spread evenly by the division below.
    const int count = static_cast<int>(std::min(qv::FullCircle / step + 1e-9, mostPoints));
    for (int i = 0; i < count; ++i)
        points.emplace_back(GMPolar(centre, i * qv::FullCircle / count, radius));
    return points;
}

QvPoints3 GMEllipse2Splajn(const CQvPoint3& centre, double lengthY, double lengthX, double rotation, double startAngle,
                           double endAngle)
{
    // Denser where an ellipse that lies along east bends most.
    constexpr std::array<double, 20> degrees{0,   20,  45,  70,  80,  90,  100, 110, 135, 160,
                                             180, 200, 225, 250, 260, 270, 280, 290, 315, 340};
    QvPoints3 points;
    if (lengthY <= 0 || lengthX <= 0 || centre.IsNull())
        return points;
    const double a = lengthY / 2;
    const double b = lengthX / 2;
    const auto append = [&](double angle) {
        // Distance from the centre to the ellipse in this very direction. With a = 5 and b = 2 it
        // is 2 at angle 0 and 5 at a right angle.
        const double reach = a * b / std::hypot(a * std::cos(angle), b * std::sin(angle));
        points.emplace_back(GMPolar(centre, angle + rotation, reach));
        points.back().z = centre.z;
    };
    const bool isWhole = startAngle == 0 && endAngle == qv::FullCircle;
    const double start = GMNormalizeAngle(startAngle);
    double end = GMNormalizeAngle(endAngle);
    // An arc from 300 to 60 degrees becomes 300 to 420; the second turn below then supplies 360,
    // 380 and 405.
    if (end <= start)
        end += qv::FullCircle;
    append(start);
    for (const double turn : {0.0, qv::FullCircle})
        for (const double angle : degrees)
            if (angle * qv::Degree + turn > start && angle * qv::Degree + turn < end)
                append(angle * qv::Degree + turn);
    if (isWhole)
        points.push_back(points.front());
    else
        append(end);
    return points;
}

QvPoints3 GMBSpline2Polyline(std::span<const CQvPoint3> points, double tolerance)
{
    const QvPoints2 knots(points.begin(), points.end());
    const QvPoints2 controls = CBezierSpline::GetBSplineKnots(knots);
    QvPoints3 line;
    for (std::size_t i = 0; i + 3 < controls.size(); i += 3) {
        const QvPoints2 piece = CBezierSpline::BSpline2Polyline(
            {controls[i], controls[i + 1], controls[i + 2], controls[i + 3]}, tolerance);
        // Neighbouring pieces share a knot, so later ones leave out their first point.
        for (std::size_t k = line.empty() ? 0 : 1; k < piece.size(); ++k)
            line.emplace_back(piece[k]);
    }
    return line;
}
