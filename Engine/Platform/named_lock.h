// A lock that all threads and all processes of a user share by its name.
//
//   NamedLock lock("settings of /home/me/scan.ini");
//   const NamedLock::Hold hold(lock);
//   if (!hold) return false;
//
// A thread may take it again while it holds it, also through another object of that name. The end of a process,
// however it comes, frees the locks that it held; a forked child holds none of its parent's.
#pragma once

#include <string_view>

namespace platform {

class NamedLock {
public:
    static constexpr int FOREVER = -1;

    explicit NamedLock(std::string_view name);
    ~NamedLock(); // the last object of a name gives back what the calling thread still holds
    NamedLock(const NamedLock &) = delete;
    NamedLock &operator=(const NamedLock &) = delete;

    // False when the time is over, or when there is no folder where processes could meet.
    [[nodiscard]] bool lock(int milliseconds = FOREVER);
    // Gives one hold back; does nothing when the calling thread has none.
    void unlock();

    class Hold {
    public:
        explicit Hold(NamedLock &lock, int milliseconds = FOREVER) : lock_(lock), held_(lock.lock(milliseconds)) {}
        ~Hold()
        {
            if (held_)
                lock_.unlock();
        }
        Hold(const Hold &) = delete;
        Hold &operator=(const Hold &) = delete;
        explicit operator bool() const { return held_; }

    private:
        NamedLock &lock_;
        const bool held_;
    };

    struct Shared; // one for each name

private:
    Shared &shared_;
};

} // namespace platform
