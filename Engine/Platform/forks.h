// Forked children: they begin with one thread, whatever their parent had.
#pragma once

#include <pthread.h>

namespace platform {
// Calls `work` in every child that this process forks, before the host goes on there.
inline void in_every_child(void (*work)()) { pthread_atfork(nullptr, nullptr, work); }
} // namespace platform
