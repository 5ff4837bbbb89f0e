// Arcs, circles, ellipses, splines and multilines.
#include "qvcommon/dxf/dxfreaders.h"
#include "qvcommon/dxf/dxfsplines.h"
#include "qvcommon/dxf/dxfunits.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace qv {

namespace {

// Adds the first point again when the file says that the line is closed.
std::optional<CQvDxfEntity> MakeCurve(CQvDxfPolylineEntity entity, bool isClosed)
{
    // A single point makes no line. The check also keeps front and back from being called on an
    // empty vector.
    if (entity.points.size() < 2)
        return std::nullopt;
    const CQvPoint3 first = entity.points.front();
    // A curve that already ends on its first point must not get that point twice.
    if (isClosed && !(first == entity.points.back()))
        entity.points.push_back(first);
    entity.width = entity.lineWidth;
    return entity;
}

// Stores the point gathered so far and empties it for the next one. The readers call this at the
// code that begins a point, and once more after their loop, because nothing follows the last point
// to push it out. A point that is still null, as before the first one, is left out.
void AddPoint(QvPoints3& points, CQvPoint3& point)
{
    if (!point.IsNull())
        points.push_back(point);
    point = {};
}

// The way of the angle around an ellipse, in radians.
struct Turn
{
    double start = 0;
    double end = FullCircle;

    double Length() const
    {
        // The remainder lies between minus and plus one full circle. From 3/2 pi to 1/2 pi it is
        // -pi, and a full circle more makes that pi. Equal angles, or 0 and a full circle, leave
        // about 0 and so give the whole ellipse.
        const double length = std::fmod(end - start, FullCircle);
        constexpr double nearlyNothing = 1e-9;
        return length > nearlyNothing ? length : length + FullCircle;
    }
};

QvPoints3 EllipsePoints(const CQvPoint3& centre, const CQvPoint3& axis, double ratio, const Turn& turn, int direction)
{
    const double length = turn.Length();
    const int steps = std::max(2, static_cast<int>(std::ceil(length / UsualArcStep)));
    QvPoints3 points;
    for (int i = 0; i <= steps; ++i) {
        const double angle = turn.start + length * i / steps;
        // In these points x goes up in the drawing and y to the right. With an axis of x = 0, y =
        // 10 and a ratio of 0.5, a quarter turn gives along 0 and aside 0.5, so the point lies 5
        // above the centre. A direction of -1 puts it 5 below.
        const double along = std::cos(angle), aside = std::sin(angle) * ratio * direction;
        // The shorter axis lies a quarter of a circle to the left of the longer one.
        points.emplace_back(centre.x + along * axis.x + aside * axis.y, centre.y + along * axis.y - aside * axis.x,
                            centre.z);
    }
    constexpr double wholeCircle = FullCircle - 1e-3;
    // Rounded sines would leave a tiny gap between the ends of a whole ellipse, so the last point
    // becomes an exact copy of the first.
    if (length > wholeCircle)
        points.back() = points.front();
    return points;
}

} // namespace

QvPoints3 DxfArcPoints(const CQvPoint3& centre, double radius, double startDegrees, double endDegrees)
{
    // What runs counter-clockwise from start to end runs clockwise from end to start, and azimuths
    // grow clockwise. Hence the two change places, and the points begin at the end angle.
    const double startAz = Deg2Rad(endDegrees), endAz = Deg2Rad(startDegrees);
    constexpr double sameAngle = 1e-12;
    QvPoints3 points;
    const auto add = [&](const CQvPoint2& place, VertexFlags flags = {}) {
        points.emplace_back(place.x, place.y, centre.z, flags);
    };
    // Three points cannot describe a full circle whose ends coincide, so it is made of two half
    // circles. They begin at the azimuths 0 and pi, each with its middle point a quarter further
    // on.
    if (std::abs(startAz - endAz) < sameAngle) {
        for (const double azimuth : {0.0, Pi})
            add(GMPolar(centre, azimuth, radius), VertexFlag::ArcStart), add(GMPolar(centre, azimuth + Pi / 2, radius));
        points.push_back(points.front());
        // The copied first point would otherwise announce a third arc, which has no points.
        points.back().flags = {};
    } else if (const auto arc = GMCenRadAng2Arc3Point(centre, radius, startAz, endAz)) {
        add((*arc)[0], VertexFlag::ArcStart);
        add((*arc)[1]);
        add((*arc)[2]);
    }
    return points;
}

std::optional<CQvDxfEntity> ReadArcOrCircleEntity(const DxfPairs& pairs, bool isCircle)
{
    CQvDxfPolylineEntity entity;
    ReadCommonParts(entity, pairs);
    DxfNormal normal;
    CQvPoint3 centre;
    centre.z = 0;
    double radius = 0, start = NotSet, end = NotSet;
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        const DxfPair pair = pairs[i];
        if (pair.value.empty() || normal.Read(pair) || ReadPoint(centre, pair, 10))
            continue;
        if (pair.code == 40)
            radius = pair.Real();
        else if (pair.code == 50)
            start = pair.Real();
        else if (pair.code == 51)
            end = pair.Real();
    }
    // A circle has no angles of its own. Equal ones make DxfArcPoints return the full circle,
    // while an arc that lacks an angle keeps NotSet and is turned down below.
    if (isCircle)
        start = end = 0;
    if (centre.IsNull() || !(radius > 0) || !IsSet(radius) || !IsSet(start) || !IsSet(end))
        return std::nullopt;
    entity.points = DxfArcPoints(centre, radius, start, end);
    // Centre and angles are counted in the plane of the element, so the arc is computed there
    // first and its points are transformed afterwards.
    normal.Transformation().Transf(entity.points);
    entity.level = IsSet(centre.z) ? centre.z : 0;
    return MakeCurve(std::move(entity), false);
}

std::optional<CQvDxfEntity> ReadEllipseEntity(const DxfPairs& pairs)
{
    CQvDxfPolylineEntity entity;
    ReadCommonParts(entity, pairs);
    DxfNormal normal;
    CQvPoint3 centre, axis;
    centre.z = 0;
    double ratio = 1;
    Turn turn;
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        const DxfPair pair = pairs[i];
        if (pair.value.empty() || normal.Read(pair) || ReadPoint(centre, pair, 10) || ReadPoint(axis, pair, 11))
            continue;
        if (pair.code == 40)
            ratio = pair.Real();
        else if (pair.code == 41)
            turn.start = pair.Real();
        else if (pair.code == 42)
            turn.end = pair.Real();
    }
    // The axis is a vector from the centre to the end of the longer axis. Without length in x and
    // y it gives the ellipse no direction.
    if (centre.IsNull() || axis.IsNull() || (axis.x == 0 && axis.y == 0) || !IsSet(ratio) || !IsSet(turn.start) ||
        !IsSet(turn.end))
        return std::nullopt;
    // Centre and axis are in the axes of the world; only the way round depends on the side it is seen from.
    entity.points = EllipsePoints(centre, axis, ratio, turn, normal.Transformation().IsMirrored() ? -1 : 1);
    entity.form = CQvDxfPolylineEntity::Form::Curve;
    entity.isPatternContinuous = true;
    entity.level = IsSet(centre.z) ? centre.z : 0;
    return MakeCurve(std::move(entity), false);
}

// The curve runs through its fit points; without them it is computed.
std::optional<CQvDxfEntity> ReadSplineEntity(const DxfPairs& pairs)
{
    CQvDxfPolylineEntity entity;
    ReadCommonParts(entity, pairs);
    DxfSpline spline;
    CQvPoint3 control, fit;
    QvPoints3 fits;
    bool isClosed = false;
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        const DxfPair pair = pairs[i];
        // The finished point has to be stored before ReadPoint below sees this pair, or the new
        // coordinate would overwrite the old point.
        if (pair.code == 10)
            AddPoint(spline.controls, control);
        else if (pair.code == 11)
            AddPoint(fits, fit);
        else if (pair.code == 40)
            spline.knots.push_back(pair.Real());
        else if (pair.code == 41)
            spline.weights.push_back(pair.Real());
        else if (pair.code == 70)
            isClosed = (pair.Integer() & 1) != 0;
        else if (pair.code == 71)
            spline.degree = pair.Integer();
        static_cast<void>(ReadPoint(control, pair, 10) || ReadPoint(fit, pair, 11));
    }
    AddPoint(spline.controls, control);
    AddPoint(fits, fit);
    // One fit point alone makes no curve, so the control points, knots and weights are used then
    // too.
    entity.points = fits.size() > 1 ? std::move(fits) : spline.Points();
    entity.form = CQvDxfPolylineEntity::Form::Curve;
    return MakeCurve(std::move(entity), isClosed);
}

std::optional<CQvDxfEntity> ReadMlineEntity(const DxfPairs& pairs)
{
    CQvDxfPolylineEntity entity;
    ReadCommonParts(entity, pairs);
    CQvPoint3 vertex;
    constexpr int closed = 2;
    // Group 70 tells on which side of the path the lines lie; only files without flags of their own have them there.
    std::optional<bool> isClosed;
    bool isSaidClosed = false;
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        const DxfPair pair = pairs[i];
        if (pair.code == 71)
            isClosed = (pair.Integer() & closed) != 0;
        else if (pair.code == 70)
            isSaidClosed = (pair.Integer() & closed) != 0;
        else if (pair.code == 30 && IsSet(pair.Real()))
            entity.level = pair.Real();
        else if (pair.code == 11)
            AddPoint(entity.points, vertex);
        ReadPoint(vertex, pair, 11);
    }
    AddPoint(entity.points, vertex);
    // Group 71 wins wherever it stands. With 70 = 2 and 71 = 1 the line stays open, although the 2
    // in group 70 alone would close it.
    return MakeCurve(std::move(entity), isClosed.value_or(isSaidClosed));
}

} // namespace qv
