// The four numbered locks. They are alive before the start and after the stop too, so that an image never goes
// unguarded. A forked child begins with free ones: whoever held the parent's does not exist there.
#include <array>
#include <mutex>

#include "Platform/forks.h"
#include "zovcore.h"

namespace {

std::recursive_mutex *numbered_lock(int32_t number)
{
    static auto &locks = *new std::array<platform::FreeInChildren<std::recursive_mutex>, 4>;
    return number >= 0 && number < 4 ? &locks[number] : nullptr;
}

} // namespace

ZOVERR ZovEnterCriticalSection(int32_t number)
{
    std::recursive_mutex *lock = numbered_lock(number);
    if (!lock)
        return ZOV_PARAMETER;
    lock->lock();
    return ZOV_OK;
}

ZOVERR ZovLeaveCriticalSection(int32_t number)
{
    std::recursive_mutex *lock = numbered_lock(number);
    if (!lock)
        return ZOV_PARAMETER;
    lock->unlock();
    return ZOV_OK;
}
