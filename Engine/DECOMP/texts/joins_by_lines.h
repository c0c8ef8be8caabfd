// Steps of SplitBlocks that join blocks or move their edges.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

void FitEdgeBlocks(Context &);       // blocks at the edge of the page end where their text ends
void MergeSideBySide(Context &);     // pieces of one headline
void MergeBesidePictures(Context &); // the same where a piece was taken for a picture
void MergeHeadings(Context &);       // a headline of several lines

void SortWords(Context &); // by block, then top

} // namespace decomp
