// The state of one decomposition call: the page, its units, the table of blocks and what is known about them.
//
// A page starts as blocks on a reduced bitmap; the steps (steps.h) merge, cut, type and order them, and the main
// flow (flow.h) exports them as zones. Everything lives in the Context, so calls can run side by side.
//
// Blocks are addressed by index and their order matters: where several would do, the first one wins. The table
// has three regions:
//   0 .. firstWorking-1            leading: ruling lines, boxes, pictures, captions
//   firstWorking .. blockCount-1   working: text and everything made of it
//   upper                          column bands and separators, in a store of their own (see Context::blocks)
#pragma once

#include <memory>
#include <vector>

#include "DECOMP/page/known_areas.h"
#include "DECOMP/page/page_gaps.h"
#include "DECOMP/words/words.h"
#include "measures.h"
#include "rects.h"

class CImage;
class CTable;

class DarkBoxes;
class LevelCopy;

namespace decomp {

// Type characters of a block.
enum BlockType : char {
    TEXT = '0',
    MERGED = ZONE_TEXT, // text merged from everything in reach
    COLUMN = 'h',       // text that stands on a column of the page's grid; '0', '1' and 'h' are one class
    CAPTION = 'c',
    SPANNING = 'k', // lies across grid columns
    NOISE = 'N',    // small component, perhaps noise
    TABLE = ZONE_TABLE,
    PICTURE = ZONE_PICTURE,
    BIG_PICTURE = ZONE_LARGE_PICTURE, // absorbed others, or looks strongly like a picture
    RULE = 'v',
    BOX = 'r', // one side of a box; the inner rectangle is the box
    BAND = 'B',
    DROPPED = 'S'
};

enum BlockSubKind : uint8_t {
    HORIZONTAL_RULE = 1,
    VERTICAL_RULE = 2,
    BOX_TOP = 4,
    BOX_BOTTOM = 5,
    BOX_LEFT = 6,
    BOX_RIGHT = 7 // BOX_TOP stands for the whole box
};

enum BlockActive : uint8_t {
    REMOVED = 0,
    LIVE = 1,
    GUTTER = 2, // spans the gutter between two grid columns
    ACROSS = 3, // flat, across grid columns
    GRIDDED = 4 // table made from ruling lines; merges refuse it
};

// Layout flags of a block.
enum BlockFlag : uint32_t {
    LEFT_ALIGNED = 0x1,
    RIGHT_ALIGNED = 0x2,
    CENTRED = 0x4,
    WIDE_GAPS = 0x8,
    INDENTED = 0x10,
    FIXED_PITCH = 0x200,
    CUT_BY_ALIGNMENT = 0x400, // upper part of a cut, joined again with the text below after the table passes
    RULE_LEFT = 0x1000,
    RULE_TOP = 0x2000,
    RULE_RIGHT = 0x4000,
    RULE_BOTTOM = 0x8000,
    RULED = 0xF000
};

struct Block {
    RECT rect{};
    RECT inner{};           // inside of a box; a caption as found; the free span of a block in some steps
    int seq = 0;            // 1-based number at export; before that a chain link
    int next = 0;           // link to another block, -1 none; in the table passes the type from before
    int prev = 0;           // scratch
    int link2 = 0;          // scratch: band of a member, members of a band
    uint32_t passFlags = 0; // 1: captions and spanning blocks, carved out of the text they overlap
    char type = 0;
    int mark = 0; // scratch: visited, partner count, position in the reading order
    uint8_t active = 0;
    uint8_t subKind = 0;
    CTable *table = nullptr; // owned by the context until the export
    int lineHeight = 0;
    int lineCount = 0;
    int firstLine = 0;
    uint32_t flags = 0;
    int sourceZone = 0;
    bool acrossRows = false; // labels and their values: no gap parts them
    bool gridded = false;    // a table from ruling lines, told by MarkGriddedBlocks for the export
};

// A table with checked access: an index that got out of hand ends the call instead of reaching other memory.
template <class Record>
class Records : public std::vector<Record> {
public:
    using std::vector<Record>::vector;
    Record &operator[](int i) { return this->at(size_t(i)); }
    const Record &operator[](int i) const { return this->at(size_t(i)); }
};

// A ruling line. x and y are its start: the middle of its thickness across, its first point along.
struct RuleLine {
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0; // end points as found; y1 may exceed y2 on a slanted horizontal line
    int x = 0, y = 0;
    int length = 0;     // start plus length is the end
    uint32_t flags = 0; // marks of the step at work
    int thickness = 0;
};

// A box that ruling lines close, with the thickness of its sides.
struct RuleBox {
    RECT rect{};
    int leftThickness = 0, topThickness = 0, rightThickness = 0, bottomThickness = 0;
};

// A word or a run of words. The table is sorted by block, then line, then left edge.
struct Segment {
    RECT rect{};
    uint32_t flags = 0;  // SegmentFlag
    int bodyHeight = 0;  // height without the first letter
    int uncutBottom = 0; // of a segment with SEGMENT_CUT
    int block = 0;
    int line = -1; // index of its line
};

enum SegmentFlag : uint32_t {
    SEGMENT_FLAT = 0x20,
    SEGMENT_CUT = 0x40,
    SEGMENT_TALL_START = 0x80,
    SEGMENT_UNDERLINED = 0x100,
    SEGMENT_LINE_START = 0x2000,
    SEGMENT_LINE_END = 0x4000
};

// A text line; its segments are consecutive. The table is sorted by block, then top.
struct TextLine {
    int block = 0;
    int segmentCount = 0;
    int firstSegment = 0;
    RECT rect{};
    uint32_t flags = 0; // LineFlag
    int pitch = 0;      // scratch: distance to a neighbouring line
};

enum LineFlag : uint32_t {
    LINE_LEFT = 1,
    LINE_RIGHT = 2,
    LINE_CENTRED = 4,
    LINE_WIDE_GAPS = 8,
    LINE_INDENTED = 16,
    LINE_FLAT = 32,
    LINE_REACHES_OTHER = 64,
    LINE_TALL_START = 128,
    LINE_UNDERLINED = 0x100
};

// Regular text columns of a page.
struct GridColumn {
    RECT rect{};
    int leftSpread = 0, rightSpread = 0; // how far its blocks stray from its edges, in hundredths, at least 100
};

struct ColumnGrid {
    RECT rect{};
    int firstColumn = 0, endColumn = 0; // in Context::columns
};

// A bitmap of the reduced page, most significant bit first, 1 is black. There is a blank row above the first and
// below the last, and at least one blank bit right of each row, so neighbours can be read without tests.
class ReducedBitmap {
public:
    ReducedBitmap() = default;
    ReducedBitmap(int width, int height)
        : width_(width), height_(height), stride_((width + 16) / 16 * 2),
          bytes_(size_t(height + 2) * size_t(stride_) + 24)
    {
    }

    int width() const { return width_; }
    int height() const { return height_; }
    int bytes_per_line() const { return stride_; }
    bool empty() const { return bytes_.empty(); }
    RECT rect() const { return {0, 0, width_, height_}; }
    // Rows -1 and height() may be read.
    uint8_t *row(int y) { return bytes_.data() + 8 + ptrdiff_t(y + 1) * stride_; }
    const uint8_t *row(int y) const { return bytes_.data() + 8 + ptrdiff_t(y + 1) * stride_; }

private:
    int width_ = 0, height_ = 0, stride_ = 0;
    std::vector<uint8_t> bytes_;
};

// White that runs down between two texts (columns/alleys.cpp).
struct Alley {
    RECT rect{};
    int wordHeight = 0;   // beside it
    bool sideBar = false; // which ends without the column beside it
    bool sparse = false;  // single lines stand beside it, far apart: one on either side is enough to be cut
};

enum PipelineMode { PLAIN = 0, BANDED = 1, SIMPLE = 2, COLUMNS = 3 };

struct Context {
    Context();
    ~Context();
    Context(const Context &); // for another layout of the same page: it begins without tables
    Context &operator=(const Context &) = delete;
    Context &operator=(Context &&);

    static constexpr int MAX_BLOCKS = 1000;   // leading and working blocks together
    static constexpr int RECORD_COUNT = 3000; // with the bands and separators above them

    // The page.
    CImage *image = nullptr;        // black and white; the caller's
    CImage *target = nullptr;       // gets the zones: the image that the black-and-white one was made from, or itself
    std::shared_ptr<CImage> even{}; // the target without the dots of its tints, where it has any
    double scale = 1;               // pixels of `image` in one of the target's
    double resized = 1;             // pixels of `image` in one of the caller's black-and-white image
    int pageWidth = 0, pageHeight = 0;
    RECT area{}; // what to decompose; blocks are clamped into it
    bool singleColumn = false;
    bool nonGridded = true; // also look for tables without ruling lines
    bool patterned = false; // `image` is without the pattern of its paper, which greys() still have

    CImage *greys() const { return even ? even.get() : target; }

    const LevelCopy *level = nullptr; // what the target is of a page that hangs askew

    // Lengths. unit is one inch of the page, held between 200 and 600 pixels; xres and yres are the image's own
    // resolution. Fractions are integer divisions: unit / 10, xres / 20.
    int unit = 300;
    int xres = 300, yres = 300;
    int reduceX = 4, reduceY = 4; // page pixels in one reduced pixel

    // Blocks. Bands and separators lie at upperStart .. RecordCount-1 and never reach the blocks below.
    Records<Block> blocks;
    int blockCount = 0;
    int firstWorking = 0;
    int upperStart = RECORD_COUNT;
    bool overflow = false; // an append found the table full

    // Reduced page before it was smeared; steps ask it whether a place holds ink.
    ReducedBitmap reduced;
    bool topEdgeDark = false, bottomEdgeDark = false;
    int contentLeft = 0;    // leftmost ink
    int clearedAtRight = 0; // height of the letters and specks that were cleared at the right edge

    // What the page shows before anything is joined.
    std::vector<RECT> photographs; // of a grey or colour page; and bar codes
    std::vector<RECT> barCodes;    // once more: no text flows around these
    PageWords singleWords;
    PageWords words; // joined to phrases
    PageGaps gaps;   // between them
    std::vector<Alley> alleys;
    std::vector<ColumnPair> pairs;
    std::vector<KnownArea> areas;

    // What the pipeline knows.
    int pipelineMode = PLAIN;
    bool secondPass = false;    // when the first left many small pictures, which must be text
    int smearX = 0, smearY = 0; // how far that grew each block
    int gridCount = 0;
    ColumnGrid grids[2];
    GridColumn columns[20];
    RECT textArea{};
    RECT pieces[4] = {}; // output of SubtractRect and its kin

    // Ruling lines and the boxes that they close.
    std::vector<RuleLine> verticalRules, horizontalRules;
    std::vector<RuleBox> boxes;

    // Words and text lines of the blocks.
    Records<Segment> segments;
    Records<TextLine> lines;
    int columnPositions[3] = {-1, -1, -1}; // where SplitTableBlock cuts a block; -1 ends the list

    // Second binarisation of a page that came in grey: pixels on which the two disagree.
    CImage *difference = nullptr;
    const DarkBoxes *turned = nullptr; // boxes that `image` shows black on white

    LPCALLBACKFN callback = nullptr; // the host's progress callback
    int percent = 0;                 // progress reported so far

    // A new table that lives until the call ends or a zone takes it. Null when memory is short.
    // To drop a block's table, set its pointer to null.
    CTable *NewTable(int width, int height, int cells);
    CTable *GiveTable(CTable *table); // the caller owns it from now on

private:
    // Those that were not given away.
    struct Tables : std::vector<CTable *> {
        Tables() = default;
        Tables(const Tables &) : std::vector<CTable *>() {}
        Tables &operator=(Tables &&other) noexcept
        {
            swap(other);
            return *this;
        }
        ~Tables();
    };
    Tables tables_;
};

inline bool IsPicture(const Block &b) { return b.type == PICTURE || b.type == BIG_PICTURE; }
inline bool IsTextLike(const Block &b)
{
    return b.type != 0 && !IsPicture(b) && b.type != RULE && b.type != BOX && b.type != DROPPED;
}
inline bool IsBox(const Block &b) { return b.type == BOX && b.subKind == BOX_TOP; }
inline bool IsHorizontalRule(const Block &b) { return b.type == RULE && b.subKind == HORIZONTAL_RULE; }

// '0', '1' and 'h' are one class where types are compared.
inline char TypeClass(char type) { return type == TEXT || type == MERGED ? char(COLUMN) : type; }

void StartPage(Context &, CImage *image, const RECT &area); // binds the context to an image and measures it
void MeasurePage(Context &);                                // size, resolution and units of Context::image
std::vector<RECT>
TurnedAreas(const Context &); // dark boxes that the steps see black on white, in pixels of Context::image
void ReportDecompProgress(Context &, int percent = -1); // one step on, from `percent` where it is given

} // namespace decomp
