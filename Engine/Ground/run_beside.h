// Work beside the caller's own, in a thread of its own. When the system has no thread left, it is done before this returns.
//
// The last copy that goes waits for the end. Nobody waits in a forked child, whose parent has the thread.
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <system_error>

#include "Ground/page_turns.h"
#include "Platform/forks.h"

class WorkBeside {
public:
    WorkBeside() = default;
    explicit WorkBeside(const std::function<void()> &work)
    {
        std::future<void> thread;
        try {
            thread = std::async(std::launch::async, [work] {
                const LongCall call; // the end of the program waits for it, whatever has become of the caller
                work();
            });
        } catch (const std::system_error &) {
            work();
            return;
        }
        thread_.reset(new std::future<void>(std::move(thread)), [forks = forks_](std::future<void> *ended) {
            if (forks == platform::forks())
                delete ended;
        });
    }

    // Whether it ended within this time.
    bool wait(std::chrono::milliseconds most) const
    {
        return !thread_ || forks_ != platform::forks() || thread_->wait_for(most) == std::future_status::ready;
    }
    void wait() const
    {
        while (!wait(std::chrono::hours(1))) {}
    }

private:
    uint32_t forks_ = platform::forks();
    std::shared_ptr<std::future<void>> thread_;
};
