#include "ImgProc/white_print/dark_cells.h"

#include <algorithm>
#include <utility>

#include "joined_cells.h"

namespace {

// To the number of each byte of a line.
void add_black(const uint8_t *__restrict line, int bytes, uint8_t *__restrict counts)
{
    for (int i = 0; i < bytes; ++i) {
        const auto pairs = uint8_t(line[i] - (line[i] >> 1 & 0x55));
        const auto fours = uint8_t((pairs & 0x33) + (pairs >> 2 & 0x33));
        counts[i] = uint8_t(counts[i] + (fours & 0x0F) + (fours >> 4));
    }
}

} // namespace

DarkCells::DarkCells(const BitmapView &page, int resolution)
    : size(8 * std::max(1, resolution / PER_INCH / 8)), columns_(page.width / size), rows_(page.height / size),
      black_(size_t(columns_) * size_t(rows_)), dark_(black_.size())
{
    constexpr int LINES = 24; // whose black pixels a byte can count
    const int bytes = size / 8;
    std::vector<uint8_t> counts(page.width / 8 + 8);
    for (int row = 0; row < rows_; ++row) {
        int *black = black_.data() + row * columns_;
        for (int top = row * size, end = top + size; top < end; top += LINES) {
            std::fill(counts.begin(), counts.end(), uint8_t{0});
            for (int y = top; y < std::min(end, top + LINES); ++y)
                add_black(page.line(y), columns_ * bytes, counts.data());
            for (int i = 0; i < columns_ * bytes; ++i)
                black[i / bytes] += counts[size_t(i)];
        }
        for (int column = 0; column < columns_; ++column)
            dark_[size_t(row * columns_ + column)] = 2 * black[column] > size * size;
    }
}

void DarkCells::bridge_print()
{
    constexpr int LONGEST = 3; // cells
    for (int row = 0; row < rows_; ++row) {
        const int *black = black_.data() + row * columns_;
        uint8_t *dark = dark_.data() + row * columns_;
        for (int column = 0, last = columns_; column < columns_; ++column) {
            if (!dark[column])
                continue;
            if (column - last <= LONGEST + 1 && std::all_of(black + std::min(last + 1, column), black + column,
                                                            [&](int pixels) { return 4 * pixels > size * size; }))
                std::fill(dark + std::min(last + 1, column), dark + column, uint8_t{1});
            last = column;
        }
    }
}

std::vector<RECT> DarkCells::dark_in(const RECT &area) const
{
    std::vector<RECT> found;
    for (int y = area.top; y < area.bottom; ++y) {
        const uint8_t *row = &dark_[size_t(y * columns_)], *end = row + area.right;
        for (const uint8_t *first = row + area.left; (first = std::find(first, end, 1)) != end;) {
            const uint8_t *last = std::find(first, end, 0);
            found.push_back(in_pixels({int(first - row), y, int(last - row), y + 1}));
            first = last;
        }
    }
    return found;
}

std::vector<DarkRegion> DarkCells::regions() const
{
    std::vector<DarkRegion> found;
    std::vector<uint8_t> dark = dark_;
    const auto take = [&](int x, int y) { return std::exchange(dark[size_t(y * columns_ + x)], 0) != 0; };
    const RECT all = {0, 0, columns_, rows_};
    each_cell(all, [&](int x, int y) {
        if (std::vector<POINT> cells = joined_cells(all, {x, y}, take); !cells.empty())
            found.push_back({bounds_of(cells), std::move(cells)});
    });
    return found;
}

namespace {

constexpr int STROKE = 2; // cells: a ninth of an inch, as white strokes of headlines

class Grid {
public:
    explicit Grid(const DarkRegion &region)
        : origin_(region.bounds), width_(Width(origin_)), height_(Height(origin_)),
          dark_(size_t(width_) * size_t(height_))
    {
        for (const POINT &cell : region.cells)
            at(cell.x - origin_.left, cell.y - origin_.top) = 1;
        for (int y = 0; y < height_; ++y)
            close_strokes(&at(0, y), width_, 1);
        for (int x = 0; x < width_; ++x)
            close_strokes(&at(x, 0), height_, width_);
    }

    // For each row the heights of the dark columns above it; the widest stretch below each height.
    RECT largest() const
    {
        RECT best{};
        std::vector<int> high(size_t(width_) + 1), open;
        for (int y = 0; y < height_; ++y) {
            open.clear();
            for (int x = 0; x <= width_; ++x) {
                if (x < width_)
                    high[size_t(x)] = dark_[size_t(y * width_ + x)] ? high[size_t(x)] + 1 : 0;
                while (!open.empty() && high[size_t(open.back())] >= high[size_t(x)]) {
                    const int height = high[size_t(open.back())];
                    open.pop_back();
                    const RECT found = {open.empty() ? 0 : open.back() + 1, y + 1 - height, x, y + 1};
                    if (Area(found) > Area(best))
                        best = found;
                }
                open.push_back(x);
            }
        }
        return {best.left + origin_.left, best.top + origin_.top, best.right + origin_.left, best.bottom + origin_.top};
    }

    void clear(const RECT &r)
    {
        for (int y = r.top - origin_.top; y < r.bottom - origin_.top; ++y)
            std::fill_n(&at(r.left - origin_.left, y), Width(r), uint8_t{0});
    }

private:
    uint8_t &at(int x, int y) { return dark_[size_t(y * width_ + x)]; }

    static void close_strokes(uint8_t *cells, int count, int step)
    {
        for (int i = 0, last = count; i < count; ++i)
            if (cells[i * step]) {
                for (int gap = last + 1; gap < i && i - last <= STROKE + 1; ++gap)
                    cells[gap * step] = 1;
                last = i;
            }
    }

    const RECT origin_;
    const int width_, height_;
    std::vector<uint8_t> dark_;
};

} // namespace

std::vector<RECT> rectangles_in(const DarkRegion &region, int least)
{
    constexpr int MOST = 8; // the sides of a photograph have many small ones
    std::vector<RECT> found;
    Grid grid(region);
    while (found.size() < MOST) {
        const RECT largest = grid.largest();
        if (Width(largest) < least || Height(largest) < least)
            break;
        found.push_back(largest);
        grid.clear(largest);
    }
    return found;
}

std::vector<RECT> labels_in(const DarkRegion &row)
{
    const RECT &all = row.bounds;
    std::vector<int> inside(size_t(Width(all)), 0);
    for (const POINT &cell : row.cells)
        inside[size_t(cell.x - all.left)] += cell.y > all.top && cell.y < all.bottom - 1;
    std::vector<RECT> labels;
    for (int x = all.left; x < all.right; ++x) {
        if (2 * inside[size_t(x - all.left)] < Height(all) - 2)
            continue;
        if (labels.empty() || x - labels.back().right > STROKE)
            labels.push_back({x, all.top, x, all.bottom});
        labels.back().right = x + 1;
    }
    return labels;
}
