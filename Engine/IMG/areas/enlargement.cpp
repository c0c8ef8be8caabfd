// Larger copies of 8-bit areas: twice the size, and one and a half times.
//
// Source lines keep their pixels; what lies between two of them is estimated. The old forms take the mean of the two,
// the current ones a curve through four, which keeps the edges of strokes sharper.

#include <algorithm>

#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "IMG/grey.h"
#include "qvkit/kernels.h"

namespace {

constexpr int32_t CURVE_POINTS = 3; // that a line or a column needs for curves; smaller areas take means

// Where source line i goes.
int32_t doubled(int32_t i) { return 2 * i; }
int32_t grown_by_half(int32_t i) { return i + (i + 1) / 2; }

// Fills the lines that no source line went to, from those that one did.
void fill_gaps(CImage &out, int32_t lines, int32_t (*place)(int32_t), bool curves)
{
    for (int32_t i = 0; i + 1 < lines; ++i) {
        const int32_t above = place(i), below = place(i + 1), gap = above + 1;
        if (gap == below)
            continue;
        if (curves && i > 0 && i + 2 < lines)
            InterpLine8(out.GetLineAddress(place(i - 1)), out.GetLineAddress(above), out.GetLineAddress(gap),
                        out.GetLineAddress(below), out.GetLineAddress(place(i + 2)), out.Width());
        else
            AverageLine8(out.GetLineAddress(above), out.GetLineAddress(gap), out.GetLineAddress(below), out.Width());
    }
}

ZOVERR enlarge(CImage *out, CImage *image, const RECT *rect, bool twice, bool curves)
{
    return flat([&]() -> ZOVERR {
        if (image->BitsPerPixel() != 8)
            return RetImgErrorCode(ZOV_IMG_DEPTH);
        const RECT area = rect ? *rect : image->Bounds();
        if (!image->RectValidate(&area))
            return failure();
        auto larger = [=](int32_t v) { return v > INT32_MAX / 2 ? INT32_MAX : v + (twice ? v : v / 2); };
        const int32_t width = width_of(area), lines = height_of(area);
        BitmapLock imageLock(image);
        if (!imageLock ||
            !out->Create({larger(width), larger(lines)}, {larger(image->XRes()), larger(image->YRes())}, 8))
            return failure();
        BitmapLock lock(out);
        if (!lock)
            return failure();

        const bool curved = curves && width >= CURVE_POINTS;
        auto enlargeLine =
            twice ? (curved ? DoubleLine8Interp : DoubleLine8) : (curved ? Scale3To2Line8 : Scale3To2Line8Linear);
        auto place = twice ? doubled : grown_by_half;
        for (int32_t i = 0; i < lines; ++i)
            enlargeLine(out->GetLineAddress(place(i)), image->GetLineAddress(area.top + i) + area.left, width);
        fill_gaps(*out, lines, place, curves && lines >= CURVE_POINTS);
        if (twice)
            std::copy_n(out->GetLineAddress(2 * lines - 2), out->Width(), out->GetLineAddress(2 * lines - 1));
        return ZOV_OK;
    });
}

} // namespace

ZOVERR ImgDup(CImage *out, CImage *image, const RECT *rect) { return enlarge(out, image, rect, true, true); }
ZOVERR ImgDup_Old(CImage *out, CImage *image, const RECT *rect) { return enlarge(out, image, rect, true, false); }
ZOVERR Img3_2_Res(CImage *out, CImage *image, const RECT *rect) { return enlarge(out, image, rect, false, true); }
ZOVERR Img3_2_Res_Old(CImage *out, CImage *image, const RECT *rect) { return enlarge(out, image, rect, false, false); }

void ImgGetGrayWeights(uint32_t *red, uint32_t *green, uint32_t *blue)
{
    *red = RED_WEIGHT;
    *green = GREEN_WEIGHT;
    *blue = BLUE_WEIGHT;
}
