/*
 * Keeps black and white pixels in 64-bit words and combines, grows, shrinks, closes and measures
 * them a word at a time. Two rules carry this: the spare word between lines stays white, so a
 * shift may read one word past either end, and the bits behind the width in a line's last word
 * stay white, so counting needs no mask. Shrinking and closing are growth of the inverted plane.
 */
#include "ImgProc/black_white/bit_plane.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <numeric>

#include "IMG/image_calls.h"

BitPlane::BitPlane(const BitmapView &page, const RECT &area) : BitPlane(Width(area), Height(area))
{
    // A line need not fill its last word, so that is loaded apart. A width of 100 takes one whole
    // word and rest = 13 - 8 = 5 bytes, of which 36 bits are kept.
    const int whole = words - 1, rest = (width + 7) / 8 - 8 * whole;
    for (int y = 0; y < height; ++y) {
        const uint8_t *from = page.line(area.top + y) + area.left / 8;
        uint64_t *to = line(y);
        for (int i = 0; i < whole; ++i)
            to[i] = load_word(from + 8 * i);
        to[whole] = load_word(from + 8 * whole, rest) & first_bits(width - 64 * whole);
    }
}

void BitPlane::fill(const RECT &area)
{
    // Nothing is clipped, so the area must lie within the plane. From 70 up to 130 this sets bits
    // 6 to 63 of word 1 and the first 2 of word 2.
    for (int y = area.top; y < area.bottom; ++y)
        for (int i = area.left / 64; 64 * i < area.right; ++i)
            line(y)[i] |= first_bits(std::min(64, area.right - 64 * i)) & ~first_bits(area.left - 64 * i);
}

BitPlane &BitPlane::operator&=(const BitPlane &other)
{
    std::transform(all_.begin(), all_.end(), other.all_.begin(), all_.begin(), std::bit_and<>());
    return *this;
}

BitPlane &BitPlane::operator|=(const BitPlane &other)
{
    std::transform(all_.begin(), all_.end(), other.all_.begin(), all_.begin(), std::bit_or<>());
    return *this;
}

BitPlane BitPlane::without(const BitPlane &other) const
{
    BitPlane result = *this;
    std::transform(all_.begin(), all_.end(), other.all_.begin(), result.all_.begin(),
                   [](uint64_t own, uint64_t others) { return own & ~others; });
    return result;
}

void BitPlane::invert()
{
    // The spare words are left out: turned black, they would grow into the plane with the next
    // spread_across.
    const uint64_t last = first_bits(width - 64 * (words - 1));
    for (int y = 0; y < height; ++y) {
        uint64_t *own = line(y);
        for (int i = 0; i < words; ++i)
            own[i] = ~own[i];
        own[words - 1] &= last;
    }
}

void BitPlane::spread_across(int by)
{
    const uint64_t last = first_bits(width - 64 * (words - 1));
    for (int y = 0; y < height; ++y)
        in_steps(std::abs(by), 63, [&, own = line(y)](int step) {
            if (by < 0) {
                // The word read from must still be unchanged, or black would travel further than
                // the step; this sets the direction of both loops.
                for (int i = 0; i < words; ++i)
                    own[i] |= right_of(own, i, step);
            } else {
                for (int i = words - 1; i >= 0; --i)
                    own[i] |= left_of(own, i, step);
                own[words - 1] &= last;
            }
        });
}

void BitPlane::spread_down(int by)
{
    in_steps(std::abs(by), height, [&](int step) {
        for (int i = step; i < height; ++i) {
            // Spreading up starts at the top and spreading down at the bottom, so the other line
            // has not changed yet in this step.
            const int y = by < 0 ? i - step : height - 1 - i + step;
            uint64_t *own = line(y);
            const uint64_t *other = line(by < 0 ? y + step : y - step);
            for (int word = 0; word < words; ++word)
                own[word] |= other[word];
        }
    });
}

BitPlane BitPlane::grown(int by) const
{
    BitPlane result = *this;
    result.spread_across(by);
    result.spread_across(-by);
    // Works on lines already widened, so a single pixel grown by 1 becomes a full 3 by 3 square.
    result.spread_down(by);
    result.spread_down(-by);
    return result;
}

BitPlane BitPlane::shrunk(int by) const
{
    BitPlane white = *this;
    white.invert();
    BitPlane black = white.grown(by);
    black.invert();
    return black;
}

BitPlane BitPlane::closed(int gap) const
{
    // What grows over a gap from one side and shrinks back from the other stays in it; so it does behind the last black.
    const auto shrink_back = [](BitPlane &grown, auto spread) {
        grown.invert();
        spread(grown);
        grown.invert();
    };
    BitPlane across = *this, down = *this;
    // With a gap of 4, black at 10 and 15 grows to 10 to 19, and the white from 20 on takes back
    // 16 to 19.
    across.spread_across(gap);
    shrink_back(across, [&](BitPlane &white) { white.spread_across(-gap); });
    down.spread_down(gap);
    shrink_back(down, [&](BitPlane &white) { white.spread_down(-gap); });
    // Going up, this gathers the columns with black at or below the line; what was filled lower
    // than that is dropped.
    std::vector<uint64_t> passed(words, 0);
    for (int y = height - 1; y >= 0; --y) {
        const uint64_t *own = line(y);
        uint64_t *filled = across.line(y), *below = down.line(y);
        for (int i = 0; i < words; ++i)
            below[i] &= passed[i] |= own[i];
        const int end = outermost(y).end;
        for (int i = end / 64; i < words; ++i)
            filled[i] &= first_bits(end - 64 * i);
    }
    return across |= down;
}

BitPlane BitPlane::rows(int top, int bottom, int margin) const
{
    const int first = std::max(0, top - margin);
    BitPlane part(width, std::min(height, bottom + margin) - first);
    // Lines follow each other without a break, so one copy takes them all; the margin stays white.
    std::copy(line(top), line(bottom), part.line(top - first));
    return part;
}

RUN BitPlane::outermost(int y) const
{
    const uint64_t *first = line(y), *last = first + words - 1;
    // With pixel 70 alone in two words, start is 64 + 6 = 70 and end is 128 - 57 = 71.
    int start = 0, end = 64 * words;
    for (; first <= last && !*first; ++first)
        start += 64;
    if (first > last)
        return {0, 0};
    for (; !*last; --last)
        end -= 64;
    return {start + std::countl_zero(*first), end - std::countr_zero(*last)};
}

RECT BitPlane::bounds() const
{
    RECT box{};
    for (int y = 0; y < height; ++y)
        if (const RUN run = outermost(y); run.start < run.end)
            box = Hull(box, {run.start, y, run.end, y + 1});
    return box;
}

int BitPlane::count(int y) const
{
    return std::accumulate(line(y), line(y) + words, 0,
                           [](int black, uint64_t word) { return black + count_black(word); });
}

int64_t BitPlane::count() const
{
    int64_t black = 0;
    for (int y = 0; y < height; ++y)
        black += count(y);
    return black;
}

std::unique_ptr<CImage> BitPlane::image(int resolution) const
{
    std::unique_ptr<CImage> image(check(ImageNew()));
    check(image->Create({width, height}, {resolution, resolution}, 1));
    const LockedPixels pixels(image.get());
    const int whole = words - 1, rest = (width + 7) / 8 - 8 * whole;
    for (int y = 0; y < height; ++y) {
        uint8_t *to = pixels.line(y);
        for (int i = 0; i < whole; ++i)
            store_word(to + 8 * i, line(y)[i]);
        store_word(to + 8 * whole, line(y)[whole], rest);
    }
    return image;
}
