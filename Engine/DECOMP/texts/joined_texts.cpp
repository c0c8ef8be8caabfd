// Texts that belong together become one again, such as the two sides of a blackened passage: it stands between words of one line,
// so that they are no columns.
#include "DECOMP/columns/columns.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/texts/texts.h"

namespace decomp {

bool IsPlainText(const Block &b) { return b.active && IsTextLike(b) && !b.table && b.type != TABLE && !b.passFlags; }

bool HoldsOnly(const Context &c, const RECT &area, const std::vector<int> &texts)
{
    if (std::ranges::count_if(AreasOf(c, CARDS), [&](const RECT &card) { return Overlap(card, area); }) > 1)
        return false; // each is read for itself
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active && IsTextLike(b) && Overlap(b.rect, area) &&
                                          std::find(texts.begin(), texts.end(), i) == texts.end())
            return false;
    return true;
}

int JoinTexts(Context &c, const std::vector<int> &texts)
{
    const int first =
        *std::min_element(texts.begin(), texts.end(), [&](int a, int b) { return c.blocks[a].seq < c.blocks[b].seq; });
    c.blocks[first].type = TEXT;
    for (const int i : texts)
        if (i != first) {
            c.blocks[first].rect = Hull(c.blocks[first].rect, c.blocks[i].rect);
            TakeLines(c, first, i);
            c.blocks[i].active = REMOVED;
        }
    return first;
}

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
