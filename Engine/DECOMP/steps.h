// Every step of a decomposition, by the files that hold them.
//
// The order in which they run stands in three tables: FindBlocks (flow.cpp) is the road of a page; it calls the pipeline
// (pipeline.cpp), which makes blocks, and SplitBlocks (block_splits.cpp), which cuts them by their lines.
//
// A step works on the whole context and answers nothing, unless said otherwise. It never fails: what does not fit
// into the block table is left out.
#pragma once

#include "DECOMP/blocks/block_ops.h"
#include "decomp.h"

namespace decomp {

void ReportDecompProgress(Context &, int percent = -1);

// ---- what the page shows before it is cut into blocks: words, rows, the white between columns ----
// The step "FindAlleys" is find_alleys() in flow.cpp; it makes Context::words and what follows it there. Columns that are
// merged though white stands between them have no alley in Context::alleys: alleys.h.

// ---- leading blocks: leading_blocks.cpp ----
void GatherLeadingBlocks(Context &); // rules, boxes and pictures to the leading region
void MergePictures(Context &);       // border strips dropped, pictures joined with what they cover
void ExtendRules(Context &);         // rules absorb collinear short pieces
void DropShortRules(Context &);
void FillSmallBoxes(Context &);    // the content of a low box becomes one text block
void DropIsolatedRules(Context &); // rules with nothing on one side

// ---- margins: margins.cpp ----
void DropMarginBlocks(Context &);
void FindMarkerColumns(Context &); // columns of bullets or numbers beside text
void AbsorbSlivers(Context &);

// ---- words to lines: word_lines.cpp ----
void ResolveContainment(Context &); // nearly contained blocks absorbed, L-shapes split
void LinkWordsOnLines(Context &);
void CorrectSmearedEdges(Context &); // edges back by the smearing width
void EndAtAlleys(Context &);         // alley_cuts.cpp

// ---- stacked text: stacked_text.cpp ----
void BandSimplePage(Context &); // the page as horizontal bands
void ChainAlignedText(Context &);
void AttachLastLines(Context &);
void AttachUnderRules(Context &); // partial underlines absorbed
void MergeRuleUnderLine(Context &);

// ---- captions: captions.cpp ----
void FindCaptions(Context &);
void FindCaptionsAgain(Context &);
// A block just below (above) x0..x1 whose near edge lies in y0..y1, with what touches it. -1 for none. With
// inPlace its chained blocks are removed and it takes their rectangle at once.
int CaptionBelow(Context &, int x0, int x1, int y0, int y1, int maxHeight, bool inPlace);
int CaptionAbove(Context &, int x0, int x1, int y0, int y1, int maxHeight, bool inPlace);

// ---- tables from stacks of horizontal rules: rule_stacks.cpp ----
void TablesFromRuleStacks(Context &);
int RuleAbove(const Context &, int i); // nearest horizontal rule, -1 none
int RuleBelow(const Context &, int i);
void RuleBandEnds(const Context &, int i, int rule, int &left, int &right);

// ---- overlaps: overlaps.cpp; the page's column grid: column_grid.h ----
void ResolveOverlapsAndGrid(Context &);
void MarkGridColumnText(Context &); // text that stands on a grid column becomes COLUMN
bool ColumnTextFits(const Context &, int i);
int GridOf(const Context &, const RECT &); // first grid that overlaps, -1 none
void MergeVerticalRuns(Context &);         // vertical_runs.cpp

// ---- tables of blocks: block_tables.cpp ----
void TablesFromBoxes(Context &);        // a box with narrow blocks
void TablesFromRows(Context &);         // rows of narrow aligned blocks
void TablesFromLabelColumns(Context &); // text with a column of labels
bool TableGrowth(Context &);            // tables take nearby rules and blocks; true when anything changed

// ---- lines and paragraphs: line_joins.cpp, aligned_groups.cpp ----
void JoinGridLineBreaks(Context &);
void GroupAlignedColumns(Context &);
void JoinHeadlinePieces(Context &);
void JoinSplitLines(Context &);
void BridgeLinePairs(Context &);
void MergeParagraphLines(Context &);
void MergeLineRuns(Context &);

// ---- small and clustered blocks: block_joins.cpp ----
void AbsorbThinStrips(Context &);
void MergeSmallBlocks(Context &);
void BandSideBySide(Context &); // sets the pipeline mode
void MergeDownInBands(Context &);
void MergeStacked(Context &);
void MergeClusters(Context &);

// ---- pictures, spanning blocks, noise: block_checks.cpp ----
void SettleSpanningBlocks(Context &);
void SettleKeptBlocks(Context &);
void DropSpecksOnPictures(Context &);
void DropTextFilledPictures(Context &);
void CutOutOfPictures(Context &);
void CheckMarginSlivers(Context &);
void CheckRulesAndSlivers(Context &);
void CheckThinBlocks(Context &);

// ---- column bands: column_bands.cpp, band_merge.cpp, band_order.cpp ----
void BuildColumnBands(Context &);
void MergeNarrowBands(Context &);
void DropMarginBands(Context &);
void FindTextArea(Context &);
void MergeBands(Context &);
void MergeRegularLines(Context &);
void ComputeReadingOrder(Context &); // sorts the working blocks

void GrowToFrames(Context &); // framed_text.cpp: text so close to its frame that it left with it

// ---- text lines: text_lines.cpp, line_marks.cpp (words: word_segments.cpp, DecompSegment) ----
void LinesFromSegmentation(Context &, bool force); // without force, blocks of specks or holes become pictures
void LinesFromWords(Context &, const RECT *words, int count);
void BuildLines(Context &); // lines and their marks anew from the segments
void BuildLastBlockLines(Context &);
void ReindexBlocks(Context &); // sorts blocks by seq and top; lines and segments follow
void BlockTopFromLines(Context &, int i);
void BlockBottomFromLines(Context &, int i);
void BlockLeftFromLines(Context &, int i);
void BlockRightFromLines(Context &, int i);

// ---- blocks cut and joined by their lines: block_splits.cpp, table_neighbours.cpp ----
void SetQuotationsApart(Context &);   // text_beside.cpp
void CutAtAlleys(Context &);          // alley_cuts.cpp
void PartTextFromPictures(Context &); // text_beside.cpp
void SplitBlocks(Context &);
bool CanSplitAt(const Context &, int i, int y);
enum { FIT_LEFT = 1, FIT_RIGHT = 2, MAKE_TEXT = 4 };              // what happens to a part of a cut block
bool SplitBlockAt(Context &, int i, int y, int upper, int lower); // false when the table is full
void MergeBlocks(Context &, int i, int j);
void DeleteBlock(Context &, int i);
bool AppendBlockCopy(Context &, const Block &); // at the end, with lines of its own; false when the table is full
int CountBlocksOverlapping(const Context &, const RECT &);
int CountActiveOverlapping(const Context &, const RECT &);
bool TableNeighbourCuts(Context &); // true when a table was rebuilt
void MergeSplitTitles(Context &);
void TablesFromWords(Context &); // word_tables.cpp

void TakeLargePrint(Context &); // pictures that are letters side by side: large_print.cpp

// ---- last steps on blocks: column_split.cpp, inner_columns.cpp, final_cleanup.cpp, left_out_text.cpp ----
void ColumnSplit(Context &);
bool IsPrint(const Context &, const RECT &); // letters that stand in lines
void NoiseToPictures(Context &);             // picture_noise.cpp
void ExtendPictures(Context &);
void TakePrintOnPictures(Context &); // print_on_pictures.cpp
bool HoldsWhitePrint(const Context &, const RECT &);
void DivideBlocks(Context &);      // blocks in reading order that hold columns of their own
void JoinRows(Context &);          // joined_rows.cpp: text that is read across
void TablesOfQuestions(Context &); // questions.cpp
void JoinAroundBlack(Context &);   // blackened_text.cpp
void JoinRightNotes(Context &);    // right_notes.cpp
int FinalBlockCleanup(Context &);  // answers the block count
void EndAtWholeLetters(Context &); // edges that cut letters move: whole_letters.cpp
void TakeLeftOutText(Context &);   // text outside all blocks gets into one
void ReadOnInColumns(Context &);   // flowing_order.cpp: where they run around inserts

// ---- ruling lines: ruling_lines.cpp; tables that they form: rule_tables.cpp ----
ZOVERR PrepareRuleLines(Context &, const RECT &area);
ZOVERR PrepareGivenRuleLines(Context &, const RECT &area, const tagZOVLINE *horizontal, int horizontalCount,
                             const tagZOVLINE *vertical, int verticalCount);
void FindRuleTables(Context &);      // leading table blocks
void PartNeighbourTables(Context &); // neighbour_tables.cpp
void FindOpenTables(Context &);      // open_tables.cpp
void KeepListsWhole(Context &);      // whole_lists.cpp, and columns of contents (contents.h), until
void ReleaseLists(Context &);
void MergeRuledBlocks(Context &); // text between the same rules is one block

// ---- tables: table_passes.cpp, and the files that tables.h names ----
ZOVERR RunTablePasses(Context &, bool oneZone, bool force);
// Marks the rules inside a rectangle and moves their ends onto its edges where they come close.
struct RuleCounts {
    int horizontal = 0, vertical = 0;
};
RuleCounts MarkBlockRules(Context &, const RECT &);
// Cuts a table that is text columns at Context::columnPositions. True when the block is gone.
bool SplitTableBlock(Context &, int i);

// ---- reading order ----
// Of a page: PutInReadingOrder orders what stands in each frame by itself (framed_order.cpp) and the rest in columns. There,
// it is found first where columns end (column_ends.cpp, sections.cpp), then which of any two texts comes before the other
// (column_order.cpp). Zones that a host or another engine made have an order of their own: order/reading_order.cpp.
struct OrderPage {
    int pageWidth, pageHeight;
    int shortUnit; // a fifth of an inch
    int bandUnit;  // a quarter of an inch
    const std::vector<Alley> *alleys = nullptr;
    const std::vector<RECT> *interruptions = nullptr; // white and texts that columns go on behind
    bool oneBlock = false; // the parts of a block, which has neither running lines nor inserts
};
// Sorts the blocks of such zones into reading order and numbers them from 1; drops what is absorbed.
void OrderBlocks(std::vector<Block> &blocks, const OrderPage &);
// For the blocks of a page: column_order.cpp. A text of subKind BOX_TOP stands for a frame with what it holds.
void OrderInColumns(std::vector<Block> &blocks, const OrderPage &);
// The same, with what stands in a frame read together: framed_order.cpp.
void OrderWithFrames(std::vector<Block> &blocks, const OrderPage &);
void PutInReadingOrder(Context &);                  // order_of_page.cpp
int BlockReadBefore(const Context &, const RECT &); // after which a text that has no block yet is read, -1 for none

} // namespace decomp
