// Words are phrases here, as long as no gap parts them (columns/phrases.cpp). A layout that cuts one must not pass for one that
// does not, so each half has its place.
#include <algorithm>
#include <climits>
#include <numeric>

#include "DECOMP/order/order.h"
#include "img.h"

namespace decomp {

namespace {

// Both are negative, so neither can be mistaken for the index of a word's half.
constexpr int END = -1, UNREAD = -2; // instead of the next word

struct Place {
    int block = INT_MAX, cell = 0; // no block: pictures are not read
    auto operator<=>(const Place &) const = default;
    bool is_read() const { return block != INT_MAX; }
};

// The right and lower edges are outside, so a point on the common edge of two cells is in one of
// them.
bool holds(const RECT &r, int x, int y) { return x >= r.left && x < r.right && y >= r.top && y < r.bottom; }

// The blocks that are read, in this order.
std::vector<const Block *> texts_of(const Context &layout)
{
    std::vector<const Block *> texts;
    for (int i = 0; i < layout.blockCount; ++i)
        if (const Block &b = layout.blocks[i]; b.active && IsTextLike(b))
            texts.push_back(&b);
    std::stable_sort(texts.begin(), texts.end(), [](const Block *a, const Block *b) { return a->seq < b->seq; });
    return texts;
}

Place place_in(const std::vector<const Block *> &texts, int x, int y)
{
    // Where blocks overlap, the one that is read first gets the point.
    const auto text = std::find_if(texts.begin(), texts.end(), [&](const Block *b) { return holds(b->rect, x, y); });
    if (text == texts.end())
        return {};
    const Block &b = **text;
    Place place{int(text - texts.begin())};
    if (b.table) {
        const std::vector<CELL_INFO> &cells = b.table->Cells();
        // Cells are measured from the block's corner. A point in no cell gets the number of cells
        // and so comes behind all of them.
        place.cell =
            int(std::find_if(cells.begin(), cells.end(),
                             [&](const CELL_INFO &cell) { return holds(cell.rect, x - b.rect.left, y - b.rect.top); }) -
                cells.begin());
    }
    return place;
}

} // namespace

WordOrder::WordOrder(const Context &layout, const PageWords &words, double scale)
{
    const std::vector<const Block *> texts = texts_of(layout);
    const double factor = layout.scale / scale;
    std::vector<Place> places;
    for (const Row &row : words.rows())
        for (const RECT &word : row.words)
            for (const int quarter : {1, 3}) {
                // A word from 100 to 180 is looked up at 120 and 160, so a column edge at 140 puts
                // its halves into different blocks.
                const int x = word.left + quarter * Width(word) / 4, y = (word.top + word.bottom) / 2;
                places.push_back(place_in(texts, int(x * factor), int(y * factor)));
                widths_.push_back(Width(word));
            }
    std::vector<int> order(places.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return places[size_t(a)] < places[size_t(b)]; });
    next_.assign(places.size(), UNREAD);
    int next = END;
    // From the end backwards, so that the follower is known: the order 4, 7, 2 gives 2 the END, 7
    // the 2 and 4 the 7. Halves outside the texts stay UNREAD and break no chain.
    for (size_t i = order.size(); i-- > 0;)
        if (const size_t word = size_t(order[i]); places[word].is_read()) {
            next_[word] = next;
            next = order[i];
        }
}

double WordOrder::difference(const WordOrder &other) const
{
    int64_t all = 0, different = 0;
    for (size_t i = 0; i < next_.size(); ++i) {
        all += widths_[i];
        // Both orders must come from the same words, since index i has to mean the same half.
        // Followers are compared, not positions: of four equal halves read 0 1 2 3 or 2 3 0 1,
        // only 1 and 3 differ, which makes 50.
        different += next_[i] == other.next_[i] ? 0 : widths_[i];
    }
    return all ? 100. * double(different) / double(all) : 0;
}

int64_t WordOrder::read() const
{
    int64_t read = 0;
    for (size_t i = 0; i < next_.size(); ++i)
        read += next_[i] == UNREAD ? 0 : widths_[i];
    return read;
}

} // namespace decomp
