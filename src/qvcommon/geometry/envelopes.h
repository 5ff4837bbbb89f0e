// The contours of an area as lists of their own.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <vector>

// Leaves out contours of fewer than four vertices: with the first one repeated at the end they enclose nothing.
std::vector<QvPoints3> GMStructure2Envelopes(std::span<const CQvPoint3> structure);
