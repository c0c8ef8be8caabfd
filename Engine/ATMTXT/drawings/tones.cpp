#include "ATMTXT/drawings/tones.h"

#include <algorithm>

#include "rects.h"

namespace atm {

namespace {

// Coloured letters have thinner strokes than slices and bars.
bool is_thick(Cells &tones, const RECT &stroke, int side)
{
    const auto is_square = [&](int x, int y) {
        for (int i = 0; i < side * side; ++i) {
            if (tones.at(x + i % side, y + i / side) == Ink::NONE)
                return false;
        }
        return true;
    };
    bool isThick = false;
    each_cell({stroke.left, stroke.top, stroke.right - side + 1, stroke.bottom - side + 1},
              [&](int x, int y) { isThick = isThick || is_square(x, y); });
    return isThick;
}

} // namespace

void add_tones(Cells &cells, const WantedInk &wanted, const DrawnPictures &pictures, const std::vector<Shade> &panels,
               int inch)
{
    constexpr int THINNEST_SHARE = 8, NEAR_SHARE = 8; // of an inch
    constexpr int MOST_PAPER = 20;                    // of the page
    if (!pictures.have_tones())
        return;
    const RECT all = cells.all();
    Cells tones = cells;
    std::vector<RECT> columns, rows;
    for (int x = 0; x < all.right; ++x)
        columns.push_back(cells.on_page({x, 0, x + 1, 1}));
    for (int y = 0; y < all.bottom; ++y)
        rows.push_back(cells.on_page({0, y, 1, y + 1}));
    each_cell(all, [&](int x, int y) {
        const RECT &column = columns[size_t(x)], &row = rows[size_t(y)];
        const bool isToned = pictures.is_toned({column.left, row.top, column.right, row.bottom});
        tones.at(x, y) = isToned ? Ink::FREE : Ink::NONE;
    });
    Cells left = tones;
    std::vector<Stroke> strokes = take_strokes(left, all);
    int64_t ofPaper = 0; // shadows and patterns reach the edge of the sheet
    std::erase_if(strokes, [&](const Stroke &stroke) {
        const bool isPaper = !Contains(Widened(all, -2), stroke.rect);
        ofPaper += isPaper ? stroke.free : 0;
        const RECT place = cells.on_page(stroke.rect);
        const bool isPanel = std::any_of(panels.begin(), panels.end(), [&](const Shade &panel) {
            return 3 * Area(Intersect(panel.rect, place)) > 2 * Area(place);
        });
        return isPaper || isPanel || !wanted.holds(stroke.rect) ||
               !cells.has_ink(Widened(stroke.rect, inch / NEAR_SHARE)) || // shows through the sheet
               !is_thick(tones, stroke.rect, (inch + THINNEST_SHARE - 1) / THINNEST_SHARE);
    });
    if (MOST_PAPER * ofPaper > Area(all))
        return;
    for (const Stroke &stroke : strokes) {
        each_cell(stroke.rect, [&](int x, int y) {
            if (tones.at(x, y) == Ink::FREE && cells.at(x, y) == Ink::NONE)
                cells.at(x, y) = Ink::FREE;
        });
    }
}

} // namespace atm
