// Rectangles of an image as bitmaps in the caller's memory, and back.
//
// The caller's bitmaps have the line order, padding and colour order that the thread has set. An image whose pixels
// change loses its black-and-white twin, or recognition would read the old page.

#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "IMG/grey.h"
#include "IMG/page_memory.h"
#include "imgproc.h"
#include "rects.h"

namespace {

uint8_t callers_format(const ThreadSettingsBlock &settings)
{
    return (settings.lineOrder == IMG_LINEORDER_BOTTOMUP ? IMG_FORMAT_BOTTOMUP : 0) |
           (settings.rgbOrder == IMG_RGBORDER_BGR ? IMG_FORMAT_BGR : 0);
}

// New bitmaps of this thread have lines padded as the caller wants them.
class CallersPadding {
public:
    explicit CallersPadding(int32_t bytes) : before_(ZovGetImgTLS()->lineAlignment)
    {
        ZovGetImgTLS()->lineAlignment = 8 * bytes;
    }
    ~CallersPadding() { ZovGetImgTLS()->lineAlignment = before_; }

private:
    int32_t before_;
};

// Makes a copy with copy(new image) and hands its bitmap to the caller.
template <class Copy>
ZOVERR hand_out_copy(IMG_INFO *info, void **bits, Copy copy)
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    if (settings.padding != 1 && settings.padding != 2 && settings.padding != 4)
        return RetImgErrorCode(ZOV_PARAMETER);
    CImage image;
    image.SetFormat(callers_format(settings));
    const CallersPadding padding(settings.padding);
    tagIMAGE bitmap;
    if (!copy(image) || !image.Detach(bitmap))
        return failure();
    *info = {bitmap.width, bitmap.height, bitmap.xres, bitmap.yres, bitmap.bytesPerLine, bitmap.bitsPerPixel};
    *bits = bitmap.bits;
    return ZOV_OK;
}

} // namespace

ZOVERR ImgGetArea(HIMG handle, const RECT *rect, const SIZE *size, IMG_INFO *info, void **bits)
{
    if (!info || !bits)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *bits = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        const int32_t mode = ZovGetThreadSettings()->stretchMode;
        return hand_out_copy(info, bits, [&](CImage &copy) { return copy.GetImageArea(&image, rect, size, mode); });
    });
}

ZOVERR ImgRotateArea(HIMG handle, const RECT *rect, int32_t rotation, IMG_INFO *info, void **bits)
{
    if (!info || !bits)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *bits = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        return hand_out_copy(info, bits, [&](CImage &copy) { return copy.RotateImageArea(&image, rect, rotation); });
    });
}

ZOVERR ImgFreeArea(void *bits)
{
    if (bits)
        ZovMemFree(bits);
    return ZOV_OK;
}

ZOVERR ImgPutArea(const IMG_INFO *info, const void *bits, HIMG handle, int32_t x, int32_t y, const SIZE *size)
{
    if (const ZOVERR code = need(info))
        return code;
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) {
        const SIZE to = size ? *size : SIZE{info->width, info->height};
        if (!bits || to.cx < 1 || to.cy < 1 || int64_t(x) + to.cx > INT32_MAX || int64_t(y) + to.cy > INT32_MAX ||
            int64_t(info->bytesPerLine) * 8 < int64_t(info->width) * info->bitsPerPixel)
            return RetImgErrorCode(ZOV_PARAMETER);
        const tagIMAGE bitmap = {static_cast<uint8_t *>(const_cast<void *>(bits)),
                                 info->width,
                                 info->height,
                                 info->bytesPerLine,
                                 info->xres,
                                 info->yres,
                                 info->bitsPerPixel};
        CImage source;
        if (!source.Attach(bitmap))
            return failure();
        source.SetFormat(callers_format(*ZovGetThreadSettings()));
        const RECT rect = {x, y, x + to.cx, y + to.cy};
        if (ZOVERR code = drop_bin(image))
            return code;
        return answer(image.CopyRect(&rect, &source, nullptr, IMG_STRETCH_DELETE));
    });
}

ZOVERR ImgInvertArea(HIMG handle, const RECT *rect)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) {
        const int32_t inversion = image.GetInversion();
        if (!ImageInvert(&image, rect))
            return failure();
        const bool isPart = inversion == image.GetInversion();
        for (IMG_CLEARED &area : PageMemory::of(image).cleared)
            area.white ^= isPart && Contains(*rect, area.rect);
        return ZOVERR(ZOV_OK);
    });
}

ZOVERR ImgClearArea(HIMG handle, const RECT *rect)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) {
        if (ZOVERR code = drop_bin(image))
            return code;
        if (!image.ClearRect(rect))
            return failure();
        constexpr uint32_t MIDDLE = 128 << 8;
        const uint8_t *const palette = image.GetPaletteAddress();
        const bool white = palette ? brightness(palette) > MIDDLE : image.BitsPerPixel() == 1;
        std::vector<IMG_CLEARED> &cleared = PageMemory::of(image).cleared;
        cleared.push_back({{}, image.Size(), rect ? *rect : image.Bounds(), white});
        return ImgGetPreproc(handle, &cleared.back().done);
    });
}
