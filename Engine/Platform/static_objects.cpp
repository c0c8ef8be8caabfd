// How a function's static object is made once, though several threads ask for it. The compiler calls these.
//
// Those of the standard library let a forked child wait for ever when another thread was making the object at that moment.
// Here the child finds the lock free, as all of ours, and makes the object itself. Hidden: nobody else's objects are meant.
#include <atomic>
#include <cstdint>

#include "Platform/locks.h"

namespace {

struct Guard {
    std::atomic<uint8_t> isMade; // the compiler looks here first
    platform::Mutex making;
};
static_assert(sizeof(Guard) == 8 && alignof(Guard) <= 8); // what the compiler has room for

} // namespace

#define QV_OWN extern "C" __attribute__((visibility("hidden")))

QV_OWN int __cxa_guard_acquire(Guard *guard)
{
    guard->making.lock();
    if (!guard->isMade.load(std::memory_order_relaxed))
        return 1;
    guard->making.unlock();
    return 0;
}

QV_OWN void __cxa_guard_release(Guard *guard)
{
    guard->isMade.store(1, std::memory_order_release);
    guard->making.unlock();
}

QV_OWN void __cxa_guard_abort(Guard *guard) { guard->making.unlock(); }
