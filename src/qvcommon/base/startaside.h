// Work that begins on another thread while the caller goes on.
#pragma once

#include <future>
#include <memory>
#include <system_error>
#include <type_traits>
#include <utility>

namespace qv {

// When the system gives no further thread, the work is done at once. As with std::async, who drops the future waits for
// the end.
template <typename Work>
auto StartAside(Work work)
{
    const auto run = [shared = std::make_shared<Work>(std::move(work))] { return (*shared)(); };
    try {
        return std::async(std::launch::async, run);
    } catch (const std::system_error&) {
        std::packaged_task<std::invoke_result_t<Work&>()> task(run);
        task();
        return task.get_future();
    }
}

} // namespace qv
