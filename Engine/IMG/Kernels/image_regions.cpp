// Components and outlines of an image: its checks, its lock, and the kernels on its bits.
#include <new>
#include <vector>

#include "IMG/Kernels/outline_paths.h"
#include "img.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

// Answers work(bits, bytes per line, rectangle), or 0 with the reason in the image error word.
template <class Work>
int32_t with_bits(CImage *image, const RECT *rect, uint16_t depth, Work work)
{
    // Depth and rectangle are checked before the lock, so a refused call does not touch the bits.
    if (image->BitsPerPixel() != depth)
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    if (rect && !image->RectValidate(rect))
        return 0;
    // Held until work has returned, so work must not keep the pointer it gets.
    const BitmapLock lock(image);
    if (!lock)
        return 0;
    uint8_t *bits = lock.bits();
    int32_t stride = image->BytesPerLine();
    if (image->GetFormat() & IMG_FORMAT_BOTTOMUP) {
        bits = bits::line_at(bits, image->Height() - 1, stride);
        stride = -stride;
    }
    return work(bits, stride, rect ? *rect : image->Bounds());
}

// The same for the component searches, which need room for two lists of runs.
template <class Search>
int32_t with_runs(CImage *image, const RECT *rect, Search search)
{
    // Runs of one colour need a gap between them, so a line of 7 pixels has at most (7 + 1) / 2 =
    // 4; two more are spare. One array holds both lists.
    return with_bits(image, rect, 1, [&](const uint8_t *bits, int32_t stride, const RECT &area) -> int32_t {
        const int32_t pairs = (area.right - area.left + 1) / 2 + 2;
        std::vector<RUN> runs;
        // Turns a failed allocation into an error code, so that the exception does not reach the
        // callers.
        try {
            runs.resize(2 * size_t(pairs));
        } catch (const std::bad_alloc &) {
            return SetImgErrorCode(ZOV_NO_MEMORY);
        }
        return search(bits, stride, runs.data(), pairs, &area);
    });
}

template <class Region>
int32_t box_of(CImage *image, const POINT *point, RECT *box, const RECT *bounds)
{
    return with_bits(image, bounds, 1, [=](const uint8_t *bits, int32_t stride, const RECT &area) {
        BoxPath path(point->x, point->y);
        // A walk that fails leaves the caller's box as it was.
        if (!RegionWalk<Region>(bits, stride, area).run(point->x, point->y, path))
            return SetImgErrorCode(ZOV_PARAMETER);
        *box = path.box;
        return 1;
    });
}

// Directions of a walk with KONTUR_END behind them.
template <class Region>
int32_t closed_chain(CImage *image, const POINT *point, uint8_t *codes, int32_t capacity, const RECT *bounds)
{
    return with_bits(image, bounds, 1, [=](const uint8_t *bits, int32_t stride, const RECT &area) {
        // Even an empty chain needs one byte for KONTUR_END.
        if (capacity < 1)
            return -1;
        // Holds back the last byte: capacity 5 takes four directions and the end mark. A chain of
        // just four steps is complete and answers 4; a fifth step turns the answer into -1, with
        // the four codes and the mark still written.
        ChainPath path(codes, capacity - 1);
        RegionWalk<Region>(bits, stride, area).run(point->x, point->y, path);
        codes[path.count] = KONTUR_END;
        return path.full ? -1 : path.count;
    });
}

// Writes no end mark, and a full buffer is answered with the negative count even if the chain just
// fits: with capacity 8, 7 steps give 7, while 8 or more give -8.
int32_t value_chain(const uint8_t *bits, int32_t stride, const RECT &bounds, uint8_t value, const POINT *point,
                    uint8_t *codes, int32_t capacity)
{
    ChainPath path(codes, capacity);
    RegionWalk<ValueRegion>(bits, stride, bounds, {value}).run(point->x, point->y, path);
    return path.count < capacity ? path.count : -path.count;
}

} // namespace

int32_t ImageSegmentation(CImage *image, const RECT *rect, SegmentCallback callback, void *user)
{
    // The pack stands for bits, stride, runs, pairs and &area in the order with_runs passes them,
    // so the kernel's first five parameters must match. The callback's type chooses between the
    // two overloads.
    return with_runs(image, rect, [=](auto... area) { return SegmentRuns(area..., callback, user); });
}

int32_t ImageSegmentation(CImage *image, const RECT *rect, SegmentCountCallback callback, void *user)
{
    return with_runs(image, rect, [=](auto... area) { return SegmentRunsCount(area..., callback, user); });
}

int32_t ImageSegmentation0(CImage *image, const RECT *rect, SegmentCallback callback, void *user)
{
    return with_runs(image, rect, [=](auto... area) { return SegmentWhiteRuns(area..., callback, user); });
}

int32_t ImageSegmentation0(CImage *image, const RECT *rect, SegmentCountCallback callback, void *user)
{
    return with_runs(image, rect, [=](auto... area) { return SegmentWhiteRunsCount(area..., callback, user); });
}

int32_t ImageSegmentationStep(CImage *image, const RECT *rect, SegmentCallback callback, int32_t lineStep,
                              int32_t maxSteps, void *user)
{
    // 0 asks for a default that grows with the image's two values: 300 and 200 give (300 + 200) *
    // 4 = 2000 steps.
    if (maxSteps == 0)
        maxSteps = (image->XRes() + image->YRes()) * 4;
    return with_runs(image, rect,
                     [=](auto... area) { return SegmentRunsStep(area..., callback, lineStep, maxSteps, user); });
}

int32_t ImageSegment1(CImage *image, const POINT *point, RECT *box, const RECT *bounds)
{
    return box_of<BlackRegion>(image, point, box, bounds);
}

int32_t ImageSegment0(CImage *image, const POINT *point, RECT *box)
{
    // The null makes with_bits take the whole bounds of the image.
    return box_of<WhiteRegion>(image, point, box, nullptr);
}

int32_t ImageSegment1l(CImage *image, const POINT *point, RECT *box, const RECT *bounds)
{
    return with_bits(image, bounds, 1, [=](const uint8_t *bits, int32_t stride, const RECT &area) {
        // Right and bottom are exclusive, so this is the single pixel at the point. Kontur1l
        // starts its search there without a check of its own.
        const RECT pixel{point->x, point->y, point->x + 1, point->y + 1};
        if (!RContainsRect(&area, &pixel))
            return SetImgErrorCode(ZOV_PARAMETER);
        // Answers the column where the outline starts, not a 1 for success as box_of does, so
        // column 0 is a valid answer too.
        return Kontur1l(bits, stride, point->x, point->y, &area, box);
    });
}

int32_t ImageContur(CImage *image, const POINT *point, uint8_t *codes, int32_t capacity, const RECT *bounds)
{
    return closed_chain<BlackRegion>(image, point, codes, capacity, bounds);
}

int32_t ImageContur0(CImage *image, const POINT *point, uint8_t *codes, int32_t capacity)
{
    return closed_chain<WhiteRegion>(image, point, codes, capacity, nullptr);
}

int32_t ImageConturC(CImage *image, uint8_t value, const POINT *point, uint8_t *codes, int32_t capacity,
                     const RECT *bounds)
{
    return with_bits(image, bounds, 8, [=](const uint8_t *bits, int32_t stride, const RECT &area) {
        return value_chain(bits, stride, area, value, point, codes, capacity);
    });
}

int32_t ImageConturC(const tagIMAGE *image, uint8_t value, const POINT *point, uint8_t *codes, int32_t capacity,
                     const RECT *bounds)
{
    const RECT all{0, 0, image->width, image->height};
    if (image->bitsPerPixel != 8)
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    if (bounds && !RContainsRect(&all, bounds))
        return SetImgErrorCode(ZOV_IMG_RECT);
    return value_chain(image->bits, image->bytesPerLine, bounds ? *bounds : all, value, point, codes, capacity);
}

int32_t ImageSegmentContour(CImage *image, const RECT *rect, int32_t mode, ContourCallback callback, void *user)
{
    return with_bits(image, rect, 1, [=](uint8_t *bits, int32_t stride, const RECT &area) {
        // Carries over the line order that with_bits has settled, so the stride may be negative
        // here. The view lives on the stack and must not be kept by the callee, which is the
        // overload for tagIMAGE.
        const tagIMAGE view{bits, image->Width(), image->Height(), stride, image->XRes(), image->YRes(), 1};
        return ImageSegmentContour(&view, 1, &area, mode, callback, user);
    });
}
