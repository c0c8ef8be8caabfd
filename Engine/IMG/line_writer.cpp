// A bitmap that grows with its lines.
//
// Colour may arrive in one piece or as three planes, line by line or page by page; it is stored as it is or, where an
// 8-bit image was asked for, as grey.

#include "IMG/line_writer.h"

#include <algorithm>
#include <cstring>

#include "Ground/job_worker.h"
#include "IMG/registry.h"
#include "imgapi.h"
#include "imgproc.h"
#include "kernels.h"

namespace {

constexpr int32_t Planes = CONV_PLANE_LINES | CONV_PLANES;
constexpr int64_t MaxBitmap = INT32_MAX;
constexpr int32_t FirstLines = 1024; // of a page of unknown height

} // namespace

std::unique_ptr<LineWriter> LineWriter::open(CImage &image, SIZE size, SIZE resolution, uint16_t bitsPerPixel,
                                             const Format &format)
{
    if (!image.Create({size.cx, 0}, resolution, bitsPerPixel))
        return nullptr;
    Format used = format;
    used.grey = format.grey && bitsPerPixel == 8;
    used.layout = bitsPerPixel == 24 || used.grey ? format.layout & (Planes | CONV_BGR) : 0;
    if (used.layout & CONV_PLANES && size.cy <= 0) { // where the second plane begins would be unknown
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    return std::unique_ptr<LineWriter>(new LineWriter(image, std::max(size.cy, 0), used));
}

LineWriter::LineWriter(CImage &image, int32_t expectedLines, const Format &format)
    : m_image(image), m_format(format), m_expected(expectedLines)
{
    ImageGuard guard;
    ++m_image.m_locks;
    ++m_image.m_streams;
}

LineWriter::~LineWriter()
{
    finish();
}

// The address of a line of the new bitmap, which grows when it has to.
uint8_t *LineWriter::room(int32_t line)
{
    const int64_t stride = m_image.m_bytesPerLine;
    if (line >= m_capacity) {
        int64_t lines = std::max<int64_t>(line + int64_t(1), m_capacity ? m_capacity * int64_t(2)
                                                             : m_expected ? m_expected
                                                                          : FirstLines);
        lines = std::min(lines, MaxBitmap / stride);
        if (lines <= line || !m_image.ReAllocBitmap(size_t(lines * stride))) {
            SetImgErrorCode(ZOV_NO_MEMORY);
            return nullptr;
        }
        m_capacity = int32_t(lines);
    }
    return m_image.m_bits + line * stride;
}

bool LineWriter::write(const uint8_t *line)
{
    stop_point();
    if (m_failed || !m_open)
        return false;
    int32_t target = m_received, plane = 0;
    if (m_format.layout & CONV_PLANES) {
        plane = m_received / m_expected;
        target = m_received % m_expected;
        if (plane > 2)
            return SetImgErrorCode(ZOV_PARAMETER);
    } else if (m_format.layout & CONV_PLANE_LINES) {
        plane = m_received % 3;
        target = m_received / 3;
    }
    uint8_t *out = room(target);
    if (!out) {
        m_failed = true;
        m_image.FreeBitmap();
        return false;
    }
    store(line, out, plane);
    ++m_received;
    return true;
}

void LineWriter::store(const uint8_t *line, uint8_t *out, int32_t plane) const
{
    const int32_t width = m_image.m_width, depth = m_image.m_bitsPerPixel;
    const uint32_t *weights = m_format.weights;
    const bool bgr = m_format.layout & CONV_BGR;
    if (m_format.layout & Planes) {
        if (m_format.grey)
            AddScaledLine8(out, line, width, weights[plane]);
        else
            Column8ToRow(line, out + plane, width, 1, 3);
    } else if (m_format.grey) {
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
    if (!m_open)
        return !m_failed;
    m_open = false;
    {
        ImageGuard guard;
        --m_image.m_locks;
        if (m_image.m_streams > 0)
            --m_image.m_streams;
        const int32_t height = m_format.layout & Planes ? m_received / 3 : m_received;
        if (m_image.m_bits && height == 0)
            m_image.FreeBitmap();
        if (m_image.m_bits) {
            m_image.m_height = height;
            const size_t bytes = (size_t(height) * m_image.m_bytesPerLine + 3) / 4 * 4;
            if (bytes != m_image.m_allocated)
                m_image.ReAllocBitmap(bytes);
        }
    }
    if (m_format.compress && m_image.m_bits)
        m_image.Compress();
    return !m_failed;
}

// ---- as members of the image ----

LineWriter *CImage::StartWrite(SIZE size, SIZE resolution, uint16_t bitsPerPixel, int32_t compress, int32_t flags,
                               int32_t grey, uint32_t weight1, uint32_t weight2, uint32_t weight3)
{
    return LineWriter::open(*this, size, resolution, bitsPerPixel,
                            {flags, grey != 0, {weight1, weight2, weight3}, compress != 0})
        .release();
}

int32_t CImage::LineWrite(LineWriter *writer, const uint8_t *line)
{
    return writer->write(line) ? m_bytesPerLine : 0;
}

int32_t CImage::StopWrite(LineWriter *writer)
{
    std::unique_ptr<LineWriter> owner(writer);
    return writer ? writer->finish() : SetImgErrorCode(ZOV_IMG_HANDLE);
}
