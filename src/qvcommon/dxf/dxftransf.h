// Many elements lie in a plane of their own, given by its normal. The commonest is (0, 0, -1): mirrored elements, which
// seen from above run from right to left.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

class CDxfTransf
{
public:
    struct Vector
    {
        double x = 0; // to the right in the drawing
        double y = 0;
        double z = 0;
    };

    CDxfTransf() = default; // changes nothing
    // A normal without a direction changes nothing either.
    explicit CDxfTransf(const Vector& normal);

    bool IsIdentity() const { return isIdentity_; }
    // The plane is seen from below.
    bool IsMirrored() const { return !isIdentity_ && normal_.z < 0; }
    // From the plane to the world. Points have the axes of the system: x north, y east.
    CQvPoint3 Transf(const CQvPoint3& point) const;
    void Transf(std::span<CQvPoint3> points) const;
    double TransfAngle(double azimuth) const;

private:
    Vector ToWorld(const Vector& vector) const;

    bool isIdentity_ = true;
    Vector axisX_{1, 0, 0};
    Vector axisY_{0, 1, 0};
    Vector normal_{0, 0, 1};
};
