/*
 * Splits a line at its gaps into spans over the caller's own vertices; a stretch of a single
 * vertex is dropped.
 */
#include "qvcommon/geometry/contours.h"

namespace qv {

std::vector<Vertices> VisibleRuns(Vertices line)
{
    std::vector<Vertices> runs;
    std::size_t start = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const bool isLast = i + 1 == line.size();
        if (!isLast && !line[i].flags.Has(VertexFlag::Gap))
            continue;
        if (i > start)
            runs.push_back(line.subspan(start, i + 1 - start));
        const bool hasMiddle =
            !isLast && line[i].flags.Has(VertexFlag::ArcStart) && !line[i + 1].flags.Has(VertexFlag::ArcStart);
        // With a middle point, the arc ends two vertices on, and the next stretch begins there.
        start = i + (hasMiddle ? 2 : 1);
    }
    return runs;
}

} // namespace qv
