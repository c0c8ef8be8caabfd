// A row of image files in one call: loading, zones, letters and result files are stages that work side by side, each on a page of
// its own.
#include <atomic>
#include <chrono>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "Ground/guard.h"
#include "Ground/host_silence.h"
#include "Ground/page_statistics.h"
#include "Ground/thread_settings.h"
#include "Platform/files.h"
#include "Platform/locks.h"
#include "zovapi.h"

namespace {

// While one lives, the thread has the settings of a new one, as the threads of the stages do.
class UsualSettings {
public:
    UsualSettings() { *ZovGetThreadSettings() = default_thread_settings(); }
    ~UsualSettings() { *ZovGetThreadSettings() = hosts_; }
    UsualSettings(const UsualSettings &) = delete;
    UsualSettings &operator=(const UsualSettings &) = delete;

private:
    const ThreadSettingsBlock hosts_ = *ZovGetThreadSettings();
};

// Pages on their way from one stage to the next. An empty place in the end says that no more come.
class Conveyor {
public:
    void put(HIMG page)
    {
        std::lock_guard lock(mutex_);
        pages_.push_back(page);
        changed_.notify_one();
    }
    HIMG take()
    {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [&] { return !pages_.empty(); });
        const HIMG page = pages_.front();
        pages_.pop_front();
        return page;
    }

private:
    platform::Mutex mutex_;
    platform::Condition changed_;
    std::deque<HIMG> pages_;
};

// How many pages may be in memory: a colour page takes some 25 MB.
class Places {
public:
    void take()
    {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [&] { return free_ > 0; });
        --free_;
    }
    void give_back()
    {
        std::lock_guard lock(mutex_);
        ++free_;
        changed_.notify_one();
    }

private:
    platform::Mutex mutex_;
    platform::Condition changed_;
    int free_ = 6;
};

std::vector<std::string> files_like(const std::string &pattern)
{
    constexpr size_t MOST_FILES = 300;
    const std::string folder = pattern.substr(0, pattern.rfind('/') + 1);
    std::vector<std::string> files;
    int32_t search = 0;
    char name[ZOV_FILE_NAME_SIZE];
    ZOVERR code = ZovFindFirst(pattern.c_str(), &search, name);
    const bool found = code == ZOV_OK;
    for (; code == ZOV_OK && files.size() < MOST_FILES; code = ZovFindNext(search, name))
        files.push_back(folder + name);
    if (found)
        ZovFindClose(search);
    return files;
}

HIMG load_first_page(const std::string &file)
{
    HIMG page = nullptr;
    ZovSetImgSource(IMG_SOURCE_FILE);
    if (ZovSetImgFileName(file.c_str()) == ZOV_OK)
        ZovLoadImg(&page);
    return page;
}

// One page is read at a time: waits for its turn. But not for a host that holds up the other recognition in its callback,
// where it may wait for this one.
ZOVERR recognize_in_turn(HIMG page)
{
    constexpr uint32_t MOST_HELD_UP = 2000; // milliseconds
    for (;;) {
        const ZOVERR code = ZovRecognize(page, ".");
        if (code != ZOV_BUSY || recognition_held_up() > MOST_HELD_UP)
            return code;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

// The result files stay in the folder for temporary files. Their names count upwards, in the order of the pages.
void write_result(HIMG page)
{
    constexpr int TRIES = 100; // another process may take a name first
    char name[ZOV_FILE_NAME_SIZE] = "";
    bool made = false;
    for (int i = 0; i < TRIES && !made; ++i) {
        if (ZovGetTmpFileName(nullptr, "UTX", nullptr, name, sizeof name) != ZOV_OK)
            return;
        made = platform::make_file(name, true);
    }
    if (made && ZovWriteRDFile(page, name) != ZOV_OK)
        platform::remove_file(name);
}

// A step that each page takes, ahead of time in a thread of its own. When the system has no thread left, a page takes it when
// it is asked for.
class Stage {
public:
    Stage(std::function<HIMG()> before, std::function<void(HIMG)> step)
        : before_(std::move(before)), step_(std::move(step))
    {
        try {
            thread_ = std::thread([this] {
                const HostSilence silence;
                while (const HIMG page = next())
                    done_.put(page);
                done_.put(nullptr);
            });
        } catch (const std::system_error &) {
        }
    }
    ~Stage()
    {
        if (thread_.joinable())
            thread_.join();
    }

    HIMG take() { return thread_.joinable() ? done_.take() : next(); } // null at the end

private:
    // Every page is handed on, whatever becomes of it.
    HIMG next()
    {
        const HIMG page = before_();
        if (page)
            guarded([&] {
                step_(page);
                return ZOV_OK;
            });
        return page;
    }

    const std::function<HIMG()> before_;
    const std::function<void(HIMG)> step_;
    Conveyor done_;
    std::thread thread_;
};

// Not 0 when the recognition was not to be had.
ZOVERR process_files(const std::string &pattern)
{
    const std::vector<std::string> files = files_like(pattern);
    size_t nextFile = 0;
    std::atomic<ZOVERR> refused{ZOV_OK};
    Places places;
    const UsualSettings settings;
    const HostSilence silence;
    const auto load = [&]() -> HIMG {
        while (nextFile < files.size()) {
            places.take();
            HIMG page = nullptr;
            guarded([&] {
                page = load_first_page(files[nextFile++]);
                return ZOV_OK;
            });
            if (page)
                return page;
            places.give_back();
        }
        return nullptr;
    };
    Stage loaded(load, [](HIMG) {});
    Stage zoned([&] { return loaded.take(); },
                [](HIMG page) {
                    ZovPreprocessImg(page);
                    ZovLocateZones(page, nullptr);
                });
    Stage read([&] { return zoned.take(); },
               [&](HIMG page) {
                   if (refused == ZOV_OK && recognize_in_turn(page) == ZOV_BUSY)
                       refused = ZOV_BUSY;
               });
    while (const HIMG page = read.take()) {
        if (refused == ZOV_OK)
            guarded([&] {
                write_result(page);
                return ZOV_OK;
            });
        ZovFreeImg(page);
        places.give_back();
    }
    return refused;
}

} // namespace

// The stages are silent: a host hears of no pages that it did not ask for one by one.
ZOVERR ZovProcessPagesEx(const char *, void *, void *)
{
    static platform::Mutex one;
    const std::unique_lock runs(one, std::try_to_lock);
    if (!runs)
        return TraceReturn(ZOV_BUSY);
    char pattern[1024] = "";
    ZovGetImgFileName(pattern, sizeof pattern);
    return TraceReturn(guarded([&] { return process_files(pattern); }));
}
