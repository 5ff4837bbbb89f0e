#include "qvcommon/text/gmround.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

double GMRound(double value, int exponent)
{
    constexpr double leastSlack = 1e-10, mostSlack = 0.01, lastDigits = 0x1p-51;
    double base = 1;
    for (int i = std::abs(exponent); i > 0; --i)
        base *= 10;
    const double scaled = exponent < 0 ? value * base : value / base;
    // What binary digits cannot hold grows with the number: of coordinates in hundredths up to an eighth of all halves.
    const double halfSlack = std::clamp(std::abs(scaled) * lastDigits, leastSlack, mostSlack);
    double whole = std::floor(scaled);
    const double fraction = scaled - whole;
    if (fraction >= 0.5 || std::abs(fraction - 0.5) < halfSlack)
        whole += 1;
    return exponent < 0 ? whole / base : whole * base;
}
