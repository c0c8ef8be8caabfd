// Forked children: they begin with one thread, whatever their parent had.
#pragma once

#include <pthread.h>

namespace platform {

// Calls `work` in every child that this process forks, before the host goes on there.
inline void in_every_child(void (*work)()) { pthread_atfork(nullptr, nullptr, work); }

// For a lock that must not be forked while another thread holds it: `before` takes it, the other two give it back.
inline void around_forks(void (*before)(), void (*inParent)(), void (*inChild)())
{
    pthread_atfork(before, inParent, inChild);
}

} // namespace platform
