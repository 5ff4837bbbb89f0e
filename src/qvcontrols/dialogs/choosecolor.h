// The choice of a colour.
#pragma once

#include "qvcommon/base/colour.h"

class QWidget;

enum class ColourChoice
{
    AnyColour,
    // One more button takes the colour of the layer, which is qv::InheritedColour.
    OrAsLayer
};

// The initial colour when the user cancels.
qv::Colour QvChooseColor(qv::Colour initial, ColourChoice choice = ColourChoice::OrAsLayer, QWidget* parent = nullptr);
