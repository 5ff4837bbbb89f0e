#include "qvcommon/ucs/pointblocks.h"

#include "qvcommon/base/parallel.h"

bool qv::TransformInBlocks(std::span<CQvPoint2> points, const BlockTransformation& transform,
                           const ProgressFunction& progress)
{
    // Long enough to keep threads from meeting at the counter, short enough to stop soon.
    constexpr std::size_t blockSize = 4096;
    return ForBlocks(
        points.size(), blockSize,
        [&](std::size_t begin, std::size_t end) { transform(points.subspan(begin, end - begin)); }, progress);
}
