#include "qvcommon/text/utf8.h"

#include "qvcommon/text/qttext.h"

std::string EncodeToUTF8(std::string_view text)
{
    return ToQt(text).toStdString();
}

std::string DecodeFromUTF8(std::string_view text)
{
    return FromQt(QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())));
}
