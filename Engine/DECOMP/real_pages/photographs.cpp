// The page is looked at in cells of a twelfth of an inch. Between letters paper shows in each of them; where it shows in
// none, there is a photograph, a shaded box or a dark one. Boxes have one shade, and print in them.
#include "DECOMP/real_pages/photographs.h"

#include <array>

#include "DECOMP/context.h"
#include "DECOMP/turned_boxes.h"
#include "Ground/stop_point.h"
#include "ImgProc/black_white/histogram_peaks.h"
#include "ImgProc/black_white/print_lines.h"
#include "img.h"
#include "imgproc.h"
#include "kernels.h"

namespace decomp {

namespace {

constexpr int CELLS_PER_INCH = 12;
constexpr int SPOTS = 6;      // in a cell, across and down; a spot evens out noise and the dots of printed pictures
constexpr int EVEN = 6;       // levels by which the cells of a panel differ
constexpr int LEAST_SIDE = 9; // cells

// Levels of a grey page, or of a colour page's green.
class Shades {
public:
    Shades(CImage &page, int resolution)
        : spot_(std::max(1, resolution / (CELLS_PER_INCH * SPOTS))), columns_(page.Width() / (SPOTS * spot_)),
          rows_(page.Height() / (SPOTS * spot_)), spots_(size_t(columns_ * SPOTS) * size_t(rows_ * SPOTS)),
          cells_(size_t(columns_) * size_t(rows_))
    {
        const BitmapLock lock(&page);
        if (lock)
            read(page);
    }

    int columns() const { return columns_; }
    int rows() const { return rows_; }

    int level(int x, int y) const { return cells_[size_t(y * columns_ + x)]; } // of a cell's lightest spot
    bool is_toned(int x, int y) const { return darker_than_paper(level(x, y)); }

    RECT pixels_of(const RECT &cells) const
    {
        const int size = spot_ * SPOTS;
        return {cells.left * size, cells.top * size, cells.right * size, cells.bottom * size};
    }

    // With the rest of the shades in the cells around.
    RECT ends_of(const RECT &cells) const
    {
        RECT r = {cells.left * SPOTS, cells.top * SPOTS, cells.right * SPOTS, cells.bottom * SPOTS};
        for (int i = 0; i < SPOTS && is_shaded({r.left - 1, r.top, r.left, r.bottom}); ++i)
            --r.left;
        for (int i = 0; i < SPOTS && is_shaded({r.right, r.top, r.right + 1, r.bottom}); ++i)
            ++r.right;
        for (int i = 0; i < SPOTS && is_shaded({r.left, r.top - 1, r.right, r.top}); ++i)
            --r.top;
        for (int i = 0; i < SPOTS && is_shaded({r.left, r.bottom, r.right, r.bottom + 1}); ++i)
            ++r.bottom;
        return {r.left * spot_, r.top * spot_, r.right * spot_, r.bottom * spot_};
    }

private:
    bool darker_than_paper(int level) const { return 100 * level < 85 * paper_; }

    bool is_shaded(const RECT &line) const
    {
        const int across = columns_ * SPOTS;
        if (line.left < 0 || line.top < 0 || line.right > across || line.bottom > rows_ * SPOTS)
            return false;
        int shaded = 0;
        for (int y = line.top; y < line.bottom; ++y)
            for (int x = line.left; x < line.right; ++x)
                shaded += darker_than_paper(spots_[size_t(y * across + x)]);
        return 2 * shaded > Area(line);
    }

    void read(CImage &page)
    {
        const int step = page.BitsPerPixel() / 8, across = columns_ * SPOTS;
        std::vector<int> sums(static_cast<size_t>(across));
        std::array<int, 256> levels{};
        for (int row = 0; row < rows_ * SPOTS; ++row) {
            std::fill(sums.begin(), sums.end(), 0);
            for (int y = row * spot_; y < (row + 1) * spot_; ++y) {
                const uint8_t *pixel = page.GetLineAddress(y) + step / 2;
                for (int &sum : sums)
                    for (int x = 0; x < spot_; ++x, pixel += step)
                        sum += *pixel;
            }
            for (int x = 0; x < across; ++x) {
                const auto level = uint8_t(sums[size_t(x)] / (spot_ * spot_));
                spots_[size_t(row * across + x)] = level;
                uint8_t &cell = cells_[size_t(row / SPOTS * columns_ + x / SPOTS)];
                cell = std::max(cell, level);
                ++levels[level];
            }
        }
        paper_ = int(std::max_element(levels.begin() + 128, levels.end()) - levels.begin());
    }

    const int spot_, columns_, rows_;
    int paper_ = 0;
    std::vector<uint8_t> spots_, cells_;
};

// Bounds of cells that hang together, in cells; those that lie in each other's way are one.
template <class Belongs>
std::vector<RECT> areas_in(const RECT &all, Belongs belongs)
{
    std::vector<RECT> areas;
    std::vector<bool> seen(size_t(Area(all)));
    std::vector<POINT> cells;
    const auto visit = [&](int x, int y) {
        const size_t i = size_t((y - all.top) * Width(all) + x - all.left);
        if (!seen[i] && belongs(x, y))
            cells.push_back({x, y});
        seen[i] = true;
    };
    for (int row = all.top; row < all.bottom; ++row)
        for (int column = all.left; column < all.right; ++column) {
            cells.clear();
            visit(column, row);
            RECT r{};
            for (size_t k = 0; k < cells.size(); ++k) {
                const auto [x, y] = cells[k];
                r = Hull(r, {x, y, x + 1, y + 1});
                const RECT around = Intersect({x - 1, y - 1, x + 2, y + 2}, all);
                for (int v = around.top; v < around.bottom; ++v)
                    for (int u = around.left; u < around.right; ++u)
                        visit(u, v);
            }
            if (Width(r) < LEAST_SIDE / 2 || Height(r) < LEAST_SIDE / 2)
                continue;
            for (size_t i = 0; i < areas.size();)
                if (Overlap(areas[i], r)) {
                    r = Hull(r, areas[i]);
                    areas.erase(areas.begin() + ptrdiff_t(i));
                    i = 0;
                } else {
                    ++i;
                }
            areas.push_back(r);
        }
    std::erase_if(areas, [](const RECT &r) { return Width(r) < LEAST_SIDE || Height(r) < LEAST_SIDE; });
    return areas;
}

enum class Kind { Mixed, Even, Photograph };

struct Tone {
    Kind kind = Kind::Mixed;
    int level = 0; // that most cells have
};

// A photograph is mostly without paper, and has more shades than the areas of a diagram.
Tone tone_of(const Shades &shades, const RECT &area)
{
    std::vector<int32_t> levels(256);
    int toned = 0;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            if (shades.is_toned(x, y)) {
                ++levels[size_t(shades.level(x, y))];
                ++toned;
            }
    if (5 * toned < 2 * Area(area))
        return {};
    const HistogramPeaks peaks = peaks_of(std::move(levels));
    const bool many = 2 * peaks.around_main() < toned && 10 * peaks.around_above(0) < 9 * toned;
    return {many ? Kind::Photograph : Kind::Even, peaks.main()};
}

// The specks of a photograph make short lines at most: of forty not one had more than thirteen. White titles on it, which
// are black by now, do not count.
bool holds_print(const Context &c, const RECT &area, const std::vector<RECT> &titles)
{
    constexpr int LETTERS_IN_LINE = 16, FEW_MARKS = 6;
    int64_t covered = 0;
    for (const RECT &title : titles)
        covered += Overlap(title, area) ? Area(Intersect(title, area)) : 0;
    if (2 * covered > Area(area)) // a dark column of text
        return true;
    std::vector<RECT> marks;
    ImageSegmentation(
        c.image, &area,
        [](const RECT *box, int32_t, int32_t, void *user) {
            static_cast<std::vector<RECT> *>(user)->push_back(*box);
            return 1;
        },
        &marks);
    std::erase_if(marks, [&](const RECT &m) {
        return Height(m) < c.yres / 40 ||
               std::any_of(titles.begin(), titles.end(), [&](const RECT &title) { return Overlap(title, m); });
    });
    const PrintLines print(std::move(marks));
    return (print.inLines >= FEW_MARKS && 2 * print.inLines > print.letters) ||
           std::any_of(print.lines.begin(), print.lines.end(),
                       [](const PrintLines::Line &line) { return line.letters >= LETTERS_IN_LINE; });
}

} // namespace

std::vector<RECT> FindPhotographs(const Context &c)
{
    std::vector<RECT> found;
    CImage &page = *c.target;
    if ((page.BitsPerPixel() != 8 && page.BitsPerPixel() != 24) || page.IsPalette())
        return found;
    const Shades shades(page, int(std::min(c.xres, c.yres) / c.scale));
    const RECT all = {0, 0, shades.columns(), shades.rows()};
    const std::vector<RECT> turned = TurnedAreas(c);
    const auto on_page = [&](const RECT &r) {
        const auto scaled = [&](int v) { return int(v * c.scale); };
        return Intersect({scaled(r.left), scaled(r.top), scaled(r.right), scaled(r.bottom)}, c.image->Bounds());
    };
    const auto take = [&](const RECT &r) {
        stop_point();
        if (!Empty(r) && !holds_print(c, r, turned))
            found.push_back(r);
    };
    // Panels with white text part the photographs beside them.
    const auto is_picture = [&](int x, int y) {
        if (!shades.is_toned(x, y))
            return false;
        const RECT cell = on_page(shades.pixels_of({x, y, x + 1, y + 1}));
        return std::none_of(turned.begin(), turned.end(), [&](const RECT &text) { return Overlap(text, cell); });
    };
    for (const RECT &area : areas_in(all, is_picture)) {
        const Tone tone = tone_of(shades, area);
        if (tone.kind == Kind::Photograph && 2 * Area(area) < Area(all))
            take(on_page(shades.ends_of(area)));
        if (tone.kind != Kind::Even)
            continue;
        const auto stands_out = [&](int x, int y) {
            return !shades.is_toned(x, y) || std::abs(shades.level(x, y) - tone.level) > EVEN;
        };
        for (const RECT &part : areas_in(area, stands_out)) { // of a panel, which may hold white text as well
            const RECT r = on_page(shades.pixels_of(part));
            const auto meets = [&](const RECT &text) { return Overlap(text, r); };
            if (!SameRect(part, area) && std::none_of(turned.begin(), turned.end(), meets) &&
                tone_of(shades, part).kind == Kind::Photograph)
                take(r);
        }
    }
    return found;
}

} // namespace decomp
