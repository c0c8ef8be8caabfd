// Some libraries take longer to load than a small page to read. What is built on one is two modules: a light one, which is
// there from the program's start, and a late one with the same entries, which the first call that needs it loads.
#pragma once

#include <mutex>

#include "Platform/forks.h"
#include "Platform/locks.h"
#include "zovcore.h"

// An object of this class is global and constinit: it needs neither start nor end.
class LateModule {
public:
    constexpr explicit LateModule(const char *file) : file_(file) {}

    // An entry of the module, which is loaded first. Null when it cannot be.
    template <class Entry>
    Entry *find(Entry *, const char *name)
    {
        Entry *own = nullptr;
        return load() == ZOV_OK && ZovBindEntry(module_, name, own) == ZOV_OK ? own : nullptr;
    }
    bool is_loaded()
    {
        const std::lock_guard lock(mutex_);
        return module_;
    }

private:
    ZOVERR load()
    {
        const platform::Undivided loading;
        const std::lock_guard lock(mutex_);
        return module_ ? ZOV_OK : ZovLoadInternalModule(file_, &module_);
    }

    const char *const file_;
    platform::Mutex mutex_;
    HDYNMODULE module_ = nullptr; // from then on it stays
};
