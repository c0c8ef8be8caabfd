// Between the host's image and the reader: zones become jobs, read letters become records, and the progress goes back.
#include "recognizer.h"

#include <algorithm>
#include <map>
#include <optional>

#include "around_text/around_text.h"
#include "even_tints.h"
#include "img.h"
#include "imgapi.h"
#include "joined_dots.h"
#include "page.h"
#include "print/letter_records.h"
#include "readers/languages.h"
#include "stamp_words.h"
#include "zovcore.h"

namespace reading {
namespace {

std::vector<ZoneJob> jobs_of(const CImage &image)
{
    std::vector<ZoneJob> jobs;
    std::map<uint32_t, std::string> characters; // by set
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        if (is_passed_over(zone))
            continue;
        const auto [allowed, isNew] = characters.try_emplace(zone.charsetMask);
        if (isNew)
            allowed->second = characters_of(zone.charsetMask);
        const RECT &rect = zone.rect;
        jobs.push_back({i, {rect.left, rect.top, rect.right, rect.bottom}, allowed->second, {}});
        if (const CTable *table = zone.Table())
            for (const CELL_INFO &cell : table->Cells())
                jobs.back().cells.push_back({{rect.left + cell.rect.left, rect.top + cell.rect.top,
                                              rect.left + cell.rect.right, rect.top + cell.rect.bottom},
                                             cell.leftWidth > 0,
                                             cell.topWidth > 0,
                                             cell.rightWidth > 0,
                                             cell.bottomWidth > 0});
    }
    return jobs;
}

// The last per cent is the manager's.
ZOVERR report(ENGINE_PROGRESS_FN progress, uint32_t process, double share)
{
    PROGRESSMONITOR record{};
    record.process = process;
    record.percent = uint32_t(99 * share);
    return progress ? progress(&record) : ZOV_OK;
}

Bitmap bits_of(CImage &binary)
{
    const BitmapLock lock(&binary);
    if (!lock)
        throw std::bad_alloc();
    return Bitmap(binary.Width(), binary.Height(), binary.GetLineAddress(0),
                  binary.Height() > 1 ? binary.GetLineAddress(1) - binary.GetLineAddress(0) : 0);
}

// The shades of a page while it is read: its own pixels where it is grey, as most are.
class GreyPage {
public:
    GreyPage(CImage &page, const CImage &binary)
        : even_(binary.GetBinmode() & BINMODE_EVEN_TINTS ? without_overprint(&page) : nullptr)
    {
        if (page.BitsPerPixel() < 8)
            return;
        CImage *grey = even_ ? even_.get() : &page;
        if (grey->BitsPerPixel() > 8 || grey->IsPalette()) {
            if (!converted_.ConvertImageArea(&page, 8, nullptr))
                return;
            grey = &converted_;
        }
        lock_.emplace(grey);
        if (!*lock_)
            return;
        const uint8_t *first = grey->GetLineAddress(0);
        shades_ = Shades(grey->Width(), grey->Height(), first, grey->Height() > 1 ? grey->GetLineAddress(1) - first : 0,
                         float(binary.Width()) / float(grey->Width()));
    }
    const Shades &shades() const { return shades_; }

private:
    const std::shared_ptr<CImage> even_;
    CImage converted_;
    std::optional<BitmapLock> lock_;
    Shades shades_;
};

// A page as its zones, its pixels and the settings are now. Shades lie where the image has them.
class SeenPage {
public:
    SeenPage(HIMG handle, ReadingMode mode, const Manner &manner) : handle_(handle)
    {
        HIMG binary = nullptr;
        if ((code = ImgGetOCRImg(handle, &binary)) != ZOV_OK)
            return;
        CImage *image = CImage::CheckHandle(binary);
        if (!image) {
            code = ZOV_IMG_HANDLE;
            return;
        }
        mode.resolution = image->YRes();
        if (manner.greys && !(image->GetBinmode() & (BINMODE_JOINED_DOTS | BINMODE_PATTERN_LEFT_OUT)))
            grey_ = std::make_unique<GreyPage>(*CImage::CheckHandle(handle), *image);
        page = {bits_of(*image), grey_ ? grey_->shades() : Shades(), jobs_of(*image), std::move(mode)};
        clear_inner_pictures(page.bits, *image, page.jobs);
        CImage &source = *CImage::CheckHandle(handle);
        if (image->GetBinmode() & BINMODE_EVEN_TINTS)
            stamps = stamp_zones_of(source);
        enlarged = float(image->Width()) / float(source.Width());
        for (const StampZone &stamp : stamps)
            std::erase_if(page.jobs, [&](const ZoneJob &job) { return stamp.alone && job.index == stamp.index; });
    }
    HIMG handle() const { return handle_; }

    ZOVERR code = ZOV_OK;
    PageToRead page;
    std::vector<StampZone> stamps; // whose words are read apart
    float enlarged = 1;            // the page, before it is read

private:
    HIMG handle_;
    std::unique_ptr<GreyPage> grey_;
};

ZOVERR no_data(const std::string &languages)
{
    const std::string text = "No data for " + (languages.empty() ? "this language" : languages);
    return ZovSetError(ZOV_MODULE_NOT_FOUND, 0, text.c_str());
}

} // namespace

struct Recognizer::EarlyPage {
    EarlyPage(SeenPage &&page, std::shared_ptr<ReaderPool> readers)
        : seen(std::move(page)), reading(std::move(seen.page), std::move(readers), true, [](double) { return true; })
    {
    }
    SeenPage seen;
    PageReading reading;
};

Recognizer::Recognizer(int threads, const Manner &manner, MakeReader make)
    : threads_(threads), manner_(manner), make_(std::move(make))
{
    readers();
}

Recognizer::~Recognizer() { stop(); }

void Recognizer::stop()
{
    std::shared_ptr<ReaderPool> last; // both go after the lock
    std::vector<std::shared_ptr<EarlyPage>> pages;
    const std::lock_guard lock(mutex_);
    last.swap(*readers_);
    pages.swap(*early_);
}

std::shared_ptr<ReaderPool> Recognizer::readers()
{
    std::lock_guard lock(mutex_);
    if (!*readers_)
        *readers_ = std::make_shared<ReaderPool>(threads_, models_.empty() ? "eng" : models_, manner_, make_);
    return *readers_;
}

void Recognizer::set_languages(const uint32_t *languages)
{
    std::lock_guard lock(mutex_);
    models_ = model_names(languages);
    missing_ = missing_languages(languages);
}

ZOVERR Recognizer::mode_of_now(ReadingMode &mode)
{
    std::string missing;
    {
        const std::lock_guard lock(mutex_);
        mode.languages = models_;
        missing = missing_;
    }
    // A page of one language would be read as one of another.
    return mode.languages.empty() || !missing.empty() ? no_data(missing) : ZOV_OK;
}

ZOVERR Recognizer::read_ahead(HIMG handle, bool others)
{
    ReadingMode mode;
    mode.others = others;
    if (const ZOVERR code = mode_of_now(mode))
        return code;
    SeenPage seen(handle, mode, manner_);
    if (seen.code != ZOV_OK)
        return seen.code;
    auto early = std::make_shared<EarlyPage>(std::move(seen), readers());
    const std::lock_guard lock(mutex_);
    early_->push_back(std::move(early));
    return ZOV_OK;
}

template <class Fits>
std::shared_ptr<Recognizer::EarlyPage> Recognizer::take_early(Fits fits)
{
    const std::lock_guard lock(mutex_);
    const auto found = std::find_if(early_->begin(), early_->end(), [&](const auto &page) { return fits(*page); });
    if (found == early_->end())
        return nullptr;
    std::shared_ptr<EarlyPage> page = std::move(*found);
    early_->erase(found);
    return page;
}

void Recognizer::forget(HIMG handle)
{
    take_early([&](const EarlyPage &page) { return page.seen.handle() == handle; });
}

ZOVERR Recognizer::recognize(HIMG handle, uint32_t *counts, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                             bool others, bool hasty)
{
    ReadingMode mode;
    mode.others = others;
    mode.hasty = hasty;
    if (const ZOVERR code = mode_of_now(mode))
        return code;
    ZOVERR stopped = report(progress, 4, 0);
    if (stopped)
        return stopped;
    SeenPage seen(handle, mode, manner_);
    if (seen.code != ZOV_OK)
        return seen.code;

    const auto watch = [&](double done) {
        stopped = report(progress, 5, done);
        return stopped == ZOV_OK;
    };
    const int resolution = seen.page.mode.resolution;
    std::vector<ReadZone> zones;
    try {
        if (const auto early = take_early([&](const EarlyPage &page) { return page.reading.page() == seen.page; }))
            zones = early->reading.finish(watch);
        else
            zones = PageReading(std::move(seen.page), readers(), false, watch).finish(watch);
    } catch (const NoModel &) {
        return no_data({});
    }
    for (const StampZone &stamp : seen.stamps)
        if (!stopped)
            add_words(
                stamp, seen.enlarged, mode, readers(), [&](double) { return watch(1); }, zones);
    if (stopped && stopped != ZOV_ABORTED && stopped != ZOV_OCR_STOPPED) // these two keep what was read
        return stopped;
    for (const LETTER &letter : make_letters(zones, resolution, manner_)) {
        if (const ZOVERR code = deliver(&letter))
            return code;
        ++counts[0];
        counts[1] += (letter.doubt & LETTER_DOUBT_MASK) >= LETTER_DOUBT_SUSPECT;
        counts[2] += letter.code == CHR_REJECTED;
    }
    return stopped;
}

} // namespace reading
