// The main flows behind the exported functions: from a black-and-white image to its zones.
//
// The context knows its switches, its progress callback and, except for the fast flow, the ruling lines. Zones go to
// the image that the black-and-white one was made from, when there is one. Failures are answered or thrown as a status.
#pragma once

#include <functional>

#include "DECOMP/page/page.h"

namespace decomp {

// What DecompLocate does. `look`, when given, sees the context after the zones are made: that of the straightened copy where the
// page hangs askew (Context::level).
ZOVERR LocateZones(HIMG image, bool singleColumn, const RECT *area, const std::function<void(const Context &)> &look);

ZOVERR LocatePage(Context &, GreyPage &);
// The blocks of a page in its present size, in the order in which they are read. The steps stand in one table in flow.cpp.
ZOVERR FindBlocks(Context &);
std::vector<const char *> StepNames(); // of all steps, for page/run_step.h
ZOVERR LocatePageFast(Context &);
ZOVERR LocateGriddedTables(Context &);

// Looks for a table in one zone of the target image, whose rectangle is the context's area. Words, when given, stand
// for the segmentation.
struct GivenWords {
    const RECT *words;
    int count;
};
ZOVERR LocateZoneTable(Context &, int zone, bool force, const GivenWords *words);

void SaveDebugCopies(const Context &); // for GetSegm, when its switch is on

// Replaces the zones of the target image by the blocks of the context.
ZOVERR ExportBlocks(Context &);
// The same, in the order of the table.
ZOVERR ExportBlocksInOrder(Context &);
// Gives the words of stamps over text zones of their own, behind those that they cover.
ZOVERR AddStampZones(Context &);

} // namespace decomp
