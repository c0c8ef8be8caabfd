// Dots are ink, or white within ink, that is short in both directions; the strokes of letters are long in one. The page
// is looked at in cells, and where cells full of dots lie side by side there is a screen. A tint is a part of it that has
// the same share of ink everywhere between its letters. A photograph falls into many small ones.
#include "ImgProc/dots/tints.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace {

constexpr int CELLS_PER_INCH = 18;
constexpr int DOTS_PER_INCH = 75; // side by side: the largest dots

// Some lines of a page as words; the words around each line are free for what lies beyond.
class Lines {
public:
    Lines(const BitmapView &page, int top, int count)
        : words_((page.width + 63) / 64), pitch_(words_ + 2), pixels_(size_t(pitch_) * size_t(count))
    {
        const int bytes = (page.width + 7) / 8;
        for (int y = std::max(0, -top); y < std::min(count, page.height - top); ++y)
            for (int i = 0; i < words_; ++i)
                pixels_[size_t(y * pitch_ + i + 1)] = load_word(page.line(top + y) + 8 * i, bytes - 8 * i);
    }

    const uint64_t *operator[](int y) const { return pixels_.data() + y * pitch_ + 1; }

    Lines inverted() const
    {
        Lines result = *this;
        for (uint64_t &word : result.pixels_)
            word = ~word;
        return result;
    }

    // Black pixels in runs of at least `length`, across or down.
    Lines strokes(int length) const
    {
        Lines across = *this, down = *this;
        uint64_t *const a = across.pixels_.data(), *const d = down.pixels_.data();
        const std::ptrdiff_t words = std::ptrdiff_t(pixels_.size());
        // Where a run starts; each round looks twice as far as the one before.
        in_steps(length, [&](int by) {
            for (std::ptrdiff_t i = 0; i < words - 1; ++i)
                a[i] &= right_of(a, i, by);
            for (std::ptrdiff_t i = 0; i < words - by * pitch_; ++i)
                d[i] &= d[i + by * pitch_];
        });
        // The whole run again.
        in_steps(length, [&](int by) {
            for (std::ptrdiff_t i = words - 1; i > 0; --i)
                a[i] |= left_of(a, i, by);
            for (std::ptrdiff_t i = words - 1; i >= by * pitch_; --i)
                d[i] |= d[i - by * pitch_];
        });
        for (std::ptrdiff_t i = 0; i < words; ++i)
            a[i] |= d[i];
        return across;
    }

private:
    template <class Step>
    static void in_steps(int length, Step step)
    {
        for (int done = 1; done < length;) {
            const int by = std::min(done, length - done);
            step(by);
            done += by;
        }
    }

    int words_, pitch_;
    std::vector<uint64_t> pixels_;
};

struct Cell {
    float ink = 0, dots = 0; // shares of its pixels
};

struct Cells {
    int size, columns, rows; // a cell is square, its size whole bytes
    std::vector<Cell> all;
};

// Adds the pixels of one line to those of a row of cells.
void count_pixels(const uint64_t *line, int cellSize, std::vector<int> &counts)
{
    size_t byte = 0;
    for (int &count : counts)
        for (int k = 0; k < cellSize; k += 8, ++byte)
            count += int(bits_in_bytes(line[byte / 8]) >> (56 - byte % 8 * 8) & 0xFF);
}

Cells find_dots(const BitmapView &page, int resolution)
{
    const int size = std::max(1, resolution / CELLS_PER_INCH / 8) * 8;
    const int longest = std::max(2, resolution / DOTS_PER_INCH);
    Cells cells{size, page.width / size, page.height / size, {}};
    std::vector<uint64_t> dots(size_t(page.width / 64) + 1);
    for (int row = 0; row < cells.rows; ++row) {
        const Lines black(page, row * size - longest, size + 2 * longest);
        const Lines strokes = black.strokes(longest + 1), gaps = black.inverted().strokes(longest + 1);
        std::vector<int> inkCounts(size_t(cells.columns)), dotCounts(inkCounts.size());
        for (int y = longest; y < size + longest; ++y) {
            for (size_t i = 0; i < dots.size(); ++i)
                dots[i] = ~(strokes[y][i] | gaps[y][i]);
            count_pixels(black[y], cells.size, inkCounts);
            count_pixels(dots.data(), cells.size, dotCounts);
        }
        for (size_t column = 0; column < inkCounts.size(); ++column)
            cells.all.push_back(
                {float(inkCounts[column]) / float(size * size), float(dotCounts[column]) / float(size * size)});
    }
    return cells;
}

// Text lines have white between them, screens have dots everywhere. A look at some lines of the page tells most pages
// that have no screen.
bool may_have_screens(const BitmapView &page, int resolution)
{
    constexpr int CHANGES = 8; // from white to black and back, in 64 pixels
    const int step = std::max(4, resolution / 42), enough = resolution / 5 / step, bytes = (page.width + 7) / 8;
    std::vector<int> lines(size_t(page.width / 64)); // with many changes, one below the other
    for (int top = 0; top + 3 <= page.height; top += step)
        for (size_t i = 0; i < lines.size(); ++i) {
            int most = 0;
            for (int y = top; y < top + 3; ++y) {
                const uint64_t word = load_word(page.line(y) + 8 * i, bytes - 8 * int(i));
                most = std::max(most, int(bits_in_bytes(word ^ word >> 1) * 0x0101010101010101 >> 56));
            }
            lines[i] = most >= CHANGES ? lines[i] + 1 : 0;
            if (lines[i] >= enough)
                return true;
        }
    return false;
}

class TintSearch {
public:
    explicit TintSearch(const Cells &cells) : cells_(cells), grounds_(cells.all.size(), NONE)
    {
        for (int row = 0; row < cells.rows; ++row)
            for (int column = 0; column < cells.columns; ++column)
                if (is_screened(column, row))
                    grounds_[size_t(row * cells.columns + column)] = ground_at(column, row);
    }

    std::vector<Tint> find()
    {
        std::vector<Tint> tints;
        for (size_t i = 0; i < grounds_.size(); ++i)
            if (grounds_[i] != NONE)
                if (Tint tint = take(int(i)); tint.cells.size() >= LEAST_CELLS)
                    tints.push_back(std::move(tint));
        return tints;
    }

private:
    static constexpr float NONE = -1;         // no screen
    static constexpr float DOTS = 0.035f;     // share of a cell's pixels; letters have fewer
    static constexpr float EVEN = 0.06f;      // how far the ground of a tint's cells differs
    static constexpr size_t LEAST_CELLS = 60; // a fifth of a square inch

    template <class Use>
    void each_near(int column, int row, int reach, Use use) const
    {
        for (int y = std::max(0, row - reach); y <= std::min(cells_.rows - 1, row + reach); ++y)
            for (int x = std::max(0, column - reach); x <= std::min(cells_.columns - 1, column + reach); ++x)
                use(y * cells_.columns + x);
    }

    bool is_screened(int column, int row) const
    {
        int dotted = 0;
        each_near(column, row, 1, [&](int i) { dotted += cells_.all[size_t(i)].dots > DOTS; });
        return dotted >= 5;
    }

    // Share of ink between the letters around a cell: black ones on a light ground, white ones on a dark one.
    float ground_at(int column, int row) const
    {
        float ink[25];
        int count = 0;
        each_near(column, row, 2, [&](int i) {
            if (cells_.all[size_t(i)].dots > DOTS)
                ink[count++] = cells_.all[size_t(i)].ink;
        });
        std::sort(ink, ink + count);
        return ink[ink[count / 2] < 0.5f ? count / 4 : count - 1 - count / 4];
    }

    // The cells of the same ground that hang together with this one; they are used up.
    Tint take(int first)
    {
        const float ground = grounds_[size_t(first)];
        Tint tint{{first}, ground, ground >= 0.5f};
        grounds_[size_t(first)] = NONE;
        double sum = ground;
        for (size_t i = 0; i < tint.cells.size(); ++i)
            each_near(tint.cells[i] % cells_.columns, tint.cells[i] / cells_.columns, 1, [&](int next) {
                float &other = grounds_[size_t(next)];
                if (other == NONE || std::abs(other - sum / double(tint.cells.size())) > EVEN)
                    return;
                sum += other;
                other = NONE;
                tint.cells.push_back(next);
            });
        tint.ground = sum / double(tint.cells.size());
        return tint;
    }

    const Cells &cells_;
    std::vector<float> grounds_;
};

} // namespace

Tints FindTints(const BitmapView &page, int resolution)
{
    if (!may_have_screens(page, resolution))
        return {};
    const Cells cells = find_dots(page, resolution);
    return {cells.size, cells.columns, cells.rows, TintSearch(cells).find()};
}
