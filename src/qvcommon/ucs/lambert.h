// The conformal conic projection of a whole country: Libya, with one standard parallel.
#pragma once

#include "qvcommon/ucs/ellipsoid.h"

namespace qv {

struct LambertCone
{
    Ellipsoid ellipsoid;
    GeodeticPoint origin; // the standard parallel and the central meridian
    double scale = 1;
    CQvPoint2 transverseOrigin; // of the Gauss-Krüger plane by which the way back leads
};

struct LambertPlace
{
    CQvPoint2 point;
    double scale = 1;       // of the projection at that place
    double convergence = 0; // grads; east of the central meridian above 0
};

LambertPlace QvLambertBLH2XY(GeodeticPoint point, const LambertCone& cone);
// Returns to within 3 cm as far as 900 km from the central meridian.
GeodeticPoint QvLambertXY2BLH(CQvPoint2 point, const LambertCone& cone);

} // namespace qv
