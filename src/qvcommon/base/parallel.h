// Long work cut into blocks that all processors share.
#pragma once

#include "qvcommon/base/progress.h"

#include <cstddef>
#include <functional>
#include <memory>
#include <system_error>
#include <thread>
#include <utility>

namespace qv {

// Calls `work(begin, end)` for every block of 0 to `count`, on several threads at once. False when `progress`
// stopped it: some blocks are done then and others are not.
bool ForBlocks(std::size_t count, std::size_t blockSize, const std::function<void(std::size_t, std::size_t)>& work,
               const ProgressFunction& progress = {});

// The memory of a thread grows page by page, and each step holds up all other threads for a moment. Who is about to
// make thousands of small things on several threads lets it grow at once.
void ReserveThreadMemory(std::size_t bytes);

// Calls `work` on another thread and meanwhile asks `goesOn` again and again, which keeps the window alive. False when
// that ever answered false; the work is still waited for.
bool RunAside(const std::function<void()>& work, const std::function<bool()>& goesOn);

// A million things take long to free, and nobody needs to wait for that. They may need nothing that goes earlier.
template <typename Things>
void FreeAside(Things things)
{
    try {
        std::thread([gone = std::make_unique<Things>(std::move(things))]() mutable { gone.reset(); }).detach();
    } catch (const std::system_error&) { // no further thread: they are gone already
    }
}

} // namespace qv
