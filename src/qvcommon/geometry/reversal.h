// Turns lines and areas round together with the marks of their vertices, which belong to edges and arcs.
#pragma once

#include "qvcommon/base/qvpoint.h"

// Marks of gaps, arcs and contours go to the vertices that begin them in the new direction; the two marked edges
// exchange their marks.
QvPoints3 GMChngPolylineDirect(QvPoints3 points);

// Turns an outline round whose marked edge must stay at its start; the edges keep their marks.
QvPoints3 GMChngPolylineTwist(QvPoints3 outline);
