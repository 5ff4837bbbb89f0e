// Polygons as strips of triangles, for drawing filled areas.
#pragma once

#include "qvcommon/clip/polygonclip.h"

// Every three neighbouring vertices of a strip are one triangle.
using PO_TRISTRIP = std::vector<QvPoints2>;

// The result of a Boolean operation; nothing of it is cleaned away.
PO_TRISTRIP POTristripClip(QvPoOp operation, const PO_POLYGON& subject, const PO_POLYGON& clip);

PO_TRISTRIP POPolygonToTristrip(const PO_POLYGON& polygon);
