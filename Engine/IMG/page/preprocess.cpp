// Preparing a page: fax correction, inversion, turning upright, deskewing; and what was done, to do it again.

#include <cstdlib>

#include "Ground/later_rooms.h"
#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/slope.h"
#include "ImgProc/page_for_reading.h"
#include "imgproc.h"
#include "zovcore.h"

namespace {

constexpr int32_t STEPS = 12;       // of the progress report
constexpr int32_t ORIENT_STEPS = 8; // those that finding the orientation reports by itself
constexpr int32_t MEASURE = 1000;   // in place of a slope: it is not known

// One report; false when the host wants to stop.
bool goes_on(int32_t stepsBefore = 0)
{
    ZovGetImgTLS()->step += stepsBefore;
    return PreprocCallback() == ZOV_OK || SetImgErrorCode(ZOV_STOPPED);
}

// As the host has set it. The rules for Latin letters do not fit other signs: where an engine for Asian pages reads, it tells
// how a page lies.
int32_t known_rotation(CImage &image)
{
    constexpr uint32_t ASIAN = 7;
    const int32_t set = ZovGetThreadSettings()->rotation;
    const auto mode = later_room<uint32_t()>("OcrGetOmniFontEngineMode");
    if (set != IMG_ROTATE_AUTO || !mode || mode() != ASIAN)
        return set;
    const auto look = later_room<ZOVERR(HIMG, int32_t *, int32_t *)>("OcrAsianDetectSkewAndOrientation");
    int32_t slope = 0, rotation = set;
    return look && look(image.Handle(), &slope, &rotation) == ZOV_OK ? rotation : set;
}

bool find_rotation(CImage &image, int32_t slope, int32_t &rotation)
{
    rotation = known_rotation(image);
    if (rotation != IMG_ROTATE_AUTO)
        return goes_on(ORIENT_STEPS);
    return ImageOrientDetect(&image, slope, &rotation);
}

// Turns the page and what it keeps of itself for recognition; nothing changes when either is locked.
template <class Turn>
ZOVERR turn_with_twin(CImage &image, bool remake, Turn turn)
{
    CImage *bin = image.GetBin();
    if (bin && bin->GetLockCounter() > 0)
        return RetImgErrorCode(ZOV_IMG_LOCKED);
    if (!turn(&image))
        return failure();
    if (bin && remake)
        image.AttachBin(nullptr, 0, 0);
    else if (bin && !turn(bin))
        return failure();
    keep_twin(image);
    return ZOV_OK;
}

// Print on shaded boxes is found by its lines, so a black-and-white page that lay on its side has to be cleaned anew.
bool needs_cleaning_anew(const CImage &image, bool onItsSide) { return image.BitsPerPixel() == 1 && onItsSide; }

ZOVERR rotate(CImage &image, int32_t rotation)
{
    const bool onItsSide = rotation == IMG_ROTATE_RIGHT || rotation == IMG_ROTATE_LEFT;
    return turn_with_twin(image, needs_cleaning_anew(image, onItsSide),
                          [=](CImage *page) { return ImageRotate(page, rotation); });
}

ZOVERR deskew(CImage &image, POINT slope, int32_t limit)
{
    // Grey pages are blended as they turn, so their black-and-white image has to be made anew.
    const bool remake = image.BitsPerPixel() != 1 ||
                        needs_cleaning_anew(image, std::abs(int64_t(slope.x)) > std::abs(int64_t(slope.y)));
    return turn_with_twin(image, remake, [=](CImage *page) { return ImageDeskew(page, &slope, limit); });
}

ZOVERR invert(CImage &image)
{
    switch (ZovGetThreadSettings()->invert) {
    case IMG_INVERT_AUTO: return answer(ImageAutoInvert(&image, nullptr));
    case IMG_INVERT_YES: return answer(ImageInvert(&image, nullptr));
    default: return ZOV_OK;
    }
}

ZOVERR straighten(CImage &image, const std::vector<ScanLine> &doubtful)
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    int32_t rotation = IMG_ROTATE_NO;
    POINT slope = {0, 1000};
    switch (settings.deskew) {
    case IMG_DESKEW_NO:
        if (!find_rotation(image, MEASURE, rotation) || !goes_on(1))
            return failure();
        return rotate(image, rotation);
    case IMG_DESKEW_SET:
        if (!find_rotation(image, settings.slope, rotation))
            return failure();
        return deskew(image, slope_point(rotation, settings.slope), 0);
    default:
        if (!ImageSkewDetect(&image, known_rotation(image), &slope))
            return failure();
        if (ZOVERR code = ClearLevelStreaks(&image, slope, doubtful))
            return code;
        return deskew(image, slope, -1);
    }
}

ZOVERR prepare(CImage &image)
{
    if (image.BitsPerPixel() == 1)
        if (ZOVERR code = ImgFaxCorrection(image.Handle()))
            return code;
    std::vector<ScanLine> doubtful;
    if (ZOVERR code = ClearStreaks(&image, doubtful))
        return code;
    if (ZOVERR code = ClearRings(&image))
        return code;
    if (!goes_on())
        return ZOV_STOPPED;
    if (ZOVERR code = invert(image))
        return code;
    if (!goes_on())
        return ZOV_STOPPED;
    return straighten(image, doubtful);
}

} // namespace

ZOVERR ImgPreprocess(HIMG handle)
{
    return with_image(handle, PageUse::CHANGES, [](CImage &image) {
        ZovTrace(TRACE_LINE, "ImgPreprocess\n");
        IMG_TLS &tls = *ZovGetImgTLS();
        struct Counting {
            IMG_TLS &tls;
            ~Counting() { tls.step = -1; }
        } counting{tls};
        tls.step = 0;
        tls.steps = STEPS;
        if (ZOVERR code = prepare(image))
            return code;
        tls.step = tls.steps;
        PreprocCallback();
        ZovTrace(TRACE_LINE, "ImgPreprocess: return(ZOV_OK)\n");
        return ZOV_OK;
    });
}

ZOVERR ImgDetectSkew(HIMG handle, int32_t *slope, int32_t *rotation)
{
    if (!slope || !rotation)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *slope = 0;
    *rotation = IMG_ROTATE_NO;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
        ZovGetImgTLS()->lastPercent = ZovGetImgTLS()->step = -1;
        if (settings.deskew == IMG_DESKEW_NO || settings.deskew == IMG_DESKEW_SET) {
            const bool set = settings.deskew == IMG_DESKEW_SET;
            *slope = set ? settings.slope : 0;
            *rotation = known_rotation(image);
            if (*rotation != IMG_ROTATE_AUTO)
                return ZOV_OK;
            return answer(ImageOrientDetect(&image, set ? settings.slope : MEASURE, rotation));
        }
        POINT vector = {0, 1000};
        if (!ImageSkewDetect(&image, known_rotation(image), &vector))
            return failure();
        const Residual residual = split_slope(vector);
        *slope = residual.x;
        *rotation = residual.rotation;
        return ZOV_OK;
    });
}

ZOVERR ImgRotate(HIMG handle, int32_t rotation)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) { return rotate(image, rotation); });
}

ZOVERR ImgDeskew(HIMG handle, int32_t slope) { return ImgDeskewV(handle, {slope, 1000}, -1); }

ZOVERR ImgDeskewV(HIMG handle, POINT slope, int32_t limit)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) { return deskew(image, slope, limit); });
}

// ---- what was done ----

ZOVERR ImgAskFaxCorrection(HIMG handle, int32_t *corrected)
{
    if (const ZOVERR code = need(corrected))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *corrected = image.GetFaxCorrection();
        return ZOV_OK;
    });
}

ZOVERR ImgAskInversion(HIMG handle, int32_t *inverted)
{
    if (const ZOVERR code = need(inverted))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *inverted = image.GetInversion();
        return ZOV_OK;
    });
}

ZOVERR ImgAskSlope(HIMG handle, int32_t *slope)
{
    if (const ZOVERR code = need(slope))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *slope = image.GetSlope();
        return ZOV_OK;
    });
}

ZOVERR ImgAskRotation(HIMG handle, int32_t *rotation)
{
    if (const ZOVERR code = need(rotation))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *rotation = IMG_ROTATE_NO + image.GetRotation();
        return ZOV_OK;
    });
}

ZOVERR ImgGetPreproc(HIMG handle, IMG_PREPROC *done)
{
    if (const ZOVERR code = need(done))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *done = {IMG_ROTATE_NO + image.GetRotation(), image.GetSlope(), image.GetFaxCorrection(), image.GetInversion()};
        return ZOV_OK;
    });
}

ZOVERR ImgDoPreproc(HIMG handle, const IMG_PREPROC *steps)
{
    if (const ZOVERR code = need(steps))
        return code;
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) -> ZOVERR {
        if (steps->faxCorrected && image.BitsPerPixel() == 1)
            if (ZOVERR code = ImgFaxCorrection(handle))
                return code;
        if (steps->inverted && !ImageInvert(&image, nullptr))
            return failure();
        if (ZOVERR code = rotate(image, steps->rotation))
            return code;
        return deskew(image, {steps->slope, 1000}, 0); // also a slope so small that only a host's setting corrects it
    });
}
