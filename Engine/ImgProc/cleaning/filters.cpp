// The exported filters: checks, locks, and the order of the despeckle chain.

#include <cstring>

#include "IMG/image_calls.h"
#include "IMG/registry.h"
#include "ImgProc/cleaning/despeckle_steps.h"
#include "ImgProc/cleaning/morphology.h"
#include "ImgProc/page_for_reading.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

void check_depth(const CImage *image, int depth)
{
    if (image->BitsPerPixel() != depth)
        throw ZOV_IMG_DEPTH;
}

// A filter of a 1-bit image given by its handle.
template <class Filter>
ZOVERR filter_handle(HIMG handle, Filter filter)
{
    return status_of([&] {
        const ImageTurn turn(handle, PageUse::CHANGES);
        CImage *image = check(turn.image());
        check_depth(image, 1);
        filter(LockedPixels(image));
    });
}

// A step on the block map alone. These answer without touching the image error word.
template <class Step>
ZOVERR map_step(CImage *map, Step step)
{
    return guarded([&] {
        check_depth(map, 8);
        step(LockedPixels(map));
        return ZOV_OK;
    });
}

// A step on the block map and the page. The map must cover the page; what lies beyond has no part in it.
template <class Step>
ZOVERR page_step(CImage *map, CImage *image, Step step)
{
    return guarded([&] {
        check_depth(map, 8);
        check_depth(image, 1);
        const int columns = (image->Width() + 7) / 8, rows = (image->Height() + 7) / 8;
        if (map->Width() < columns || map->Height() < rows)
            return ZOV_PARAMETER;
        const LockedPixels blocks(map);
        step(BitmapView{blocks.bits, columns, rows, blocks.stride}, LockedPixels(image));
        return ZOV_OK;
    });
}

template <class Step>
ZOVERR masked_step(CImage *map, CImage *image, CImage *mask, Step step)
{
    return page_step(map, image, [&](const BitmapView &blocks, const BitmapView &page) {
        if (!mask) {
            step(blocks, page, nullptr);
            return;
        }
        check_depth(mask, 1);
        if (mask->Width() != image->Width() || mask->Height() != image->Height())
            throw ZOV_IMG_DIMENSIONS;
        const LockedPixels pixels(mask);
        step(blocks, page, &pixels);
    });
}

// Cleaning takes the rims of letters along with the specks, and so their thin strokes: they grow again over what was black.
void bring_back_rims(const BitmapView &page, const BitmapView &before)
{
    constexpr int RIM = 2; // pixels
    for (int i = 0; i < RIM; ++i) {
        dilate(page, Neighbours::Eight);
        for (int y = 0; y < page.height; ++y)
            AndLine(page.line(y), before.line(y), (page.width + 7) / 8);
    }
}

// The letters of a needle printer are nothing but specks.
void bring_back_dots(const BitmapView &page, CImage &before)
{
    CImage strokes;
    bool areJoined = false;
    check(strokes.GetImageArea(&before, nullptr, nullptr, IMG_STRETCH_DELETE));
    check_code(JoinDots(&strokes, areJoined));
    if (!areJoined)
        return;
    const LockedPixels letters(&strokes), dots(&before);
    dilate(letters, Neighbours::Eight);
    for (int y = 0; y < page.height; ++y) {
        AndLine(letters.line(y), dots.line(y), (page.width + 7) / 8);
        OrLine(page.line(y), letters.line(y), (page.width + 7) / 8);
    }
}

std::unique_ptr<CImage> new_block_map(const CImage *image)
{
    std::unique_ptr<CImage> map(check(ImageNew()));
    check(map->Create({(image->Width() + 7) / 8, (image->Height() + 7) / 8}, image->Resolution(), 8));
    const BitmapLock lock(map.get());
    check(bool(lock));
    std::memset(lock.bits(), 0, size_t(map->BytesPerLine()) * map->Height());
    return map;
}

} // namespace

ZOVERR Despeckle(CImage *image, CImage **map)
{
    *map = nullptr;
    return guarded([&] {
        check_depth(image, 1);
        std::unique_ptr<CImage> blocks = new_block_map(image);
        {
            const LockedPixels noise(blocks.get()), page(image);
            mark_noise(noise, page);
            keep_majority(noise);
            if (!count_thin_pixels(noise, page))
                return ZOV_OK;
            spread_flags(noise);
            if (!class_blocks(noise))
                return ZOV_OK;
            clean_lightly(noise, page, nullptr);
            clean_strongly(noise, page, nullptr);
        }
        *map = blocks.release();
        return ZOV_OK;
    });
}

ZOVERR Despeckle(HIMG handle)
{
    return status_of([&] {
        const ImageTurn turn(handle, PageUse::CHANGES);
        CImage before, *image = check(turn.image()), *map = nullptr;
        check(before.GetImageArea(image, nullptr, nullptr, IMG_STRETCH_DELETE));
        check_code(Despeckle(image, &map));
        const std::unique_ptr<CImage> noise(map);
        if (!noise)
            return;
        const LockedPixels page(image);
        bring_back_rims(page, LockedPixels(&before));
        bring_back_dots(page, before);
    });
}

ZOVERR Speckle44(CImage *map, CImage *image) { return page_step(map, image, mark_noise); }
ZOVERR Median3GrayBW(CImage *map) { return map_step(map, keep_majority); }
ZOVERR Median5GrayBW(CImage *map) { return map_step(map, keep_wide_majority); }
ZOVERR Dilatation8GrayBW(CImage *map) { return map_step(map, spread_flags); }

ZOVERR Speckle6(CImage *map, CImage *image, int32_t &nothing)
{
    nothing = 1;
    return page_step(map, image, [&](const BitmapView &blocks, const BitmapView &page) {
        nothing = !count_thin_pixels(blocks, page);
    });
}

ZOVERR FilterGray8(CImage *map, int32_t &nothing)
{
    return map_step(map, [&](const BitmapView &blocks) {
        if (blocks.width >= 8 && blocks.height >= 8)
            nothing = !class_blocks(blocks);
    });
}

ZOVERR CustomFilt9(CImage *map, CImage *image, CImage *mask, const uint8_t *table, int32_t mode)
{
    return masked_step(map, image, mask, [&](const BitmapView &blocks, const BitmapView &page, const BitmapView *out) {
        filter_blocks(blocks, page, out, table, mode == 0);
    });
}

ZOVERR Erosion3(CImage *map, CImage *image, CImage *mask) { return masked_step(map, image, mask, clean_lightly); }
ZOVERR BlockFilt(CImage *map, CImage *image, CImage *mask) { return masked_step(map, image, mask, open_lightly); }
ZOVERR Erosion8(CImage *map, CImage *image, CImage *mask) { return masked_step(map, image, mask, clean_strongly); }
ZOVERR EroDil8(CImage *map, CImage *image, CImage *mask) { return masked_step(map, image, mask, open_strongly); }

ZOVERR ImgErosion4(HIMG image)
{
    return filter_handle(image, [](const BitmapView &page) { erode(page, Neighbours::Four); });
}
ZOVERR ImgErosion8(HIMG image)
{
    return filter_handle(image, [](const BitmapView &page) { erode(page, Neighbours::Eight); });
}
ZOVERR ImgDilatation4(HIMG image)
{
    return filter_handle(image, [](const BitmapView &page) { dilate(page, Neighbours::Four); });
}
ZOVERR ImgDilatation8(HIMG image)
{
    return filter_handle(image, [](const BitmapView &page) { dilate(page, Neighbours::Eight); });
}

ZOVERR ImgCustomFilt9(HIMG image, const uint8_t *table)
{
    return filter_handle(image, [&](const BitmapView &page) {
        if (!table)
            throw ZOV_NULL_POINTER;
        filter_page(page, table);
    });
}
