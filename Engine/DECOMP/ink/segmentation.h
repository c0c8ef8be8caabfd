// The first blocks of a page, found on its reduced bitmap.
#pragma once

#include "DECOMP/ink/components.h"

namespace decomp {

// Takes what is no text out of the bitmap and makes rules, boxes, tables and pictures of it (component_kinds.cpp).
// Answers the boxes of diagrams, which stay for their texts.
std::vector<RECT> ScanComponents(Context &, ReducedBitmap &page);

// Straight edges of a component become rules, four of them a picture. True when there was a picture
// (component_outlines.cpp). page may hold other components too.
bool AnalyseOutline(Context &, const ReducedBitmap &page, const Component &, bool makePictures);

// Isolated large letters and marks that stand in rows become one block a row; the rest goes (noise_or_letters.cpp).
void MergeNoiseRows(Context &);

// Size in reduced pixels, as the ruling line that it would be.
bool IsLineLikeSize(const Context &, int width, int height);
// Whether a ruling line of the page runs through a flat rectangle. Tall ones count as they are.
bool OnRulingLine(const Context &, const RECT &);
// A block for one side of a box or for a rule; its rectangle shrinks to the line.
void MakeLineBlock(Context &, const RECT &, int subKind);
void AddBoxEdges(Context &, const RECT &);

} // namespace decomp
