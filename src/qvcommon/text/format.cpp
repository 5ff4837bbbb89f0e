/*
 * Fills values into text patterns, either in sequence at places in the style of printf or by
 * number at places such as %1. FormatValues has a PlaceReader take each place apart, and Filled
 * writes the value and adds sign and padding. The values carry their own types, so a conversion
 * that does not suit one changes only its looks. FormatInsertValues picks the value by its number
 * and hands it to FormatValues with the form given between exclamation marks.
 */
#include "qvcommon/text/format.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

namespace {

using Values = std::span<const qv::FormatValue>;

// The flags are a view into the pattern, which has to outlive the place.
struct Place
{
    std::string_view flags;
    int width = 0;
    int precision = -1; // none given
    char conversion = 0;

    bool Has(char flag) const { return flags.find(flag) != std::string_view::npos; }
};

// Walks the pattern behind a "%".
class PlaceReader
{
public:
    PlaceReader(std::string_view pattern, Values& values) : rest_(pattern), values_(values) {}

    // The order of the steps is the order of the parts in a place. A star takes its number from
    // the values, so for "%*.*f" width and precision go first and the value to write comes after
    // them.
    Place Read()
    {
        Place place;
        place.flags = Take("-+ #0");
        place.width = Number();
        if (rest_.starts_with('.')) {
            rest_.remove_prefix(1);
            // A dot sets a precision of at least 0; -1 remains for a place without a dot.
            place.precision = std::max(Number(), 0);
        }
        Take("hlLqjztI"); // the sizes of C; the values know theirs
        if (!rest_.empty()) {
            place.conversion = rest_.front();
            rest_.remove_prefix(1);
        }
        return place;
    }
    std::string_view GetRest() const { return rest_; }

private:
    std::string_view Take(std::string_view set)
    {
        const std::string_view taken = rest_.substr(0, rest_.find_first_not_of(set));
        rest_.remove_prefix(taken.size());
        return taken;
    }
    // A star uses up a value even if that is a text, which counts as 0.
    int Number()
    {
        if (!rest_.starts_with('*'))
            return static_cast<int>(qv::LeadingInteger(Take("0123456789")));
        rest_.remove_prefix(1);
        if (values_.empty())
            return 0;
        const int number = values_.front().Visit([](auto value) {
            if constexpr (std::is_arithmetic_v<decltype(value)>)
                return static_cast<int>(value);
            return 0;
        });
        values_ = values_.subspan(1);
        return number;
    }

    std::string_view rest_;
    // The caller's own list, so values taken by stars are gone there too.
    Values& values_;
};

std::string Written(const Place&, std::string_view text)
{
    return std::string(text);
}

std::string Written(const Place& place, double value)
{
    const int precision = place.precision < 0 ? 6 : place.precision;
    switch (place.conversion) {
    case 'f':
    case 'F':
        return qv::FormatFixed(value, precision);
    case 'e':
    case 'E': {
        // Has room for sign, point, exponent and the at most 300 decimals allowed below.
        char buffer[400];
        const auto result = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::scientific,
                                          std::min(precision, 300));
        return {buffer, result.ptr};
    }
    case 'g':
    case 'G':
        return qv::FormatGeneral(value, precision);
    // A floating value under %d or %s ends here and is written as a number.
    default:
        return qv::FormatGeneral(value);
    }
}

template <std::integral Integer>
std::string Written(const Place& place, Integer value)
{
    // An integer under %.2f is written like a floating value: 5 becomes 5.00.
    if (std::string_view("fFeEgG").find(place.conversion) != std::string_view::npos)
        return Written(place, static_cast<double>(value));
    if (place.conversion == 'c')
        return std::string(1, static_cast<char>(value));
    char buffer[70];
    const char form = qv::ToLower(place.conversion);
    // Hexadecimal and octal show the bits after widening to 64, so -1 gives sixteen letters f.
    const auto result = form == 'x' || form == 'o'
                            ? std::to_chars(buffer, buffer + sizeof buffer, static_cast<unsigned long long>(value),
                                            form == 'x' ? 16 : 8)
                            : std::to_chars(buffer, buffer + sizeof buffer, value);
    return {buffer, result.ptr};
}

std::string Filled(const Place& place, const qv::FormatValue& value)
{
    std::string text = value.Visit([&](auto v) { return Written(place, v); });
    const bool number = value.Visit([](auto v) { return std::is_arithmetic_v<decltype(v)>; });
    // For texts the precision is the largest length: %.3s cuts "abcdef" to "abc".
    if (!number && place.precision >= 0)
        text.resize(std::min(text.size(), static_cast<std::size_t>(place.precision)));
    if (number && std::string_view("XEG").find(place.conversion) != std::string_view::npos)
        text = qv::ToUpper(text);
    // The sign goes in before the width is looked at, so that it counts as part of it.
    if (number && !text.starts_with('-') && (place.Has('+') || place.Has(' ')))
        text.insert(0, 1, place.Has('+') ? '+' : ' ');

    const std::size_t width = static_cast<std::size_t>(std::abs(place.width));
    if (text.size() >= width)
        return text;
    const std::size_t missing = width - text.size();
    // A negative width can come from a star and aligns left, like the flag. Either one wins over
    // padding with zeros.
    if (place.Has('-') || place.width < 0)
        return text.append(missing, ' ');
    // Zeros go behind the sign: -5 under %05d becomes -0005.
    if (number && place.Has('0'))
        return text.insert(text.find_first_not_of("+- "), missing, '0');
    return text.insert(0, missing, ' ');
}

} // namespace

std::string qv::FormatValues(std::string_view pattern, Values values)
{
    std::string result;
    while (!pattern.empty()) {
        const std::size_t mark = std::min(pattern.find('%'), pattern.size());
        result += pattern.substr(0, mark);
        pattern.remove_prefix(mark);
        if (pattern.starts_with("%%")) {
            result += '%';
            pattern.remove_prefix(2);
        } else if (!pattern.empty()) {
            PlaceReader reader(pattern.substr(1), values);
            const Place place = reader.Read();
            // Asked only after Read, as stars may have taken the last value. The place then stays
            // in the text as it was written.
            if (values.empty()) {
                result += pattern.substr(0, pattern.size() - reader.GetRest().size());
            } else {
                result += Filled(place, values.front());
                values = values.subspan(1);
            }
            pattern = reader.GetRest();
        }
    }
    return result;
}

std::string qv::FormatInsertValues(std::string_view pattern, Values values)
{
    std::string result;
    for (std::size_t mark; (mark = pattern.find('%')) != std::string_view::npos;) {
        result += pattern.substr(0, mark);
        pattern.remove_prefix(mark + 1);
        const std::size_t digits = std::min(pattern.find_first_not_of("0123456789"), pattern.size());
        const auto number = static_cast<std::size_t>(LeadingInteger(pattern.substr(0, digits)));
        // The digits are not removed here, so with two values "%9" comes out unchanged: the sign
        // now, the 9 with the text that follows.
        if (number < 1 || number > values.size()) {
            // "%%" stands for one sign; a place without a value stays.
            result += '%';
            pattern.remove_prefix(pattern.starts_with('%'));
            continue;
        }
        pattern.remove_prefix(digits);
        std::string form = "s";
        // An exclamation mark without a second one is plain text, so "%1!" gives the value and the
        // mark.
        if (const std::size_t end = pattern.find('!', 1); pattern.starts_with('!') && end != std::string_view::npos) {
            form = pattern.substr(1, end - 1);
            pattern.remove_prefix(end + 1);
        }
        // Passes on a single value and keeps the list whole, so places may repeat or change the
        // order: "%2 of %1" with 5 and 3 gives "3 of 5".
        result += FormatValues('%' + form, values.subspan(number - 1, 1));
    }
    return result.append(pattern);
}
