#pragma once

#include "gui/shell/workplace.h"

namespace qv {

// "Transformacja współrzędnych..." and "Porównaj współrzędne...".
void RegisterTransformation(Workplace& place);

} // namespace qv
