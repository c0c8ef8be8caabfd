// A passage that was blackened stands between words of one line: what lies on its two sides is one text, no columns.
#include "DECOMP/real_pages/black_share.h"
#include "DECOMP/steps.h"
#include "DECOMP/words/block_lines.h"

namespace decomp {

namespace {

constexpr double BLACKENED = 0.6; // of what lies between two texts; bars leave some white between lines
constexpr double HIGHEST = 1.5;   // inches: what is higher is a picture that text runs around

bool is_plain_text(const Block &b) { return b.active && IsTextLike(b) && !b.table && b.type != TABLE && !b.passFlags; }

bool on_photograph(const Context &c, const RECT &r)
{
    return std::any_of(c.photographs.begin(), c.photographs.end(), [&](const RECT &p) { return Overlap(p, r); });
}

// In most of their rows.
bool stand_around_black(const Context &c, const RECT &left, const RECT &right)
{
    const RECT between = {left.right, std::max(left.top, right.top), right.left, std::min(left.bottom, right.bottom)};
    return !Empty(between) && Height(between) < HIGHEST * c.yres &&
           2 * Height(between) > std::min(Height(left), Height(right)) && !on_photograph(c, between) &&
           BlackShare(c, between) > BLACKENED;
}

// Nothing else lies in the rectangle that holds both.
bool lie_alone(const Context &c, int i, int k)
{
    const RECT both = Hull(c.blocks[i].rect, c.blocks[k].rect);
    for (int other = 0; other < c.blockCount; ++other)
        if (const Block &b = c.blocks[other];
            other != i && other != k && b.active && IsTextLike(b) && Overlap(b.rect, both))
            return false;
    return true;
}

bool join_two(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        for (int k = 0; k < c.blockCount; ++k) {
            Block &left = c.blocks[i], &right = c.blocks[k];
            if (i == k || !is_plain_text(left) || !is_plain_text(right) ||
                !stand_around_black(c, left.rect, right.rect) || !lie_alone(c, i, k))
                continue;
            left.rect = Hull(left.rect, right.rect);
            left.seq = std::min(left.seq, right.seq);
            left.type = TEXT;
            TakeLines(c, i, k);
            right.active = REMOVED;
            return true;
        }
    return false;
}

} // namespace

void JoinAroundBlack(Context &c)
{
    while (join_two(c)) {}
    DropEmptyBlocks(c);
}

} // namespace decomp
