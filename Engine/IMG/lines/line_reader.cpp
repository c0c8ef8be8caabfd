// Lines of an area after a turn.
//
// Rows come straight from the bitmap. A quarter turn needs columns; reading them one by one would touch every line of
// the page for a single pixel, so 64 neighbouring columns are turned into lines together.

#include "IMG/lines/line_reader.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "Ground/stop_point.h"
#include "IMG/registry.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

constexpr int32_t BLOCK_COLUMNS = 64;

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
constexpr auto REVERSED_BITS = reversed_pixels<1>();
constexpr auto REVERSED_NIBBLES = reversed_pixels<4>();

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
    if (!reader->lock_)
        return nullptr;
    reader->exchange_ = exchangeColors && depth == 24;
    reader->start(area, rotation, mirror);
    return reader;
}

LineReader::LineReader(CImage &image) : image_(image), lock_(&image), depth_(image.BitsPerPixel())
{
    ImageGuard guard;
    ++image.streams_;
}

LineReader::~LineReader()
{
    ImageGuard guard;
    if (image_.streams_ > 0)
        --image_.streams_;
}

void LineReader::start(const RECT &rect, int32_t rotation, bool backwards)
{
    const int32_t width = rect.right - rect.left, height = rect.bottom - rect.top;
    const ptrdiff_t downwards =
        image_.GetFormat() & IMG_FORMAT_BOTTOMUP ? -ptrdiff_t(image_.BytesPerLine()) : image_.BytesPerLine();
    turned_ = rotation == IMG_ROTATE_RIGHT || rotation == IMG_ROTATE_LEFT;
    reversed_ = rotation == IMG_ROTATE_DOWN;
    left_ = rect.left;
    right_ = rect.right;
    pixels_ = turned_ ? height : width;
    linesLeft_ = turned_ ? width : height;
    lineBytes_ = int32_t((int64_t(pixels_) * depth_ + 7) / 8);

    // Right reads its columns upwards, Left downwards; a half turn begins with the last row, Left with the last column.
    const bool upwards = rotation == IMG_ROTATE_RIGHT;
    first_ = image_.GetLineAddress(!turned_ ? 0 : upwards ? rect.bottom - 1 : rect.top);
    stride_ = upwards ? -downwards : downwards;
    const bool fromEnd = (rotation == IMG_ROTATE_DOWN || rotation == IMG_ROTATE_LEFT) != backwards;
    const int32_t begin = turned_ ? rect.left : rect.top, end = turned_ ? rect.right : rect.bottom;
    position_ = fromEnd ? end - 1 : begin;
    step_ = fromEnd ? -1 : 1;
    if (turned_ && depth_ != 4)
        block_.resize(size_t(BLOCK_COLUMNS) * lineBytes_);
    else if (reversed_)
        block_.resize(size_t(lineBytes_) + 1);
}

int32_t LineReader::read(uint8_t *out)
{
    stop_point();
    if (linesLeft_ <= 0) {
        SetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
        return 0;
    }
    if (turned_)
        read_column(out);
    else
        read_row(out);
    if (depth_ < 8)
        clear_tail(out, pixels_, depth_);
    if (exchange_)
        for (uint8_t *pixel = out, *end = out + lineBytes_; pixel < end; pixel += 3)
            std::swap(pixel[0], pixel[2]);
    position_ += step_;
    --linesLeft_;
    return lineBytes_;
}

void LineReader::read_row(uint8_t *out)
{
    const int64_t firstBit = int64_t(left_) * depth_;
    const uint8_t *row = first_ + position_ * stride_ + firstBit / 8;
    const int offset = int(firstBit % 8);
    if (!reversed_) {
        if (offset)
            ShiftCopyBits(out, row, pixels_ * depth_, offset);
        else
            std::memcpy(out, row, lineBytes_);
        return;
    }
    switch (depth_) {
    case 1:
    case 4: { // mirrored from the byte that holds the left edge on; what lies before that edge ends up behind the line
        const auto &table = depth_ == 1 ? REVERSED_BITS : REVERSED_NIBBLES;
        ReverseBitsLine(table.data(), row, pixels_ * depth_ + offset, block_.data());
        std::memcpy(out, block_.data(), lineBytes_);
        break;
    }
    case 8: Column8ToRow(row, out, pixels_, 1, -1); break;
    case 24: Column24ToRow(row, out, pixels_, 3, 1); break;
    }
}

void LineReader::read_column(uint8_t *out)
{
    if (depth_ == 4) {
        Column4ToRow(first_, int32_t(stride_), position_, pixels_, out, 0);
        return;
    }
    if (position_ < blockStart_ || position_ >= blockEnd_)
        turn_block();
    std::memcpy(out, block_.data() + size_t(position_ - blockStart_) * lineBytes_, lineBytes_);
}

// Line i of the block is column blockStart_ + i.
void LineReader::turn_block()
{
    blockStart_ = position_ / BLOCK_COLUMNS * BLOCK_COLUMNS;
    blockEnd_ = blockStart_ + BLOCK_COLUMNS;
    if (depth_ == 1) {
        for (int32_t x = blockStart_; x < blockEnd_ && x < right_; x += 8)
            if (x + 8 > left_) {
                uint8_t *lastLine = block_.data() + size_t(x - blockStart_ + 7) * lineBytes_;
                BitColumnToRowsLeft(first_, int32_t(stride_), x, pixels_, lastLine, -lineBytes_);
            }
        return;
    }
    const int32_t from = std::max(blockStart_, left_), columns = std::min(blockEnd_, right_) - from;
    const uint8_t *src = first_ + ptrdiff_t(from) * depth_ / 8;
    uint8_t *dst = block_.data() + size_t(from - blockStart_) * lineBytes_;
    (depth_ == 8 ? turn_bytes : turn_colors)(src, stride_, columns, pixels_, dst, lineBytes_);
}

// ---- as members of the image ----

LineReader *CImage::StartRead(const RECT *rect, int32_t *bytesPerLine, int32_t rotation, int32_t exchangeColors)
{
    std::unique_ptr<LineReader> reader = LineReader::open(*this, rect, rotation, exchangeColors != 0);
    if (reader && bytesPerLine)
        *bytesPerLine = reader->bytes_per_line();
    return reader.release();
}

int32_t CImage::LineRead(LineReader *reader, uint8_t *out) { return reader->read(out); }

void CImage::StopRead(LineReader *reader) { delete reader; }
