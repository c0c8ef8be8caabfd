// Named locks: a mutex between the threads, and a locked file between the processes.
//
// The file lies in a folder that only the user may enter. Whoever gives the lock back removes it.
#include "Platform/named_lock.h"

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <new>
#include <string>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

#include "Platform/forks.h"
#include "Platform/locks.h"

namespace platform {

struct NamedLock::Shared {
    std::string name; // of its file
    int objects = 0;
    platform::Mutex mutex; // held with the lock; it guards what follows
    std::atomic<std::thread::id> owner{};
    int depth = 0;
    int file = -1;
    std::string path;
};

namespace {

using Clock = std::chrono::steady_clock;
constexpr Clock::time_point NEVER = Clock::time_point::max();

struct Table {
    platform::Mutex mutex; // guards the map and the numbers of objects
    std::map<std::string, NamedLock::Shared> locks;
};

Table &table()
{
    static Table &locks = *new Table;
    return locks;
}

// A forked child has only the thread that forked, and copies of the files, which would keep the parent's locks alive.
void forget_locks_in_child()
{
    for (auto &[name, lock] : table().locks) {
        if (lock.file >= 0)
            close(lock.file);
        lock.file = -1;
        lock.depth = 0;
        lock.owner = std::thread::id();
    }
    table().mutex.unlock();
}

// Names may be longer than those of files, and hold any character.
std::string file_name(std::string_view name)
{
    uint64_t hash = 0xCBF29CE484222325; // FNV-1a
    for (const char c : name)
        hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001B3;
    char text[32];
    std::snprintf(text, sizeof text, "/qvkit-%016llx.lock", static_cast<unsigned long long>(hash));
    return text;
}

bool is_private(const std::string &folder)
{
    struct stat info;
    return lstat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == geteuid() &&
           (info.st_mode & 077) == 0;
}

// All processes of the user must come to the same answer, also those that a timer or a service started without
// the variables of a session. Empty when there is none.
std::string meeting_place()
{
    const std::string user = std::to_string(geteuid());
    const char *const runtime = std::getenv("XDG_RUNTIME_DIR");
    for (const std::string &folder : {std::string(runtime ? runtime : ""), "/run/user/" + user})
        if (is_private(folder))
            return folder;
    const std::string own = "/tmp/qvkit-" + user;
    mkdir(own.c_str(), 0700);
    return is_private(own) ? own : "";
}

template <class Attempt>
bool succeeds_before(Clock::time_point end, Attempt attempt)
{
    constexpr std::chrono::milliseconds PAUSE(2);
    while (!attempt()) {
        if (Clock::now() >= end)
            return false;
        std::this_thread::sleep_for(PAUSE);
    }
    return true;
}

bool lock_mutex(platform::Mutex &mutex, Clock::time_point end)
{
    if (end != NEVER)
        return succeeds_before(end, [&] { return mutex.try_lock(); });
    mutex.lock();
    return true;
}

bool lock_file(int file, Clock::time_point end)
{
    if (end != NEVER)
        return succeeds_before(end, [&] { return flock(file, LOCK_EX | LOCK_NB) == 0; });
    int answer;
    while ((answer = flock(file, LOCK_EX)) != 0 && errno == EINTR) // a signal
        continue;
    return answer == 0;
}

// -1 when the time is over or the file cannot be made.
int open_locked(const std::string &path, Clock::time_point end)
{
    for (;;) {
        const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
        if (file < 0)
            return -1;
        struct stat info;
        const bool locked = lock_file(file, end);
        if (locked && fstat(file, &info) == 0 && info.st_nlink > 0)
            return file;
        close(file);
        if (!locked)
            return -1;
        // The holder before us removed this file; others meet at a new one.
    }
}

NamedLock::Shared &shared_by_name(const std::string &name)
{
    [[maybe_unused]] static const bool once = [] {
        around_forks([] { table().mutex.lock(); }, [] { table().mutex.unlock(); }, forget_locks_in_child);
        return true;
    }();
    const std::lock_guard guard(table().mutex);
    NamedLock::Shared &shared = table().locks[name];
    if (shared.objects++ == 0)
        shared.name = name;
    return shared;
}

} // namespace

NamedLock::NamedLock(std::string_view name) : shared_(shared_by_name(file_name(name))) {}

NamedLock::~NamedLock()
{
    const std::lock_guard guard(table().mutex);
    if (--shared_.objects > 0)
        return;
    while (shared_.owner.load() == std::this_thread::get_id())
        unlock();
    table().locks.erase(std::string(shared_.name));
}

bool NamedLock::lock(int milliseconds)
{
    if (shared_.owner.load() == std::this_thread::get_id()) {
        ++shared_.depth;
        return true;
    }
    const std::string folder = meeting_place();
    if (folder.empty())
        return false;
    std::string path = folder + shared_.name;
    const Clock::time_point end =
        milliseconds == FOREVER ? NEVER : Clock::now() + std::chrono::milliseconds(milliseconds);
    if (!lock_mutex(shared_.mutex, end))
        return false;
    const int file = open_locked(path, end);
    if (file < 0) {
        shared_.mutex.unlock();
        return false;
    }
    shared_.file = file;
    shared_.path = std::move(path);
    shared_.depth = 1;
    shared_.owner = std::this_thread::get_id();
    return true;
}

void NamedLock::unlock()
{
    if (shared_.owner.load() != std::this_thread::get_id() || --shared_.depth > 0)
        return;
    shared_.owner = std::thread::id();
    unlink(shared_.path.c_str());
    flock(shared_.file, LOCK_UN); // closing alone is not enough while a program that is being started has a copy
    close(shared_.file);
    shared_.file = -1;
    shared_.mutex.unlock();
}

} // namespace platform
