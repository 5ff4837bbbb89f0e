// What a block of the job's drawing looks like: as the register shows it in the scale of the map, or as the drawing
// brought it along.
#pragma once

#include "core/database/jobdrawing.h"

#include <string_view>

class CGCodeRegister;

namespace qv {

// A name that nobody knows stands for a point.
const def_symbol* FindBlockSymbol(const CGCodeRegister& codeRegister, const JobDrawing& drawing, std::string_view name);

// The blocks leave their symbols, which are about to go, for those of another register.
void MoveBlocksTo(const CGCodeRegister& codeRegister, JobDrawing& drawing);

} // namespace qv
