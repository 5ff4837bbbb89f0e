/*
 * Writes a rounded number with fixed decimals, then cuts needless zeros.
 */
#include "qvcontrols/kit/doubletext.h"

#include "qvcommon/geometry/gmround.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <cmath>

QString QvDoubleText(double value, int decimals)
{
    constexpr int least = 2;
    // A double holds 15 digits; further ones would be noise.
    const int digitsBefore = std::abs(value) < 1 ? 1 : 1 + int(std::log10(std::abs(value)));
    // 12345.678 has five digits before the point, so at most 10 decimals are shown; the lower
    // bound of two wins even for huge numbers.
    const int shown = std::max(least, std::min(decimals, 15 - digitsBefore));
    QString text = QString::fromStdString(qv::FormatFixed(GMRound(value, -decimals), shown));
    for (int i = shown; i > least && text.endsWith(u'0'); --i)
        text.chop(1);
    return text;
}
