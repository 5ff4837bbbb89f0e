// Angle units. The geometry computes in radians; grads (400 to the circle) belong to dialogs and reports.
#pragma once

#include <numbers>

namespace qv {
inline constexpr double Pi = std::numbers::pi;
inline constexpr double FullCircle = 2 * Pi;
inline constexpr double Degree = Pi / 180;
} // namespace qv

enum class GMUnitAngle
{
    Degrees = 1,
    Radians = 2,
    Grads = 3
};

// Both keep the sign: -100 grads are -pi/2.
double GMGrad2Rad(double grads);
double GMRad2Grad(double radians);

// Brings an angle into 0 <= angle < full circle.
double GMNormalizeAngle(double angle, GMUnitAngle unit = GMUnitAngle::Radians);

// The same for grads, where less than a thousandth counts as 0: too coarse for readings of an instrument.
double GMNormalizeGradAngle(double grads);

// A direction as a text with so many decimals shows it: what rounds up to the full circle is 0.
double GMShownGrads(double grads, int decimals);
