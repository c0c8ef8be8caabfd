// Copies of areas in another depth.

#include <vector>

#include "IMG/area.h"
#include "IMG/grey.h"
#include "imgapi.h"
#include "imgproc.h"
#include "kernels.h"

namespace {

// Turns lines of one depth into lines of another.
class DepthConversion {
public:
    // The greys are worked out once here and stay unset without a palette, so they may be read
    // only where there is one.
    DepthConversion(const CImage &source, const RECT &rect, int32_t depth)
        : m_from(source.BitsPerPixel()), m_to(depth), m_x(rect.left), m_n(width_of(rect)),
          m_palette(source.GetPaletteAddress())
    {
        if (m_palette)
            m_greys = greys_of(m_palette);
    }

    void convert(const uint8_t *line, uint8_t *out)
    {
        switch (m_from) {
        case 1: bits(line, out); break;
        // Two pixels share a byte: x = 5 starts in byte 2 at its second pixel.
        case 4:
            (m_to == 8 ? Gray4To8Line : Gray4To24Line)(line + m_x / 2, out, m_x % 2, m_n);
            break;
        case 8: bytes(line + m_x, out); break;
        default:
            (m_to == 8 ? RgbToGrayLine : RgbToGray4Line)(line + 3 * ptrdiff_t(m_x), out, m_n, RedWeight, GreenWeight,
                                                         BlueWeight);
        }
    }

private:
    void bits(const uint8_t *line, uint8_t *out) const
    {
        // For x = 3 and 20 pixels, first is 3 and end 23: five pixels from the first byte, one
        // whole byte in the middle and seven pixels from the last. An area within a single byte
        // gives a middle of -1.
        const int32_t first = m_x % 8, end = first + m_n;
        const int32_t middle = end / 8 - 1;
        auto expand = m_to == 4 ? Bits1To4Line : m_to == 8 ? Bits1To8Line : Bits1To24Line;
        expand(line + m_x / 8, out, first, middle, end % 8);
    }

    void bytes(const uint8_t *line, uint8_t *out)
    {
        if (m_to == 24) {
            PalToRgbLine(line, out, m_n, m_palette);
        } else if (m_to == 8) {
            // Equal depths get here only with a palette, since ConvertImageArea copies the others
            // directly; so the greys are filled.
            LutLine8(line, out, m_n, m_greys.data());
        } else if (m_palette) {
            m_line.resize(m_n);
            // Gray8To4Line wants greys, not palette indices, hence the detour through a scratch
            // line.
            LutLine8(line, m_line.data(), m_n, m_greys.data());
            Gray8To4Line(0, out, m_line.data(), m_n);
        } else {
            Gray8To4Line(0, out, line, m_n);
        }
    }

    int32_t m_from, m_to, m_x, m_n;
    // Borrowed from the source image, which has to keep its palette while lines are converted.
    const uint8_t *m_palette;
    std::array<uint8_t, 256> m_greys;
    std::vector<uint8_t> m_line;
};

} // namespace

int32_t CImage::ConvertImageArea(CImage *source, uint16_t bitsPerPixel, const RECT *rect)
{
    // With a palette, equal depths still need work: the indices become greys.
    if (source->m_bitsPerPixel == bitsPerPixel && !source->m_palette)
        return GetImageArea(source, rect, nullptr, IMG_STRETCH_DELETE);
    if (bitsPerPixel == 1)
        return ImageCutThreshold(this, source, 128, rect);
    if (!source->IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    const RECT from = rect ? *rect : source->Bounds();
    if (!source->RectValidate(&from))
        return 0;
    if (!plain_depth(source->m_bitsPerPixel) || !plain_depth(bitsPerPixel))
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    // Create would replace the very pixels that are still to be read.
    if (source == this)
        return SetImgErrorCode(ZOV_PARAMETER);

    // Taken before Create and held to the end, because the source is read until the last line.
    BitmapLock sourceLock(source);
    if (!sourceLock || !Create({width_of(from), height_of(from)}, source->Resolution(), bitsPerPixel))
        return 0;
    BitmapLock lock(this);
    if (!lock)
        return 0;
    DepthConversion line(*source, from, bitsPerPixel);
    for (int32_t y = 0; y < m_height; ++y)
        line.convert(source->GetLineAddress(from.top + y), GetLineAddress(y));
    return 1;
}
