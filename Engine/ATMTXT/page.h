// A page on its way into the result file: its letters, and what the ordering finds in them.
//
// Sorting (sort_page) puts recognised letters into zone, cell, paragraph and line order and marks the ends of
// each. Laying out (lay_out_page) takes letters in that order and measures what the result file says of
// paragraphs, table columns and zones. Both work on a page of their own, so pages may be ordered at once.
#pragma once

#include <climits>
#include <vector>

#include "img.h"

namespace atm {

// One row of a paragraph; empty lines, which keep table rows aligned, have no letters.
struct Line {
    int firstLetter = -1, lastLetter = -1;
    int cell = 0;
    int maxHeight = 0;
    int size = 0;     // mean letter size in points
    int baseline = 0; // mean
    int left = 0, right = 0;
    int firstWord = 0;    // its width
    int minGap = INT_MAX; // the smallest distance between words, plus 2
    int tabKind = 4;      // 0 left, 1 right, 2 centred, 3 decimal, 4 none
    int tabPosition = 0;
    int rowLine = 0;    // its number within the table row
    int formerCell = 0; // of its zone, where the letters were sorted before

    bool empty() const { return firstLetter < 0; }
};

struct Paragraph {
    int firstLine = -1, lastLine = -1;
    int cell = 0, zone = 0;
    int lineHeight = 0, spaceBefore = 0;
    int lineSpacing = 0; // class 0 to 3
    int alignment = 0;   // 0 left, 1 right, 2 centred, 3 justified
    int leftIndent = 0, rightIndent = 0, firstIndent = 0;
    bool serif = false, proportional = false;
};

struct Cell {
    RECT rect{};
    int zone = 0;
    int firstParagraph = -1, lastParagraph = -1;
    int rules = 0; // the lines around it, a sum of ATM_RULE
};

struct Zone {
    RECT rect{};
    RECT adjusted{}; // fitted to the text and widened into the space around it
    int seq = 0;
    char type = ZONE_TEXT;
    int firstCell = 0, lastCell = -1;

    bool table() const { return type == ZONE_TABLE; }
    bool graphic() const { return is_picture(type); }
};

// A bar or panel of another colour than the paper, with text on it.
struct Shade {
    RECT rect{};
    uint32_t color = 0;      // 0xRRGGBB
    bool lightPrint = false; // its letters are lighter than it
};

struct Page {
    std::vector<Zone> zones;
    std::vector<Cell> cells;
    std::vector<Line> lines;
    std::vector<Paragraph> paragraphs;
    std::vector<RECT> rules; // the ruling lines
    std::vector<Shade> shades;
    std::vector<RECT> drawings; // among the text
    std::vector<RECT> textsOnDrawings;
    std::vector<RECT> stamps; // over the text
    LETTER *letters = nullptr;
    int letterCount = 0;
    bool isInOrder = false; // the text, from an earlier sort
    int resolution = 300;
    SIZE size{};

    // Adds a zone; a table zone has a cell for each rectangle, any other zone one cell.
    void add_zone(const Zone &zone, const std::vector<RECT> &tableCells);

    RECT box_of(const Line &line) const; // around its letters

    // Pixels. Capitals of 100 points are an inch high.
    int capital_height(int sizeInPoints) const { return sizeInPoints * resolution / 100; }
};

inline RECT box_of(const LETTER &letter)
{
    return {letter.left, letter.top, letter.left + letter.width, letter.top + letter.height};
}

// From the letter before it on a line.
inline int white_before(const Page &page, int letter)
{
    return page.letters[letter].left - box_of(page.letters[letter - 1]).right;
}

inline int row_line_of(const LETTER &letter)
{
    return int(letter.origin >> LETTER_ORIGIN_ROW_SHIFT) & LETTER_ORIGIN_ROW_MASK;
}

// Collects a line letter by letter.
class LineBuilder {
public:
    LineBuilder(const Page &page) : page_(page) {}

    bool open() const { return line_.firstLetter >= 0; }
    void start(int letter, int cell);
    void add(int letter);
    Line close(); // the next letter starts a new line

private:
    const Page &page_;
    Line line_;
    int letters_ = 0, sizes_ = 0;
    int64_t baselines_ = 0;
};

// Whether two lines of a text, one below the other, are rows of a table, which never run on into each other.
bool are_rows(const Page &page, const Line &above, const Line &below);

// The order of the letters, with all marks set.
std::vector<LETTER> sort_page(Page &page);

void lay_out_page(Page &page);
void find_table_tabs(Page &page);
void adjust_text_zones(Page &page);
RECT page_rectangle(const Page &page); // pixels

// Integer statistics of a list; the variance of an empty list is INT_MAX.
int mean(const std::vector<int> &values);
int variance(const std::vector<int> &values);

} // namespace atm
