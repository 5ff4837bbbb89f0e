// The frame of a map sheet as construction lines: outline, grid ticks every ten centimetres of paper, and the name.
#pragma once

#include "core/database/jobdrawing.h"
#include "qvcommon/geometry/qvrect.h"
#include "qvcommon/ucs/qvucs.h"

#include <optional>
#include <string>
#include <vector>

namespace qv {

struct SheetFrameStyle
{
    Colour colour{0x7C00A5};
    bool hasOutline = false;
    bool hasName = false;
};

// Empty when the system has no sheet of that name.
std::vector<JobDrawing::Element> MakeSheetFrame(const CQvUcs& ucs, const std::string& sheet,
                                                CQvBaseScale::QvScales scale, const SheetFrameStyle& style);

// From the upper left corner, row by row; for any window that is no larger than `most` sheets, else nothing.
std::optional<std::vector<std::string>> ListSheets(const CQvUcs& ucs, const CQvRect& window,
                                                   CQvBaseScale::QvScales scale, std::size_t most);
CQvRect GetSheetExtent(const CQvUcs& ucs, const std::string& sheet);

} // namespace qv
