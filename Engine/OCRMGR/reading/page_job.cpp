// What engines call: a letter, a report of progress, a word to be checked by the host.
#include "OCRMGR/reading/page_job.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <new>

#include "Ground/job_worker.h"
#include "OCRMGR/manager_state.h"
#include "chr.h"

namespace {

thread_local PageJob *inWork = nullptr;

// From the recognition image, which may be enlarged, to the page. All pixels that hold ink stay in the box.
void scale_down(LETTER &letter, float factor)
{
    const int left = int(letter.left / factor), top = int(letter.top / factor);
    letter.width = static_cast<uint16_t>(std::ceil((letter.left + letter.width) / factor) - left);
    letter.height = static_cast<uint16_t>(std::ceil((letter.top + letter.height) / factor) - top);
    letter.baseline = static_cast<int16_t>(std::lround((letter.top + letter.baseline) / factor) - top);
    letter.left = static_cast<uint16_t>(left);
    letter.top = static_cast<uint16_t>(top);
}

// A letter may touch the edge, or reach a pixel beyond it on a page that was enlarged. Without the last one of a line the next line
// would go on in it.
void cut_at_edge(LETTER &letter, int width, int height)
{
    letter.width = static_cast<uint16_t>(std::min<int>(letter.width, width - letter.left));
    letter.height = static_cast<uint16_t>(std::min<int>(letter.height, height - letter.top));
}

bool is_allowed(const CImage &image, const LETTER &letter)
{
    uint32_t sets = 0;
    return letter.zone >= image.ZoneCount() ||
           (ChrIsChrenabledInSet(letter.code, &sets) == ZOV_OK && (sets & image.Zone(letter.zone).charsetMask));
}

// A text travels in internal codes; the host gets Unicode.
void convert_text(PROGRESSMONITOR &record)
{
    if (!record.text || !record.textLength)
        return;
    uint32_t count = record.textLength / sizeof(char16_t);
    for (uint32_t i = 0; i < count; ++i)
        ChrConv2Unicode(record.text[i], &record.text[i]);
    record.text[count] = 0;
}

} // namespace

PageJob *page_in_work() { return inWork; }

void begin_pass(int32_t fillingMethod)
{
    if (inWork)
        inWork->fillingMethod = fillingMethod;
}

PageScope::PageScope(PageJob &page) : previous_(inWork) { inWork = &page; }
PageScope::~PageScope() { inWork = previous_; }

ZOVERR attach_letters(CImage &image, const std::vector<LETTER> &letters)
{
    if (letters.empty())
        return image.Attach(static_cast<LETTER *>(nullptr), 0) ? ZOV_OK : ZOV_NO_MEMORY;
    size_t bytes = letters.size() * sizeof(LETTER);
    auto *block = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_PLAIN, bytes));
    if (!block)
        return ZovSetError(ZOV_NO_MEMORY, static_cast<int32_t>(bytes), "");
    std::memcpy(block, letters.data(), bytes);
    return image.Attach(block, static_cast<int32_t>(letters.size())) ? ZOV_OK : ZOV_NO_MEMORY;
}

ZOVERR CollectLetters(const LETTER *given)
{
    if (!given)
        return ZOV_NULL_POINTER;
    if (!inWork)
        return ZOV_NOT_INIT;
    LETTER letter = *given;
    const CImage *image = inWork->image;
    if (image) {
        const std::vector<uint16_t> &plugInZones = inWork->plugInZones;
        if (letter.zone < plugInZones.size())
            letter.zone = plugInZones[letter.zone];
        if (inWork->checkCharacters && !is_allowed(*image, letter))
            letter.marks |= LETTER_MARK_OUTSIDE_SET;
        if (plugInZones.empty() && image->GetEnhancementFactor() > 1)
            scale_down(letter, image->GetEnhancementFactor());
        if (letter.left >= image->Width() || letter.top >= image->Height())
            return ZOV_OK;
        cut_at_edge(letter, image->Width(), image->Height());
    }
    try {
        inWork->letters.push_back(letter);
        return ZOV_OK;
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    }
}

ZOVERR CollectLettersU(const LETTER *given)
{
    if (!given)
        return ZOV_NULL_POINTER;
    LETTER letter = *given;
    uint16_t code = 0;
    letter.code = ChrConvFromUnicode(letter.code, &code) == ZOV_OK ? code : uint16_t(CHR_REJECTED);
    return CollectLetters(&letter);
}

ZOVERR OcrProgress(PROGRESSMONITOR *report)
{
    if (!report)
        return ZOV_NULL_POINTER;
    if (LPCALLBACKFN callback = manager().callback) {
        int32_t method = inWork ? inWork->fillingMethod : FM_NONE;
        if (method >= FM_BARCODE && method <= FM_BRAILLE) { // these engines report nothing of use
            report->process = 5;
            report->percent = 99;
        }
        convert_text(*report);
        ZOVERR answer = report_to_host(callback, report);
        if (inWork) {
            inWork->process = report->process;
            inWork->percent = report->percent;
            inWork->stopped |= answer != ZOV_OK;
        }
        if (answer != ZOV_OK)
            return record(answer);
    }
    if (manager().abort.exchange(false))
        return record(ZOV_STOPPED);
    return stop_requested() ? ZOV_STOPPED : record(ZOV_OK);
}

uint32_t OcrmgrCheck(int32_t zone, const char16_t *word, uint32_t *verdict, void *)
{
    if (!inWork || zone < 0 || size_t(zone) >= inWork->checks.size() || !inWork->checks[size_t(zone)].callback)
        return 0;
    const PageJob::Check &check = inWork->checks[size_t(zone)];
    uint32_t answer = 0;
    in_host_thread([&] { answer = check.callback(zone, word, verdict, reinterpret_cast<void *>(check.data)); });
    return answer;
}
