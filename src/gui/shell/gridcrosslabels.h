// Writes the coordinates of a grid cross of a sheet frame beside it, or takes them away.
#pragma once

#include "core/database/jobdrawing.h"

#include <vector>

class CTesseraDoc;

namespace qv {

class Workplace;

class TextMeasure;

// The cross that the picked line of the frame belongs to. Nothing happens when the lines there make no cross.
void ToggleGridCrossLabels(CTesseraDoc& document, const TextMeasure& measure, const CPrimPolyline& picked);

void RegisterGridCrossLabels(qv::Workplace& place);

} // namespace qv
