// Buffer zones around map geometry.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <span>

// Everything within `width` of the points, lines and areas, the areas included; for a negative width what remains of
// the areas when a strip of that width along their outlines and along the lines is taken off. An area begins with a
// contour or edge mark, a single point is a geometry of its own. An empty first geometry gives nothing.
QvPoints3 GMBuffer(std::span<const QvPoints3> geometries, double width);
