// Reads everything that stands before the elements of a drawing.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/dxf/dxfdefinitions.h"
#include "qvcommon/dxf/dxfpairs.h"

#include <functional>

namespace qv {

struct DxfFrame
{
    DxfDefinitions definitions;
    double defaultLineWidth = 0; // millimetres of paper, for lines of which neither they nor their layer say it
    double lineScale = 1;        // of all line types
};

// Leaves the reader at the first element. `goesOn` is asked now and then.
Result<DxfFrame> ReadDxfFrame(DxfPairReader& file, const std::function<bool()>& goesOn);

// The section of blocks; the reader stands behind its name.
CQvError ReadDxfBlocks(DxfPairReader& file, DxfDefinitions& definitions);

// The file ends within a section or table.
CQvError DxfLacksEnd(std::string_view section);

} // namespace qv
