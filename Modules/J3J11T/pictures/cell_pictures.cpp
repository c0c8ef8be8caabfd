// Pictures in the cells of tables, as product lists have them.
//
// Result files list them as zones of their own. In a document each stands in its cell, above or below the text there. One that
// stands beside text of its cell, or across several cells, keeps its place on the paper.

#include <algorithm>
#include <utility>

#include "atm.h"
#include "pictures_in_text.h"
#include "rects.h"

namespace {

struct PlacedCell {
    std::vector<TextParagraph> *text;
    RECT rect; // pixels
};

std::vector<PlacedCell> cells_of(TextBlock &table, int resolution)
{
    std::vector<PlacedCell> cells;
    int top = table.rect.top;
    for (TableRow &row : table.rows) {
        const int bottom = top + TwipsToPixels(row.height, resolution);
        int left = table.rect.left;
        for (size_t i = 0; i < std::min(row.cells.size(), row.widths.size()); ++i) {
            const int right = left + TwipsToPixels(row.widths[i], resolution);
            cells.push_back({&row.cells[i], {left, top, right, bottom}});
            left = right;
        }
        top = bottom;
    }
    return cells;
}

bool is_mostly_in(const RECT &picture, const RECT &place)
{
    constexpr int MOST = 80; // per cent: scans are askew
    return 100 * Area(Intersect(picture, place)) > MOST * Area(picture);
}

// On paper, twips.
RECT place_of(const TextParagraph &paragraph)
{
    const TextPlace &place = paragraph.place;
    const int height = paragraph.picture ? place.step : 20 * paragraph.size();
    return {place.left, place.baseline - height, place.right, place.lastBaseline};
}

// False when text or another picture stands beside it.
bool put_in(const PlacedCell &cell, TextBlock &picture, int resolution)
{
    const auto twips = [resolution](int pixels) { return PixelsToTwips(pixels, resolution); };
    const RECT rect{twips(picture.rect.left), twips(picture.rect.top), twips(picture.rect.right),
                    twips(picture.rect.bottom)};
    size_t at = 0;
    int above = twips(cell.rect.top);
    for (const TextParagraph &other : *cell.text) {
        if (!other.picture && !other.place.lines) // only its cell is known
            continue;
        const RECT place = place_of(other);
        const int middle = (place.top + place.bottom) / 2;
        if (middle > rect.top && middle < rect.bottom)
            return false;
        if (middle < rect.top) {
            above = place.bottom;
            ++at;
        }
    }
    TextParagraph paragraph;
    paragraph.picture = std::exchange(picture.picture, nullptr);
    paragraph.leftIndent = std::max(rect.left - twips(cell.rect.left), 0);
    paragraph.spaceBefore = std::max(rect.top - above, 0);
    paragraph.place.left = rect.left;
    paragraph.place.right = rect.right;
    paragraph.place.baseline = paragraph.place.lastBaseline = rect.bottom;
    paragraph.place.step = Height(rect);
    cell.text->insert(cell.text->begin() + std::ptrdiff_t(at), std::move(paragraph));
    picture.rect = {};
    return true;
}

} // namespace

void clear_cells_under_pictures(std::vector<TextBlock> &page)
{
    for (const TextBlock &picture : page) {
        for (TextBlock &table : page) {
            if (!picture.picture)
                continue;
            const auto is_covered = [&](const TextLine &line) {
                const int middle = line.baseline - line.height / 2;
                const bool isOfTable = middle >= table.rect.top && middle < table.rect.bottom; // not of a deleted zone
                return isOfTable && Contains(picture.rect, {line.left, middle, line.right, middle});
            };
            for (TableRow &row : table.rows) {
                for (auto &cell : row.cells) {
                    for (TextParagraph &paragraph : cell)
                        std::erase_if(paragraph.lines, is_covered);
                    std::erase_if(cell, [](const TextParagraph &paragraph) { return paragraph.empty(); });
                }
            }
        }
    }
}

void put_pictures_in_cells(std::vector<TextBlock> &page, int resolution)
{
    for (TextBlock &table : page) {
        if (table.rows.empty())
            continue;
        const std::vector<PlacedCell> cells = cells_of(table, resolution);
        for (TextBlock &picture : page) {
            if (!picture.picture || picture.behind || !is_mostly_in(picture.rect, table.rect))
                continue;
            const auto cell = std::find_if(cells.begin(), cells.end(),
                                           [&](const PlacedCell &c) { return is_mostly_in(picture.rect, c.rect); });
            if (cell == cells.end() || !put_in(*cell, picture, resolution))
                picture.behind = true;
        }
    }
    std::erase_if(
        page, [](const TextBlock &block) { return Empty(block.rect) && !block.picture && block.paragraphs.empty(); });
}
