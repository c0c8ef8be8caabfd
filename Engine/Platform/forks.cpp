// One handler for all forks, so that the order is ours: first the work that must not be divided ends, then the locks are
// taken that it may need. Handlers that come while a fork waits count for it, too; the system would leave them out.
#include "Platform/forks.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <pthread.h>
#include <vector>

#include "Platform/locks.h"

namespace platform {
namespace {

constexpr std::chrono::seconds MOST_WAIT{10};

std::atomic<uint32_t> forkCount{0};

struct Handlers {
    void (*before)();
    void (*inParent)();
    void (*inChild)();
};

struct Renewed {
    void *place;
    void (*make)(void *place);
};

struct Gate {
    Mutex mutex; // of all that follows; held during a fork
    Condition ended;
    int running = 0;
    std::vector<Handlers> handlers;
    std::vector<Renewed> renewed;
    std::vector<Mutex *> whole; // locks that a fork takes
};

Gate &gate()
{
    static Gate &only = *new Gate;
    return only;
}

thread_local bool forks_now = false;

void before_fork()
{
    Gate &all = gate();
    std::unique_lock lock(all.mutex);
    all.ended.wait_for(lock, MOST_WAIT, [&] { return all.running == 0; });
    lock.release();
    forks_now = true;
    for (const Handlers &one : all.handlers)
        if (one.before)
            one.before();
    for (Mutex *const one : all.whole)
        one->lock();
}

void give_back_locks()
{
    for (Mutex *const one : gate().whole)
        one->unlock();
}

void in_parent()
{
    give_back_locks();
    for (const Handlers &one : gate().handlers)
        if (one.inParent)
            one.inParent();
    forks_now = false;
    gate().mutex.unlock();
}

void in_child()
{
    forkCount.fetch_add(1, std::memory_order_relaxed); // first: from here on the parent's locks are free
    for (const Renewed &one : gate().renewed)
        one.make(one.place);
    give_back_locks();
    for (const Handlers &one : gate().handlers)
        one.inChild();
    gate().running = 0;
    forks_now = false;
    gate().mutex.unlock();
}

[[maybe_unused]] const int waits = pthread_atfork(before_fork, in_parent, in_child);

} // namespace

uint32_t forks() noexcept { return forkCount.load(std::memory_order_relaxed); }

void in_every_child(void (*work)()) { around_forks(nullptr, nullptr, work); }

void around_forks(void (*before)(), void (*inParent)(), void (*inChild)())
{
    const std::lock_guard lock(gate().mutex);
    gate().handlers.push_back({before, inParent, inChild});
}

void renew_in_children(void *place, void (*make)(void *place))
{
    const std::lock_guard lock(gate().mutex);
    gate().renewed.push_back({place, make});
}

void forget_in_children(const void *place) noexcept
{
    const std::lock_guard lock(gate().mutex);
    std::erase_if(gate().renewed, [place](const Renewed &one) { return one.place == place; });
}

WholeMutex::WholeMutex()
{
    const std::lock_guard lock(gate().mutex);
    gate().whole.push_back(this);
}

WholeMutex::~WholeMutex()
{
    const std::lock_guard lock(gate().mutex);
    std::erase(gate().whole, this);
}

Undivided::Undivided() : counts_(!forks_now)
{
    if (!counts_)
        return;
    const std::lock_guard lock(gate().mutex);
    ++gate().running;
}

Undivided::~Undivided()
{
    if (!counts_)
        return;
    const std::lock_guard lock(gate().mutex);
    gate().running = std::max(0, gate().running - 1); // it may have begun in the parent
    gate().ended.notify_all();
}

} // namespace platform
