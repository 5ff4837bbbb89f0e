/*
 * Translates between bytes of code page 1250 and the UTF-16 units of QString. Bytes below 0x80
 * keep their value, and higher ones are looked up in qv::CodePage1250, whose first entry stands
 * for 0x80.
 */
#include "qvcommon/text/qttext.h"

#include "qvcommon/text/codepage.h"

#include <algorithm>

QString ToQt(std::string_view text)
{
    QString result(static_cast<qsizetype>(text.size()), Qt::Uninitialized);
    std::ranges::transform(text, result.data(), [](char character) {
        const auto byte = static_cast<unsigned char>(character);
        // Byte 0xB9, for example, reads entry 0x39; a signed char would give a negative index
        // here.
        return QChar(byte < 0x80 ? char16_t(byte) : qv::CodePage1250[byte - 0x80]);
    });
    return result;
}

std::string FromQt(const QString& text)
{
    std::string result;
    result.reserve(static_cast<std::size_t>(text.size()));
    for (const QChar character : text) {
        const int byte = qv::ByteFromUnicode(character.unicode());
        if (!character.isHighSurrogate()) // its other half gives the "?"
            result += byte < 0 ? '?' : static_cast<char>(byte);
    }
    return result;
}

bool IsInCodePage(const QString& text)
{
    return std::ranges::all_of(text, [](QChar character) { return qv::ByteFromUnicode(character.unicode()) >= 0; });
}
