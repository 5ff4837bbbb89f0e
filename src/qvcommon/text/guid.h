// Globally unique identifiers and other long hexadecimal numbers as texts.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct CQvGUID
{
    static std::string GetUuid();       // "0F8FAD5B-D9CB-469F-A165-70867728950E"
    static std::string CreateNewGUID(); // the same kind without hyphens
    // Turns the form with braces or hyphens into the 16 bytes in the order in which memory holds them; a text that
    // is in neither form comes back as it is.
    static std::string ADGUID2QvGUID(std::string_view text);
};

struct QvInt128
{
    std::uint64_t high = 0;
    std::uint64_t low = 0;
    friend constexpr bool operator==(const QvInt128&, const QvInt128&) = default;
};
// At most 32 hexadecimal digits; an empty text is 0.
std::optional<QvInt128> HexStr2Int128(std::string_view text);
