// Images behind handles: making, freeing, describing, and what hangs on them.

#include <algorithm>
#include <cstring>

#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "IMG/registry.h"

ZOVERR ImgNew(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel, HIMG *out)
{
    if (!out)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    return flat([&]() -> ZOVERR {
        *out = nullptr;
        if (height < 1)
            return RetImgErrorCode(ZOV_PARAMETER);
        std::unique_ptr<CImage> image;
        if (ZOVERR code = new_image(1, image))
            return code;
        if (!image->Create({width, height}, {xres, yres}, bitsPerPixel) || !image->ClearRect(nullptr))
            return failure();
        image->SetModifiedFlag(0);
        *out = image.release()->Handle();
        return ZOV_OK;
    });
}

ZOVERR ImgCreateFromBuffer(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel, void *bits,
                           int32_t bytesPerLine, const uint8_t *palette, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    return flat([&]() -> ZOVERR {
        *out = nullptr;
        if (width < 1 || height < 1)
            return RetImgErrorCode(ZOV_PARAMETER);
        if (!plain_depth(bitsPerPixel))
            return RetImgErrorCode(ZOV_IMG_DEPTH);
        if (!bits || int64_t(bytesPerLine) * 8 < int64_t(bitsPerPixel) * width)
            return RetImgErrorCode(ZOV_PARAMETER);
        std::unique_ptr<CImage> image;
        if (ZOVERR code = new_image(0, image))
            return code;
        const tagIMAGE bitmap = {static_cast<uint8_t *>(bits), width, height, bytesPerLine, xres, yres, bitsPerPixel};
        if (!image->Attach(bitmap) || (bitsPerPixel == 8 && !image->SetPalette(palette)))
            return failure();
        *out = image.release()->Handle();
        return ZOV_OK;
    });
}

ZOVERR ImgFree(HIMG handle)
{
    return with_image(handle, PageUse::CHANGES, [](CImage &image) {
        if (image.GetLockCounter() > 0 || (image.GetBin() && image.GetBin()->GetLockCounter() > 0))
            return RetImgErrorCode(ZOV_IMG_LOCKED);
        delete &image;
        return ZOV_OK;
    });
}

ZOVERR ImgGetInfo(HIMG handle, IMG_INFO *info)
{
    if (!info)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *info = {image.Width(), image.Height(), image.XRes(), image.YRes(), image.BytesPerLine(), image.BitsPerPixel()};
        return ZOV_OK;
    });
}

ZOVERR ImgSetPalette(HIMG handle, const uint8_t *palette)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) { return answer(image.SetPalette(palette)); });
}

ZOVERR ImgIsPalette(HIMG handle, int32_t *paletted)
{
    if (const ZOVERR code = need(paletted))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *paletted = image.IsPalette();
        return ZOV_OK;
    });
}

ZOVERR ImgGetPalette(HIMG handle, uint8_t *palette)
{
    if (const ZOVERR code = need(palette))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) { return answer(image.GetPalette(palette)); });
}

ZOVERR ImgLockBitmap(HIMG handle, void **bits)
{
    if (const ZOVERR code = need(bits))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *bits = image.LockBitmap();
        return *bits ? ZOV_OK : failure();
    });
}

ZOVERR ImgUnlockBitmap(HIMG handle)
{
    return with_image(handle, PageUse::READS, [](CImage &image) {
        image.UnlockBitmap();
        return ZOV_OK;
    });
}

ZOVERR ImgFreeZoneBuffer(HIMG handle)
{
    return with_image(handle, PageUse::CHANGES, [](CImage &image) { return answer(image.FreeZoneBuffer()); });
}

// ---- letters ----

ZOVERR ImgAttachText(HIMG handle, LETTER *letters, int32_t count)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) { return answer(image.Attach(letters, count)); });
}

ZOVERR ImgDetachText(HIMG handle, LETTER **letters, int32_t *count)
{
    if (const ZOVERR code = need(letters, count))
        return code;
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) {
        *letters = image.Detach(count);
        return ZOV_OK;
    });
}

ZOVERR ImgGetText(HIMG handle, LETTER **letters, int32_t *count)
{
    if (const ZOVERR code = need(letters, count))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        *letters = image.GetText(count);
        return ZOV_OK;
    });
}

// ---- file ----

namespace {

ZOVERR hand_out_path(const CImage &image, char *name, int32_t size, int32_t *page)
{
    const char *path = nullptr;
    image.GetPathName(&path, page);
    if (name && size > 0) {
        const size_t length = path ? strnlen(path, size_t(size) - 1) : 0;
        std::copy_n(path, length, name);
        name[length] = 0;
    }
    return ZOV_OK;
}

} // namespace

ZOVERR ImgSetPathName(HIMG handle, const char *name, int32_t page)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) { return answer(image.SetPathName(name, page)); });
}

ZOVERR ImgGetPathName(HIMG handle, char *name, int32_t size, int32_t *page)
{
    if (const ZOVERR code = need(page))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) { return hand_out_path(image, name, size, page); });
}

ZOVERR ImgGetGrayPathName(HIMG handle, char *name, int32_t size, int32_t *page)
{
    if (const ZOVERR code = need(page))
        return code;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        const CImage *origin = &image;
        while (origin->GetGray())
            if (origin = CImage::CheckHandle(origin->GetGray()->Handle()); !origin)
                return ZOV_IMG_HANDLE;
        return hand_out_path(*origin, name, size, page);
    });
}
