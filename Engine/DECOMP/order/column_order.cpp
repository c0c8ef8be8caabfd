// The order in which a person reads the texts of a page.
//
// Two questions put any two texts in order. Where one lies above the other, in the same column or across it, it comes
// first. Where they stand side by side, the left one comes first, also when it begins further down: columns are read one
// after the other. That ends where something reaches across both, a headline, a ruling line or the end of the columns,
// and it does not hold for what merely stands on the right, such as the date of a letter.
//
// Advertisements and quotations that interrupt columns are left out of this (page_texts.h), and read after what stands around
// them. Where columns end is found first (column_ends.cpp).
#include "DECOMP/order/order.h"
#include "DECOMP/order/page_texts.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int FIRST_PICTURE_NUMBER = 100;
constexpr int FEWEST_LABELS = 4; // that begin level with their texts
constexpr int LABELS = 60;       // and more of a hundred texts in their column that have others beside them
constexpr int HIGHEST_LABEL = 3; // fifths of an inch

class Columns {
public:
    Columns(const std::vector<Block> &blocks, const OrderPage &page)
        : page_(blocks, page), texts_(page_.texts), pictures_(page_.pictures), slack_(page_.slack),
          short_(page_.shortUnit), alleys_(page.alleys ? *page.alleys : std::vector<Alley>()),
          decks_(page.decks ? *page.decks : std::vector<RECT>()), separators_(FindEndsOfColumns(page_, page, alleys_))
    {
        separators_.insert(separators_.end(), page_.rules.begin(), page_.rules.end());
        for (const std::vector<Block> *blocks : {&texts_, &pictures_})
            for (const Block &b : *blocks)
                if (!page_.is_interruption(b.rect))
                    separators_.push_back(b.rect);
        std::stable_sort(page_.texts.begin(), page_.texts.end(),
                         [](const Block &a, const Block &b) { return a.rect.top < b.rect.top; });
        find_labels();
    }

    std::vector<Block> sorted()
    {
        states_.assign(texts_.size(), State::Waiting);
        opened_.assign(page_.openings.size(), false);
        for (size_t i = 0; i < texts_.size(); ++i)
            read(i);
        for (const Block &b : page_.inserts)
            read_insert(b);
        int number = 0;
        for (Block &b : order_)
            b.seq = ++number;
        number = std::max(FIRST_PICTURE_NUMBER, number + 1);
        for (std::vector<Block> *last : {&page_.shadows, &page_.pictures})
            for (Block &b : *last) {
                b.seq = number++;
                order_.push_back(b);
            }
        return std::move(order_);
    }

private:
    enum class State {
        Waiting,
        Open, // what comes before it is being read
        Read
    };

    // What comes before a text is read before it. Side by side that may go round in a circle; then a text still waits for
    // those above it in its column.
    void read(size_t i)
    {
        if (states_[i] != State::Waiting || goes_on_below_open(texts_[i].rect))
            return;
        stop_point();
        states_[i] = State::Open;
        for (size_t k = 0; k < texts_.size(); ++k)
            if (states_[k] == State::Waiting && comes_before(texts_[k].rect, texts_[i].rect))
                read(k);
        states_[i] = State::Read;
        for (size_t k = 0; k < page_.openings.size(); ++k)
            if (const Block &b = page_.openings[k]; !opened_[k] && page_.introduces(b.rect, texts_[i].rect)) {
                opened_[k] = true; // the second line of a headline may be a text of its own
                order_.push_back(b);
            }
        order_.push_back(texts_[i]);
    }

    bool goes_on_below_open(const RECT &text) const
    {
        for (size_t k = 0; k < texts_.size(); ++k)
            if (states_[k] == State::Open && across(texts_[k].rect, text) && texts_[k].rect.bottom <= text.top + slack_)
                return true;
        return false;
    }

    void read_insert(const Block &insert)
    {
        const RECT &r = insert.rect;
        const auto ends_above = [&](const Block &b) { // but for a headline of the whole page
            return across(b.rect, r) && b.rect.top < r.top && Width(b.rect) <= Width(r);
        };
        const auto goes_on_below = [&](const Block &b) {
            return OverlapDown(b.rect, r) && b.rect.right <= r.left + slack_ && b.rect.bottom > r.bottom;
        };
        const bool heads = std::none_of(order_.begin(), order_.end(), ends_above) && // the columns below it
                           std::any_of(order_.begin(), order_.end(), goes_on_below);
        const auto last = std::find_if(order_.rbegin(), order_.rend(), [&](const Block &b) {
            return OverlapDown(b.rect, r) || (across(b.rect, r) && (heads || b.rect.top < r.top));
        });
        auto at = last.base();
        if (at != order_.begin()) // not into a column that goes on close below, narrower or not
            for (const RECT column = std::prev(at)->rect; at != order_.end(); ++at)
                if (std::abs(page_.white_between(std::prev(at)->rect.bottom, at->rect.top, at->rect)) > short_ ||
                    at->rect.left < column.left - short_ || at->rect.right > column.right + short_)
                    break;
        order_.insert(at, insert);
    }

    bool across(const RECT &a, const RECT &b) const { return page_.across(a, b); }
    bool is_speck(const RECT &r) const { return Width(r) <= short_ && Height(r) <= short_; }

    bool is_deck(const RECT &text) const
    {
        return std::any_of(decks_.begin(), decks_.end(),
                           [&](const RECT &deck) { return Contains(Widened(deck, slack_), text); });
    }

    bool comes_before(const RECT &a, const RECT &b) const
    {
        if (!decks_.empty() && OverlapDown(a, b) && is_deck(a) != is_deck(b))
            return is_deck(a);
        if (across(a, b)) { // words of a picture may lie within a column
            const int common = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
            const bool within = 2 * common > std::min(Height(a), Height(b)) && std::abs(a.top - b.top) > slack_;
            return within ? a.top < b.top : a.top + a.bottom < b.top + b.bottom;
        }
        const RECT &left = a.left < b.left ? a : b, &right = a.left < b.left ? b : a;
        const bool rightFirst = right.bottom <= left.top + slack_ && !in_columns(left, right);
        if (rightFirst && (is_speck(left) || is_speck(right)))
            return false; // dust beside columns would draw their lower halves up to itself
        return rightFirst == (&a == &right);
    }

    // Of two texts the right one ends above the left one: whether they belong to columns that go on beside each other.
    // Nothing reaches across both between them, and neither column is narrow, as labels are, or holds next to nothing: a date,
    // a page number, a short heading before indented text.
    bool in_columns(const RECT &left, const RECT &right) const
    {
        constexpr int LEAST_TEXT = 3, NARROWEST = 6; // fifths of an inch: heights of its texts together, and its width
        int top = INT32_MIN, bottom = INT32_MAX;     // of what both columns belong to
        if (alley_between(left, right, true))
            return true;
        for (const RECT &s : separators_) {
            if (!across(s, left) || !across(s, right))
                continue;
            if (s.top >= right.bottom - slack_ && s.bottom <= left.top + slack_ && !runs_around(s, left, right))
                return false;
            if (is_title(left, s))
                return false;
            if (s.bottom <= right.top + slack_)
                top = std::max(top, int(s.bottom) - slack_);
            else if (s.top >= left.bottom - slack_)
                bottom = std::min(bottom, int(s.top) + slack_);
        }
        if (are_labels(left, right))
            return false;
        if (alley_between(left, right, false))
            return true;
        int heights[2] = {}, widths[2] = {};
        std::vector<RECT> sides[2];
        for (const std::vector<Block> *blocks : {&texts_, &page_.openings, &pictures_})
            for (const Block &b : *blocks)
                if (const RECT &r = b.rect; r.top >= top && r.bottom <= bottom && across(r, left) != across(r, right)) {
                    const bool side = across(r, right);
                    heights[side] += Height(r);
                    widths[side] = std::max(widths[side], Width(r));
                    sides[side].push_back(r);
                }
        const auto stands_beside_other = [&](const RECT &a) {
            return std::any_of(sides[1].begin(), sides[1].end(), [&](const RECT &b) { return OverlapDown(a, b); });
        };
        return std::any_of(sides[0].begin(), sides[0].end(), stands_beside_other) &&
               std::min(heights[0], heights[1]) >= LEAST_TEXT * short_ &&
               std::min(widths[0], widths[1]) >= NARROWEST * short_;
    }

    // A few lines that begin level with the text behind them.
    void find_labels()
    {
        for (const Block &label : texts_) {
            const Block *behind = nullptr;
            for (const Block &b : texts_)
                if (OverlapDown(b.rect, label.rect) && b.rect.left > label.rect.right - slack_ &&
                    (!behind || b.rect.left < behind->rect.left))
                    behind = &b;
            if (!behind)
                continue;
            const RECT &a = label.rect, &b = behind->rect;
            beside_.push_back({a, b});
            if (Height(a) <= HIGHEST_LABEL * short_ && Near(b.top, a.top, slack_))
                labels_.push_back({a, b});
        }
    }

    // Whether the texts in the wide column of one are named in the narrow column of the other, close to it.
    bool are_labels(const RECT &left, const RECT &right) const
    {
        constexpr int CLOSE = 2; // fifths of an inch
        RECT names{}, texts{};
        const auto in_columns = [&](const auto &row) {
            return across(row.first, left) && !across(row.first, right) && across(row.second, right) &&
                   !across(row.second, left);
        };
        const auto level = std::count_if(labels_.begin(), labels_.end(), [&](const auto &row) {
            texts = in_columns(row) ? Hull(texts, row.second) : texts;
            return in_columns(row);
        });
        if (level < FEWEST_LABELS)
            return false;
        const auto count = std::count_if(beside_.begin(), beside_.end(), in_columns);
        for (const Block &b : texts_)
            if (across(b.rect, left) && !across(b.rect, right))
                names = Hull(names, b.rect);
        return 100 * level >= LABELS * count && 2 * Width(names) < Width(texts) &&
               texts.left - names.right < CLOSE * short_;
    }

    // No line among few that stand far apart ends the columns beside them. Such texts may have grown to a box to write in.
    bool alley_between(const RECT &left, const RECT &right, bool sparse) const
    {
        return std::any_of(alleys_.begin(), alleys_.end(), [&](const Alley &alley) {
            const RECT &r = alley.rect;
            const bool isBefore = sparse ? left.right < r.right && left.top < r.bottom
                                         : left.right <= r.left + slack_ && left.bottom <= r.bottom + slack_;
            return alley.sparse >= sparse && isBefore && right.left >= r.right - slack_ && right.top >= r.top - slack_;
        });
    }

    // Words close above what reaches across the columns, and apart from the text above them. The mere end of columns has no
    // title: the last lines of a poem stand above it.
    bool is_title(const RECT &words, const RECT &below) const
    {
        constexpr int APART = 2;   // times the gap below them, and a tenth of an inch at least
        constexpr int HIGHEST = 2; // fifths of an inch: a large line
        const int gap = below.top - words.bottom;
        const RECT above = {words.left, words.top - std::max(APART * gap, short_ / 2), words.right, words.top};
        return below.bottom > below.top && gap >= -slack_ && gap < short_ && Height(words) <= HIGHEST * short_ &&
               std::none_of(texts_.begin(), texts_.end(), [&](const Block &b) { return Overlap(b.rect, above); });
    }

    // One of two columns goes on beside what lies between them.
    bool runs_around(const RECT &between, const RECT &left, const RECT &right) const
    {
        return std::any_of(texts_.begin(), texts_.end(), [&](const Block &b) {
            const RECT &r = b.rect;
            return 2 * (std::min(r.bottom, between.bottom) - std::max(r.top, between.top)) > Height(between) &&
                   !across(r, between) && across(r, left) != across(r, right);
        });
    }

    PageTexts page_;
    const std::vector<Block> &texts_, &pictures_;
    const int slack_, short_;
    std::vector<Alley> alleys_;
    const std::vector<RECT> decks_;
    std::vector<RECT> separators_;
    std::vector<std::pair<RECT, RECT>> beside_; // texts, and what stands behind them
    std::vector<std::pair<RECT, RECT>> labels_; // and the texts that they name
    std::vector<Block> order_;
    std::vector<State> states_;
    std::vector<bool> opened_; // openings that were read
};

} // namespace

void OrderInColumns(std::vector<Block> &blocks, const OrderPage &page) { blocks = Columns(blocks, page).sorted(); }

} // namespace decomp
