#include "ImgProc/form_zones/zone_fit.h"

#include <algorithm>
#include <array>
#include <bit>

#include "bit_words.h"
#include "rects.h"

namespace {

constexpr int WORDS = OffsetSet::WORDS;

// Marks the offsets across at which the zone's width holds print in line y.
void mark_print(const Print &print, const RECT &zone, int y, uint64_t *line)
{
    const int first = zone.left - FARTHEST_SHIFT, last = zone.left + FARTHEST_SHIFT, end = last + Width(zone);
    const int common = first + Width(zone); // what lies between `last` and here is within the zone at every offset
    if (print.next(true, last, common, y) < common)
        return mark_bits(line, 0, OffsetSet::SIDE);
    for (int x = first; x <= last;) {
        const int black = print.next(true, x, end, y), white = print.next(false, black, end, y);
        mark_bits(line, std::max(x, black - Width(zone) + 1) - first, white - first);
        x = white;
    }
}

// Every line takes in those below it, `count` with itself.
void join_lines(BitLines &lines, int count)
{
    const auto take = [&lines](int below) {
        for (size_t i = 0, by = size_t(below) * WORDS; i + by < lines.size(); ++i)
            lines[i] |= lines[i + by];
    };
    int joined = 1;
    for (; 2 * joined <= count; joined *= 2)
        take(joined);
    if (joined < count)
        take(count - joined);
}

// White below the page.
void read_line(const BitmapView &page, int y, uint64_t *words)
{
    const int last = (page.width - 1) / 64, lastPixels = page.width - 64 * last;
    if (y >= page.height) {
        std::fill_n(words, last + 1, 0);
        return;
    }
    const uint8_t *const bytes = page.line(y);
    for (int i = 0; i < last; ++i)
        words[i] = load_word(bytes + 8 * i);
    words[last] = load_word(bytes + 8 * last, (lastPixels + 7) / 8) & first_bits(lastPixels);
}

// Of a word of pixels, those in a row of four at least. A speck is shorter.
uint64_t in_rows(uint64_t own, const uint64_t (&before)[3], const uint64_t (&behind)[3])
{
    return own & ((before[0] & ((before[1] & (before[2] | behind[0])) | (behind[0] & behind[1]))) |
                  (behind[0] & behind[1] & behind[2]));
}

} // namespace

Print::Print(const BitmapView &page)
    : height_(page.height), words_((page.width + 63) / 64), pitch_(words_ + 2 * BORDER),
      pixels_(size_t(pitch_) * size_t(height_))
{
    constexpr int REACH = 3, KEPT = 8; // lines
    std::array<BitLines, KEPT> lines;  // the last ones as they are, with a word of white on both sides
    lines.fill(BitLines(size_t(words_) + 2));
    const auto kept = [&lines](int y) { return &lines[size_t(y + KEPT) % KEPT][1]; };
    for (int y = -REACH; y < height_; ++y) {
        read_line(page, y + REACH, kept(y + REACH));
        if (y < 0)
            continue;
        const uint64_t *const own = kept(y), *const above[] = {kept(y - 1), kept(y - 2), kept(y - 3)},
                              *const below[] = {kept(y + 1), kept(y + 2), kept(y + 3)};
        for (int i = 0; i < words_; ++i)
            if (own[i])
                pixels_[line(y) + size_t(i)] =
                    in_rows(own[i], {left_of(own, i), left_of(own, i, 2), left_of(own, i, 3)},
                            {right_of(own, i), right_of(own, i, 2), right_of(own, i, 3)}) |
                    in_rows(own[i], {above[0][i], above[1][i], above[2][i]}, {below[0][i], below[1][i], below[2][i]});
    }
}

uint64_t Print::at(int x, int y) const
{
    if (y < 0 || y >= height_ || x < -64 * BORDER || x >= 64 * (words_ + 1))
        return 0;
    const int word = (x + 64 * BORDER) / 64 - BORDER, bit = x - 64 * word;
    const uint64_t *const pixels = &pixels_[line(y)] + word;
    return bit ? pixels[0] << bit | pixels[1] >> (64 - bit) : pixels[0];
}

int Print::next(bool black, int x, int end, int y) const
{
    for (; x < end; x += 64)
        if (const uint64_t found = black ? at(x, y) : ~at(x, y))
            return std::min(x + std::countl_zero(found), end);
    return end;
}

ZoneFit::ZoneFit(const Print &print, const RECT &zone)
{
    const int height = Height(zone), lines = OffsetSet::SIDE + height - 1;
    BitLines inside(size_t(lines) * WORDS), sides(inside);
    for (int i = 0; i < lines; ++i) {
        const int y = zone.top - FARTHEST_SHIFT + i;
        mark_print(print, zone, y, &inside[size_t(i) * WORDS]);
        for (int word = 0; word < WORDS; ++word) {
            const int x = 64 * word - FARTHEST_SHIFT;
            sides[size_t(i * WORDS + word)] = print.at(zone.left + x, y) | print.at(zone.right - 1 + x, y);
        }
    }
    const BitLines ends = inside;
    join_lines(sides, height);
    join_lines(inside, height);
    for (size_t i = 0; i < free.lines.size(); ++i) {
        free.lines[i] = ~(sides[i] | ends[i] | ends[i + size_t(height - 1) * WORDS]);
        around.lines[i] = free.lines[i] & inside[i];
    }
}
