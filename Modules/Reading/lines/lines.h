// Text lines of a zone, from its blobs alone.
//
// The networks read each line as it is found here. Readers that find their own get bands of a few lines, which cut through no
// letter and no slanted line. growing_lines.h has the steps in which lines are found: drop capitals, lines that touch, accents and
// other marks. line_shape.h tells where a line runs, and how large its letters are.
#pragma once

#include "lines/ink.h"

namespace reading {

class Shades;

struct TextLine {
    std::vector<uint32_t> blobs;
    Box box;
    std::vector<uint32_t> dropCapital; // a large letter or number at its start, over further lines; not in blobs
};

// ---- blob_kinds.cpp ----
// The height at which half of all letter heights, added up, is reached: dots hardly count.
int typical_height(const Ink &ink);
bool is_thin(const Box &box);

// ---- underlines.cpp ----
// Removes underlines and rules to write on, and answers where they were. Letters that they joined are single again.
std::vector<Box> take_out_rules(Ink &ink);
// A zone may end above the underline of its last line, which is as long: the layout took it for a rule between two texts.
std::vector<Box> underlines_below(const Bitmap &page, const Box &zone, const Ink &ink,
                                  const std::vector<TextLine> &lines);

// ---- broken_letters.cpp ----
// Letters in pieces: needle printers set them as dots, and worn heads, thin scans and coarse ones leave gaps in their strokes.
// Makes one blob of each letter where a text has many of them, or a word hardly others: their upper and lower halves were read as
// two lines.
void join_broken_letters(Ink &ink);

// ---- lines.cpp ----
// Lines from top to bottom. Ruling lines and frames are in none. Blobs that reach over two lines are cut in two.
// `inCells`: of a column of a table, where little may stand below a word for a long way.
std::vector<TextLine> find_lines(Ink &ink, bool inCells = false);

// Bands of consecutive lines, each a range [first, last) of lines.
struct Band {
    size_t first, last;
};

std::vector<Band> cut_bands(const std::vector<TextLine> &lines, int linesPerBand);

// ---- sorted_lines.cpp ----
// Lines as they must be when each is read by itself: those that hold two rows are parted, pieces go to the line in whose
// gaps they stand, and single strokes go.
void sort_out(Ink &ink, std::vector<TextLine> &lines);

// ---- print_sizes.cpp ----
// Large figures and small words on one line: "1976  24M subscribers  64%", or a total beside its label. A line is read at the
// height of its letters. Where words of another size stand far beside them, each is read at its own.
//
// The pieces of a line from left to right; the line itself when its print has one size.
std::vector<TextLine> pieces_of_one_size(const Ink &ink, const TextLine &line);

// ---- stops.cpp ----
// Full stops of thin type, of coarse scans and beside a title are no larger than specks, and in no line yet.
void find_small_stops(const Ink &ink, std::vector<TextLine> &lines);

// ---- faint.cpp ----
// What is too thin for the black-and-white page is found in its shades of grey. Dashes are added to the ink and to their lines.
// The rules are those that were taken out of the ink.
void find_faint_dashes(const Shades &shades, const std::vector<Box> &rules, Ink &ink, std::vector<TextLine> &lines);
// The same for full stops between letters, and for colons.
void find_faint_dots(const Shades &shades, const std::vector<Box> &rules, Ink &ink, std::vector<TextLine> &lines);

// ---- faint_tails.cpp ----
// Of the tails of commas a few specks are left where a page has no shades. Gives them to the lines of their commas. The models may
// overlook them there: read_faint_tails() does not.
void find_faint_tails(const Ink &ink, std::vector<TextLine> &lines);

} // namespace reading
