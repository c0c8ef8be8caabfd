// Work beside the caller's own, in a thread of its own. When the system has no thread left, it is done before this
// returns.
#pragma once

#include <future>
#include <system_error>

template <class Work>
auto run_beside(const Work &work) -> std::future<decltype(work())>
{
    try {
        return std::async(std::launch::async, work);
    } catch (const std::system_error &) {
        std::packaged_task<decltype(work())()> here(work);
        here();
        return here.get_future();
    }
}
