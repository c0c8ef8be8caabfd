// The page is looked at in cells of an eighteenth of an inch: where neighbouring cells are mostly black there may be a dark
// ground. Its sides must be black, but for a few letters that touch them, and nearly all the white in it must have the shapes
// and the even height of letters, in lines. A panel that touches a photograph is one of the large rectangles of dark cells.
//
// White print on a middle tint, such as grey or green, is lost where the page is cut into black and white. A page that
// has such tints is cut a second time, close below the level of its paper, and searched again. There the white titles on
// photographs show, too: a photograph's own shades are darker than paper.
#include "ImgProc/black_white/dark_boxes.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <numeric>

#include "Ground/side_by_side.h"
#include "IMG/image_calls.h"
#include "IMG/job_copy.h"
#include "ImgProc/black_white/dark_cells.h"
#include "ImgProc/black_white/ink_blur.h"
#include "ImgProc/black_white/light_titles.h"
#include "ImgProc/black_white/line_levels.h"
#include "ImgProc/black_white/page_levels.h"
#include "ImgProc/black_white/print_lines.h"
#include "imgproc.h"
#include "joined_dots.h"
#include "medians.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int EDGE = 2;           // pixels of a worn side
constexpr int LEAST_LETTERS = 3;  // in a box
constexpr int LINE_LETTERS = 8;   // on a plain ground
constexpr int LINE_OF_PRINT = 20; // letters, in lines: whatever the shape of the ground
constexpr int SURE_LINE = 12;     // letters in one line, where most marks stand in lines

constexpr double LEAST_FILLED = 0.9; // pictures have white areas, wider than strokes
constexpr double LEAST_OF_BOX = 0.6; // a bar that ends in a shorter line has .67
constexpr double SOLID = 0.95;       // share of black around a title

// Shapes of one colour.
struct Shapes {
    int least, most;                     // heights of letters in pixels
    int frameWidth = 0, frameHeight = 0; // what is about as large runs around the letters
    std::vector<RECT> letters = {}, others = {};
    int64_t lettersArea = 0, otherArea = 0; // of their boxes

    explicit Shapes(int resolution) : least(std::max(5, resolution / 40)), most(resolution / 2) {}

    static int32_t visit(const RECT *box, int32_t, int32_t, void *user)
    {
        auto &self = *static_cast<Shapes *>(user);
        const int width = box->right - box->left, height = box->bottom - box->top;
        if (self.is_frame(width, height) || self.parts_cells(width, height))
            return 1;
        if (height >= self.least && height <= self.most && width <= 2 * height) {
            self.letters.push_back(*box);
            self.lettersArea += RectArea(box);
        } else if (height > 2 && width > 2 && height >= self.least / 2) {
            self.others.push_back(*box);
            self.otherArea += RectArea(box);
        }
        return 1;
    }

    bool is_frame(int width, int height) const
    {
        return frameWidth && 10 * width > 8 * frameWidth && 10 * height > 8 * frameHeight;
    }

    // A white line from top to bottom, between two cells of a table's dark head.
    bool parts_cells(int width, int height) const
    {
        return frameHeight && 10 * height > 9 * frameHeight && 4 * width < height;
    }

    // One or two figures in the middle of a disc or a square, as the number of a step. The white in a fat O fills more of its
    // box. In a large disc they are smaller, and upright: other small shapes are parts of a drawing.
    bool are_figures(const DarkGround &dark, int64_t ink) const
    {
        constexpr int LARGE = 30, SMALL = 15; // hundredths of the disc
        if (letters.size() != 1 && !are_level_pair(Height(dark.box)))
            return false;
        const int share = 100 * Height(letters[0]) / Height(dark.box);
        return share > SMALL && otherArea == 0 && is_in_middle(dark, Hull(letters.front(), letters.back())) &&
               10 * ink < 7 * lettersArea && (share > LARGE || 8 * Height(letters[0]) > 9 * Width(letters[0]));
    }

    bool are_level_pair(int height) const
    {
        return letters.size() == 2 && std::abs(letters[0].top - letters[1].top) < height / 10 &&
               std::abs(letters[0].bottom - letters[1].bottom) < height / 10;
    }

    // How far the sides of a shape lie from those of the ground's box.
    struct Margins {
        int left, above, right, below;
        Margins(const DarkGround &dark, const RECT &shape)
            : left(shape.left + dark.area.left - dark.box.left), above(shape.top + dark.area.top - dark.box.top),
              right(dark.box.right - shape.right - dark.area.left),
              below(dark.box.bottom - shape.bottom - dark.area.top)
        {
        }
    };

    // Of a disc, or a box with straight sides.
    static bool is_in_middle(const DarkGround &dark, const RECT &shape)
    {
        const Margins margins(dark, shape);
        return 4 * dark.pixels > 3 * Area(dark.box) && 4 * std::abs(margins.left - margins.right) < Width(dark.box) &&
               4 * std::abs(margins.above - margins.below) < Height(dark.box);
    }

    // As "Note" or "Tip" in a dark cell: close to its left side, and to its top or as far from its top as from its foot.
    static bool is_at_side(const DarkGround &dark, const RECT &word)
    {
        constexpr int MARGIN = 2, ASKEW = 4; // heights of the word, parts of the box
        const Margins margins(dark, word);
        const int most = MARGIN * Height(word);
        return 10 * dark.pixels > 8 * Area(dark.box) && margins.left < most &&
               (margins.above < most || ASKEW * std::abs(margins.above - margins.below) < Height(dark.box));
    }

    // As the number in the bar of a chart: in the middle, close to its upper or lower end.
    static bool is_at_end(const DarkGround &dark, const RECT &word)
    {
        constexpr int MARGIN = 2, ASKEW = 4; // heights of the word, parts of the box
        const Margins margins(dark, word);
        return 10 * dark.pixels > 9 * Area(dark.box) &&
               ASKEW * std::abs(margins.left - margins.right) < Width(dark.box) &&
               std::min(margins.above, margins.below) < MARGIN * Height(word);
    }

    // The number of a bus or a chapter, as high as half its box.
    bool are_badge(int height) const
    {
        return are_level_pair(height) && lettersArea > 4 * otherArea && 5 * Height(letters[0]) > 2 * height;
    }

    bool are_text() const
    {
        if (letters.size() < LEAST_LETTERS || lettersArea < 4 * otherArea)
            return false;
        std::vector<int> heights;
        for (const RECT &r : letters)
            heights.push_back(Height(r));
        const int usual = median(heights);
        const auto even = std::count_if(heights.begin(), heights.end(),
                                        [&](int height) { return 2 * height > usual && height < 2 * usual; });
        return 4 * size_t(even) >= 3 * heights.size();
    }
};

// The dark head of a table may hold single letters and numbers, far apart, and bold words whose letters touch: all on one row
// but for their dots, and little else fits in. Of the white lines between its cells pieces may be left.
bool are_one_row(const Shapes &shapes, const RECT &area)
{
    constexpr std::ptrdiff_t ENOUGH_TO_TELL = 6;
    constexpr int LONGEST_WORD = 8; // heights
    std::vector<int> middles, heights;
    for (const RECT &r : shapes.letters) {
        middles.push_back((r.top + r.bottom) / 2);
        heights.push_back(Height(r));
    }
    const int middle = median(middles), height = median(heights);
    const auto isOnRow = [&](const RECT &r) { return r.top < middle && middle < r.bottom; };
    int64_t restArea = 0;
    for (const RECT &r : shapes.letters)
        restArea += 3 * Height(r) < height || isOnRow(r) ? 0 : Area(r);
    for (const RECT &r : shapes.others)
        restArea += isOnRow(r) && 2 * Height(r) < 3 * height && Width(r) < LONGEST_WORD * height ? 0 : Area(r);
    return std::count_if(shapes.letters.begin(), shapes.letters.end(), isOnRow) >= ENOUGH_TO_TELL &&
           Height(area) < 4 * height && 4 * restArea <= shapes.lettersArea;
}

// The letters of a word and the dots over them. One shape more may be the notch of an arrow.
bool are_one_word(const Shapes &shapes, const PrintLines &lines)
{
    if (lines.lines.size() != 1)
        return false;
    const auto isInWord = [&](const RECT &r) { return Overlap(r, lines.lines.front().rect); };
    const auto outside = lines.letters - std::count_if(shapes.letters.begin(), shapes.letters.end(), isInWord);
    return outside == 0 || (outside == 1 && lines.inLines > LEAST_LETTERS);
}

// As a word in bold letters that run together. The letters of white print touch the sides of rectangles only.
bool is_ragged(const DarkGround &dark)
{
    return dark.cutSides > 0.05 && double(dark.pixels) < 0.95 * double(Area(dark.box));
}

// What lies around the inner one.
std::array<RECT, 4> rim(const RECT &inside, const RECT &outside)
{
    return {{{outside.left, outside.top, outside.right, inside.top},
             {outside.left, inside.bottom, outside.right, outside.bottom},
             {outside.left, inside.top, inside.left, inside.bottom},
             {inside.right, inside.top, outside.right, inside.bottom}}};
}

// Straight along the middle of its four sides, as what lies between the two squares in a corner of a code. Letters are round
// there, or less wide.
bool is_square_ring(const BitmapView &print, const RECT &shape)
{
    constexpr int THIN = 12, LEAST = 75; // part of the sides; per cent of these
    const int width = Width(shape), height = Height(shape);
    const RECT inside = Widened(shape, -std::max(1, width / THIN), -std::max(1, height / THIN));
    const RECT column = Widened(shape, -width / 4, 0), row = Widened(shape, 0, -height / 4);
    const std::array<RECT, 4> sides = rim(inside, shape);
    return 8 * std::abs(width - height) <= height && std::all_of(sides.begin(), sides.end(), [&](const RECT &side) {
               const RECT middle = Intersect(side, Width(side) > Height(side) ? column : row);
               return 100 * black_pixels(print, middle) >= LEAST * Area(middle);
           });
}

bool has_white_print(const DarkGround &dark, int resolution)
{
    Shapes shapes(resolution);
    shapes.frameWidth = Width(dark.box);
    shapes.frameHeight = Height(dark.box);
    const std::unique_ptr<CImage> image = dark.print.image(resolution);
    check(ImageSegmentation(image.get(), nullptr, Shapes::visit, &shapes));
    const PrintLines lines(shapes.letters);
    const LockedPixels print(image.get());
    int64_t ink = 0;
    for (const RECT &letter : shapes.letters)
        ink += black_pixels(print, letter);
    const bool printsMost = 3 * lines.inLines >= 2 * lines.letters && 3 * ink >= dark.light;
    if (printsMost && lines.inLines >= LINE_OF_PRINT)
        return true;
    // It may stand in a much higher box.
    const bool isWord =
        printsMost && are_one_word(shapes, lines) &&
        (shapes.is_in_middle(dark, lines.lines.front().rect) || shapes.is_at_side(dark, lines.lines.front().rect) ||
         shapes.is_at_end(dark, lines.lines.front().rect));
    return !is_ragged(dark) &&
           ((printsMost && lines.inLines >= LINE_LETTERS) || are_one_row(shapes, dark.box) ||
            (shapes.are_text()
                 ? 3 * lines.inLines >= 2 * lines.letters && (isWord || 4 * lines.rows >= Height(dark.box))
                 : shapes.are_badge(Height(dark.box)) ||
                       (shapes.are_figures(dark, ink) && !is_square_ring(print, shapes.letters[0]))));
}

PrintLines lines_on(const DarkGround &ground, int resolution)
{
    Shapes shapes(resolution);
    check(ImageSegmentation(ground.print.image(resolution).get(), nullptr, Shapes::visit, &shapes));
    return PrintLines(std::move(shapes.letters));
}

// What the page's own thresholds leave of a tint are ragged pieces, not letters: one for every fourteen white letters at most.
// Between black letters on a tint there are light shapes, too, not twice as many.
bool has_black_print(CImage *page, const DarkGround &ground)
{
    Shapes shapes(page->YRes());
    check(ImageSegmentation(page, &ground.box, Shapes::visit, &shapes));
    const PrintLines lines(shapes.letters);
    return shapes.are_text() ||
           3 * lines.inLines >= std::max(3 * LEAST_LETTERS, lines_on(ground, page->YRes()).inLines) ||
           (2 * lines.inLines > lines.letters &&
            std::any_of(lines.lines.begin(), lines.lines.end(),
                        [](const PrintLines::Line &line) { return line.letters >= SURE_LINE; }));
}

// Between black letters on striped paper there are light pieces in lines, too, but fewer. The specks of a photograph stand
// everywhere.
bool shows_print(CImage *page, const DarkGround &title)
{
    Shapes shapes(page->YRes());
    check(ImageSegmentation(page, &title.box, Shapes::visit, &shapes));
    const PrintLines black(std::move(shapes.letters));
    return 10 * black.inLines >= 9 * black.letters && black.inLines >= SURE_LINE &&
           black.inLines > lines_on(title, page->YRes()).inLines;
}

// Letters are drawn in strokes. The coins of a photograph and the dots of a screen stand in lines, too, but they are solid.
bool is_solid(const DarkGround &title, int resolution)
{
    constexpr int STROKE = 26, MOST = 5; // hundredths of a letter's height, and of its ink
    const std::unique_ptr<CImage> image = title.print.image(resolution);
    const LockedPixels print(image.get());
    int64_t thick = 0;
    for (const PrintLines::Text &text : lines_on(title, resolution).texts()) {
        const RECT &r = text.rect;
        thick += BitPlane(print, {r.left & ~7, r.top, r.right, r.bottom}).shrunk(text.height * STROKE / 200).count();
    }
    return 100 * thick > MOST * title.print.count();
}

// As the dots of a coarse screen leave between them.
bool is_small_print(const DarkGround &title, int resolution)
{
    constexpr int LOWEST = 12, FEWEST_LETTERS = 6; // a twelfth of an inch
    const std::vector<PrintLines::Text> texts = lines_on(title, resolution).texts();
    return std::none_of(texts.begin(), texts.end(), [&](const PrintLines::Text &text) {
        return text.letters >= FEWEST_LETTERS && LOWEST * text.height > resolution;
    });
}

// Paper has one light shade, also in colours and in shadow, and a photograph many. Black print on it needs no help.
bool stands_on_paper(CImage *negative, const CImage *page, const RECT &box)
{
    constexpr int SAME = 24, MOST = 60; // levels; of a hundred pixels, others are print
    const auto on_source = [&](int v) { return int(int64_t(v) * negative->Width() / page->Width()); };
    const RECT area = {on_source(box.left), on_source(box.top), on_source(box.right), on_source(box.bottom)};
    std::array<uint32_t, 256> levels{};
    check(ImageHistogram(negative, &area, levels.data()));
    uint64_t all = 0, around = 0, most = 0;
    for (size_t i = 0; i < levels.size(); ++i) {
        all += levels[i];
        around += levels[i];
        around -= i >= SAME ? levels[i - SAME] : 0;
        most = i < levels.size() / 2 ? std::max(most, around) : most;
    }
    return 100 * most > MOST * all;
}

// Upright rules below a box, as those of a table below its head.
bool rules_go_on(const BitmapView &page, const RECT &box)
{
    constexpr int LENGTH = 10 * EDGE;
    const int top = box.bottom + 2 * EDGE; // a thin white line may part them
    int rules = 0;
    for (int x = box.left, last = -1; x < box.right && top + LENGTH < page.height; ++x)
        if (black_pixels(page, {x, top, x + 1, top + LENGTH}) == LENGTH) {
            rules += x > last + 1;
            last = x;
        }
    return rules >= 2;
}

struct Page {
    CImage *image;
    CImage *source; // null where the page came in black and white
    int32_t enhancement;
    LockedPixels pixels{image};
};

// None when there is no white print on what is dark there.
std::vector<DarkGround> find_print(const Page &page, CImage *source, const DarkCells &cells, const RECT &area)
{
    const RECT reach = cells.in_pixels(Widened(area, 1));
    if (Width(reach) <= page.image->XRes() / 5 || Height(reach) <= page.image->YRes() / 15)
        return {};
    std::vector<DarkGround> found = find_grounds(page.pixels, cells.dark_in(area), cells.size, page.image->YRes());
    std::erase_if(found, [&](DarkGround &ground) {
        if (Width(ground.box) <= page.image->XRes() / 7 || Height(ground.box) <= page.image->YRes() / 15 ||
            ground.filled < LEAST_FILLED || double(ground.pixels) < LEAST_OF_BOX * double(Area(ground.box)))
            return true;
        if (source && ground.read(source, page.image, page.enhancement)) {
            if (has_white_print(ground, page.image->YRes()))
                return false;
            ground.read(source, page.image, page.enhancement, false);
        } else if (!source) {
            ground.clear_dust(page.image->YRes());
        }
        return !has_white_print(ground, page.image->YRes());
    });
    return found;
}

// From one side to the other.
bool lies_across(const RECT &panel, const RECT &region)
{
    return (panel.left <= region.left + 1 && panel.right >= region.right - 1) ||
           (panel.top <= region.top + 1 && panel.bottom >= region.bottom - 1);
}

// What a panel at one of its sides leaves of a region.
RECT without(RECT region, const RECT &panel)
{
    const bool upright = panel.top <= region.top + 1 && panel.bottom >= region.bottom - 1;
    if (upright && panel.left <= region.left + 1)
        region.left = panel.right;
    else if (upright && panel.right >= region.right - 1)
        region.right = panel.left;
    else if (!upright && panel.top <= region.top + 1)
        region.top = panel.bottom;
    else if (!upright && panel.bottom >= region.bottom - 1)
        region.bottom = panel.top;
    return region;
}

// Lines of letters reach its sides. Of a photograph beside it specks do. One line of many may end at a side.
bool ends_within_text(const DarkGround &panel, int resolution)
{
    const PrintLines print = lines_on(panel, resolution);
    const RECT inside = Widened(panel.box, -1);
    int cut = 0;
    for (const auto &[r, letters] : print.lines)
        if (!Contains(inside, {r.left + panel.area.left, r.top + panel.area.top, r.right + panel.area.left,
                               r.bottom + panel.area.top}))
            cut += letters;
    return 8 * cut > print.inLines;
}

bool is_known(const std::vector<DarkGround> &known, const DarkCells &cells, const DarkRegion &region)
{
    return std::any_of(known.begin(), known.end(), [&](const DarkGround &ground) {
        return Contains(Widened(ground.box, cells.size), cells.in_pixels(region.bounds));
    });
}

// A dark bar that its print cuts in pieces is one ground, unless they were all found.
void join_pieces(const Page &page, DarkCells &cells, const std::vector<DarkGround> &known,
                 std::vector<DarkGround> &grounds)
{
    const std::vector<DarkRegion> pieces = cells.regions();
    cells.bridge_print();
    for (const DarkRegion &region : cells.regions()) {
        const auto isWhole = [&](const DarkRegion &piece) { return SameRect(piece.bounds, region.bounds); };
        if (Width(region.bounds) < 3 || is_known(known, cells, region) ||
            std::any_of(pieces.begin(), pieces.end(), isWhole))
            continue;
        const auto isMissing = [&](const DarkRegion &piece) {
            const RECT part = cells.in_pixels(piece.bounds);
            return Contains(region.bounds, piece.bounds) &&
                   std::none_of(grounds.begin(), grounds.end(),
                                [&](const DarkGround &ground) { return Overlap(ground.box, part); });
        };
        if (std::none_of(pieces.begin(), pieces.end(), isMissing))
            continue;
        for (DarkGround &bar : find_print(page, page.source, cells, region.bounds)) {
            const auto isPiece = [&](const DarkGround &ground) { return Contains(Widened(bar.box, EDGE), ground.box); };
            const auto isCut = [&](const DarkGround &ground) {
                return Overlap(ground.box, bar.box) && !isPiece(ground);
            };
            if (std::any_of(grounds.begin(), grounds.end(), isCut))
                continue;
            std::erase_if(grounds, isPiece);
            grounds.push_back(std::move(bar));
        }
    }
}

// On the region as a whole, or on panels in it.
std::vector<DarkGround> find_print(const Page &page, const DarkCells &cells, const DarkRegion &region)
{
    constexpr int PANEL = DarkCells::PER_INCH / 3; // cells: lower ones that touch photographs are shades of these
    const std::unique_ptr<CImage> same =
        page.source ? same_pixels(*page.source) : nullptr; // a bitmap serves one thread
    CImage *const source = same ? same.get() : page.source;
    std::vector<DarkGround> found = find_print(page, source, cells, region.bounds);
    if (!found.empty())
        return found;
    RECT rest = region.bounds; // a bar at the side may go on in one at the foot
    for (const RECT &panel : rectangles_in(region, PANEL)) {
        if (!lies_across(panel, rest))
            continue;
        rest = without(rest, panel);
        std::vector<DarkGround> parts = find_print(page, source, cells, panel);
        std::erase_if(parts, [&](const DarkGround &part) { return ends_within_text(part, page.image->YRes()); });
        std::move(parts.begin(), parts.end(), std::back_inserter(found));
    }
    return found;
}

// Those that are known already are left out.
std::vector<DarkGround> all_grounds(const Page &page, const std::vector<DarkGround> &known = {})
{
    DarkCells cells(page.pixels, page.image->YRes());
    std::vector<DarkRegion> regions = cells.regions();
    std::erase_if(regions,
                  [&](const DarkRegion &region) { return Width(region.bounds) < 3 || is_known(known, cells, region); });
    std::vector<std::vector<DarkGround>> inRegions(regions.size());
    each_beside(regions.size(), [&](size_t i) { inRegions[i] = find_print(page, cells, regions[i]); });
    std::vector<DarkGround> grounds;
    for (std::vector<DarkGround> &found : inRegions)
        std::move(found.begin(), found.end(), std::back_inserter(grounds));
    join_pieces(page, cells, known, grounds);
    return grounds;
}

struct Title {
    RECT box;
    bool onBlack; // in the page as it is read, too: its own letters are better than those of a single threshold
};

// Titles on photographs: lines of white letters, with next to nothing but black around them. Small ones a single threshold
// breaks.
std::vector<Title> find_titles(CImage *image, CImage *read)
{
    constexpr int FEWEST_LETTERS = 6, LEAST_HEIGHT = 16; // pixels
    std::vector<Title> titles;
    const LockedPixels page(image), pageAsRead(read);
    const RECT all{0, 0, page.width, page.height};
    const auto is_solid = [](const BitmapView &pixels, const std::array<RECT, 4> &sides) {
        int64_t black = 0, area = 0;
        for (const RECT &side : sides) {
            black += black_pixels(pixels, side);
            area += RectArea(&side);
        }
        return double(black) > SOLID * double(area);
    };
    const DarkCells cells(page, image->YRes());
    for (const DarkRegion &region : cells.regions()) {
        if (Width(region.bounds) < DarkCells::PER_INCH || Height(region.bounds) < DarkCells::PER_INCH / 2)
            continue;
        const RECT area = cells.in_pixels(region.bounds);
        Shapes shapes(image->YRes());
        check(ImageSegmentation0(image, &area, Shapes::visit, &shapes));
        for (const PrintLines::Text &text : PrintLines(std::move(shapes.letters)).texts()) {
            const RECT around = Intersect(Widened(text.rect, text.height / 4), all);
            const std::array<RECT, 4> sides = rim(text.rect, around);
            if (text.letters >= FEWEST_LETTERS && text.height >= LEAST_HEIGHT && is_solid(page, sides))
                titles.push_back({around, is_solid(pageAsRead, sides)});
        }
    }
    return titles;
}

// Light pieces of a photograph between the letters of a title. On an even panel there are none, and its print is as good.
bool is_cluttered(const DarkGround &ground, const DarkGround &title)
{
    constexpr int LEAST = 5; // hundredths of the letters
    const RECT part = Intersect(title.box, ground.area);
    const BitPlane letters = title.print.grown(EDGE);
    int64_t others = 0;
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x)
            others += ground.print.is_black(x - ground.area.left, y - ground.area.top) &&
                      !letters.is_black(x - title.area.left, y - title.area.top);
    return 100 * others > LEAST * title.print.count();
}

// Taken for a box because of the titles on it: what else is light there is no print.
bool is_photograph(const DarkGround &ground, const std::vector<DarkGround> &titles, int resolution)
{
    DarkGround rest = ground;
    bool isCluttered = false;
    for (const DarkGround &title : titles)
        if (Overlap(title.box, ground.box)) {
            isCluttered |= is_cluttered(ground, title);
            rest.clear_print(title.box);
        }
    return isCluttered && 4 * rest.print.count() >= ground.print.count() && lines_on(rest, resolution).inLines == 0;
}

// As the dots of a black-and-white page show them. Each is a grey of the page made small.
bool has_photograph(CImage *page)
{
    constexpr int GREYS_PER_INCH = 75; // finer dots come to a grey
    const int dots = std::max(1, page->YRes() / GREYS_PER_INCH);
    const SIZE size = {page->Width() / dots, page->Height() / dots};
    CImage smaller;
    return size.cx && size.cy && smaller.GetImageArea(page, nullptr, &size, IMG_STRETCH_GRAY) &&
           PageLevels(&smaller).has_photograph();
}

} // namespace

DarkBoxes::DarkBoxes(CImage *page, CImage *source, int32_t enhancement)
{
    if (!source || source->BitsPerPixel() < 8) {
        std::vector<DarkGround> titles;
        CImage dots; // a bitmap serves one thread
        check(dots.GetImageArea(source ? source : page, nullptr, nullptr, IMG_STRETCH_DELETE));
        side_by_side(
            [&] {
                if (has_photograph(&dots))
                    titles = find_light_titles_in_dots(&dots, page->Size());
            },
            [&] {
                grounds_ = all_grounds({page, nullptr, enhancement});
            });
        add_light_titles(std::move(titles), page, [&](const DarkGround &title) {
            return is_small_print(title, page->YRes()) || shows_print(page, title);
        });
        add_titles(page, page);
        return;
    }
    grounds_ = all_grounds({page, source, enhancement});
    const PageLevels levels(source);
    const bool tint = levels.has_tint() || levels.has_bar(), photograph = levels.has_photograph();
    const auto cut_at = [&](int level) {
        std::unique_ptr<CImage> cut(check(ImageNew())); // shows the tints as black
        check_code(ImgConvert2BW(source, IMG_CONV_SET, 50, uint16_t(level), enhancement, cut.get()));
        return cut->Width() == page->Width() && cut->Height() == page->Height() ? std::move(cut) : nullptr;
    };
    const std::unique_ptr<CImage> cut = tint ? cut_at(levels.below_paper()) : nullptr;
    if (cut)
        for (DarkGround &ground : all_grounds({cut.get(), source, enhancement}, grounds_))
            if (!has_black_print(page, ground))
                take(std::move(ground));
    if (page->GetBinmode() & BINMODE_PATTERN_LEFT_OUT) // the light parts of striped paper would be taken for letters
        return;
    for (const int white : {photograph ? levels.paper() : 0, levels.white()})
        if (white)
            add_light_titles(find_light_titles(source, page->Size(), enhancement, white), page,
                             [&](const DarkGround &title) { return shows_print(page, title); });
    // Black titles hang together with the dark parts of a photograph.
    if (levels.white() && levels.white_of_negative()) {
        CImage negative;
        check(negative.ConvertImageArea(source, 8, nullptr));
        check(negative.InvertRect(nullptr));
        add_light_titles(find_light_titles(&negative, page->Size(), enhancement, levels.white_of_negative()), page,
                         [&](const DarkGround &title) { return stands_on_paper(&negative, page, title.box); });
    }
}

template <class IsNone>
void DarkBoxes::add_light_titles(std::vector<DarkGround> titles, const CImage *page, IsNone is_none)
{
    std::erase_if(titles, [&](const DarkGround &title) { return is_solid(title, page->YRes()) || is_none(title); });
    std::erase_if(grounds_, [&](const DarkGround &ground) { return is_photograph(ground, titles, page->YRes()); });
    for (DarkGround &title : titles)
        add_title(std::move(title));
}

// The dark part of a photograph may have been taken for a box, with the part of a title that lies there.
void DarkBoxes::add_title(DarkGround &&title)
{
    std::erase_if(grounds_, [&](const DarkGround &other) {
        if (other.isTitle || 10 * Area(Intersect(other.box, title.box)) >= 9 * Area(title.box))
            return false;
        DarkGround rest = other;
        rest.clear_print(title.box);
        return 4 * rest.print.count() < other.print.count();
    });
    if (std::none_of(grounds_.begin(), grounds_.end(),
                     [&](const DarkGround &other) { return Overlap(other.box, title.box); }))
        grounds_.push_back(std::move(title));
}

void DarkBoxes::add_titles(CImage *cut, CImage *page)
{
    for (const auto &[title, onBlack] : find_titles(cut, page))
        add_title(whole_ground(LockedPixels(onBlack ? page : cut), title));
}

// Of a bar in several tones, or a large even panel, the page's own thresholds may leave parts.
void DarkBoxes::take(DarkGround &&ground)
{
    const auto isPart = [&](const DarkGround &black) {
        return Contains(Widened(ground.box, 2 * EDGE), black.box) && 10 * black.pixels < 9 * ground.pixels;
    };
    if (std::any_of(grounds_.begin(), grounds_.end(),
                    [&](const DarkGround &black) { return Overlap(black.box, ground.box) && !isPart(black); }))
        return;
    std::erase_if(grounds_, isPart);
    grounds_.push_back(std::move(ground));
}

void DarkBoxes::turn(CImage *page) const
{
    const LockedPixels pixels(page);
    for (const DarkGround &ground : grounds_) {
        const bool headsTable = !ground.isTitle && rules_go_on(pixels, ground.box);
        ground.turn(pixels);
        if (headsTable)
            for (const RECT &side : rim(Widened(ground.box, -EDGE), ground.box))
                check(page->SetRect(&side));
    }
}

void DarkBoxes::clear(CImage *page) const
{
    for (const DarkGround &ground : grounds_) {
        const RECT box = Intersect(Widened(ground.box, EDGE), page->Bounds());
        check(page->ClearRect(&box));
    }
}

std::vector<RECT> DarkBoxes::all() const
{
    std::vector<RECT> boxes;
    for (const DarkGround &ground : grounds_)
        boxes.push_back(ground.box);
    return boxes;
}
