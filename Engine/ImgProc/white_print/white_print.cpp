// A shape counts as a letter by its size alone. Print is told by how letters stand: of like height, in lines, with little else
// between them. A number in a disc, a word at the side of a box and the head of a table have too few for that, so they have
// rules of their own.
#include "ImgProc/white_print/white_print.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "IMG/image_calls.h"
#include "imgproc.h"
#include "medians.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int LEAST_LETTERS = 3;  // in a box
constexpr int LINE_LETTERS = 8;   // on a plain ground
constexpr int LINE_OF_PRINT = 20; // letters, in lines: whatever the shape of the ground
constexpr int SURE_LINE = 12;     // letters in one line, where most marks stand in lines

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

// Straight along the middle of its four sides, as what lies between the two squares in a corner of a code. Letters are round
// there, or less wide.
bool is_square_ring(const BitmapView &print, const RECT &shape)
{
    constexpr int THIN = 12, LEAST = 75; // part of the sides; per cent of these
    const int width = Width(shape), height = Height(shape);
    const RECT inside = Widened(shape, -std::max(1, width / THIN), -std::max(1, height / THIN));
    const RECT column = Widened(shape, -width / 4, 0), row = Widened(shape, 0, -height / 4);
    const std::array<RECT, 4> sides = Rim(inside, shape);
    return 8 * std::abs(width - height) <= height && std::all_of(sides.begin(), sides.end(), [&](const RECT &side) {
               const RECT middle = Intersect(side, Width(side) > Height(side) ? column : row);
               return 100 * black_pixels(print, middle) >= LEAST * Area(middle);
           });
}

} // namespace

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

PrintLines white_lines_in(CImage *page, const RECT &area)
{
    Shapes shapes(page->YRes());
    check(ImageSegmentation0(page, &area, Shapes::visit, &shapes));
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

bool shows_print(CImage *page, const DarkGround &title)
{
    Shapes shapes(page->YRes());
    check(ImageSegmentation(page, &title.box, Shapes::visit, &shapes));
    const PrintLines black(std::move(shapes.letters));
    return 10 * black.inLines >= 9 * black.letters && black.inLines >= SURE_LINE &&
           black.inLines > lines_on(title, page->YRes()).inLines;
}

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

bool is_small_print(const DarkGround &title, int resolution)
{
    constexpr int LOWEST = 12, FEWEST_LETTERS = 6; // a twelfth of an inch
    const std::vector<PrintLines::Text> texts = lines_on(title, resolution).texts();
    return std::none_of(texts.begin(), texts.end(), [&](const PrintLines::Text &text) {
        return text.letters >= FEWEST_LETTERS && LOWEST * text.height > resolution;
    });
}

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
