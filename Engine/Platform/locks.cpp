/*
 * The slow paths of the locks, built on the futex system call. A thread that finds a mutex taken
 * marks its word and sleeps until an unlock that sees the mark wakes one sleeper, which then
 * competes for the word again. The recursive mutex adds the holder's identity and a depth, both
 * changed only while the inner mutex is held.
 */
#include "Platform/locks.h"

#include <climits>
#include <ctime>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace platform {
namespace {

// Its address differs for each living thread and so serves as the thread's identity.
thread_local const char self = 0;

} // namespace

void sleep_on(const std::atomic<uint32_t> &word, uint32_t value, std::chrono::nanoseconds most) noexcept
{
    const timespec time{time_t(most.count() / 1000000000), long(most.count() % 1000000000)};
    syscall(SYS_futex, &word, FUTEX_WAIT_PRIVATE, value, &time, nullptr, 0);
}

void wake(const std::atomic<uint32_t> &word, bool all) noexcept
{
    syscall(SYS_futex, &word, FUTEX_WAKE_PRIVATE, all ? INT_MAX : 1, nullptr, nullptr, 0);
}

// Whoever has waited once leaves the mark, as others may still wait.
void Mutex::wait_and_lock() noexcept
{
    const uint32_t marked = taken() | WAITED_FOR;
    for (uint32_t seen = word_.load(std::memory_order_relaxed);;) {
        if (is_free(seen)) {
            if (word_.compare_exchange_weak(seen, marked, std::memory_order_acquire, std::memory_order_relaxed))
                return;
        } else if (seen == marked || word_.compare_exchange_weak(seen, marked, std::memory_order_relaxed)) {
            // Returns at once if the word has changed since, so an unlock just before the sleep is
            // not missed.
            sleep_on(word_, marked, std::chrono::hours(24));
            seen = word_.load(std::memory_order_relaxed);
        }
    }
}

bool RecursiveMutex::is_mine() const noexcept
{
    return thread_.load(std::memory_order_relaxed) == &self && // a new thread may lie where one of the parent's lay
           !mutex_.is_orphaned();
}

void RecursiveMutex::lock() noexcept
{
    if (!is_mine()) {
        mutex_.lock();
        // Not 0 yet if a parent's thread held it at the fork.
        depth_ = 0;
        thread_.store(&self, std::memory_order_relaxed);
    }
    ++depth_;
}

bool RecursiveMutex::try_lock() noexcept
{
    if (!is_mine()) {
        if (!mutex_.try_lock())
            return false;
        depth_ = 0;
        thread_.store(&self, std::memory_order_relaxed);
    }
    ++depth_;
    return true;
}

void RecursiveMutex::unlock() noexcept
{
    if (--depth_ > 0)
        return;
    // Before the unlock: afterwards it could wipe out the next holder's entry.
    thread_.store(nullptr, std::memory_order_relaxed);
    mutex_.unlock();
}

} // namespace platform
