// Cards with nothing but white around them: texts side by side that begin level again and again, with more white between their rows
// than within them. Columns do so once by chance. Entries of lists have a line or two; a card is higher.
#include "DECOMP/columns/columns.h"

namespace decomp {

namespace {

constexpr int FIFTH = 5;       // of an inch
constexpr int LEAST_WHITE = 2; // fifths of an inch between two rows
constexpr int LOWEST = 2;      // fifths of an inch, of a card
constexpr int LEVEL = 4;       // a quarter of a fifth of an inch
constexpr int FEWEST_ROWS = 3;

using Texts = std::vector<RECT>;

std::vector<Texts> rows_of(Texts texts, int white)
{
    std::sort(texts.begin(), texts.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    std::vector<Texts> rows;
    int bottom = 0;
    for (const RECT &text : texts) {
        if (rows.empty() || text.top - bottom >= white)
            rows.emplace_back();
        rows.back().push_back(text);
        bottom = std::max(bottom, int(text.bottom));
    }
    return rows;
}

std::vector<Span> gaps_in(const std::vector<Span> &gaps, const Texts &row, int least)
{
    std::vector<Span> fields;
    for (const RECT &text : row)
        fields.push_back({text.left, text.right});
    std::sort(fields.begin(), fields.end(), [](const Span &a, const Span &b) { return a.left < b.left; });
    return FreeOf(gaps, fields, least);
}

// What stands between the gaps, from left to right.
Texts cards_of(const Texts &row, const std::vector<Span> &gaps)
{
    Texts cards(gaps.size() + 1);
    for (const RECT &text : row) {
        const auto is_before = [&](const Span &gap) { return gap.right <= text.left; };
        RECT &card = cards[size_t(std::count_if(gaps.begin(), gaps.end(), is_before))];
        card = Hull(card, text);
    }
    return cards;
}

// The last row may end before the others.
bool are_cards(const Texts &cards, int fifth, bool last)
{
    const RECT *first = nullptr;
    size_t count = 0;
    for (const RECT &card : cards) {
        if (Empty(card))
            break;
        if (Height(card) < LOWEST * fifth || (first && !Near(card.top, first->top, fifth / LEVEL)))
            return false;
        first = first ? first : &card;
        ++count;
    }
    return count == cards.size() || (last && count);
}

// Rows that leave the same gaps free, from this one on. Empty for fewer than three.
Texts cards_from(const std::vector<Texts> &rows, size_t first, const Span &page, int fifth)
{
    std::vector<Span> gaps = gaps_in({page}, rows[first], fifth / 2);
    std::erase_if(gaps, [&](const Span &gap) { return gap.left == page.left || gap.right == page.right; });
    size_t end = first;
    for (; end < rows.size(); ++end) {
        const std::vector<Span> inAll = gaps_in(gaps, rows[end], fifth / 2);
        if (inAll.empty() || !are_cards(cards_of(rows[end], inAll), fifth, end > first))
            break;
        gaps = inAll;
    }
    Texts cards;
    for (size_t row = first; row < end && end - first >= FEWEST_ROWS; ++row)
        for (const RECT &card : cards_of(rows[row], gaps))
            if (!Empty(card))
                cards.push_back(card);
    return cards;
}

} // namespace

void FindCardsInWhite(Context &c)
{
    const int fifth = c.unit / FIFTH;
    Texts texts;
    for (int i = 0; i < c.blockCount; ++i)
        if (IsTextLike(c.blocks[i]))
            texts.push_back(c.blocks[i].rect);
    const std::vector<Texts> rows = rows_of(texts, LEAST_WHITE * fifth);
    for (size_t first = 0; first < rows.size() && c.cards.empty(); ++first)
        c.cards = cards_from(rows, first, {c.area.left, c.area.right}, fifth);
}

} // namespace decomp
