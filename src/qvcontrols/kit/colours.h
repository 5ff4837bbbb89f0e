// Colours of data and colours of widgets.
#pragma once

#include "qvcommon/base/colour.h"

#include <QColor>

inline QColor ToQt(qv::Colour colour)
{
    return QColor(colour.Red(), colour.Green(), colour.Blue());
}

// Texts on a dark colour are white, on others black. Eyes are more sensitive to green than to red and blue.
inline QColor TextColourOn(qv::Colour ground)
{
    const int brightness = int(0.3 * ground.Red() + 0.59 * ground.Green() + 0.11 * ground.Blue());
    return brightness < 135 ? Qt::white : Qt::black;
}

inline qv::Colour FromQt(const QColor& colour)
{
    return qv::Colour::FromRgb(std::uint8_t(colour.red()), std::uint8_t(colour.green()), std::uint8_t(colour.blue()));
}
