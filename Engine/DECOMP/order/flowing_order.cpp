// Columns that run around quotations, boxes and pictures, put in order by how their texts go on in each other.
//
// A reader follows a column down past whatever stands in its way, and then the next one; only a headline ends all columns that it
// stands over. This order is tried with fewer and fewer texts that count as headlines, and weighed against the one that the edges
// of the texts gave (order_of_page.cpp): by the sentences that go on from text to text (text_flow.cpp), and by the columns that
// are left though they go on below. It has to be clearly better, since ends of sentences tell little on a page of short texts.
#include "DECOMP/order/order.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FIFTH = 5;        // of an inch
constexpr int SAME_EDGE = 15;   // a fifteenth of an inch
constexpr int FEWEST_TEXTS = 4; // that run on
constexpr int MOST_TEXTS = 60;  // a page with more is a form or a list

// What an order costs, in the measure of GoesOn().
constexpr double LEFT_COLUMN = 1.2; // a text is not followed by the one below it, or does not follow the one above it
constexpr double TO_NEXT = 0.3, BACK = 0.7, UP = 5; // steps to the right, to the left, and upwards in the same column
constexpr double AS_BEFORE = 0.4;                   // less for what the edges of the texts say
constexpr double PAST_COLUMN = 5;                   // a column between two texts is read after both
constexpr double OVER_HEADLINE = 1;                 // headlines count as inserts
constexpr double BETTER = 2;                        // that the order has to be, to be taken

struct Text {
    RECT rect{};                // of a frame, with all that it holds
    RECT reach{};               // of a headline, with the columns that it heads
    std::vector<size_t> blocks; // in their order
    std::vector<RECT> lines;
    int lineHeight = 0;
    TextEnds ends;
    enum { HEAD, BODY, FOOT } place = BODY;
    bool framed = false;
    bool flows = false; // in the print of the page
    bool heads = false;
    bool inserted = false;            // across a gutter
    const Text *below = nullptr;      // in which its column goes on
    bool goesOnFromAbove = false;     // as another's `below`
    const Text *nextBefore = nullptr; // in the order that the edges gave
};

using Texts = std::vector<const Text *>;

class Flow {
public:
    Flow(const Context &c, const std::vector<Block> &blocks) : c_(c), fifth_(c.unit / FIFTH)
    {
        take_texts(blocks);
        find_places();
        if (!has_columns() || !AreasOf(c, CARDS).empty())
            return;
        find_headlines();
        find_inserts();
        runsAround_ = inserts_are_few();
        if (!runsAround_)
            return;
        find_columns();
        for (Text &t : texts_)
            if (t.flows)
                t.ends = EndsOf(c_, t.lines);
    }

    // The texts without those that are inserted, or nothing where the order stays.
    Texts better_order() const
    {
        Texts best;
        if (!runsAround_)
            return best;
        double least = cost(in_order_) - BETTER;
        const auto attempt = [&](double more, auto is_insert) {
            stop_point();
            Texts texts;
            std::copy_if(in_order_.begin(), in_order_.end(), std::back_inserter(texts),
                         [&](const Text *t) { return !is_insert(*t); });
            texts = down_columns(std::move(texts));
            if (const double found = more + cost(texts); found < least) {
                least = found;
                best = std::move(texts);
            }
        };
        attempt(0, [&](const Text &t) { return t.inserted && runs_beside(t); });
        attempt(0, [](const Text &t) { return t.inserted && !t.heads; });
        attempt(OVER_HEADLINE, [](const Text &t) { return t.inserted; });
        return best;
    }

private:
    struct Column {
        int left = 0, right = 0;
        RECT rect() const { return {left, 0, right, 1}; }
    };

    void take_texts(const std::vector<Block> &blocks)
    {
        constexpr int SMALLER = 80, LARGER = 120; // hundredths of a usual line's height
        constexpr int NARROWEST = 30;             // hundredths of an inch
        std::vector<int> heights;
        std::vector<std::vector<RECT>> lines;
        for (const Block &b : blocks) {
            lines.push_back(IsTextLike(b) ? lines_of(b.rect) : std::vector<RECT>());
            heights.insert(heights.end(), lines.back().size(), UsualHeight(lines.back()));
        }
        lineHeight_ = median(heights);
        const std::vector<RECT> pictures = pictures_of(blocks), frames = frames_of_page();
        const auto around = [&](const std::vector<RECT> &rects, const RECT &r) {
            return std::find_if(rects.begin(), rects.end(),
                                [&](const RECT &frame) { return Contains(Widened(frame, fifth_ / 4), r); });
        };
        for (size_t i = 0; i < blocks.size(); ++i) {
            const RECT &r = blocks[i].rect;
            if (!IsTextLike(blocks[i]) || around(pictures, r) != pictures.end())
                continue;
            hasTables_ |= blocks[i].type == TABLE;
            if (const auto frame = around(frames, r); frame != frames.end()) {
                add_to_frame(*frame, i);
                continue;
            }
            if ((Width(r) < fifth_ && Height(r) < fifth_) || 2 * Height(r) < lineHeight_)
                continue;
            Text text{r, r, {i}, lines[i], UsualHeight(lines[i])};
            const int height = 100 * text.lineHeight;
            text.flows =
                height > SMALLER * lineHeight_ && height < LARGER * lineHeight_ && 100 * Width(r) > NARROWEST * c_.unit;
            texts_.push_back(text);
        }
        for (const Text &text : texts_) {
            in_order_.push_back(&text);
            all_.push_back(text.rect);
        }
        for (const Block &b : blocks)
            if (IsTextLike(b) || IsPicture(b))
                all_.push_back(b.rect);
    }

    std::vector<RECT> lines_of(const RECT &text) const
    {
        constexpr int BEYOND = 4; // a quarter of a fifth of an inch: words may stand out of their block
        return decomp::Column(c_.words.in(Widened(text, fifth_ / BEYOND, fifth_ / BEYOND / 2))).lines;
    }

    static std::vector<RECT> pictures_of(const std::vector<Block> &blocks)
    {
        std::vector<RECT> pictures;
        for (const Block &b : blocks)
            if (IsPicture(b))
                pictures.push_back(b.rect);
        return pictures;
    }

    std::vector<RECT> frames_of_page() const
    {
        constexpr int AROUND_PAGE = 90; // hundredths of its width
        std::vector<RECT> frames = TurnedAreas(c_);
        for (const RuleBox &box : c_.boxes)
            frames.push_back(box.rect);
        std::erase_if(frames, [&](const RECT &r) {
            return 100 * Width(r) > AROUND_PAGE * c_.pageWidth || 2 * Height(r) > c_.pageHeight;
        });
        return frames;
    }

    void add_to_frame(const RECT &frame, size_t block)
    {
        auto known = std::find_if(texts_.begin(), texts_.end(),
                                  [&](const Text &t) { return t.framed && SameRect(t.rect, frame); });
        if (known == texts_.end()) {
            Text text;
            text.rect = text.reach = frame;
            text.framed = true;
            known = texts_.insert(texts_.end(), text);
        }
        known->blocks.push_back(block);
    }

    // Two of one width at least, side by side. Tables are read in rows.
    bool has_columns() const
    {
        constexpr int NARROWEST = 120; // hundredths of an inch
        constexpr int ONE_WIDTH = 80;  // hundredths of the wider one
        if (hasTables_ || texts_.size() > MOST_TEXTS ||
            std::count_if(texts_.begin(), texts_.end(), [](const Text &t) { return t.flows; }) < FEWEST_TEXTS)
            return false;
        const std::vector<Column> columns = columns_without(nullptr);
        for (const Column &a : columns)
            for (const Column &b : columns)
                if (const auto [narrow, wide] = std::minmax({a.right - a.left, b.right - b.left});
                    !across(a.rect(), b.rect()) && 100 * narrow > NARROWEST * c_.unit &&
                    100 * narrow > ONE_WIDTH * wide)
                    return true;
        return false;
    }

    // Columns of another width in each section stand across each other's gutters, too.
    bool inserts_are_few() const
    {
        constexpr int MOST = 4; // a quarter of the text
        int all = 0, inserted = 0;
        for (const Text &t : texts_) {
            all += Height(t.rect);
            inserted += t.inserted && runs_beside(t) ? Height(t.rect) : 0;
        }
        return MOST * inserted <= all;
    }

    // The lines at the head and at the foot of the page are no part of its columns.
    void find_places()
    {
        constexpr int LINES = 3;   // a text with more is none of them
        constexpr int APART = 125; // hundredths of their height, from the columns
        int top = INT32_MAX, bottom = 0;
        for (const Text &t : texts_)
            if (t.flows && std::ssize(t.lines) > LINES) {
                top = std::min(top, int(t.rect.top));
                bottom = std::max(bottom, int(t.rect.bottom));
            }
        for (Text &t : texts_) {
            const int apart = APART * Height(t.rect) / 100;
            t.place = t.rect.top - apart >= bottom   ? Text::FOOT
                      : t.rect.bottom + apart <= top ? Text::HEAD
                                                     : Text::BODY;
            t.flows &= t.place == Text::BODY;
        }
    }

    bool looks_like_headline(const Text &t) const
    {
        constexpr int MOST_LINES = 2; // in the print of the page
        constexpr int LARGE = 120;    // hundredths of a usual line's height
        return !t.framed && (std::ssize(t.lines) <= MOST_LINES || 100 * t.lineHeight > LARGE * lineHeight_);
    }

    void find_headlines()
    {
        std::vector<RECT> rects;
        for (const Text &t : texts_)
            rects.push_back(t.rect);
        for (Text &t : texts_)
            if (const RECT columns = looks_like_headline(t) ? HeadedColumns(t.rect, rects, fifth_) : RECT{};
                !Empty(columns)) {
                t.reach = {columns.left, t.rect.top, columns.right, t.rect.bottom};
                t.heads = true;
            }
    }

    // Left edges that much text has in common, and how far a quarter of it reaches to the right.
    std::vector<Column> columns_without(const Text *without) const
    {
        constexpr int LEAST_TEXT = 150; // hundredths of an inch
        constexpr int REACH = 4;        // a quarter
        std::vector<std::pair<int, std::vector<const Text *>>> edges;
        for (const Text &t : texts_) {
            if (&t == without || !t.flows)
                continue;
            const auto edge = std::find_if(edges.begin(), edges.end(), [&](const auto &e) {
                return Near(e.first, t.rect.left, c_.unit / SAME_EDGE);
            });
            (edge == edges.end() ? edges.emplace_back(t.rect.left, Texts()) : *edge).second.push_back(&t);
        }
        std::vector<Column> columns;
        for (auto &[left, texts] : edges) {
            std::sort(texts.begin(), texts.end(),
                      [](const Text *a, const Text *b) { return a->rect.right > b->rect.right; });
            int all = 0, height = 0;
            for (const Text *t : texts)
                all += Height(t->rect);
            const auto reaches = [&](const Text *t) { return REACH * (height += Height(t->rect)) >= all; };
            if (100 * all >= LEAST_TEXT * c_.unit)
                columns.push_back({left, std::find_if(texts.begin(), texts.end(), reaches)[0]->rect.right});
        }
        return columns;
    }

    std::vector<Column> columns_at(const Text &text) const
    {
        std::vector<Column> columns = columns_without(&text);
        std::erase_if(columns, [&](const Column &k) { return !across(k.rect(), text.rect); });
        return columns;
    }

    void find_inserts()
    {
        for (Text &t : texts_) {
            const std::vector<Column> columns = columns_at(t);
            t.inserted = std::any_of(columns.begin(), columns.end(), [&](const Column &a) {
                return std::any_of(columns.begin(), columns.end(),
                                   [&](const Column &b) { return !across(a.rect(), b.rect()); });
            });
        }
        for (Text &t : texts_)
            if (t.inserted)
                t.heads = !runs_beside(t) && (t.heads || looks_like_headline(t));
    }

    // Lines of the columns that it stands in the way of.
    bool runs_beside(const Text &text) const
    {
        const std::vector<Column> columns = columns_at(text);
        return std::any_of(texts_.begin(), texts_.end(), [&](const Text &t) {
            const int common = std::min(t.rect.bottom, text.rect.bottom) - std::max(t.rect.top, text.rect.top);
            return t.flows && &t != &text && 2 * common > Height(text.rect) && !across(t.rect, text.rect) &&
                   std::any_of(columns.begin(), columns.end(),
                               [&](const Column &k) { return across(t.rect, k.rect()); });
        });
    }

    // What a column goes on in, behind whatever is inserted. It ends above a headline, and at white that goes across the page.
    void find_columns()
    {
        const std::vector<Column> columns = columns_without(nullptr);
        const auto in_column = [&](const Text &t) { // at one of its sides; names in the middle of a title page are not
            return std::any_of(columns.begin(), columns.end(), [&](const Column &k) {
                const int near = c_.unit / SAME_EDGE;
                return Near(k.left, t.rect.left, near) || Near(k.right, t.rect.right, near);
            });
        };
        for (Text &t : texts_) {
            if (!t.flows || t.inserted || !in_column(t))
                continue;
            Text *below = nullptr;
            for (Text &b : texts_)
                if ((!b.inserted || b.heads) && middle(b) > middle(t) && across(t.rect, b.heads ? b.reach : b.rect) &&
                    (!below || b.rect.top < below->rect.top))
                    below = &b;
            if (below && below->flows && !below->inserted && in_column(*below) && !ends_section(t.rect, below->rect)) {
                t.below = below;
                below->goesOnFromAbove = true;
            }
        }
        Text *last = nullptr;
        for (Text &t : texts_)
            if (!t.inserted) {
                if (last)
                    last->nextBefore = &t;
                last = &t;
            }
    }

    bool ends_section(const RECT &above, const RECT &below) const
    {
        constexpr int WHITE = 40; // hundredths of a line's height
        const int y = (above.bottom + below.top) / 2;
        return 100 * (below.top - above.bottom) > WHITE * lineHeight_ &&
               std::none_of(all_.begin(), all_.end(), [&](const RECT &r) { return r.top < y && r.bottom > y; });
    }

    static int middle(const Text &t) { return t.rect.top + t.rect.bottom; }

    bool across(const RECT &a, const RECT &b) const
    {
        const int most = std::min({fifth_, Width(a) / 4, Width(b) / 4}); // that two columns overlap
        return std::min(a.right, b.right) - std::max(a.left, b.left) > most;
    }

    double step(const Text &a, const Text &b) const
    {
        double cost = a.flows && b.flows ? -GoesOn(a.ends, b.ends) : 0;
        if (across(a.rect, b.rect))
            cost += middle(a) <= middle(b) ? 0 : UP;
        else
            cost += b.rect.left > a.rect.left ? TO_NEXT : BACK;
        if (a.below != &b)
            cost += LEFT_COLUMN * ((a.below ? 1 : 0) + b.goesOnFromAbove);
        return cost - (a.nextBefore == &b ? AS_BEFORE : 0);
    }

    double cost(const Texts &order) const
    {
        double sum = 0;
        const Text *last = nullptr;
        for (auto at = order.begin(); at != order.end(); ++at)
            if (const Text *t = *at; !t->inserted) {
                sum += last ? step(*last, *t) : 0;
                if (last &&
                    std::any_of(at + 1, order.end(), [&](const Text *later) { return between(*last, *later, *t); }))
                    sum += PAST_COLUMN;
                last = t;
            }
        return sum;
    }

    // Level with the text at its right.
    bool between(const Text &left, const Text &text, const Text &right) const
    {
        return left.flows && text.flows && right.flows && !text.inserted && text.rect.left > left.rect.left &&
               !across(left.rect, text.rect) && text.rect.left < right.rect.left && !across(text.rect, right.rect) &&
               std::min(text.rect.bottom, right.rect.bottom) - std::max(text.rect.top, right.rect.top) > fifth_;
    }

    // Each column to its end, from left to right, and not past a text that others above it have to be read before.
    Texts down_columns(Texts texts) const
    {
        const auto waits_for = [&](const Text *t, const Text *above) {
            return std::pair(above->place, middle(*above)) < std::pair(t->place, middle(*t)) &&
                   (t->place != above->place || t->place != Text::BODY ||
                    across(t->heads ? t->reach : t->rect, above->heads ? above->reach : above->rect));
        };
        const auto rank = [&](const Text *t, const Text *last) {
            constexpr int SAME_COLUMN = 3; // a third of an inch
            return std::tuple(!last || last->below != t, t->rect.left / (c_.unit / SAME_COLUMN), t->rect.top);
        };
        Texts order;
        while (!texts.empty()) {
            const Text *last = order.empty() ? nullptr : order.back();
            auto next = texts.end();
            for (auto t = texts.begin(); t != texts.end(); ++t)
                if (std::none_of(texts.begin(), texts.end(), [&](const Text *a) { return waits_for(*t, a); }) &&
                    (next == texts.end() || rank(*t, last) < rank(*next, last)))
                    next = t;
            order.push_back(*next);
            texts.erase(next);
        }
        return order;
    }

    const Context &c_;
    const int fifth_;
    int lineHeight_ = 0;
    bool hasTables_ = false, runsAround_ = false;
    std::vector<Text> texts_;
    Texts in_order_;
    std::vector<RECT> all_; // texts, frames and pictures
};

} // namespace

void ReadOnInColumns(Context &c)
{
    std::vector<Block> blocks(c.blocks.begin(), c.blocks.begin() + c.blockCount);
    std::stable_sort(blocks.begin(), blocks.end(), [](const Block &a, const Block &b) { return a.seq < b.seq; });
    const Flow flow(c, blocks);
    std::vector<size_t> order;
    for (const Text *text : flow.better_order())
        order.insert(order.end(), text->blocks.begin(), text->blocks.end());
    if (order.empty())
        return;
    std::vector<size_t> places; // of texts; pictures keep theirs
    for (size_t i = 0; i < blocks.size(); ++i) {
        if (!IsTextLike(blocks[i]))
            continue;
        if (std::find(order.begin(), order.end(), i) == order.end()) // an insert stays behind what it followed
            order.insert(places.empty() ? order.begin() : std::find(order.begin(), order.end(), places.back()) + 1, i);
        places.push_back(i);
    }
    const std::vector<Block> before = blocks;
    for (size_t k = 0; k < places.size(); ++k)
        blocks[places[k]] = before[order[k]];
    for (size_t i = 0; i < blocks.size(); ++i) {
        blocks[i].seq = int(i) + 1;
        c.blocks[int(i)] = blocks[i];
    }
}

} // namespace decomp
