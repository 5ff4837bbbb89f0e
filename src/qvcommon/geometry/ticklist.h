// Hachures as they are placed one after the other, none across another.
#pragma once

#include "qvcommon/geometry/strokes.h"

#include <span>

namespace qv {

class TickList
{
public:
    // Of two ticks that cross, the shorter one stays. False when that is not the new one.
    bool Add(const GMStroke& tick);

    GMStrokes Take() { return std::move(ticks_); }

private:
    GMStrokes ticks_;
};

// True when the tick meets the line anywhere but at its own start.
bool MeetsLine(const GMStroke& tick, std::span<const CQvPoint3> line);

// At least `minLength` long, in the same direction.
GMStroke Lengthened(const GMStroke& tick, double minLength);

// The cut of the line nearest to `from` by the straight line through `from` and `ahead`, other than `from` itself.
CQvPoint2 NearestCut(std::span<const CQvPoint3> line, const CQvPoint2& from, const CQvPoint2& ahead);

} // namespace qv
