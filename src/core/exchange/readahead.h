// Reads the objects of a file on all cores, a portion at a time: the next one while the last one goes into the job.
#pragma once

#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/base/startaside.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <span>
#include <vector>

namespace qv {

// `read` fills the places of the objects from `first` on, on any thread; `take` gets one after another on this one.
template <typename Object, typename Read, typename Take>
CQvError ReadInPortions(std::size_t count, OperationHost& host, Read read, Take take)
{
    constexpr std::size_t portionSize = 10000, blockSize = 250;
    // Objects of an earlier portion are given back by the threads that make new ones in their places.
    const auto readPortion = [&](std::size_t start, std::vector<Object> portion) {
        portion.resize(std::min(portionSize, count - start));
        ForBlocks(portion.size(), blockSize, [&](std::size_t begin, std::size_t end) {
            constexpr std::size_t usualSize = 4096; // of an object, at most
            ReserveThreadMemory(blockSize * usualSize);
            read(start + begin, std::span(portion).subspan(begin, end - begin));
        });
        return portion;
    };
    std::vector<Object> portion, taken;
    std::future<std::vector<Object>> ahead;
    const auto goesOn = [&](std::size_t done) {
        return host.Progress(100.0 * static_cast<double>(done) / static_cast<double>(count));
    };
    for (std::size_t start = 0; start < count; start += portionSize) {
        do
            if (!goesOn(start))
                return StoppedByUser();
        while (ahead.valid() && ahead.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready);
        portion = ahead.valid() ? ahead.get() : readPortion(start, {});
        if (start + portionSize < count)
            ahead = StartAside([&readPortion, next = start + portionSize, room = std::move(taken)]() mutable {
                return readPortion(next, std::move(room));
            });
        for (std::size_t i = 0; i < portion.size(); ++i) {
            if (CQvError error = take(portion[i]); error.IsError())
                return error;
            constexpr std::size_t takenAtOnce = 1000; // before the window shows life again
            if (i % takenAtOnce == 0 && !goesOn(start + i))
                return StoppedByUser();
        }
        taken = std::move(portion);
    }
    return {};
}

} // namespace qv
