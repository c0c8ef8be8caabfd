// What text stands on: bars, panels, and shaded rows of tables.

#include <algorithm>
#include <iterator>
#include <utility>

#include "atm.h"
#include "lines/lines.h"
#include "rects.h"
#include "rules.h"

// Not every file tells whether the text is white.
Panel panel_of(const RECT &place, const std::vector<int> &fields)
{
    constexpr int DARK = 110; // grey
    constexpr size_t COLOR = 4, LIGHT_PRINT = 5;
    const int color = fields[COLOR] & 0xFFFFFF, grey = ((color >> 16) + 2 * (color >> 8 & 255) + (color & 255)) / 4;
    return {place, color, grey < DARK || (fields.size() > LIGHT_PRINT && fields[LIGHT_PRINT])};
}

namespace {

bool stands_on(const TextLine &line, const Panel &shade)
{
    const POINT middle{(line.left + line.right) / 2, line.baseline - line.height / 2};
    return Contains(shade.rect, {middle.x, middle.y, middle.x, middle.y});
}

void write_on(const Panel &shade, TextLine &line)
{
    constexpr int WHITE = 15;
    if (!shade.white || !stands_on(line, shade))
        return;
    for (TextRun &run : line.runs) {
        run.style.color = WHITE;
        run.style.ground = shade.color;
    }
}

// What stands above, on and below the shade, as blocks of their own: they can move together then.
std::vector<TextBlock> parted_at(const Panel &shade, const TextBlock &block)
{
    std::vector<TextBlock> parts;
    bool on = false;
    for (const TextParagraph &paragraph : block.paragraphs) {
        if (paragraph.lines.empty() && !parts.empty())
            parts.back().paragraphs.push_back(paragraph); // nothing but marks
        TextParagraph empty = paragraph;
        empty.lines.clear();
        bool isNew = true;
        for (const TextLine &line : paragraph.lines) {
            if (parts.empty() || stands_on(line, shade) != on) {
                on = stands_on(line, shade);
                TextBlock &part = parts.emplace_back();
                part.rect = on ? Intersect(block.rect, shade.rect) : block.rect;
                part.zone = block.zone;
                isNew = true;
            }
            if (std::exchange(isNew, false))
                parts.back().paragraphs.push_back(empty);
            parts.back().paragraphs.back().lines.push_back(line);
        }
    }
    for (size_t i = 0; i + 1 < parts.size(); ++i) { // each second one stands on the shade
        const bool isAbove = stands_on(parts[i + 1].paragraphs.front().lines.front(), shade);
        (isAbove ? parts[i].rect.bottom : parts[i + 1].rect.top) = isAbove ? shade.rect.top : shade.rect.bottom;
    }
    return parts;
}

void part_texts_at(const Panel &shade, std::vector<TextBlock> &blocks)
{
    for (size_t i = 0; i < blocks.size(); ++i) {
        if (!blocks[i].rows.empty() || blocks[i].picture || !Overlap(blocks[i].rect, shade.rect))
            continue;
        std::vector<TextBlock> parts = parted_at(shade, blocks[i]);
        const auto isEmpty = [](const TextBlock &part) { return Empty(part.rect); };
        if (parts.size() < 2 || std::any_of(parts.begin(), parts.end(), isEmpty))
            continue;
        blocks[i] = std::move(parts.front());
        blocks.insert(blocks.begin() + std::ptrdiff_t(i) + 1, std::make_move_iterator(parts.begin() + 1),
                      std::make_move_iterator(parts.end()));
        i += parts.size() - 1;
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
        part_texts_at(shade, page.blocks);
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
