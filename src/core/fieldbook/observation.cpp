/*
 * Decides which texts count as numbers and which records name the same point, whatever the case of
 * their letters.
 */
#include "core/fieldbook/observation.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/valuetests.h"

#include <cmath>

std::optional<double> qv::NumberIn(std::string_view text)
{
    if (text.empty() || !IsNumberText(text))
        return {};
    const std::optional<double> value = ParseReal(text);
    return value && std::isfinite(*value) ? value : std::nullopt;
}

bool qv::IsSamePoint(const REGISTERDATA_STC& a, const REGISTERDATA_STC& b)
{
    return EqualNoCase(a.number, b.number) && EqualNoCase(a.code, b.code);
}

std::string qv::PointKey(std::string_view code, std::string_view number)
{
    // The line break keeps code "A" with number "12" apart from code "A1" with number "2".
    return ToUpper(code) + '\n' + ToUpper(number);
}
