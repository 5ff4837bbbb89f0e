// The geometry of lines in a settlement: which parts of them lie in an area.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>
#include <utility>
#include <vector>

// In the order of the segment. Parts that meet in a place end there in exactly the same point.
std::vector<std::pair<CQvPoint2, CQvPoint2>> ClipSegmentByPolygon(const CQvPoint2& from, const CQvPoint2& to,
                                                                  std::span<const CQvPoint3> polygon);
std::vector<QvPoints2> ClipPolylineByPolygon(std::span<const CQvPoint3> polygon, std::span<const CQvPoint3> polyline);

// A line as an area far thinner than anything that is measured. Empty for a line without length.
QvPoints3 LineToThinPolygon(std::span<const CQvPoint3> line);
