// Forked children: they begin with one thread, whatever their parent had, and with its memory as it was at that moment.
//
// So what other threads had or did means nothing there:
//
//   a lock that one held          is free (Platform/locks.h), also that of a function's static object
//   what it guarded               may be half done: a word that was being looked up does no harm, a module that was being
//                                 started does. So a fork waits for work that is Undivided
//   threads, and who is at work   are kept in a PerProcess, which is as new in every child
//
// Files are the other way round: they are the parent's still. The child has copies of its objects, and their end there
// must write, remove and unlock nothing: a Maker tells.
#pragma once

#include <cstdint>
#include <new>

#define QV_SHARED __attribute__((visibility("default"))) // modules use the library's own

namespace platform {

// How many forks lie between the process that loaded the library and this one.
QV_SHARED uint32_t forks() noexcept;

// Calls `work` in every child that this process forks, before the host goes on there.
void in_every_child(void (*work)());

// For a lock that must not be forked while another thread holds it: `before` takes it, the other two give it back.
void around_forks(void (*before)(), void (*inParent)(), void (*inChild)());

// Which process made an object.
class Maker {
public:
    bool is_here() const { return forks_ == forks(); }

private:
    uint32_t forks_ = forks();
};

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

// Calls make(place) in every child, before the host goes on there, until the place is forgotten.
QV_SHARED void renew_in_children(void *place, void (*make)(void *place));
QV_SHARED void forget_in_children(const void *place) noexcept;

// A value that tells of the threads of this process. The parent's is left as it lies: nobody could end its threads.
template <class Value>
class PerProcess {
public:
    PerProcess() : value_()
    {
        renew_in_children(&value_, [](void *place) { new (place) Value(); });
    }
    ~PerProcess()
    {
        forget_in_children(&value_);
        value_.~Value();
    }
    PerProcess(const PerProcess &) = delete;
    PerProcess &operator=(const PerProcess &) = delete;

    Value &operator*() { return value_; }
    Value *operator->() { return &value_; }

private:
    union {
        Value value_;
    };
};

} // namespace platform
