// Where the jobs of a documentation centre may lie.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <string_view>

namespace qv {

// The working area of the office in a coordinate system; empty when no border is known.
std::span<const CQvPoint3> GetWorkingArea(int officeIndex, std::string_view systemName);

} // namespace qv
