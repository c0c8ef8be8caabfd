// The text of a page as tables are looked for in it: letters make words, words make blocks.
//
// A TextPage lives for one search. analyse_page() fills it; the steps below relate and merge its blocks until columns of
// a table are one block each and running text is none at all. table_builder.cpp goes on from there.
//
// Words and blocks are addressed by index, -1 is none. `order` lists the blocks from the top; merged blocks leave it.
// Boxes are in pixels of the page. A block's unit is the size of its characters; all tolerances grow with it.
#pragma once

#include <algorithm>
#include <vector>

#include "measures.h"
#include "rects.h"

class CImage;

namespace letters {

struct Word {
    RECT rect;
    int line = 0; // of its zone; later of its block
    int firstLetter = 0, letterCount = 0;
    int previous = -1, next = -1;  // on the line, and not behind a vertical rule
    std::vector<int> above, below; // on the neighbouring lines
    int block = -1;
    int alphabetic = 0, separators = 0; // letters of the alphabet; points and commas

    bool numeric() const { return alphabetic <= letterCount / 4; }
};

enum Alignment : uint8_t { ALIGNED_LEFT = 1, ALIGNED_RIGHT = 2, ALIGNED_AT_POINT = 4, ALIGNED_CENTRE = 8 };

struct TextBlock {
    RECT rect;
    std::vector<int> words;
    bool candidate = true; // else an obstacle that no table may cross
    int unit = 0;

    int lines = 0, wordCount = 0, capitalLines = 0, letterCount = 0, alphabetic = 0, separators = 0;
    int gapSum = 0, gapCount = 0; // between the words of a line

    uint8_t alignment = 0;
    uint8_t alignedBelow = 0;                       // what it has in common with the only block below
    int leftEdge = -1, rightEdge = -1, centre = -1; // centre or decimal point

    int left = -1, right = -1; // nearest blocks on the same height
    std::vector<int> above, below;
    int mergeLeft = -1, mergeRight = -1; // to be joined
    int columnUp = -1, columnDown = -1;
    bool merged = false;

    bool isText() const { return alphabetic > letterCount / 4; }
    bool numeric() const { return !isText(); }
};

// A ruling line: where it lies across its direction, and from where to where it reaches.
struct Rule {
    int low, high, start, end;

    int middle() const { return (low + high + 1) / 2; }
    int length() const { return end - start; }
    int overlap(int from, int to) const { return std::min(end, to) - std::max(start, from); }
};

struct Rules {
    std::vector<Rule> horizontal, vertical; // by position

    Rules(const tagZOVLINE *horizontal, int horizontalCount, const tagZOVLINE *vertical, int verticalCount);
};

struct TextPage {
    SIZE size, resolution;
    const LETTER *letters;
    int letterCount;
    Rules rules;
    bool oneZone; // a zone is to become a table, whatever it holds

    std::vector<Word> words;
    std::vector<TextBlock> blocks;
    std::vector<int> order;
    int textLeft = 0, textRight = 0;

    TextBlock &block(int i) { return blocks[size_t(i)]; }
    const TextBlock &block(int i) const { return blocks[size_t(i)]; }
    const Word &word(int i) const { return words[size_t(i)]; }
    const LETTER &first_letter(const Word &w) const { return letters[w.firstLetter]; }
    const LETTER &last_letter(const Word &w) const { return letters[w.firstLetter + w.letterCount - 1]; }
};

// ---- words: page_words.cpp ----
void build_words(TextPage &);
void measure_text_width(TextPage &);
void link_lines(TextPage &);
void drop_strokes(TextPage &);

// ---- blocks: text_blocks.cpp ----
bool is_currency(uint16_t code);
bool is_sign(uint16_t code);
bool is_separator(uint16_t code);
void build_blocks(TextPage &);
void add_obstacles(TextPage &, const CImage &);
void measure_blocks(TextPage &);

// ---- neighbours: block_neighbours.cpp ----
void find_stacked(TextPage &);      // above and below
void find_side_by_side(TextPage &); // left and right

// ---- pieces that belong together: block_merging.cpp ----
void pair_siblings(TextPage &);
void link_by_gap(TextPage &);
void link_number_groups(TextPage &);
void merge_linked(TextPage &, bool align = false);
void merge_overlapping(TextPage &);
void link_same_width(TextPage &);
void merge_columns(TextPage &);

// ---- alignment: alignment.cpp, aligned_columns.cpp ----
void measure_alignment(TextPage &, TextBlock &);
void measure_alignment(TextPage &);
void link_aligned(TextPage &); // blocks of one column
void drop_running_text(TextPage &);

// text_page.cpp: all of them in turn. False when there is no text block.
bool analyse_page(TextPage &, const CImage &);

} // namespace letters
