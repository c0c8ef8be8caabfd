// Photographs, as their shades show them: large areas without any paper in them, in many shades.
//
// In black and white a photograph falls into other pieces with every scanner, some like letters and some like rules. Its
// shades stay, be they grey or dots, so it is known before anything is looked at. One that was scanned without any is not.
//
// The page is looked at in cells of a twelfth of an inch. Between letters the ground shows in each of them, be it paper, a
// tint or black; where it shows in none, there is a photograph, a shaded box or a dark one. Boxes have one shade, and print
// in them. In black and white shades are dots, which come to a grey where the page is made smaller.
#include <utility>

#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/print_on_tones.h"
#include "Ground/stop_point.h"
#include "ImgProc/black_white/histogram_peaks.h"
#include "img.h"
#include "joined_cells.h"

namespace decomp {

namespace {

constexpr int LEAST_SIDE = 9;    // cells
constexpr int LEAST_IN_LIST = 5; // cells: the small pictures of a list are whole rectangles

// Of black and white pages.
constexpr int GREYS_PER_INCH = 75; // finer dots come to a grey
constexpr int INK = 16;            // levels: darker dots have run together

// Small ones are pictures when hardly any cell is left out: not so in emblems and large letters.
template <class Belongs>
bool is_whole(const RECT &area, Belongs belongs)
{
    constexpr int MOST_LEFT_OUT = 8; // of the cells
    if (std::min(Width(area), Height(area)) >= LEAST_SIDE)
        return true;
    int leftOut = 0;
    each_cell(area, [&](int x, int y) { leftOut += !belongs(x, y); });
    return MOST_LEFT_OUT * leftOut <= Area(area);
}

// Bounds of cells that hang together, in cells; those that lie in each other's way are one.
template <class Belongs>
std::vector<RECT> areas_in(const RECT &all, Belongs belongs)
{
    std::vector<RECT> areas;
    std::vector<uint8_t> seen(size_t(Area(all)));
    const auto take = [&](int x, int y) {
        return !std::exchange(seen[size_t((y - all.top) * Width(all) + x - all.left)], true) && belongs(x, y);
    };
    each_cell(all, [&](int x, int y) {
        RECT r = bounds_of(joined_cells(all, {x, y}, take));
        if (Width(r) < LEAST_SIDE / 2 || Height(r) < LEAST_SIDE / 2)
            return;
        for (size_t i = 0; i < areas.size();)
            if (Overlap(areas[i], r)) {
                r = Hull(r, areas[i]);
                areas.erase(areas.begin() + ptrdiff_t(i));
                i = 0;
            } else {
                ++i;
            }
        areas.push_back(r);
    });
    std::erase_if(areas, [&](const RECT &r) { return std::min(Width(r), Height(r)) < LEAST_IN_LIST; });
    return areas;
}

// With white print on it.
struct Panel {
    RECT cells;
    int ground;
};

enum class Kind { Mixed, Even, Photograph };

struct Tone {
    Kind kind = Kind::Mixed;
    int level = 0;      // that most cells have
    bool whole = false; // hardly any cell shows the ground of the page
};

// A photograph is mostly without paper, and has more shades than the areas of a diagram.
Tone tone_of(const ShadeCells &shades, const RECT &area)
{
    constexpr int LEAST_TONED = 2; // fifths of the cells
    constexpr int ONE_TONE = 9;    // tenths of the toned cells
    constexpr int WHOLE = 3;       // quarters of the cells
    std::vector<int32_t> levels(256);
    int toned = 0;
    each_cell(area, [&](int x, int y) {
        if (shades.is_toned(x, y)) {
            ++levels[size_t(shades.level(x, y))];
            ++toned;
        }
    });
    if (5 * toned < LEAST_TONED * Area(area))
        return {};
    const HistogramPeaks peaks = peaks_of(std::move(levels));
    const bool many = 2 * peaks.around_main() < toned && 10 * peaks.around_above(0) < ONE_TONE * toned;
    return {many ? Kind::Photograph : Kind::Even, peaks.main(), 4 * toned > WHOLE * Area(area)};
}

class Search {
public:
    Search(const Context &c, const ShadedPage &source)
        : c_(c), source_(source),
          shades_(*source.page, int(std::min(c.xres, c.yres) / source.scale)), all_{0, 0, shades_.columns(),
                                                                                    shades_.rows()},
          turned_(TurnedAreas(c))
    {
        for (const RECT &text : turned_) {
            const auto on_source = [&](int v) { return int(v / source.scale); };
            const RECT cells = shades_.cells_of(
                {on_source(text.left), on_source(text.top), on_source(text.right), on_source(text.bottom)});
            panels_.push_back({cells, shades_.ground_of(cells)});
        }
    }

    std::vector<RECT> photographs()
    {
        const auto belongs = [this](int x, int y) { return is_picture(x, y); };
        std::vector<RECT> parts; // of small pictures, it may be
        for (const RECT &area : areas_in(all_, belongs))
            if (!is_whole(area, belongs))
                parts.push_back(area);
            else if (source_.isDots)
                look_at_dots(area);
            else
                look_at_shades(area);
        complete(parts);
        return std::move(found_);
    }

private:
    RECT on_page(const RECT &r) const
    {
        const auto scaled = [this](int v) { return int(v * source_.scale); };
        return Intersect({scaled(r.left), scaled(r.top), scaled(r.right), scaled(r.bottom)}, c_.image->Bounds());
    }

    // Panels with white text part the photographs beside them.
    bool is_picture(int x, int y) const
    {
        return shades_.is_toned(x, y) && std::none_of(panels_.begin(), panels_.end(), [&](const Panel &panel) {
                   return Overlap(panel.cells, {x, y, x + 1, y + 1}) && shades_.shows(x, y, panel.ground, shades_.even);
               });
    }

    // Without white print on it, a sheet in shadow would be one, too.
    bool may_fill_page(const RECT &area) const
    {
        return std::any_of(panels_.begin(), panels_.end(),
                           [&](const Panel &panel) { return Contains(area, panel.cells); });
    }

    void look_at_dots(const RECT &area)
    {
        const Tone tone = tone_of(shades_, area);
        const bool isPicture = (tone.kind == Kind::Photograph || tone.whole) && tone.level > INK;
        const RECT r = on_page(shades_.ends_of(area));
        const auto is_cut = [&](const RECT &text) { return Overlap(text, r) && !Contains(r, text); };
        if (isPicture && 2 * Area(area) < Area(all_) && std::none_of(turned_.begin(), turned_.end(), is_cut))
            take(r, area);
    }

    void look_at_shades(const RECT &area)
    {
        const Tone tone = tone_of(shades_, area);
        const bool isPhotograph = tone.kind == Kind::Photograph && (2 * Area(area) < Area(all_) || may_fill_page(area));
        if (tone.kind != Kind::Mixed && !(isPhotograph && take(on_page(shades_.ends_of(area)), area)))
            look_at_panel(area, tone);
    }

    // A photograph may lie on a panel, which may hold white text as well, or touch a bar with print.
    void look_at_panel(const RECT &area, const Tone &panel)
    {
        const auto stands_out = [&](int x, int y) {
            return shades_.is_toned(x, y) ? std::abs(shades_.level(x, y) - panel.level) > shades_.even : panel.whole;
        };
        for (const RECT &part : areas_in(area, stands_out)) {
            const RECT r = on_page(shades_.pixels_of(part));
            const auto meets = [&](const RECT &text) { return Overlap(text, r); };
            if (!SameRect(part, area) && is_whole(part, stands_out) &&
                std::none_of(turned_.begin(), turned_.end(), meets) && tone_of(shades_, part).kind == Kind::Photograph)
                take(r, part);
        }
    }

    // Where a picture is white, its neighbours in the column tell how wide it is.
    void complete(const std::vector<RECT> &parts)
    {
        const std::vector<RECT> whole = found_;
        const int cell = c_.xres / CELLS_PER_INCH;
        for (const RECT &part : parts) {
            const RECT r = on_page(shades_.ends_of(part));
            const auto neighbour = std::find_if(whole.begin(), whole.end(), [&](const RECT &picture) {
                return r.left >= picture.left - cell && r.right <= picture.right + cell &&
                       std::abs(Height(r) - Height(picture)) <= 2 * cell;
            });
            if (neighbour != whole.end() && tone_of(shades_, part).kind == Kind::Photograph)
                take({neighbour->left, r.top, neighbour->right, r.bottom}, part);
        }
    }

    bool take(RECT r, const RECT &cells)
    {
        stop_point();
        // The last cells of a page are cut.
        const auto to_edge = [&](int end, int edge) { return edge - end < c_.xres / CELLS_PER_INCH ? edge : end; };
        r.right = to_edge(r.right, c_.pageWidth);
        r.bottom = to_edge(r.bottom, c_.pageHeight);
        if (!source_.isDots)
            r = WithoutCutLines(c_, source_, r);
        const bool isPicture = !Empty(r) && !HoldsPrint(c_, source_, r, shades_, cells);
        if (isPicture)
            found_.push_back(r);
        return isPicture;
    }

    const Context &c_;
    const ShadedPage &source_;
    const ShadeCells shades_;
    const RECT all_; // cells
    const std::vector<RECT> turned_;
    std::vector<Panel> panels_;
    std::vector<RECT> found_;
};

} // namespace

std::vector<RECT> FindPhotographs(const Context &c)
{
    CImage &page = *c.greys();
    if (page.BitsPerPixel() == 1) {
        const int dots = std::max(2, int(std::min(c.xres, c.yres) / c.scale) / GREYS_PER_INCH);
        const SIZE size = {page.Width() / dots, page.Height() / dots};
        CImage grey;
        return grey.GetImageArea(&page, nullptr, &size, IMG_STRETCH_GRAY)
                   ? Search(c, {&grey, c.scale * dots, true}).photographs()
                   : std::vector<RECT>{};
    }
    const bool hasShades = (page.BitsPerPixel() == 8 || page.BitsPerPixel() == 24) && !page.IsPalette();
    return hasShades ? Search(c, {&page, c.scale, false}).photographs() : std::vector<RECT>{};
}

bool IsPhotograph(const Context &c, const RECT &picture)
{
    constexpr int WHOLE = 90; // hundredths of its area
    return std::any_of(c.photographs.begin(), c.photographs.end(), [&](const RECT &photograph) {
        return 100 * Area(Intersect(photograph, picture)) > WHOLE * Area(picture);
    });
}

void TakePhotographs(Context &c)
{
    c.photographs = FindPhotographs(c);
    const std::vector<RECT> inRows = PhotographsInRows(c);
    std::erase_if(c.photographs, [&](const RECT &part) {
        int64_t common = 0;
        for (const RECT &r : inRows)
            common += Area(Intersect(r, part));
        return 2 * common > Area(part);
    });
    c.photographs.insert(c.photographs.end(), inRows.begin(), inRows.end());
    c.barCodes = FindBarCodes(c);
    c.photographs.insert(c.photographs.end(), c.barCodes.begin(), c.barCodes.end());
    for (const RECT &listed : PicturesOfLists(c)) {
        std::erase_if(c.photographs, [&](const RECT &other) {
            return Contains(listed, other) ||
                   10 * Area(Intersect(listed, other)) > 9 * Area(listed); // one of several in it
        });
        c.photographs.push_back(listed);
    }
    for (const RECT &photograph : c.photographs) { // what looks like ruling lines in them is none
        const RECT around = Widened(photograph, c.xres / 50, c.yres / 50);
        for (std::vector<RuleLine> *rules : {&c.horizontalRules, &c.verticalRules})
            std::erase_if(*rules, [&](const RuleLine &rule) {
                const auto [top, bottom] = std::minmax(rule.y1, rule.y2);
                const auto [left, right] = std::minmax(rule.x1, rule.x2);
                return Contains(around, {left, top, right + 1, bottom + 1});
            });
        std::erase_if(c.boxes, [&](const RuleBox &box) { return Contains(around, box.rect); });
    }
}

} // namespace decomp
