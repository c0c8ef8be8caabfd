#include "DECOMP/ink/print_on_tones.h"

#include <algorithm>
#include <numeric>

#include "DECOMP/ink/ink.h"
#include "DECOMP/page/page.h"
#include "IMG/marks.h"
#include "ImgProc/black_white/line_levels.h"
#include "ImgProc/black_white/print_lines.h"
#include "img.h"
#include "joined_cells.h"

namespace decomp {

namespace {

constexpr int LETTERS_IN_LINE = 16; // the specks of a photograph make shorter lines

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
bool is_ground_of_print(const ShadeCells &shades, const RECT &area)
{
    std::vector<int> levels;
    each_cell(area, [&](int x, int y) { levels.push_back(shades.level(x, y)); });
    std::sort(levels.begin(), levels.end());
    return has_one_shade(levels) || shows_through(levels);
}

// Share of a line's pixels that have one level, piece by piece: of a ground that runs from light to dark a short piece is even,
// too. With a spot of several pixels the dots of a tint come to one level.
double share_of_ground(const ShadedPage &source, const RECT &line, int spot)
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
bool stands_on_even_ground(const ShadedPage &source, const RECT &line)
{
    constexpr int SMALL = 12; // pixels: in coarse scans the edges of small letters meet
    constexpr int SPOTS_PER_INCH = 60;
    constexpr double ENOUGH = 0.42, ENOUGH_SPOTS = 0.4;
    return Height(line) / source.scale < SMALL + 1 || share_of_ground(source, line, 1) >= ENOUGH ||
           share_of_ground(source, line, std::max(2, source.page->YRes() / SPOTS_PER_INCH)) >= ENOUGH_SPOTS;
}

bool is_full_of_lines(const PrintLines &print, const RECT &area, int inLines = 8) // tenths of the letters
{
    constexpr int ROWS_WITH_PRINT = 4; // a quarter of the area's
    return 10 * print.inLines >= inLines * print.letters && ROWS_WITH_PRINT * print.rows >= Height(area);
}

// Black and white photographs fall into rows of blots, too, but never more than two thirds of them stand in lines. Long lines
// of the size of common letters are a caption.
bool is_print_among_dots(const Context &c, const PrintLines &print, const RECT &area)
{
    constexpr int COMMON_LETTERS = 13; // a thirteenth of an inch
    constexpr int LABELS = 7;          // tenths: two letters alone make no line
    if (is_full_of_lines(print, area, LABELS))
        return true;
    return std::any_of(print.lines.begin(), print.lines.end(), [&](const PrintLines::Line &line) {
        return line.letters >= LETTERS_IN_LINE && Height(line.rect) >= c.yres / COMMON_LETTERS;
    });
}

// A sheet that was photographed on a desk, also where somebody's shadow lies on it, has lines below each other. What looks like
// letters on the desk has not.
bool holds_text_of_sheet(const Context &c, const PrintLines &print)
{
    constexpr int LETTERS = 40, LINES = 3;
    const std::vector<PrintLines::Text> texts = print.texts();
    return std::any_of(texts.begin(), texts.end(), [&](const PrintLines::Text &text) {
        return text.letters >= LETTERS && Height(text.rect) >= LINES * text.height && IsPrint(c, text.rect);
    });
}

} // namespace

// The specks of a photograph make short lines at most: of forty not one had more than thirteen. White titles on it, which
// are black by now, do not count. Sheets in shadow, whose ground is uneven, are full of lines.
bool HoldsPrint(const Context &c, const ShadedPage &source, const RECT &area, const ShadeCells &shades,
                const RECT &cells)
{
    constexpr int FEW_MARKS = 6, MARKS_OF_TEXT = 60;
    // Short lines, as a receipt has: 26 photographs had 12 such marks at most, in 2 lines.
    constexpr int SEVERAL_MARKS = 24, SEVERAL_LINES = 4;
    constexpr int SPECK = 40; // a fortieth of an inch
    std::vector<RECT> titles = TurnedAreas(c);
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
    if (print.inLines >= MARKS_OF_TEXT && is_full_of_lines(print, area))
        return true;
    const bool isGround = is_ground_of_print(shades, cells);
    int inLines = 0, onGround = 0, linesOnGround = 0;
    for (const auto &[line, letters] : print.lines) {
        if (!isGround && !stands_on_even_ground(source, line))
            continue;
        onGround += letters;
        ++linesOnGround;
        if (letters >= LETTERS_IN_LINE || 2 * print.inLines > print.letters)
            inLines += letters;
        if (letters >= LETTERS_IN_LINE || (inLines >= FEW_MARKS && 2 * inLines > print.inLines) ||
            (onGround >= SEVERAL_MARKS && linesOnGround >= SEVERAL_LINES))
            return true;
    }
    const bool isMostlyPrint = 3 * print.inLines > 2 * print.letters; // as on a creased sheet
    return (isMostlyPrint || IsAsLargeAsPage(c, area)) && holds_text_of_sheet(c, print);
}

// The photograph begins below such a line, or ends above. Lines that run around a round or slanted one end in a corner of its
// rectangle, and cut nothing off.
RECT WithoutCutLines(const Context &c, const ShadedPage &source, const RECT &found)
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

} // namespace decomp
