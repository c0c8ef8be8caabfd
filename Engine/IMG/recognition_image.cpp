// The image that recognition reads.
//
// GetBinImg(image, mode) answers a black-and-white twin of the image, made once for the thread's settings and kept by
// the image. On a 1-bit page print on shaded boxes is freed of their dots; one that needs no cleaning is its own twin. The
// recognition variant costs more: it is cleaned of specks, and the text zones of a grey page are binarised one by one, so
// that a shaded box gets its own thresholds.

#include "IMG/recognition_image.h"

#include <algorithm>

#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/likely_resolution.h"
#include "ImgProc/black_white/dark_boxes.h"
#include "ImgProc/black_white/screens.h"
#include "ImgProc/cleaning/dust.h"
#include "imgproc.h"

namespace {

// How a twin was made. The low 16 bits hold binarisation mode, enlargement and brightness or threshold.
constexpr uint32_t DOUBLED = 64, ONE_AND_A_HALF = 128, RECOGNITION = 0x10000, CLEANED = 0x20000;

constexpr int32_t LOW_RESOLUTION = 150, MIDDLE_RESOLUTION = 200, DESPECKLE_RESOLUTION = 280;

uint32_t enlargement(const CImage &image, int32_t enhancement)
{
    const int32_t resolution = std::max(image.XRes(), image.YRes());
    if (enhancement == IMG_RESENH_YES || (enhancement == IMG_RESENH_AUTO && resolution <= LOW_RESOLUTION))
        return DOUBLED;
    return enhancement == IMG_RESENH_AUTO && resolution <= MIDDLE_RESOLUTION ? ONE_AND_A_HALF : 0;
}

// On coarser pages, dots and thin strokes are as small as specks.
bool wants_despeckling(CImage &image, const ThreadSettingsBlock &settings)
{
    const auto isFine = [](SIZE resolution) { return std::min(resolution.cx, resolution.cy) >= DESPECKLE_RESOLUTION; };
    return settings.despeckle && (isFine(image.Resolution()) || isFine(likely_resolution(image)));
}

uint32_t key_of(CImage &image, const ThreadSettingsBlock &settings, int32_t enhancement)
{
    if (image.BitsPerPixel() == 1)
        return settings.despeckle ? CLEANED : 0;
    const uint32_t cleaned = wants_despeckling(image, settings) ? CLEANED : 0;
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

// Whole zones, and boxes inside a zone: a table's head, a bar between two paragraphs.
void turn_light_print(CImage &bin, CImage &source, int32_t enhancement)
{
    ImageAutoInvertZones(bin.Handle());
    guarded([&] {
        DarkBoxes(&bin, &source, enhancement).turn(&bin);
        return ZOV_OK;
    });
}

} // namespace

// Works on the cache of one image.
struct BinCache {
    CImage &image;
    const ThreadSettingsBlock &settings;

    bool locked() const { return image.bin_ && image.bin_->GetLockCounter() > 0; }
    bool holds(uint32_t key) const { return image.bin_ && image.bin_->binKey_ == key; }

    CImage *with_zones() const
    {
        if (!locked())
            image.bin_->CopyZones(&image, image.factor_);
        return image.bin_;
    }

    CImage *keep(CImage *bin, uint32_t key) const
    {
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

    bool clean(CImage &made) const;
    CImage *plain(int32_t enhancement) const;
    CImage *recognition() const;
};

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
    const bool bilevel = image.BitsPerPixel() == 1, despeckles = wants_despeckling(image, settings);
    const InScale inScale(made);
    return (!bilevel || SetImgErrorCode(ClearScreens(&made))) &&
           (!despeckles || (SetImgErrorCode(ClearDust(&made)) && (!bilevel || despeckle(made))));
}

CImage *BinCache::plain(int32_t enhancement) const
{
    if (locked())
        return image.bin_;
    const uint32_t key = key_of(image, settings, enhancement);
    if (holds(key))
        return with_zones();

    const bool bilevel = image.BitsPerPixel() == 1;
    if (bilevel && key == 0)
        return &image;
    if (!bilevel && settings.binarization != IMG_CONV_AUTO && settings.binarization != IMG_CONV_SET &&
        settings.binarization != IMG_CONV_GLOBAL) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    std::unique_ptr<CImage> made = new_image(0);
    if (!made)
        return nullptr;
    // The blank top of a page says nothing about its print: without a hint, the first lines of a faint page are lost.
    const int32_t mode = settings.binarization == IMG_CONV_AUTO ? int32_t(IMG_CONV_AUTO_HINT) : settings.binarization;
    const bool built = bilevel ? made->GetImageArea(&image, nullptr, nullptr, IMG_STRETCH_DELETE)
                               : SetImgErrorCode(ImgConvert2BW(&image, mode, uint16_t(settings.brightness),
                                                               uint16_t(settings.threshold), enhancement, made.get()));
    return built && (!(key & CLEANED) || clean(*made)) ? keep(made.release(), key) : nullptr;
}

CImage *BinCache::recognition() const
{
    if (locked())
        return image.bin_;
    const uint32_t key = key_of(image, settings, settings.resolutionEnhancement) | RECOGNITION;
    if (holds(key))
        return with_zones();

    CImage *bin = plain(settings.resolutionEnhancement);
    if (!bin)
        return nullptr;
    std::unique_ptr<CImage> copy;
    if (bin == &image) {
        copy = new_image(0);
        if (!copy || !copy->GetImageArea(&image, nullptr, nullptr, IMG_STRETCH_DELETE))
            return nullptr;
        bin = copy.get();
    }
    if (wants_despeckling(image, settings) && !despeckle(*bin)) {
        if (!copy)
            image.AttachBin(nullptr, 0, 0); // half cleaned
        return nullptr;
    }
    copy.release();
    keep(bin, key);

    const bool inchHigh = image.Width() >= image.XRes() && image.Height() >= image.YRes();
    if (image.BitsPerPixel() >= 8 && inchHigh && settings.binarization == IMG_CONV_AUTO)
        binarize_zones(*bin, image, uint16_t(settings.brightness), settings.resolutionEnhancement);
    if (settings.invert == IMG_INVERT_AUTO)
        turn_light_print(*bin, image, settings.resolutionEnhancement);
    return bin;
}

CImage *GetBinImg(CImage *image, int32_t mode)
{
    CImage *bin = nullptr;
    flat([&]() -> ZOVERR {
        if (image->BitsPerPixel() == 1 && (image->GetGray() || image->GetBinmode() == BINMODE_OWN)) {
            bin = image;
            return ZOV_OK;
        }
        const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
        const BinCache cache{*image, settings};
        if (cache.holds(BINMODE_KEEP))
            bin = cache.with_zones();
        else if (mode == BIN_ENHANCED)
            bin = cache.plain(settings.resolutionEnhancement);
        else if (mode == BIN_RECOGNITION)
            bin = cache.recognition();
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
    *out = nullptr;
    return with_image(handle, PageUse::READS,
                      [&](CImage &image) { return hand_out_image(GetBinImg(&image, BIN_ENHANCED), out); });
}

ZOVERR ImgGetOCRImg(HIMG handle, HIMG *out)
{
    *out = nullptr;
    return with_image(handle, PageUse::READS,
                      [&](CImage &image) { return hand_out_image(GetBinImg(&image, BIN_RECOGNITION), out); });
}

ZOVERR ImgGetGrayImg(HIMG handle, HIMG *out)
{
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        CImage *gray = image.BitsPerPixel() == 1 ? image.GetGray() : &image;
        *out = gray ? gray->Handle() : nullptr;
        return ZOV_OK;
    });
}
