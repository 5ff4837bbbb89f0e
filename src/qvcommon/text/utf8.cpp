/*
 * Converts by way of Qt strings. For files it decides between the two encodings by a byte order
 * mark or, without one, by a trial on the first run of bytes from 0x80 up.
 */
#include "qvcommon/text/utf8.h"

#include "qvcommon/text/qttext.h"

#include <algorithm>

std::string EncodeToUTF8(std::string_view text)
{
    return ToQt(text).toStdString();
}

std::string DecodeFromUTF8(std::string_view text)
{
    return FromQt(QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())));
}

std::string DecodeTextFile(std::string content)
{
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    if (content.starts_with(byteOrderMark))
        return DecodeFromUTF8(std::string_view(content).substr(byteOrderMark.size()));
    const auto isPlain = [](char letter) { return static_cast<unsigned char>(letter) < 0x80; };
    // A file of plain ASCII leaves this run empty and is returned unchanged, since both encodings
    // write it alike. Otherwise the run must survive decoding and encoding again: a byte lost as
    // "?" makes the two differ, and the content stays as it is.
    const auto start = std::ranges::find_if_not(content, isPlain);
    const std::string_view letters(start, std::find_if(start, content.end(), isPlain));
    // Letters of the page make no sense as UTF-8, or make letters that the page lacks.
    if (!letters.empty() && EncodeToUTF8(DecodeFromUTF8(letters)) == letters)
        return DecodeFromUTF8(content);
    return content;
}
