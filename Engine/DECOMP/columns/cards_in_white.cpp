// Cards with nothing but white around them: texts side by side that begin level again and again, with more white between their rows
// than within them. Columns do so once by chance. Entries of lists have a line or two; a card is higher.
//
// Less white will do where those above end at different heights, since text that goes on in its column begins where it can.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

constexpr int FIFTH = 5;       // of an inch
constexpr int LEAST_WHITE = 2; // fifths of an inch between two rows
constexpr int UNEVEN = 65;     // hundredths of a fifth of an inch: a line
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

bool end_unevenly(const Texts &cards, int fifth)
{
    const auto [least, most] = std::minmax_element(cards.begin(), cards.end(),
                                                   [](const RECT &a, const RECT &b) { return a.bottom < b.bottom; });
    return 100 * (most->bottom - least->bottom) > UNEVEN * fifth;
}

// Times and terms are narrower than what stands beside them.
bool are_alike(const std::vector<Texts> &rows)
{
    constexpr int NARROWEST = 50; // hundredths of the widest column
    std::vector<int> widths;
    for (size_t column = 0; column < rows[0].size(); ++column) {
        RECT all{};
        for (const Texts &cards : rows)
            all = Hull(all, cards[column]);
        widths.push_back(Width(all));
    }
    const auto [least, most] = std::minmax_element(widths.begin(), widths.end());
    return 100 * *least > NARROWEST * *most;
}

struct Found {
    std::vector<Texts> rows; // of cards; the last ones may be empty
    std::vector<Span> gaps;  // between them
    int uneven = 0;          // rows above others
};

// Rows that leave the same gaps free, from this one on. None for fewer than three.
Found cards_from(const std::vector<Texts> &rows, size_t first, const Span &page, int fifth)
{
    Found found;
    found.gaps = gaps_in({page}, rows[first], fifth / 2);
    std::erase_if(found.gaps, [&](const Span &gap) { return gap.left == page.left || gap.right == page.right; });
    size_t end = first;
    for (; end < rows.size(); ++end) {
        const std::vector<Span> inAll = gaps_in(found.gaps, rows[end], fifth / 2);
        if (inAll.empty() || !are_cards(cards_of(rows[end], inAll), fifth, end > first))
            break;
        found.gaps = inAll;
    }
    if (end - first < FEWEST_ROWS)
        return {};
    for (size_t row = first; row < end; ++row) {
        found.rows.push_back(cards_of(rows[row], found.gaps));
        found.uneven += row + 1 < end && end_unevenly(found.rows.back(), fifth);
    }
    return are_alike(found.rows) ? found : Found();
}

// Blocks may lie across several cards.
Texts texts_of(const Context &c)
{
    Texts texts;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; IsTextLike(b)) {
            const bool table = b.table || b.type == TABLE;
            const std::vector<RECT> parts = table ? std::vector<RECT>{b.rect} : c.words.in(b.rect);
            texts.insert(texts.end(), parts.begin(), parts.end());
        }
    return texts;
}

Found find(const Context &c, const Texts &texts, int white, int leastUneven)
{
    const std::vector<Texts> rows = rows_of(texts, white);
    for (size_t first = 0; first + FEWEST_ROWS <= rows.size(); ++first)
        if (Found found = cards_from(rows, first, {c.area.left, c.area.right}, c.unit / FIFTH);
            !found.rows.empty() && found.uneven >= leastUneven)
            return found;
    return {};
}

} // namespace

void FindCardsInWhite(Context &c)
{
    constexpr int FEWEST_UNEVEN = 2; // rows
    if (!AreasOf(c, CARDS).empty())
        return;
    const int fifth = c.unit / FIFTH;
    const Texts texts = texts_of(c);
    Found found = find(c, texts, LEAST_WHITE * fifth, 0);
    if (found.rows.empty())
        found = find(c, texts, fifth, FEWEST_UNEVEN);
    for (const Texts &row : found.rows) {
        RECT all{};
        for (const RECT &card : row)
            if (!Empty(card)) {
                c.areas.push_back({CARDS, card});
                all = Hull(all, card);
            }
        for (const Span &gap : found.gaps)
            AddAlley(
                c.alleys,
                {.rect = {gap.left, all.top, gap.right, all.bottom}, .wordHeight = c.words.height(), .sparse = true});
    }
}

} // namespace decomp
