// Which ink is text, and which a ruling line, a picture or dust.
#pragma once

#include "DECOMP/ink/components.h"
#include "DECOMP/page/page.h"

namespace decomp {

// Takes what is no text out of the reduced page, and smears the rest until it falls into a reasonable number of
// pieces, the working blocks. Answers how often. Throws a status when the image cannot be read.
int SmearIntoPieces(Context &);

// Whitens the scanner's lid beside the paper: solid black from an edge of the page inwards.
void ClearDarkEdges(const Context &, ReducedBitmap &page);

// How much a rectangle of the page looks like lines of text, up to 10, or like a picture, down to -20
// (text_or_picture.cpp).
int TextPictureScore(const Context &, const RECT &);

// How much of an area of the page is black, from 0 to 1. What lies beside the page does not count.
double BlackShare(const Context &, const RECT &area);

// Photographs, as their shades show them: large areas without any paper in them, in many shades.
//
// In black and white a photograph falls into other pieces with every scanner, some like letters and some like rules. Its
// shades stay, be they grey or dots, so it is known before anything is looked at. One that was scanned without any is not.

// In pixels of Context::image. Areas with lines of print in them are left out.
std::vector<RECT> FindPhotographs(const Context &);

// Bar codes, which would draw the lines of text around them into a block that is no text.

// In pixels of Context::image.
std::vector<RECT> FindBarCodes(const Context &);

// Before the page is smeared: the words of a typed line come together.
void CloseTypedSpaces(const Context &, ReducedBitmap &);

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

// ---- large_print.cpp ----
void TakeLargePrint(Context &); // pictures that are letters side by side

// ---- picture_noise.cpp ----
bool IsPrint(const Context &, const RECT &); // letters that stand in lines
void NoiseToPictures(Context &);

// ---- print_on_pictures.cpp ----
void TakePrintOnPictures(Context &);
bool HoldsWhitePrint(const Context &, const RECT &);

// ---- ruling_lines.cpp ----
ZOVERR PrepareRuleLines(Context &, const RECT &area);
ZOVERR PrepareGivenRuleLines(Context &, const RECT &area, const tagZOVLINE *horizontal, int horizontalCount,
                             const tagZOVLINE *vertical, int verticalCount);

// ---- rules_in_block.cpp ----
// Marks the rules inside a rectangle and moves their ends onto its edges where they come close.
struct RuleCounts {
    int horizontal = 0, vertical = 0;
};
RuleCounts MarkBlockRules(Context &, const RECT &);

} // namespace decomp
