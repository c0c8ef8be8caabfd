#include "Platform/forks.h"

#include <mutex>
#include <unordered_set>

namespace {

struct Locks {
    std::mutex mutex; // held across a fork, so that the child finds the list whole
    std::unordered_set<platform::RenewedLock *> all;
};

Locks &locks()
{
    static Locks &only = []() -> Locks & {
        pthread_atfork([] { locks().mutex.lock(); }, [] { locks().mutex.unlock(); },
                       [] {
                           for (platform::RenewedLock *lock : locks().all)
                               lock->renew();
                           locks().mutex.unlock();
                       });
        return *new Locks;
    }();
    return only;
}

} // namespace

platform::RenewedLock::RenewedLock()
{
    std::lock_guard lock(locks().mutex);
    locks().all.insert(this);
}

platform::RenewedLock::~RenewedLock()
{
    std::lock_guard lock(locks().mutex);
    locks().all.erase(this);
}
