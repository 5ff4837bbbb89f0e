/*
 * Rounds computed values in plain floating-point arithmetic, and takes corrections off values once
 * both are rounded by GMRound.
 */
#include "qvcommon/base/roundvalue.h"

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/text/gmround.h"

#include <cmath>
#include <cstdlib>

double RoundValue(double value, int exponent)
{
    double unit = 1;
    for (int i = std::abs(exponent); i > 0; --i)
        unit *= exponent < 0 ? 0.1 : 10;
    const double quotient = value / unit;
    const double whole = std::floor(quotient);
    // The floor lies below negative values too: -2.5 with exponent 0 is 0.5 above -3 and gives -2.
    return (quotient - whole < 0.5 ? whole : whole + 1) * unit;
}

double GMValueWithCorrection(double value, double correction, int exponent)
{
    const auto rounded = [exponent](double figure) {
        return exponent == GMNoRounding ? figure : GMRound(figure, exponent);
    };
    return qv::IsSet(correction) ? rounded(value) - rounded(correction) : rounded(value);
}
