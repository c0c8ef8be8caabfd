// The steps of the pipeline, and what they ask each other. The table in pipeline.cpp has their order.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

// ---- rules_and_boxes.cpp ----
void GatherLeadingBlocks(Context &); // rules, boxes and pictures to the leading region
void MergePictures(Context &);       // border strips dropped, pictures joined with what they cover
void ExtendRules(Context &);         // rules absorb collinear short pieces
void DropShortRules(Context &);
void FillSmallBoxes(Context &);    // the content of a low box becomes one text block
void DropIsolatedRules(Context &); // rules with nothing on one side

// ---- margins.cpp ----
void DropMarginBlocks(Context &);
void FindMarkerColumns(Context &); // columns of bullets or numbers beside text
void AbsorbSlivers(Context &);

// ---- raw_blocks.cpp ----
void ResolveContainment(Context &); // nearly contained blocks absorbed, L-shapes split
void LinkWordsOnLines(Context &);
void CorrectSmearedEdges(Context &); // edges back by the smearing width
void EndAtAlleys(Context &);

// ---- stacked_text.cpp ----
void BandSimplePage(Context &); // the page as horizontal bands
void ChainAlignedText(Context &);
void AttachLastLines(Context &);
void AttachUnderRules(Context &); // partial underlines absorbed
void MergeRuleUnderLine(Context &);
void MergeVerticalRuns(Context &);

// ---- captions.cpp ----
void FindCaptions(Context &);
void FindCaptionsAgain(Context &);
// A block just below (above) x0..x1 whose near edge lies in y0..y1, with what touches it. -1 for none. With
// inPlace its chained blocks are removed and it takes their rectangle at once.
int CaptionBelow(Context &, int x0, int x1, int y0, int y1, int maxHeight, bool inPlace);
int CaptionAbove(Context &, int x0, int x1, int y0, int y1, int maxHeight, bool inPlace);

// ---- tables_of_rules.cpp ----
void TablesFromRuleStacks(Context &);
int RuleAbove(const Context &, int i); // nearest horizontal rule, -1 none
int RuleBelow(const Context &, int i);
void RuleBandEnds(const Context &, int i, int rule, int &left, int &right);

// ---- overlaps.cpp ----
void ResolveOverlapsAndGrid(Context &);

// ---- column_text.cpp ----
void MarkGridColumnText(Context &); // text that stands on a grid column becomes COLUMN
bool ColumnTextFits(const Context &, int i);
int GridOf(const Context &, const RECT &); // first grid that overlaps, -1 none

// ---- tables_of_blocks.cpp ----
void TablesFromBoxes(Context &);        // a box with narrow blocks
void TablesFromLabelColumns(Context &); // text with a column of labels
bool TableGrowth(Context &);            // tables take nearby rules and blocks; true when anything changed

// ---- tables_of_rows.cpp ----
void TablesFromRows(Context &); // rows of narrow aligned blocks

// ---- paragraphs.cpp ----
void JoinGridLineBreaks(Context &);
void JoinHeadlinePieces(Context &);
void JoinSplitLines(Context &);
void BridgeLinePairs(Context &);
void MergeParagraphLines(Context &);
void MergeLineRuns(Context &);

// ---- aligned_groups.cpp ----
void GroupAlignedColumns(Context &);

// ---- small_blocks.cpp ----
void AbsorbThinStrips(Context &);
void MergeSmallBlocks(Context &);
void BandSideBySide(Context &); // sets the pipeline mode
void MergeDownInBands(Context &);
void MergeStacked(Context &);
void MergeClusters(Context &);

// ---- block_checks.cpp ----
void SettleSpanningBlocks(Context &);
void SettleKeptBlocks(Context &);
void DropSpecksOnPictures(Context &);
void DropTextFilledPictures(Context &);
void CutOutOfPictures(Context &);
void CheckMarginSlivers(Context &);
void CheckRulesAndSlivers(Context &);
void CheckThinBlocks(Context &);

// ---- column_bands.cpp ----
void BuildColumnBands(Context &);
void MergeNarrowBands(Context &);
void DropMarginBands(Context &);
void FindTextArea(Context &);
void MergeRegularLines(Context &);

// ---- band_merge.cpp ----
void MergeBands(Context &);

// ---- band_order.cpp ----
void SortByBands(Context &); // sorts the working blocks

} // namespace decomp
