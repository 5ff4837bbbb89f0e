// Whether a text is a valid value of a given kind, within limits if there are any.
#pragma once

#include <optional>
#include <string_view>

enum ValueType
{
    ValueLong = 1,
    ValueShort,
    ValueByte,
    ValueBit,
    ValueFloat,
    ValueDouble,
    ValueDateTime, // a date, perhaps with a time
    ValueString,
    ValueDecimalText, // any text; the number at its beginning is held against the limits
    ValueDigits,      // an integer of a limited number of digits
    ValueULongLong,
    ValueULongLongB,
    ValueDate,
    ValueDecimalTextB,
    ValueHex, // 12 to 32 digits
    ValueShortString,
    ValuePESEL,
    ValueNIP,
    ValueREGON,
    ValueKW,
};

struct QvValueLimits
{
    bool required = false; // refuses an empty text
    int maxLength = -1; // -1: what is usual for the kind; read only for texts, ValueDigits and identification numbers
    // Compared as numbers, for dates as texts.
    std::optional<std::string_view> minimum = std::nullopt;
    std::optional<std::string_view> maximum = std::nullopt;
};

bool CheckValueStr(std::string_view text, ValueType type, const QvValueLimits& limits = {});
