#include "Platform/forks.h"

#include <mutex>
#include <unordered_set>

namespace platform {

struct RenewedLocks {
    std::mutex mutex; // held across a fork, so that the child finds the list whole
    std::unordered_set<RenewedLock *> all;

    void renew()
    {
        for (RenewedLock *lock : all)
            lock->renew_(lock->mutex_);
    }
};

} // namespace platform

namespace {

platform::RenewedLocks &locks()
{
    static platform::RenewedLocks &only = []() -> platform::RenewedLocks & {
        pthread_atfork([] { locks().mutex.lock(); }, [] { locks().mutex.unlock(); },
                       [] {
                           locks().renew();
                           locks().mutex.unlock();
                       });
        return *new platform::RenewedLocks;
    }();
    return only;
}

} // namespace

platform::RenewedLock::RenewedLock(void *mutex, Renew renew) : mutex_(mutex), renew_(renew)
{
    std::lock_guard lock(locks().mutex);
    locks().all.insert(this);
}

platform::RenewedLock::~RenewedLock()
{
    std::lock_guard lock(locks().mutex);
    locks().all.erase(this);
}
