#include "API/prepared_pages.h"

#include <cstring>
#include <future>
#include <mutex>
#include <system_error>
#include <type_traits>
#include <utility>

#include "Ground/early_work.h"
#include "Ground/guard.h"
#include "Ground/thread_settings.h"
#include "Ground/trace.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "file_state.h"
#include "ocr.h"

namespace {

// All that decides how a page will look when it is ready.
struct Circumstances {
    ThreadSettingsBlock thread = *ZovGetThreadSettings();
    std::string files, recognition;

    explicit Circumstances(const char *zones) : files(file_state(thread.fileName))
    {
        const IMG_TLS usual;
        thread.image.error = usual.error; // these three are no settings
        thread.image.step = usual.step;
        thread.image.lastPercent = usual.lastPercent;
        if (!files.empty() && zones)
            files += '\n' + file_state(zones);
        char *text = nullptr;
        if (OcrGetSettings(&text) == ZOV_OK)
            recognition = text;
        OcrFreeSettingsBuffer(text);
    }

    // Padding may differ where nothing else does. That costs time and nothing else.
    bool operator==(const Circumstances &other) const
    {
        static_assert(std::is_trivially_copyable_v<ThreadSettingsBlock>);
        return files == other.files && recognition == other.recognition &&
               std::memcmp(&thread, &other.thread, sizeof thread) == 0;
    }

    bool allow_early_work() const
    {
        return thread.source == IMG_SOURCE_FILE && thread.filePage >= 0 && !files.empty() &&
               (!thread.image.callback || thread.image.callback == apicallback) && // others want to be called at once
               !trace_is_on(); // whoever reads it expects one call after the other
    }
};

ZOVERR prepare(HIMG page, const char *zones)
{
    if (const ZOVERR code = ZovPreprocessImg(page))
        return code;
    const ZOVERR code = zones ? ZovLoadZones(page, zones) : ZovLocateZones(page, nullptr);
    return code == ZOV_OCR_NO_ZONES ? ZOV_OK : code; // a blank page has its place in the result
}

// Loading answers success though lines are lost within a page, as every fax loses some. Letters can still be read where no
// more are missing than a fiftieth of an inch.
bool has_lost_text(HIMG page)
{
    int32_t lostLines = 0;
    IMG_INFO info{};
    return own_last_error(lostLines) == ZOV_IMF_LINE && ZovGetImgInfo(page, &info) == ZOV_OK &&
           lostLines > info.yres / 50;
}

void prepare(ReadyPage &page, ZOVERR loaded, const char *zones)
{
    if (loaded == ZOV_OK && has_lost_text(page.image))
        loaded = ZOV_IMF_LINE;
    (page.image ? page.damage : page.code) = loaded;
    if (page.image)
        page.code = guarded([&] { return prepare(page.image, zones); });
}

} // namespace

// One page is loaded at a time.
struct PageSource::Stages {
    platform::Mutex loading;
};

struct PageSource::EarlyPage {
    Circumstances circumstances;
    int32_t filePageBehind = -1; // that loading it moves the thread on to
    std::shared_ptr<EarlyWork> work = std::make_shared<EarlyWork>();
    ReadyPage page;
    const uint32_t forks = platform::forks();
    std::future<void> done;

    explicit EarlyPage(const Circumstances &expected) : circumstances(expected) {}
    ~EarlyPage()
    {
        if (done.valid() && forks != platform::forks()) // the thread is the parent's
            new std::future<void>(std::move(done));
    }

    void make_ready(const char *zones, Stages &stages)
    {
        *ZovGetThreadSettings() = circumstances.thread;
        const EarlyWork::Here here(work);
        const ZOVERR loaded = guarded([&] {
            const std::lock_guard turn(stages.loading);
            return page.image.load();
        });
        filePageBehind = ZovGetThreadSettings()->filePage;
        prepare(page, loaded, zones);
    }
    bool is_for(const Circumstances &now) const
    {
        return forks == platform::forks() && circumstances == now && !work->host_was_asked();
    }
};

PageSource::PageSource(const char *zones) : zones_(zones), stages_(new Stages) {}
PageSource::~PageSource() { give_up(); }

void PageSource::give_up()
{
    for (const auto &page : ahead_)
        page->work->give_up();
    ahead_.clear();
}

void PageSource::wait()
{
    for (const auto &page : ahead_)
        if (page->forks == platform::forks())
            page->done.wait();
}

void PageSource::work_ahead(size_t pages)
{
    if (ahead_.size() >= pages || ZovGetThreadSettings()->filePage < 0)
        return;
    Circumstances expected(zones_);
    if (!expected.allow_early_work())
        return;
    expected.thread.filePage += int32_t(ahead_.size());
    try {
        for (; ahead_.size() < pages; ++expected.thread.filePage) {
            auto page = std::make_unique<EarlyPage>(expected);
            page->done = std::async(std::launch::async, [&page = *page, this] { page.make_ready(zones_, *stages_); });
            ahead_.push_back(std::move(page));
        }
    } catch (const std::system_error &) { // no thread is left: its turn will do
    }
}

ReadyPage PageSource::next()
{
    if (!ahead_.empty()) {
        const std::unique_ptr<EarlyPage> early = std::move(ahead_.front());
        ahead_.pop_front();
        if (early->forks == platform::forks())
            early->done.wait();
        if (early->is_for(Circumstances(zones_))) {
            ZovGetThreadSettings()->filePage = early->filePageBehind;
            if (const ZOVERR stopped = early->work->tell_host())
                return {{}, stopped};
            return std::move(early->page);
        }
        give_up();
    }
    ReadyPage page;
    const ZOVERR loaded = page.image.load();
    prepare(page, loaded, zones_);
    return page;
}
