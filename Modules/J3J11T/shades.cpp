// What text stands on: bars, panels, and shaded rows of tables.

#include "atm.h"
#include "lines.h"
#include "rects.h"

// Older files don't tell whether the text is white.
Panel panel_of(const RECT &place, const std::vector<int> &fields)
{
    constexpr int DARK = 110; // grey
    constexpr size_t COLOR = 4, LIGHT_PRINT = 5;
    const int color = fields[COLOR] & 0xFFFFFF, grey = ((color >> 16) + 2 * (color >> 8 & 255) + (color & 255)) / 4;
    return {place, color, grey < DARK || (fields.size() > LIGHT_PRINT && fields[LIGHT_PRINT])};
}

namespace {

void write_on(const Panel &shade, TextLine &line)
{
    constexpr int WHITE = 15;
    const POINT middle{(line.left + line.right) / 2, line.baseline - line.height / 2};
    if (!shade.white || !Contains(shade.rect, {middle.x, middle.y, middle.x, middle.y}))
        return;
    for (TextRun &run : line.runs) {
        run.style.color = WHITE;
        run.style.ground = shade.color;
    }
}

// Cells of which it covers most.
void shade_cells(TextBlock &table, const Panel &shade, int resolution)
{
    int top = table.rect.top;
    for (TableRow &row : table.rows) {
        const int bottom = top + TwipsToPixels(row.height, resolution);
        row.shades.resize(row.cells.size(), NO_SHADE);
        int left = table.rect.left;
        for (size_t i = 0; i < std::min(row.cells.size(), row.widths.size()); ++i) {
            const int right = left + TwipsToPixels(row.widths[i], resolution);
            const RECT cell{left, top, right, bottom};
            if (2 * Area(Intersect(cell, shade.rect)) > Area(cell))
                row.shades[i] = shade.color;
            left = right;
        }
        top = bottom;
    }
}

} // namespace

void put_shades_behind(TextPage &page, const std::vector<Panel> &shades)
{
    for (const Panel &shade : shades) {
        Panel &panel = page.panels.emplace_back(shade);
        for (TextBlock &block : page.blocks) {
            for (TextLine *line : lines_of(block))
                write_on(shade, *line);
            if (block.rows.empty() || !Overlap(block.rect, shade.rect) || Contains(shade.rect, block.rect))
                continue;
            shade_cells(block, shade, page.resolution);
            panel.inTable = true;
        }
    }
}
