/*
 * Decides whether a text is an acceptable value of a given type. CheckValueStr chooses the check
 * and gives it the bounds of the type together with the caller's limits; a type that it does not
 * list is refused. The checks trim blanks before they look for an empty text, which is then judged
 * by `required`. The answer is a plain yes or no, and no state is kept between calls.
 */
#include "qvcommon/base/checkvalue.h"

#include "qvcommon/base/identification.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// What is too great for a number lies above every maximum, with a minus below every minimum.
double ComparedValue(std::string_view text)
{
    const std::size_t end = text.find_first_of("eE");
    // A reading of 0 with an exponent that is not negative may be an overflow, so the digits
    // before the exponent decide. "1e400" becomes infinity and "-1e400" minus infinity, "0e5"
    // stays 0, and "1e-400" keeps its plain reading.
    if (qv::LeadingReal(text) != 0 || end == std::string_view::npos || text.substr(end + 1).starts_with('-'))
        return qv::LeadingReal(text);
    const double digits = qv::LeadingReal(text.substr(0, end));
    return digits == 0 ? 0 : std::copysign(std::numeric_limits<double>::infinity(), digits);
}

bool IsWithinLimits(std::string_view text, const QvValueLimits& limits)
{
    // The limits are texts too and are read as numbers. Both ends are included, and a limit that
    // is not set does not bind.
    const double value = ComparedValue(text);
    return (!limits.minimum || value >= qv::LeadingReal(*limits.minimum)) &&
           (!limits.maximum || value <= qv::LeadingReal(*limits.maximum));
}

bool IsWithinTexts(std::string_view text, const QvValueLimits& limits)
{
    // Characters are compared, not numbers, so "10" comes before "9"; bounds must be laid out like
    // the values.
    return (!limits.minimum || text >= *limits.minimum) && (!limits.maximum || text <= *limits.maximum);
}

std::size_t MaxLength(const QvValueLimits& limits, std::size_t usual)
{
    // A negative length means that none was set, while 0 is a real limit.
    return limits.maxLength < 0 ? usual : static_cast<std::size_t>(limits.maxLength);
}

bool CheckReal(std::string_view text, const QvValueLimits& limits)
{
    if (StrTrim(text).empty())
        return !limits.required;
    return IsNumberText(text) && IsWithinLimits(text, limits);
}

// `greatest` is the greatest value with as many digits as are allowed; none when their number alone decides.
bool CheckInteger(std::string_view text, std::size_t maxDigits, std::string_view greatest, bool signedKind,
                  const QvValueLimits& limits)
{
    text = StrTrim(text);
    if (text.empty())
        return !limits.required;
    const std::optional<qv::NumberShape> shape = qv::ReadNumberShape(text);
    // Digits of equal number compare as text just as they do as numbers, and exactly, even where a
    // double would round. For a byte "300" fails against "255", while "99" is shorter and skips
    // the comparison. An empty `greatest` never applies, as at least one digit is required.
    return shape && shape->digitCount > 0 && !shape->hasPoint && !shape->hasExponent &&
           shape->digitCount <= maxDigits && (shape->sign != '-' || signedKind) &&
           (shape->digitCount != greatest.size() || shape->digits <= greatest) && IsWithinLimits(text, limits);
}

bool IsTime(std::string_view text)
{
    const auto isBelow = [](std::string_view digits, int end) {
        return IsDigitsOnly(digits) && qv::LeadingReal(digits) < end;
    };
    qv::Tokenizer parts(text);
    const auto hour = parts.StrTok(':'), minute = parts.StrTok(':');
    // The start is held to the length of the text because substr throws beyond it. "12:30:15.5"
    // leaves "15.5", which may have one point and otherwise only digits.
    const std::string_view seconds = text.substr(std::min(parts.GetPosition(), text.size()));
    return minute && isBelow(*hour, 24) && isBelow(*minute, 60) && std::ranges::count(seconds, '.') <= 1 &&
           IsDigitsOnly(StrRemoveChar(seconds, '.')) && qv::LeadingReal(seconds) < 60;
}

bool CheckDate(std::string_view whole, bool timeAllowed, const QvValueLimits& limits)
{
    const std::string_view text = StrTrim(whole);
    if (text.empty())
        return !limits.required;
    // Without a blank the whole text is the date, and the time is empty.
    const std::string_view date = text.substr(0, text.find(' '));
    const std::string_view time = StrTrim(text.substr(date.size()));
    return qv::IsCalendarDate(date, 1, 9999) && (time.empty() || (timeAllowed && IsTime(time))) &&
           IsWithinTexts(whole, limits);
}

bool CheckText(std::string_view text, std::size_t maxLength, const QvValueLimits& limits)
{
    // The length is counted in bytes, after trimming.
    text = qv::Trim(text);
    return (!limits.required || !text.empty()) && text.size() <= MaxLength(limits, maxLength);
}

bool CheckHex(std::string_view text, const QvValueLimits& limits)
{
    text = StrTrim(text);
    if (text.empty())
        return !limits.required;
    // Of the limits only `required` counts here; the length is fixed at 12 to 32 digits.
    return text.size() >= 12 && text.size() <= 32 &&
           text.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
}

template <typename Test>
bool CheckIdentification(std::string_view text, std::size_t maxLength, const QvValueLimits& limits, Test test)
{
    text = qv::Trim(text);
    // `test` sees trimmed text that is neither empty nor too long.
    return text.empty() ? !limits.required : text.size() <= MaxLength(limits, maxLength) && test(text);
}

} // namespace

bool CheckValueStr(std::string_view text, ValueType type, const QvValueLimits& limits)
{
    using Numbers = CQvIdentificationNumber4Subject;
    switch (type) {
    case ValueLong:
        return CheckInteger(text, 10, "2147483648", true, limits);
    case ValueShort:
        return CheckInteger(text, 5, "32768", true, limits);
    case ValueByte:
        return CheckInteger(text, 3, "255", false, limits);
    case ValueBit:
        return CheckInteger(text, 1, "1", false, limits);
    case ValueDigits:
        // There is no greatest value here: the number of digits decides, up to `maxLength` or 10
        // if that is not set.
        return CheckInteger(text, MaxLength(limits, 10), {}, true, limits);
    case ValueULongLong:
    case ValueULongLongB:
        return CheckInteger(text, 20, "18446744073709551615", false, limits);
    case ValueFloat:
    case ValueDouble:
        return CheckReal(text, limits);
    case ValueDateTime:
        return CheckDate(text, true, limits);
    case ValueDate:
        return CheckDate(text, false, limits);
    case ValueString:
        return CheckText(text, 127, limits);
    case ValueShortString:
        return CheckText(text, 64, limits);
    case ValueDecimalText:
    case ValueDecimalTextB:
        return CheckText(text, 12, limits) && IsWithinLimits(text, limits);
    case ValueHex:
        return CheckHex(text, limits);
    case ValuePESEL:
        return CheckIdentification(text, 11, limits, Numbers::CheckPESEL);
    case ValueNIP:
        return CheckIdentification(text, 13, limits, Numbers::CheckNIP);
    case ValueREGON:
        return CheckIdentification(text, 14, limits, Numbers::CheckREGON);
    case ValueKW:
        return CheckIdentification(text, 15, limits,
                                   [](std::string_view number) { return Numbers::CheckNKW(number) == KwValid; });
    }
    return false;
}
