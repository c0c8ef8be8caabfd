// What a call leaves for a later one that does not name it, such as a page's result file: each thread's own, and the last one of
// all, for hosts whose calls come now from one thread, now from another.
//
// There is one object for each type. It is never destroyed, as threads may outlast what exit() destroys.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "Platform/locks.h"

template <class Kept>
class LatestOfThreads {
public:
    using Pointer = std::shared_ptr<Kept>;

    static LatestOfThreads &instance()
    {
        static LatestOfThreads &latest = *new LatestOfThreads;
        return latest;
    }

    // Null when there is none.
    Pointer own()
    {
        const uint64_t thread = this_thread();
        const std::lock_guard lock(mutex_);
        const auto own = ofThreads_.find(thread);
        return own == ofThreads_.end() ? nullptr : own->second;
    }
    Pointer last()
    {
        const std::lock_guard lock(mutex_);
        return last_;
    }

    // As the thread's own and the last one. Null: there is neither any more.
    void keep(Pointer kept)
    {
        const uint64_t thread = this_thread();
        Pointer last = kept; // both become the former ones, which go without the lock: that may take others
        const std::lock_guard lock(mutex_);
        ofThreads_[thread].swap(kept);
        last_.swap(last);
    }
    // Whoever has it.
    void forget(Pointer kept)
    {
        const std::lock_guard lock(mutex_);
        std::erase_if(ofThreads_, [&](const auto &entry) { return entry.second == kept; });
        if (last_ == kept)
            last_.reset();
    }
    std::vector<Pointer> all()
    {
        std::vector<Pointer> all;
        const std::lock_guard lock(mutex_);
        for (const auto &[thread, own] : ofThreads_)
            if (own)
                all.push_back(own);
        if (last_)
            all.push_back(last_);
        return all;
    }

private:
    // The system's ids come again, also those of threads that a forked child lacks.
    struct Thread {
        const uint64_t number = ++instance().threads_;
        ~Thread()
        {
            typename std::map<uint64_t, Pointer>::node_type own;
            const std::lock_guard lock(instance().mutex_);
            own = instance().ofThreads_.extract(number);
        }
    };
    static uint64_t this_thread()
    {
        thread_local const Thread thread;
        return thread.number;
    }

    std::atomic<uint64_t> threads_{0};
    platform::WholeMutex mutex_;
    std::map<uint64_t, Pointer> ofThreads_;
    Pointer last_;
};
