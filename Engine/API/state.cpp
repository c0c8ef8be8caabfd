// The shared state, the settings of each thread, and the four numbered locks.
#include "API/state.h"

#include "API/thread_settings.h"

// Never destroyed: an abandoned call may still be running when the process ends.
ApiState &api_state()
{
    static ApiState &state = *new ApiState;
    return state;
}

ThreadSettingsBlock default_thread_settings()
{
    ThreadSettingsBlock settings;
    ApiState &state = api_state();
    std::lock_guard lock(state.callbackMutex);
    settings.callback = state.callback;
    settings.callback2 = state.callback2;
    settings.context2 = state.context2;
    return settings;
}

namespace {

std::recursive_mutex *numbered_lock(int32_t number)
{
    static auto &locks = *new std::array<std::recursive_mutex, 4>;
    return number >= 0 && number < 4 ? &locks[number] : nullptr;
}

} // namespace

ThreadSettingsBlock *ZovGetThreadSettings(void)
{
    thread_local ThreadSettingsBlock settings = default_thread_settings();
    return &settings;
}

IMG_TLS *ZovGetImgTLS(void) { return &ZovGetThreadSettings()->image; }

// The locks are alive before the start and after the stop too, so that an image never goes unguarded.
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

ZOVERR ZovCreateLocks(void)
{
    ZovInstallSETranslator();
    return ZOV_OK;
}

ZOVERR ZovDeleteLocks(void) { return ZOV_OK; }
