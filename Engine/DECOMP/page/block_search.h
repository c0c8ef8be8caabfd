// Blocks by their kind, the nearest ones in the four directions, and tests of what lies in a rectangle.
//
// Only blocks with `active` not 0 count. A candidate may overlap the reference; only its position relative to the
// reference's edges matters. All searches answer an index, -1 for none; the first candidate wins a tie.
#pragma once

#include "DECOMP/page/context.h"

namespace decomp {

inline bool IsLive(const Block &b) { return b.active == LIVE; }
inline bool IsLivePicture(const Block &b) { return IsLive(b) && IsPicture(b); }
inline bool IsLiveRule(const Block &b) { return IsLive(b) && b.type == RULE; }
inline bool IsLiveHorizontalRule(const Block &b) { return IsLive(b) && IsHorizontalRule(b); }
inline bool IsLiveBox(const Block &b) { return IsLive(b) && IsBox(b); }

// Space between the two; negative when they overlap.
inline int GapDown(const Block &upper, const Block &lower) { return lower.rect.top - upper.rect.bottom; }
inline int GapAcross(const Block &left, const Block &right) { return right.rect.left - left.rect.right; }

inline bool SmallerThan(const RECT &r, int size) { return Width(r) < size && Height(r) < size; }

// Both sides closer than the tolerance.
inline bool SameColumn(const RECT &a, const RECT &b, int tolerance)
{
    return Near(a.left, b.left, tolerance) && Near(a.right, b.right, tolerance);
}

constexpr int FAR = 0x7FFFFFFF; // distance to a neighbour that is not there

// Among blocks first .. end-1; the answer is an index into the table.
int FindLeftBlock(const Context &, const RECT &reference, int first, int end);
int FindRightBlock(const Context &, const RECT &reference, int first, int end);
int FindAboveBlock(const Context &, const RECT &reference, int first, int end);
int FindBelowBlock(const Context &, const RECT &reference, int first, int end);

// Leading and working blocks.
int LeftOfBlock(const Context &, int i);
int RightOfBlock(const Context &, int i);
int AboveBlock(const Context &, int i);
int BelowBlock(const Context &, int i);
int AboveRect(const Context &, const RECT &);
int BelowRect(const Context &, const RECT &);

// Bands and separators.
int UpperLeftOfBlock(const Context &, int i);
int UpperRightOfBlock(const Context &, int i);
int UpperAboveBlock(const Context &, int i);
int UpperBelowBlock(const Context &, int i);
int UpperAboveRect(const Context &, const RECT &);

inline bool IsWorking(const Context &c, int i) { return i >= c.firstWorking && i < c.blockCount; }

// By the near edge alone, among blocks that overlap left..right: the lowest bottom that is not below r.top, the
// highest top that is not above r.bottom.
int NearestAboveByBottom(const Context &, const RECT &r);
int NearestBelowByTop(const Context &, const RECT &r);

// First block after index k that starts further left (ends further right) than block i and shares rows with it.
int FirstLeftOverlapping(const Context &, int i, int k);
int FirstRightOverlapping(const Context &, int i, int k);

// Whether a text block could cover a rectangle: no other text and no picture lies there.
bool HasRoomFor(const Context &, int i, const RECT &);
bool AnyBlockOverlaps(const Context &, const RECT &);
int CountActiveOverlapping(const Context &, const RECT &);
int CountBlocksOverlapping(const Context &, const RECT &); // removed ones as well
bool HitsFixedBlock(const Context &, const RECT &);        // leading blocks and bands
bool HitsWorkingBlock(const Context &, const RECT &);

// Where the free space beside a block ends.
int FreeSpanLeft(const Context &, int i);
int FreeSpanRight(const Context &, int i);
void SetFreeSpans(Context &); // into the inner rectangle of every working block

int UsualWordHeight(const Context &); // 0 when the page has no words

bool LeftAligned(const Context &, const Block &a, const Block &b);
bool Centred(const Context &, const Block &a, const Block &b);

} // namespace decomp
