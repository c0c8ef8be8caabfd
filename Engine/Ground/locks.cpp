// The four numbered locks. They are alive before the start and after the stop too, so that an image never goes
// unguarded. A forked child begins with free ones: whoever held the parent's does not exist there.
#include "Platform/locks.h"

#include <array>
#include <mutex>

#include "zovcore.h"

namespace {

platform::RecursiveMutex *numbered_lock(int32_t number)
{
    static auto &locks = *new std::array<platform::RecursiveMutex, 4>;
    return number >= 0 && number < 4 ? &locks[number] : nullptr;
}

} // namespace

ZOVERR ZovEnterCriticalSection(int32_t number)
{
    platform::RecursiveMutex *lock = numbered_lock(number);
    if (!lock)
        return ZOV_PARAMETER;
    lock->lock();
    return ZOV_OK;
}

ZOVERR ZovLeaveCriticalSection(int32_t number)
{
    platform::RecursiveMutex *lock = numbered_lock(number);
    if (!lock)
        return ZOV_PARAMETER;
    lock->unlock();
    return ZOV_OK;
}
