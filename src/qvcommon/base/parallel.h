// Long work cut into blocks that all processors share.
#pragma once

#include <cstddef>
#include <functional>

namespace qv {

// Told the percentage done, always on the caller's thread; answers false to stop.
using BlockProgress = std::function<bool(double percent)>;

// Calls `work(begin, end)` for every block of 0 to `count`, on several threads at once. False when `progress`
// stopped it: some blocks are done then and others are not.
bool ForBlocks(std::size_t count, std::size_t blockSize, const std::function<void(std::size_t, std::size_t)>& work,
               const BlockProgress& progress = {});

// Calls `work` on another thread and meanwhile asks `goesOn` again and again, which keeps the window alive. False when
// that answered false: it is not asked any more then, but the work is still waited for.
bool RunAside(const std::function<void()>& work, const std::function<bool()>& goesOn);

} // namespace qv
