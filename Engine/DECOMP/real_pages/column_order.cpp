// The order in which a person reads the texts of a page.
//
// Two questions put any two texts in order. Where one lies above the other, in the same column or across it, it comes
// first. Where they stand side by side, the left one comes first, also when it begins further down: columns are read one
// after the other. That ends where something reaches across both, a headline, a ruling line or the end of the columns,
// and it does not hold for what merely stands on the right, such as the date of a letter.
//
// Advertisements and quotations that interrupt columns are left out of this, and read after what stands around them.
#include "DECOMP/real_pages/sections.h"
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int FIRST_PICTURE_NUMBER = 100;
constexpr int LEAST_HEIGHT = 12; // pixels at 300 dpi; what is lower is no text
constexpr int FEWEST_LABELS = 4; // that begin level with their texts
constexpr int LABELS = 60;       // and more of a hundred texts in their column; the others are headings

class Columns {
public:
    Columns(const std::vector<Block> &blocks, const OrderPage &page)
        : slack_(page.shortUnit / 4), short_(page.shortUnit), width_(page.pageWidth),
          alleys_(page.alleys ? *page.alleys : std::vector<Alley>())
    {
        for (const Block &b : blocks) {
            if (IsHorizontalRule(b) && Width(b.rect) > 10 * short_)
                separators_.push_back(b.rect);
            const bool speck = !IsPicture(b) && Height(b.rect) < std::min(LEAST_HEIGHT, short_ / 5);
            if (b.type != RULE && b.type != BOX && !speck)
                (IsPicture(b) || b.type == CAPTION ? pictures_ : texts_).push_back(b);
        }
        if (!page.oneBlock) {
            inserts_ = take(&Columns::is_insert);
            openings_ = take(&Columns::opens_headline);
            add_running_lines();
            add_ends_of_sections(page);
        }
        add_table_rows();
        for (const Alley &alley : alleys_)
            for (const bool top : {true, false})
                if (!alley.sideBar)
                    add_end_of_columns(alley.rect, top);
        for (const std::vector<Block> *blocks : {&texts_, &pictures_})
            for (const Block &b : *blocks)
                separators_.push_back(b.rect);
        std::stable_sort(texts_.begin(), texts_.end(),
                         [](const Block &a, const Block &b) { return a.rect.top < b.rect.top; });
        find_labels();
    }

    std::vector<Block> sorted()
    {
        states_.assign(texts_.size(), State::Waiting);
        for (size_t i = 0; i < texts_.size(); ++i)
            read(i);
        for (const Block &b : inserts_)
            read_insert(b);
        int number = 0;
        for (Block &b : order_)
            b.seq = ++number;
        number = std::max(FIRST_PICTURE_NUMBER, number + 1);
        for (Block &b : pictures_) {
            b.seq = number++;
            order_.push_back(b);
        }
        return std::move(order_);
    }

private:
    std::vector<Block> take(bool (Columns::*is)(const Block &) const)
    {
        std::vector<Block> taken, rest;
        for (const Block &b : texts_)
            ((this->*is)(b) ? taken : rest).push_back(b);
        texts_ = std::move(rest);
        return taken;
    }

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
        for (const Block &b : openings_)
            if (introduces(b.rect, texts_[i].rect))
                order_.push_back(b);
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
        const auto last = std::find_if(order_.rbegin(), order_.rend(), [&](const Block &b) {
            return OverlapDown(b.rect, r) || (across(b.rect, r) && b.rect.top < r.top);
        });
        auto at = last.base();
        if (at != order_.begin()) // not into a column that goes on close below, narrower or not
            for (const RECT column = std::prev(at)->rect; at != order_.end(); ++at)
                if (!Near(std::prev(at)->rect.bottom, at->rect.top, short_) || at->rect.left < column.left - short_ ||
                    at->rect.right > column.right + short_)
                    break;
        order_.insert(at, insert);
    }

    // Blocks may touch, and lie in each other's way by a little.
    bool across(const RECT &a, const RECT &b) const
    {
        return std::min(a.right, b.right) - std::max(a.left, b.left) > std::min({short_, Width(a) / 4, Width(b) / 4});
    }

    bool is_speck(const RECT &r) const { return Width(r) <= short_ && Height(r) <= short_; }

    bool comes_before(const RECT &a, const RECT &b) const
    {
        if (across(a, b))
            return a.top + a.bottom < b.top + b.bottom;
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
        int top = INT32_MIN, bottom = INT32_MAX; // of what both columns belong to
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
        if (alley_between(left, right))
            return true;
        int heights[2] = {}, widths[2] = {};
        RECT sides[2] = {};
        for (const std::vector<Block> *blocks : {&texts_, &openings_, &pictures_})
            for (const Block &b : *blocks)
                if (const RECT &r = b.rect; r.top >= top && r.bottom <= bottom && across(r, left) != across(r, right)) {
                    const bool side = across(r, right);
                    heights[side] += Height(r);
                    widths[side] = std::max(widths[side], Width(r));
                    sides[side] = Hull(sides[side], r);
                }
        return OverlapDown(sides[0], sides[1]) && std::min(heights[0], heights[1]) >= 3 * short_ &&
               std::min(widths[0], widths[1]) >= 6 * short_;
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
            if (behind && Height(label.rect) <= 3 * short_ && Near(behind->rect.top, label.rect.top, slack_))
                labels_.push_back({label.rect, behind->rect});
        }
    }

    // Whether the texts in the wide column of one are named in the narrow column of the other, close to it.
    bool are_labels(const RECT &left, const RECT &right) const
    {
        int level = 0, count = 0;
        RECT names{}, texts{};
        for (const auto &[label, named] : labels_)
            if (across(label, left) && !across(label, right) && across(named, right) && !across(named, left)) {
                ++level;
                texts = Hull(texts, named);
            }
        if (level < FEWEST_LABELS)
            return false;
        for (const Block &b : texts_)
            if (across(b.rect, left) && !across(b.rect, right)) {
                ++count;
                names = Hull(names, b.rect);
            }
        return 100 * level >= LABELS * count && 2 * Width(names) < Width(texts) && texts.left - names.right < 2 * short_;
    }

    bool alley_between(const RECT &left, const RECT &right) const
    {
        return std::any_of(alleys_.begin(), alleys_.end(), [&](const Alley &alley) {
            const RECT &r = alley.rect;
            return left.right <= r.left + slack_ && right.left >= r.right - slack_ && right.top >= r.top - slack_ &&
                   left.bottom <= r.bottom + slack_;
        });
    }

    // Words close above what reaches across the columns, and apart from the text above them.
    bool is_title(const RECT &words, const RECT &below) const
    {
        const int gap = below.top - words.bottom;
        const RECT above = {words.left, words.top - std::max(2 * gap, short_), words.right, words.top};
        return gap >= -slack_ && gap < short_ && Height(words) <= short_ &&
               std::none_of(texts_.begin(), texts_.end(), [&](const Block &b) { return Overlap(b.rect, above); });
    }

    // One of two columns goes on beside what lies between them, or would, if it were longer: a picture leaves half of it
    // free.
    bool runs_around(const RECT &between, const RECT &left, const RECT &right) const
    {
        const auto covers = [&](const RECT &column) {
            return 2 * (std::min(between.right, column.right) - std::max(between.left, column.left)) > Width(column);
        };
        const bool withPicture = std::any_of(pictures_.begin(), pictures_.end(), [&](const Block &p) {
            return Contains(Widened(p.rect, slack_, 2 * short_), between); // itself, or its caption
        });
        if (withPicture && !(covers(left) && covers(right)))
            return true;
        return std::any_of(texts_.begin(), texts_.end(), [&](const Block &b) {
            const RECT &r = b.rect;
            return 2 * (std::min(r.bottom, between.bottom) - std::max(r.top, between.top)) > Height(between) &&
                   !across(r, between) && across(r, left) != across(r, right);
        });
    }

    // The line at the head or the foot of the page is no part of its columns. It stands farther from them than it is high,
    // as no heading does, and keeps to the sides or the middle of the text: elsewhere it heads the highest column.
    void add_running_lines()
    {
        RECT all{};
        for (const Block &b : texts_)
            all = Hull(all, b.rect);
        const auto runs = [&](const RECT &line) {
            const int left = line.left - all.left, right = all.right - line.right;
            return std::min(left, right) <= short_ || Near(left, right, 2 * short_);
        };
        for (const bool head : {true, false}) {
            std::vector<RECT> rows;
            for (const Block &b : texts_)
                rows.push_back(head ? b.rect : RECT{b.rect.left, -b.rect.bottom, b.rect.right, -b.rect.top});
            std::sort(rows.begin(), rows.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
            RECT line{};
            for (const RECT &r : rows) {
                if (Empty(line) || r.top < line.bottom) {
                    line = Hull(line, r);
                    continue;
                }
                const int y = head ? line.bottom : -line.bottom;
                if (Height(line) <= short_ && 4 * (r.top - line.bottom) >= 5 * Height(line) && runs(line))
                    separators_.push_back({0, y, width_, y});
                break;
            }
        }
    }

    // Texts of several panels that begin together, far below all others, are read after them.
    bool begin_level_below(int y) const
    {
        std::vector<RECT> below;
        for (const Block &b : texts_)
            if (b.rect.top >= y)
                below.push_back(b.rect);
        const auto first =
            std::min_element(below.begin(), below.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        return below.size() > 1 &&
               std::all_of(below.begin(), below.end(), [&](const RECT &r) { return Near(r.top, first->top, slack_); });
    }

    // Each panel of a folded sheet has its own.
    void add_ends_of_sections(const OrderPage &page)
    {
        std::vector<RECT> pictures;
        for (const Block &p : pictures_)
            if (std::none_of(texts_.begin(), texts_.end(),
                             [&](const Block &t) { return Overlap(p.rect, Widened(t.rect, -slack_)); }))
                pictures.push_back(p.rect);
        std::vector<RECT> all;
        for (const Block &b : texts_)
            all.push_back(b.rect);
        std::vector<int> sides = FoldsOf({page.pageWidth, page.pageHeight}, all, short_);
        if (!sides.empty())
            for (const RECT &end : EndsOfSections(all, pictures, short_))
                if (begin_level_below(end.top))
                    separators_.push_back(end);
        for (const int x : sides)
            alleys_.push_back({{x - slack_, 0, x + slack_, page.pageHeight}, 0});
        sides.push_back(page.pageWidth);
        int left = 0;
        for (const int right : sides) {
            std::vector<RECT> texts;
            for (const Block &b : texts_)
                if (b.rect.left >= left && b.rect.left < right)
                    texts.push_back(b.rect);
            for (const RECT &end : EndsOfSections(texts, pictures, short_))
                if (std::none_of(alleys_.begin(), alleys_.end(), [&](const Alley &a) { // columns that go on
                        return Overlap(a.rect, {end.left, end.top - short_, end.right, end.top}) &&
                               Overlap(a.rect, {end.left, end.top, end.right, end.top + short_});
                    }))
                    separators_.push_back(end);
            left = right;
        }
    }

    // Tables side by side, of which two stand below one column, belong to no column: all end above them.
    void add_table_rows()
    {
        for (const Block &first : texts_) {
            if (first.type != TABLE)
                continue;
            RECT row = first.rect;
            std::vector<RECT> tables;
            for (const Block &b : texts_)
                if (b.type == TABLE && Near(b.rect.top, first.rect.top, short_) &&
                    Near(b.rect.bottom, first.rect.bottom, short_)) {
                    row = Hull(row, b.rect);
                    tables.push_back(b.rect);
                }
            const auto covers_two = [&](const Block &b) {
                return b.type != TABLE && !OverlapDown(b.rect, row) &&
                       std::count_if(tables.begin(), tables.end(),
                                     [&](const RECT &table) { return across(table, b.rect); }) > 1;
            };
            if (first.rect.left > row.left || tables.size() < 3 ||
                std::none_of(texts_.begin(), texts_.end(), covers_two))
                continue;
            int top = row.top; // with the titles of the tables
            for (const Block &b : texts_)
                if (Height(b.rect) <= short_ && b.rect.bottom <= row.top + slack_ && row.top - b.rect.bottom < short_ &&
                    OverlapAcross(b.rect, row))
                    top = std::min(top, int(b.rect.top));
            for (const int y : {top, int(row.bottom)})
                separators_.push_back({row.left, y, row.right, y});
        }
    }

    // From one row to another in a column, without the pictures and quotations that interrupt it.
    int white_between(int top, int bottom, const RECT &column) const
    {
        int white = bottom - top;
        for (const std::vector<Block> *blocks : {&pictures_, &inserts_})
            for (const Block &b : *blocks)
                if (const int common = std::min(int(b.rect.bottom), bottom) - std::max(int(b.rect.top), top);
                    across(b.rect, column) && common > 0)
                    white -= common + short_; // with the room around it
        return white;
    }

    // A column is narrower where it runs beside a picture.
    RECT with_pictures_beside(const RECT &text) const
    {
        RECT all = text;
        for (const Block &p : pictures_)
            if (OverlapDown(p.rect, text) && !across(p.rect, text) &&
                std::max(p.rect.left - text.right, text.left - p.rect.right) < short_)
                all = Hull(all, p.rect);
        return all;
    }

    // Where an alley begins or ends, so do the columns on its sides, unless one of them goes on close by.
    void add_end_of_columns(const RECT &alley, bool top)
    {
        RECT left{}, right{};
        for (const Block &b : texts_) {
            const RECT &r = b.rect;
            if (!OverlapDown(r, alley))
                continue;
            if (r.right <= alley.right && alley.left - r.right < 2 * short_)
                left = Hull(left, r);
            if (r.left >= alley.left && r.left - alley.right < 2 * short_)
                right = Hull(right, r);
        }
        const int y = top ? alley.top : alley.bottom, near = short_ / 2;
        const RECT outside = {left.left, top ? y - near : y + slack_, right.right, top ? y - slack_ : y + near};
        const auto goes_on = [&](const Block &b) { // also after a blank line
            const RECT whole = with_pictures_beside(b.rect);
            const auto in = [&](const RECT &column) {
                return b.rect.left > column.left - slack_ && whole.left < column.left + slack_ &&
                       b.rect.right < column.right + slack_ && whole.right > column.right - slack_;
            };
            const int from = top ? b.rect.bottom : y, to = top ? y : b.rect.top;
            return Overlap(b.rect, outside) ||
                   (from < to && white_between(from, to, b.rect) <= short_ && (in(left) || in(right)));
        };
        if (!Empty(left) && !Empty(right) && std::none_of(texts_.begin(), texts_.end(), goes_on))
            separators_.push_back({left.left, y, right.right, y});
    }

    // ---- a few words over a headline ----

    // Low, close to it, and apart from the text above them.
    bool introduces(const RECT &words, const RECT &headline) const
    {
        const int gap = headline.top - words.bottom;
        return gap >= 0 && gap <= short_ && std::max(Height(words), Height(headline)) <= 3 * short_ &&
               2 * Width(words) <= Width(headline) && Near(words.left, headline.left, short_);
    }

    bool opens_headline(const Block &words) const
    {
        const RECT &w = words.rect;
        const auto opened =
            std::find_if(texts_.begin(), texts_.end(), [&](const Block &b) { return introduces(w, b.rect); });
        if (opened == texts_.end())
            return false;
        const RECT above = {w.left, w.top - (opened->rect.top - w.bottom) - short_, w.right, w.top};
        return std::none_of(texts_.begin(), texts_.end(), [&](const Block &b) { return Overlap(b.rect, above); });
    }

    // ---- inserts ----

    bool stands_beside(const RECT &a, const RECT &b) const
    {
        return 2 * (std::min(a.bottom, b.bottom) - std::max(a.top, b.top)) >= Height(b) &&
               std::max(a.left - b.right, b.left - a.right) < 2 * short_;
    }

    // A frame on which two columns end, or words between two columns that run around them.
    bool is_insert(const Block &insert) const
    {
        const bool frame = insert.subKind == BOX_TOP;
        const RECT &r = insert.rect;
        std::vector<RECT> beside;
        for (const Block &t : texts_)
            if (&t != &insert && stands_beside(t.rect, r) &&
                (t.rect.left < r.left - short_ || t.rect.right > r.right + short_))
                beside.push_back(t.rect);
        if (beside.empty() || (!frame && Height(r) > 8 * short_))
            return false;
        const int near = frame ? 3 * short_ : short_; // there is more room around a frame
        const auto touches = [&](const RECT &t) {
            return across(t, r) && (Near(t.bottom, r.top, near) || Near(t.top, r.bottom, near));
        };
        const auto goes_around = [&](const RECT &column) {
            return std::any_of(beside.begin(), beside.end(), [&](const RECT &t) { return across(t, column); });
        };
        for (const Block &left : texts_)
            for (const Block &right : texts_)
                if (const RECT &a = left.rect, &b = right.rect;
                    a.right <= b.left + slack_ && OverlapDown(a, b) && touches(a) && touches(b) &&
                    (frame || (a.left < r.left - short_ && goes_around(a)) ||
                     (b.right > r.right + short_ && goes_around(b))))
                    return true;
        return false;
    }

    const int slack_, short_; // a twentieth and a fifth of an inch
    const int width_;
    std::vector<Block> texts_, inserts_, openings_, pictures_, order_;
    std::vector<RECT> separators_;
    std::vector<std::pair<RECT, RECT>> labels_; // and the texts that they name
    std::vector<Alley> alleys_;
    enum class State { Waiting, Open, Read }; // Open: what comes before it is being read
    std::vector<State> states_;
};

} // namespace

void OrderInColumns(std::vector<Block> &blocks, const OrderPage &page) { blocks = Columns(blocks, page).sorted(); }

} // namespace decomp
