#include "forks.h"

#include <mutex>
#include <pthread.h>

#include "Platform/locks.h"

namespace reading {
namespace {

struct Loads {
    platform::Mutex mutex;
    platform::Condition ended;
    int running = 0;
} loads;

[[maybe_unused]] const int waits = pthread_atfork(
    [] {
        std::unique_lock lock(loads.mutex);
        loads.ended.wait(lock, [] { return loads.running == 0; });
        lock.release(); // until the fork is done
    },
    [] { loads.mutex.unlock(); }, [] { loads.mutex.unlock(); });

} // namespace

Loading::Loading()
{
    const std::lock_guard lock(loads.mutex);
    ++loads.running;
}

Loading::~Loading()
{
    const std::lock_guard lock(loads.mutex);
    --loads.running;
    loads.ended.notify_all();
}

} // namespace reading
