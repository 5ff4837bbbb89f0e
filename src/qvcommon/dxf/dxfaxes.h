// Maps have x to the north, drawings of other origin to the right.
#pragma once

#include "qvcommon/dxf/dxfdefinitions.h"

namespace qv {

enum class DxfAxes
{
    Geodetic, // x of the system is y of the drawing
    Drawing,  // x is x
};

// From one kind of axes to the other; both ways are the same.
void ExchangeAxes(CQvDxfEntity& entity);
void ExchangeAxes(CQvDxfBlock& block);

} // namespace qv
