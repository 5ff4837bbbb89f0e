/*
 * Spreads work over threads. In ForBlocks the caller and its helpers draw blocks from one shared
 * counter; RunAside hands over a single piece and keeps asking the caller's function meanwhile.
 * Both return only after the work begun has ended.
 */
#include "qvcommon/base/parallel.h"

#include "qvcommon/base/startaside.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <new>
#include <thread>
#include <vector>

bool qv::ForBlocks(std::size_t count, std::size_t blockSize, const std::function<void(std::size_t, std::size_t)>& work,
                   const ProgressFunction& progress)
{
    if (progress && !progress(0))
        return false;
    std::atomic<std::size_t> next = 0;
    std::atomic<bool> stopped = false;
    const auto takeBlock = [&] {
        const std::size_t begin = next.fetch_add(blockSize);
        if (begin >= count || stopped)
            return false;
        work(begin, std::min(begin + blockSize, count));
        return true;
    };

    static const std::size_t processors = std::max(1u, std::thread::hardware_concurrency()); // asks the system's files
    const std::size_t blocks = (count + blockSize - 1) / blockSize;
    // The caller is one of the helpers, hence the loop from 1: 2500 things in blocks of 1000 make
    // 3 blocks and at most 2 more threads.
    const std::size_t helpers = std::min(blocks, processors);
    std::vector<std::jthread> threads;
    const auto help = [&] {
        while (takeBlock()) {
        }
    };
    try {
        for (std::size_t i = 1; i < helpers; ++i)
            threads.emplace_back(help);
    } catch (const std::system_error&) { // it goes on with those that there are
    }
    // Only the caller's thread reports: a progress bar belongs to it.
    while (takeBlock())
        if (progress && !progress(std::min(100., 100. * static_cast<double>(next) / static_cast<double>(count))))
            stopped = true;
    // The threads join as they go out of scope, so blocks already begun are finished before the
    // caller goes on.
    return !stopped;
}

void qv::ReserveThreadMemory(std::size_t bytes)
{
    void* volatile memory = ::operator new(bytes); // volatile: else nothing is reserved at all
    ::operator delete(memory);
}

bool qv::RunAside(const std::function<void()>& work, const std::function<bool()>& goesOn)
{
    std::future<void> end = StartAside(work);
    bool isWanted = true;
    // goesOn stands first so that it is still asked after it has once answered false.
    while (end.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
        isWanted = goesOn() && isWanted;
    end.get();
    return isWanted;
}
