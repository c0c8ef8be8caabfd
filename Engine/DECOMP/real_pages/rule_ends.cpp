// Head and foot of a table are drawn over all its columns. What stands far beyond the ends of these lines is no part of
// it; notes below the table may hang out a little.
#include "DECOMP/tables/tables.h"
#include "DECOMP/words/block_lines.h"

namespace decomp {

namespace {

// What all longer lines in a block cover; empty for less than two. Where none of them goes from end to end, they are
// pieces of pale lines, and nobody knows where those end.
RECT ruled_area(const Context &c, const Block &b)
{
    RECT ruled{};
    std::vector<int> lengths;
    for (const RuleLine &rule : c.horizontalRules) {
        const RECT line = {rule.x, rule.y, rule.x + rule.length, rule.y + 1};
        if (rule.length < c.xres || !Overlap(line, b.rect))
            continue;
        ruled = Hull(ruled, line);
        lengths.push_back(rule.length);
    }
    const bool whole =
        std::any_of(lengths.begin(), lengths.end(), [&](int length) { return 10 * length >= 9 * Width(ruled); });
    return lengths.size() > 1 && whole ? ruled : RECT{};
}

} // namespace

int BetweenHeads(const Context &c, const RECT &area, const std::vector<RECT> &texts)
{
    const int near = c.xres / 20;
    for (const RuleLine &left : c.horizontalRules)
        for (const RuleLine &right : c.horizontalRules) {
            const int end = left.x + left.length;
            if (left.y < area.top || left.y > area.bottom || std::abs(left.y - right.y) > near ||
                right.x - end < near || std::min(left.length, right.length) < c.xres)
                continue;
            bool sides[2] = {};
            const bool apart = std::all_of(texts.begin(), texts.end(), [&](const RECT &text) {
                const bool before = text.left > left.x - near && text.right < end + near;
                const bool behind = text.left > right.x - near && text.right < right.x + right.length + near;
                sides[0] |= before;
                sides[1] |= behind;
                return before || behind;
            });
            if (apart && sides[0] && sides[1])
                return (end + right.x) / 2;
        }
    return -1;
}

int EndOfRules(const Context &c, const Block &b)
{
    std::vector<RECT> words = WordsOf(c, b);
    if (const int middle = BetweenHeads(c, b.rect, words); middle >= 0)
        return middle;
    const RECT ruled = ruled_area(c, b);
    if (Empty(ruled))
        return -1;
    const int far = c.xres / 2;
    std::sort(words.begin(), words.end(), [](const RECT &x, const RECT &y) { return x.right > y.right; });
    int edge = ruled.left;
    for (const RECT &word : words) {
        if (edge - word.right > far)
            return word.right - b.rect.left > c.xres ? (edge + word.right) / 2 : -1;
        edge = std::min(edge, int(word.left));
    }
    std::sort(words.begin(), words.end(), [](const RECT &x, const RECT &y) { return x.left < y.left; });
    edge = ruled.right;
    for (const RECT &word : words) {
        if (word.left - edge > far)
            return b.rect.right - word.left > c.xres ? (edge + word.left) / 2 : -1;
        edge = std::max(edge, int(word.right));
    }
    return -1;
}

} // namespace decomp
