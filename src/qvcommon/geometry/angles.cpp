/*
 * Converts between angle units and brings angles into one circle, using std::fmod, which drops
 * whole turns but keeps the sign.
 */
#include "qvcommon/geometry/angles.h"

#include "qvcommon/text/gmround.h"

#include <cmath>

namespace {

constexpr double circleOfGrads = 400;

double CircleOf(GMUnitAngle unit)
{
    switch (unit) {
    case GMUnitAngle::Degrees:
        return 360;
    case GMUnitAngle::Radians:
        return qv::FullCircle;
    case GMUnitAngle::Grads:
        return circleOfGrads;
    }
    return 0;
}

// The share can round up to the whole circle, which is the angle 0.
double Convert(double angle, double fromCircle, double toCircle)
{
    // 500 grads leave 100, a quarter of the circle, and become pi/2.
    const double result = std::fmod(angle, fromCircle) / fromCircle * toCircle;
    return result == toCircle ? 0 : result;
}

} // namespace

double GMGrad2Rad(double grads)
{
    return Convert(grads, circleOfGrads, qv::FullCircle);
}

double GMRad2Grad(double radians)
{
    return Convert(radians, qv::FullCircle, circleOfGrads);
}

double GMNormalizeAngle(double angle, GMUnitAngle unit)
{
    const double circle = CircleOf(unit);
    // An unknown unit has the circle 0 and leaves the angle as it is; std::fmod would give NaN for
    // it.
    if (circle == 0 || (angle >= 0 && angle < circle))
        return angle;
    const double rest = std::fmod(angle, circle);
    const double result = rest < 0 ? rest + circle : rest;
    return result == circle ? 0 : result; // a tiny negative angle rounds up to the full circle
}

double GMNormalizeGradAngle(double grads)
{
    constexpr double noAngle = 0.001;
    const double rest = std::fmod(grads, circleOfGrads);
    // The rest is tested before the shift, so -0.0005 gives 0 and not 399.9995.
    if (std::abs(rest) < noAngle)
        return 0;
    return rest < 0 ? rest + circleOfGrads : rest;
}

double GMShownGrads(double grads, int decimals)
{
    // With two decimals, 399.996 would be shown as 400.00 and becomes 0; 399.994 stays.
    return grads < circleOfGrads && GMRound(grads, -decimals) == circleOfGrads ? 0 : grads;
}
