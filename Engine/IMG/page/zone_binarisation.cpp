// Conversion of images and of single rectangles to black and white or grey.

#include <algorithm>
#include <utility>

#include "Ground/side_by_side.h"
#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "IMG/image_calls.h"
#include "IMG/job_copy.h"
#include "IMG/page/recognition_image.h"
#include "ImgProc/dots/needle_words.h"
#include "ImgProc/page_for_reading.h"
#include "decomp.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int32_t ANY_CLASS = 0x10000; // in a conversion mode: the new image is not registered
constexpr int32_t SMALLEST_ZONE = 10;  // pixels of the source; less gives no threshold of its own

// The rectangle as an image of its own, on the same bits. The source must stay locked.
bool lay_over(CImage &part, const CImage &image, const RECT &rect)
{
    const int32_t depth = image.BitsPerPixel();
    // The part has to start on a byte. With 8 or 24 bits a pixel any left edge does; with one bit
    // it must be a multiple of 8: left 16 passes, left 12 leaves 4 bits over and is refused.
    if (int64_t(depth) * rect.left % 8 != 0)
        return SetImgErrorCode(ZOV_PARAMETER);
    const bool bottomUp = image.GetFormat() & IMG_FORMAT_BOTTOMUP;
    // In a bottom-up image the last row of the rectangle comes first in memory, so the part starts
    // there. It keeps the row length of the whole image, which lets each step to the next line
    // skip what lies beside the rectangle.
    uint8_t *first = image.GetLineAddress(bottomUp ? rect.bottom - 1 : rect.top); // the lowest address
    const tagIMAGE bits = {first + int64_t(depth) * rect.left / 8,
                           width_of(rect),
                           height_of(rect),
                           image.BytesPerLine(),
                           image.XRes(),
                           image.YRes(),
                           image.BitsPerPixel()};
    if (!part.Attach(bits))
        return false;
    part.SetFormat(image.GetFormat());
    return depth != 8 || part.SetPalette(image.GetPaletteAddress());
}

// As the page was cut: black all around, and more than half of it.
bool has_white_print(CImage &bin, const RECT &zone)
{
    if (!Contains(bin.Bounds(), zone))
        return false;
    const LockedPixels pixels(&bin);
    // For a zone of 100 by 20 this asks for more than 1000 black pixels, and for a count along the
    // sides above 120, half the way around.
    return 2 * black_pixels(pixels, zone) > RectArea(&zone) && black_sides(pixels, zone) > Width(zone) + Height(zone);
}

// Nothing but specks.
bool is_blank(CImage &part)
{
    const LockedPixels pixels(&part);
    // Less than one black pixel in a thousand: a part of 200 by 50 is blank with 9 of them and is
    // not with 10.
    return 1000 * black_pixels(pixels, part.Bounds()) < Area(part.Bounds());
}

// A new image of the class of another.
ZOVERR same_class(const CImage &image, int32_t registered, std::unique_ptr<CImage> &made)
{
    // The answer is a code, so callers read anything but zero as failure, the other way round from
    // the calls here that answer true when all went well.
    made.reset(image.ImageConstructor(registered));
    return made ? ZOV_OK : RetImgErrorCode(ZOV_NO_MEMORY);
}

} // namespace

// Converts without cutting the rectangle out first: `part` lies on the bits of the locked image.
// It is declared after the lock and so goes before it; the other way round it would outlive the
// lock that its bits need.
std::unique_ptr<CImage> binarize_rect(CImage &image, const RECT &rect, int32_t mode, uint16_t brightness,
                                      uint16_t threshold, int32_t enhancement, Paper paper)
{
    std::unique_ptr<CImage> made;
    if (!image.RectValidate(&rect) || same_class(image, 0, made))
        return nullptr;
    BitmapLock lock(&image);
    CImage part;
    if (!lock || !lay_over(part, image, rect))
        return nullptr;
    // `mode` and `threshold` count only while the paper is unknown. Plain paper takes the
    // brightness as well as the enhancement, faint print the enhancement alone.
    const ZOVERR code = paper == Paper::FAINT_PRINT ? convert_faint_part(&part, enhancement, made.get())
                        : paper == Paper::PLAIN
                            ? convert_part(&part, brightness, enhancement, made.get())
                            : ImgConvert2BW(&part, mode, brightness, threshold, enhancement, made.get());
    return SetImgErrorCode(code) ? std::move(made) : nullptr;
}

namespace {

// A black-and-white image may be larger than what it was made from, by half or twice.
double enlargement(const CImage &bin, const CImage &source)
{
    // The whole-number division rounds twice the ratio, and halving gives steps of a half, so a
    // few pixels more or less do not matter. From 1000 to 1501 pixels: (500 + 3002) / 1000 is 3,
    // hence 1.5. The source must not have a width of zero.
    return (source.Width() / 2 + 2 * bin.Width()) / source.Width() * 0.5;
}

// Fractions are dropped: a left edge at 301 with an enlargement of 1.5 comes to 200 on the source.
RECT on_source(const RECT &zone, double enlarged)
{
    return {int32_t(zone.left / enlarged), int32_t(zone.top / enlarged), int32_t(zone.right / enlarged),
            int32_t(zone.bottom / enlarged)};
}

// Cut like black print, white letters on a shade drown in its noise. So the part is cut inverted, and turned back.
std::unique_ptr<CImage> binarize_white_print(CImage &source, const RECT &rect, uint16_t brightness, int32_t enhancement)
{
    CImage inverted;
    if (!inverted.GetImageArea(&source, &rect, nullptr, IMG_STRETCH_DELETE) || !inverted.InvertRect(nullptr))
        return nullptr;
    std::unique_ptr<CImage> made;
    if (same_class(source, 0, made) ||
        !SetImgErrorCode(convert_negative(&inverted, brightness, enhancement, made.get())) ||
        !made->InvertRect(nullptr))
        return nullptr;
    return made;
}

// Cuts the zones in two steps. The first runs in several threads, reads the page and fills
// `parts_`; the second runs in one thread, writes the page in the order of the zones and cuts what
// is still lacking. They must not overlap in time, since the choice of how to cut a zone looks at
// the page's own pixels.
class ZoneCuts {
public:
    // The images and the stamps are held by reference and must outlive this object. There is one
    // slot for each zone, so the zones of the page must neither grow nor shrink in number until
    // the parts are on it.
    ZoneCuts(CImage &bin, CImage &source, uint16_t brightness, int32_t enhancement, Paper paper,
             const StampsOverPrint &stamps)
        : bin_(bin), source_(source), brightness_(brightness), enhancement_(enhancement), paper_(paper),
          stamps_(stamps), factor_(enlargement(bin, source)), parts_(size_t(bin.ZoneCount()))
    {
    }

    // Those that lie over another one have to wait until that is on the page.
    void cut_beside()
    {
        // Each call writes the slot of its own zone and no other, so the threads need no lock
        // among themselves. A slot that stays empty, for want of a source or because the cut
        // failed, gets another try in put_on_page().
        const auto cut_zone = [&](size_t i) {
            const std::unique_ptr<CImage> source = same_pixels(source_); // a bitmap serves one thread
            if (source && is_cut(i) && !lies_over_earlier(i))
                parts_[i] = cut(i, *source);
        };
        each_beside(parts_.size(), cut_zone);
    }

    // Goes through the zones in ascending order, so where two overlap the later one ends on top.
    void put_on_page()
    {
        for (size_t i = 0; i < parts_.size(); ++i) {
            if (!is_cut(i))
                continue;
            // Here come the zones that had to wait. The earlier parts are on the page by now, and
            // has_white_print() judges the zone with them in place.
            if (!parts_[i])
                parts_[i] = cut(i, source_);
            // A failure ends the whole run: zones done so far keep their new pixels, the rest keep
            // the old ones.
            if (!parts_[i])
                return;
            // Odd sizes may come back one pixel larger than they went.
            const RECT &zone = zone_of(i);
            // The size is that of the part, not of the zone, so nothing is stretched; the page's
            // edge limits it. A part 102 pixels wide at 900 on a page of 1000 ends at 1000, and
            // `from` then takes its first 100 columns.
            const RECT to = {zone.left, zone.top, std::min(zone.left + parts_[i]->Width(), bin_.Width()),
                             std::min(zone.top + parts_[i]->Height(), bin_.Height())};
            const RECT from = {0, 0, width_of(to), height_of(to)};
            if (!bin_.CopyRect(&to, parts_[i].get(), &from, IMG_STRETCH_DELETE))
                return;
        }
    }

private:
    const RECT &zone_of(size_t i) const { return bin_.Zone(int32_t(i)).rect; }
    // Both steps ask this, so they agree on which zones are left alone: pictures, zones too small
    // on the source, and stamps that lie over an earlier zone. A stamp that lies over none is cut
    // like any other. With an enlargement of 2, a zone 18 pixels wide is 9 on the source and stays
    // as it is.
    bool is_cut(size_t i) const
    {
        const RECT rect = on_source(zone_of(i), factor_);
        const auto isHere = [&](const StampOverPrint &stamp) { return is_zone_of_stamp(rect, stamp.place); };
        return !is_picture(bin_.Zone(int32_t(i))) && width_of(rect) >= SMALLEST_ZONE &&
               height_of(rect) >= SMALLEST_ZONE &&
               !(stamps_ && std::ranges::any_of(*stamps_, isHere) && lies_over_earlier(i));
    }
    bool lies_over_earlier(size_t i) const
    {
        // A part that comes back larger can reach into its neighbour. If one zone ends at 100 and
        // a later one begins at 101, the widened edge at 102 makes the later one wait.
        constexpr int LARGER = 2; // pixels that a part may come back with
        for (size_t earlier = 0; earlier < i; ++earlier)
            if (Overlap(Widened(zone_of(earlier), LARGER), zone_of(i)))
                return true;
        return false;
    }

    // The test for white print takes the zone in pixels of the page, the cut takes it in pixels of
    // the source. The source is a parameter because each thread brings its own, while
    // put_on_page() uses the shared one.
    std::unique_ptr<CImage> cut(size_t i, CImage &source) const
    {
        const RECT rect = on_source(zone_of(i), factor_);
        std::unique_ptr<CImage> part =
            has_white_print(bin_, zone_of(i))
                ? binarize_white_print(source, rect, brightness_, enhancement_)
                : binarize_rect(source, rect, IMG_CONV_AUTO, brightness_, 0, enhancement_, paper_);
        if (part && is_blank(*part)) // the layout saw letters: white ones on a light tint, then
            part = binarize_white_print(source, rect, brightness_, enhancement_);
        return part;
    }

    CImage &bin_, &source_;
    const uint16_t brightness_;
    const int32_t enhancement_;
    const Paper paper_;
    const StampsOverPrint &stamps_;
    // Pixels of the page for one of the source, in steps of a half.
    const double factor_;
    // Empty for zones that are not cut, and for those that are still to be cut.
    std::vector<std::unique_ptr<CImage>> parts_;
};

} // namespace

void binarize_zones(CImage &bin, CImage &source, uint16_t brightness, int32_t enhancement, Paper paper,
                    const StampsOverPrint &stamps)
{
    ZoneCuts cuts(bin, source, brightness, enhancement, paper, stamps);
    cuts.cut_beside();
    cuts.put_on_page();
}

// Takes each such zone from the source, joins the dots there, and puts back the rectangles of the
// words alone; the rest of the zone keeps its pixels.
bool join_needle_zones(CImage &bin, CImage &source, uint16_t brightness, int32_t enhancement)
{
    const double enlarged = enlargement(bin, source);
    // Black-and-white and true grey are taken in their own depth; colour and palettes become 8-bit
    // grey first, as palette indices are no brightness.
    const bool isPlain = source.BitsPerPixel() == 1 || (source.BitsPerPixel() == 8 && !source.IsPalette());
    bool any = false;
    for (int32_t i = 0; i < bin.ZoneCount(); ++i) {
        const RECT &zone = bin.Zone(i).rect, rect = Intersect(on_source(zone, enlarged), source.Bounds());
        if (bin.Zone(i).fm != FM_DOT9 || Empty(rect))
            continue;
        CImage part;
        // Leaving early still answers `any`, since words of earlier zones may be on the page
        // already.
        if (isPlain ? !part.GetImageArea(&source, &rect, nullptr, IMG_STRETCH_DELETE)
                    : !part.ConvertImageArea(&source, 8, &rect))
            return any;
        const std::vector<RECT> words = find_needle_words(&part, true);
        if (words.empty())
            continue;
        join_needle_words(part, words);
        std::unique_ptr<CImage> cut;
        // A part with one bit a pixel is copied as it is, and `cut` stays null; a grey one is
        // binarised after its dots have been joined.
        if (part.BitsPerPixel() > 1 &&
            !(cut = binarize_rect(part, part.Bounds(), IMG_CONV_AUTO, brightness, 0, enhancement, Paper::PLAIN)))
            return any;
        for (const RECT &word : words) {
            // Words are found in pixels of the source part, and the cut is larger by the same
            // factor as the page. At 1.5, a word at 20 lies at 30 in the cut, and at 330 on the
            // page if the zone begins at 300.
            const auto there = [=](int32_t place) { return int32_t(place * enlarged); };
            const RECT from = {there(word.left), there(word.top), there(word.right), there(word.bottom)};
            const RECT to = {zone.left + from.left, zone.top + from.top, zone.left + from.right,
                             zone.top + from.bottom};
            // A word that would reach over the page's edge is left out whole, not clipped.
            any |= Contains(bin.Bounds(), to) && bin.CopyRect(&to, cut ? cut.get() : &part, &from, IMG_STRETCH_DELETE);
        }
    }
    return any;
}

// Without a rectangle the whole image is taken. `*out` is null after any failure past the first
// check; after success the new image belongs to the caller.
ZOVERR ImgBinarizeRect(HIMG handle, const RECT *rect, int32_t mode, uint16_t brightness, uint16_t threshold,
                       int32_t enhancement, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    *out = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        const RECT area = rect ? *rect : image.Bounds();
        std::unique_ptr<CImage> part = binarize_rect(image, area, mode, brightness, threshold, enhancement);
        if (!part)
            return failure();
        *out = part.release()->Handle();
        return ZOV_OK;
    });
}

ZOVERR ImgConvertRect2BW(CImage *image, const RECT *rect)
{
    if (const ZOVERR code = need(image, rect))
        return code;
    return flat([&]() -> ZOVERR {
        // Other depths count as done, not as an error.
        if (image->BitsPerPixel() != 8 && image->BitsPerPixel() != 24)
            return ZOV_OK;
        CImage *bin = GetBinImg(image, BIN_ENHANCED);
        if (!bin)
            return failure();
        const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
        std::unique_ptr<CImage> part =
            binarize_rect(*image, *rect, settings.binarization, uint16_t(settings.brightness),
                          uint16_t(settings.threshold), settings.resolutionEnhancement);
        if (!part)
            return failure();
        // The rectangle is given in pixels of the image and has to be carried over to its
        // black-and-white twin, which may have another size. Rounding could push the far edges
        // past the twin, hence the limits.
        const RECT to = {image->Or2Bn(rect->left), image->Or2Bn(rect->top),
                         std::min(image->Or2Bn(rect->right), bin->Width()),
                         std::min(image->Or2Bn(rect->bottom), bin->Height())};
        return answer(bin->CopyRect(&to, part.get(), nullptr, IMG_STRETCH_DELETE));
    });
}

// Stops at the first zone that fails; those before it stay converted. Palette images, other depths
// and any mode but the automatic one are left alone and answer success.
ZOVERR ImgConvertZones2BW(HIMG handle)
{
    return with_image(handle, PageUse::CHANGES, [](CImage &image) -> ZOVERR {
        const int32_t depth = image.BitsPerPixel();
        if ((depth != 8 && depth != 24) || image.IsPalette() || ZovGetThreadSettings()->binarization != IMG_CONV_AUTO)
            return ZOV_OK;
        for (int32_t i = 0; i < image.ZoneCount(); ++i)
            if (!is_picture(image.Zone(i)))
                if (ZOVERR code = ImgConvertRect2BW(&image, &image.Zone(i).rect))
                    return code;
        return ZOV_OK;
    });
}

// Binarises twice: the whole page first, so that the layout has something to find zones in, then
// each zone from the source again. Both passes must use the same enhancement, or the parts would
// not fit the page.
ZOVERR ImgBinarizeInZones(CImage *image, CImage **out)
{
    if (const ZOVERR code = need(image, out))
        return code;
    return flat([&]() -> ZOVERR {
        *out = nullptr;
        std::unique_ptr<CImage> bin;
        if (ZOVERR code = same_class(*image, 1, bin))
            return code;
        if (!SetImgErrorCode(ImgConvert2BW(image, IMG_CONV_AUTO_HINT, 50, 0, IMG_RESENH_AUTO, bin.get())))
            return failure();
        const int32_t depth = image->BitsPerPixel();
        // Asks for at least as many pixels each way as the resolution: at 300, an image 250 pixels
        // wide keeps its first conversion.
        if ((depth == 8 || depth == 24) && image->Width() >= image->XRes() && image->Height() >= image->YRes()) {
            // Turns despeckling off in the settings of this thread for the layout and the zones.
            // The destructor puts the old value back however the block is left.
            struct KeepSpecks {
                int32_t &setting = ZovGetThreadSettings()->despeckle, before = std::exchange(setting, 0);
                ~KeepSpecks() { setting = before; }
            } keep;
            // If the layout fails, that is no error: the page goes out as the first pass made it.
            if (DecompLocateFast(bin->Handle(), 0, nullptr) == ZOV_OK)
                binarize_zones(*bin, *image, uint16_t(ZovGetThreadSettings()->brightness), IMG_RESENH_AUTO,
                               Paper::UNKNOWN);
            // The zones served the second pass alone, so the result carries none.
            bin->FreeZoneBuffer();
        }
        *out = bin.release();
        return ZOV_OK;
    });
}

// ---- whole images ----

ZOVERR ImgConvert2BW(HIMG handle, int32_t mode, uint16_t brightness, uint16_t threshold, int32_t enhancement, HIMG *out)
{
    if (!out)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *out = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        std::unique_ptr<CImage> made;
        // The flag travels in the mode and has to be taken out before the converter sees it:
        // 0x10002 makes an unregistered image with mode 2.
        if (ZOVERR code = same_class(image, !(mode & ANY_CLASS), made))
            return code;
        const ZOVERR code = ImgConvert2BW(&image, mode & ~ANY_CLASS, brightness, threshold, enhancement, made.get());
        if (code == ZOV_OK)
            *out = made.release()->Handle();
        return code;
    });
}

// The second parameter is ignored. An image that is black and white already is refused.
ZOVERR ImgCamera2BW(HIMG handle, int32_t, int32_t enhancement, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    *out = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        if (image.BitsPerPixel() == 1)
            return RetImgErrorCode(ZOV_IMG_DEPTH);
        std::unique_ptr<CImage> made;
        if (ZOVERR code = same_class(image, image.GetAutoCompress(), made))
            return code;
        const ZOVERR code = Img3DCut(&image, enhancement, made.get());
        if (code == ZOV_OK)
            *out = made.release()->Handle();
        return code;
    });
}

ZOVERR ImgConvert2Gray(HIMG handle, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    *out = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        // Grey without a palette is refused as a wrong parameter, not copied.
        if (image.BitsPerPixel() != 24 && !image.IsPalette())
            return RetImgErrorCode(ZOV_PARAMETER);
        std::unique_ptr<CImage> made;
        if (ZOVERR code = same_class(image, image.GetAutoCompress(), made))
            return code;
        if (!made->ConvertImageArea(&image, 8, nullptr))
            return failure();
        *out = made.release()->Handle();
        return ZOV_OK;
    });
}

ZOVERR ImgDetectThreshold(HIMG handle, const RECT *rect, uint16_t *threshold)
{
    if (const ZOVERR code = need(threshold))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        if (image.BitsPerPixel() == 1 || !plain_depth(image.BitsPerPixel()))
            return RetImgErrorCode(ZOV_IMG_DEPTH);
        const RECT area = rect ? *rect : image.Bounds();
        if (!image.RectValidate(&area))
            return failure();
        // With no image to write to, the call is there for the threshold alone.
        return answer(ImageCutGlobal(nullptr, &image, threshold, &area));
    });
}
