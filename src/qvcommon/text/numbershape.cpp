/*
 * Checks a number in one pass from left to right and notes its features without working out its
 * value. Each round takes one digit, the point or a whole exponent off the front, and whatever
 * fits none of these ends the reading with nothing.
 */
#include "qvcommon/text/numbershape.h"

#include "qvcommon/text/trim.h"

namespace {

// The length of an exponent such as "e5" or "E-10" at the beginning of the text, 0 without one.
std::size_t ExponentLength(std::string_view text)
{
    if (!text.starts_with('e') && !text.starts_with('E'))
        return 0;
    std::size_t length = 1;
    if (length < text.size() && (text[length] == '+' || text[length] == '-'))
        ++length;
    const std::size_t firstDigit = length;
    while (length < text.size() && qv::IsDigit(text[length]))
        ++length;
    // An "e" or "e+" without digits has length 0, which makes the caller refuse the text.
    return length > firstDigit ? length : 0;
}

} // namespace

std::optional<qv::NumberShape> qv::ReadNumberShape(std::string_view text)
{
    text = StrTrim(text);
    NumberShape shape;
    if (text.starts_with('+') || text.starts_with('-')) {
        shape.sign = text.front();
        text.remove_prefix(1);
    }
    // An exponent has to be last: in "1e5.2" the ".2" is left over, and the result is nothing.
    while (!text.empty() && !shape.hasExponent) {
        std::size_t length = 1;
        if (IsDigit(text.front())) {
            if (shape.digitCount++ == 0)
                shape.digits = text;
        } else if (text.front() == '.' && !shape.hasPoint) {
            shape.hasPoint = true;
        } else {
            // Only a digit in front makes an exponent possible, so "e5" is refused; a second point
            // ends up here too.
            length = shape.digitCount ? ExponentLength(text) : 0;
            if (length == 0)
                return std::nullopt;
            shape.hasExponent = true;
        }
        text.remove_prefix(length);
    }
    return text.empty() ? std::optional(shape) : std::nullopt;
}
