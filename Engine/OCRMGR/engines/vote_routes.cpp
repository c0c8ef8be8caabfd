// The omnifont engine sets the pace: it reports to the host, and a stop of the host reaches the partners through it.
#include "OCRMGR/engines/vote_routes.h"

#include <algorithm>
#include <bit>
#include <chrono>
#include <ctime>
#include <future>
#include <optional>
#include <utility>

#include "Ground/run_beside.h"
#include "Ground/stop_point.h"
#include "Ground/thread_settings.h"
#include "IMG/job_copy.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/engines/zone_roles.h"
#include "OCRMGR/reading/letter_set.h"
#include "OCRMGR/reading/page_job.h"
#include "Vote/voting.h"
#include "imgapi.h"

namespace {

using Letters = std::vector<LETTER>;

constexpr char VOTED_ZONE = 4; // bit of a zone's reserved byte

// Why the partner that works in this thread should end.
thread_local const std::atomic<ZOVERR> *endWanted = nullptr;

// Black runs in the rows of the zones that are read.
uint32_t count_runs(CImage &page)
{
    const BitmapLock lock(&page);
    uint32_t runs = 0;
    for (int32_t i = 0; lock && i < page.ZoneCount(); ++i) {
        if (page.Zone(i).rm == RM_NONE)
            continue;
        const RECT &rect = page.Zone(i).rect;
        const int32_t from = std::max(rect.left, 0) / 8, to = std::min(rect.right + 7, page.Width()) / 8;
        for (int32_t y = std::max(rect.top, 0); y < std::min(rect.bottom, page.Height()); ++y) {
            const uint8_t *const row = page.GetLineAddress(y);
            uint32_t before = 0; // the last pixel
            for (int32_t x = from; x < to; ++x) {
                runs += uint32_t(std::popcount(row[x] & ~(row[x] >> 1 | before << 7)));
                before = row[x] & 1;
            }
        }
    }
    return runs;
}

// Partners tell nobody how far they are.
ZOVERR partner_progress(PROGRESSMONITOR *)
{
    return stop_requested() ? ZOV_STOPPED : endWanted ? endWanted->load() : ZOV_OK;
}

// One partner at work. Ends it when it goes.
class Partner {
public:
    Partner(const char *name, DUMP_KIND kind) : name_(name), kind_(kind) {}
    ~Partner()
    {
        end_ = ZOV_STOPPED;
        reading_.wait();
    }
    Partner(const Partner &) = delete;
    Partner &operator=(const Partner &) = delete;

    // Reads the route's zones of a copy of the recognition image, shown as zones of the engine's own.
    template <class Engine>
    void start(Engine &engine, CImage &binary, int32_t route)
    {
        if (!is_loaded(engine.identity().id) || use_.emplace(engine).code != ZOV_OK)
            return;
        std::shared_ptr<CImage> page = copy_for_job(binary, PageUse::READS);
        if (!page)
            return;
        for (int32_t i = 0; i < page->ZoneCount(); ++i)
            page->Zone(i).rm = page->Zone(i).rm == route ? engine.identity().recognitionModule : int32_t(RM_NONE);
        runs_ = count_runs(*page);
        ZovTrace(TRACE_LINE, "%s runs...", name_);
        hasBegun_ = true;
        reading_ = WorkBeside([this, page, &engine, settings = *ZovGetThreadSettings()] {
            *ZovGetThreadSettings() = settings;
            const auto before = std::exchange(endWanted, &end_);
            engine.hurry(true);
            LetterSet set(letters_);
            try {
                code_ = engine.recognize(page->Handle(), &statistics_, partner_progress, GCollectLettersVote, false);
            } catch (...) {
                code_ = ZOV_FAULT;
            }
            engine.hurry(false);
            endWanted = before;
        });
    }

    bool is_ready() const { return reading_.wait(std::chrono::milliseconds(20)); }

    // A row through a letter crosses one or two strokes, on poor copies up to three. Noise has ink between them, and a partner
    // would take minutes for it. What the core read tells, not the clock: a text must not depend on what else the machine does.
    bool reads_noise(const Letters &core) const
    {
        constexpr uint32_t MOST = 4;
        uint32_t rows = 0;
        for (const LETTER &letter : core)
            rows += letter.height;
        return rows && runs_ / rows >= MOST;
    }

    // It ends, and has no say: how far it came is a matter of chance.
    void finish()
    {
        end_ = ZOV_OCR_STOPPED;
        isEnded_ = true;
    }

    // After its end.
    Letters take(HIMG image)
    {
        if (!hasBegun_)
            return {};
        if (code_ == ZOV_OK && !isEnded_) {
            ZovTrace(TRACE_LINE, "Ok, letters: %d\n", int(letters_.size()));
        } else {
            ZovTrace(TRACE_LINE, "%s recognition error: %x\n", name_, code_);
            letters_.clear();
        }
        DumpCucc(kind_, image, letters_.data(), int32_t(letters_.size()));
        return std::move(letters_);
    }
    const STATISTIC &statistics() const { return statistics_; }

private:
    const char *name_;
    const DUMP_KIND kind_;
    std::optional<ModuleUse> use_;
    std::atomic<ZOVERR> end_{ZOV_OK};
    Letters letters_;
    STATISTIC statistics_{};
    ZOVERR code_ = ZOV_OK;
    bool hasBegun_ = false, isEnded_ = false;
    uint32_t runs_ = 0;
    WorkBeside reading_;
};

// Only plain machine print is voted on.
bool has_route(const CImage &image, int32_t route)
{
    bool found = false;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).rm == route && image.Zone(i).fm < FM_NONE) {
            if (image.Zone(i).fm != FM_OMNIFONT)
                return false;
            found = true;
        }
    return found;
}

ZOVERR read_with_core(CImage &image, int32_t route, STATISTIC &statistics, Letters &letters)
{
    OCore &core = core_module();
    if (!is_loaded(MODULE_CORE))
        return ZOV_OK;
    const ModuleUse use(core);
    if (use.code != ZOV_OK)
        return record(use.code);
    ZoneRoles roles(image);
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        image.Zone(i).rm = image.Zone(i).rm == route ? RM_KEL : RM_NONE;
    LetterSet set(letters);
    ZovTrace(TRACE_LINE, "Corvina runs...");
    core.SetCallbackContext(OcrProgressVote);
    const ZOVERR code = core.Recognize(image.Handle(), &statistics, GCollectLettersVote);
    if (code == ZOV_OK)
        ZovTrace(TRACE_LINE, "Ok, letters: %d\n", int(letters.size()));
    else
        ZovTrace(TRACE_LINE, "Core recognition error: %x\n", code);
    return code;
}

// Of all threads of this process, in milliseconds.
uint32_t processor_time() { return uint32_t(int64_t(std::clock()) * 1000 / CLOCKS_PER_SEC); }

// With a partner that comes to no end. The limits lie far above what any page takes, also on a machine that works for many: a
// letter costs 1 to 2 ms of the processor, up to 13 where print is poor.
class Patience {
public:
    explicit Patience(size_t letters) : most_(LEAST + uint32_t(letters) * LETTER_TIME) {}

    bool is_over()
    {
        const uint32_t used = processor_time(), now = ZovGetTimeMSec();
        if (now - lookedAt_ >= IDLE) {
            waits_ = used - usedThen_ < IDLE / 100;
            lookedAt_ = now;
            usedThen_ = used;
        }
        return waits_ || now - start_ > most_;
    }

private:
    static constexpr uint32_t LEAST = 30000, LETTER_TIME = 50; // milliseconds
    static constexpr uint32_t IDLE = 10000; // the third engine's program works unseen, but not for long

    const uint32_t start_ = ZovGetTimeMSec(), most_;
    uint32_t lookedAt_ = start_, usedThen_ = processor_time();
    bool waits_ = false;
};

// The host may have enough while the last partner still reads.
ZOVERR wait_for(Partner &partner, const Letters &core)
{
    Patience patience(core.size());
    if (partner.reads_noise(core))
        partner.finish();
    while (!partner.is_ready()) {
        if (patience.is_over())
            partner.finish();
        PROGRESSMONITOR last{};
        last.process = 5;
        last.percent = 99;
        if (ZOVERR code = OcrProgressVote(&last))
            return code;
    }
    return ZOV_OK;
}

CImage &recognition_image(CImage &image)
{
    HIMG binary = nullptr;
    CImage *found = ImgGetOCRImg(image.Handle(), &binary) == ZOV_OK ? CImage::CheckHandle(binary) : nullptr;
    return found ? *found : image;
}

bool host_has_enough(ZOVERR code)
{
    const PageJob *page = page_in_work();
    return code == ZOV_STOPPED || code == ZOV_ABORTED || code == ZOV_OCR_STOPPED ||
           (code != ZOV_OK && page && page->stopped);
}

ZOVERR deliver(const Letters &letters, ENGINE_LETTER_FN collect)
{
    PageJob *page = page_in_work();
    if (page)
        page->checkCharacters = true;
    ZOVERR code = ZOV_OK;
    for (size_t i = 0; i < letters.size() && code == ZOV_OK; ++i)
        code = collect(&letters[i]);
    if (page)
        page->checkCharacters = false;
    return code;
}

ZOVERR read_and_vote(CImage &image, int32_t route, STATISTIC &statistics, ENGINE_LETTER_FN collect)
{
    if (!has_route(image, route))
        return ZOV_OK;
    const uint32_t start = ZovGetTimeMSec(), before = statistics.recognitionTime;
    CImage &binary = recognition_image(image);
    DumpCucc(DUMP_PAGE, binary.Handle(), nullptr, 0);
    Partner page("Tovan", DUMP_PAGE_ENGINE), third("Glimmrok", DUMP_THIRD_ENGINE);
    page.start(page_module(), binary, route);
    if (route == RM_PLUS3W)
        third.start(third_module(), binary, route);

    Letters core;
    ZOVERR code = read_with_core(image, route, statistics, core);
    if (host_has_enough(code)) {
        deliver(core, collect);
        return code;
    }
    if (code != ZOV_OK)
        core.clear();
    DumpCucc(DUMP_CORE, image.Handle(), core.data(), int32_t(core.size()));
    for (Partner *partner : {&page, &third})
        if ((code = wait_for(*partner, core)) != ZOV_OK)
            return code;
    const Letters shapes = page.take(image.Handle()), others = third.take(image.Handle());
    if (core.empty()) {
        const STATISTIC &read = shapes.empty() ? third.statistics() : page.statistics();
        statistics.letters += read.letters;
        statistics.suspects += read.suspects;
    }
    if (const PageJob *job = page_in_work(); job)
        job->dictionaries.wait(); // the vote must not depend on which came first
    const Letters voted = vote_on_page(image, {&core, &shapes, &others});
    DumpCucc(DUMP_VOTED, image.Handle(), voted.data(), int32_t(voted.size()));
    code = deliver(voted, collect);
    statistics.recognitionTime = before + ZovGetTimeMSec() - start;
    if (voted.empty())
        return record(ZOV_OCR_NO_TEXT);
    return code;
}

// Engines name no language; the vote asks dictionaries.
Letters with_language(const Letters &letters)
{
    const uint32_t language = spelling_language_bits();
    Letters result = letters;
    for (LETTER &letter : result)
        if (!(letter.origin & LETTER_ORIGIN_LANG_MASK << LETTER_ORIGIN_LANG_SHIFT))
            letter.origin |= language;
    return result;
}

// Letters as an engine would have delivered them.
void tidy(Letters &letters)
{
    constexpr uint32_t FOREIGN = ~uint32_t{0}; // origin of a letter that the vote took from a partner
    const uint32_t language = spelling_language_bits();
    bool lineStart = true;
    for (LETTER &letter : letters) {
        if (letter.origin == FOREIGN)
            letter.origin = language;
        letter.origin &= ~uint32_t(LETTER_ORIGIN_DOUBTFUL | LETTER_ORIGIN_CHANGED | LETTER_ORIGIN_WORD);
        if (lineStart)
            letter.spaces = 0;
        lineStart = letter.ends & LETTER_END_LINE;
    }
}

} // namespace

Letters vote_on_page(CImage &image, std::initializer_list<const Letters *> readings)
{
    std::vector<const Letters *> some;
    std::copy_if(readings.begin(), readings.end(), std::back_inserter(some),
                 [](const Letters *one) { return !one->empty(); });
    if (some.size() < 2)
        return some.empty() ? Letters() : *some.front();
    Letters voted;
    const ZOVERR code =
        voting::vote(recognition_image(image).Handle(), manager().check, with_language(*some[0]),
                     with_language(*some[1]), some.size() > 2 ? with_language(*some[2]) : Letters(), voted);
    if (code == ZOV_FAULT || code == ZOV_NULL_POINTER)
        voter_module().Reload();
    if (code != ZOV_OK || voted.empty()) {
        ZovTrace(TRACE_LINE, "Vote error: %x\n", code);
        return *some.front();
    }
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        image.Zone(i).reserved |= VOTED_ZONE;
    tidy(voted);
    return voted;
}

ZOVERR Vote3WRoute(CImage &image, STATISTIC &statistics, ENGINE_LETTER_FN collect)
{
    ZovTrace(TRACE_LINE, "3WRoute...\n");
    return read_and_vote(image, RM_PLUS3W, statistics, collect);
}

ZOVERR Vote2WRoute(CImage &image, STATISTIC &statistics, ENGINE_LETTER_FN collect)
{
    ZovTrace(TRACE_LINE, "2WRoute...\n");
    return read_and_vote(image, RM_PLUS2W, statistics, collect);
}

ZOVERR OcrProgressVote(PROGRESSMONITOR *report) { return OcrProgress(report); }
