// The library beneath takes longer to load than a small page to read. So an engine over it is two modules: a light one with
// the engine's name, which is there from the program's start, and the engine itself, which the first page that needs it loads.
// Both have the same entries.
#pragma once

#include <mutex>

#include "Platform/forks.h"
#include "Platform/locks.h"
#include "zovcore.h"

namespace reading {

class LateEngine {
public:
    explicit LateEngine(const char *file) : file_(file) {}

    // An entry of the engine, which is loaded first. Null when it cannot be.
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

} // namespace reading
