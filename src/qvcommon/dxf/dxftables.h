// The tables and blocks of a drawing.
#pragma once

#include "qvcommon/dxf/dxfdefinitions.h"
#include "qvcommon/dxf/dxfoutput.h"
#include "qvcommon/geometry/qvrect.h"

namespace qv {

// Whoever opens the drawing sees its whole `extent`.
void WriteDxfTables(DxfOutput& out, const DxfDefinitions& definitions, const CQvRect& extent);

} // namespace qv
