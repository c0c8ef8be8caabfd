// A passage that was blackened stands between words of one line: what lies on its two sides is one text, no columns.
#include "DECOMP/real_pages/black_share.h"
#include "DECOMP/real_pages/joined_texts.h"
#include "DECOMP/steps.h"
#include "DECOMP/words/block_lines.h"

namespace decomp {

namespace {

constexpr double BLACKENED = 0.65; // of what lies between two texts: bars leave some white between lines, pictures more
constexpr int NARROWEST = 3;       // a third of a letter's height: what touches a picture's edge stands beside it
constexpr double HIGHEST = 1.5;    // inches: what is higher is a picture that text runs around

bool on_photograph(const Context &c, const RECT &r)
{
    return std::any_of(c.photographs.begin(), c.photographs.end(), [&](const RECT &p) { return Overlap(p, r); });
}

// In most of their rows.
bool stand_around_black(const Context &c, const RECT &left, const RECT &right)
{
    const RECT between = {left.right, std::max(left.top, right.top), right.left, std::min(left.bottom, right.bottom)};
    return NARROWEST * Width(between) > c.words.height() && Height(between) > 0 && Height(between) < HIGHEST * c.yres &&
           2 * Height(between) > std::min(Height(left), Height(right)) && !on_photograph(c, between) &&
           BlackShare(c, between) > BLACKENED;
}

bool join_two(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        for (int k = 0; k < c.blockCount; ++k) {
            const Block &left = c.blocks[i], &right = c.blocks[k];
            if (i != k && IsPlainText(left) && IsPlainText(right) && stand_around_black(c, left.rect, right.rect) &&
                HoldsOnly(c, Hull(left.rect, right.rect), {i, k})) {
                JoinTexts(c, {i, k});
                return true;
            }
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
