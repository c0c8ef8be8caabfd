// Copies of rectangles, in the same size or another one.
//
// Where sizes differ, the larger number of lines or columns is spread evenly over the smaller one. A smaller 1-bit copy
// may pick one pixel of each group, or be black where any or where all pixels of the group are.

#include <algorithm>
#include <cstring>
#include <vector>

#include "IMG/Kernels/spread.h"
#include "IMG/areas/area.h"
#include "IMG/page/own_twin.h"
#include "imgapi.h"
#include "qvkit/kernels.h"
#include "rects.h"

// Copies rectangles between images of one depth, and cuts areas out into new images, scaled if
// asked. GetImageArea settles the mode, creates the destination and passes the pixels to CopyRect
// or, for grey shrinking, to Scale2Gray. CopyRect decides which source lines meet which
// destination line, while LineCopy does the same for the columns. Both images stay locked while
// lines are copied, and the depth check here guards the scaling paths.
bool plain_depth(int32_t bitsPerPixel)
{
    return bitsPerPixel == 1 || bitsPerPixel == 4 || bitsPerPixel == 8 || bitsPerPixel == 24;
}

namespace {

constexpr int EXCHANGED_COLORS = 25; // the kernels' depth for 24 bits with the outer bytes exchanged

// Writes lines of the source into the span of a destination line.
class LineCopy {
public:
    // Bytes are exchanged only at 24 bits and only when exactly one of the two images has the BGR
    // flag.
    LineCopy(const CImage &to, const RECT &toRect, const CImage &from, const RECT &fromRect, int32_t mode)
        : depth_(to.BitsPerPixel()), mode_(mode), toX_(toRect.left), toWidth_(width_of(toRect)), fromX_(fromRect.left),
          fromWidth_(width_of(fromRect)),
          kernelDepth_(depth_ == 24 && (to.GetFormat() ^ from.GetFormat()) & IMG_FORMAT_BGR ? EXCHANGED_COLORS : depth_)
    {
    }

    // Equal widths with exchanged colours go through SampleLine too, because CopyBitSpan would
    // leave the byte order as it is.
    void copy(uint8_t *to, const uint8_t *from) const
    {
        if (toWidth_ > fromWidth_)
            ReplicateLine(to, toX_, toWidth_, from, fromX_, fromWidth_, kernelDepth_);
        else if (toWidth_ < fromWidth_ && mode_ != IMG_STRETCH_DELETE)
            ShrinkBitsLine(to, toX_, toWidth_, from, fromX_, fromWidth_, mode_ == IMG_STRETCH_OR ? 0 : 1);
        else if (toWidth_ < fromWidth_ || kernelDepth_ == EXCHANGED_COLORS)
            SampleLine(to, toX_, toWidth_, from, fromX_, fromWidth_, kernelDepth_);
        else
            CopyBitSpan(to, toX_ * depth_, from, fromX_ * depth_, toWidth_ * depth_);
    }

    // The written line is already scaled and in the destination's colour order, so a plain copy
    // with the real depth is enough.
    void repeat(uint8_t *to, const uint8_t *written) const
    {
        CopyBitSpan(to, toX_ * depth_, written, toX_ * depth_, toWidth_ * depth_);
    }

private:
    // The order matters: kernelDepth_ is computed from depth_, which must be initialised before
    // it.
    int32_t depth_, mode_, toX_, toWidth_, fromX_, fromWidth_, kernelDepth_;
};

// The lines y to end - 1 as one: black where any of them is, or where all are.
void merge_lines(std::vector<uint8_t> &merged, const CImage &image, const RECT &rect, int32_t y, int32_t end, bool any)
{
    // Takes whole bytes: columns 10 to 20 need bytes 1 and 2. Neighbouring pixels are merged
    // along, but the copy reads only the columns of the rectangle.
    const int32_t first = rect.left / 8, bytes = (rect.right + 7) / 8 - first;
    // Starts from the value that changes nothing: 0 for OR, all bits for AND.
    std::fill(merged.begin(), merged.end(), any ? 0 : 0xFF);
    for (; y < end; ++y)
        (any ? OrLine : AndLine)(merged.data() + first, image.GetLineAddress(y) + first, bytes);
}

} // namespace

int32_t CImage::CopyRect(const RECT *rect, CImage *source, const RECT *sourceRect, int32_t stretchMode)
{
    const RECT to = rect ? *rect : Bounds(), from = sourceRect ? *sourceRect : source->Bounds();
    if (source->bitsPerPixel_ != bitsPerPixel_)
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    if (!source->RectValidate(&from) || !RectValidate(&to))
        return 0;
    if (stretchMode < IMG_STRETCH_DELETE || stretchMode >= IMG_STRETCH_GRAY)
        return SetImgErrorCode(ZOV_PARAMETER);
    const int32_t toHeight = height_of(to), fromHeight = height_of(from);
    const bool sameSize = toHeight == fromHeight && width_of(to) == width_of(from);
    if (!sameSize && !plain_depth(bitsPerPixel_))
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    // The copy is another image, so the inner call cannot come back to this branch.
    if (source == this && Overlap(to, from)) { // no line may be read after it was written
        const std::unique_ptr<CImage> copy(ImageConstructor(0));
        return copy ? copy->GetImageArea(this, &from, nullptr, IMG_STRETCH_DELETE) &&
                          CopyRect(&to, copy.get(), nullptr, stretchMode)
                    : SetImgErrorCode(ZOV_NO_MEMORY);
    }
    BitmapLock lock(this), sourceLock(source);
    if (!lock || !sourceLock)
        return 0;

    const bool shrinks = toHeight < fromHeight || width_of(to) < width_of(from);
    // Merging makes sense only for a 1-bit image that shrinks in some direction. Below, mode is
    // also tested as yes or no, which needs the delete mode to be zero.
    const int32_t mode = shrinks && bitsPerPixel_ == 1 ? stretchMode : int32_t(IMG_STRETCH_DELETE);
    const LineCopy line(*this, to, *source, from, mode);
    if (toHeight < fromHeight) {
        Spread groups(fromHeight, toHeight);
        std::vector<uint8_t> merged(mode ? source->bytesPerLine_ : 0);
        int32_t next = from.top + (mode ? 0 : fromHeight / toHeight / 2);
        for (int32_t y = to.top; y < to.bottom; ++y) {
            const int32_t first = next;
            next += groups.next();
            if (mode)
                merge_lines(merged, *source, from, first, next, mode == IMG_STRETCH_OR);
            line.copy(GetLineAddress(y), mode ? merged.data() : source->GetLineAddress(first));
        }
        return 1;
    }
    // Here the destination is at least as high as the source, so the roles change: each source
    // line fills a group of destination lines.
    Spread copies(toHeight, fromHeight);
    for (int32_t y = to.top, next = from.top; next < from.bottom; ++next) {
        const uint8_t *written = GetLineAddress(y);
        line.copy(GetLineAddress(y), source->GetLineAddress(next));
        for (int32_t end = y++ + copies.next(); y < end; ++y)
            line.repeat(GetLineAddress(y), written);
    }
    return 1;
}

namespace {

int32_t scaled_resolution(int32_t resolution, int32_t to, int32_t from)
{
    // Half the divisor rounds to the nearest: 300 scaled from 1000 to 333 pixels gives 100400 /
    // 1000 = 100. The product is taken in 64 bits, and the result never falls below 1.
    return int32_t(std::clamp<int64_t>((from / 2 + int64_t(resolution) * to) / from, 1, INT32_MAX));
}

} // namespace

int32_t CImage::GetImageArea(CImage *source, const RECT *rect, const SIZE *size, int32_t stretchMode)
{
    if (!source->IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    const RECT from = rect ? *rect : source->Bounds();
    if (!source->RectValidate(&from))
        return 0;
    const SIZE area = {width_of(from), height_of(from)}, to = size ? *size : area;
    if (to.cx < 1 || to.cy < 1 || source == this)
        return SetImgErrorCode(ZOV_PARAMETER);

    const int32_t sourceDepth = source->bitsPerPixel_;
    // Growing or keeping the size in both directions needs no mode; shrinking in just one keeps
    // the caller's.
    int32_t mode = to.cx >= area.cx && to.cy >= area.cy ? int32_t(IMG_STRETCH_DELETE) : stretchMode;
    // Merging by OR or AND is for 1-bit sources, grey for any plain depth; other requests fall
    // back to picking pixels.
    if (!plain_depth(sourceDepth) || (sourceDepth != 1 && mode != IMG_STRETCH_GRAY))
        mode = IMG_STRETCH_DELETE;
    const bool grey = mode == IMG_STRETCH_GRAY;
    const bool colored = sourceDepth == 24 || source->palette_;
    const SIZE resolution = {scaled_resolution(source->xres_, to.cx, area.cx),
                             scaled_resolution(source->yres_, to.cy, area.cy)};
    const OwnTwin twin(*this, source);
    BitmapLock sourceLock(source); // creating an image may put idle ones to rest
    // A grey copy is 24 bits deep for a coloured source and 8 otherwise, even from 1 bit; other
    // copies keep the depth, which CopyRect insists on.
    if (!sourceLock || !Create(to, resolution, !grey ? sourceDepth : colored ? 24 : 8))
        return 0;
    // Copied 8-bit pixels are still indices and need the source's palette. A grey result has 8
    // bits only if the source has none.
    if (bitsPerPixel_ == 8 && !SetPalette(source->palette_.get()))
        return 0;
    const RECT whole = Bounds();
    return grey ? Scale2Gray(&whole, source, &from, 255) : CopyRect(&whole, source, &from, mode);
}
