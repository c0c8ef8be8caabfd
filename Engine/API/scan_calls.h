// How the functions of the scanner call its driver, keep what it took, and answer.
#pragma once

#include "API/scan_driver.h"
#include "API/scan_settings.h"
#include "Ground/guard.h"

namespace scan {

inline ScanDriver &driver() { return ScanDriver::instance(); }

template <class Value>
void store(Value &field, const Value &value)
{
    const std::lock_guard lock(scan_state().mutex);
    field = value;
}

inline ZOVERR success() { return ZovSetError(ZOV_OK, 0, ""); }

// Around all that needs a scanner. `work` answers the status that decides.
template <class Work>
ZOVERR driven(Work &&work)
{
    const std::lock_guard lock(driver().mutex);
    if (!driver().is_loaded())
        return TraceReturn(ZovSetError(ZOV_NOT_LOADED, 0, ""));
    return TraceReturn(guarded([&] {
        const VSCSTATUS status = work();
        const ZOVERR code = driver().answer(status);
        return code ? ZovSetError(code, int32_t(status.r), nullptr) : success();
    }));
}

// What a setting is, for a host that has a scanner.
template <class Value>
ZOVERR answer_setting(Value *room, const Value &value)
{
    const std::lock_guard lock(driver().mutex);
    if (!driver().is_loaded())
        return TraceReturn(ZovSetError(ZOV_NOT_LOADED, 0, ""));
    if (!room)
        return TraceReturn(ZOV_NULL_POINTER);
    *room = value;
    return TraceReturn(success());
}

// Both set a stored setting as far as the scanner takes it.
VSCSTATUS set_pixels(int32_t type);
VSCSTATUS set_paper();

} // namespace scan
