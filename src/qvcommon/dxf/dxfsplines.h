// Curves that a file gives by control points, which the curve itself does not touch.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <vector>

namespace qv {

struct DxfSpline
{
    int degree = 3;
    std::vector<double> knots;
    std::vector<double> weights; // one for each control point, or none
    QvPoints3 controls;

    // Points on the curve; the control points themselves when the numbers make no curve.
    QvPoints3 Points() const;

private:
    bool IsValid() const;
    CQvPoint3 At(std::size_t span, double place) const;
};

} // namespace qv
