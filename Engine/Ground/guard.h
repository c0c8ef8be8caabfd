// The outer wall of exported functions: no exception leaves guarded(), each becomes a status code, and a thread that the host
// cancels ends behind it.
#pragma once

#include <new>

#include "Ground/stop_point.h"
#include "Platform/cancellation.h"
#include "zovcore.h"

template <class Call>
ZOVERR guarded(Call &&call) noexcept
{
    const platform::NotCancelled here;
    try {
        return call();
    } catch (const JobStopped &) {
        return ZOV_STOPPED;
    } catch (tagZOVERR code) {
        return code;
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    } catch (...) {
        return ZOV_FAULT;
    }
}

// Inside the wall a failure travels as an exception.
inline void check_code(ZOVERR code)
{
    if (code != ZOV_OK)
        throw code;
}
