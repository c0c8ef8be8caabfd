#include "ImgProc/black_white/coloured_stamps.h"

#include <algorithm>

#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "medians.h"
#include "rects.h"

namespace {

constexpr int CELLS_PER_INCH = 20, LINES_APART = 4; // that are looked at

struct Colour {
    int light, dark; // the lightest of the three, and the darkest

    explicit Colour(const uint8_t *pixel)
        : light(std::max({pixel[0], pixel[1], pixel[2]})), dark(std::min({pixel[0], pixel[1], pixel[2]}))
    {
    }
    int tinge() const { return light - dark; }
};

struct Cell {
    int coloured = 0, black = 0, contacts = 0; // pixels of the lines that are looked at
    bool paper = false;
};

class Cells {
public:
    Cells(const BitmapView &page, int size, int paper, int tinge)
        : across(page.width / size), down(page.height / size), size_(size), paper_(paper), tinge_(tinge),
          cells_(size_t(across) * size_t(down))
    {
        for (int y = 0; y < down * size; y += LINES_APART)
            look_at(page.line(y), y / size);
    }

    const Cell &at(int x, int y) const { return cells_[size_t(y) * size_t(across) + size_t(x)]; }
    bool is_coloured(int x, int y) const { return LINES_APART * at(x, y).coloured > size_; }
    bool is_filled(int x, int y) const
    {
        constexpr int PART = 85; // of a hundred pixels
        return 100 * LINES_APART * at(x, y).coloured > PART * size_ * size_;
    }

    // Letters have paper above and below them, where a stamp shows as well.
    bool has_print_near(int x, int y) const
    {
        for (int v = std::max(0, y - 1); v < std::min(down, y + 2); ++v)
            for (int u = std::max(0, x - 3); u < std::min(across, x + 4); ++u)
                if (LINES_APART * at(u, v).black > size_)
                    return true;
        return false;
    }

    const int across, down;

private:
    bool is_black(const Colour &c) const { return 20 * c.light < 9 * paper_ && 10 * c.tinge() < 6 * c.light + 100; }
    bool is_coloured(const Colour &c) const { return 5 * (c.tinge() - tinge_) > paper_ && 5 * c.dark < 3 * paper_; }

    // A contact is a stroke of coloured ink with black beside it, and no paper between.
    void look_at(const uint8_t *line, int row)
    {
        constexpr int STROKE = 3, BETWEEN = 2; // pixels
        int lastBlack = -STROKE, run = 0, lastStroke = -STROKE;
        for (int x = 0; x < across * size_; ++x) {
            const Colour colour(line + ptrdiff_t(x) * 3);
            Cell &cell = cells_[size_t(row) * size_t(across) + size_t(x / size_)];
            if (is_black(colour)) {
                ++cell.black;
                cell.contacts += x - lastStroke <= BETWEEN;
                lastBlack = x, run = 0;
            } else if (is_coloured(colour)) {
                ++cell.coloured;
                cell.contacts += ++run == STROKE && x - STROKE - lastBlack < BETWEEN;
                if (run >= STROKE)
                    lastStroke = x;
            } else {
                run = 0;
                cell.paper |= 10 * colour.light > 9 * paper_;
            }
        }
    }

    const int size_, paper_, tinge_;
    std::vector<Cell> cells_;
};

// Coloured cells that hang together, as the lines of a stamp do, and those around them.
std::vector<POINT> take_region(const Cells &cells, std::vector<bool> &left, POINT from)
{
    std::vector<POINT> region;
    const auto take = [&](int x, int y) {
        const size_t i = size_t(y) * size_t(cells.across) + size_t(x);
        if (left[i])
            region.push_back({x, y});
        left[i] = false;
    };
    take(from.x, from.y);
    for (size_t i = 0; i < region.size(); ++i)
        for (int y = std::max(0, region[i].y - 1); y < std::min(cells.down, region[i].y + 2); ++y)
            for (int x = std::max(0, region[i].x - 1); x < std::min(cells.across, region[i].x + 2); ++x)
                take(x, y);
    return region;
}

// Photographs and charts have areas of colour, forms and tables have lines from one side to the other.
bool is_stamp(const Cells &cells, const std::vector<POINT> &region)
{
    constexpr int WIDEST = 90, HIGHEST = 80;            // cells
    constexpr int CONTACTS = 12, FILLED = 2, PAPER = 8; // cells; tenths of the coloured ones, and of all
    int coloured = 0, filled = 0, contacts = 0, paper = 0;
    RECT area{cells.across, cells.down, 0, 0};
    for (const POINT &p : region) {
        area = Hull(area, {p.x, p.y, p.x + 1, p.y + 1});
        coloured += cells.is_coloured(p.x, p.y);
        filled += cells.is_filled(p.x, p.y);
        contacts += cells.at(p.x, p.y).contacts > 0;
        paper += cells.at(p.x, p.y).paper;
    }
    return contacts >= CONTACTS && Width(area) <= WIDEST && Height(area) <= HIGHEST &&
           10 * filled <= FILLED * coloured && 10 * size_t(paper) >= PAPER * region.size();
}

std::vector<std::vector<POINT>> find_stamps(const Cells &cells)
{
    constexpr int NEAR = 2; // cells: half the white between two lines
    std::vector<bool> left(size_t(cells.across) * size_t(cells.down));
    for (int y = 0; y < cells.down; ++y)
        for (int x = 0; x < cells.across; ++x)
            if (cells.is_coloured(x, y))
                for (int v = std::max(0, y - NEAR); v < std::min(cells.down, y + NEAR + 1); ++v)
                    for (int u = std::max(0, x - NEAR); u < std::min(cells.across, x + NEAR + 1); ++u)
                        left[size_t(v) * size_t(cells.across) + size_t(u)] = true;
    std::vector<std::vector<POINT>> found;
    for (int y = 0; y < cells.down; ++y)
        for (int x = 0; x < cells.across; ++x)
            if (left[size_t(y) * size_t(cells.across) + size_t(x)])
                if (std::vector<POINT> region = take_region(cells, left, {x, y}); is_stamp(cells, region))
                    found.push_back(std::move(region));
    return found;
}

} // namespace

ColouredStamps::ColouredStamps(CImage *page) : page_(page)
{
    constexpr int APART = 16;        // lines and pixels of a first look
    constexpr size_t LEAST_INK = 30; // of its pixels
    if (page->BitsPerPixel() != 24)
        return;
    const LockedPixels pixels(page);
    std::vector<int> light, tinge, grey;
    for (int y = 0; y < pixels.height; y += APART)
        for (int x = 0; x < pixels.width; x += APART) {
            const uint8_t *const pixel = pixels.line(y) + ptrdiff_t(x) * 3;
            const Colour colour(pixel);
            light.push_back(colour.light);
            tinge.push_back(colour.tinge());
            grey.push_back((77 * pixel[0] + 150 * pixel[1] + 29 * pixel[2]) / 256);
        }
    paper_ = {median(light), median(grey), median(tinge)};
    const auto coloured =
        std::count_if(tinge.begin(), tinge.end(), [this](int one) { return 5 * (one - paper_.tinge) > paper_.light; });
    cellSize_ = plausible_resolution(page->XRes()) / CELLS_PER_INCH;
    if (size_t(coloured) < LEAST_INK || pixels.width < cellSize_ || pixels.height < cellSize_)
        return;
    const Cells cells(pixels, cellSize_, paper_.light, paper_.tinge);
    for (std::vector<POINT> &region : find_stamps(cells)) {
        std::erase_if(region, [&](const POINT &p) { return !cells.has_print_near(p.x, p.y); });
        std::vector<int> inks;
        for (const POINT &p : region)
            for (int y = p.y * cellSize_; y < (p.y + 1) * cellSize_; y += LINES_APART)
                for (int x = p.x * cellSize_; x < (p.x + 1) * cellSize_; ++x)
                    if (const Colour colour(pixels.line(y) + ptrdiff_t(x) * 3);
                        5 * (colour.tinge() - paper_.tinge) > paper_.light)
                        inks.push_back(colour.light);
        stamps_.push_back({std::move(region), median(std::move(inks))});
    }
}

// Black stays black under every ink, and the lightest colour of the stamp's becomes paper.
void ColouredStamps::clear_from(CImage &greys) const
{
    constexpr int BLACK = 30;
    const LockedPixels from(page_), to(&greys);
    for (const Stamp &stamp : stamps_) {
        const int range = std::max(BLACK, stamp.ink * 92 / 100 - BLACK); // worn ink is uneven
        for (const POINT &p : stamp.cells)
            for (int y = p.y * cellSize_; y < (p.y + 1) * cellSize_; ++y)
                for (int x = p.x * cellSize_; x < (p.x + 1) * cellSize_; ++x) {
                    const Colour colour(from.line(y) + ptrdiff_t(x) * 3);
                    if (12 * (colour.tinge() - paper_.tinge) <= paper_.light)
                        continue;
                    const int lifted = paper_.grey * std::clamp(colour.light - BLACK, 0, range) / range;
                    uint8_t &level = to.line(y)[x];
                    level = std::max(level, uint8_t(lifted));
                }
    }
}
