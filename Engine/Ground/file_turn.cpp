#include "Ground/file_turn.h"

#include <chrono>
#include <filesystem>
#include <map>
#include <mutex>
#include <thread>

#include "Ground/page_turns.h"
#include "Platform/forks.h"
#include "Platform/locks.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds LONGEST_WAIT{1}; // for a writer that is with the host
constexpr std::chrono::milliseconds STEP{50}, LONGEST_WAIT_FOR_PROCESSES{10000};

struct Writer {
    std::thread::id thread;
    int turns = 0;
    int atHost = 0; // calls of the host within each other
    Clock::time_point since;
};

struct Writers {
    platform::Mutex mutex;
    platform::Condition changed;
    std::map<std::string, Writer> all; // by file

    template <class Change>
    void change_mine(Change change)
    {
        const std::lock_guard lock(mutex);
        for (auto &[file, writer] : all)
            if (writer.thread == std::this_thread::get_id())
                change(writer);
    }
};

Writers &writers()
{
    static auto &only = *new platform::PerProcess<Writers>; // nobody writes in a forked child
    return *only;
}

// The same for all names of a file, also of one that is not there yet.
std::string one_name(const std::string &path)
{
    std::error_code none;
    const std::string name =
        path.empty() || path[0] == '*' ? "" : std::filesystem::weakly_canonical(path, none).string();
    return none || name.empty() ? path : name;
}

} // namespace

FileTurn::FileTurn(const std::string &path, Use use) : file_(one_name(path))
{
    const auto me = std::this_thread::get_id();
    Writers &others = writers();
    const auto take = [&] {
        Writer &writer = others.all[file_];
        taken_ = !writer.turns || (writer.thread == me && !writer.atHost);
        if (taken_) {
            writer.thread = me;
            ++writer.turns;
        }
        return taken_ || (writer.atHost && (writer.thread == me || Clock::now() - writer.since > LONGEST_WAIT));
    };
    if (std::unique_lock lock(others.mutex); !take()) {
        lock.unlock();
        const TurnsGivenBack pages; // the writer may want one that this thread has
        lock.lock();
        while (!take())
            others.changed.wait_for(lock, STEP, [&] { return !others.all.count(file_); });
        lock.unlock();
    }
    if (taken_ && use == ADDS && !keep_processes_out())
        give_back();
}

// Goes on alone where processes have no place to meet.
bool FileTurn::keep_processes_out()
{
    if (file_.empty() || file_[0] == '*')
        return true;
    processes_.emplace("pages for " + file_);
    if (processes_->lock(0))
        return true;
    const TurnsGivenBack pages;
    const auto end = Clock::now() + LONGEST_WAIT_FOR_PROCESSES;
    return processes_->lock(int(LONGEST_WAIT_FOR_PROCESSES.count())) || Clock::now() < end;
}

FileTurn::~FileTurn()
{
    if (taken_)
        give_back();
}

void FileTurn::give_back()
{
    taken_ = false;
    processes_.reset();
    Writers &others = writers();
    const std::lock_guard lock(others.mutex);
    const auto mine = others.all.find(file_);
    if (mine == others.all.end() || --mine->second.turns) // none in a child that was forked meanwhile
        return;
    others.all.erase(mine);
    others.changed.notify_all();
}

FileTurn::AtHost::AtHost()
{
    writers().change_mine([](Writer &writer) {
        if (!writer.atHost++)
            writer.since = Clock::now();
    });
}

FileTurn::AtHost::~AtHost()
{
    writers().change_mine([](Writer &writer) { writer.atHost -= writer.atHost > 0; });
}
