// The blocks of a page in the order in which they are read.
#include "DECOMP/ink/ink.h"
#include "DECOMP/order/order.h"

namespace decomp {

namespace {

// "Signature ______" reaches as far as its line to write on, and ends the columns above it.
RECT with_lines_to_write_on(const Context &c, const RECT &text)
{
    constexpr int HIGHEST = 6; // heights of a letter: beside a higher text the line belongs to a quotation
    constexpr int REACH = 10;  // a tenth of an inch
    const int height = c.words.height(), reach = c.xres / REACH;
    RECT all = text;
    if (Height(text) > HIGHEST * height)
        return text;
    for (const RuleLine &rule : c.horizontalRules) {
        const int end = rule.x + rule.length;
        if (rule.x > text.left + height && rule.x < text.right + reach && end > all.right && rule.y > text.top &&
            rule.y < text.bottom + height / 2 && !c.words.any_in({rule.x + reach / 2, rule.y - height, end, rule.y}))
            all.right = end;
    }
    return all;
}

// On a dark bar at the head of a slide, which reaches the edges of the sheet as shadows do.
bool is_title_at_edge(const Context &c, const Block &b)
{
    constexpr int NEAR = 50; // a fiftieth of an inch
    return IsTextLike(b) && b.rect.top <= c.unit / NEAR && Width(b.rect) > Height(b.rect) && IsPrint(c, b.rect);
}

// Captions are read where they stand: whether text under a picture is taken for one differs from scan to scan.
std::vector<Block> in_reading_order(const Context &c, std::vector<Block> blocks)
{
    constexpr int SHORT_UNIT = 5, BAND_UNIT = 4; // a fifth of an inch, a quarter
    const std::vector<RECT> interruptions = FindInterruptions(c, blocks);
    std::vector<std::pair<RECT, RECT>> widened; // and what they were
    for (Block &b : blocks) {
        b.link2 = b.type == CAPTION;
        b.type = b.link2 ? char(TEXT) : b.type;
        if (const RECT own = b.rect; b.type == TEXT && !SameRect(b.rect = with_lines_to_write_on(c, own), own))
            widened.emplace_back(b.rect, own);
    }
    std::vector<RECT> titles;
    for (const Block &b : blocks)
        if (is_title_at_edge(c, b))
            titles.push_back(b.rect);
    for (const RuleLine &rule : c.horizontalRules) { // many have left the blocks by now, and still part the page
        Block line;
        line.type = RULE;
        line.subKind = HORIZONTAL_RULE;
        line.rect = {rule.x1, std::min(rule.y1, rule.y2), rule.x2, std::max(rule.y1, rule.y2) + 1};
        blocks.push_back(line);
    }
    const std::vector<RECT> decks = AreasOf(c, DECKS);
    OrderWithCards(blocks, AreasOf(c, CARDS),
                   {c.pageWidth, c.pageHeight, c.unit / SHORT_UNIT, c.unit / BAND_UNIT, &c.alleys, &interruptions,
                    false, &titles, &decks});
    for (Block &b : blocks) {
        b.type = b.link2 ? char(CAPTION) : b.type;
        for (const auto &[wide, own] : widened)
            if (SameRect(b.rect, wide))
                b.rect = own;
    }
    return blocks;
}

} // namespace

void PutInReadingOrder(Context &c)
{
    const std::vector<Block> blocks = in_reading_order(c, {c.blocks.begin(), c.blocks.begin() + c.blockCount});
    std::copy(blocks.begin(), blocks.end(), c.blocks.begin());
    c.blockCount = int(blocks.size());
    c.firstWorking = 0;
}

int BlockReadBefore(const Context &c, const RECT &text)
{
    std::vector<Block> blocks(c.blocks.begin(), c.blocks.begin() + c.blockCount);
    Block added;
    added.rect = text;
    added.type = TEXT;
    added.active = LIVE;
    blocks.push_back(added);
    int before = -1;
    for (const Block &b : in_reading_order(c, std::move(blocks))) {
        if (SameRect(b.rect, text))
            break;
        for (int i = 0; i < c.blockCount; ++i)
            if (IsTextLike(c.blocks[i]) && SameRect(c.blocks[i].rect, b.rect))
                before = i;
    }
    return before;
}

} // namespace decomp
