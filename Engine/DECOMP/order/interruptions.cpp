// What stands across several columns may head the text below it, or merely interrupt columns that go on behind it: a quotation,
// an advertisement.
//
// The print itself tells: where a text goes on, its last line above is full and the first one below begins without an indent, or
// a paragraph ends and the next one begins. An article that ends above a headline nearly always leaves its last line short.
#include "DECOMP/order/order.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr double ABOVE_HEADINGS = 1.5; // of the white below them
constexpr double LARGE = 1.2;          // print, against that of the page
constexpr int NEAR = 10;               // a tenth of an inch
constexpr int FIFTH = 5;               // of an inch
constexpr int EDGE = 4;                // a quarter of that: a text's print may stand out by as much
constexpr int SPECK = 25;              // a twenty-fifth of an inch

class Search {
public:
    Search(const Context &c, const std::vector<Block> &blocks) : c_(c), near_(c.unit / NEAR)
    {
        for (const Block &b : blocks)
            if (IsTextLike(b) && Height(b.rect) > c.unit / SPECK && !lines_of(b.rect).empty()) // no edge of a tint
                texts_.push_back(b.rect);
        for (const Block &b : blocks)
            if (b.type == TABLE)
                tables_.push_back(b.rect);
        for (const RECT &panel : TurnedAreas(c))
            add_frame(panel, false);
        for (const RuleBox &box : c.boxes)
            add_frame(box.rect, false);
        for (const Block &b : blocks)
            if (IsPicture(b))
                add_frame(b.rect, true);
            else if (IsBox(b))
                add_frame(b.inner, false);
        join_captions();
        join_large_lines();
        join_pieces();
    }

    std::vector<RECT> interruptions() const
    {
        std::vector<RECT> found;
        for (const RECT &text : texts_)
            if (const RECT pause = pause_at(text); !Empty(pause))
                found.push_back(pause);
        return found;
    }

private:
    struct Column {
        RECT above, below; // its texts next to what interrupts it
        int width() const { return std::max(Width(above), Width(below)); }
    };

    // It stands for what it holds.
    void add_frame(const RECT &frame, bool picture)
    {
        constexpr int AROUND_PAGE = 90; // hundredths of its width
        if (100 * Width(frame) > AROUND_PAGE * c_.pageWidth || 2 * Height(frame) > c_.pageHeight)
            return;
        const RECT around = Widened(frame, near_ / 2), inside = Widened(frame, -near_ / 2);
        if (!picture && std::any_of(texts_.begin(), texts_.end(),
                                    [&](const RECT &text) { return Overlap(text, inside) && !Contains(around, text); }))
            return;
        std::erase_if(texts_, [&](const RECT &text) { return Contains(around, text); });
        texts_.push_back(frame);
        frames_.push_back(frame);
    }

    bool is_large(const RECT &text) const
    {
        return UsualHeight(c_.words.in(Widened(text, near_ / EDGE))) > LARGE * c_.words.height();
    }

    // Those of a quotation may be texts of their own.
    void join_large_lines()
    {
        for (size_t a = 0; a < texts_.size(); ++a)
            for (size_t b = 0; b < texts_.size(); ++b)
                if (const int white = texts_[b].top - texts_[a].bottom;
                    a != b && white > -near_ && white < c_.words.height() && OverlapAcross(texts_[a], texts_[b]) &&
                    is_large(texts_[a]) && is_large(texts_[b])) {
                    texts_[a] = Hull(texts_[a], texts_[b]);
                    texts_.erase(texts_.begin() + ptrdiff_t(b));
                    a = size_t(-1);
                    break;
                }
    }

    // A caption stands closer to its picture than to what goes on below.
    void join_captions()
    {
        constexpr int HIGHEST = 2; // fifths of an inch
        for (RECT &frame : frames_) {
            const RECT picture = frame;
            const RECT *caption = first_below(picture, picture);
            if (!caption || Height(*caption) > HIGHEST * c_.unit / FIFTH || caption->top > picture.bottom + near_ ||
                !Contains(Widened(picture, near_ / 2, c_.unit), *caption))
                continue;
            const RECT words = *caption;
            const RECT *below = first_below(words, picture);
            if (below && below->top - words.bottom <= words.top - picture.bottom)
                continue;
            frame = Hull(picture, words);
            std::erase_if(texts_, [&](const RECT &r) { return SameRect(r, words) || SameRect(r, picture); });
            texts_.push_back(frame);
        }
    }

    const RECT *first_below(const RECT &text, const RECT &column) const
    {
        const RECT *first = nullptr;
        for (const RECT &r : texts_)
            if (!SameRect(r, text) && r.top >= text.bottom - near_ / 2 && OverlapAcross(r, column) &&
                (!first || r.top < first->top))
                first = &r;
        return first;
    }

    // Single lines, as the end of a paragraph may be, belong to the text close to them in their column.
    void join_pieces()
    {
        constexpr int APART = 150; // hundredths of a letter's height
        const int height = c_.words.height();
        for (size_t a = 0; a < texts_.size(); ++a)
            for (size_t b = 0; b < texts_.size(); ++b) {
                const RECT line = texts_[a], column = texts_[b];
                const int white = std::max(column.top - line.bottom, line.top - column.bottom);
                if (a != b && Height(line) < 2 * height && 100 * white < APART * height &&
                    line.left > column.left - near_ && line.right < column.right + near_ && !is_frame(line) &&
                    !is_frame(column) && !is_large(line) && !meets_others(line, column)) {
                    texts_[b] = Hull(line, column);
                    texts_.erase(texts_.begin() + ptrdiff_t(a));
                    a = size_t(-1);
                    break;
                }
            }
    }

    // Together they would reach into a third text: one of them is a line across the columns, or stands behind it.
    bool meets_others(const RECT &a, const RECT &b) const
    {
        return std::any_of(texts_.begin(), texts_.end(), [all = Hull(a, b), &a, &b](const RECT &r) {
            return Overlap(r, all) && !Overlap(r, a) && !Overlap(r, b);
        });
    }

    // A paragraph in the print of the page with nothing beside it: what stands side by side above it has ended. Notes on a
    // panel look like one, but for a column that passes them.
    bool is_paragraph(const RECT &text) const
    {
        return IsParagraph(lines_of(text), Width(text)) && UsualHeight(c_.words.in(text)) < LARGE * c_.words.height() &&
               !is_frame(text) && !stands_beside_text(text);
    }

    bool is_frame(const RECT &r) const
    {
        return std::any_of(frames_.begin(), frames_.end(), [&](const RECT &frame) { return SameRect(frame, r); });
    }

    // Between columns: it goes on behind nothing.
    bool is_quotation(const RECT &text) const
    {
        return std::ranges::any_of(AreasOf(c_, INSERTS),
                                   [&](const RECT &r) { return Contains(Widened(r, near_), text); });
    }

    bool stands_beside_text(const RECT &text) const
    {
        return std::any_of(texts_.begin(), texts_.end(),
                           [&](const RECT &r) { return OverlapDown(r, text) && !OverlapAcross(r, text); });
    }

    // A quotation has several lines, stands in the middle, or is closed by a ruling line.
    bool is_headline(const RECT &text) const
    {
        const RECT *below = first_below(text, text);
        return below && begins_with_text_at(text, below->top) && (is_large(text) || belongs_to(*below, text)) &&
               !is_frame(text) && lines_of(text).size() == 1 &&
               !has_rule({text.left, text.bottom, text.right, below->top});
    }

    // There is a blank line above it, and less white below it. Without long letters it may not look large.
    bool belongs_to(const RECT &below, const RECT &line) const
    {
        constexpr int BLANK_LINE = 125; // hundredths of a letter's height
        int above = 0;
        for (const RECT &r : texts_)
            if (r.bottom <= line.top + near_ / 2 && OverlapAcross(r, line))
                above = std::max(above, int(r.bottom));
        const int white = line.top - above;
        return 100 * white > BLANK_LINE * c_.words.height() && white > ABOVE_HEADINGS * (below.top - line.bottom);
    }

    // Any of the columns below it may be the highest by a little.
    bool begins_with_text_at(const RECT &text, int top) const
    {
        return std::any_of(texts_.begin(), texts_.end(), [&](const RECT &r) {
            return Near(r.top, top, near_) && Near(r.left, text.left, near_) && r.top > text.top;
        });
    }

    bool has_rule(const RECT &between) const
    {
        return std::any_of(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
            return OverlapAcross(between, {rule.x1, 0, rule.x2, 0}) && rule.y > between.top - near_ &&
                   rule.y < between.bottom + near_ / 2 && !is_top_of_frame(rule);
        });
    }

    bool is_top_of_frame(const RuleLine &rule) const
    {
        return std::any_of(frames_.begin(), frames_.end(), [&](const RECT &frame) {
            return Near(rule.y, frame.top, near_ / 2) && Near(rule.x, frame.left, near_) &&
                   Near(rule.x + rule.length, frame.right, near_);
        });
    }

    RECT columns_below(const RECT &headline) const { return HeadedColumns(headline, texts_, c_.unit / FIFTH); }
    bool heads_columns(const RECT &text) const { return !Empty(columns_below(text)); }

    // With the last column of the article above, too: where that has ended, it does not reach into it.
    RECT with_columns_below(const RECT &text) const
    {
        const RECT columns = is_frame(text) ? RECT{} : columns_below(text);
        return Empty(columns) ? text : RECT{columns.left, text.top, columns.right, text.bottom};
    }

    // Empty unless all columns that a text stands in the way of go on, two at least. A picture or a box may fill a single one of
    // several; a table there is read where it stands.
    RECT pause_at(const RECT &text) const
    {
        constexpr int FEWEST_COLUMNS = 2;
        if (is_paragraph(text) || is_headline(text))
            return {};
        const auto runs_around = std::count_if(texts_.begin(), texts_.end(), [&](const RECT &r) {
            return r.top < text.top - near_ && r.bottom > text.bottom + near_ && OverlapAcross(r, text) &&
                   !Contains(r, text);
        });
        std::vector<Column> columns;
        const RECT whole = with_columns_below(text);
        for (const RECT &above : texts_) {
            if (!ends_above(above, whole) || is_quotation(above))
                continue;
            const RECT *below = next_below(above, whole);
            if (!below || std::max(text.top - above.bottom, below->top - text.bottom) > c_.unit)
                return {};
            columns.push_back({above, *below});
            if (!is_running_text(columns.back()) || !goes_on(columns.back()))
                return {};
        }
        const bool enough = std::ssize(columns) + runs_around >= FEWEST_COLUMNS ||
                            (columns.size() == 1 && fills_one_of_several(text, columns[0]));
        if (!enough)
            return {};
        return columns.empty() ? text : pause_of(columns, text);
    }

    // Behind a whole sentence it is read where it stands, as the examples of a manual are, and so is a box among others.
    bool fills_one_of_several(const RECT &text, const Column &column) const
    {
        constexpr int MOST = 75; // hundredths of its width
        const int common = std::min(text.right, column.above.right) - std::max(text.left, column.above.left);
        return is_frame(text) && 2 * Height(text) > c_.unit && 100 * common > MOST * Width(column.above) &&
               ends_full(column) && stands_beside_text(text) && !holds_table(text) && !is_frame(column.above) &&
               !is_frame(column.below);
    }

    bool holds_table(const RECT &frame) const
    {
        return std::any_of(tables_.begin(), tables_.end(), [&](const RECT &table) { return Overlap(table, frame); });
    }

    RECT pause_of(const std::vector<Column> &columns, const RECT &text) const
    {
        RECT pause = {INT32_MAX, 0, 0, INT32_MAX};
        for (const Column &k : columns)
            pause = {std::min(pause.left, k.above.left), std::max(pause.top, k.above.bottom),
                     std::max(pause.right, k.above.right), std::min(pause.bottom, k.below.top)};
        if (std::any_of(texts_.begin(), texts_.end(), [&](const RECT &r) {
                return !SameRect(r, text) && OverlapDown(r, text) && OverlapAcross(r, pause); // lines beside it
            }))
            pause = {text.left, pause.top, text.right, pause.bottom};
        const int above = text.top - pause.top, below = pause.bottom - text.bottom;
        return !is_frame(text) && above > ABOVE_HEADINGS * below + c_.words.height() ? RECT{} : pause;
    }

    // And nothing else stands between the two.
    bool ends_above(const RECT &above, const RECT &text) const
    {
        return above.bottom <= text.top + near_ / 2 && OverlapAcross(above, text) &&
               std::none_of(texts_.begin(), texts_.end(), [&](const RECT &r) {
                   return r.bottom > above.bottom + near_ / 2 && r.top < text.top - near_ / 2 &&
                          OverlapAcross(r, above) && OverlapAcross(r, text);
               });
    }

    // In the same column, where lines may be a little longer; null where something else comes first.
    const RECT *next_below(const RECT &above, const RECT &text) const
    {
        constexpr int WIDER = 125;     // hundredths of the column above
        constexpr int LONGER = 2;      // tenths of an inch more
        constexpr size_t HEADLINE = 2; // lines at most
        const RECT *next = first_below(text, above);
        if (!next || (lines_of(*next).size() <= HEADLINE && heads_columns(*next)))
            return nullptr;
        const bool goesOn = Near(HullOf(lines_of(*next)).left, HullOf(lines_of(above)).left, near_) &&
                            100 * (Width(*next) - LONGER * near_) < WIDER * Width(above);
        return goesOn ? next : nullptr;
    }

    std::vector<RECT> lines_of(const RECT &text) const
    {
        return decomp::Column(c_.words.in(Widened(text, near_ / 2, near_ / EDGE))).lines;
    }

    // Dialogue has many short lines, and a column may have come in pieces of a line or two.
    bool is_running_text(Column k) const
    {
        k.above.top = std::min(k.above.top, k.above.bottom - c_.unit);
        k.below.bottom = std::max(k.below.bottom, k.below.top + c_.unit);
        std::vector<RECT> lines = lines_of(k.above);
        const std::vector<RECT> below = lines_of(k.below);
        lines.insert(lines.end(), below.begin(), below.end());
        return MayBeDialogue(lines, k.width());
    }

    bool goes_on(const Column &k) const { return ends_full(k) || begins_anew(k); }

    bool ends_full(const Column &k) const
    {
        constexpr int EVEN = 15, RAGGED = 30; // hundredths of the column that may be white
        constexpr int UNEVEN = 30;            // a thirtieth of the column: ragged lines usually leave more
        std::vector<int> white;
        for (const RECT &line : lines_of(k.above))
            white.push_back(std::max(k.above.right, k.below.right) - line.right);
        const int most = UNEVEN * median(white) > Width(k.above) ? RAGGED : EVEN;
        return white.empty() || 100 * white.back() <= most * Width(k.above);
    }

    // With an indent, a heading or a paragraph of one line.
    bool begins_anew(const Column &k) const
    {
        constexpr int INDENT = 3; // a third of a letter's height
        const std::vector<RECT> lines = lines_of(k.below);
        return lines.size() < 2 || !IsFullLine(Width(lines.front()), k.width()) ||
               INDENT * (lines.front().left - std::min(k.below.left, k.above.left)) > c_.words.height();
    }

    const Context &c_;
    const int near_;                   // a tenth of an inch
    std::vector<RECT> texts_, frames_; // frames are among the texts
    std::vector<RECT> tables_;
};

} // namespace

std::vector<RECT> FindInterruptions(const Context &c, const std::vector<Block> &blocks)
{
    return Search(c, blocks).interruptions();
}

} // namespace decomp
