// Where each text begins and ends, by its words and lines.
//
// LinesFromSegmentation gives each block its words and lines. From then on blocks are cut where something lies in their way
// or something new begins (text_beside.cpp, cuts_….cpp), and tables are looked for in what is left. When the blocks stand in
// reading order, those that hold columns of their own are divided, what belongs together becomes one again (joined_….cpp), and
// the edges are put where letters end. TakeLeftOutText is the net below all steps.
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

// ---- text_lines.cpp ----
void LinesFromSegmentation(Context &, bool force); // without force, blocks of specks or holes become pictures
void LinesFromWords(Context &, const RECT *words, int count);
void BuildLines(Context &); // lines and their marks anew from the segments
void BuildLastBlockLines(Context &);

// ---- text_beside.cpp ----
void SetQuotationsApart(Context &);
void PartTextFromPictures(Context &);

// ---- cuts_at_alleys.cpp ----
void CutAtAlleys(Context &);

// ---- cuts_by_lines.cpp ----
void SplitBlocks(Context &);
std::span<const Step> SplitSteps();
bool CanSplitAt(const Context &, int i, int y);
enum { FIT_LEFT = 1, FIT_RIGHT = 2, MAKE_TEXT = 4 };              // what happens to a part of a cut block
bool SplitBlockAt(Context &, int i, int y, int upper, int lower); // false when the table is full
bool AppendBlockCopy(Context &, const Block &); // at the end, with lines of its own; false when the table is full
// Cuts a table that is text columns at Context::columnPositions. True when the block is gone.
bool SplitTableBlock(Context &, int i);

// ---- joins_by_lines.cpp ----
void MergeBlocks(Context &, int i, int j);
void MergeSplitTitles(Context &);

// ---- cuts_at_white.cpp ----
void ColumnSplit(Context &);
void ExtendPictures(Context &);

// ---- inner_columns.cpp ----
void DivideBlocks(Context &); // blocks in reading order that hold columns of their own

// ---- side_by_side.cpp ----
// The parts of a text block, or of a table without ruling lines, in reading order. None when it is to be read line by
// line, or has no columns at all.
std::vector<RECT> PartsSideBySide(const Context &, const Block &);
std::vector<RECT> ColumnsSideBySide(const Context &, const Block &); // however far apart two of them stand

// ---- joined_texts.cpp ----
void JoinAroundBlack(Context &); // text on both sides of a blackened passage
bool IsPlainText(const Block &); // no table, and nothing that lies across columns
bool HoldsOnly(const Context &, const RECT &area, const std::vector<int> &texts); // no other text reaches into it
// They are one text, read where the first of them was. The other blocks are removed; the answer is the one that is left.
int JoinTexts(Context &, const std::vector<int> &texts);

// ---- joined_notes.cpp ----
void JoinRightNotes(Context &);

// ---- final_cleanup.cpp ----
void FinalBlockCleanup(Context &);

// ---- whole_letters.cpp ----
void EndAtWholeLetters(Context &); // edges that cut letters move

// ---- left_out_text.cpp ----
void TakeLeftOutText(Context &); // text outside all blocks gets into one

} // namespace decomp
