// Photographs, as their shades show them: large areas without any paper in them, in many shades.
//
// In black and white a photograph falls into other pieces with every scanner, some like letters and some like rules. Its
// shades stay, be they grey or dots, so it is known before anything is looked at. One that was scanned without any is not.
//
// The page is looked at in cells of a twelfth of an inch. Between letters the ground shows in each of them, be it paper, a
// tint or black; where it shows in none, there is a photograph, a shaded box or a dark one. Boxes have one shade, and print
// in them. In black and white shades are dots, which come to a grey where the page is made smaller.
#include <array>
#include <numeric>

#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/page_shades.h"
#include "Ground/stop_point.h"
#include "IMG/marks.h"
#include "ImgProc/black_white/histogram_peaks.h"
#include "ImgProc/black_white/line_levels.h"
#include "ImgProc/black_white/print_lines.h"
#include "img.h"
#include "imgproc.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

constexpr int LEAST_SIDE = 9;       // cells
constexpr int LEAST_IN_LIST = 5;    // cells: the small pictures of a list are whole rectangles
constexpr int LETTERS_IN_LINE = 16; // the specks of a photograph make shorter lines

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
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            leftOut += !belongs(x, y);
    return MOST_LEFT_OUT * leftOut <= Area(area);
}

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
    std::erase_if(areas, [&](const RECT &r) { return std::min(Width(r), Height(r)) < LEAST_IN_LIST; });
    return areas;
}

// A page in shades.
struct Source {
    CImage *page;
    double scale; // of Context::image
    bool isDots;  // the shades are those of dots in black and white
};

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
Tone tone_of(const Shades &shades, const RECT &area)
{
    constexpr int LEAST_TONED = 2; // fifths of the cells
    constexpr int ONE_TONE = 9;    // tenths of the toned cells
    constexpr int WHOLE = 3;       // quarters of the cells
    std::vector<int32_t> levels(256);
    int toned = 0;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            if (shades.is_toned(x, y)) {
                ++levels[size_t(shades.level(x, y))];
                ++toned;
            }
    if (5 * toned < LEAST_TONED * Area(area))
        return {};
    const HistogramPeaks peaks = peaks_of(std::move(levels));
    const bool many = 2 * peaks.around_main() < toned && 10 * peaks.around_above(0) < ONE_TONE * toned;
    return {many ? Kind::Photograph : Kind::Even, peaks.main(), 4 * toned > WHOLE * Area(area)};
}

// Between letters the lightest spots of a tint, or of its dots, hardly differ: of 42 boxes .93 of the cells lie as near, of
// photographs with marks in lines .73 at most.
bool has_one_shade(const std::vector<int> &levels)
{
    constexpr int NEAR = 24;   // levels
    constexpr size_t MOST = 9; // tenths of the cells
    const size_t most = levels.size() * MOST / 10;
    for (size_t i = 0; i + most < levels.size(); ++i)
        if (levels[i + most] - levels[i] < NEAR)
            return true;
    return false;
}

// A photograph on the back of the sheet shows through it, with no dark parts: the darkest cells have .87 of the light ones'
// level, those of pale photographs .65.
bool shows_through(const std::vector<int> &levels)
{
    constexpr size_t DARKEST = 50; // a fiftieth of the cells
    return 5 * levels[levels.size() / DARKEST] > 4 * levels[levels.size() * 9 / 10];
}

// Print on such a ground is no part of a photograph.
bool is_ground_of_print(const Shades &shades, const RECT &area)
{
    std::vector<int> levels;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            levels.push_back(shades.level(x, y));
    std::sort(levels.begin(), levels.end());
    return has_one_shade(levels) || shows_through(levels);
}

// Share of a line's pixels that have one level, piece by piece: of a ground that runs from light to dark a short piece is even,
// too. With a spot of several pixels the dots of a tint come to one level.
double share_of_ground(const Source &source, const RECT &line, int spot)
{
    constexpr int NOISE = 8; // levels
    constexpr int PIECE = 2; // heights of the line
    const int length = PIECE * Height(line);
    const auto on_source = [&](int v) { return int(v / source.scale); };
    uint64_t even = 0, all = 0;
    for (int left = line.left; left < line.right; left += length) {
        const int right = std::min(left + length, int(line.right));
        const RECT piece = Intersect({on_source(left), on_source(line.top), on_source(right), on_source(line.bottom)},
                                     source.page->Bounds());
        const SIZE size = {Width(piece) / spot, Height(piece) / spot};
        if (size.cx <= 0 || size.cy <= 0) // of the smaller source nothing may be left
            continue;
        CImage spots;
        if (spot > 1 && !spots.GetImageArea(source.page, &piece, &size, IMG_STRETCH_GRAY))
            continue;
        const LevelCounts levels = spot > 1 ? levels_in(&spots, spots.Bounds(), 1) : levels_in(source.page, piece, 1);
        uint64_t around = 0, most = 0;
        for (size_t level = 0; level < levels.size(); ++level) {
            around += levels[level];
            if (level > 2 * NOISE)
                around -= levels[level - 2 * NOISE - 1];
            most = std::max(most, around);
        }
        even += most;
        all += std::accumulate(levels.begin(), levels.end(), uint64_t{0});
    }
    return all ? double(even) / double(all) : 1;
}

// Between the letters of a line there is one level: of 40 texts on panels it had .47 of the pixels at least, in the rows of
// balusters and coins of photographs .37 at most.
bool stands_on_even_ground(const Source &source, const RECT &line)
{
    constexpr int SMALL = 12; // pixels: in coarse scans the edges of small letters meet
    constexpr int SPOTS_PER_INCH = 60;
    constexpr double ENOUGH = 0.42, ENOUGH_SPOTS = 0.4;
    return Height(line) / source.scale < SMALL + 1 || share_of_ground(source, line, 1) >= ENOUGH ||
           share_of_ground(source, line, std::max(2, source.page->YRes() / SPOTS_PER_INCH)) >= ENOUGH_SPOTS;
}

// Black and white photographs fall into rows of blots, too, but never more than two thirds of them stand in lines. Long lines
// of the size of common letters are a caption.
bool is_print_among_dots(const Context &c, const PrintLines &print, const RECT &area)
{
    constexpr int IN_LINES = 4;        // fifths of the letters
    constexpr int ROWS_WITH_PRINT = 4; // a quarter of the area's
    constexpr int COMMON_LETTERS = 13; // a thirteenth of an inch
    if (5 * print.inLines >= IN_LINES * print.letters && ROWS_WITH_PRINT * print.rows >= Height(area))
        return true;
    return std::any_of(print.lines.begin(), print.lines.end(), [&](const PrintLines::Line &line) {
        return line.letters >= LETTERS_IN_LINE && Height(line.rect) >= c.yres / COMMON_LETTERS;
    });
}

// The specks of a photograph make short lines at most: of forty not one had more than thirteen. White titles on it, which
// are black by now, do not count.
bool holds_print(const Context &c, const Source &source, const RECT &area, std::vector<RECT> titles, bool isGround)
{
    constexpr int FEW_MARKS = 6;
    constexpr int SPECK = 40; // a fortieth of an inch
    std::erase_if(titles, [&](const RECT &panel) { return Contains(panel, area); });
    int64_t covered = 0;
    for (const RECT &title : titles)
        covered += Overlap(title, area) ? Area(Intersect(title, area)) : 0;
    if (2 * covered > Area(area)) // a dark column of text
        return true;
    std::vector<RECT> marks;
    add_marks(c.image, &area, marks);
    std::erase_if(marks, [&](const RECT &m) {
        return Height(m) < c.yres / SPECK ||
               std::any_of(titles.begin(), titles.end(), [&](const RECT &title) { return Overlap(title, m); });
    });
    const PrintLines print(std::move(marks));
    if (source.isDots)
        return is_print_among_dots(c, print, area);
    int inLines = 0;
    for (const auto &[line, letters] : print.lines)
        if ((letters >= LETTERS_IN_LINE || 2 * print.inLines > print.letters) &&
            (isGround || stands_on_even_ground(source, line))) {
            inLines += letters;
            if (letters >= LETTERS_IN_LINE || (inLines >= FEW_MARKS && 2 * inLines > print.letters))
                return true;
        }
    return false;
}

// A soft shade beside a photograph may reach into a line of text, whose letters no edge cuts: the photograph begins below it, or
// ends above. Lines that run around a round or slanted photograph end in a corner of its rectangle, and cut nothing off. Empty
// when less than half is left: then the shade was all.
RECT without_cut_lines(const Context &c, const Source &source, const RECT &found)
{
    constexpr int LETTERS = 8, SPECK = 40; // in a line; a fortieth of an inch
    const int reach = c.xres;              // an inch: room for a line on both sides of the edge
    RECT area = found;
    for (const int edge : {int(area.left), int(area.right)}) {
        const RECT strip = Intersect({edge - reach, area.top, edge + reach, area.bottom}, c.image->Bounds());
        std::vector<RECT> marks;
        if (edge <= reach / 4 || edge >= c.pageWidth - reach / 4 || Empty(strip))
            continue;
        add_marks(c.image, &strip, marks);
        std::erase_if(marks, [&](const RECT &m) { return Height(m) < c.yres / SPECK || Height(m) > c.yres / 2; });
        for (const auto &[line, letters] : PrintLines(std::move(marks)).lines) {
            const int height = Height(line);
            const bool runsOn = edge == found.left ? line.right > std::min(edge + reach, int(found.right)) - height
                                                   : line.left < std::max(edge - reach, int(found.left)) + height;
            if (letters < LETTERS || !runsOn || line.left > edge - 2 * height || line.right < edge + 2 * height ||
                line.bottom <= area.top || line.top >= area.bottom || !stands_on_even_ground(source, line))
                continue;
            if (line.top + line.bottom < area.top + area.bottom)
                area.top = line.bottom + height / 3;
            else
                area.bottom = line.top - height / 3;
        }
    }
    return 2 * Area(area) < Area(found) ? RECT{} : area;
}

std::vector<RECT> photographs_in(const Context &c, const Source &source)
{
    std::vector<RECT> found;
    const Shades shades(*source.page, int(std::min(c.xres, c.yres) / source.scale));
    const RECT all = {0, 0, shades.columns(), shades.rows()};
    const auto on_page = [&](const RECT &r) {
        const auto scaled = [&](int v) { return int(v * source.scale); };
        return Intersect({scaled(r.left), scaled(r.top), scaled(r.right), scaled(r.bottom)}, c.image->Bounds());
    };
    const std::vector<RECT> turned = TurnedAreas(c);
    std::vector<Panel> panels;
    for (const RECT &text : turned) {
        const auto scaled = [&](int v) { return int(v / source.scale); };
        const RECT cells =
            shades.cells_of({scaled(text.left), scaled(text.top), scaled(text.right), scaled(text.bottom)});
        panels.push_back({cells, shades.ground_of(cells)});
    }
    // The last cells of a page are cut.
    const auto to_edge = [&](int end, int edge) { return edge - end < c.xres / CELLS_PER_INCH ? edge : end; };
    const auto take = [&](RECT r, const RECT &cells) {
        stop_point();
        r.right = to_edge(r.right, c.pageWidth);
        r.bottom = to_edge(r.bottom, c.pageHeight);
        if (!source.isDots)
            r = without_cut_lines(c, source, r);
        const bool isPicture = !Empty(r) && !holds_print(c, source, r, turned, is_ground_of_print(shades, cells));
        if (isPicture)
            found.push_back(r);
        return isPicture;
    };
    // Panels with white text part the photographs beside them.
    const auto is_picture = [&](int x, int y) {
        return shades.is_toned(x, y) && std::none_of(panels.begin(), panels.end(), [&](const Panel &panel) {
                   return Overlap(panel.cells, {x, y, x + 1, y + 1}) && shades.shows(x, y, panel.ground, shades.even);
               });
    };
    // Without white print on it, a sheet in shadow would be one, too.
    const auto may_fill_page = [&](const RECT &area) {
        return std::any_of(panels.begin(), panels.end(),
                           [&](const Panel &panel) { return Contains(area, panel.cells); });
    };
    std::vector<RECT> parts; // of small pictures, it may be
    for (const RECT &area : areas_in(all, is_picture)) {
        if (!is_whole(area, is_picture)) {
            parts.push_back(area);
            continue;
        }
        const Tone tone = tone_of(shades, area);
        if (source.isDots) {
            const bool isPicture = (tone.kind == Kind::Photograph || tone.whole) && tone.level > INK;
            const RECT r = on_page(shades.ends_of(area));
            const auto is_cut = [&](const RECT &text) { return Overlap(text, r) && !Contains(r, text); };
            if (isPicture && 2 * Area(area) < Area(all) && std::none_of(turned.begin(), turned.end(), is_cut))
                take(r, area);
            continue;
        }
        const bool isPhotograph = tone.kind == Kind::Photograph;
        if (tone.kind == Kind::Mixed || (isPhotograph && (2 * Area(area) < Area(all) || may_fill_page(area)) &&
                                         take(on_page(shades.ends_of(area)), area)))
            continue;
        // A photograph may lie on a panel, or touch a bar with print.
        const auto stands_out = [&](int x, int y) {
            return shades.is_toned(x, y) ? std::abs(shades.level(x, y) - tone.level) > shades.even : tone.whole;
        };
        for (const RECT &part : areas_in(area, stands_out)) { // of a panel, which may hold white text as well
            const RECT r = on_page(shades.pixels_of(part));
            const auto meets = [&](const RECT &text) { return Overlap(text, r); };
            if (!SameRect(part, area) && is_whole(part, stands_out) &&
                std::none_of(turned.begin(), turned.end(), meets) && tone_of(shades, part).kind == Kind::Photograph)
                take(r, part);
        }
    }
    // Where a picture is white, its neighbours in the column tell how wide it is.
    const std::vector<RECT> whole = found;
    for (const RECT &part : parts) {
        const RECT r = on_page(shades.ends_of(part));
        const int cell = c.xres / CELLS_PER_INCH;
        const auto neighbour = std::find_if(whole.begin(), whole.end(), [&](const RECT &picture) {
            return r.left >= picture.left - cell && r.right <= picture.right + cell &&
                   std::abs(Height(r) - Height(picture)) <= 2 * cell;
        });
        if (neighbour != whole.end() && tone_of(shades, part).kind == Kind::Photograph)
            take({neighbour->left, r.top, neighbour->right, r.bottom}, part);
    }
    return found;
}

} // namespace

std::vector<RECT> FindPhotographs(const Context &c)
{
    CImage &page = *c.greys();
    if (page.BitsPerPixel() == 1) {
        const int dots = std::max(2, int(std::min(c.xres, c.yres) / c.scale) / GREYS_PER_INCH);
        const SIZE size = {page.Width() / dots, page.Height() / dots};
        CImage grey;
        return grey.GetImageArea(&page, nullptr, &size, IMG_STRETCH_GRAY)
                   ? photographs_in(c, {&grey, c.scale * dots, true})
                   : std::vector<RECT>{};
    }
    const bool hasShades = (page.BitsPerPixel() == 8 || page.BitsPerPixel() == 24) && !page.IsPalette();
    return hasShades ? photographs_in(c, {&page, c.scale, false}) : std::vector<RECT>{};
}

void TakePhotographs(Context &c)
{
    c.photographs = FindPhotographs(c);
    const std::vector<RECT> codes = FindBarCodes(c);
    c.photographs.insert(c.photographs.end(), codes.begin(), codes.end());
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
