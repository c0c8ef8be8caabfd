// New images from areas of others: another size, another depth, a palette, or several rectangles put together.

#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "IMG/areas/palette_reduction.h"
#include "qvkit/kernels.h"

namespace {

using ImagePtr = std::unique_ptr<CImage>;

ImagePtr same_kind(const CImage &image)
{
    ImagePtr made(image.ImageConstructor(image.GetAutoCompress()));
    if (!made)
        SetImgErrorCode(ZOV_NO_MEMORY);
    return made;
}

// What is to become of an area.
struct Target {
    RECT rect;
    SIZE size;
    uint16_t depth;
};

// Fills in what the caller left open; false when it cannot be done.
bool complete(const CImage &image, const RECT *rect, const SIZE *size, uint16_t depth, Target &target)
{
    target.rect = rect ? *rect : image.Bounds();
    if (!image.RectValidate(&target.rect))
        return false;
    target.size = size ? *size : SIZE{width_of(target.rect), height_of(target.rect)};
    target.depth = depth ? depth : image.BitsPerPixel();
    if (!plain_depth(target.depth))
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    return (target.size.cx >= 1 && target.size.cy >= 1) || SetImgErrorCode(ZOV_PARAMETER);
}

// Scaling grey and colour works best on the original values, so a smaller copy is made before its depth changes and a
// larger one afterwards.
bool transform(CImage &out, CImage &image, const Target &to)
{
    const SIZE area = {width_of(to.rect), height_of(to.rect)};
    const bool larger = to.size.cx > area.cx || to.size.cy > area.cy;
    const bool sameSize = to.size.cx == area.cx && to.size.cy == area.cy;
    const int32_t depth = image.BitsPerPixel();
    if (to.depth == depth && !image.IsPalette()) {
        const bool smooth = !larger && depth >= 8 && ZovGetImgTLS()->interpolation;
        return out.GetImageArea(&image, &to.rect, &to.size, smooth ? IMG_STRETCH_GRAY : IMG_STRETCH_DELETE);
    }
    if (sameSize && to.depth != depth && !(depth == 1 && to.depth == 8))
        return out.ConvertImageArea(&image, to.depth, &to.rect);

    const ImagePtr between = same_kind(image);
    if (!between)
        return false;
    if (larger)
        return between->ConvertImageArea(&image, to.depth, &to.rect) &&
               out.GetImageArea(between.get(), nullptr, &to.size, IMG_STRETCH_DELETE);
    return between->GetImageArea(&image, &to.rect, &to.size, IMG_STRETCH_GRAY) &&
           out.ConvertImageArea(between.get(), to.depth, nullptr);
}

ImagePtr transformed(CImage &image, const RECT *rect, const SIZE *size, uint16_t depth)
{
    Target target;
    if (!complete(image, rect, size, depth, target))
        return nullptr;
    ImagePtr out = same_kind(image);
    if (!out || !transform(*out, image, target))
        return nullptr;
    return out;
}

ZOVERR hand_out_image(ImagePtr image, HIMG *out)
{
    if (!image)
        return failure();
    *out = image.release()->Handle();
    return ZOV_OK;
}

} // namespace

ZOVERR ImgTransform(HIMG handle, const RECT *rect, const SIZE *size, uint16_t bitsPerPixel, HIMG *out)
{
    if (!out)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *out = nullptr;
    return with_image(handle, PageUse::READS,
                      [&](CImage &image) { return hand_out_image(transformed(image, rect, size, bitsPerPixel), out); });
}

// ---- to a palette ----

namespace {

ImagePtr with_palette(CImage &image, const RECT *rect, const SIZE *size)
{
    Target target;
    if (!complete(image, rect, size, 0, target))
        return nullptr;
    if (image.BitsPerPixel() != 24 && !image.IsPalette()) {
        ImagePtr grey = transformed(image, rect, size, 8);
        return grey && grey->SetPalette(CImage::GreyRamp()) ? std::move(grey) : nullptr;
    }
    ImagePtr scaled = same_kind(image);
    if (!scaled || !scaled->GetImageArea(&image, &target.rect, &target.size, IMG_STRETCH_DELETE))
        return nullptr;
    if (image.IsPalette())
        return scaled;
    ImagePtr reduced = same_kind(image);
    return reduced && reduce_to_palette(*reduced, *scaled) ? std::move(reduced) : nullptr;
}

} // namespace

ZOVERR ImgTransformPalette(HIMG handle, const RECT *rect, const SIZE *size, HIMG *out)
{
    if (!out)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *out = nullptr;
    return with_image(handle, PageUse::READS,
                      [&](CImage &image) { return hand_out_image(with_palette(image, rect, size), out); });
}

// ---- several rectangles ----

namespace {

void fill_with_padding(CImage &image)
{
    if (image.BitsPerPixel() != 8)
        image.GetPaddingValue() ? image.SetRect(nullptr) : image.ClearRect(nullptr);
    else if (BitmapLock lock(&image); lock)
        std::fill_n(lock.bits(), size_t(image.BytesPerLine()) * image.Height(), uint8_t(image.GetPaddingValue()));
    image.SetModifiedFlag(0);
}

ImagePtr region(CImage &image, const RECT *rects, int32_t count, const SIZE *size, uint16_t depth)
{
    RECT box{};
    for (int32_t i = 0; i < count; ++i)
        RUnionRect(&box, &box, &rects[i]);
    Target target;
    if (RIsRectEmpty(&box)) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    if (!complete(image, &box, size, depth, target))
        return nullptr;
    const double fx = double(target.size.cx) / width_of(box), fy = double(target.size.cy) / height_of(box);

    ImagePtr out;
    if (new_image(1, out) ||
        !out->Create(target.size, {int32_t(image.XRes() * fx + 0.5), int32_t(image.YRes() * fy + 0.5)}, target.depth))
        return nullptr;
    if (image.IsPalette() && target.depth == 8)
        out->SetPalette(image.GetPaletteAddress());
    fill_with_padding(*out);
    for (int32_t i = 0; i < count; ++i) {
        if (RIsRectEmpty(&rects[i]))
            continue;
        const RECT to = {int32_t((rects[i].left - box.left) * fx + 0.5), int32_t((rects[i].top - box.top) * fy + 0.5),
                         int32_t((rects[i].right - box.left) * fx + 0.5),
                         int32_t((rects[i].bottom - box.top) * fy + 0.5)};
        const SIZE part = {width_of(to), height_of(to)};
        if (part.cx == 0 || part.cy == 0)
            continue;
        // A page with a palette keeps its indices, the others may change their depth.
        ImagePtr piece = out->IsPalette() ? with_palette(image, &rects[i], &part)
                                          : transformed(image, &rects[i], &part, target.depth);
        if (!piece || !out->CopyRect(&to, piece.get(), nullptr, IMG_STRETCH_DELETE))
            return nullptr;
    }
    return out;
}

} // namespace

ZOVERR ImgTransformRegion(HIMG handle, const RECT *rects, int32_t count, const SIZE *size, uint16_t bitsPerPixel,
                          HIMG *out)
{
    if (!rects || count <= 0)
        return ImgTransform(handle, nullptr, size, bitsPerPixel, out);
    if (!out)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    *out = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        return hand_out_image(region(image, rects, count, size, bitsPerPixel), out);
    });
}
