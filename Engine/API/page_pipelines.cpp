// Whole pages in one call: from the thread's image source to a document, and a row of files through four stages that
// work side by side.
#include <algorithm>
#include <array>
#include <atomic>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <fstream>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "API/answers.h"
#include "Ground/guard.h"
#include "Ground/temporary_file.h"
#include "Platform/files.h"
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

class LoadedPage {
public:
    ~LoadedPage()
    {
        if (image_)
            ZovFreeImg(image_);
    }
    LoadedPage() = default;
    LoadedPage(const LoadedPage &) = delete;
    LoadedPage &operator=(const LoadedPage &) = delete;

    ZOVERR load() { return ZovLoadImg(&image_); }
    explicit operator bool() const { return image_; }
    operator HIMG() const { return image_; }

private:
    HIMG image_ = nullptr;
};

ZOVERR find_zones(HIMG page, const char *zones)
{
    return zones ? ZovLoadZones(page, zones) : ZovLocateZones(page, nullptr);
}

// Prepares and reads a page; `resultFile` null starts a new result.
ZOVERR read_page(HIMG page, const char *zones, const char *resultFile)
{
    if (const ZOVERR code = ZovPreprocessImg(page))
        return code;
    if (const ZOVERR code = find_zones(page, zones))
        return code;
    return ZovRecognize(page, resultFile);
}

ZOVERR process_page(const char *document, const char *zones)
{
    {
        LoadedPage page;
        if (const ZOVERR code = page.load(); !page)
            return code;
        const ZOVERR code = read_page(page, zones, nullptr);
        if (code != ZOV_OK && code != ZOV_OCR_STOPPED)
            return code;
    }
    return ZovConvert2Doc(nullptr, document);
}

ZOVERR ask_feeder(bool &more)
{
    int32_t feeder = VSC_FEEDER_EMPTY;
    const ZOVERR code = ZovGetScanADF(&feeder);
    more = feeder == VSC_FEEDER_MORE;
    return code;
}

// Every page of the source goes into the result file. A page that cannot be read ends the work; `done` tells how many
// were read before.
ZOVERR read_pages(const char *resultFile, PROC_CALLBACKFN callback, const char *zones, int &done)
{
    int32_t source = IMG_SOURCE_FILE;
    ZovGetImgSource(&source);
    for (;;) {
        ZOVERR code;
        bool read = false;
        {
            LoadedPage page;
            code = page.load();
            if (page)
                code = read_page(page, zones, resultFile);
            read = page && is_read(code);
        }
        done += read;
        const bool ended = source == IMG_SOURCE_FILE && code == ZOV_IMF_PAGE; // the last page was the one before
        if (!read && !ended)
            return code;
        bool more = source == IMG_SOURCE_FILE && read;
        if (source == IMG_SOURCE_SCANNER)
            if (code = ask_feeder(more); code)
                return code;
        // A host that wants more after the last page has set a new file.
        if (callback ? !callback(more) : !more)
            return ZOV_OK;
    }
}

ZOVERR process_pages(const char *document, PROC_CALLBACKFN callback, const char *zones)
{
    const TemporaryFile result("UT");
    if (result.name().empty())
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, "");
    int done = 0;
    const ZOVERR code = read_pages(result.name().c_str(), callback, zones, done);
    if (!done)
        return code == ZOV_OK ? ZovSetError(ZOV_IMF_PAGE, 0, "") : code;
    if (code == ZOV_OK && std::ifstream(result.name()).peek() == EOF) // blank pages only
        return ZovSetError(ZOV_OCR_NO_TEXT, 0, "");
    const ZOVERR converted = ZovConvert2Doc(result.name().c_str(), document);
    return code ? ZovSetError(code, 0, zones) : converted;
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
    std::mutex mutex_;
    std::condition_variable changed_;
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
    std::mutex mutex_;
    std::condition_variable changed_;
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

// The result files stay in the folder for temporary files.
void write_result(HIMG page)
{
    char folder[4096] = "";
    if (ZovGetTmpPath(folder, sizeof folder) != ZOV_OK)
        return;
    const std::string name = platform::make_new_file(folder + std::string("UTX"), "", true);
    if (!name.empty() && ZovWriteRDFile(page, name.c_str()) != ZOV_OK)
        platform::remove_file(name);
}

void process_files(const std::string &pattern)
{
    const std::vector<std::string> files = files_like(pattern);
    Conveyor loaded, zoned, read;
    Places places;
    // Each stage hands on every page, whatever became of it, and ends with the one before.
    const auto stage = [](Conveyor &from, Conveyor *to, auto work) {
        return std::thread([&from, to, work] {
            while (const HIMG page = from.take()) {
                guarded([&] {
                    work(page);
                    return ZOV_OK;
                });
                if (to)
                    to->put(page);
            }
            if (to)
                to->put(nullptr);
        });
    };
    std::array<std::thread, 4> stages = {std::thread([&] {
                                             for (const std::string &file : files) {
                                                 places.take();
                                                 HIMG page = nullptr;
                                                 guarded([&] {
                                                     page = load_first_page(file);
                                                     return ZOV_OK;
                                                 });
                                                 if (page)
                                                     loaded.put(page);
                                                 else
                                                     places.give_back();
                                             }
                                             loaded.put(nullptr);
                                         }),
                                         stage(loaded, &zoned,
                                               [](HIMG page) {
                                                   ZovPreprocessImg(page);
                                                   ZovLocateZones(page, nullptr);
                                               }),
                                         stage(zoned, &read, [](HIMG page) { ZovRecognize(page, "."); }),
                                         stage(read, nullptr, [&](HIMG page) {
                                             write_result(page);
                                             ZovFreeImg(page);
                                             places.give_back();
                                         })};
    for (std::thread &thread : stages)
        thread.join();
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

ZOVERR ZovProcessPagesEx(const char *, void *, void *)
{
    static std::atomic<bool> runs{false};
    if (runs.exchange(true))
        return TraceReturn(ZOV_BUSY);
    LPCALLBACKFN callback = nullptr;
    ZovGetCallback(&callback);
    ZovSetCBProgMon(nullptr);
    ZovSetImgRotation(IMG_ROTATE_NO);
    char pattern[1024] = "";
    ZovGetImgFileName(pattern, sizeof pattern);
    const ZOVERR code = guarded([&] {
        process_files(pattern);
        return ZOV_OK;
    });
    ZovSetCBProgMon(callback);
    runs = false;
    return TraceReturn(code);
}
