// Headlines that are one block with the text below them, though they stand over the columns beside it, too: such a block would
// be a part of its column, and the article above it would go on there.
#include "DECOMP/order/order.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FIFTH = 5; // of an inch

const RECT &line(const Context &c, const Block &b, int l) { return c.lines[b.firstLine + l].rect; }

// Its first line is in larger print than the others.
bool begins_with_headline(const Context &c, const Block &b)
{
    constexpr int FEWEST_LINES = 3;
    constexpr int LARGER = 120; // hundredths of the other lines' height
    if (!IsPlainText(b) || b.lineCount < FEWEST_LINES)
        return false;
    const auto height = [&](int l) { return UsualHeight(c.words.in(Widened(line(c, b, l), 1))); };
    std::vector<int> others;
    for (int l = 1; l < b.lineCount; ++l)
        others.push_back(height(l));
    return 100 * height(0) > LARGER * median(others);
}

bool stands_over_columns(const Context &c, const Block &b)
{
    const RECT headline = line(c, b, 0), next = line(c, b, 1);
    std::vector<RECT> texts = {headline, {b.rect.left, next.top, b.rect.right, b.rect.bottom}};
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &other = c.blocks[i]; &other != &b && (IsTextLike(other) || IsPicture(other)))
            texts.push_back(other.rect);
    return !Empty(HeadedColumns(headline, texts, c.unit / FIFTH));
}

} // namespace

void CutOffHeadlines(Context &c)
{
    for (int i = 0, end = c.blockCount; i < end; ++i) {
        stop_point();
        if (const Block &b = c.blocks[i]; begins_with_headline(c, b) && stands_over_columns(c, b))
            SplitBlockAt(c, i, line(c, b, 1).top, FIT_LEFT | FIT_RIGHT, FIT_LEFT | FIT_RIGHT);
    }
}

} // namespace decomp
