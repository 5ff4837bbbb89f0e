// Between areas, as objects and files hold them, and the polygons of the Boolean operations.
#pragma once

#include "qvcommon/clip/polygonclip.h"

PO_POLYGON POGetPolygon(std::span<const CQvPoint3> area);

// One contour, closed, its first vertex marked OuterContour or Hole.
QvPoints3 POGetPointArr4SingleRing(const PO_VERTEX_LIST& contour);

// All contours, closed and marked, outer ones first. One that touches itself becomes several.
QvPoints3 POGetPointArr(const PO_POLYGON& polygon);

namespace qv::clip {

// The same for contours that do not touch themselves, as results of operations never do.
QvPoints3 AreaOf(const PO_POLYGON& polygon);

} // namespace qv::clip
