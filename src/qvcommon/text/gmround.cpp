#include "qvcommon/text/gmround.h"

#include <cmath>
#include <cstdlib>

double GMRound(double value, int exponent)
{
    constexpr double halfSlack = 1e-10;
    double base = 1;
    for (int i = std::abs(exponent); i > 0; --i)
        base *= 10;
    const double scaled = exponent < 0 ? value * base : value / base;
    double whole = std::floor(scaled);
    const double fraction = scaled - whole;
    if (fraction >= 0.5 || std::abs(fraction - 0.5) < halfSlack)
        whole += 1;
    return exponent < 0 ? whole / base : whole * base;
}
