// Lines that end with a year, a place or a page number at one edge.
#include <algorithm>

#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

constexpr int SAME_EDGE = 25; // a twenty-fifth of an inch

} // namespace

std::vector<RECT> LinesWithNotes(const Context &c, int edge)
{
    constexpr int FAR = 2;           // times what is white between two fields
    constexpr int WIDEST_NOTES = 20; // tenths of an inch: a place and a date
    const std::vector<bool> ends(size_t(c.words.count()));
    std::vector<RECT> lines;
    for (const PageWord &word : c.words)
        if (word.behind >= 0 && c.words[word.behind].rect.left - word.rect.right >= FAR * c.words.wide())
            if (const RECT notes = c.words.line_behind(word.behind, ends).rect;
                Near(notes.right, edge, c.xres / SAME_EDGE) && 10 * Width(notes) <= WIDEST_NOTES * c.xres)
                lines.push_back(Bounds(word.rect, notes));
    return lines;
}

bool AreRightNotes(const Context &c, const Column &entries, const Column &notes)
{
    constexpr int FEWEST = 2; // elsewhere
    const int edge = notes.rect.right;
    if (100 * Width(notes.rect) > WIDEST_NOTE * c.xres || notes.count() >= entries.count() ||
        LevelLines(notes.lines, entries.lines) < 100 ||
        !std::all_of(notes.lines.begin(), notes.lines.end(),
                     [&](const RECT &line) { return Near(line.right, edge, c.xres / SAME_EDGE); }))
        return false;
    const RECT both = Hull(entries.rect, notes.rect);
    const std::vector<RECT> lines = LinesWithNotes(c, edge);
    return std::count_if(lines.begin(), lines.end(), [&](const RECT &r) { return !OverlapDown(r, both); }) >= FEWEST;
}

} // namespace decomp
