// The dots of a tint are blurred to the grey that they stand for; what is clearly darker, or lighter, is print. The result
// counts where it shows letters, so that photographs stay as they are.
#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <vector>

#include "IMG/image_calls.h"
#include "ImgProc/black_white/ink_blur.h"
#include "ImgProc/dots/text_test.h"
#include "ImgProc/dots/tints.h"
#include "ImgProc/page_for_reading.h"

namespace {

// What a dot that is alone comes to where it is darkest.
int level_of_dot(double spread)
{
    const std::vector<uint16_t> weights = bell(spread);
    const int highest = weights[weights.size() / 2];
    return LEVELS * highest * highest / (256 * 256);
}

// Between the ground and the middle of what stands out from it, by more than a dot.
int threshold_of(const std::vector<int> &levels, int ground, int dot, bool dark)
{
    constexpr double SHARE = 0.55; // of the way: letters become neither bold nor broken
    const int step = dark ? -1 : 1, last = dark ? -1 : int(levels.size());
    const int least = std::clamp(dot * 5 / 4, LEVELS / 12, LEVELS / 3);
    int threshold = ground + least * step;
    for (int round = 0; round < 20; ++round) {
        double sum = 0, pixels = 0;
        for (int level = threshold; level != last; level += step) {
            sum += double(level) * levels[size_t(level)];
            pixels += levels[size_t(level)];
        }
        const int wanted = pixels ? int(std::lround((1 - SHARE) * ground + SHARE * sum / pixels)) : threshold;
        const int next = ground + std::max(least, (wanted - ground) * step) * step;
        if (next == threshold)
            break;
        threshold = next;
    }
    return threshold;
}

// Black and white of a tint, if letters show there. On a large tint with few words the threshold falls among the dots, which
// outweigh the letters: half the way from paper to ink lies above them.
class Reprint {
public:
    Reprint(CImage *image, const Tints &cells, const Tint &tint, bool atHalf)
        : cells_(cells), inside_(size_t(cells.columns) * size_t(cells.rows))
    {
        RECT r{cells.columns, cells.rows, 0, 0};
        for (const int cell : tint.cells) {
            const int column = cell % cells.columns, row = cell / cells.columns;
            inside_[size_t(cell)] = 1;
            r = {std::min(r.left, column), std::min(r.top, row), std::max(r.right, column + 1),
                 std::max(r.bottom, row + 1)};
        }
        close_gaps(r);
        take_edges(r);
        area_ = {r.left * cells.size, r.top * cells.size, r.right * cells.size, r.bottom * cells.size};
        print_.reset(check(image->ImageConstructor(0)));
        check(print_->Create({area_.right - area_.left, area_.bottom - area_.top}, image->Resolution(), 1));
        check(print_->ClearRect(nullptr));
        const LockedPixels page(image), print(print_.get());
        const double spread = image->XRes() / 200.0;
        const std::vector<uint8_t> shares = blur(page, area_, spread);
        std::vector<int> levels(LEVELS + 1);
        for (const int cell : tint.cells)
            if (tint.dark || !lies_at_border(page, cell))
                each_pixel(cell, [&](size_t i) { ++levels[shares[i]]; });
        const auto middle = levels.begin() + LEVELS / 2;
        const auto most = tint.dark ? std::max_element(middle, levels.end()) : std::max_element(levels.begin(), middle);
        const int ground = int(most - levels.begin());
        const int threshold = atHalf ? LEVELS / 2 : threshold_of(levels, ground, level_of_dot(spread), tint.dark);
        for (int y = 0; y < print.height; ++y)
            for (int x = 0; x < print.width; ++x)
                if (shares[size_t(y) * size_t(print.width) + size_t(x)] > threshold)
                    print.line(y)[x / 8] |= uint8_t(0x80 >> x % 8);
        blank_others(tint.dark);
        const bool isPaper = !tint.dark && 4 * tint.cells.size() > inside_.size(); // with pictures on it, too
        legible_ = shows_text(print_.get(), tint.dark, isPaper ? 2 : 4) && (!atHalf || has_blank_cells(tint));
    }

    bool is_legible() const { return legible_; }

    void put_into(const BitmapView &page) const
    {
        const LockedPixels print(print_.get());
        each_byte([&](int x, int y) { page.line(area_.top + y)[area_.left / 8 + x] = print.line(y)[x]; }, true);
    }

private:
    // Bold letters hide the dots around them.
    void close_gaps(const RECT &r)
    {
        constexpr int WIDEST = 8; // cells
        for (int row = r.top; row < r.bottom; ++row) {
            uint8_t *const line = inside_.data() + row * cells_.columns;
            for (int column = r.left, last = r.left - WIDEST - 1; column < r.right; ++column)
                if (line[column]) {
                    if (column - last <= WIDEST)
                        std::fill(line + last, line + column, 1);
                    last = column;
                }
        }
    }

    // The black border of a scan would pass for print of the tint beside it.
    bool lies_at_border(const BitmapView &page, int cell) const
    {
        const int size = cells_.size, column = cell % cells_.columns, row = cell / cells_.columns;
        const auto isBlack = [&](int x, int y) {
            return x >= 0 && y >= 0 && x < cells_.columns && y < cells_.rows &&
                   black_pixels(page, {x * size, y * size, (x + 1) * size, (y + 1) * size}) == size * size;
        };
        return isBlack(column - 1, row) || isBlack(column + 1, row) || isBlack(column, row - 1) ||
               isBlack(column, row + 1);
    }

    // The cells at the edge of a tint are half white.
    void take_edges(RECT &r)
    {
        const std::vector<uint8_t> before = inside_;
        r = {std::max(0, r.left - 1), std::max(0, r.top - 1), std::min(cells_.columns, r.right + 1),
             std::min(cells_.rows, r.bottom + 1)};
        for (int row = r.top; row < r.bottom; ++row)
            for (int column = r.left; column < r.right; ++column)
                for (int y = std::max(r.top, row - 1); y < std::min(r.bottom, row + 2); ++y)
                    for (int x = std::max(r.left, column - 1); x < std::min(r.right, column + 2); ++x)
                        inside_[size_t(row * cells_.columns + column)] |= before[size_t(y * cells_.columns + x)];
    }

    // Between lines of print; in a photograph some dots are left everywhere.
    bool has_blank_cells(const Tint &tint) const
    {
        constexpr int LEAST = 4; // a quarter of them
        const LockedPixels print(print_.get());
        const auto isBlank = [&](int cell) {
            const int left = cell % cells_.columns * cells_.size - area_.left;
            const int top = cell / cells_.columns * cells_.size - area_.top;
            const int black = black_pixels(print, {left, top, left + cells_.size, top + cells_.size});
            return black == (tint.dark ? cells_.size * cells_.size : 0);
        };
        return LEAST * size_t(std::count_if(tint.cells.begin(), tint.cells.end(), isBlank)) >= tint.cells.size();
    }

    template <class Use>
    void each_pixel(int cell, Use use) const
    {
        const int left = cell % cells_.columns * cells_.size - area_.left;
        const int top = cell / cells_.columns * cells_.size - area_.top;
        for (int y = top; y < top + cells_.size; ++y)
            for (int x = left; x < left + cells_.size; ++x)
                use(size_t(y) * size_t(area_.right - area_.left) + size_t(x));
    }

    void blank_others(bool dark)
    {
        const LockedPixels print(print_.get());
        each_byte([&](int x, int y) { print.line(y)[x] = dark ? 0xFF : 0; }, false);
    }

    template <class Use>
    void each_byte(Use use, bool inside) const
    {
        for (int y = 0; y < area_.bottom - area_.top; ++y)
            for (int x = 0; x < (area_.right - area_.left) / 8; ++x)
                if (const int row = (area_.top + y) / cells_.size, column = (area_.left + 8 * x) / cells_.size;
                    inside_[size_t(row * cells_.columns + column)] == inside)
                    use(x, y);
    }

    const Tints &cells_;
    std::vector<uint8_t> inside_; // of all cells
    RECT area_{};
    std::unique_ptr<CImage> print_;
    bool legible_ = false;
};

} // namespace

ZOVERR ClearScreens(CImage *image)
{
    return status_of([&] {
        const LockedPixels page(image);
        const Tints tints = FindTints(page, std::min(image->XRes(), image->YRes()));
        for (const Tint &tint : tints.all)
            for (const bool atHalf : {false, true})
                if (const Reprint print(image, tints, tint, atHalf); print.is_legible()) {
                    print.put_into(page);
                    break;
                }
    });
}
