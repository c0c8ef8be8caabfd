// The outer wall of an engine module: no exception leaves it, each becomes a status.
#pragma once

#include <new>

#include "zovtypes.h"

template <class Work>
ZOVERR guarded(Work &&work) noexcept
{
    try {
        return work();
    } catch (ZOVERR code) {
        return code;
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    } catch (...) {
        return ZOV_FAULT;
    }
}
