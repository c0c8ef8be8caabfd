// The image that recognition reads.
//
// GetBinImg(image, mode) answers a black-and-white twin of the image, made once for the thread's settings and kept by
// the image until the settings or the pixels change. On a 1-bit page print on shaded boxes is freed of their dots; one that
// needs no cleaning is its own twin. The recognition variant costs more: it is cleaned of specks, and the text zones of a
// grey page are binarised one by one, so that a shaded box gets its own thresholds.

#include "IMG/page/recognition_image.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <numeric>

#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "IMG/page_memory.h"
#include "IMG/pixel_sum.h"
#include "ImgProc/dots/needle_words.h"
#include "ImgProc/page_for_reading.h"
#include "ImgProc/white_print/dark_boxes.h"
#include "Platform/locks.h"
#include "even_tints.h"
#include "imgproc.h"
#include "joined_dots.h"

namespace {

// How a twin was made. The low 16 bits hold binarisation mode, enlargement and brightness or threshold.
constexpr uint32_t DOUBLED = 64, ONE_AND_A_HALF = 128, RECOGNITION = 0x10000, CLEANED = 0x20000;
constexpr uint32_t CLEANED_PAGE = 256; // a 1-bit one, in the bits that hosts see
constexpr uint32_t FAINT = 0x40000;
constexpr uint32_t LOOKED_FOR_DOTS = 0x80000;
constexpr uint32_t THIN_STROKES = 0x100000;
constexpr uint32_t FOUND = FAINT | THIN_STROKES | BINMODE_PATTERN_LEFT_OUT | BINMODE_EVEN_TINTS | LOOKED_FOR_DOTS |
                           BINMODE_JOINED_DOTS; // no settings

constexpr int32_t LOW_RESOLUTION = 150, MIDDLE_RESOLUTION = 200, DESPECKLE_RESOLUTION = 280;

uint32_t enlargement(const CImage &image, int32_t enhancement)
{
    const int32_t resolution = std::max(image.XRes(), image.YRes());
    if (enhancement == IMG_RESENH_YES || (enhancement == IMG_RESENH_AUTO && resolution <= LOW_RESOLUTION))
        return DOUBLED;
    return enhancement == IMG_RESENH_AUTO && resolution <= MIDDLE_RESOLUTION ? ONE_AND_A_HALF : 0;
}

int32_t enlarged(int32_t value, uint32_t key)
{
    return key & DOUBLED ? 2 * value : key & ONE_AND_A_HALF ? value + value / 2 : value;
}

// On coarser pages, dots and thin strokes are as small as specks. Dust goes there, too: it is told by where it lies.
bool wants_despeckling(CImage &image, const ThreadSettingsBlock &settings)
{
    const auto isFine = [](SIZE resolution) { return std::min(resolution.cx, resolution.cy) >= DESPECKLE_RESOLUTION; };
    return settings.despeckle && (isFine(image.Resolution()) || isFine(likely_resolution(image)));
}

uint32_t key_of(CImage &image, const ThreadSettingsBlock &settings, int32_t enhancement)
{
    if (image.BitsPerPixel() == 1)
        return settings.despeckle ? CLEANED | CLEANED_PAGE : 0;
    const uint32_t cleaned = settings.despeckle ? CLEANED : 0;
    const int32_t level = settings.binarization == IMG_CONV_AUTO  ? settings.brightness
                          : settings.binarization == IMG_CONV_SET ? settings.threshold
                                                                  : 0;
    return uint32_t(settings.binarization) | enlargement(image, enhancement) | cleaned |
           uint32_t(std::clamp(level, 0, 255)) << 8;
}

bool despeckle(CImage &image)
{
    CImage *map = nullptr;
    const ZOVERR code = Despeckle(&image, &map);
    delete map;
    return SetImgErrorCode(code);
}

bool is_white(CImage &page)
{
    const BitmapLock lock(&page);
    return lock && std::all_of(lock.bits(), lock.bits() + size_t(page.BytesPerLine()) * size_t(page.Height()),
                               [](uint8_t byte) { return byte == 0; });
}

// Pale print drawn without edges, as on a screen, looks like a tint of the paper in each part of the page. A blank sheet has
// no two shades with nothing between them.
bool has_two_shades(CImage &page)
{
    constexpr int BETWEEN = 8; // levels to either side of the threshold
    constexpr uint64_t FEW = 50;
    uint16_t threshold = 0;
    const RECT all = page.Bounds();
    uint32_t levels[256] = {};
    if (page.BitsPerPixel() < 8 || !ImageCutGlobal(nullptr, &page, &threshold, nullptr) ||
        !ImageHistogram(&page, &all, levels))
        return false;
    const auto count = [&](int from, int to) {
        return std::accumulate(levels + std::max(from, 0), levels + std::min(to, 256), uint64_t{0});
    };
    const uint64_t dark = count(0, threshold);
    return FEW * count(threshold - BETWEEN, threshold + BETWEEN) < dark && dark < count(threshold, 256);
}

// The zones of some filling methods, as they were on the page.
class KeptZones {
public:
    KeptZones(CImage &page, std::initializer_list<int32_t> fillingMethods) : page_(page)
    {
        for (int32_t i = 0; i < page.ZoneCount(); ++i) {
            const CZone &zone = page.Zone(i);
            if (std::find(fillingMethods.begin(), fillingMethods.end(), zone.fm) == fillingMethods.end())
                continue;
            zones_.push_back({zone.rect, std::make_unique<CImage>()});
            check(zones_.back().second->GetImageArea(&page, &zone.rect, nullptr, IMG_STRETCH_DELETE));
        }
    }
    void put_back() const
    {
        for (const auto &[rect, zone] : zones_) {
            const RECT all = zone->Bounds();
            check(page_.CopyRect(&rect, zone.get(), &all, IMG_STRETCH_DELETE));
        }
    }

private:
    CImage &page_;
    std::vector<std::pair<RECT, std::unique_ptr<CImage>>> zones_;
};

// Boxes first, as the layout saw them: a panel with several zones, a table's head, a bar between two paragraphs. What is
// left are single zones. The squares of codes look like boxes with white print, and so do answer fields that are filled in or
// crossed.
void turn_light_print(CImage &bin, CImage &source, int32_t enhancement, const DarkBoxes *known)
{
    guarded([&] {
        const KeptZones codes(bin, {FM_BARCODE, FM_BARCODE2D}), marks(bin, {FM_OMR});
        if (known)
            known->turn(&bin);
        else
            dark_boxes_of(&bin, &source, enhancement)->turn(&bin);
        codes.put_back();
        ImageAutoInvertZones(bin.Handle());
        marks.put_back();
        return ZOV_OK;
    });
}

} // namespace

// Works on the cache of one image.
struct BinCache {
    CImage &image;
    const ThreadSettingsBlock &settings;
    mutable uint64_t ownSum = 0; // once it was asked for

    uint64_t sum_of_pixels() const { return ownSum ? ownSum : ownSum = pixel_sum(image); }

    bool locked() const { return image.bin_ && image.bin_->GetLockCounter() > 0; }
    bool holds(uint32_t key) const { return image.bin_ && (image.bin_->binKey_ & ~FOUND) == key; }
    void forget_old_pixels() const;
    void remember_pixels() const;

    CImage *with_zones() const
    {
        image.bin_->CopyZones(&image, image.factor_);
        return image.bin_;
    }

    CImage *keep(CImage *bin, uint32_t key) const
    {
        if (!bin->sourceSum_)
            bin->sourceSum_ = sum_of_pixels();
        if (image.bin_ != bin)
            delete image.bin_; // clears the pointer itself
        image.keepBin(bin, 0, key);
        return bin;
    }

    std::unique_ptr<CImage> new_image(int32_t registered) const
    {
        std::unique_ptr<CImage> made(image.ImageConstructor(registered));
        if (!made)
            SetImgErrorCode(ZOV_NO_MEMORY);
        return made;
    }

    // The plain twins of the pages that were cleaned for recognition last: whoever writes a page's document looks for lines in
    // that one again, and to make it takes as long as to read some lines of text. Meanwhile the next two may be in work.
    struct LastPlain {
        platform::Mutex mutex;
        std::array<std::unique_ptr<CImage>, 3> twins;
    };
    static LastPlain &last_plain()
    {
        static LastPlain &last = *new LastPlain; // threads may still work when the process ends
        return last;
    }
    static std::unique_ptr<CImage> copy(CImage &twin, std::unique_ptr<CImage> to);
    void remember(CImage &plain) const;
    template <class Fits>
    std::unique_ptr<CImage> made_before(uint64_t pixels, Fits fits) const;

    bool convert(CImage &source, CImage &made, int32_t enhancement, PageLook &look) const;
    bool join_evenly(CImage &source, CImage &made, int32_t enhancement) const;
    bool clean(CImage &made) const;
    CImage *plain(int32_t enhancement, bool joinsDots = true) const;
    CImage *recognition() const;
};

// A host that keeps the twin locked, or has attached one of its own, goes on with it.
void BinCache::forget_old_pixels() const
{
    CImage *const bin = image.bin_;
    if (bin && bin->sourceSum_ && !locked() && bin->sourceSum_ != sum_of_pixels())
        image.AttachBin(nullptr, 0, 0);
}

void BinCache::remember_pixels() const
{
    if (image.bin_->sourceSum_)
        image.bin_->sourceSum_ = sum_of_pixels();
}

// How large dots and specks can be follows from the size of the print, whatever figure the file has.
bool BinCache::clean(CImage &made) const
{
    struct InScale {
        explicit InScale(CImage &page) : page_(page), own_(page.Resolution()) { set(likely_resolution(page)); }
        ~InScale() { set(own_); }
        void set(SIZE resolution) { page_.xres_ = resolution.cx, page_.yres_ = resolution.cy; }
        CImage &page_;
        const SIZE own_;
    };
    const bool bilevel = image.BitsPerPixel() == 1, despeckles = bilevel && wants_despeckling(image, settings);
    const InScale inScale(made);
    return (!bilevel || SetImgErrorCode(ClearScreens(&made))) && SetImgErrorCode(ClearDust(&made)) &&
           (!despeckles || despeckle(made));
}

std::unique_ptr<CImage> BinCache::copy(CImage &twin, std::unique_ptr<CImage> to)
{
    if (!to || !to->GetImageArea(&twin, nullptr, nullptr, IMG_STRETCH_DELETE))
        return nullptr;
    to->binKey_ = twin.binKey_;
    to->sourceSum_ = twin.sourceSum_;
    return to;
}

void BinCache::remember(CImage &plain) const
{
    std::unique_ptr<CImage> same =
        copy(plain, std::unique_ptr<CImage>(new (std::nothrow) CImage)); // of no class of the host, who may go
    LastPlain &last = last_plain();
    const std::lock_guard lock(last.mutex);
    std::rotate(last.twins.begin(), last.twins.end() - 1, last.twins.end());
    last.twins.front().swap(same); // the oldest goes
}

template <class Fits>
std::unique_ptr<CImage> BinCache::made_before(uint64_t pixels, Fits fits) const
{
    LastPlain &last = last_plain();
    const std::lock_guard lock(last.mutex);
    for (const std::unique_ptr<CImage> &twin : last.twins)
        if (twin && twin->sourceSum_ == pixels && fits(*twin) &&
            twin->XRes() == enlarged(image.XRes(), twin->binKey_) &&
            twin->YRes() == enlarged(image.YRes(), twin->binKey_))
            return copy(*twin, new_image(0));
    return nullptr;
}

CImage *BinCache::plain(int32_t enhancement, bool joinsDots) const
{
    if (locked())
        return with_zones();
    const uint32_t key = key_of(image, settings, enhancement);
    const auto fits = [&](const CImage &bin) {
        return (bin.binKey_ & ~FOUND) == key &&
               (joinsDots ? bin.binKey_ & LOOKED_FOR_DOTS : !(bin.binKey_ & BINMODE_JOINED_DOTS));
    };
    if (image.bin_ && fits(*image.bin_))
        return with_zones();

    const bool bilevel = image.BitsPerPixel() == 1;
    uint64_t &withoutNeedles = PageMemory::of(image).sumWithoutNeedlePrint;
    if (bilevel && key == 0 && (!joinsDots || withoutNeedles == sum_of_pixels()))
        return &image;
    if (!bilevel && settings.binarization != IMG_CONV_AUTO && settings.binarization != IMG_CONV_SET &&
        settings.binarization != IMG_CONV_GLOBAL) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    const uint64_t sum = sum_of_pixels();
    if (image.bin_ && image.bin_->binKey_ & (DOUBLED | ONE_AND_A_HALF) && !(image.bin_->binKey_ & RECOGNITION))
        remember(*image.bin_); // a coarse page is read enlarged, and laid out as it is in between
    if (std::unique_ptr<CImage> again = made_before(sum, fits)) {
        const uint32_t how = again->binKey_;
        return keep(again.release(), how);
    }
    std::unique_ptr<CImage> made = new_image(0);
    if (!made)
        return nullptr;
    made->sourceSum_ = sum;
    PageLook look;
    const bool hasThresholds = !bilevel && settings.binarization == IMG_CONV_AUTO;
    std::shared_ptr<CImage> even = hasThresholds ? with_open_dots(&image) : nullptr;
    const auto build = [&] {
        if (report_again() != ZOV_OK) // each of these takes long on a large page
            return SetImgErrorCode(ZOV_STOPPED) != 0;
        return bilevel ? made->GetImageArea(&image, nullptr, nullptr, IMG_STRETCH_DELETE) != 0
                       : convert(even ? *even : image, *made, enhancement, look);
    };
    if (!build())
        return nullptr;
    if (hasThresholds && joinsDots && may_show_needle_print(made.get())) {
        even = without_overprint(&image);
        if (even && !build())
            return nullptr;
    }
    if (report_again() != ZOV_OK &&
        !SetImgErrorCode(ZOV_STOPPED)) // what a stop left out would be missed on the same page
        return nullptr;
    bool joined = false;
    if ((joinsDots && bilevel && !SetImgErrorCode(JoinDotsOfWords(made.get()))) ||
        (joinsDots && !SetImgErrorCode(JoinDots(made.get(), joined))) ||
        (joined && !bilevel && !join_evenly(even ? *even : image, *made, enhancement)) ||
        (key & CLEANED && !joined && !clean(*made)))
        return nullptr;
    if (bilevel && key == 0 && pixel_sum(*made) == sum) {
        withoutNeedles = sum;
        return &image;
    }
    return keep(made.release(), key | (look.faint ? FAINT : 0) | (look.thinStrokes ? THIN_STROKES : 0) |
                                    (look.patterned ? BINMODE_PATTERN_LEFT_OUT : 0) | (even ? BINMODE_EVEN_TINTS : 0) |
                                    (joinsDots ? LOOKED_FOR_DOTS : 0) | (joined ? BINMODE_JOINED_DOTS : 0));
}

// The first lines are cut before the page's shades are known. Of letters they lose a little, of single dots half.
bool BinCache::join_evenly(CImage &source, CImage &made, int32_t enhancement) const
{
    if (settings.binarization != IMG_CONV_AUTO)
        return true;
    const std::unique_ptr<CImage> even = new_image(0);
    bool joined = false;
    if (!even ||
        !SetImgErrorCode(ImgConvert2BW(&source, IMG_CONV_AUTO_HINT, uint16_t(settings.brightness),
                                       uint16_t(settings.threshold), enhancement, even.get())) ||
        !SetImgErrorCode(JoinDots(even.get(), joined)))
        return false;
    return !joined || made.GetImageArea(even.get(), nullptr, nullptr, IMG_STRETCH_DELETE);
}

bool BinCache::convert(CImage &source, CImage &made, int32_t enhancement, PageLook &look) const
{
    const uint16_t brightness = uint16_t(settings.brightness), threshold = uint16_t(settings.threshold);
    if (settings.binarization != IMG_CONV_AUTO)
        return SetImgErrorCode(
            ImgConvert2BW(&source, settings.binarization, brightness, threshold, enhancement, &made));
    const bool isTinted = &source != &image && is_tinted_by_dots(&image);
    if (!SetImgErrorCode(convert_and_judge(&source, brightness, enhancement, &made, look, isTinted)))
        return false;
    return look.patterned || !is_white(made) || !has_two_shades(source) ||
           SetImgErrorCode(ImgConvert2BW(&source, IMG_CONV_AUTO_HINT, brightness, threshold, enhancement, &made));
}

CImage *BinCache::recognition() const
{
    if (locked())
        return with_zones();
    const uint32_t key = key_of(image, settings, settings.resolutionEnhancement) | RECOGNITION;
    if (holds(key))
        return with_zones();

    CImage *bin = plain(settings.resolutionEnhancement);
    if (!bin)
        return nullptr;
    std::unique_ptr<CImage> copy;
    uint32_t found = bin->binKey_ & FOUND;
    const std::shared_ptr<CImage> even = found & BINMODE_EVEN_TINTS ? without_overprint(&image) : nullptr;
    CImage &source = even ? *even : image;
    // Those of the layout, which sees this image: bolder letters under a rule would look like a box. An enlarged one it never
    // saw, and that is searched once its zones are cut.
    std::shared_ptr<const DarkBoxes> darkBoxes;
    if (settings.invert == IMG_INVERT_AUTO && bin->Width() == image.Width())
        guarded([&] {
            darkBoxes = dark_boxes_as_laid_out(bin, &source, settings.resolutionEnhancement);
            return ZOV_OK;
        });
    if (bin == &image) { // without needle print
        copy = new_image(0);
        if (!copy || !copy->GetImageArea(&image, nullptr, nullptr, IMG_STRETCH_DELETE))
            return nullptr;
        bin = copy.get();
        found = 0;
    } else
        remember(*bin);
    const bool joined = found & BINMODE_JOINED_DOTS; // no stroke is a speck then
    if (!joined && ((wants_despeckling(image, settings) && !despeckle(*bin)) ||
                    (image.BitsPerPixel() == 1 && !SetImgErrorCode(ThickenThinStrokes(bin))))) {
        if (!copy)
            image.AttachBin(nullptr, 0, 0); // half cleaned
        return nullptr;
    }
    copy.release();
    keep(bin, key | found);

    const bool inchHigh = image.Width() >= image.XRes() && image.Height() >= image.YRes();
    if (image.BitsPerPixel() >= 8 && inchHigh && settings.binarization == IMG_CONV_AUTO && !joined &&
        !(found & BINMODE_PATTERN_LEFT_OUT))
        binarize_zones(*bin, source, found & THIN_STROKES ? NEAR_PAPER : uint16_t(settings.brightness),
                       settings.resolutionEnhancement, found & FAINT ? Paper::FAINT_PRINT : Paper::PLAIN,
                       even ? stamps_over_print(&image) : nullptr);
    if (!even && join_needle_zones(*bin, source, uint16_t(settings.brightness), settings.resolutionEnhancement))
        bin->binKey_ |= BINMODE_JOINED_DOTS;
    if (settings.invert == IMG_INVERT_AUTO)
        turn_light_print(*bin, source, settings.resolutionEnhancement, darkBoxes.get());
    return bin;
}

void keep_twin(CImage &image)
{
    if (image.GetBin())
        BinCache{image, *ZovGetThreadSettings()}.remember_pixels();
}

CImage *GetBinImg(CImage *image, int32_t mode)
{
    CImage *bin = nullptr;
    if (need(image))
        return nullptr;
    flat([&]() -> ZOVERR {
        if (image->BitsPerPixel() == 1 && (image->GetGray() || image->GetBinmode() == BINMODE_OWN)) {
            bin = image;
            return ZOV_OK;
        }
        const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
        const BinCache cache{*image, settings};
        cache.forget_old_pixels();
        if (cache.holds(BINMODE_KEEP))
            bin = cache.with_zones();
        else if (mode == BIN_ENHANCED)
            bin = cache.plain(settings.resolutionEnhancement);
        else if (mode == BIN_RECOGNITION)
            bin = cache.recognition();
        else if (mode == BIN_OPEN_DOTS)
            bin = cache.plain(settings.resolutionEnhancement, false);
        else if (mode != BIN_PLAIN && image->GetBin())
            bin = cache.with_zones();
        else
            bin = cache.plain(IMG_RESENH_NO);
        return ZOV_OK;
    });
    return bin;
}

// ---- through handles ----

namespace {

ZOVERR hand_out_image(CImage *image, HIMG *out)
{
    if (!image)
        return failure();
    *out = image->Handle();
    return ZOV_OK;
}

} // namespace

ZOVERR ImgGetBinImg(HIMG handle, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    *out = nullptr;
    return with_image(handle, PageUse::READS,
                      [&](CImage &image) { return hand_out_image(GetBinImg(&image, BIN_ENHANCED), out); });
}

ZOVERR ImgGetOCRImg(HIMG handle, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    *out = nullptr;
    return with_image(handle, PageUse::READS,
                      [&](CImage &image) { return hand_out_image(GetBinImg(&image, BIN_RECOGNITION), out); });
}

ZOVERR ImgGetGrayImg(HIMG handle, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        CImage *gray = image.BitsPerPixel() == 1 ? image.GetGray() : &image;
        *out = gray ? gray->Handle() : nullptr;
        return ZOV_OK;
    });
}
