// The choice of a colour.
#pragma once

#include "qvcommon/base/colour.h"

#include <optional>

class QWidget;

enum class ColourChoice
{
    AnyColour,
    // One more button takes the colour of the layer, which is qv::InheritedColour.
    OrAsLayer
};

// Nothing when the user cancels.
std::optional<qv::Colour> QvAskForColor(qv::Colour initial, ColourChoice choice, QWidget* parent = nullptr);
// The initial colour then.
qv::Colour QvChooseColor(qv::Colour initial, ColourChoice choice = ColourChoice::OrAsLayer, QWidget* parent = nullptr);
