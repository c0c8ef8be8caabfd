// Searches and merges on small block tables.
#include <doctest/doctest.h>

#include "DECOMP/page/block_ops.h"

using namespace decomp;

namespace {

// Blocks get their index in the order they are added, which is how the tests refer to them. A next
// of -1 leaves the block unlinked.
void add(Context &c, RECT rect, char type = TEXT)
{
    const int i = AddZoneBlock(c, rect);
    c.blocks[i].type = type;
    c.blocks[i].next = -1;
}

} // namespace

TEST_CASE("the nearest block in each direction")
{
    Context c;
    add(c, {100, 100, 200, 200});
    add(c, {0, 120, 90, 140});    // left, overlapping rows
    add(c, {10, 120, 110, 140});  // further right, reaching into the block
    add(c, {100, 300, 200, 400}); // below
    add(c, {100, 10, 200, 20});   // above
    add(c, {210, 300, 300, 400}); // diagonal: no neighbour
    // Block 2 wins over block 1 because its right edge, 110, is further right than 90, even though
    // it lies past the left edge of block 0.
    CHECK(LeftOfBlock(c, 0) == 2);
    // Block 5 starts at row 300, below the bottom of block 0 at 200, so they share no rows.
    CHECK(RightOfBlock(c, 0) == -1);
    CHECK(BelowBlock(c, 0) == 3);
    CHECK(AboveBlock(c, 0) == 4);
    // Removed blocks stay in the table and keep their index; the searches have to pass over them.
    c.blocks[3].active = REMOVED;
    CHECK(BelowBlock(c, 0) == -1);
}

TEST_CASE("merges refuse to cover a third block")
{
    struct Case {
        // The merged rectangle would be 0, 0, 100, 130. A third block at rows 60 to 70 lies in the
        // gap and prevents the merge while it is live; one at column 200 is outside and does not
        // matter.
        RECT third;
        uint8_t active;
        bool merges;
    };
    for (const Case &k : {Case{{0, 60, 10, 70}, LIVE, false}, Case{{0, 60, 10, 70}, REMOVED, true},
                          Case{{200, 0, 210, 10}, LIVE, true}}) {
        Context c;
        add(c, {0, 0, 100, 50});
        add(c, {0, 80, 100, 130});
        add(c, k.third);
        c.blocks[2].active = k.active;
        c.blocks[0].next = 1;
        CHECK(MergeIfFree(c, 0, 1) == k.merges);
        CHECK(c.blocks[0].rect.bottom == (k.merges ? 130 : 50));
        CHECK(c.blocks[1].active == (k.merges ? REMOVED : LIVE));
    }
    Context c;
    add(c, {0, 0, 100, 50});
    add(c, {0, 80, 100, 130});
    // Here no third block is in the way; the gridded partner alone goes unmerged.
    c.blocks[1].active = GRIDDED;
    CHECK_FALSE(MergeIfFree(c, 0, 1));
}

TEST_CASE("a rectangle minus another comes in pieces")
{
    Context c;
    const RECT a = {0, 0, 100, 100};
    CHECK(SubtractRect(c, a, {-5, -5, 200, 200}) == 0);
    // The pieces come in the order above, left, right, below. The first and last take the full
    // width, the middle two only rows 40 to 60.
    REQUIRE(SubtractRect(c, a, {40, 40, 60, 60}) == 4);
    CHECK(SameRect(c.pieces[0], {0, 0, 100, 40}));
    CHECK(SameRect(c.pieces[1], {0, 40, 40, 60}));
    CHECK(SameRect(c.pieces[2], {60, 40, 100, 60}));
    CHECK(SameRect(c.pieces[3], {0, 60, 100, 100}));
    RECT folded[4];
    // A plain subtraction would leave a strip 5 high on top. That is under the limit of 10, so it
    // is folded away and the left piece reaches up to row 0.
    REQUIRE(SubtractRectFolded(c, a, {50, 5, 100, 100}, 10, folded) == 1);
    CHECK(SameRect(folded[0], {0, 0, 50, 100}));
}

TEST_CASE("leading blocks keep their place in front")
{
    Context c;
    add(c, {0, 0, 10, 10});
    add(c, {0, 20, 10, 30});
    add(c, {0, 40, 10, 50}, PICTURE);
    // The picture moves to index 0 and the blocks before it shift up by one.
    MoveToLeading(c, 2);
    CHECK(c.firstWorking == 1);
    CHECK(c.blocks[0].type == PICTURE);
    CHECK(c.blocks[1].rect.top == 0);
    // The new block joins the leading part at index 1, and the working block that stood there
    // moves to index 3.
    const int rule = AddBlock(c, {5, 5, 6, 6});
    CHECK(rule == 1);
    CHECK(c.blockCount == 4);
    CHECK(c.blocks[3].rect.top == 0); // made room at the end of the table
    c.blocks[2].active = REMOVED;
    c.blocks[0].rect = {}; // a leading block may be empty
    CompactPipelineBlocks(c);
    CHECK(c.firstWorking == 2);
    CHECK(c.blockCount == 3);
}

TEST_CASE("a full table stops appending and becomes one block")
{
    Context c;
    for (int i = 0; i < 999; ++i)
        add(c, {i, i, i + 5, i + 5});
    // This fills the slot behind the 999 in use. AppendBlock refuses to count it in and raises
    // overflow instead.
    c.blocks[999] = c.blocks[0];
    CHECK_FALSE(AppendBlock(c));
    CHECK(c.overflow);
    CHECK(AppendCopy(c, c.blocks[0]) == -1);
    CHECK(AddBlock(c, {0, 0, 1, 1}) == -1);
    MergeAllIntoOne(c);
    CHECK(c.blockCount == 1);
    CHECK(c.blocks[0].type == MERGED);
    // The last block added has i = 998, so its right edge is 998 + 5.
    CHECK(c.blocks[0].rect.right == 1003);
}
