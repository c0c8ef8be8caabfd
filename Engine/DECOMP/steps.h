// The rooms of the layout. Each decides one thing, has one door, and includes only the doors above its own:
//
//   words    Letters, words, rows and columns of lines as they are measured. Nothing is decided here, and no page is known.
//   page     What all steps share: the page in its one size, what was found on it, and the table of its blocks.
//   columns  Which texts stand side by side, and whether they are read across, row by row, or down, one after the other.
//   ink      Which ink is text, and which a ruling line, a picture or dust.
//   blocks   Which pieces of the smeared page make one text: the steps of the pipeline.
//   order    Which text is read before which.
//   texts    Where each text begins and ends, by its words and lines.
//   tables   What is a table, and which are its cells.
//
// The road of a page is FindBlocks (flow.cpp): its tables name the steps in their order. Three of them have steps of their own:
// FindColumns (columns/find_columns.cpp), which asks the words alone, the pipeline (blocks/pipeline.cpp), which makes blocks, and
// SplitBlocks (texts/cuts_by_lines.cpp), which cuts them by their lines.
//
// A step works on the whole context and answers nothing, unless said otherwise. It never fails: what does not fit
// into the block table is left out.
#pragma once

#include "DECOMP/blocks/blocks.h"
#include "DECOMP/columns/columns.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/order/order.h"
#include "DECOMP/page/page.h"
#include "DECOMP/tables/tables.h"
#include "DECOMP/texts/texts.h"
#include "DECOMP/words/words.h"
