// Forked children: they begin with one thread, whatever their parent had, and with its memory as it was at that moment.
//
// A lock that another thread held is free there (Platform/locks.h). What it guarded may be half done: a word that was being
// looked up does no harm, a module that was being started does. So a fork waits for those.
#pragma once

#include <cstdint>

#define QV_SHARED __attribute__((visibility("default"))) // modules use the library's own

namespace platform {

// How many forks lie between the process that loaded the library and this one.
QV_SHARED uint32_t forks() noexcept;

// Calls `work` in every child that this process forks, before the host goes on there.
void in_every_child(void (*work)());

// For a lock that must not be forked while another thread holds it: `before` takes it, the other two give it back.
void around_forks(void (*before)(), void (*inParent)(), void (*inChild)());

// While one lives, a fork waits; but not for ever, as the work may itself wait for the thread that forks.
class QV_SHARED Undivided {
public:
    Undivided();
    ~Undivided();
    Undivided(const Undivided &) = delete;
    Undivided &operator=(const Undivided &) = delete;

private:
    const bool counts_;
};

} // namespace platform
