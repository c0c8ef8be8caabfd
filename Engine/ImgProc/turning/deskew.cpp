// Straightens a page: a quarter turn where it lies on its side, then a small rotation.
//
// Grey and colour pages are blended (unless the thread's settings say otherwise); all others are sheared, and
// characters of slightly sloping black and white pages are mended where the shears cut them.

#include <cfenv>
#include <cmath>

#include "Ground/thread_settings.h"
#include "IMG/image_calls.h"
#include "IMG/shared_bitmap.h"
#include "IMG/slope.h"
#include "IMG/text_layer.h"
#include "ImgProc/turning/blend_rotation.h"
#include "ImgProc/turning/shear.h"
#include "imgproc.h"
#include "zovcore.h"

uint32_t ImgSetFpuControl()
{
    const int previous = std::fegetround();
    std::fesetround(FE_TONEAREST);
    return uint32_t(previous);
}

namespace {

constexpr int SMALLEST_BLENDED = 5; // per mille that are worth blending a page

void check_depth(const CImage &image)
{
    const int depth = image.BitsPerPixel();
    if (depth != 1 && depth != 4 && depth != 8 && depth != 24)
        throw ZOV_IMG_DEPTH;
}

void copy_lines(const BitmapView &from, const BitmapView &to, size_t bytes)
{
    for (int y = 0; y < from.height; ++y)
        std::memcpy(to.line(y), from.line(y), bytes);
}

void shear_and_mend(const BitmapView &page, ColumnRange range, const Residual &slope, uint8_t fill, int budget)
{
    const size_t bytes = size_t(page.width + 7) / 8;
    const int toward = slope.x > 0 ? 1 : -1;
    OwnedBitmap sheared(page.width, page.height, page.width);
    copy_lines(page, sheared, bytes); // columns outside the range stay
    ShearSteps steps = shear_columns(page, sheared, 1, range, -slope.x, slope.y, fill);
    const OwnedBitmap turned = transpose(sheared);
    const OwnedBitmap mended = turned;
    mend_steps(turned, mended, steps, toward, budget);
    transpose(mended, sheared);

    copy_lines(sheared, page, bytes);
    steps = shear_rows(sheared, page, 1, range, -slope.x, slope.y, fill);
    copy_lines(page, sheared, bytes);
    mend_steps(sheared, page, steps, -toward, budget);
}

void shear(CImage &image, ColumnRange range, const Residual &slope)
{
    check(own_pixels(image));
    const LockedPixels page(&image);
    const int depth = image.BitsPerPixel();
    const auto fill = uint8_t(GetDeskewFillValue(&image));
    if (depth == 1 && ZovGetImgTLS()->reconstAngle > std::abs(slope.per_mille())) {
        shear_and_mend(page, range, slope, fill, 4 * (image.XRes() + image.YRes()));
        return;
    }
    const size_t bytes = (size_t(page.width) * size_t(depth) + 7) / 8;
    OwnedBitmap copy(page.width, page.height, page.width * depth);
    copy_lines(page, copy, bytes);
    shear_columns(page, copy, depth, range, -slope.x, slope.y, fill);
    shear_rows(copy, page, depth, range, -slope.x, slope.y, fill);
}

void deskew(CImage &image, const POINT &slope, int limit)
{
    const Residual residual = checked_slope(slope);
    check_depth(image);
    const bool blended = is_blended(image);
    check(ImageRotate(&image, residual.rotation));
    const LetterPlaces places(image);
    progress_step();
    if (limit < 0)
        limit = blended ? SMALLEST_BLENDED : SMALLEST_SLOPE;
    if (!residual.below(limit)) {
        if (blended)
            rotate_by_tangent(image, double(residual.x) / residual.y);
        else
            shear(image, {0, image.Width()}, residual);
        if (image.ZoneCount() && !image.GetGray())
            image.DeskewZones(&slope, limit);
        ZovTrace(TRACE_LINE, " - ImageDeskew: slope = %d\n", residual.per_mille());
        image.SetSlope(residual.per_mille());
        places.lead(image);
    }
    progress_step();
}

void shear_half(CImage &image, ColumnRange range, const POINT &slope, int limit)
{
    const Residual residual = checked_slope(slope);
    if (!residual.below(limit) && range.first < range.end)
        shear(image, range, residual);
}

void rotate_degrees(CImage &image, double degrees)
{
    if (image.BitsPerPixel() != 8 && image.BitsPerPixel() != 24)
        throw ZOV_IMG_DEPTH;
    if (!std::isfinite(degrees))
        throw ZOV_PARAMETER;
    static constexpr int TURNS[] = {IMG_ROTATE_NO, IMG_ROTATE_LEFT, IMG_ROTATE_DOWN, IMG_ROTATE_RIGHT, IMG_ROTATE_NO};
    const SplitAngle angle(degrees);
    check(ImageRotate(&image, TURNS[angle.quarters]));
    if (angle.rest != 0) {
        rotate_by_tangent(image, std::tan(angle.rest));
        image.SetPdfInfo(nullptr); // the page does not remember by how much it was turned
    }
}

} // namespace

int32_t ImageDeskew(CImage *image, const POINT *slope, int32_t limit)
{
    ImgSetFpuControl();
    return success_of([&] { deskew(*image, *slope, limit); });
}

int32_t ImageDeskew2(CImage *image, int32_t column, const POINT *left, const POINT *right, int32_t limit)
{
    ImgSetFpuControl();
    return success_of([&] {
        checked_slope(*left);
        check_depth(*image);
        const int depth = image->BitsPerPixel(), smallest = limit < 0 ? SMALLEST_SLOPE : limit;
        const int64_t wholeByte = int64_t(depth) * column / 8 * 8 / depth;
        const int middle = int(std::clamp<int64_t>(wholeByte, 0, image->Width()));
        shear_half(*image, {0, middle}, *left, smallest);
        shear_half(*image, {middle, image->Width()}, *right, smallest);
    });
}

int32_t ImageRotateA(CImage *image, double degrees)
{
    ImgSetFpuControl();
    return success_of([&] { rotate_degrees(*image, degrees); });
}
