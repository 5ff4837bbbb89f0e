/*
 * Turns the bytes of a text into the program's code page. Plain ASCII needs no choice of a page;
 * other text is tried as UTF-8 first, and only if that fails is it read by the page that
 * SetCodePage chose. Numbers such as \U+0105 are resolved last on every path, since their marks
 * are ASCII and survive the decoding. Both setters act only on later calls of Decode.
 */
#include "qvcommon/dxf/dxfletters.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <QList>
#include <QString>
#include <QStringDecoder>

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>

namespace qv {

namespace {

// Unicode of the bytes 0x80 to 0xFF in the page 852 of DOS.
constexpr std::array<char16_t, 128> dosPage = {
    0x00C7, 0x00FC, 0x00E9, 0x00E2, 0x00E4, 0x016F, 0x0107, 0x00E7, 0x0142, 0x00EB, 0x0150, 0x0151, 0x00EE,
    0x0179, 0x00C4, 0x0106, 0x00C9, 0x0139, 0x013A, 0x00F4, 0x00F6, 0x013D, 0x013E, 0x015A, 0x015B, 0x00D6,
    0x00DC, 0x0164, 0x0165, 0x0141, 0x00D7, 0x010D, 0x00E1, 0x00ED, 0x00F3, 0x00FA, 0x0104, 0x0105, 0x017D,
    0x017E, 0x0118, 0x0119, 0x00AC, 0x017A, 0x010C, 0x015F, 0x00AB, 0x00BB, 0x2591, 0x2592, 0x2593, 0x2502,
    0x2524, 0x00C1, 0x00C2, 0x011A, 0x015E, 0x2563, 0x2551, 0x2557, 0x255D, 0x017B, 0x017C, 0x2510, 0x2514,
    0x2534, 0x252C, 0x251C, 0x2500, 0x253C, 0x0102, 0x0103, 0x255A, 0x2554, 0x2569, 0x2566, 0x2560, 0x2550,
    0x256C, 0x00A4, 0x0111, 0x0110, 0x010E, 0x00CB, 0x010F, 0x0147, 0x00CD, 0x00CE, 0x011B, 0x2518, 0x250C,
    0x2588, 0x2584, 0x0162, 0x016E, 0x2580, 0x00D3, 0x00DF, 0x00D4, 0x0143, 0x0144, 0x0148, 0x0160, 0x0161,
    0x0154, 0x00DA, 0x0155, 0x0170, 0x00FD, 0x00DD, 0x0163, 0x00B4, 0x00AD, 0x02DD, 0x02DB, 0x02C7, 0x02D8,
    0x00A7, 0x00F7, 0x00B8, 0x00B0, 0x00A8, 0x02D9, 0x0171, 0x0158, 0x0159, 0x25A0, 0x00A0,
};

// Powers, fractions, signs of comparison and the minus; the sign of a diameter goes, as its code "%%c" does.
constexpr std::pair<char32_t, std::string_view> nearest[] = {
    {0x00B9, "1"}, {0x00B2, "2"}, {0x00B3, "3"},  {0x00BC, "1/4"}, {0x00BD, "1/2"}, {0x00BE, "3/4"}, {0x2212, "-"},
    {0x2248, "~"}, {0x00D8, ""},  {0x2264, "<="}, {0x2265, ">="},  {0x00F8, ""},    {0x2205, ""},    {0x2300, ""}};

// An empty string is an answer too: the sign is dropped. Nothing means that neither the page nor
// the list has the letter, and then the callers choose between "?" and giving up.
std::optional<std::string> LetterOf(char32_t unicode)
{
    if (const int byte = ByteFromUnicode(unicode); byte >= 0)
        return std::string(1, static_cast<char>(byte));
    const auto found = std::ranges::find(nearest, unicode, &std::pair<char32_t, std::string_view>::first);
    return found == std::end(nearest) ? std::nullopt : std::optional<std::string>(found->second);
}

// Many programs write UTF-8 whatever the header says. Nothing if the text makes no sense so.
std::optional<std::string> FromUtf8(std::string_view text, bool isCertain)
{
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString decoded = decoder(QByteArrayView(text.data(), static_cast<qsizetype>(text.size())));
    // While UTF-8 is only a guess, a broken sequence or a letter without a counterpart disproves
    // it. When it is certain, the text is kept and letters without a counterpart become "?".
    if (decoder.hasError() && !isCertain)
        return std::nullopt;
    std::string result;
    for (const char32_t unicode : decoded.toUcs4()) {
        const std::optional<std::string> letter = LetterOf(unicode);
        if (!letter && !isCertain)
            return std::nullopt;
        result += letter.value_or("?");
    }
    return result;
}

std::string FromDosPage(std::string_view text)
{
    std::string result;
    for (const char letter : text) {
        const auto byte = static_cast<unsigned char>(letter);
        // The table starts at byte 0x80, so 0x80 takes entry 0 and 0xFF entry 127.
        result += byte < 0x80 ? std::string(1, letter) : LetterOf(dosPage[byte - 0x80]).value_or("?");
    }
    return result;
}

// Letters that the page of a file lacks stand there as "\U+0105".
std::string ResolveNumbers(std::string_view text)
{
    constexpr std::string_view mark = "\\U+";
    constexpr std::size_t digits = 4;
    std::string resolved;
    std::size_t from = 0;
    for (std::size_t place; (place = text.find(mark, from)) != std::string::npos;) {
        const std::size_t number = place + mark.size();
        unsigned unicode = 0;
        // A mark near the end may have fewer than four digits behind it, and reading must not run
        // past the text.
        const char* end = text.data() + std::min(number + digits, text.size());
        const auto [stop, error] = std::from_chars(text.data() + number, end, unicode, 16);
        const bool isLetter = error == std::errc() && stop == text.data() + number + digits;
        // With four digits the text before the mark is copied and the seven characters of the
        // number are skipped. Otherwise the mark is copied too, so "\U+10" stays as it is.
        resolved.append(text, from, (isLetter ? place : number) - from);
        from = isLetter ? number + digits : number;
        if (isLetter)
            resolved += LetterOf(unicode).value_or("?");
    }
    return resolved.append(text, from);
}

bool HasForeignLetters(std::string_view text)
{
    return std::ranges::any_of(text, [](char letter) { return static_cast<unsigned char>(letter) >= 0x80; });
}

} // namespace

void DxfLetters::SetCodePage(std::string_view name)
{
    // Any other name switches back to the program's own page.
    isDosPage_ = EqualNoCase(name, "dos852");
}

std::string DxfLetters::Decode(std::string_view text) const
{
    if (!HasForeignLetters(text))
        return ResolveNumbers(text);
    if (const std::optional<std::string> decoded = FromUtf8(text, isUtf8_))
        return ResolveNumbers(*decoded);
    return ResolveNumbers(isDosPage_ ? FromDosPage(text) : std::string(text));
}

} // namespace qv
