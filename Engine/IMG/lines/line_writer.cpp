// A bitmap that grows with its lines.
//
// Colour may arrive in one piece or as three planes, line by line or page by page; it is stored as it is or, where an
// 8-bit image was asked for, as grey.

#include "IMG/lines/line_writer.h"

#include <algorithm>
#include <cstring>

#include "Ground/stop_point.h"
#include "IMG/registry.h"
#include "imgapi.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

constexpr int32_t PLANES = CONV_PLANE_LINES | CONV_PLANES;
constexpr int64_t MAX_BITMAP = INT32_MAX;
constexpr int32_t FIRST_LINES = 1024; // of a page of unknown height

} // namespace

std::unique_ptr<LineWriter> LineWriter::open(CImage &image, SIZE size, SIZE resolution, uint16_t bitsPerPixel,
                                             const Format &format)
{
    if (!image.Create({size.cx, 0}, resolution, bitsPerPixel))
        return nullptr;
    Format used = format;
    used.grey = format.grey && bitsPerPixel == 8;
    used.layout = bitsPerPixel == 24 || used.grey ? format.layout & (PLANES | CONV_BGR) : 0;
    if (used.layout & CONV_PLANES && size.cy <= 0) { // where the second plane begins would be unknown
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    return std::unique_ptr<LineWriter>(new LineWriter(image, std::max(size.cy, 0), used));
}

LineWriter::LineWriter(CImage &image, int32_t expectedLines, const Format &format)
    : image_(image), format_(format), expected_(expectedLines)
{
    ImageGuard guard;
    ++image_.locks_;
    ++image_.streams_;
}

LineWriter::~LineWriter() { finish(); }

// The address of a line of the new bitmap, which grows when it has to.
uint8_t *LineWriter::room(int32_t line)
{
    const int64_t stride = image_.bytesPerLine_;
    if (line >= capacity_) {
        int64_t lines = std::max<int64_t>(line + int64_t(1), capacity_   ? capacity_ * int64_t(2)
                                                             : expected_ ? expected_
                                                                         : FIRST_LINES);
        lines = std::min(lines, MAX_BITMAP / stride);
        if (lines <= line || !image_.keepBlock(image_.ReAllocBitmap(size_t(lines * stride)))) {
            SetImgErrorCode(ZOV_NO_MEMORY);
            return nullptr;
        }
        capacity_ = int32_t(lines);
    }
    return image_.bits_ + line * stride;
}

bool LineWriter::write(const uint8_t *line)
{
    stop_point();
    if (failed_ || !open_)
        return false;
    int32_t target = received_, plane = 0;
    if (format_.layout & CONV_PLANES) {
        plane = received_ / expected_;
        target = received_ % expected_;
        if (plane > 2)
            return SetImgErrorCode(ZOV_PARAMETER);
    } else if (format_.layout & CONV_PLANE_LINES) {
        plane = received_ % 3;
        target = received_ / 3;
    }
    uint8_t *out = room(target);
    if (!out) {
        failed_ = true;
        image_.releaseBitmap();
        return false;
    }
    store(line, out, plane);
    ++received_;
    return true;
}

void LineWriter::store(const uint8_t *line, uint8_t *out, int32_t plane) const
{
    const int32_t width = image_.width_, depth = image_.bitsPerPixel_;
    const uint32_t *weights = format_.weights;
    const bool bgr = format_.layout & CONV_BGR;
    if (format_.layout & PLANES) {
        if (format_.grey)
            AddScaledLine8(out, line, width, weights[plane]);
        else
            Column8ToRow(line, out + plane, width, 1, 3);
    } else if (format_.grey) {
        RgbToGrayLine(line, out, width, weights[bgr ? 2 : 0], weights[1], weights[bgr ? 0 : 2]);
    } else if (bgr) {
        SwapRgbLine(line, out, width);
    } else {
        const int64_t bits = int64_t(width) * depth;
        std::memcpy(out, line, size_t((bits + 7) / 8));
        if (bits % 8) // what lies behind the last pixel is not the image's
            out[bits / 8] &= 0xFF00 >> (bits % 8);
    }
}

bool LineWriter::finish()
{
    if (!open_)
        return !failed_;
    open_ = false;
    {
        ImageGuard guard;
        --image_.locks_;
        if (image_.streams_ > 0)
            --image_.streams_;
        const int32_t height = format_.layout & PLANES ? received_ / 3 : received_;
        if (image_.bits_ && height == 0)
            image_.releaseBitmap();
        if (image_.bits_) {
            image_.height_ = height;
            const size_t bytes = (size_t(height) * image_.bytesPerLine_ + 3) / 4 * 4;
            if (bytes != image_.allocated_)
                image_.keepBlock(image_.ReAllocBitmap(bytes));
        }
    }
    if (format_.compress && image_.bits_)
        image_.Compress();
    return !failed_;
}

// ---- as members of the image ----

LineWriter *CImage::StartWrite(SIZE size, SIZE resolution, uint16_t bitsPerPixel, int32_t compress, int32_t flags,
                               int32_t grey, uint32_t weight1, uint32_t weight2, uint32_t weight3)
{
    return LineWriter::open(*this, size, resolution, bitsPerPixel,
                            {flags, grey != 0, {weight1, weight2, weight3}, compress != 0})
        .release();
}

int32_t CImage::LineWrite(LineWriter *writer, const uint8_t *line) { return writer->write(line) ? bytesPerLine_ : 0; }

int32_t CImage::StopWrite(LineWriter *writer)
{
    std::unique_ptr<LineWriter> owner(writer);
    return writer ? writer->finish() : SetImgErrorCode(ZOV_IMG_HANDLE);
}
