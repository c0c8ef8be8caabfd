#include "forks.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <pthread.h>

namespace reading {
namespace {

struct Loads {
    std::mutex mutex;
    std::condition_variable ended;
    int running = 0;
};

std::atomic<int> forkCount{0};
Loads *loads = nullptr;

Loads &watched_loads()
{
    static std::once_flag once;
    std::call_once(once, [] {
        loads = new Loads;
        pthread_atfork(
            [] {
                std::unique_lock lock(loads->mutex);
                loads->ended.wait(lock, [] { return loads->running == 0; });
                lock.release(); // until the fork is done
            },
            [] { loads->mutex.unlock(); },
            [] {
                [[maybe_unused]] static Loads *parents = nullptr; // somebody may wait for it, who does not exist here
                parents = loads;
                loads = new Loads;
                ++forkCount;
            });
    });
    return *loads;
}

} // namespace

Loading::Loading()
{
    Loads &all = watched_loads();
    std::lock_guard lock(all.mutex);
    ++all.running;
}

Loading::~Loading()
{
    Loads &all = watched_loads();
    std::lock_guard lock(all.mutex);
    --all.running;
    all.ended.notify_all();
}

int forks() { return forkCount; }

} // namespace reading
