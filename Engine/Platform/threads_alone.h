// Tells whether the process has only ever had one thread, so that a lock can be left out.
#pragma once

#include <sys/single_threaded.h>

namespace platform {
inline bool one_thread() { return __libc_single_threaded; }
} // namespace platform
