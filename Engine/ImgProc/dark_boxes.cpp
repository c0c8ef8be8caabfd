// The page is looked at in cells of an eighteenth of an inch: where neighbouring cells are mostly black there may be
// a box. Its sides must be straight and black from end to end, which a photograph's or a thick letter's are not, and
// nearly all the white in it must have the shapes and the even height of letters.
#include "dark_boxes.h"

#include <algorithm>
#include <cstring>

#include "image_calls.h"
#include "kernels.h"

namespace {

constexpr int CellsPerInch = 18;
constexpr int Edge = 2;           // pixels of a worn side
constexpr int LeastLetters = 3;   // in a box
constexpr double RoundedSide = 0.5, SolidSide = 0.95; // shares of its pixels that are black: worn print has gaps

struct Cells {
    int size, columns, rows; // a cell is square, its size whole bytes
    std::vector<uint8_t> dark;
};

int64_t black_in(const BitmapView &page, const RECT &r)
{
    return CountBlackPixels(BitCountTable, page.bits, int32_t(page.stride), r.left, r.top, r.right - r.left,
                            r.bottom - r.top);
}

Cells find_dark_cells(const BitmapView &page, int resolution)
{
    const int bytes = std::max(1, resolution / CellsPerInch / 8), size = 8 * bytes;
    Cells cells{size, page.width / size, page.height / size, {}};
    cells.dark.resize(size_t(cells.columns) * size_t(cells.rows));
    std::vector<int> black(size_t(cells.columns));
    for (int row = 0; row < cells.rows; ++row) {
        std::fill(black.begin(), black.end(), 0);
        for (int y = row * size; y < (row + 1) * size; ++y) {
            const uint8_t *line = page.line(y);
            for (int column = 0; column < cells.columns; ++column)
                for (int i = 0; i < bytes; ++i)
                    black[size_t(column)] += BitCountTable[line[column * bytes + i]];
        }
        for (int column = 0; column < cells.columns; ++column)
            cells.dark[size_t(row * cells.columns + column)] = 2 * black[size_t(column)] > size * size;
    }
    return cells;
}

// The bounds of neighbouring dark cells, in cells; they are used up.
RECT take_region(Cells &cells, int first)
{
    RECT bounds{cells.columns, cells.rows, 0, 0};
    std::vector<int> open{first};
    cells.dark[size_t(first)] = 0;
    while (!open.empty()) {
        const int x = open.back() % cells.columns, y = open.back() / cells.columns;
        open.pop_back();
        bounds = {std::min(bounds.left, x), std::min(bounds.top, y), std::max(bounds.right, x + 1),
                  std::max(bounds.bottom, y + 1)};
        for (int v = std::max(0, y - 1); v < std::min(cells.rows, y + 2); ++v)
            for (int u = std::max(0, x - 1); u < std::min(cells.columns, x + 2); ++u)
                if (const int next = v * cells.columns + u; cells.dark[size_t(next)]) {
                    cells.dark[size_t(next)] = 0;
                    open.push_back(next);
                }
    }
    return bounds;
}

// Moves the side with the least ink inwards until all four have that share of black; an empty rectangle when that takes
// more than `reach`.
RECT shrink_to_sides(const BitmapView &page, RECT r, double black, int reach)
{
    const RECT limit{r.left + reach, r.top + reach, r.right - reach, r.bottom - reach};
    const auto ink = [&](const RECT &line) { return double(black_in(page, line)) / double(RectArea(&line)); };
    while (r.left <= limit.left && r.top <= limit.top && r.right >= limit.right && r.bottom >= limit.bottom) {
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

// White shapes on black.
struct WhiteShapes {
    int least, most; // heights of letters in pixels
    std::vector<int> heights = {};
    int64_t letters = 0, other = 0; // areas of their boxes

    static int32_t visit(const RECT *box, int32_t, int32_t, void *user)
    {
        auto &self = *static_cast<WhiteShapes *>(user);
        const int width = box->right - box->left, height = box->bottom - box->top;
        if (height >= self.least && height <= self.most && width <= 2 * height) {
            self.heights.push_back(height);
            self.letters += RectArea(box);
        } else if (height > 2 && width > 2 && height >= self.least / 2) {
            self.other += RectArea(box);
        }
        return 1;
    }
};

bool holds_text(CImage *image, const RECT &box)
{
    WhiteShapes shapes{std::max(5, image->YRes() / 40), image->YRes() / 2};
    check(ImageSegmentation0(image, &box, WhiteShapes::visit, &shapes));
    std::vector<int> &heights = shapes.heights;
    if (heights.size() < LeastLetters || shapes.letters < 4 * shapes.other)
        return false;
    const auto middle = heights.begin() + long(heights.size() / 2);
    std::nth_element(heights.begin(), middle, heights.end());
    const int usual = *middle;
    const auto even = std::count_if(heights.begin(), heights.end(),
                                    [&](int height) { return 2 * height > usual && height < 2 * usual; });
    return 4 * size_t(even) >= 3 * heights.size();
}

RECT grown(const RECT &r, int by, const RECT &limit)
{
    return {std::max(limit.left, r.left - by), std::max(limit.top, r.top - by), std::min(limit.right, r.right + by),
            std::min(limit.bottom, r.bottom + by)};
}

// Upright rules below a box, as those of a table below its head.
bool rules_go_on(const BitmapView &page, const RECT &box)
{
    constexpr int Length = 10 * Edge;
    const int top = box.bottom + 2 * Edge; // a thin white line may part them
    int rules = 0;
    for (int x = box.left, last = -1; x < box.right && top + Length < page.height; ++x)
        if (black_in(page, {x, top, x + 1, top + Length}) == Length) {
            rules += x > last + 1;
            last = x;
        }
    return rules >= 2;
}

} // namespace

std::vector<DarkBox> find_dark_boxes(CImage *image)
{
    std::vector<DarkBox> boxes;
    const LockedPixels page(image);
    Cells cells = find_dark_cells(page, image->YRes());
    for (size_t i = 0; i < cells.dark.size(); ++i) {
        if (!cells.dark[i])
            continue;
        const RECT region = take_region(cells, int(i));
        if (region.right - region.left < 3)
            continue;
        const RECT around = grown({region.left * cells.size, region.top * cells.size, region.right * cells.size,
                                   region.bottom * cells.size},
                                  cells.size, {0, 0, page.width, page.height});
        const RECT outside = shrink_to_sides(page, around, RoundedSide, 3 * cells.size);
        const RECT inside = shrink_to_sides(page, outside, SolidSide, 2 * cells.size);
        if (inside.right - inside.left > image->XRes() / 4 && inside.bottom - inside.top > image->YRes() / 15 &&
            holds_text(image, inside))
            boxes.push_back({inside, grown(outside, Edge, {0, 0, page.width, page.height})});
    }
    return boxes;
}

void turn_dark_boxes(CImage *image, const std::vector<DarkBox> &boxes)
{
    const LockedPixels page(image);
    for (const auto &[inside, outside] : boxes) {
        const bool headsTable = rules_go_on(page, outside);
        check(image->InvertRect(&inside));
        for (const RECT &side : {RECT{outside.left, outside.top, outside.right, inside.top},
                                 RECT{outside.left, inside.bottom, outside.right, outside.bottom},
                                 RECT{outside.left, inside.top, inside.left, inside.bottom},
                                 RECT{inside.right, inside.top, outside.right, inside.bottom}})
            if (side.left < side.right && side.top < side.bottom) {
                check(image->ClearRect(&side));
                if (headsTable)
                    check(image->InvertRect(&side));
            }
    }
}
