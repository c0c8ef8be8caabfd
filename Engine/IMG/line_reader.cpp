// Lines of an area after a turn.
//
// Rows come straight from the bitmap. A quarter turn needs columns; reading them one by one would touch every line of
// the page for a single pixel, so 64 neighbouring columns are turned into lines together.

#include "IMG/line_reader.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "Ground/job_worker.h"
#include "IMG/registry.h"
#include "imgapi.h"
#include "kernels.h"

namespace {

constexpr int32_t BlockColumns = 64;

// Reversed bits of a byte, and its two nibbles exchanged.
template <int Bits>
constexpr std::array<uint8_t, 256> reversed_pixels()
{
    std::array<uint8_t, 256> table{};
    for (int value = 0; value < 256; ++value)
        for (int bit = 0; bit < 8; ++bit)
            if (value >> bit & 1)
                table[value] |= 1 << (Bits == 1 ? 7 - bit : bit ^ 4);
    return table;
}
constexpr auto ReversedBits = reversed_pixels<1>();
constexpr auto ReversedNibbles = reversed_pixels<4>();

using Bytes16 = uint8_t __attribute__((vector_size(16)));

// Sixteen rows of sixteen bytes become sixteen columns: four times, each row of the upper half is interleaved with its
// partner in the lower half.
void turn_16x16(const uint8_t *src, ptrdiff_t srcStride, uint8_t *dst, ptrdiff_t dstStride)
{
    Bytes16 rows[16], mixed[16];
    for (int i = 0; i < 16; ++i)
        std::memcpy(&rows[i], src + i * srcStride, 16);
    for (int round = 0; round < 4; ++round) {
        for (int i = 0; i < 8; ++i) {
            const Bytes16 a = rows[i], b = rows[i + 8];
            mixed[2 * i] = __builtin_shufflevector(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
            mixed[2 * i + 1] =
                __builtin_shufflevector(a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31);
        }
        std::copy(mixed, mixed + 16, rows);
    }
    for (int i = 0; i < 16; ++i)
        std::memcpy(dst + i * dstStride, &rows[i], 16);
}

// Columns of 8-bit pixels as lines.
void turn_bytes(const uint8_t *src, ptrdiff_t srcStride, int32_t columns, int32_t rows, uint8_t *dst,
                ptrdiff_t dstStride)
{
    int32_t y = 0;
    for (; y + 16 <= rows; y += 16) {
        int32_t x = 0;
        for (; x + 16 <= columns; x += 16)
            turn_16x16(src + y * srcStride + x, srcStride, dst + x * dstStride + y, dstStride);
        for (; x < columns; ++x)
            Column8ToRow(src + y * srcStride + x, dst + x * dstStride + y, 16, int32_t(srcStride), 0);
    }
    for (int32_t x = 0; x < columns && y < rows; ++x)
        Column8ToRow(src + y * srcStride + x, dst + x * dstStride + y, rows - y, int32_t(srcStride), 0);
}

// The same for 24 bits, row by row so that each line of the source is read once. Four bytes are copied at a time; the one
// too many is overwritten by the next row, so that only the last row and column have to be exact.
void turn_colors(const uint8_t *src, ptrdiff_t srcStride, int32_t columns, int32_t rows, uint8_t *dst,
                 ptrdiff_t dstStride)
{
    for (int32_t y = 0; y < rows; ++y, src += srcStride, dst += 3) {
        const int32_t whole = y + 1 < rows ? columns - 1 : 0;
        for (int32_t x = 0; x < whole; ++x)
            std::memcpy(dst + x * dstStride, src + 3 * x, 4);
        for (int32_t x = whole; x < columns; ++x)
            std::memcpy(dst + x * dstStride, src + 3 * x, 3);
    }
}

// Bits or nibbles behind the last pixel stay white.
void clear_tail(uint8_t *line, int32_t pixels, int32_t depth)
{
    const int used = int(int64_t(pixels) * depth % 8);
    if (used)
        line[int64_t(pixels) * depth / 8] &= 0xFF00 >> used;
}

} // namespace

std::unique_ptr<LineReader> LineReader::open(CImage &image, const RECT *rect, int32_t rotation, bool exchangeColors)
{
    RECT area = rect ? *rect : image.Bounds();
    bool mirror = rotation & IMG_ROTATE_MIRROR;
    rotation &= ~IMG_ROTATE_MIRROR;
    if (mirror && (rotation == IMG_ROTATE_NO || rotation == IMG_ROTATE_DOWN))
        rotation = IMG_ROTATE_NO + IMG_ROTATE_DOWN - rotation;
    const bool turned = rotation == IMG_ROTATE_RIGHT || rotation == IMG_ROTATE_LEFT;
    auto &from = turned ? area.left : area.top;
    auto &to = turned ? area.right : area.bottom;
    if (to < from) {
        std::swap(from, to);
        mirror = !mirror;
    }
    if (!image.RectValidate(&area))
        return nullptr;

    const int depth = image.BitsPerPixel();
    if (rotation != IMG_ROTATE_NO && depth != 1 && depth != 4 && depth != 8 && depth != 24) {
        SetImgErrorCode(ZOV_IMG_DEPTH);
        return nullptr;
    }
    if (rotation < IMG_ROTATE_NO || rotation > IMG_ROTATE_LEFT) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    std::unique_ptr<LineReader> reader(new LineReader(image));
    if (!reader->m_lock)
        return nullptr;
    reader->m_exchange = exchangeColors && depth == 24;
    reader->start(area, rotation, mirror);
    return reader;
}

LineReader::LineReader(CImage &image) : m_image(image), m_lock(&image), m_depth(image.BitsPerPixel())
{
    ImageGuard guard;
    ++image.m_streams;
}

LineReader::~LineReader()
{
    ImageGuard guard;
    if (m_image.m_streams > 0)
        --m_image.m_streams;
}

void LineReader::start(const RECT &rect, int32_t rotation, bool backwards)
{
    const int32_t width = rect.right - rect.left, height = rect.bottom - rect.top;
    const ptrdiff_t downwards = m_image.GetFormat() & IMG_FORMAT_BOTTOMUP ? -ptrdiff_t(m_image.BytesPerLine())
                                                                        : m_image.BytesPerLine();
    m_turned = rotation == IMG_ROTATE_RIGHT || rotation == IMG_ROTATE_LEFT;
    m_reversed = rotation == IMG_ROTATE_DOWN;
    m_left = rect.left;
    m_right = rect.right;
    m_pixels = m_turned ? height : width;
    m_linesLeft = m_turned ? width : height;
    m_lineBytes = int32_t((int64_t(m_pixels) * m_depth + 7) / 8);

    // Right reads its columns upwards, Left downwards; a half turn begins with the last row, Left with the last column.
    const bool upwards = rotation == IMG_ROTATE_RIGHT;
    m_first = m_image.GetLineAddress(!m_turned ? 0 : upwards ? rect.bottom - 1 : rect.top);
    m_stride = upwards ? -downwards : downwards;
    const bool fromEnd = (rotation == IMG_ROTATE_DOWN || rotation == IMG_ROTATE_LEFT) != backwards;
    const int32_t begin = m_turned ? rect.left : rect.top, end = m_turned ? rect.right : rect.bottom;
    m_position = fromEnd ? end - 1 : begin;
    m_step = fromEnd ? -1 : 1;
    if (m_turned && m_depth != 4)
        m_block.resize(size_t(BlockColumns) * m_lineBytes);
    else if (m_reversed)
        m_block.resize(size_t(m_lineBytes) + 1);
}

int32_t LineReader::read(uint8_t *out)
{
    stop_point();
    if (m_linesLeft <= 0) {
        SetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
        return 0;
    }
    if (m_turned)
        readColumn(out);
    else
        readRow(out);
    if (m_depth < 8)
        clear_tail(out, m_pixels, m_depth);
    if (m_exchange)
        for (uint8_t *pixel = out, *end = out + m_lineBytes; pixel < end; pixel += 3)
            std::swap(pixel[0], pixel[2]);
    m_position += m_step;
    --m_linesLeft;
    return m_lineBytes;
}

void LineReader::readRow(uint8_t *out)
{
    const int64_t firstBit = int64_t(m_left) * m_depth;
    const uint8_t *row = m_first + m_position * m_stride + firstBit / 8;
    const int offset = int(firstBit % 8);
    if (!m_reversed) {
        if (offset)
            ShiftCopyBits(out, row, m_pixels * m_depth, offset);
        else
            std::memcpy(out, row, m_lineBytes);
        return;
    }
    switch (m_depth) {
    case 1:
    case 4: { // mirrored from the byte that holds the left edge on; what lies before that edge ends up behind the line
        const auto &table = m_depth == 1 ? ReversedBits : ReversedNibbles;
        ReverseBitsLine(table.data(), row, m_pixels * m_depth + offset, m_block.data());
        std::memcpy(out, m_block.data(), m_lineBytes);
        break;
    }
    case 8: Column8ToRow(row, out, m_pixels, 1, -1); break;
    case 24: Column24ToRow(row, out, m_pixels, 3, 1); break;
    }
}

void LineReader::readColumn(uint8_t *out)
{
    if (m_depth == 4) {
        Column4ToRow(m_first, int32_t(m_stride), m_position, m_pixels, out, 0);
        return;
    }
    if (m_position < m_blockStart || m_position >= m_blockEnd)
        turnBlock();
    std::memcpy(out, m_block.data() + size_t(m_position - m_blockStart) * m_lineBytes, m_lineBytes);
}

// Line i of the block is column m_blockStart + i.
void LineReader::turnBlock()
{
    m_blockStart = m_position / BlockColumns * BlockColumns;
    m_blockEnd = m_blockStart + BlockColumns;
    if (m_depth == 1) {
        for (int32_t x = m_blockStart; x < m_blockEnd && x < m_right; x += 8)
            if (x + 8 > m_left) {
                uint8_t *lastLine = m_block.data() + size_t(x - m_blockStart + 7) * m_lineBytes;
                BitColumnToRowsLeft(m_first, int32_t(m_stride), x, m_pixels, lastLine, -m_lineBytes);
            }
        return;
    }
    const int32_t from = std::max(m_blockStart, m_left), columns = std::min(m_blockEnd, m_right) - from;
    const uint8_t *src = m_first + ptrdiff_t(from) * m_depth / 8;
    uint8_t *dst = m_block.data() + size_t(from - m_blockStart) * m_lineBytes;
    (m_depth == 8 ? turn_bytes : turn_colors)(src, m_stride, columns, m_pixels, dst, m_lineBytes);
}

// ---- as members of the image ----

LineReader *CImage::StartRead(const RECT *rect, int32_t *bytesPerLine, int32_t rotation, int32_t exchangeColors)
{
    std::unique_ptr<LineReader> reader = LineReader::open(*this, rect, rotation, exchangeColors != 0);
    if (reader && bytesPerLine)
        *bytesPerLine = reader->bytesPerLine();
    return reader.release();
}

int32_t CImage::LineRead(LineReader *reader, uint8_t *out)
{
    return reader->read(out);
}

void CImage::StopRead(LineReader *reader)
{
    delete reader;
}
