// Bar codes. Their bars look like letters in a row, and draw the lines of text around them into a block that is no text.
//
// They have more edges than print, and look the same some way further down.
#include <bit>

#include "DECOMP/ink/ink.h"
#include "bit_words.h"

namespace decomp {

namespace {

constexpr int WORD = 64; // pixels that are looked at together

class Search {
public:
    explicit Search(const Context &c) : c_(c), lock_(c.image) {}

    std::vector<RECT> codes()
    {
        constexpr int STEPS = 25; // in an inch, down the page
        const int step = std::max(c_.yres / STEPS, 1), words = c_.pageWidth / WORD;
        for (int y = 0; lock_ && y + step < c_.pageHeight; y += step)
            for (int first = 0, end; first < words; first = end + 1) {
                for (end = first; end < words && shows_bars(end, y, y + step);)
                    ++end;
                take(first * WORD, end * WORD, y);
            }
        return std::move(found_);
    }

private:
    const uint8_t *row(int y) const { return lock_.bits() + ptrdiff_t(y) * c_.image->BytesPerLine(); }
    bool is_black(int x, int y) const { return row(y)[x / 8] >> (7 - x % 8) & 1; }
    uint64_t word(int i, int y) const { return load_word(row(y) + i * WORD / 8); }
    int edges(int i, int y) const { return std::popcount((word(i, y) ^ word(i, y) << 1) & first_bits(WORD - 1)); }
    int changes(int i, int y, int other) const { return std::popcount(word(i, y) ^ word(i, other)); }

    bool shows_bars(int i, int y, int other) const
    {
        constexpr int LEAST_EDGES = 20; // in an inch
        const int found = edges(i, y);
        return found * c_.xres >= LEAST_EDGES * WORD && 3 * changes(i, y, other) <= found;
    }

    // Whether the bars between two places go on from one row to the next.
    bool goes_on(int left, int right, int y, int next) const
    {
        if (next < 0 || next >= c_.pageHeight)
            return false;
        int all = 0, changed = 0;
        for (int i = left / WORD; i < right / WORD; ++i) {
            all += edges(i, y);
            changed += changes(i, y, next);
        }
        return 2 * changed <= all;
    }

    // The stems of large print look like bars, too, but a letter is about as wide as high and has no more than three.
    bool are_letters(int left, int right, int y, int height) const
    {
        constexpr int MOST_EDGES = 8; // in the width of a letter
        int all = 0;
        for (int i = left / WORD; i < right / WORD; ++i)
            all += edges(i, y);
        return all * height < MOST_EDGES * (right - left);
    }

    void take(int left, int right, int y)
    {
        constexpr int NARROWEST = 2, LOWEST = 11, APART = 10; // parts of an inch; wider white parts two codes
        const auto isFound = [&](const RECT &code) { return Overlap(code, {left, y, right, y + 1}); };
        if (right - left < c_.xres / NARROWEST || std::any_of(found_.begin(), found_.end(), isFound))
            return;
        int top = y, bottom = y + 1;
        while (goes_on(left, right, top, top - 1))
            --top;
        while (goes_on(left, right, bottom - 1, bottom))
            ++bottom;
        if (bottom - top < c_.yres / LOWEST || are_letters(left, right, y, bottom - top))
            return;
        const int apart = c_.xres / APART;
        const auto last_bar = [&](int x, int way) {
            for (int next = x; next >= 0 && next < c_.pageWidth && std::abs(next - x) < apart; next += way)
                if (is_black(next, top + 1) && is_black(next, y) && is_black(next, bottom - 2))
                    x = next;
            return x;
        };
        const RECT code{last_bar(left, -1), top, last_bar(right - 1, 1) + 1, bottom};
        add(Widened(code, apart / 2, 0));
    }

    // A slanted one comes in several parts.
    void add(RECT code)
    {
        std::erase_if(found_, [&](const RECT &part) {
            const bool isSame =
                part.left < code.right && code.left < part.right && part.top <= code.bottom && code.top <= part.bottom;
            code = isSame ? Bounds(code, part) : code;
            return isSame;
        });
        found_.push_back(code);
    }

    const Context &c_;
    const BitmapLock lock_;
    std::vector<RECT> found_;
};

} // namespace

std::vector<RECT> FindBarCodes(const Context &c) { return Search(c).codes(); }

} // namespace decomp
