#include "IMF/bmp_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "IMF/formats.h"
#include "imgproc.h"

namespace {

constexpr uint32_t FILE_HEAD = 14, INFO_HEAD = 40;
constexpr uint32_t CORE_HEAD = 12; // of the first such files, with sizes in 16 bits

struct Shape {
    int64_t width = 0, height = 0;
    uint32_t bits = 0, compression = 0, colors = 0;
    int32_t xPerMetre = 0, yPerMetre = 0;
};

Shape shape_of(const uint8_t *head, uint32_t size)
{
    if (size == CORE_HEAD)
        return {low16(head + 4), low16(head + 6), low16(head + 10)};
    return {int32_t(low32(head + 4)), int32_t(low32(head + 8)),  low16(head + 14),         low32(head + 16),
            low32(head + 32),         int32_t(low32(head + 24)), int32_t(low32(head + 28))};
}

int32_t dots_per_inch(int32_t perMetre)
{
    const int64_t dots = (int64_t(perMetre) * 254 + 5000) / 10000;
    return dots > 0 ? int32_t(dots) : 300;
}

size_t row_bytes(int64_t width, uint32_t bits) { return size_t((width * bits + 31) / 32 * 4); }

} // namespace

BmpReader::BmpReader(ByteFile file) : ImageReader(std::move(file), FT_BMP), input_(file_) {}

void BmpReader::read_header(int32_t, Page &page)
{
    uint8_t head[FILE_HEAD + INFO_HEAD] = {};
    file_.seek(0);
    const size_t got = file_.read_some(head, sizeof head);
    const bool named = head[0] == 'B' && head[1] == 'M'; // else the file begins with the second header
    const uint32_t start = named ? FILE_HEAD : 0;
    const uint32_t size = low32(head + start);
    if (got < start + CORE_HEAD)
        throw ZOV_IMF_READ;
    if (size != CORE_HEAD && size != 40 && size != 108 && size != 124)
        throw ZOV_IMF_FORMAT;
    if (size != CORE_HEAD && got < start + INFO_HEAD)
        throw ZOV_IMF_READ;

    const Shape shape = shape_of(head + start, size);
    if (shape.compression > 2 || (shape.bits != 1 && shape.bits != 4 && shape.bits != 8 && shape.bits != 24) ||
        (shape.compression && shape.bits != (shape.compression == 1 ? 8u : 4u)))
        throw ZOV_IMF_UNSUPPORTED;
    page.width = int32_t(std::clamp<int64_t>(shape.width, 0, INT32_MAX));
    page.height = int32_t(std::min<int64_t>(std::abs(shape.height), INT32_MAX));
    page.bitsPerPixel = uint16_t(shape.bits);
    page.xres = dots_per_inch(shape.xPerMetre);
    page.yres = dots_per_inch(shape.yPerMetre);
    page.format = FF_BMP_NO + int32_t(shape.compression);
    page.layout = (shape.height > 0 ? CONV_FLIP_VERTICAL : 0) | (shape.bits == 24 ? CONV_BGR : 0);
    page.fit(file_.limit());

    const size_t entrySize = size == CORE_HEAD ? 3 : 4;
    const uint32_t colors = shape.colors && shape.colors <= 256 ? shape.colors : shape.bits <= 8 ? 1u << shape.bits : 0;
    if (shape.bits <= 8 && (!turn_.is_taken() || shape.bits == 1 || imf::bmpPalette))
        read_palette(page, start + size, entrySize, colors);
    uint32_t pixels = named ? low32(head + 10) : 0;
    if (!pixels)
        pixels = start + size + uint32_t(entrySize) * colors;
    input_.start(pixels, pixels < file_.limit() ? file_.limit() - pixels : 0);
    coding_ = page.format;
    width_ = page.width;
    lineBytes_ = size_t(page.lineBytes);
    padding_ = row_bytes(page.width, shape.bits) - lineBytes_;
    ended_ = false;
    linesToJump_ = 0;
    column_ = 0;
    pixels_.resize(coding_ == FF_BMP_NO ? 0 : size_t(page.width));
}

void BmpReader::read_palette(Page &page, uint32_t position, size_t entrySize, uint32_t colors)
{
    uint8_t raw[4 * 256] = {};
    file_.seek(position);
    file_.read(raw, entrySize * colors);
    Palette palette = {};
    for (size_t i = 0; i < colors; ++i)
        std::reverse_copy(raw + i * entrySize, raw + i * entrySize + 3, palette.begin() + ptrdiff_t(3 * i));
    if (page.bitsPerPixel > 1)
        page.palette = palette;
    else
        page.inverted = palette[0] + palette[1] + palette[2] < palette[3] + palette[4] + palette[5];
}

bool BmpReader::read_line(uint8_t *out)
{
    if (coding_ != FF_BMP_NO) {
        read_runs(out);
        return true;
    }
    if (input_.read(out, lineBytes_) != lineBytes_)
        throw ZOV_IMF_READ;
    input_.skip(padding_);
    return true;
}

// Pairs of a count and a value; a count of 0 announces pixels as they are (3 or more), an end, or a jump to the right
// and to a later line.
void BmpReader::read_runs(uint8_t *out)
{
    const bool halves = coding_ == FF_BMP_RLE4;
    const size_t width = size_t(width_);
    std::fill(pixels_.begin(), pixels_.end(), 0);
    const bool isPassed = linesToJump_ > 0 && --linesToJump_ > 0;
    for (size_t x = isPassed ? 0 : std::exchange(column_, 0); !ended_ && !isPassed;) {
        const int count = input_.next_byte(), value = input_.next_byte();
        if (count > 0) {
            const uint8_t pair[2] = {uint8_t(halves ? value >> 4 : value), uint8_t(halves ? value & 15 : value)};
            for (int i = 0; i < count && x < width; ++i)
                pixels_[x++] = pair[i & 1];
        } else if (value == 0) { // end of the line
            break;
        } else if (value == 1) { // end of the bitmap
            ended_ = true;
        } else if (value == 2) {
            const int right = input_.next_byte(), lines = input_.next_byte();
            x = std::min(width, x + size_t(right));
            if (lines > 0) {
                column_ = x;
                linesToJump_ = lines;
                break;
            }
        } else {
            const int bytes = halves ? (value + 1) / 2 : value;
            for (int i = 0; i < bytes; ++i) {
                const int pixels = input_.next_byte();
                if (!halves && x < width)
                    pixels_[x++] = uint8_t(pixels);
                if (halves && x < width)
                    pixels_[x++] = uint8_t(pixels >> 4);
                if (halves && x < width && 2 * i + 1 < value)
                    pixels_[x++] = uint8_t(pixels & 15);
            }
            if (bytes & 1)
                input_.byte();
        }
    }
    if (!halves) {
        std::memcpy(out, pixels_.data(), width);
    } else {
        std::memset(out, 0, lineBytes_);
        for (size_t x = 0; x < width; ++x)
            out[x / 2] |= uint8_t(pixels_[x] << (x & 1 ? 0 : 4));
    }
}

// ---- writing ----

void BmpWriter::start(const PageToWrite &page)
{
    if (file_.size())
        throw ZOV_IMF_NOT_EMPTY;
    page_ = page;
    lines_ = 0;
    rowBytes_ = row_bytes(page.width, page.bitsPerPixel);
    rows_.clear();
    rows_.reserve(rowBytes_ * size_t(page.height));
}

void BmpWriter::line(const uint8_t *pixels)
{
    if (turn_.is_taken() && page_.format != FF_BMP_NO)
        throw ZOV_IMF_UNSUPPORTED;
    rows_.insert(rows_.end(), pixels, pixels + page_.line_bytes());
    rows_.resize(rowBytes_ * size_t(++lines_));
}

void BmpWriter::finish()
{
    const uint32_t bits = page_.bitsPerPixel, colors = bits <= 8 ? 1u << bits : 0;
    const uint32_t pixels = FILE_HEAD + INFO_HEAD + 4 * colors;
    std::vector<uint8_t> head(pixels);
    head[0] = 'B';
    head[1] = 'M';
    put_low32(&head[2], pixels + uint32_t(rows_.size()));
    put_low32(&head[10], pixels);
    uint8_t *const info = &head[FILE_HEAD];
    put_low32(info, INFO_HEAD);
    put_low32(info + 4, uint32_t(page_.width));
    put_low32(info + 8, uint32_t(lines_));
    put_low16(info + 12, 1);
    put_low16(info + 14, bits);
    put_low32(info + 24, uint32_t(int64_t(page_.xres) * 10000 / 254));
    put_low32(info + 28, uint32_t(int64_t(page_.yres) * 10000 / 254));
    put_low32(info + 32, colors);
    put_low32(info + 36, colors);
    for (uint32_t i = 0; i < colors; ++i) {
        uint8_t *const entry = info + INFO_HEAD + 4 * i;
        const size_t color = page_.palette ? 3 * size_t(i) : 0;
        for (size_t c = 0; c < 3; ++c) // 1-bit pages are white first
            entry[2 - c] = bits == 1       ? uint8_t(i ? 0 : 255)
                           : page_.palette ? (*page_.palette)[color + c]
                                           : uint8_t(i * 255 / (colors - 1));
    }
    output_.start(0);
    output_.write(head.data(), head.size());
    for (int32_t row = lines_; row-- > 0;)
        output_.write(rows_.data() + rowBytes_ * size_t(row), rowBytes_);
    output_.flush();
}
