// Whole pages in one call: from the thread's image source to a document, and a row of files through four stages that
// work side by side.
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "API/answers.h"
#include "API/early_pages.h"
#include "Ground/guard.h"
#include "Ground/host_silence.h"
#include "Ground/job_worker.h"
#include "Ground/page_statistics.h"
#include "Ground/temporary_file.h"
#include "Ground/thread_settings.h"
#include "Platform/files.h"
#include "Platform/locks.h"
#include "ocr.h"
#include "scandrv.h"
#include "zovapi.h"

namespace {

constexpr uint32_t FORMS_LEVEL = 3; // output levels from here on belong to the form-template module

// The page was read, though nothing or not everything on it could be.
bool is_read(ZOVERR code)
{
    return code == ZOV_OK || code == ZOV_OCR_NO_TEXT || code == ZOV_OCR_STOPPED || code == ZOV_OCR_NO_ZONES;
}

// A file that was cut short is a failure also when the document has all that could be read.
ZOVERR process_page(const char *document, const char *zones)
{
    ZOVERR damage;
    {
        const ReadyPage page = PageSource(zones).next();
        if (page.code != ZOV_OK)
            return page.code;
        const ZOVERR code = ZovRecognize(page.image, nullptr); // starts a new result
        if (code != ZOV_OK && code != ZOV_OCR_STOPPED)
            return page.damage ? page.damage : code;
        damage = page.damage;
    }
    const ZOVERR code = ZovConvert2Doc(nullptr, document);
    return code ? code : damage;
}

ZOVERR ask_feeder(bool &more)
{
    int32_t feeder = VSC_FEEDER_EMPTY;
    const ZOVERR code = ZovGetScanADF(&feeder);
    more = feeder == VSC_FEEDER_MORE;
    return code;
}

// The page that the thread loads next.
struct NextPage {
    char file[1024] = "";
    int32_t page = 0;
    NextPage()
    {
        ZovGetImgFileName(file, sizeof file);
        ZovGetImgFilePage(&page);
    }
    bool operator==(const NextPage &other) const { return !std::strcmp(file, other.file) && page == other.page; }
};

// Every page of the source goes into the result file. A page that cannot be read ends the work; `done` tells how many
// were read before, and `damage` why something may be missing on them.
ZOVERR read_pages(const char *resultFile, PROC_CALLBACKFN callback, const char *zones, int &done, ZOVERR &damage)
{
    const size_t ahead = callback ? 1 : 3; // more would have to be ready before the host is called
    int32_t source = IMG_SOURCE_FILE;
    ZovGetImgSource(&source);
    PageSource pages(zones);
    for (;;) {
        ZOVERR code;
        bool read = false;
        {
            const ReadyPage page = pages.next();
            code = page.code;
            damage = damage ? damage : page.damage;
            if (code == ZOV_OK) {
                pages.work_ahead(ahead);
                code = ZovRecognize(page.image, resultFile);
                read = is_read(code);
            }
        }
        done += read && code != ZOV_OCR_NO_ZONES;                             // blank ones alone make no document
        const bool ended = source == IMG_SOURCE_FILE && code == ZOV_IMF_PAGE; // the last page was the one before
        if (!read && !ended)
            return code;
        bool more = source == IMG_SOURCE_FILE && read;
        if (source == IMG_SOURCE_SCANNER)
            if (code = ask_feeder(more); code)
                return code;
        if (callback)
            pages.wait();
        const NextPage next;
        if (callback)
            in_host_thread([&] { more = callback(more); });
        if (!more)
            return ZOV_OK;
        if (ended && next == NextPage()) // a host that wants more after the last page has chosen another one
            return ZOV_OK;
    }
}

ZOVERR process_pages(const char *document, PROC_CALLBACKFN callback, const char *zones)
{
    const TemporaryFile result("UT");
    if (result.name().empty())
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, "");
    int done = 0;
    ZOVERR damage = ZOV_OK;
    char file[1024] = "";
    ZovGetImgFileName(file, sizeof file);
    const ZOVERR code = read_pages(result.name().c_str(), callback, zones, done, damage);
    if (!done && !damage)
        return code == ZOV_OK ? ZovSetError(ZOV_OCR_NO_TEXT, 0, "") : code;
    const ZOVERR converted = done ? ZovConvert2Doc(result.name().c_str(), document) : ZOV_OK;
    return code ? ZovSetError(code, 0, zones) : converted ? converted : damage ? ZovSetError(damage, 0, file) : ZOV_OK;
}

// ---- forms ----

struct FormRequest {
    const char *image, *document;
};
using FormEntry = ZOVERR(int32_t, FormRequest *, PROC_CALLBACKFN, HCHK, const char *);

ZOVERR process_forms(const char *document, PROC_CALLBACKFN callback, const char *zones)
{
    char home[4096] = "";
    ZovGetHomePath(home, sizeof home);
    if (!platform::can_access(std::string(home) + "QV" ZOV_MODULE_FORMS, platform::EXISTS))
        return ZOV_NOT_LOADED;
    HDYNMODULE module = nullptr;
    if (const ZOVERR code = ZovLoadInternalModule(ZOV_MODULE_FORMS, &module))
        return code;
    FormEntry *entry = nullptr;
    ZOVERR code = ZovBindEntry(module, "mbt_main", entry);
    if (code == ZOV_OK) {
        int32_t source = 0;
        char name[1024] = "";
        ZovGetImgSource(&source);
        ZovGetImgFileName(name, sizeof name);
        OcrSpellSetupHCHK(0);
        HCHK check = nullptr;
        OcrGetActualHCHK(&check);
        FormRequest request{source == IMG_SOURCE_FILE ? name : nullptr, document};
        code = guarded([&] { return entry(FORMS_LEVEL, &request, callback, check, zones); });
    }
    ZovFreeModule(module);
    return code;
}

// ---- a row of files ----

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

ZOVERR ZovProcessPage(const char *document, const char *zones)
{
    ZovTrace(TRACE_LINE, "ZovProcessPage(LPCSTR = %s, LPCSTR = %s)\n", TraceStr(document), TraceStr(zones));
    if (!document)
        return TraceReturn(ZOV_PARAMETER);
    return TraceReturn(ZovSetError(guarded([&] { return process_page(document, zones); }), 0, ""));
}

ZOVERR ZovProcessPages(const char *document, PROC_CALLBACKFN callback, const char *zones)
{
    ZovTrace(TRACE_LINE, "ZovProcessPages(LPCSTR = %s,PROC_CALLBACKFN * = %p, LPCSTR pTemplate= %p)\n",
             TraceStr(document), reinterpret_cast<void *>(callback), zones);
    if (!document)
        return TraceReturn(ZOV_PARAMETER);
    uint32_t level = 0;
    OcrGetOutputLevel(&level);
    return TraceReturn(guarded([&] {
        return level >= FORMS_LEVEL ? process_forms(document, callback, zones)
                                    : process_pages(document, callback, zones);
    }));
}

// The stages are silent: a host hears of no pages that it did not ask for one by one.
ZOVERR ZovProcessPagesEx(const char *, void *, void *)
{
    static platform::Mutex one;
    const std::unique_lock runs(one, std::try_to_lock);
    if (!runs)
        return TraceReturn(ZOV_BUSY);
    ZovSetImgRotation(IMG_ROTATE_NO);
    char pattern[1024] = "";
    ZovGetImgFileName(pattern, sizeof pattern);
    return TraceReturn(guarded([&] { return process_files(pattern); }));
}
