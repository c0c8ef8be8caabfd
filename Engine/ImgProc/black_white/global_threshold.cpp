// One threshold for a whole page.
//
// The best split of a histogram is the one with the greatest variance between its two parts. For a page this runs
// twice: first over all pixels, then over one value for each dark and each light stretch of a line, the extreme one.
// The second histogram shows how deep strokes and how light the gaps between them are, whatever share of the page
// they take, so that a few thin letters count as much as a large picture.

#include "ImgProc/black_white/global_threshold.h"

#include <algorithm>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

int histogram_threshold(const uint32_t *histogram, int bins)
{
    constexpr int UNDECIDED = 128;
    if (bins < 1)
        return UNDECIDED;
    double count = 0, moment = 0;
    for (int i = 0; i < bins; ++i) {
        count += histogram[i];
        moment += double(i) * histogram[i];
    }
    double lowCount = 0, lowMoment = 0, best = 0;
    int split = 0;
    for (int i = 0; i < bins; ++i) {
        lowCount += histogram[i];
        lowMoment += double(i) * histogram[i];
        if (lowCount == 0)
            continue;
        if (count - lowCount <= 0)
            break;
        const double share = lowCount / count;
        const double distance = lowMoment / lowCount - (moment - lowMoment) / (count - lowCount);
        const double variance = distance * ((1 - share) * distance) * share;
        if (variance > best) {
            best = variance;
            split = i + 1;
        }
    }
    if (split == 0)
        return UNDECIDED;
    int next = split;
    while (next < bins && histogram[next] == 0)
        ++next;
    return (split + next) / 2 * 256 / bins;
}

namespace {

constexpr int SAMPLED_HEIGHT = 128; // higher areas are read on every fourth line

RECT area_of(const CImage *image, const RECT *rect)
{
    if (!rect)
        return image->Bounds();
    check(image->RectValidate(rect));
    return *rect;
}

int page_threshold(const CImage *image, const BitmapView &pixels, const RECT &area)
{
    const int depth = image->BitsPerPixel(), bins = depth == 4 ? 16 : 256;
    const int width = area.right - area.left, height = area.bottom - area.top;
    const int step = height > SAMPLED_HEIGHT ? 4 : 1;
    const uint8_t *palette = image->GetPaletteAddress();
    uint32_t histogram[256];
    HistogramAreaStep(histogram, pixels.bits, int32_t(pixels.stride), area.left, area.top, width, height, step, depth,
                      RED_WEIGHT, GREEN_WEIGHT, BLUE_WEIGHT, palette);
    const int first = histogram_threshold(histogram, bins);
    CutGlobalHistogram(uint32_t(first), histogram, pixels.bits, int32_t(pixels.stride), area.left, area.top, width,
                       height, step, depth, RED_WEIGHT, GREEN_WEIGHT, BLUE_WEIGHT, palette);
    return histogram_threshold(histogram, bins);
}

// Makes `out` the black-and-white image of an area.
void cut_area(CImage *out, CImage *image, const BitmapView &pixels, const RECT *rect, int threshold)
{
    const RECT area = area_of(image, rect);
    const SIZE size = {area.right - area.left, area.bottom - area.top};
    check(out->Create(size, image->Resolution(), 1));
    if (!rect)
        check(out->CopyZones(image, 1));
    const LockedPixels result(out);
    ThresholdAreaPal(result.bits, int32_t(result.stride), pixels.bits, int32_t(pixels.stride), uint32_t(threshold),
                     area.left, area.top, size.cx, size.cy, image->BitsPerPixel(), 0, 0, RED_WEIGHT, GREEN_WEIGHT,
                     BLUE_WEIGHT, image->GetPaletteAddress());
}

void check_depth(const CImage *image)
{
    const int depth = image->BitsPerPixel();
    if (depth != 4 && depth != 8 && depth != 24)
        throw ZOV_IMG_DEPTH;
}

} // namespace

int32_t ImageCutGlobal(CImage *out, CImage *image, uint16_t *threshold, const RECT *rect)
{
    return success_of([&] {
        check_depth(image);
        const RECT area = area_of(image, rect);
        const LockedPixels pixels(image);
        const int value = page_threshold(image, pixels, area);
        if (out)
            cut_area(out, image, pixels, rect, value);
        *threshold = uint16_t(value);
    });
}

int32_t ImageCutThreshold(CImage *out, CImage *image, uint16_t threshold, const RECT *rect)
{
    return success_of([&] {
        if (image->BitsPerPixel() == 1) {
            check(out->GetImageArea(image, nullptr, nullptr, IMG_STRETCH_DELETE));
            return;
        }
        check_depth(image);
        cut_area(out, image, LockedPixels(image), rect, std::min<int>(threshold, 255));
    });
}
