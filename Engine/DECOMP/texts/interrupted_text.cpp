// Whole words go to the part that holds their middle.
#include "DECOMP/texts/interrupted_text.h"

#include "DECOMP/texts/texts.h"

namespace decomp {

namespace {

Part part_of(const RECT &word, const RECT &obstacle)
{
    const int x = (word.left + word.right) / 2, y = (word.top + word.bottom) / 2;
    if (y < obstacle.top)
        return ABOVE;
    if (y >= obstacle.bottom)
        return BELOW;
    if (Width(word) < Width(obstacle) && x >= obstacle.left && x < obstacle.right)
        return INSIDE;
    return 2 * x < obstacle.left + obstacle.right ? LEFT : RIGHT;
}

// Captions and what lies across columns is cut out of the text around it later on.
std::vector<RECT> texts_apart(const Context &c)
{
    std::vector<RECT> apart;
    for (int i = 0; i < c.blockCount; ++i)
        if (c.blocks[i].active && c.blocks[i].passFlags)
            apart.push_back(c.blocks[i].rect);
    return apart;
}

// Long letters reach into the next line.
void keep_apart(RECT &upper, RECT &lower)
{
    if (Empty(upper) || Empty(lower) || upper.bottom < lower.top)
        return;
    upper.bottom = (upper.bottom + lower.top) / 2;
    lower.top = upper.bottom + 1;
}

} // namespace

TextAround::TextAround(const Context &c, const Block &b, const RECT &obstacle)
{
    const std::vector<RECT> apart = texts_apart(c);
    for (const RECT &word : WordsOf(c, b)) {
        if (std::any_of(apart.begin(), apart.end(), [&](const RECT &r) { return Contains(r, word); })) {
            ++wordsApart;
            continue;
        }
        const Part part = part_of(word, obstacle);
        rects[part] = Hull(rects[part], word);
        ++words[part];
    }
    for (const auto &[upper, lower] : {std::pair(ABOVE, LEFT), {ABOVE, RIGHT}, {LEFT, BELOW}, {RIGHT, BELOW}})
        keep_apart(rects[upper], rects[lower]);
}

bool ReplaceByParts(Context &c, int i, const TextAround &text)
{
    if (c.blockCount + PARTS > Context::MAX_BLOCKS)
        return false;
    Block part = c.blocks[i];
    part.table = nullptr;
    part.type = TEXT;
    part.flags &= FIXED_PITCH;
    DeleteBlock(c, i);
    for (const Part p : {ABOVE, LEFT, RIGHT, BELOW})
        if (part.rect = text.rects[p]; !Empty(part.rect))
            AppendBlockCopy(c, part);
    return true;
}

} // namespace decomp
