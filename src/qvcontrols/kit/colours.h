// Colours of data and colours of widgets.
#pragma once

#include "qvcommon/base/colour.h"

#include <QColor>

inline QColor ToQt(qv::Colour colour)
{
    return QColor(colour.Red(), colour.Green(), colour.Blue());
}

inline qv::Colour FromQt(const QColor& colour)
{
    return qv::Colour::FromRgb(std::uint8_t(colour.red()), std::uint8_t(colour.green()), std::uint8_t(colour.blue()));
}
