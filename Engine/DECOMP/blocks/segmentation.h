// The first blocks of a page, found on its reduced bitmap.
#pragma once

#include "DECOMP/blocks/components.h"

namespace decomp {

// Fills the block table and runs the pipeline over it. True when the pipeline merged everything into one block.
// Throws a status when the image cannot be read.
bool SegmentReducedImage(Context &);

// ---- inside ----

// Takes what is no text out of the bitmap and makes rules, boxes, tables and pictures of it (component_scan.cpp).
// Answers the boxes of diagrams, which stay for their texts.
std::vector<RECT> ScanComponents(Context &, ReducedBitmap &page);

// Straight edges of a component become rules, four of them a picture. True when there was a picture
// (outline_rules.cpp). page may hold other components too.
bool AnalyseOutline(Context &, const ReducedBitmap &page, const Component &, bool makePictures);

// Isolated large letters and marks that stand in rows become one block a row; the rest goes (noise_rows.cpp).
void MergeNoiseRows(Context &);

// Whitens the scanner's lid beside the paper: solid black from an edge of the page inwards.
void ClearDarkEdges(const Context &, ReducedBitmap &page);

// Size in reduced pixels, as the ruling line that it would be.
bool IsLineLikeSize(const Context &, int width, int height);
// Whether a ruling line of the page runs through a flat rectangle. Tall ones count as they are.
bool OnRulingLine(const Context &, const RECT &);
// A block for one side of a box or for a rule; its rectangle shrinks to the line.
void MakeLineBlock(Context &, const RECT &, int subKind);
void AddBoxEdges(Context &, const RECT &);

// How much a rectangle of the page looks like lines of text, up to 10, or like a picture, down to -20
// (text_score.cpp).
int TextPictureScore(const Context &, const RECT &);

inline RECT ToPage(const Context &c, const RECT &r)
{
    return {r.left * c.reduceX, r.top * c.reduceY, r.right * c.reduceX, r.bottom * c.reduceY};
}

// All reduced pixels that a rectangle of the page touches.
inline RECT ToReduced(const Context &c, const RECT &r)
{
    return {r.left / c.reduceX, r.top / c.reduceY, (r.right + c.reduceX - 1) / c.reduceX,
            (r.bottom + c.reduceY - 1) / c.reduceY};
}

} // namespace decomp
