// The page is looked at in cells of an eighteenth of an inch: where neighbouring cells are mostly black there may be
// a box. Its sides must be straight and black from end to end, which a photograph's or a thick letter's are not, and
// nearly all the white in it must have the shapes and the even height of letters. A panel that touches a photograph is
// one of the large rectangles of dark cells.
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

#include "ImgProc/black_white/dark_cells.h"
#include "ImgProc/black_white/line_levels.h"
#include "ImgProc/black_white/print_lines.h"
#include "ImgProc/image_calls.h"
#include "imgproc.h"
#include "kernels.h"
#include "medians.h"
#include "rects.h"

namespace {

constexpr int EDGE = 2;           // pixels of a worn side
constexpr int LEAST_LETTERS = 3;  // in a box
constexpr int LINE_LETTERS = 8;   // on an even ground
constexpr int LINE_OF_PRINT = 20; // letters, in lines: whatever the ground and the height of the box
constexpr int SURE_LINE = 12;     // letters in one line, whatever lies around them
constexpr int SURE_LETTERS = 100; // in lines: a panel may hold pictures, too, and be empty for the rest
constexpr double ROUNDED_SIDE = 0.5, SOLID_SIDE = 0.95; // shares of its pixels that are black: worn print has gaps

// Moves the side with the least ink inwards until all four have that share of black; an empty rectangle when that takes
// more than `reach`.
RECT shrink_to_sides(const BitmapView &page, RECT r, double black, int reach)
{
    const RECT limit{r.left + reach, r.top + reach, r.right - reach, r.bottom - reach};
    const auto ink = [&](const RECT &line) { return double(black_pixels(page, line)) / double(RectArea(&line)); };
    while (r.left <= limit.left && r.top <= limit.top && r.right >= limit.right && r.bottom >= limit.bottom &&
           !Empty(r)) {
        const double sides[] = {ink({r.left, r.top, r.left + 1, r.bottom}), ink({r.left, r.top, r.right, r.top + 1}),
                                ink({r.right - 1, r.top, r.right, r.bottom}),
                                ink({r.left, r.bottom - 1, r.right, r.bottom})};
        const auto least = std::min_element(std::begin(sides), std::end(sides));
        if (*least >= black)
            return r;
        switch (least - sides) {
        case 0: ++r.left; break;
        case 1: ++r.top; break;
        case 2: --r.right; break;
        default: --r.bottom;
        }
    }
    return {};
}

// Shapes of one colour.
struct Shapes {
    int least, most;                     // heights of letters in pixels
    int frameWidth = 0, frameHeight = 0; // what is about as large runs around the letters
    std::vector<RECT> letters = {}, others = {};
    int64_t lettersArea = 0, otherArea = 0; // of their boxes

    explicit Shapes(const CImage *image) : least(std::max(5, image->YRes() / 40)), most(image->YRes() / 2) {}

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

    // The number of a bus or a chapter, as high as half its box.
    bool are_badge(int height) const
    {
        return letters.size() == 2 && lettersArea > 4 * otherArea && 5 * Height(letters[0]) > 2 * height &&
               std::abs(letters[0].top - letters[1].top) < height / 10 &&
               std::abs(letters[0].bottom - letters[1].bottom) < height / 10;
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
// but for their dots, and little else fits in.
bool are_one_row(const Shapes &shapes, const RECT &area)
{
    constexpr size_t ENOUGH_TO_TELL = 6;
    constexpr int LONGEST_WORD = 8; // heights
    std::vector<int> middles, heights;
    for (const RECT &r : shapes.letters) {
        middles.push_back((r.top + r.bottom) / 2);
        heights.push_back(Height(r));
    }
    const int middle = median(middles), height = median(heights);
    const auto isOnRow = [&](const RECT &r) { return r.top < middle && middle < r.bottom; };
    int64_t restArea = 0;
    for (const RECT &r : shapes.others)
        restArea += isOnRow(r) && 2 * Height(r) < 3 * height && Width(r) < LONGEST_WORD * height ? 0 : Area(r);
    return shapes.letters.size() >= ENOUGH_TO_TELL && Height(area) < 4 * height && 4 * restArea <= shapes.lettersArea &&
           std::all_of(shapes.letters.begin(), shapes.letters.end(),
                       [&](const RECT &r) { return 3 * Height(r) < height || isOnRow(r); });
}

// One level covers the panel, but for its print. Photographs have many. Only a grey page shows it.
bool has_even_ground(CImage *source, const CImage *page, const RECT &area)
{
    constexpr int NOISE = 8, LINE_STEP = 8;
    if (!source || source->BitsPerPixel() < 8)
        return false;
    const auto scaled = [&](int x) { return int(int64_t(x) * source->Width() / page->Width()); };
    const LevelCounts levels =
        levels_in(source, {scaled(area.left), scaled(area.top), scaled(area.right), scaled(area.bottom)}, LINE_STEP);
    const auto ground = std::max_element(levels.begin(), levels.end());
    const auto first = ground - std::min(ground - levels.begin(), std::ptrdiff_t{NOISE});
    const auto end = ground + std::min(levels.end() - ground, std::ptrdiff_t{NOISE + 1});
    return 4 * std::accumulate(first, end, uint64_t{0}) >
           3 * std::accumulate(levels.begin(), levels.end(), uint64_t{0});
}

bool has_white_print(CImage *page, CImage *source, const RECT &area)
{
    Shapes shapes(page);
    shapes.frameWidth = area.right - area.left;
    shapes.frameHeight = area.bottom - area.top;
    check(ImageSegmentation0(page, &area, Shapes::visit, &shapes));
    const PrintLines lines(shapes.letters);
    const bool printsMost = 2 * lines.inLines > lines.letters && shapes.otherArea < 2 * shapes.lettersArea;
    if (lines.inLines >= LINE_LETTERS && printsMost && has_even_ground(source, page, area))
        return true;
    const int64_t mostOther = lines.letters >= SURE_LETTERS ? 3 * shapes.lettersArea : shapes.lettersArea / 4;
    if (lines.letters >= LINE_OF_PRINT && 10 * lines.inLines >= 9 * lines.letters && shapes.otherArea < mostOther)
        return true;
    if (are_one_row(shapes, area))
        return true;
    return shapes.are_text() ? 3 * lines.inLines >= 2 * lines.letters && 4 * lines.rows >= Height(area)
                             : shapes.are_badge(Height(area));
}

// What the page's own thresholds leave of a tint are ragged pieces, not letters.
bool has_black_print(CImage *page, const RECT &area)
{
    Shapes shapes(page);
    check(ImageSegmentation(page, &area, Shapes::visit, &shapes));
    const PrintLines lines(shapes.letters);
    return shapes.are_text() || std::any_of(lines.lines.begin(), lines.lines.end(),
                                            [](const PrintLines::Line &line) { return line.letters >= SURE_LINE; });
}

RECT grown(const RECT &r, int by, const RECT &limit)
{
    return {std::max(limit.left, r.left - by), std::max(limit.top, r.top - by), std::min(limit.right, r.right + by),
            std::min(limit.bottom, r.bottom + by)};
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

// As far as it is dark, but for a cell at most: print may begin right behind a side. Beyond a white line the next box begins.
RECT with_dark_rim(const BitmapView &page, const RECT &r, int cell)
{
    constexpr double WHITE = 0.1; // print leaves more black above and below it
    const RECT limit = grown(r, cell, {0, 0, page.width, page.height});
    const auto dark_for = [&](int reach, auto line_at) {
        int dark = 0;
        for (int i = 1; i <= reach; ++i) {
            const RECT line = line_at(i);
            const double black = double(black_pixels(page, line)) / double(RectArea(&line));
            if (black < WHITE)
                break;
            if (black > ROUNDED_SIDE)
                dark = i;
        }
        return dark;
    };
    const auto left = [&](int i) { return RECT{r.left - i, r.top, r.left - i + 1, r.bottom}; };
    const auto right = [&](int i) { return RECT{r.right + i - 1, r.top, r.right + i, r.bottom}; };
    const auto above = [&](int i) { return RECT{r.left, r.top - i, r.right, r.top - i + 1}; };
    const auto below = [&](int i) { return RECT{r.left, r.bottom + i - 1, r.right, r.bottom + i}; };
    return {r.left - dark_for(r.left - limit.left, left), r.top - dark_for(r.top - limit.top, above),
            r.right + dark_for(limit.right - r.right, right), r.bottom + dark_for(limit.bottom - r.bottom, below)};
}

// An empty box when there is none with white print in these cells.
DarkBox find_box(CImage *image, CImage *source, const BitmapView &page, const DarkCells &cells, const RECT &area)
{
    const RECT all{0, 0, page.width, page.height}, around = with_dark_rim(page, cells.in_pixels(area), cells.size);
    const RECT outside = shrink_to_sides(page, around, ROUNDED_SIDE, 2 * cells.size);
    const RECT inside = shrink_to_sides(page, outside, SOLID_SIDE, 2 * cells.size);
    if (Width(inside) <= image->XRes() / 4 || Height(inside) <= image->YRes() / 15 ||
        !has_white_print(image, source, inside))
        return {};
    return {inside, grown(outside, EDGE, all)};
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

// Letters reach its sides. Of a photograph beside it a few specks do.
bool ends_within_text(CImage *image, const RECT &panel)
{
    Shapes shapes(image);
    check(ImageSegmentation0(image, &panel, Shapes::visit, &shapes));
    const RECT inside = Widened(panel, -1);
    const auto cut = std::count_if(shapes.letters.begin(), shapes.letters.end(),
                                   [&](const RECT &letter) { return !Contains(inside, letter); });
    return size_t(cut) > 1 + shapes.letters.size() / 50;
}

// A dark bar that its print cuts in pieces is one box, unless they were all found.
void join_pieces(CImage *image, CImage *source, const BitmapView &page, DarkCells &cells, std::vector<DarkBox> &boxes)
{
    const std::vector<DarkRegion> pieces = cells.regions();
    cells.bridge_print();
    for (const DarkRegion &region : cells.regions()) {
        const auto isWhole = [&](const DarkRegion &piece) { return SameRect(piece.bounds, region.bounds); };
        if (Width(region.bounds) < 3 || std::any_of(pieces.begin(), pieces.end(), isWhole))
            continue;
        const auto isMissing = [&](const DarkRegion &piece) {
            const RECT part = cells.in_pixels(piece.bounds);
            return Contains(region.bounds, piece.bounds) &&
                   std::none_of(boxes.begin(), boxes.end(),
                                [&](const DarkBox &box) { return Overlap(box.inside, part); });
        };
        if (std::none_of(pieces.begin(), pieces.end(), isMissing))
            continue;
        const DarkBox bar = find_box(image, source, page, cells, region.bounds);
        const auto isPiece = [&](const DarkBox &box) { return Contains(bar.outside, box.inside); };
        const auto isCut = [&](const DarkBox &box) { return Overlap(box.inside, bar.inside) && !isPiece(box); };
        if (Empty(bar.inside) || std::any_of(boxes.begin(), boxes.end(), isCut))
            continue;
        std::erase_if(boxes, isPiece);
        boxes.push_back(bar);
    }
}

std::vector<DarkBox> find_boxes(CImage *image, CImage *source)
{
    constexpr int PANEL = DarkCells::PER_INCH / 3; // cells: lower ones that touch photographs are shades of these
    std::vector<DarkBox> boxes;
    const LockedPixels page(image);
    DarkCells cells(page, image->YRes());
    for (const DarkRegion &region : cells.regions()) {
        if (Width(region.bounds) < 3)
            continue;
        if (const DarkBox box = find_box(image, source, page, cells, region.bounds); !Empty(box.inside)) {
            boxes.push_back(box);
            continue;
        }
        RECT rest = region.bounds; // a bar at the side may go on in one at the foot
        for (const RECT &panel : rectangles_in(region, PANEL)) {
            if (!lies_across(panel, rest))
                continue;
            rest = without(rest, panel);
            const DarkBox box = find_box(image, source, page, cells, panel);
            if (!Empty(box.inside) && !ends_within_text(image, box.inside))
                boxes.push_back(box);
        }
    }
    join_pieces(image, source, page, cells, boxes);
    return boxes;
}

// What lies between the inner and the outer sides.
std::array<RECT, 4> rim(const DarkBox &box)
{
    const auto &[inside, outside] = box;
    return {{{outside.left, outside.top, outside.right, inside.top},
             {outside.left, inside.bottom, outside.right, outside.bottom},
             {outside.left, inside.top, inside.left, inside.bottom},
             {inside.right, inside.top, outside.right, inside.bottom}}};
}

struct Title {
    DarkBox box;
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
        return double(black) > SOLID_SIDE * double(area);
    };
    const DarkCells cells(page, image->YRes());
    for (const DarkRegion &region : cells.regions()) {
        if (Width(region.bounds) < DarkCells::PER_INCH || Height(region.bounds) < DarkCells::PER_INCH / 2)
            continue;
        const RECT area = cells.in_pixels(region.bounds);
        Shapes shapes(image);
        check(ImageSegmentation0(image, &area, Shapes::visit, &shapes));
        for (const PrintLines::Text &text : PrintLines(std::move(shapes.letters)).texts()) {
            const RECT around = grown(text.rect, text.height / 4, all);
            const std::array<RECT, 4> sides = rim({text.rect, around});
            if (text.letters >= FEWEST_LETTERS && text.height >= LEAST_HEIGHT && is_solid(page, sides))
                titles.push_back({{around, around}, is_solid(pageAsRead, sides)});
        }
    }
    return titles;
}

// Levels of some lines of a grey page.
class Levels {
public:
    explicit Levels(CImage *source) : lines_(size_t(source->Height() / LINE_STEP + 1)), resolution_(source->YRes())
    {
        for (size_t i = 0; i < lines_.size(); ++i) {
            const int y = std::min(int(i) * LINE_STEP, source->Height() - 1);
            const RECT area{0, y, source->Width(), y + 1};
            check(ImageHistogram(source, &area, lines_[i].data()));
            std::transform(all_.begin(), all_.end(), lines_[i].begin(), all_.begin(), std::plus<>());
        }
        paper_ = int(std::max_element(all_.begin() + 128, all_.end()) - all_.begin());
    }

    int below_paper() const { return paper_ * 4 / 5; }

    // An even tint is a peak among the levels that the edges of letters have.
    bool has_tint() const
    {
        constexpr int REACH = 5, APART = 3 * REACH, FEW_PIXELS = 500;
        const auto around = [&](int level) {
            return std::accumulate(all_.begin() + level - REACH, all_.begin() + level + REACH + 1, uint32_t{0});
        };
        const uint32_t few = std::accumulate(all_.begin(), all_.end(), uint32_t{0}) / FEW_PIXELS;
        for (int level = paper_ / 4; level < paper_ * 3 / 4; ++level)
            if (around(level) > few && around(level) > 2 * std::max(around(level - APART), around(level + APART)))
                return true;
        return false;
    }

    // A quarter of the page is neither dark nor light, over the height of a small line: a bar in a tint that may change.
    bool has_bar() const
    {
        return has_rows(
            12, [&](const Line &line) { return 4 * count(line, paper_ / 5, paper_ * 3 / 4) > count(line, 0, 256); });
    }

    // A third of the page is shaded, over three quarters of an inch. Between lines of text there is paper.
    bool has_photograph() const
    {
        return has_rows(75, [&](const Line &line) { return 3 * count(line, 0, below_paper()) > count(line, 0, 256); });
    }

private:
    static constexpr int LINE_STEP = 16;
    using Line = std::array<uint32_t, 256>;

    static uint32_t count(const Line &line, int from, int to)
    {
        return std::accumulate(line.begin() + from, line.begin() + to, uint32_t{0});
    }

    // Below each other, over so many hundredths of an inch.
    template <class Fits>
    bool has_rows(int height, Fits fits) const
    {
        int rows = 0;
        return std::any_of(lines_.begin(), lines_.end(), [&](const Line &line) {
            rows = fits(line) ? rows + 1 : 0;
            return 100 * rows * LINE_STEP > height * resolution_;
        });
    }

    std::vector<Line> lines_;
    Line all_{};
    const int resolution_;
    int paper_ = 255;
};

} // namespace

DarkBoxes::DarkBoxes(CImage *page, CImage *source, int32_t enhancement) : black_(find_boxes(page, source))
{
    if (!source || source->BitsPerPixel() < 8)
        return;
    const Levels levels(source);
    const bool tint = levels.has_tint() || levels.has_bar(), photograph = levels.has_photograph();
    if (!tint && !photograph)
        return;
    cut_.reset(check(ImageNew()));
    check_code(ImgConvert2BW(source, IMG_CONV_SET, 50, uint16_t(levels.below_paper()), enhancement, cut_.get()));
    if (cut_->Width() != page->Width() || cut_->Height() != page->Height())
        return;
    const auto is_known = [&](const DarkBox &box) {
        const auto meets = [&](const DarkBox &other) { return Overlap(other.outside, box.outside); };
        return std::any_of(black_.begin(), black_.end(), meets) || std::any_of(tinted_.begin(), tinted_.end(), meets);
    };
    for (const DarkBox &box : tint ? find_boxes(cut_.get(), source) : std::vector<DarkBox>())
        if (!has_black_print(page, box.inside) && (take_parts(page, box) || !is_known(box)))
            tinted_.push_back(box);
    for (const auto &[title, onBlack] : photograph ? find_titles(cut_.get(), page) : std::vector<Title>())
        if (!is_known(title))
            (onBlack ? black_ : tinted_).push_back(title);
}

// Of a bar in several tones, or a large even panel, the page's own thresholds may leave a part. It keeps its letters.
bool DarkBoxes::take_parts(CImage *page, const DarkBox &box)
{
    const auto isPart = [&](const DarkBox &black) { return Contains(Widened(box.outside, EDGE), black.inside); };
    int64_t area = 0;
    for (const DarkBox &black : black_) {
        if (Overlap(black.inside, box.inside) && !isPart(black))
            return false;
        area += isPart(black) ? Area(black.inside) : 0;
    }
    if (!area || 5 * area > 4 * Area(box.inside))
        return false;
    std::erase_if(black_, [&](const DarkBox &black) {
        return isPart(black) && check(cut_->CopyRect(&black.inside, page, &black.inside, IMG_STRETCH_DELETE));
    });
    return true;
}

void DarkBoxes::turn(CImage *page) const
{
    const LockedPixels pixels(page);
    for (const DarkBox &box : tinted_)
        check(page->CopyRect(&box.inside, cut_.get(), &box.inside, IMG_STRETCH_DELETE));
    for (const auto *boxes : {&black_, &tinted_})
        for (const DarkBox &box : *boxes) {
            const bool headsTable = rules_go_on(pixels, box.outside);
            check(page->InvertRect(&box.inside));
            for (const RECT &side : rim(box))
                if (!Empty(side)) {
                    check(page->ClearRect(&side));
                    if (headsTable)
                        check(page->InvertRect(&side));
                }
        }
}

void DarkBoxes::clear(CImage *page) const
{
    for (const auto *boxes : {&black_, &tinted_})
        for (const DarkBox &box : *boxes)
            check(page->ClearRect(&box.outside));
}

std::vector<DarkBox> DarkBoxes::all() const
{
    std::vector<DarkBox> boxes = black_;
    boxes.insert(boxes.end(), tinted_.begin(), tinted_.end());
    return boxes;
}
