// Copies of areas in another depth.

#include <vector>

#include "Ground/stop_point.h"
#include "IMG/areas/area.h"
#include "IMG/grey.h"
#include "IMG/page/own_twin.h"
#include "imgapi.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

// Turns lines of one depth into lines of another.
class DepthConversion {
public:
    // Builds the grey table once for the whole area; without a palette it stays unset and must not
    // be read.
    DepthConversion(const CImage &source, const RECT &rect, int32_t depth)
        : from_(source.BitsPerPixel()), to_(depth), x_(rect.left), n_(width_of(rect)),
          palette_(source.GetPaletteAddress())
    {
        if (palette_)
            greys_ = greys_of(palette_);
    }

    // The line passed in starts at column 0 of the source; the offset to the area is added here,
    // in bytes that depend on the depth.
    void convert(const uint8_t *line, uint8_t *out)
    {
        switch (from_) {
        case 1: bits(line, out); break;
        case 4: (to_ == 8 ? Gray4To8Line : Gray4To24Line)(line + x_ / 2, out, x_ % 2, n_); break;
        case 8: bytes(line + x_, out); break;
        default:
            (to_ == 8 ? RgbToGrayLine : RgbToGray4Line)(line + 3 * ptrdiff_t(x_), out, n_, RED_WEIGHT, GREEN_WEIGHT,
                                                        BLUE_WEIGHT);
        }
    }

private:
    void bits(const uint8_t *line, uint8_t *out) const
    {
        // For x = 10 and 30 pixels, first is 2 and end 32: six pixels from the first byte, three
        // whole bytes, and none left over. A middle of -1 means that the area starts and ends in
        // the same byte.
        const int32_t first = x_ % 8, end = first + n_;
        const int32_t middle = end / 8 - 1;
        auto expand = to_ == 4 ? Bits1To4Line : to_ == 8 ? Bits1To8Line : Bits1To24Line;
        expand(line + x_ / 8, out, first, middle, end % 8);
    }

    void bytes(const uint8_t *line, uint8_t *out)
    {
        if (to_ == 24) {
            PalToRgbLine(line, out, n_, palette_);
        } else if (to_ == 8) {
            LutLine8(line, out, n_, greys_.data());
        } else if (palette_) {
            // The width never changes for one conversion, so only the first line allocates.
            line_.resize(n_);
            LutLine8(line, line_.data(), n_, greys_.data());
            Gray8To4Line(0, out, line_.data(), n_);
        } else {
            Gray8To4Line(0, out, line, n_);
        }
    }

    int32_t from_, to_, x_, n_;
    const uint8_t *palette_;
    std::array<uint8_t, 256> greys_;
    // Holds greys on the way from palette indices to 4 bits; it makes convert unfit for calls from
    // several threads on one object.
    std::vector<uint8_t> line_;
};

} // namespace

int32_t CImage::ConvertImageArea(CImage *source, uint16_t bitsPerPixel, const RECT *rect)
{
    if (source->bitsPerPixel_ == bitsPerPixel && !source->palette_)
        return GetImageArea(source, rect, nullptr, IMG_STRETCH_DELETE);
    // Tested before the bitmap and rectangle checks, so those are left to ImageCutThreshold.
    if (bitsPerPixel == 1)
        return ImageCutThreshold(this, source, 128, rect);
    if (!source->IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    const RECT from = rect ? *rect : source->Bounds();
    if (!source->RectValidate(&from))
        return 0;
    if (!plain_depth(source->bitsPerPixel_) || !plain_depth(bitsPerPixel))
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    // Reading and writing the same image cannot work, as Create gives it a new size and depth
    // first.
    if (source == this)
        return SetImgErrorCode(ZOV_PARAMETER);

    // Declared before both locks, so it is destroyed after they are released, on every way out.
    const OwnTwin twin(*this, source);
    BitmapLock sourceLock(source);
    if (!sourceLock || !Create({width_of(from), height_of(from)}, source->Resolution(), bitsPerPixel))
        return 0;
    BitmapLock lock(this);
    if (!lock)
        return 0;
    DepthConversion line(*source, from, bitsPerPixel);
    for (int32_t y = 0; y < height_; ++y) {
        if (y % 64 == 0)
            stop_point();
        line.convert(source->GetLineAddress(from.top + y), GetLineAddress(y));
    }
    return 1;
}
