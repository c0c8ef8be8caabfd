// Steps that find the page's regular text columns and settle what lies on and across them. ResolveOverlapsAndGrid runs
// them in this order, between its work on overlaps.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

void FindColumnGrid(Context &);     // sets the mode COLUMNS when there is one
void MarkGutterSpanners(Context &); // blocks in the middle of two columns, and the text beside them
void MarkCrossingHeadlines(Context &);
void GrowGridsOverColumnText(Context &);
void CaptionsIntoGrid(Context &); // a caption that is column text
void RecheckColumnText(Context &);
void ColumnStatistics(Context &);
void GridArea(Context &);

// True when both sides of a rectangle are those of one column.
bool StandsOnColumn(const Context &, const ColumnGrid &, const RECT &);

// The text that stands on the columns of one grid becomes column text, and the grid grows over it.
void MarkGridText(Context &, ColumnGrid &);

// Cuts a block by a rectangle; parts without ink are left out.
void CutBlockByRect(Context &, int i, const RECT &);

} // namespace decomp
