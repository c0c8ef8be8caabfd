// A document as its readers and writers know it: pages, text blocks, paragraphs, tables and pictures in reading order.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "zovtypes.h"

constexpr int NO_SHADE = -1;

struct TextStyle {
    bool bold = false, italic = false, underlined = false;
    int size = 10;         // points
    int font = 0;          // of Document::fonts
    int color = 0;         // 1 blue, 2 green and 4 red, with 8 bright; 0 as other text
    int ground = NO_SHADE; // behind letters that nobody could read on white; 0xRRGGBB

    bool operator==(const TextStyle &) const = default;
};

// "#rrggbb"
std::string color_name(int color);
std::string shade_name(int color); // of 0xRRGGBB

// In the text of a run: dots up to the words that stand at the end of the line, as in a table of contents.
constexpr char LEADER = '\x1E';
// A line to write on. The run that begins with it has the place where it ends.
constexpr char BLANK = '\x1F';
// Where a line of the page divided a word. A line of the document may do so, too.
constexpr char DIVISION = '\x1D';

struct TextRun {
    TextStyle style;
    std::string text; // UTF-8
    int place = 0;    // when it stands far behind the run before it: where it begins, twips from the margin
};
constexpr int AT_RIGHT_MARGIN = -1; // a place: where the run ends

// A colour or text that the host wanted around what may be misread. It plays no part in how lines become text.
struct TextMark {
    size_t at = 0; // bytes of text before it
    int color = 0; // of its own text and all that follows
    std::string text;
    int zone = 0; // whose text begins here; else 0
};

// A word that stands far behind the one before it, as a page number does.
struct TextGap {
    size_t at; // bytes of text before it
    int place; // pixels; as in TextRun when the indents are found
    int from;  // where the word before it ends, pixels
};

// A line as it stands on the page; lengths in pixels.
struct TextLine {
    std::vector<TextRun> runs;
    std::vector<TextGap> spaces; // between its words, until the text flows
    std::vector<TextGap> gaps;   // the widest of them
    std::vector<TextMark> marks;
    std::u16string start, end; // its first and last word
    int left = 0, right = 0;
    int baseline = 0, height = 0; // of its letters
    int firstWord = 0;            // its width
    int firstGap = 0;             // between its first two words
    int letters = 0, suspect = 0; // how many, and those of words that may be misread
    uint16_t first = 0, last = 0; // internal codes of its ends
    bool lastApart = false;       // its last word stands far behind the others, as a page number does
    bool divided = false;         // its last word goes on in the next line; the hyphen is not in the text
    bool stopsShort = false;      // far from the end of its column, and not along a picture
    bool hangs = false;           // below the text of an item, to the right of its mark
    bool kept = false;            // the next line stays a line of its own
};

// Where the lines of a paragraph stood on the page, in twips from its edges.
struct TextPlace {
    int lines = 0;  // 0: nobody knows
    int margin = 0; // where the places of its runs are counted from
    int left = 0, right = 0;
    int firstIndent = 0; // of the first line
    int baseline = 0, lastBaseline = 0;
    int linesBehind = 0, endBehind = 0; // when it goes on in the next column: how many, and the last baseline there
    int step = 0;                       // from line to line
    int letterWidth = 100;              // per cent of what the text takes in the document's fonts
};

// A picture file, JPEG or PNG.
struct Picture {
    std::string file; // empty: the picture cannot be had
    bool jpeg = false;
    int width = 0, height = 0;           // pixels
    int widthTwips = 0, heightTwips = 0; // on paper
};

enum { LEFT, RIGHT, CENTRE, JUSTIFIED }; // of paragraphs, tables and pictures

struct TextParagraph {
    int alignment = LEFT;
    bool apart = false;          // the page leaves space above it
    int leftIndent = 0;          // twips
    int firstIndent = 0;         // of its first line, further in than the others; twips
    bool item = false;           // of a list: its first word stands before the text
    int spaceBefore = -1;        // twips; -1: what `apart` tells
    int lineSpacing = 1;         // 2 for one and a half, 3 for double; less is single
    int margin = 0, room = 0;    // how far its lines could go to the left and right, pixels
    std::vector<TextLine> lines; // until the text flows
    std::vector<TextRun> runs;   // then: its words, with a line feed where a line is kept
    std::vector<TextMark> marks; // until they are part of the runs
    TextPlace place;             // of its lines, when it has runs
    std::function<Picture()>
        picture{}; // in a cell of a table: stands there instead of text, `leftIndent` inside the cell

    bool empty() const { return lines.empty() && runs.empty() && marks.empty(); }
    std::string text() const; // with a few dots for a leader
    bool has_leader() const;
    int size() const;    // of most of its text
    int largest() const; // size
};

struct TableRow {
    std::vector<std::vector<TextParagraph>> cells;
    std::vector<int> widths;   // of the cells, twips
    std::vector<int> rules;    // the lines around each cell: sums of ATM_RULE; empty: nobody knows
    std::vector<int> shades{}; // behind each cell, 0xRRGGBB or NO_SHADE; empty: none
    int height = 0;            // twips, 0 unknown
};

// One zone of the page: text, a table when it has rows, or a picture.
struct TextBlock {
    RECT rect{};  // pixels
    int zone = 0; // its number on the page, from 1; several blocks may be parts of one. 0: drawn between or around them
    std::vector<TextParagraph> paragraphs;
    std::vector<TableRow> rows;
    int text = 0, column = 0;         // of a text that runs through columns: its number on the page, and which column
    bool continues = false;           // its first paragraph belongs to an earlier block and was joined there
    std::function<Picture()> picture; // made when it is written, so that one at a time is in memory
    bool behind = false;              // text stands on the picture, which keeps its place
    int alignment = 0;                // of the picture or table
    bool rule = false;                // nothing but a ruling line, as thick as it is high

    int size() const; // of most of its text
};

// A bar or panel behind text.
struct Panel {
    RECT rect{};          // pixels
    int color = 0;        // 0xRRGGBB
    bool white = false;   // its text is
    bool inTable = false; // its cells have the colour
};

// Whether text leaves them to go on in others, or stands where it stood on the page.
enum class Blocks { FLOW, IN_PLACE };

struct TextPage {
    std::vector<TextBlock> blocks;
    std::vector<Panel> panels{};
    SIZE paper{};       // twips; 0 x 0: the writer's choice
    RECT margins{};     // twips from each edge
    int resolution = 0; // of the blocks' places, pixels per inch
    RECT frame{};       // around all that stands on it, pixels

    int size() const; // of most of its text
};

struct Document {
    std::vector<TextPage> pages;
    std::vector<std::string> fonts{}; // their names; none: the writer's choice
    uint32_t language = 0;            // LCID, 0 unknown
    bool pageBreaks = true;           // its pages begin on new pages
    bool sizeIsGiven = false;         // the host has told how large its letters are
    OUTPARAGRAPH paragraphs{};        // what the host asks of them all
    bool inPlaces = false;            // its text stands where it stood on the pages

    int size() const; // of most of its text
};

// With a few dots in the place of each leader, a short line to write on, and whole words.
std::string spell_out_leaders(std::string text);

// A place on the page, on paper.
RECT in_twips(const RECT &rect, int resolution);

// Equal but for the inaccuracy with which sizes are measured.
bool similar_size(int a, int b);
