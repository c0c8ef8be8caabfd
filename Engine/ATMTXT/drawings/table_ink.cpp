#include "ATMTXT/drawings/table_ink.h"

#include <algorithm>
#include <span>

#include "ATMTXT/drawings/bars.h"
#include "ATMTXT/drawings/labels.h"
#include "chr.h"
#include "rects.h"

namespace atm {

namespace {

std::span<const Cell> cells_of(const Zone &table, const Page &page)
{
    return {page.cells.data() + table.firstCell, size_t(table.lastCell - table.firstCell) + 1};
}

// Fewer words than a table has, or a form.
bool has_few_words(const Zone &table, const Page &page)
{
    constexpr int MOST_SHARE = 25; // of the area that letters cover
    int64_t area = 0;
    for (int i = 0; i < page.letterCount; ++i) {
        const RECT box = box_of(page.letters[i]);
        area += Overlap(box, table.rect) ? Area(box) : 0;
    }
    return MOST_SHARE * area < Area(table.rect);
}

// The net of a chart has its numbers around it. What lies in it may have been read as a few letters.
bool is_net_of_chart(const std::span<const Cell> cells, const Page &page)
{
    constexpr int FEWEST = 4; // letters for each cell
    int letters = 0;
    for (int i = 0; i < page.letterCount; ++i) {
        const LETTER &letter = page.letters[i];
        const int x = letter.left + letter.width / 2, y = letter.top + letter.height / 2;
        letters += ChrIsAlNum(letter.code) && !is_unsure(letter) &&
                   std::any_of(cells.begin(), cells.end(), [&](const Cell &cell) {
                       return Contains(cell.rect, {x, y, x, y});
                   });
    }
    return FEWEST * letters < int(cells.size());
}

// The marks of a chart: small, and nothing else stands between its lines.
bool holds_only_marks(const Zone &table, const Page &page)
{
    constexpr int FEWEST = 3, MOST_OTHERS = 10; // per cent
    const int usualHeight = usual_height(page);
    int marks = 0, others = 0;
    for (int i = 0; i < page.letterCount; ++i) {
        const RECT box = box_of(page.letters[i]);
        if (!Overlap(box, table.rect))
            continue;
        ++(3 * std::max(Width(box), Height(box)) <= 2 * usualHeight ? marks : others);
    }
    return marks >= FEWEST && 100 * others <= MOST_OTHERS * marks;
}

// A curve that ends at a ruling line, as the doors of a plan do.
bool is_door(const Stroke &stroke, const std::vector<RECT> &rules, int inch)
{
    constexpr int SMALLEST_SHARE = 8; // of an inch
    return SMALLEST_SHARE * std::min(Width(stroke.rect), Height(stroke.rect)) >= inch &&
           2 * stroke.free < Area(stroke.rect) &&
           std::any_of(rules.begin(), rules.end(), [&](const RECT &r) { return Overlap(Widened(stroke.rect, 1), r); });
}

// The walls of a plan end at its doors. The lines of a table end at each other, and are thinner.
bool has_walls(const Zone &table, const Page &page)
{
    constexpr int THINNEST_SHARE = 30, THICKEST_SHARE = 8; // of an inch; blackened words are thicker
    constexpr int FEWEST = 4;
    int ends = 0;
    for (const RECT &wall : page.rules) {
        const int thickness = std::min(Width(wall), Height(wall));
        if (!Overlap(wall, table.rect) || THINNEST_SHARE * thickness < page.resolution ||
            THICKEST_SHARE * thickness > page.resolution)
            continue;
        RECT first = wall, last = wall;
        if (Width(wall) > Height(wall)) {
            first.right = wall.left + thickness;
            last.left = wall.right - thickness;
        } else {
            first.bottom = wall.top + thickness;
            last.top = wall.bottom - thickness;
        }
        for (const RECT &end : {first, last})
            ends += std::none_of(page.rules.begin(), page.rules.end(), [&](const RECT &other) {
                return !SameRect(other, wall) && Overlap(Widened(end, thickness), other);
            });
    }
    return ends >= FEWEST;
}

// A box with its tick, or a line that words stand on: they were read. Pictures and stamps are larger.
bool is_around_letters(const RECT &place, const Page &page)
{
    constexpr int HIGHEST = 8; // letters
    return std::min(Width(place), Height(place)) <= HIGHEST * usual_height(page) &&
           std::any_of(page.letters, page.letters + page.letterCount, [&](const LETTER &letter) {
               const RECT box = box_of(letter);
               return !Empty(box) && Contains(place, box) && ChrIsAlNum(letter.code) && !is_unsure(letter);
           });
}

} // namespace

TableInk ink_of_table(const Zone &table, const Page &page, Cells cells, int inch)
{
    constexpr int THINNEST_SHARE = 10, SHORTEST_SHARE = 6; // of an inch
    constexpr int FEWEST_ACROSS = 3;                       // bars of a plan of work, which end anywhere
    constexpr int STAMP = 3;                               // part of the table's width: it lies over any cells
    const std::span<const Cell> own = cells_of(table, page);
    const bool fewWords = has_few_words(table, page);
    TableInk ink;
    ink.isDrawing = holds_only_marks(table, page) || has_walls(table, page);
    int across = 0; // bars
    std::vector<RECT> rules;
    for (const RECT &rule : page.rules) {
        rules.push_back(cells.of_page(rule));
        cells.mark(Widened(rule, page.resolution / 100), Ink::NONE);
    }
    for (const Stroke &stroke : with_joined_bars(take_strokes(cells, cells.of_page(table.rect)), inch)) {
        const int thickness = std::min(Width(stroke.rect), Height(stroke.rect)),
                  length = std::max(Width(stroke.rect), Height(stroke.rect));
        const RECT place = cells.on_page(stroke.rect);
        if (THINNEST_SHARE * thickness < inch || SHORTEST_SHARE * length < inch || is_around_letters(place, page))
            continue;
        const auto cell = std::find_if(own.begin(), own.end(), [&](const Cell &c) {
            return 5 * Area(Intersect(c.rect, place)) > 4 * Area(place);
        });
        const bool isShade = 10 * stroke.free > 9 * Area(stroke.rect);
        ink.isDrawing |= fewWords && is_door(stroke, rules, inch);
        const bool isAcross = cell == own.end();
        const bool isDrawn =
            isAcross ? 2 * thickness > inch && !isShade : !isShade || 10 * Area(place) < 9 * Area(cell->rect);
        across += isAcross && isShade;
        if (isDrawn && isAcross && STAMP * Width(place) > Width(table.rect))
            ink.isDrawing = true;
        else if (isDrawn)
            ink.inCells.push_back(place);
    }
    ink.isDrawing |= across >= FEWEST_ACROSS || (!ink.inCells.empty() && is_net_of_chart(own, page));
    return ink;
}

} // namespace atm
