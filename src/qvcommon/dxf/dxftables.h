// The tables and blocks of a drawing.
#pragma once

#include "qvcommon/dxf/dxfdefinitions.h"
#include "qvcommon/dxf/dxfoutput.h"

namespace qv {

void WriteDxfTables(DxfOutput& out, const DxfDefinitions& definitions);

} // namespace qv
