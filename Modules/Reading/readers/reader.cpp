#include "readers/reader.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "readers/enlarging.h"

namespace reading {
namespace {

constexpr int RIM = 10; // white pixels around the text; without them the outermost letters suffer

// Pixels [left, right) of a line of 32-bit words, the highest bit leftmost.
void set_pixels(uint32_t *line, int left, int right)
{
    const int first = left / 32, last = (right - 1) / 32;
    const uint32_t from = ~uint32_t{0} >> (left % 32), to = ~uint32_t{0} << (31 - (right - 1) % 32);
    if (first == last) {
        line[first] |= from & to;
        return;
    }
    line[first] |= from;
    std::fill(line + first + 1, line + last, ~uint32_t{0});
    line[last] |= to;
}

} // namespace

Picture::Picture(const Box &area, int depth)
    : pix_(pixCreate(area.width() + 2 * RIM, area.height() + 2 * RIM, depth)), left_(area.left - RIM),
      top_(area.top - RIM)
{
    if (!pix_)
        throw std::bad_alloc();
}

Picture::Picture(const Box &area, const Ink &ink, std::span<const uint32_t> blobs) : Picture(area, 1)
{
    uint32_t *bits = pixGetData(pix_);
    const int wordsPerLine = pixGetWpl(pix_);
    for (uint32_t blob : blobs)
        for (const Run &run : ink.runs_of(ink.blobs[blob]))
            set_pixels(bits + size_t(run.y - top_) * wordsPerLine, run.left - left_, run.right - left_);
}

Picture::Picture(const ShadedText &text, float enlarged) : Picture(text.area, 8)
{
    pixSetAll(pix_);
    auto *bytes = reinterpret_cast<uint8_t *>(pixGetData(pix_));
    const size_t bytesPerLine = size_t(pixGetWpl(pix_)) * sizeof(uint32_t), width = size_t(text.area.width());
    for (size_t y = 0; y < size_t(text.area.height()); ++y)
        std::memcpy(bytes + (y + RIM) * bytesPerLine + RIM, &text.pixels[y * width], width);
    pixEndianByteSwap(pix_); // the library's words begin with their highest byte
    if (enlarged == 1)
        return;
    PixPtr large = enlarge(pix_, enlarged);
    pixDestroy(&pix_);
    pix_ = large.release();
    left_ = int(std::lround(float(left_) * enlarged));
    top_ = int(std::lround(float(top_) * enlarged));
}

Picture::~Picture() { pixDestroy(&pix_); }

std::vector<std::vector<CharacterLine>> Reader::read_all(std::span<const Picture *const> pictures,
                                                         const ReadingMode &mode, const StopTest &stop)
{
    std::vector<std::vector<CharacterLine>> all;
    for (const Picture *picture : pictures)
        all.push_back(read(*picture, mode, stop));
    return all;
}

} // namespace reading
