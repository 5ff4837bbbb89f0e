/*
 * Converts raw instrument readings to decimal texts in grads or metres. Whole numbers are first
 * divided by a power of ten and then multiplied by the factor of their unit, while texts in
 * degrees are taken apart digit by digit. Texts already in grads or metres pass through as they
 * are. A unit outside the lists gives an empty text, which is how callers learn of it.
 */
#include "core/fieldbook/recorderunits.h"

#include "core/fieldbook/observation.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <cmath>

namespace {

// The dot keeps these divisions in floating point: with whole numbers the first factor would be 1
// and the next one 0.
constexpr double gradsInDegree = 400. / 360;
constexpr double gradsInMil = 400. / 6400;
constexpr double metresInFoot = 0.3048;

double Scaled(std::int64_t value, int decimals)
{
    return static_cast<double>(value) / std::pow(10, decimals);
}

double Degrees(double degrees, double minutes, double seconds)
{
    return degrees + minutes / 60 + seconds / 3600;
}

// The digits DDD..MMSS with the decimals of seconds behind them; the last `decimals` digits are minutes and seconds.
double DegreesInDigits(std::int64_t value, int decimals)
{
    // Works on the magnitude, since floor would take a negative value one degree too far; copysign
    // brings the sign back. With 5 decimals 1234567 gives 12 degrees, the rest 34567, 34 minutes
    // and 567 / 10 = 56.7 seconds.
    const double all = std::abs(static_cast<double>(value));
    const double unit = std::pow(10, decimals);
    const double whole = std::floor(all / unit);
    const double rest = all - whole * unit;
    const double minute = std::pow(10, decimals - 2);
    const double minutes = std::floor(rest / minute);
    const double seconds = (rest - minutes * minute) / std::pow(10, decimals - 4);
    return std::copysign(Degrees(whole, minutes, seconds), static_cast<double>(value));
}

std::string FromDegreesText(std::string_view text)
{
    text = StrTrim(text);
    // The sign is kept apart because the whole part of "-0.3000" is 0 and could not carry it.
    const bool isNegative = text.starts_with('-');
    text.remove_prefix(isNegative || text.starts_with('+') ? 1 : 0);
    const std::size_t point = text.find('.');
    const std::string_view whole = text.substr(0, point);
    std::string rest(point == text.npos ? std::string_view() : text.substr(point + 1));
    if (whole.empty() || !IsDigitsOnly(whole) || !IsDigitsOnly(rest))
        return {};
    constexpr std::size_t minutesAndSeconds = 4;
    // Missing digits are zeros at the end, not in front: "12.3" is 12 degrees 30 minutes. Digits
    // after the fourth are decimals of the seconds.
    rest.resize(std::max(rest.size(), minutesAndSeconds), '0');
    const double seconds = qv::LeadingReal(rest.substr(2, 2) + '.' + rest.substr(minutesAndSeconds));
    const double degrees = Degrees(qv::LeadingReal(whole), qv::LeadingReal(rest.substr(0, 2)), seconds);
    return qv::FormatFixed((isNegative ? -degrees : degrees) * gradsInDegree, 5);
}

std::string Multiplied(std::string_view text, double factor, int decimals)
{
    const std::optional<double> value = qv::NumberIn(text);
    return value ? qv::FormatFixed(*value * factor, decimals) : std::string();
}

} // namespace

std::string RegAngle2Grad(std::int64_t value, int decimals, char unit)
{
    const bool isMil = unit == '5' || unit == 'm';
    if (decimals < 0)
        decimals = isMil ? 4 : 5;
    if (unit == '2' || unit == 'g')
        return qv::FormatFixed(Scaled(value, decimals), decimals);
    if (unit == '3')
        return qv::FormatFixed(Scaled(value, decimals) * gradsInDegree, decimals);
    if (unit == '4' || unit == 'd')
        return qv::FormatFixed(DegreesInDigits(value, decimals) * gradsInDegree, decimals);
    // With 4 decimals 16000000 is 1600 mils, which makes 100.0000 grads.
    return isMil ? qv::FormatFixed(Scaled(value, decimals) * gradsInMil, decimals) : std::string();
}

std::string RegDist2Metre(std::int64_t value, int decimals, char unit)
{
    const auto metres = [&](int usual) {
        const int used = decimals < 0 ? usual : decimals;
        return qv::FormatFixed(Scaled(value, used), used);
    };
    // One decimal more than was read, as a foot is less than a metre: 10000 with 3 decimals is 10
    // feet and gives 3.0480.
    const auto feet = [&](int usual) {
        const int used = decimals < 0 ? usual : decimals;
        return qv::FormatFixed(Scaled(value, used) * metresInFoot, used + 1);
    };
    switch (unit) {
    case '0':
    case 'm':
        return metres(3);
    case '1':
    case 'f':
        return feet(3);
    case '6':
        return metres(4);
    case '7':
        return feet(4);
    case '8':
        return metres(5);
    default:
        return {};
    }
}

std::string RegAngleText2Grad(std::string_view text, char unit)
{
    switch (unit) {
    case 'G':
        return std::string(text);
    case 'D':
        return FromDegreesText(text);
    case 'M':
        return Multiplied(text, gradsInMil, 5);
    default:
        return {};
    }
}

std::string RegDistText2Metre(std::string_view text, char unit)
{
    if (unit == 'M')
        return std::string(text);
    return unit == 'F' ? Multiplied(text, metresInFoot, 3) : std::string();
}
