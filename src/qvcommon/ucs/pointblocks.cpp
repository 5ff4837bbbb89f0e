#include "qvcommon/ucs/pointblocks.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

namespace qv {

namespace {

// Long enough to keep threads from meeting at the counter, short enough to stop soon.
constexpr std::size_t BlockSize = 4096;

} // namespace

bool TransformInBlocks(std::span<CQvPoint2> points, const BlockTransformation& transform, const PointProgress& progress)
{
    if (progress && !progress(0))
        return false;
    std::atomic<std::size_t> next = 0;
    std::atomic<bool> stopped = false;
    const auto takeBlock = [&] {
        const std::size_t begin = next.fetch_add(BlockSize);
        if (begin >= points.size() || stopped)
            return false;
        transform(points.subspan(begin, std::min(BlockSize, points.size() - begin)));
        return true;
    };

    const std::size_t blocks = (points.size() + BlockSize - 1) / BlockSize;
    const std::size_t helpers = std::min<std::size_t>(blocks, std::max(1u, std::thread::hardware_concurrency()));
    std::vector<std::jthread> threads;
    for (std::size_t i = 1; i < helpers; ++i)
        threads.emplace_back([&] {
            while (takeBlock()) {
            }
        });
    // Only the caller's thread reports: a progress bar belongs to it.
    while (takeBlock())
        if (progress && !progress(std::min(100., 100. * next / points.size())))
            stopped = true;
    return !stopped;
}

} // namespace qv
