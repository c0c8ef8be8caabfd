// Columns of a table, its head and its top.
//
// The body is walked down from the row where most text stands side by side: a block that fits into no cell opens a
// column, moves the border between two, or runs across several, which are one cell there. The rows above are walked
// upwards: what stands alone in its row or above a ruling line is head or title.
#include <algorithm>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "Letters/tables/table_draft.h"
#include "chr.h"

namespace letters {

namespace {

class CellLayout {
public:
    explicit CellLayout(TableDraft &draft) : draft_(draft), page_(draft.page), inch_(page_.resolution.cy) {}

    bool run()
    {
        lay_out_body();
        return lay_out_head() && find_top();
    }

private:
    const TextBlock &block(int i) const { return page_.block(i); }
    const RECT &rect_of(const Row &row) const { return block(row.block).rect; }

    static bool is_speck(const RECT &r)
    {
        const int w = Width(r), h = Height(r);
        return w * int64_t(h) < 81 || (std::min(w, h) < 4 && std::max(w, h) > 72);
    }

    void close(const Splitter &place)
    {
        draft_.select_none();
        draft_.split_across(place.at, place.style | CLOSING);
    }

    // ---- body ----

    void lay_out_body()
    {
        const int start = rect_of(draft_.rows[draft_.anchor]).top;
        inHead_ = false;
        for (const Row &row : draft_.rows) {
            stop_point();
            const RECT &rect = rect_of(row);
            if (rect.bottom < start || is_speck(rect))
                continue;
            if (!page_.oneZone && rect.top > start && row.open == 1) {
                const int bottom = draft_.text.bottom;
                close(draft_.place_between(bottom, std::min(bottom + inch_, rect.top), TableDraft::UPPER));
                return;
            }
            place(row.block);
        }
        const int bottom = draft_.text.bottom;
        close(draft_.place_between(bottom, std::min(bottom + inch_, draft_.area.bottom), TableDraft::UPPER));
    }

    // ---- one block ----

    void place(int i)
    {
        const RECT &rect = block(i).rect;
        draft_.text = Hull(draft_.text, rect);
        for (int cell = draft_.cell_of(rect); cell >= 0; cell = draft_.cell_of(rect)) {
            const RECT around = draft_.place_of(cell);
            const CellText *text = draft_.text_of(cell);
            if (rect.right <= around.right) {
                if (belongs_to(text, i) || (!text && begins_behind_rule(cell, rect)) || !open_column(cell, i))
                    assign(draft_.cell_of(rect), i);
                return;
            }
            if (text && text->rightmost >= 0 && block(text->rightmost).rect.right > rect.left) {
                run_across(cell, i);
                return;
            }
            if (draft_.cells()[size_t(cell)].rightStyle == ON_RULE) {
                assign(cell, i);
                return;
            }
            if (!move_border(cell, rect)) {
                run_across(cell, i);
                return;
            }
        }
    }

    bool belongs_to(const CellText *text, int i) const
    {
        if (draft_.ruledGrid)
            return true;
        const TextBlock &b = block(i);
        if (text && (text->rightmost < 0 || b.rect.left <= block(text->rightmost).rect.right))
            return true;
        const bool bullet = b.letterCount <= b.lines && b.alphabetic == 0 &&
                            !ChrIsDigit(page_.first_letter(page_.word(b.words.front())).code);
        return bullet;
    }

    // Between a ruling line and the first text behind it there is no column, however far from the line that stands.
    bool begins_behind_rule(int cell, const RECT &rect) const
    {
        const int left = draft_.place_of(cell).left;
        return draft_.cells()[size_t(cell)].leftStyle & ON_RULE &&
               std::none_of(draft_.rows.begin(), draft_.rows.end(), [&](const Row &row) {
                   return rect_of(row).left >= left && rect_of(row).right <= rect.left;
               });
    }

    // False when the block is to go into the cell that is there.
    bool open_column(int cell, int i)
    {
        const RECT &rect = block(i).rect, around = draft_.place_of(cell);
        const CellText *text = draft_.text_of(cell);
        const int before = text ? text->rightmost : -1, beside = block(i).left;
        int right = rect.left;
        if (before >= 0 && right > around.right - draft_.columnGap && block(before).rect.right < right)
            right = around.right - draft_.columnGap;
        const int left = before >= 0   ? block(before).rect.right
                         : beside >= 0 ? block(beside).rect.right
                                       : std::max(right - draft_.columnGap, around.left);
        const Splitter place = draft_.place_between_columns(std::min(left, right), right, rect);
        draft_.select_none();
        if (!draft_.split_down(place.at, place.style) && text)
            return true;
        if (const int now = draft_.cell_of(rect); now >= 0)
            fill(draft_.new_text(now), i);
        return true;
    }

    void fill(CellText &text, int i) const
    {
        const TextBlock &b = block(i);
        text.rightmost = text.top = text.lowest = i;
        text.lines = b.lines;
        text.letters = b.letterCount;
        text.alphabetic = b.alphabetic;
        text.separators = b.separators;
        text.unit = b.unit;
    }

    void assign(int cell, int i)
    {
        if (cell < 0)
            return;
        CellText *known = draft_.text_of(cell);
        if (!known) {
            fill(draft_.new_text(cell), i);
            return;
        }
        CellText &text = *known;
        const TextBlock &b = block(i);
        int &outermost = inHead_ ? text.top : text.lowest;
        if (outermost < 0 ||
            (inHead_ ? b.rect.bottom <= block(outermost).rect.top : b.rect.top >= block(outermost).rect.bottom))
            text.lines += b.lines;
        if (const int letters = b.letterCount + text.letters; letters > 0)
            text.unit = int((int64_t(b.unit) * b.letterCount + int64_t(text.unit) * text.letters) / letters);
        text.letters += b.letterCount;
        text.alphabetic += b.alphabetic;
        text.separators += b.separators;
        if (text.rightmost < 0 || b.rect.right > block(text.rightmost).rect.right)
            text.rightmost = i;
        if (outermost < 0 ||
            (inHead_ ? b.rect.top < block(outermost).rect.top : b.rect.bottom > block(outermost).rect.bottom))
            outermost = i;
    }

    // The column to the right begins with this block, which stands further left than those seen so far.
    bool move_border(int cell, const RECT &rect)
    {
        const RECT around = draft_.place_of(cell);
        const auto border = [&](int k) { return draft_.place_of(k).right; };
        draft_.select({around.left, draft_.area.top, around.right, rect.bottom});
        draft_.table->MoveBorder(cell, 3, rect.left - draft_.area.left);
        draft_.select_none();
        if (border(cell) == around.right)
            return false;
        for (int k = 0; k < int(draft_.cells().size()); ++k) {
            const CellText *text = draft_.text_of(k);
            if (border(k) == around.right && draft_.cells()[size_t(k)].rightStyle != ON_RULE &&
                (!text || text->rightmost < 0 || block(text->rightmost).rect.right <= rect.left))
                draft_.table->MoveBorder(k, 3, rect.left - draft_.area.left);
        }
        return true;
    }

    void run_across(int cell, int i)
    {
        const TextBlock &b = block(i);
        int below = draft_.area.bottom, above = draft_.area.top;
        for (const Word &word : page_.words) // of all columns: a row is cut over its whole width
            if (Contains(draft_.area, word.rect)) {
                if (word.rect.top >= b.rect.bottom)
                    below = std::min(below, word.rect.top);
                if (word.rect.bottom <= b.rect.top)
                    above = std::max(above, word.rect.bottom);
            }
        const Splitter lower = draft_.place_between(b.rect.bottom, below, TableDraft::MIDDLE);
        draft_.select(b.rect);
        draft_.split_across(lower.at, lower.style);
        const Splitter upper = draft_.place_between(above, b.rect.top, TableDraft::MIDDLE);
        const bool onRule = upper.style & ON_RULE;
        draft_.select(onRule ? RECT{draft_.area.left, b.rect.top, draft_.area.right, b.rect.bottom} : b.rect);
        draft_.split_across(upper.at, upper.style | (onRule ? CLOSING : 0));
        draft_.select_none();

        cell = draft_.cell_of(b.rect);
        if (cell < 0 || draft_.cells()[size_t(cell)].rightStyle == ON_RULE)
            return;
        if (!draft_.text_of(cell))
            draft_.new_text(cell);
        fill(*draft_.text_of(cell), i);
        while (b.rect.right > draft_.place_of(cell).right) {
            const size_t before = draft_.cells().size();
            const int right = draft_.place_of(cell).right - draft_.area.left;
            draft_.table->DeleteVSplitter(right, b.rect.top - draft_.area.top, b.rect.bottom - draft_.area.top);
            cell = draft_.cell_of(b.rect);
            if (draft_.cells().size() == before || cell < 0)
                return;
            if (CellText *text = draft_.text_of(cell))
                ++text->removedSplitters;
        }
    }

    // ---- head ----

    struct HeadRules {
        int aboveText = 0, inHead = 0, inBody = 0;
    };

    HeadRules count_rules() const
    {
        HeadRules count;
        const int start = rect_of(draft_.rows[draft_.anchor]).top, margin = draft_.rowMargin;
        for (const Rule &rule : page_.rules.horizontal) {
            const int y = rule.middle();
            if (y < margin || y < draft_.area.top || !draft_.spans(rule, draft_.text, draft_.columnGap))
                continue;
            if (y < draft_.text.top)
                ++count.aboveText;
            else if (y < start)
                ++count.inHead;
            else if (y < draft_.text.bottom - margin)
                ++count.inBody;
        }
        return count;
    }

    // The height of a broken line over the columns: as many pieces at one height as there are splitters. -1 for none.
    int find_broken_rule() const
    {
        std::vector<int32_t> splitters(draft_.cells().size());
        int32_t columns = 1;
        CTable copy(*draft_.table);
        copy.GetNumColumns(columns);
        if (columns < 2)
            return -1;
        copy.GetVSplitters(splitters.data());
        const int width = Width(draft_.area);
        const int left = draft_.area.left + splitters[0] / 2;
        const int right = draft_.area.left + (splitters[size_t(columns) - 2] + width) / 2;

        struct Group {
            int y, left, right, pieces;
        };
        std::vector<Group> groups;
        const int bottom = rect_of(draft_.rows[draft_.anchor]).top;
        for (const Rule &rule : page_.rules.horizontal) {
            if (rule.low < draft_.area.top || rule.high > bottom)
                continue;
            if (groups.empty() || rule.middle() - groups.back().y > inch_ / 32)
                groups.push_back({rule.middle(), rule.start, rule.end, 0});
            Group &group = groups.back();
            group.left = std::min(group.left, rule.start);
            group.right = std::max(group.right, rule.end);
            ++group.pieces;
        }
        int y = -1, most = columns - 2;
        for (const Group &group : groups) {
            if (group.left > left || group.right < right || group.pieces < most)
                continue;
            y = group.pieces == most ? -1 : group.y;
            most = group.pieces;
        }
        return y;
    }

    bool lay_out_head()
    {
        inHead_ = true;
        const int start = rect_of(draft_.rows[draft_.anchor]).top;
        const HeadRules rules = count_rules();
        const bool oneHeadRule = rules.inBody == 0 && rules.inHead <= 1 && rules.aboveText + rules.inHead > 0;
        const int brokenRule = find_broken_rule();
        bool judged = false;
        int alone = 0, aloneOnRules = 0, last = -1;
        for (size_t k = draft_.rows.size(); k-- > 0;) {
            stop_point();
            const Row &row = draft_.rows[k];
            const RECT &rect = rect_of(row);
            if (rect.bottom >= start || is_speck(rect))
                continue;
            last = int(k);
            const int gap = draft_.columnGap;
            if (!page_.oneZone && rect.left < draft_.text.left + gap && rect.right > draft_.text.right - gap)
                break;
            if (row.open == 1) {
                if (!page_.oneZone) {
                    const int inch = page_.resolution.cx;
                    if (rect.left < draft_.text.left - inch || rect.right > draft_.text.right + inch)
                        break;
                    if (!judged && !is_plausible(draft_))
                        return false;
                    judged = true;
                }
                const Splitter place = draft_.place_between(bottom_above(k), rect.top, TableDraft::LOWER);
                close(place);
                ++alone;
                aloneOnRules += (place.style & ON_RULE) != 0;
                if (!page_.oneZone && aloneOnRules == 2)
                    break;
            } else if (alone == 0) {
                if (oneHeadRule)
                    close_at_rule(rect.top, start);
                if (brokenRule > rect.top && brokenRule < start)
                    close({brokenRule, 0});
            }
            place(row.block);
        }
        if (!page_.oneZone && !judged && !is_plausible(draft_))
            return false;
        close_top(last);
        return true;
    }

    void close_at_rule(int from, int to)
    {
        const Splitter place = draft_.place_between(from, to, TableDraft::UPPER);
        if (place.style & (ON_RULE | SHORT_RULE))
            close(place);
    }

    // Between the text and the last row that was looked at, when that is no part of it.
    void close_top(int lastRow)
    {
        const int top = draft_.text.top;
        const int bottom = lastRow < 0 ? INT32_MAX : rect_of(draft_.rows[size_t(lastRow)]).bottom;
        const int from = bottom <= top ? bottom : std::max(draft_.area.top, top - inch_);
        close(draft_.place_between(from, top, TableDraft::LOWER));
    }

    // The lowest edge in the rows above, as far as the next block that stands alone.
    int bottom_above(size_t k) const
    {
        int bottom = draft_.area.top;
        while (k-- > 0) {
            bottom = std::max(bottom, rect_of(draft_.rows[k]).bottom);
            if (draft_.rows[k].open == 1)
                break;
        }
        return bottom;
    }

    // ---- top ----

    // The table begins above the last row that still looks like its head.
    bool find_top()
    {
        RECT &text = draft_.text;
        const int margin = draft_.rowMargin;
        const std::vector<Splitter> lines = draft_.rows_from_below();
        draft_.headEnd = text.top;
        auto line = std::find_if(lines.begin(), lines.end(),
                                 [&](const Splitter &s) { return s.style & CLOSING && s.at <= text.bottom - margin; });
        if (line == lines.end())
            return true;
        const int bodyTop = line->at, unit = unit_below(bodyTop);
        if (unit <= 0)
            return page_.oneZone;
        int top = bodyTop;
        size_t k = draft_.rows.size();
        while (k > 0 && rect_of(draft_.rows[k - 1]).top >= bodyTop)
            --k;
        for (; k-- > 0;) {
            for (; line != lines.end() && line->at > rect_of(draft_.rows[k]).top; ++line)
                if (line->style & CLOSING)
                    top = line->at;
            if (ends_head(k, unit, top == bodyTop))
                break;
        }
        if (k == SIZE_MAX) // all of it is head
            for (; line != lines.end(); ++line)
                if (line->style & CLOSING)
                    top = line->at;
        text.top = std::min(top, text.bottom);
        draft_.headEnd = bodyTop;
        for (const Splitter &s : lines)
            if (s.style & ON_RULE && s.at >= text.top + margin && s.at <= text.bottom - margin)
                draft_.headEnd = s.at;
        return true;
    }

    int unit_below(int y)
    {
        int64_t units = 0, count = 0;
        for (int cell = 0; cell < int(draft_.cells().size()); ++cell)
            if (const CellText *text = draft_.text_of(cell); text && draft_.place_of(cell).top >= y) {
                units += text->unit;
                ++count;
            }
        return int(Quotient(units, count));
    }

    bool ends_head(size_t k, int unit, bool nextToBody)
    {
        const Row &row = draft_.rows[k];
        const TextBlock &b = block(row.block);
        const RECT &rect = b.rect, &text = draft_.text;
        const bool aloneAgain = row.open == 1 && k > 0 && draft_.rows[k - 1].open == 1;
        if (rect.top < text.top || b.unit > unit + unit / 4)
            return true;
        if (aloneAgain && std::abs(rect.left + rect.right - text.left - text.right) < 4 * unit)
            return true;
        if (!nextToBody && k + 1 < draft_.rows.size() && rect_of(draft_.rows[k + 1]).top - rect.bottom > 2.55 * unit)
            return true;
        if (!aloneAgain || rect.left > text.left + unit)
            return false;
        const int cell = draft_.cell_of(rect);
        const int y = cell < 0 ? rect.bottom : draft_.place_of(cell).bottom;
        return draft_.cell_at(rect.left, y) != draft_.cell_at(rect.right, y);
    }

    TableDraft &draft_;
    const TextPage &page_;
    const int inch_;
    bool inHead_ = false;
};

} // namespace

bool lay_out_cells(TableDraft &draft) { return CellLayout(draft).run(); }

} // namespace letters
