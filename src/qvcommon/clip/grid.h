// Operands and results of polygon operations lie on a fine grid, so that they are computed with whole numbers.
#pragma once

namespace qv::clip {

constexpr double GridStep = 0x1p-25; // metres

} // namespace qv::clip
