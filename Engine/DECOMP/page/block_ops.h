// What steps do to blocks: add, join when nothing is in the way, cut, drop.
//
// Chains run through Block::next, from a block to the blocks that shall join it; -1 ends them. Whatever changes blocks that have
// words and lines already calls FollowBlocks afterwards (block_lines.h).
#pragma once

#include "DECOMP/page/block_search.h"

namespace decomp {

// ---- adding ----
// The caller has filled blocks[blockCount]. False when that fills the table; then no step appends any more.
bool AppendBlock(Context &);
// The others answer the new block, -1 when the table is full.
int AppendCopy(Context &, const Block &);
int AddBlock(Context &, const RECT &);                      // at the end of the leading region
int AddTableBlock(Context &, const RECT &, int tableClass); // there, from ruling lines
int AddPictureBlock(Context &, const RECT &, BlockType);    // there; of its two types
int AddZoneBlock(Context &, const RECT &);                  // text, at the end of the table
int InsertZoneBlock(Context &, const RECT &, int before);   // the same, read after a block; first for -1
// To the end of the leading region; the blocks in between move up one place.
void MoveToLeading(Context &, int i);

// ---- joining ----
void MergeInto(Context &, int i, int j);
RECT ChainUnion(Context &, int i); // removes the chained blocks; i keeps its rectangle
void TakeChain(Context &, int i);  // i grows over its chain
void MergeAllIntoOne(Context &);

// These join unless the union would cover another block or a gridded table is involved; then nothing changes.
bool MergeIfFree(Context &, int i, int j);
bool MergeIfFreeWorking(Context &, int i, int j); // only working blocks are in the way
bool MergeIfFreeOfFixed(Context &, int i, int j); // only leading blocks and bands are in the way
bool ChainUnionIfFree(Context &, int i);
bool ChainUnionIfFreeWorking(Context &, int i);

// Grows r over everything that it touches and chains those blocks after i. Answers their number plus one, or 0
// when it meets a block that must not be absorbed; r may have grown by then.
int FloodAbsorb(Context &, int i, RECT &r, bool allowRules);

// ---- is it a table? ----
// Steps that know rectangles, rules or lines only suspect one. It is a table when it has cells (tables/table_passes.cpp); from
// there on no other block has any.
void SuspectTable(Block &);
void MakeTable(Block &, CTable *cells);
void MakeNoTable(Block &, char type = TEXT); // another kind of block keeps its type

// ---- cutting ----
// The parts of a outside b: strip above, left, right, strip below. They go to Context::pieces; the answer is
// their number.
int SubtractRect(Context &, const RECT &a, const RECT &b);
int SubtractRectSized(Context &, const RECT &a, const RECT &b, int minWidth, int minHeight);
// From top to bottom, end pieces lower than minHeight folded into their neighbour.
int SubtractRectFolded(Context &, const RECT &a, const RECT &b, int minHeight, RECT pieces[4]);

// ---- dropping ----
// Those of which drop(block) is true; the order stays.
template <class Drop>
void DropBlocks(Context &c, Drop drop)
{
    int kept = 0, leading = 0;
    for (int i = 0; i < c.blockCount; ++i)
        if (!drop(c.blocks[i])) {
            leading += i < c.firstWorking;
            c.blocks[kept++] = Block(c.blocks[i]);
        }
    c.blockCount = kept;
    c.firstWorking = leading;
}

void CompactPipelineBlocks(Context &);     // removed blocks, and working blocks without area; the order stays
void RemoveDeadBlocks(Context &);          // removed blocks only
void CheckLetterContent(Context &, int i); // removes a block that holds specks and strokes rather than letters

bool RectHasInk(const Context &, const RECT &); // on the reduced page; the rectangle is one of the page

} // namespace decomp
