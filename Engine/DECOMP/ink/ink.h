// Which ink is text, and which a ruling line, a picture or dust.
//
// PrepareRuleLines comes before all other steps. TakePhotographs tells next what will look like letters and rules and is neither;
// print_on_tones.h tells what is no photograph, because lines of print stand on it. SmearIntoPieces takes what is no text out of
// the reduced page and makes pieces of the rest, which the pipeline joins to blocks. When these know their words, TakeLargePrint,
// NoiseToPictures and TakePrintOnPictures look once more at what was taken for a picture or for text.
#pragma once

#include "DECOMP/ink/components.h"
#include "DECOMP/page/page.h"

namespace decomp {

// ---- segmentation.cpp ----
// Smears until the page falls into a reasonable number of pieces, the working blocks, and answers how often. Throws a status when
// the image cannot be read.
int SmearIntoPieces(Context &);
// Whitens the scanner's lid beside the paper: solid black from an edge of the page inwards.
void ClearDarkEdges(const Context &, ReducedBitmap &page);

// ---- typed_spaces.cpp ----
// Before the page is smeared: the words of a typed line come together.
void CloseTypedSpaces(const Context &, ReducedBitmap &);

// ---- component_kinds.cpp ----
// As the desk around a photographed sheet is: taken for a picture, it would hold the words of the sheet.
bool IsAsLargeAsPage(const Context &, const RECT &);

// ---- text_or_picture.cpp ----
// What an area of the page looks like: lines of text, or a picture. A small one may look like neither.
class Look {
public:
    Look() = default; // text
    explicit Look(int score) : score_(score) {}

    bool surely_text() const { return score_ >= 2; }
    bool likely_text() const { return score_ > 0; }
    bool likely_picture() const { return score_ < -1; }
    bool surely_picture() const { return score_ < -4; }

private:
    int score_ = 10; // of text, down to -20
};
Look LookOf(const Context &, const RECT &);
// How much of an area of the page is black, from 0 to 1. What lies beside the page does not count.
double BlackShare(const Context &, const RECT &area);

// ---- photographs.cpp ----
void TakePhotographs(Context &); // bar codes as well; no ruling line lies in one
// Whether a picture is one that was known from the start: it has ends of its own, and what lies outside is none of it.
bool IsPhotograph(const Context &, const RECT &picture);
// In pixels of Context::image, without areas that hold lines of print.
std::vector<RECT> FindPhotographs(const Context &);

// ---- rows_of_photographs.cpp ----
std::vector<RECT> PhotographsInRows(const Context &); // of a list, with those that are known

// ---- listed_pictures.cpp ----
std::vector<RECT> PicturesOfLists(const Context &);                // that are no photographs yet
std::vector<std::vector<RECT>> ColumnsOfPictures(const Context &); // Context::photographs, one in each row of a list
bool IsPictureOfRow(const Context &, const RECT &);
// Of one list: they stay apart, however close they stand.
bool ArePicturesOfRows(const Context &, const RECT &, const RECT &);

// ---- bar_codes.cpp ----
std::vector<RECT> FindBarCodes(const Context &);

// ---- large_print.cpp ----
bool IsLetterShaped(const Context &, const RECT &); // one black piece with few holes
void TakeLargePrint(Context &);                     // pictures that are letters side by side

// ---- joined_pictures.cpp ----
void MergeGraphicBlocks(Context &); // pictures that overlap

// ---- picture_noise.cpp ----
bool IsPrint(const Context &, const RECT &); // letters that stand in lines
void ShadedTextToPictures(Context &);        // of a grey page
void NoiseToPictures(Context &);

// ---- print_on_pictures.cpp ----
void TakePrintOnPictures(Context &);
bool HoldsWhitePrint(const Context &, const RECT &);

// ---- ruling_lines.cpp, rules_in_block.cpp ----
ZOVERR PrepareRuleLines(Context &, GreyPage &, const RECT &area);
ZOVERR PrepareGivenRuleLines(Context &, const RECT &area, const tagZOVLINE *horizontal, int horizontalCount,
                             const tagZOVLINE *vertical, int verticalCount);

// Marks the rules inside a rectangle and moves their ends onto its edges where they come close.
struct RuleCounts {
    int horizontal = 0, vertical = 0;
};
RuleCounts MarkBlockRules(Context &, const RECT &);
// Hosts draw the zone of a table around its frame, not on it: what lies between them is no row or column.
void LayFrameOnSides(Context &, const RECT &zone);

// A direction of ruling lines: along is where a line runs, across where it lies.
struct RuleWay {
    bool vertical;
    int RuleLine::*start, RuleLine::*place;
    int32_t RECT::*near, RECT::*far;      // sides that the line runs between
    int32_t RECT::*before, RECT::*behind; // sides that lie beside it

    int along(const Context &c) const { return vertical ? c.yres : c.xres; }
    int across(const Context &c) const { return vertical ? c.xres : c.yres; }
    int end(const RuleLine &rule) const { return rule.*start + rule.length; }
    template <class C>
    auto &rules(C &c) const
    {
        return vertical ? c.verticalRules : c.horizontalRules;
    }
};
constexpr RuleWay HORIZONTAL = {false,        &RuleLine::x, &RuleLine::y, &RECT::left,
                                &RECT::right, &RECT::top,   &RECT::bottom};
constexpr RuleWay VERTICAL = {true, &RuleLine::y, &RuleLine::x, &RECT::top, &RECT::bottom, &RECT::left, &RECT::right};

} // namespace decomp
