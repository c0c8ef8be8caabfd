// Locks that a forked child finds free.
//
// A child begins with one thread, whatever its parent had, and a lock that another thread held at that moment would stay
// locked there for ever. These know in which process they were taken: what a parent's thread holds does not count in the
// child. So every lock of the library is one of them, and a host may fork at any moment. They need no start, can be global,
// and are used as the standard library's:
//
//   platform::Mutex mutex;                    std::lock_guard lock(mutex);
//   platform::Condition changed;              changed.wait(lock, [&] { return isReady; });
//
// The thread that forks holds none of them, because none is held while the host is called.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <mutex>

#include "Platform/forks.h"

namespace platform {

// Sleeps while `word` has this value, or until it is woken or the time is over.
void sleep_on(const std::atomic<uint32_t> &word, uint32_t value, std::chrono::nanoseconds most) noexcept;
void wake(const std::atomic<uint32_t> &word, bool all) noexcept;

class Mutex {
public:
    constexpr Mutex() = default;
    Mutex(const Mutex &) = delete;
    Mutex &operator=(const Mutex &) = delete;

    void lock() noexcept
    {
        uint32_t free = 0;
        if (!word_.compare_exchange_strong(free, taken(), std::memory_order_acquire, std::memory_order_relaxed))
            wait_and_lock();
    }
    bool try_lock() noexcept
    {
        uint32_t seen = word_.load(std::memory_order_relaxed);
        return is_free(seen) && word_.compare_exchange_strong(seen, taken(), std::memory_order_acquire);
    }
    // Whether a thread had it at the fork that this process does not have: what it guards may be half changed.
    bool is_orphaned() const noexcept
    {
        const uint32_t seen = word_.load(std::memory_order_relaxed);
        return seen && is_free(seen);
    }
    void unlock() noexcept
    {
        if (word_.exchange(0, std::memory_order_release) & WAITED_FOR)
            wake(word_, false);
    }

private:
    // 0 is free; else the process, and whether somebody waits.
    static constexpr uint32_t WAITED_FOR = 2;
    static uint32_t taken() noexcept { return forks() << 2 | 1; }
    static bool is_free(uint32_t word) noexcept { return !word || (word & ~WAITED_FOR) != taken(); }
    void wait_and_lock() noexcept;

    std::atomic<uint32_t> word_{0};
};

// One that a fork waits for, so that the child finds whole what it guards: a register of what is open. Held for moments only,
// and no other lock is taken under it.
class WholeMutex : public Mutex {
public:
    WholeMutex();
    ~WholeMutex();
};

// The thread that has it may take it again.
class RecursiveMutex {
public:
    constexpr RecursiveMutex() = default;

    void lock() noexcept;
    bool try_lock() noexcept;
    void unlock() noexcept;
    bool is_orphaned() const noexcept { return mutex_.is_orphaned(); }

private:
    bool is_mine() const noexcept;

    Mutex mutex_;
    std::atomic<const void *> thread_{nullptr};
    uint32_t depth_ = 0;
};

// With a unique_lock over a Mutex. Wakes without a reason, too: wait for something.
class Condition {
public:
    constexpr Condition() = default;

    void notify_one() noexcept { notify(false); }
    void notify_all() noexcept { notify(true); }

    template <class Ready>
    void wait(std::unique_lock<Mutex> &lock, Ready ready)
    {
        while (!ready())
            wait_once(lock, std::chrono::hours(24));
    }
    // False when the time is over and nothing is ready.
    template <class Ready>
    bool wait_for(std::unique_lock<Mutex> &lock, std::chrono::nanoseconds most, Ready ready)
    {
        const auto end = std::chrono::steady_clock::now() + most;
        while (!ready()) {
            const auto left = end - std::chrono::steady_clock::now();
            if (left <= left.zero())
                return false;
            wait_once(lock, left);
        }
        return true;
    }

private:
    void notify(bool all) noexcept
    {
        turn_.fetch_add(1, std::memory_order_release);
        wake(turn_, all);
    }
    void wait_once(std::unique_lock<Mutex> &lock, std::chrono::nanoseconds most)
    {
        const uint32_t turn = turn_.load(std::memory_order_acquire);
        lock.unlock();
        sleep_on(turn_, turn, most);
        lock.lock();
    }

    std::atomic<uint32_t> turn_{0};
};

} // namespace platform
