/*
 * Carries points and azimuths from an element's own plane to the world. The constructor derives
 * two axes from the normal, and ToWorld, which the point and angle conversions share, sums them
 * weighted by the coordinates. Callers hold x as north and y as east, so both conversions swap the
 * two on the way in and out.
 */
#include "qvcommon/dxf/dxftransf.h"

#include "qvcommon/geometry/vectors.h"

#include <cmath>

namespace {

using Vector = CDxfTransf::Vector;

Vector Normalized(const Vector& v)
{
    const double length = std::hypot(v.x, v.y, v.z);
    return {v.x / length, v.y / length, v.z / length};
}

Vector CrossNormalized(const Vector& a, const Vector& b)
{
    return Normalized({a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x});
}

} // namespace

CDxfTransf::CDxfTransf(const Vector& normal)
{
    const double length = std::hypot(normal.x, normal.y, normal.z);
    // Written so that NaN is caught too; the early return keeps the default axes, which change
    // nothing.
    if (!(length > 0) || !std::isfinite(length))
        return;
    normal_ = Normalized(normal);
    isIdentity_ = normal_.x == 0 && normal_.y == 0 && normal_.z > 0;
    // The format fixes the other two axes by this rule.
    constexpr double nearAxis = 1.0 / 64;
    const bool isNearZ = std::abs(normal_.x) < nearAxis && std::abs(normal_.y) < nearAxis;
    // For (0, 0, -1) this gives (-1, 0, 0) and the next line (0, 1, 0): left and right change
    // places, north stays.
    axisX_ = CrossNormalized(isNearZ ? Vector{0, 1, 0} : Vector{0, 0, 1}, normal_);
    axisY_ = CrossNormalized(normal_, axisX_);
}

Vector CDxfTransf::ToWorld(const Vector& v) const
{
    return {v.x * axisX_.x + v.y * axisY_.x + v.z * normal_.x, v.x * axisX_.y + v.y * axisY_.y + v.z * normal_.y,
            v.x * axisX_.z + v.y * axisY_.z + v.z * normal_.z};
}

CQvPoint3 CDxfTransf::Transf(const CQvPoint3& point) const
{
    if (isIdentity_ || point.IsNull())
        return point;
    const bool hasHeight = qv::IsSet(point.z);
    const Vector world = ToWorld({point.y, point.x, hasHeight ? point.z : 0});
    return {world.y, world.x, hasHeight ? world.z : qv::NotSet, point.flags};
}

void CDxfTransf::Transf(std::span<CQvPoint3> points) const
{
    for (CQvPoint3& point : points)
        point = Transf(point);
}

double CDxfTransf::TransfAngle(double azimuth) const
{
    if (isIdentity_)
        return azimuth;
    const Vector direction = ToWorld({std::sin(azimuth), std::cos(azimuth), 0});
    return GMVectAngle({0, 0}, {direction.y, direction.x});
}
