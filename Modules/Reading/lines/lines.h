// Text lines of a zone, from its blobs alone.
//
// The engine beneath finds its own lines; these serve to cut a zone into bands that can be read side by
// side, without cutting through a letter or a slanted line.
#pragma once

#include "lines/ink.h"

namespace reading {

struct TextLine {
    std::vector<uint32_t> blobs;
    Box box;
    std::vector<uint32_t> dropCapital; // a large letter or number at its start, over further lines; not in blobs
};

// The height at which half of all letter heights, added up, is reached: dots hardly count.
int typical_height(const Ink &ink);

// Removes underlines and rules to write on, and answers where they were. Letters that they joined are single again.
std::vector<Box> take_out_rules(Ink &ink);

// Lines from top to bottom. Ruling lines and frames are in none. Blobs that reach over two lines are cut in two.
// `inCells`: of a column of a table, where little may stand below a word for a long way.
std::vector<TextLine> find_lines(Ink &ink, bool inCells = false);

// Bands of consecutive lines, each a range [first, last) of lines.
struct Band {
    size_t first, last;
};

std::vector<Band> cut_bands(const std::vector<TextLine> &lines, int linesPerBand);

} // namespace reading
