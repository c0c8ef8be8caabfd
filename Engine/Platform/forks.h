// Forked children: they begin with one thread, whatever their parent had.
#pragma once

#include <new>
#include <pthread.h>

namespace platform {

// Calls `work` in every child that this process forks, before the host goes on there.
inline void in_every_child(void (*work)()) { pthread_atfork(nullptr, nullptr, work); }

// For a lock that must not be forked while another thread holds it: `before` takes it, the other two give it back.
inline void around_forks(void (*before)(), void (*inParent)(), void (*inChild)())
{
    pthread_atfork(before, inParent, inChild);
}

class RenewedLock {
public:
    RenewedLock(const RenewedLock &) = delete;
    RenewedLock &operator=(const RenewedLock &) = delete;

protected:
    using Renew = void (*)(void *mutex); // nothing virtual: a fork may come while the lock is being made
    RenewedLock(void *mutex, Renew renew);
    ~RenewedLock();

private:
    friend struct RenewedLocks;
    void *const mutex_;
    const Renew renew_;
};

// A mutex that is free in every forked child: the thread that held it does not exist there. For what stays whole
// meanwhile, such as a word that is being looked up.
template <class Mutex>
class FreeInChildren : public Mutex, private RenewedLock {
public:
    FreeInChildren() : RenewedLock(static_cast<Mutex *>(this), [](void *mutex) { new (mutex) Mutex; }) {}
};

} // namespace platform
