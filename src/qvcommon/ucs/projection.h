// Conformal projections of an ellipsoid onto the plane: Gauss-Krüger, the quasi-stereographic projection that bends it
// about a point, and that onto a cone. A projection is prepared once and serves any number of points from any thread.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/ucs/ellipsoid.h"
#include "qvcommon/ucs/lambert.h"

#include <span>

namespace qv {

class Projection
{
public:
    // Projects nothing: every result is unset.
    Projection() = default;
    // `origin` holds the plane coordinates of the point where the central meridian meets the equator.
    static Projection GaussKrueger(const Ellipsoid& ellipsoid, double centralMeridian, double scale, CQvPoint2 origin);
    // `origin` holds the plane coordinates of `centre`.
    static Projection QuasiStereographic(const Ellipsoid& ellipsoid, GeodeticPoint centre, double scale,
                                         CQvPoint2 origin);
    static Projection ConformalConic(const LambertCone& cone);

    // Unset input gives unset results.
    CQvPoint2 Forward(GeodeticPoint point) const;
    GeodeticPoint Inverse(CQvPoint2 point) const;
    // Many points at once; both spans have the same length.
    void Forward(std::span<const GeodeticPoint> points, std::span<CQvPoint2> results) const;
    void Inverse(std::span<const CQvPoint2> points, std::span<GeodeticPoint> results) const;
    // The angle from grid north to true north in grads, 0 without a projection.
    double Convergence(GeodeticPoint point) const;

private:
    enum class Kind
    {
        None,
        GaussKrueger,
        QuasiStereographic,
        ConformalConic
    };
    Projection(Kind kind, const Ellipsoid& ellipsoid, double centralMeridian, CQvPoint2 origin);
    template <Kind As>
    CQvPoint2 ForwardAs(GeodeticPoint point) const;
    template <Kind As>
    GeodeticPoint InverseAs(CQvPoint2 point) const;

    Kind kind_ = Kind::None;
    KruegerSeries series_;
    double eccentricity_ = 0;
    double centralMeridian_ = 0;
    CQvPoint2 origin_;
    double metres_ = 1;      // plane metres for one unit of the sphere
    double centreAlong_ = 0; // quasi-stereographic: the centre on the central meridian of the sphere
    double bend_ = 1;        // quasi-stereographic: twice the Gaussian radius of the centre, in units of the sphere
    LambertCone cone_;
};

} // namespace qv
