// Fills values into patterns such as "Obiekt '%s' ma %i punktów (%.2lf m)". Patterns are our own texts, never ones
// that came from outside; the values carry their types, so a pattern that does not fit them cannot do harm.
#pragma once

#include "qvcommon/text/texttable.h"

#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

namespace qv {

class FormatValue
{
public:
    template <std::integral Integer>
    FormatValue(Integer value)
    {
        if constexpr (std::unsigned_integral<Integer>)
            value_ = static_cast<unsigned long long>(value);
        else
            value_ = static_cast<long long>(value);
    }
    FormatValue(double value) : value_(value) {}
    FormatValue(const char* text) : value_(text ? std::string_view(text) : std::string_view("(null)")) {}
    template <typename Text>
    requires std::is_class_v<Text> && std::convertible_to<const Text&, std::string_view> FormatValue(const Text& text)
        : value_(static_cast<std::string_view>(text))
    {
    }

    template <typename Visitor>
    auto Visit(Visitor visitor) const
    {
        return std::visit(visitor, value_);
    }

private:
    std::variant<long long, unsigned long long, double, std::string_view> value_;
};

std::string FormatValues(std::string_view pattern, std::span<const FormatValue> values);
std::string FormatInsertValues(std::string_view pattern, std::span<const FormatValue> values);

// Places as C knows them, in the order of the values: flags, width, precision, and c, d, i, u, x, o, s, f, e or g.
// Letters for the size of a value are passed over, reals are rounded by GMRound and always have a decimal point.
// A value of another type than its place expects is written in its natural form; a place without a value stays.
template <typename... Values>
std::string Format(std::string_view pattern, const Values&... values)
{
    return FormatValues(pattern, std::initializer_list<FormatValue>{FormatValue(values)...});
}

// Places by number: "%1", "%2", or with a form of their own "%1!04i!".
template <typename... Values>
std::string FormatInserts(std::string_view pattern, const Values&... values)
{
    return FormatInsertValues(pattern, std::initializer_list<FormatValue>{FormatValue(values)...});
}

} // namespace qv

// The same with a numbered text of the common library as pattern.
template <typename... Values>
std::string QvFormatFromResource(int textNumber, const Values&... values)
{
    return qv::Format(qv::CommonText(textNumber), values...);
}
