#include "OCRMGR/reading/early_reading.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <new>
#include <thread>
#include <utility>

#include "CHR/own_characters.h"
#include "Ground/job_worker.h"
#include "Ground/trace.h"
#include "IMG/job_copy.h"
#include "IMG/page_memory.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/reading/page_job.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "chr.h"

namespace {

// A host that finds zones in one thread while another one recognises page after page will soon want these, too. The other may
// be between two pages just now.
class Recognitions {
public:
    void begin()
    {
        const std::lock_guard lock(mutex_);
        thread_ = std::this_thread::get_id();
        ++now_;
    }
    void end()
    {
        std::vector<std::shared_ptr<CImage>> unused; // goes after the lock
        const std::lock_guard lock(mutex_);
        now_ = std::max(now_ - 1, 0); // in a child that was forked meanwhile there is none
        lastEnd_ = std::chrono::steady_clock::now();
        if (now_ == 0 && abandoned_jobs() == 0)
            unused.swap(kept_);
    }
    // Who recognises the same page in another thread may have taken what was begun here, and needs its pixels until the end.
    void keep_meanwhile(std::shared_ptr<CImage> page)
    {
        const std::lock_guard lock(mutex_);
        if (now_ > 0)
            kept_.push_back(std::move(page));
    }
    bool go_on_elsewhere() const
    {
        constexpr std::chrono::milliseconds BETWEEN_PAGES{500};
        const std::lock_guard lock(mutex_);
        return thread_ != std::thread::id() && thread_ != std::this_thread::get_id() &&
               (now_ > 0 || std::chrono::steady_clock::now() - lastEnd_ < BETWEEN_PAGES);
    }

private:
    mutable platform::Mutex mutex_;
    std::thread::id thread_; // of the last one
    int now_ = 0;
    std::vector<std::shared_ptr<CImage>> kept_;
    std::chrono::steady_clock::time_point lastEnd_;
};
platform::PerProcess<Recognitions> recognitions;

} // namespace

// What has begun goes with the last one who knows of it: the page, or a job that was given up.
struct EarlyReading {
    explicit EarlyReading(CImage &page) : copy(copy_for_job(page, PageUse::READS))
    {
        if (!copy)
            throw std::bad_alloc();
        for (int32_t i = 0; i < page.ZoneCount(); ++i)
            zones.push_back(page.Zone(i));
    }
    ~EarlyReading()
    {
        core_module().Forget(copy->Handle());
        recognitions->keep_meanwhile(copy);
    }
    EarlyReading(const EarlyReading &) = delete;
    EarlyReading &operator=(const EarlyReading &) = delete;

    // The black-and-white image depends on them.
    bool has_zones_of(const CImage &page) const
    {
        const auto same = [](const RECT &a, const RECT &b) {
            return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
        };
        for (int32_t i = 0; i < page.ZoneCount() && size_t(i) < zones.size(); ++i)
            if (const tagZONE &now = page.Zone(i), &then = zones[size_t(i)];
                !same(now.rect, then.rect) || now.type != then.type || now.seq != then.seq)
                return false;
        return size_t(page.ZoneCount()) == zones.size();
    }

    static std::shared_ptr<EarlyReading> &of(CImage &page) { return PageMemory::of(page).earlyReading; }

    const std::shared_ptr<CImage> copy;
    std::vector<tagZONE> zones; // of the host
};

namespace {

// As recognition will have them, beside a page that it is at work with.
ZOVERR begin(CImage &copy)
{
    const OwnCharacters own;
    uint32_t filter = 0;
    ChrGetEnachrs(&filter);
    PageJob spare;
    complete_zones(copy, filter ? filter : uint32_t(CHR_ALL), spare);
    spell_module().assign_character_sets(copy);
    return core_module().ReadAhead(copy);
}

JobWorker &worker()
{
    static JobWorker &reading = *new JobWorker; // a call may outlast what exit() destroys
    return reading;
}

} // namespace

PageInRecognition::PageInRecognition(CImage &page) : page_(page)
{
    recognitions->begin();
    const std::shared_ptr<EarlyReading> &early = EarlyReading::of(page);
    if (early && early->has_zones_of(page))
        take_back_twin(page, *early->copy);
}

PageInRecognition::~PageInRecognition()
{
    recognitions->end();
    EarlyReading::of(page_).reset();
}

void read_ahead(CImage &page)
{
    EarlyReading::of(page).reset();
    if (!recognitions->go_on_elsewhere() || !is_loaded(MODULE_CORE) || manager().engineMode == MODE_ASIAN ||
        recognitionSettings.defaultMethod == FM_DEFAULT || trace_is_on())
        return;
    const auto early = std::make_shared<EarlyReading>(page);
    if (worker().run([early] { return begin(*early->copy); }, manager().timeOut) == ZOV_OK)
        EarlyReading::of(page) = early;
}

void stop_reading_ahead() { worker().stop(); }
