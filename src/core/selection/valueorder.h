// The order of attribute values in queries and sorted lists: numbers by their value (9 before 10, 9a between them),
// dates by time, everything else by the Polish alphabet.
#pragma once

#include "core/register/codes.h"

#include <compare>
#include <optional>
#include <string>
#include <string_view>

// "2023-05-12" for a date written in either direction, with points or dashes; nothing for any other text.
std::optional<std::string> NormalizeDateText(std::string_view text);

class ValueKey
{
public:
    explicit ValueKey(std::string_view text, FieldType type = FieldType::Text);

    // A total order: sorting relies on it. Letters count without their case.
    friend std::strong_ordering operator<=>(const ValueKey& a, const ValueKey& b);
    friend bool operator==(const ValueKey& a, const ValueKey& b) { return (a <=> b) == 0; }

private:
    std::optional<double> number_; // texts without a number in front come first
    std::string text_;
};
