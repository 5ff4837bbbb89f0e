// Lists of points as text: "5600000.5 7400000.25,5600001 7400001", north before east.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <string>
#include <string_view>

// Heights and flags are not written.
std::string QvPoints2String(std::span<const CQvPoint3> points);
// Passes over pieces that do not begin with two numbers.
QvPoints3 String2QvPoints(std::string_view text);
