#include "Ground/program_end.h"

#include <chrono>
#include <cstdlib>
#include <thread>

#include "Ground/job_worker.h"
#include "Ground/page_turns.h"
#include "Platform/library.h"

namespace {

using Clock = std::chrono::steady_clock;

// Nearly all calls end within .2 s. One that a callback of the host's holds up may never end: it may wait for this thread.
constexpr std::chrono::milliseconds MOST_WAIT{1500};

void stop_calls()
{
    const Clock::time_point last = Clock::now() + MOST_WAIT;
    stop_all_work(true);
    bool gone = refuse_calls_of_others(last);
    while (gone && abandoned_jobs() > 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        gone = Clock::now() < last;
    }
    platform::let_no_other_thread_load();
    if (gone)
        stop_all_work(false); // the host's own handlers, which come after this one, may still use the library
}

} // namespace

void stop_calls_at_exit() { std::atexit(stop_calls); }
