// Code page 1250, the encoding of every text inside the program, and the literal for Polish texts.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace qv {

// Unicode of the bytes 0x80 to 0xFF. The five bytes that the page leaves out stand for the control
// characters of the same number, so that every byte survives a round trip.
inline constexpr std::array<char16_t, 128> CodePage1250 = {
    0x20AC, 0x0081, 0x201A, 0x0083, 0x201E, 0x2026, 0x2020, 0x2021, 0x0088, 0x2030, 0x0160, 0x2039, 0x015A,
    0x0164, 0x017D, 0x0179, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x0098, 0x2122,
    0x0161, 0x203A, 0x015B, 0x0165, 0x017E, 0x017A, 0x00A0, 0x02C7, 0x02D8, 0x0141, 0x00A4, 0x0104, 0x00A6,
    0x00A7, 0x00A8, 0x00A9, 0x015E, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x017B, 0x00B0, 0x00B1, 0x02DB, 0x0142,
    0x00B4, 0x00B5, 0x00B6, 0x00B7, 0x00B8, 0x0105, 0x015F, 0x00BB, 0x013D, 0x02DD, 0x013E, 0x017C, 0x0154,
    0x00C1, 0x00C2, 0x0102, 0x00C4, 0x0139, 0x0106, 0x00C7, 0x010C, 0x00C9, 0x0118, 0x00CB, 0x011A, 0x00CD,
    0x00CE, 0x010E, 0x0110, 0x0143, 0x0147, 0x00D3, 0x00D4, 0x0150, 0x00D6, 0x00D7, 0x0158, 0x016E, 0x00DA,
    0x0170, 0x00DC, 0x00DD, 0x0162, 0x00DF, 0x0155, 0x00E1, 0x00E2, 0x0103, 0x00E4, 0x013A, 0x0107, 0x00E7,
    0x010D, 0x00E9, 0x0119, 0x00EB, 0x011B, 0x00ED, 0x00EE, 0x010F, 0x0111, 0x0144, 0x0148, 0x00F3, 0x00F4,
    0x0151, 0x00F6, 0x00F7, 0x0159, 0x016F, 0x00FA, 0x0171, 0x00FC, 0x00FD, 0x0163, 0x02D9,
};

// The byte of a character, or -1 when the page lacks it.
constexpr int ByteFromUnicode(char32_t character)
{
    if (character < 0x80)
        return static_cast<int>(character);
    for (std::size_t i = 0; i < CodePage1250.size(); ++i)
        if (CodePage1250[i] == character)
            return static_cast<int>(i + 0x80);
    return -1;
}

template <std::size_t Size>
struct Utf8Literal
{
    char bytes[Size]{};

    consteval Utf8Literal(const char (&text)[Size])
    {
        for (std::size_t i = 0; i < Size; ++i)
            bytes[i] = text[i];
    }
};

// No constant expression can call this: the compiler names it when a literal holds a letter that the page lacks.
void CodePage1250LacksThisCharacter();

template <Utf8Literal Text>
struct CodePageLiteral
{
    static consteval auto Convert()
    {
        std::array<char, sizeof(Text.bytes)> result{};
        std::size_t length = 0;
        for (std::size_t i = 0; i + 1 < sizeof(Text.bytes);) {
            const auto lead = static_cast<unsigned char>(Text.bytes[i++]);
            char32_t character = lead;
            int following = lead < 0x80 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
            if (following)
                character = lead & (0x3F >> following);
            for (; following; --following)
                character = character << 6 | (static_cast<unsigned char>(Text.bytes[i++]) & 0x3F);
            const int byte = ByteFromUnicode(character);
            if (byte < 0)
                CodePage1250LacksThisCharacter();
            result[length++] = static_cast<char>(byte);
        }
        return result;
    }
    static constexpr auto value = Convert();
};

} // namespace qv

// "Wskaż punkt"_pl: the text in code page 1250, made by the compiler.
template <qv::Utf8Literal Text>
consteval const char* operator""_pl()
{
    return qv::CodePageLiteral<Text>::value.data();
}
