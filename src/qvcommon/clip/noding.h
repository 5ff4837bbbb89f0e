// Splits the edges of rings where they cross or touch, so that afterwards they meet in vertices only.
#pragma once

#include "qvcommon/clip/edgetree.h"

namespace qv::clip {

enum class Splitting
{
    Usual,
    JoinNear,        // makes one line of edges that nearly are
    UntilNoneIsLeft, // looks again until it finds nothing more: proof against every rounding, and takes twice the time
};

struct SplitEdges
{
    EdgeTree tree;             // of the edges as they are now
    Scratch<CQvPoint2> passed; // places that edges miss by a hair
    bool areNear = false;      // some run so close to each other that GMInters would take them for one line
};

// A crossing becomes a vertex at the nearest grid point, and every edge that passes a vertex by less than half a grid
// step is led through it. Edges bent in this way never begin to cross each other (snap rounding; J. Hobby, 1999).
// Vertices where rings meet are marked as nodes.
SplitEdges SplitAtCrossings(Rings& rings, Splitting splitting);

} // namespace qv::clip
