// Menus and price lists that tell more about an item below its name.
//
// Prices end at one edge, and each stands on the line of its item, but beside the lines of the notes there is none. So neither rows
// nor columns of the page show what belongs together, least of all where two lists stand side by side.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

struct Item {
    RECT rect; // from the name to the price
    int notes; // lines between it and the one above
};

class Search {
public:
    Search(const Context &c, const PageWords &words)
        : c_(c), words_(words), ends_(size_t(words.count())), near_(std::max(words.height(), 1))
    {
    }

    std::vector<RECT> lists() const
    {
        constexpr size_t FEWEST = 3; // items
        std::vector<std::vector<Item>> lists;
        for (const RECT &item : items()) {
            stop_point();
            int notes = 0;
            const auto list = std::find_if(lists.begin(), lists.end(), [&](const std::vector<Item> &l) {
                return (notes = notes_between(l.back().rect, item)) != NOT_BELOW;
            });
            if (list == lists.end())
                lists.push_back({{item, 0}});
            else
                list->push_back({item, notes});
        }
        std::vector<RECT> found;
        for (const std::vector<Item> &list : lists) {
            const auto noted = std::count_if(list.begin(), list.end(), [](const Item &i) { return i.notes > 0; });
            if (list.size() >= FEWEST && 2 * noted >= std::ssize(list))
                found.push_back(with_last_notes(list));
        }
        return found;
    }

private:
    // Behind a price stands the next column, or nothing; figures of a table may have their unit there.
    bool ends_item(const PageWord &word) const
    {
        constexpr int WIDEST_UNIT = 3; // heights of a letter
        return word.behind < 0 || (words_[word.behind].rect.left - word.rect.right > words_.wide() &&
                                   Width(words_.line_behind(word.behind, ends_).rect) > WIDEST_UNIT * near_);
    }

    // Names, and prices far behind them, from top to bottom. Rows of several amounts are no items.
    std::vector<RECT> items() const
    {
        constexpr int WIDEST_SIGN = 3; // heights of a letter, before the figures
        std::vector<RECT> found;
        for (int i = 0; i < words_.count(); ++i) {
            const PageWord &word = words_[i];
            if (word.before < 0 || !ends_item(word))
                continue;
            const PageWords::Line price = words_.line_before(i, ends_);
            if (price.beyond >= 0 && Width(price.rect) - Width(word.rect) < WIDEST_SIGN * near_ &&
                IsAmount(c_, word.rect, words_.height()) && !IsAmount(c_, words_[price.beyond].rect, words_.height()))
                found.push_back(Hull(words_.line_before(price.beyond, ends_).rect, price.rect));
        }
        return found;
    }

    // Lines between two items begin where both do, and end before the next column. A heading does not, and a row of a table ends
    // with an amount.
    static constexpr int NOT_BELOW = -1; // the other one
    int notes_between(const RECT &above, const RECT &below) const
    {
        constexpr size_t MOST = 4;
        if (below.top < above.bottom || !Near(above.left, below.left, near_) || !Near(above.right, below.right, near_))
            return NOT_BELOW;
        const std::vector<Words> notes = lines_between(above, below.top);
        return notes.size() <= MOST && are_notes(notes, above) ? int(notes.size()) : NOT_BELOW;
    }

    std::vector<Words> lines_between(const RECT &item, int end) const
    {
        Words found;
        words_.each_between(item.bottom, end, [&](const PageWord &word) {
            const RECT &r = word.rect;
            if (OverlapAcross(r, item) && r.top + r.bottom > 2 * item.bottom && r.top + r.bottom < 2 * end)
                found.push_back(r);
            return true;
        });
        return RowsOf(std::move(found));
    }

    bool are_notes(const std::vector<Words> &lines, const RECT &item) const
    {
        return std::all_of(lines.begin(), lines.end(), [&](const Words &line) {
            const RECT r = HullOf(line);
            return Near(r.left, item.left, near_) && r.right < item.right + near_ &&
                   !IsAmount(c_, line.back(), words_.height());
        });
    }

    // As many lines as other items have, as close to each other.
    RECT with_last_notes(const std::vector<Item> &list) const
    {
        RECT all{};
        int most = 0, step = 0;
        for (size_t i = 0; i < list.size(); ++i) {
            all = Hull(all, list[i].rect);
            most = std::max(most, list[i].notes);
            if (i)
                step = std::max(step, int(list[i].rect.top - list[i - 1].rect.top) / (list[i].notes + 1));
        }
        RECT last = list.back().rect;
        for (const Words &line : lines_between(last, last.bottom + (most + 1) * step)) {
            const RECT r = HullOf(line);
            if (!most-- || r.top - last.top > step + near_ / 2 || !are_notes({line}, list.back().rect))
                break;
            all = Hull(all, r);
            last = r;
        }
        return all;
    }

    const Context &c_;
    const PageWords &words_;
    const std::vector<bool> ends_; // of lines: none but those that wide spaces make
    const int near_;
};

} // namespace

void FindPrices(Context &c) { SetAreas(c, PRICES, Search(c, c.singleWords).lists()); }

} // namespace decomp
