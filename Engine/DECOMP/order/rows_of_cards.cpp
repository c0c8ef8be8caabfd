// Cards of a catalogue are read one after the other, row by row, whatever the lines and the white on the page say of columns.
//
// For the order of the page a row of them is one text; what a card holds is ordered for itself.
#include "DECOMP/order/order.h"

namespace decomp {

namespace {

struct Card {
    RECT rect{};
    std::vector<Block> content{};
};
// Pictures are kept for the row, not for a card, since they are put behind all the text in the
// end.
struct CardRow {
    RECT rect{};
    std::vector<Card> cards{};
    std::vector<Block> pictures{};
};

// Expects the cards in reading order, as each is compared with the last row only. A card opens a
// new row if it begins below that row or left of its right edge: after cards from 0 to 400 and 420
// to 800, one at 0 does.
std::vector<CardRow> rows_of(const std::vector<RECT> &cards)
{
    std::vector<CardRow> rows;
    for (const RECT &card : cards) {
        if (rows.empty() || rows.back().rect.bottom <= card.top || card.left < rows.back().rect.right)
            rows.emplace_back();
        rows.back().cards.push_back({card});
        rows.back().rect = Hull(rows.back().rect, card);
    }
    return rows;
}

// More than half of the first area must lie in the second, so swapping the arguments asks
// something else.
bool lies_in(const RECT &text, const RECT &area) { return 2 * Area(Intersect(text, area)) > Area(text); }

// Not where a text is much larger.
bool holds_its_texts(const CardRow &row, const std::vector<Block> &blocks)
{
    return std::none_of(blocks.begin(), blocks.end(), [&](const Block &b) {
        return IsTextLike(b) && !lies_in(b.rect, row.rect) && lies_in(row.rect, b.rect);
    });
}

// Blocks that are neither text nor picture stay with the page.
void take_content(CardRow &row, std::vector<Block> &blocks)
{
    std::erase_if(blocks, [&](const Block &b) {
        if (!(IsTextLike(b) || IsPicture(b)) || !lies_in(b.rect, row.rect))
            return false;
        if (IsPicture(b)) {
            row.pictures.push_back(b);
            return true;
        }
        const auto common = [&](const Card &card) { return Area(Intersect(card.rect, b.rect)); };
        // The card that shares the most area gets the text; on a tie, or if none shares any, the
        // first one does.
        std::max_element(row.cards.begin(), row.cards.end(), [&](const Card &a, const Card &b) {
            return common(a) < common(b);
        })->content.push_back(b);
        return true;
    });
}

} // namespace

void OrderWithCards(std::vector<Block> &blocks, const std::vector<RECT> &cards, const OrderPage &page)
{
    std::vector<CardRow> rows = rows_of(cards);
    // Done before any content is taken. The texts of a dropped row stay among the blocks and are
    // ordered with the page.
    std::erase_if(rows, [&](const CardRow &row) { return !holds_its_texts(row, blocks); });
    for (CardRow &row : rows) {
        take_content(row, blocks);
        Block whole;
        whole.type = TEXT;
        whole.active = LIVE;
        whole.subKind = BOX_TOP;
        whole.rect = whole.inner = row.rect;
        blocks.push_back(whole);
    }
    OrderWithFrames(blocks, page);
    std::vector<Block> order, pictures;
    for (const Block &b : blocks) {
        // The row is found again by the type, subKind and rectangle given to it above, so these
        // must come through the ordering unchanged.
        const auto row = std::find_if(rows.begin(), rows.end(), [&](const CardRow &r) {
            return b.type == TEXT && b.subKind == BOX_TOP && SameRect(r.rect, b.rect);
        });
        if (row == rows.end()) {
            order.push_back(b);
            continue;
        }
        for (Card &card : row->cards) {
            OrderWithFrames(card.content, page);
            order.insert(order.end(), card.content.begin(), card.content.end());
        }
        pictures.insert(pictures.end(), row->pictures.begin(), row->pictures.end());
    }
    order.insert(order.end(), pictures.begin(), pictures.end());
    // One count runs through page, cards and pictures, in place of the numbers from the separate
    // orderings.
    for (size_t i = 0; i < order.size(); ++i)
        order[i].seq = int(i) + 1;
    blocks = std::move(order);
}

} // namespace decomp
