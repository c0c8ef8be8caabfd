#include "ImgProc/black_white/coloured_stamps.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "joined_cells.h"
#include "medians.h"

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
    Cells(const BitmapView &page, int size, const PaperColour &paper)
        : across(page.width / size), down(page.height / size), size_(size), paper_(paper),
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
    bool is_black(const Colour &c) const
    {
        return 20 * c.light < 9 * paper_.light && 10 * c.tinge() < 6 * c.light + 100;
    }
    bool is_coloured(const Colour &c) const { return paper_.differs_from(c.tinge()) && 5 * c.dark < 3 * paper_.light; }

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
                cell.paper |= 10 * colour.light > 9 * paper_.light;
            }
        }
    }

    const int size_;
    const PaperColour &paper_;
    std::vector<Cell> cells_;
};

// Photographs and charts have areas of colour, forms and tables have lines from one side to the other.
bool is_stamp(const Cells &cells, const std::vector<POINT> &region)
{
    constexpr int WIDEST = 90, HIGHEST = 80;            // cells
    constexpr int CONTACTS = 12, FILLED = 2, PAPER = 8; // cells; tenths of the coloured ones, and of all
    int coloured = 0, filled = 0, contacts = 0, paper = 0;
    const RECT area = bounds_of(region);
    for (const POINT &p : region) {
        coloured += cells.is_coloured(p.x, p.y);
        filled += cells.is_filled(p.x, p.y);
        contacts += cells.at(p.x, p.y).contacts > 0;
        paper += cells.at(p.x, p.y).paper;
    }
    return contacts >= CONTACTS && Width(area) <= WIDEST && Height(area) <= HIGHEST &&
           10 * filled <= FILLED * coloured && 10 * size_t(paper) >= PAPER * region.size();
}

// Coloured cells that hang together, as the lines of a stamp do, and those around them.
std::vector<std::vector<POINT>> find_stamps(const Cells &cells)
{
    constexpr int NEAR = 2; // cells: half the white between two lines
    const RECT all = {0, 0, cells.across, cells.down};
    std::vector<uint8_t> left(size_t(Area(all)));
    const auto at = [&](int x, int y) -> uint8_t & { return left[size_t(y) * size_t(cells.across) + size_t(x)]; };
    each_cell(all, [&](int x, int y) {
        if (cells.is_coloured(x, y))
            each_cell(Intersect({x - NEAR, y - NEAR, x + NEAR + 1, y + NEAR + 1}, all),
                      [&](int u, int v) { at(u, v) = true; });
    });
    std::vector<std::vector<POINT>> found;
    each_cell(all, [&](int x, int y) {
        std::vector<POINT> region =
            joined_cells(all, {x, y}, [&](int u, int v) { return std::exchange(at(u, v), false); });
        if (!region.empty() && is_stamp(cells, region))
            found.push_back(std::move(region));
    });
    return found;
}

// A first look at the page; nothing where hardly any of it is coloured.
std::optional<PaperColour> paper_with_colours(const BitmapView &page)
{
    constexpr int APART = 16;     // lines and pixels
    constexpr int LEAST_INK = 30; // of these pixels
    std::vector<int> light, tinge, grey;
    for (int y = 0; y < page.height; y += APART)
        for (int x = 0; x < page.width; x += APART) {
            const uint8_t *const pixel = page.line(y) + ptrdiff_t(x) * 3;
            const Colour colour(pixel);
            light.push_back(colour.light);
            tinge.push_back(colour.tinge());
            grey.push_back(int(brightness(pixel) >> 8));
        }
    const PaperColour paper = {median(light), median(grey), median(tinge)};
    const auto coloured = std::count_if(tinge.begin(), tinge.end(), [&](int one) { return paper.differs_from(one); });
    return coloured < LEAST_INK ? std::nullopt : std::optional(paper);
}

// The level of the lightest colour of a stamp's ink.
int ink_of(const BitmapView &page, const std::vector<POINT> &stamp, int cellSize, const PaperColour &paper)
{
    std::vector<int> inks;
    for (const POINT &p : stamp)
        for (int y = p.y * cellSize; y < (p.y + 1) * cellSize; y += LINES_APART)
            for (int x = p.x * cellSize; x < (p.x + 1) * cellSize; ++x)
                if (const Colour colour(page.line(y) + ptrdiff_t(x) * 3); paper.differs_from(colour.tinge()))
                    inks.push_back(colour.light);
    return median(std::move(inks));
}

} // namespace

ColouredStamps::ColouredStamps(CImage *page)
    : page_(page), cellSize_(plausible_resolution(page->XRes()) / CELLS_PER_INCH)
{
    if (page->BitsPerPixel() != 24 || page->Width() < cellSize_ || page->Height() < cellSize_)
        return;
    const LockedPixels pixels(page);
    const std::optional<PaperColour> paper = paper_with_colours(pixels);
    if (!paper)
        return;
    paper_ = *paper;
    const Cells cells(pixels, cellSize_, paper_);
    for (std::vector<POINT> &region : find_stamps(cells)) {
        std::erase_if(region, [&](const POINT &p) { return !cells.has_print_near(p.x, p.y); });
        const int ink = ink_of(pixels, region, cellSize_, paper_);
        stamps_.push_back({std::move(region), ink});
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
