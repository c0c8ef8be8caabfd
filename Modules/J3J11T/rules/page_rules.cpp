// The ruling lines across a page, in a document that looks like it.
//
// A line that runs where a text line has no words is there to be written on. One that reaches no further than the words above it
// underlines them, which their letters tell. All others part the page. In a cell the line is written, as a typist would: nobody
// expects tabs there.

#include <algorithm>
#include <iterator>
#include <utility>

#include "atm.h"
#include "lines/lines.h"
#include "measures/letter_widths.h"
#include "rects.h"
#include "rules.h"

namespace {

class RulePlacer {
public:
    RulePlacer(std::vector<TextBlock> &page, int resolution) : page_(page), resolution_(resolution) {}

    void put(const RECT &rule)
    {
        if (Width(rule) < Height(rule) || Height(rule) > resolution_ / THICKEST_SHARE || write_in_cell(rule) ||
            closes_table(rule) || belongs_to_block(rule))
            return;
        bool underlines = false;
        for (TextBlock &block : page_) {
            for (TextLine *line : lines_of(block.paragraphs)) {
                if (!runs_below(rule, *line) || stands_behind_text(rule, block))
                    continue;
                if (make_blank(*line, rule)) {
                    block.rect.right = std::max(block.rect.right, rule.right);
                    return;
                }
                underlines |= rule.left > line->left - line->height && rule.right < line->right + line->height;
                if (!underlines)
                    take_underline(*line);
            }
        }
        if (!underlines && Width(rule) >= resolution_ / SHORTEST_SHARE && !has_twin(rule))
            put_between(rule);
    }

private:
    static constexpr int SHORTEST_SHARE = 2, NEAR_SHARE = 12, THICKEST_SHARE = 15, NEAREST_SHARE = 50; // of an inch

    // Behind the words of a cell, as far as the cell goes. What runs along the end of the row is the cell's own line.
    bool write_in_cell(const RECT &rule)
    {
        const int near = resolution_ / NEAREST_SHARE;
        for (TextBlock &block : page_) {
            int bottom = block.rect.top;
            for (TableRow &row : block.rows) {
                bottom += TwipsToPixels(row.height, resolution_);
                int end = block.rect.left;
                for (size_t i = 0; i < std::min(row.cells.size(), row.widths.size()); ++i) {
                    end += TwipsToPixels(row.widths[i], resolution_);
                    const std::vector<TextLine *> lines = lines_of(row.cells[i]);
                    if (rule.bottom + near < bottom && rule.left < end && !lines.empty() &&
                        !is_next(rule, row, i + 1) && write_behind(*lines.back(), rule, end))
                        return true;
                }
            }
        }
        return false;
    }

    // Whether the text of a further cell begins before the line ends.
    static bool is_next(const RECT &rule, TableRow &row, size_t cell)
    {
        return std::any_of(row.cells.begin() + std::ptrdiff_t(cell), row.cells.end(), [&rule](auto &next) {
            const std::vector<TextLine *> lines = lines_of(next);
            return !lines.empty() && lines.front()->left < rule.right;
        });
    }

    bool write_behind(TextLine &line, const RECT &rule, int end)
    {
        constexpr int FEWEST = 3, TWIPS_PER_POINT = 20, SPARE_SHARE = 10;
        if (!runs_below(rule, line) || rule.left < line.right || line.runs.empty())
            return false;
        const TextStyle &style = line.runs.back().style;
        const int room = PixelsToTwips(std::min<int>(rule.right, end) - rule.left, resolution_),
                  each = int(text_width("_", style)) * style.size * TWIPS_PER_POINT / 1000;
        const int count = (room - room / SPARE_SHARE) / std::max(each, 1);
        if (count < FEWEST)
            return false;
        line.runs.back().text += (text_of(line).ends_with(' ') ? "" : " ") + std::string(size_t(count), '_');
        line.right = std::min<int>(rule.right, end);
        return true;
    }

    // A table ends at the line below it, not at its last words.
    bool closes_table(const RECT &rule)
    {
        constexpr int FARTHEST_SHARE = 5;
        const auto table = std::find_if(page_.begin(), page_.end(), [&](const TextBlock &block) {
            const RECT &rect = block.rect;
            return !block.rows.empty() && rule.bottom > rect.bottom &&
                   rule.top < rect.bottom + resolution_ / FARTHEST_SHARE &&
                   2 * Width(Intersect({rect.left, rule.top, rect.right, rule.bottom}, rule)) > Width(rect);
        });
        if (table == page_.end())
            return false;
        TableRow &last = table->rows.back();
        if (last.height)
            last.height += PixelsToTwips(rule.top - table->rect.bottom, resolution_);
        for (int &rules : last.rules)
            rules |= ATM_RULE_BOTTOM;
        table->rect.bottom = rule.bottom;
        return true;
    }

    // Lines of a table are told with its cells, those of a picture are to be seen in it.
    bool belongs_to_block(const RECT &rule) const
    {
        return std::any_of(page_.begin(), page_.end(), [&](const TextBlock &block) {
            return (!block.rows.empty() || block.picture) &&
                   Overlap(Widened(block.rect, resolution_ / NEAR_SHARE), rule);
        });
    }

    // The second one of a double line.
    bool has_twin(const RECT &rule) const
    {
        return std::any_of(page_.begin(), page_.end(), [&](const TextBlock &block) {
            return block.rule && Overlap(Widened(block.rect, resolution_ / NEAR_SHARE), rule);
        });
    }

    // Whether it lies in the column beside a text that fills its own: there is nothing to be written behind full lines.
    static bool stands_behind_text(const RECT &rule, TextBlock &block)
    {
        constexpr size_t FEWEST_LINES = 5;
        const std::vector<TextLine *> lines = lines_of(block.paragraphs);
        if (lines.size() < FEWEST_LINES)
            return false;
        const int end = std::ranges::max(lines, {}, [](const TextLine *line) { return line->right; })->right;
        const auto full =
            std::ranges::count_if(lines, [=](const TextLine *line) { return end - line->right < line->height; });
        return rule.left >= end && 2 * full > std::ssize(lines);
    }

    static bool runs_below(const RECT &rule, const TextLine &line)
    {
        return rule.top > line.baseline - line.height / 3 && rule.top < line.baseline + line.height * 2 / 3;
    }

    // Between the words of the line, or behind them.
    bool make_blank(TextLine &line, const RECT &rule)
    {
        const int near = line.height / 2;
        const auto gap = std::find_if(line.gaps.begin(), line.gaps.end(), [&](const TextGap &gap) {
            return gap.from - near < rule.left && rule.right < gap.place + near;
        });
        if (gap != line.gaps.end()) {
            const size_t at = gap->at;
            const bool apart = gap->place > rule.right + line.height;
            const int from = gap->from;
            insert(line, at, std::string{BLANK, ' '});
            const auto moved =
                std::find_if(line.gaps.begin(), line.gaps.end(), [=](const TextGap &gap) { return gap.at == at + 2; });
            if (apart)
                line.gaps.insert(moved, {at, rule.right, from});
            else
                *moved = {at, rule.right, from};
        } else if (rule.left > line.right - near && is_free(line.right, rule)) {
            if (!text_of(line).ends_with(' '))
                line.runs.back().text += ' ';
            line.gaps.push_back({text_of(line).size(), rule.right, line.right});
            line.runs.back().text += BLANK;
            line.right = rule.right;
        } else {
            return false;
        }
        line.kept = true;
        return true;
    }

    // Whether no other text stands between a line's end and the end of the rule.
    bool is_free(int from, const RECT &rule) const
    {
        return std::none_of(page_.begin(), page_.end(), [&](TextBlock &block) {
            const std::vector<TextLine *> lines = lines_of(block.paragraphs);
            return std::any_of(lines.begin(), lines.end(), [&](const TextLine *line) {
                const bool above = line->baseline < rule.bottom && rule.top < line->baseline + 2 * line->height;
                return (above || runs_below(rule, *line)) && line->left >= from && line->left < rule.right;
            });
        });
    }

    static void insert(TextLine &line, size_t at, const std::string &text)
    {
        size_t before = 0;
        for (TextRun &run : line.runs) {
            if (at <= before + run.text.size()) {
                run.text.insert(at - before, text);
                break;
            }
            before += run.text.size();
        }
        for (TextGap &gap : line.gaps)
            gap.at += gap.at >= at ? text.size() : 0;
        for (TextMark &mark : line.marks)
            mark.at += mark.at >= at ? text.size() : 0;
    }

    static void take_underline(TextLine &line)
    {
        for (TextRun &run : line.runs)
            run.style.underlined = false;
    }

    // Whether it runs through the text of a block.
    bool parts(const RECT &rule, TextBlock &block) const
    {
        const std::vector<TextLine *> lines = lines_of(block.paragraphs);
        return !lines.empty() && OverlapAcross(block.rect, rule) && is_above(*lines.front(), rule) &&
               !is_above(*lines.back(), rule);
    }

    // A block of its own, in the order in which the page is read: behind all that stands above it. Several columns stay whole,
    // else nobody knew how they go on.
    void put_between(const RECT &rule)
    {
        if (std::count_if(page_.begin(), page_.end(), [&](TextBlock &block) { return parts(rule, block); }) > 1)
            return;
        size_t at = 0;
        for (size_t i = 0; i < page_.size(); ++i) {
            if (!OverlapAcross(page_[i].rect, rule))
                continue;
            const std::vector<TextLine *> lines = lines_of(page_[i].paragraphs);
            if (lines.empty() ? page_[i].rect.top < rule.top : is_above(*lines.front(), rule))
                at = i + 1;
            if (parts(rule, page_[i]))
                divide(i++, rule);
        }
        TextBlock own;
        own.rect = rule;
        own.rule = true;
        page_.insert(page_.begin() + std::ptrdiff_t(at), std::move(own));
    }

    static bool is_above(const TextLine &line, const RECT &rule) { return line.baseline - line.height / 4 < rule.top; }

    // Makes two blocks of one.
    void divide(size_t index, const RECT &rule)
    {
        TextBlock below = page_[index];
        const auto keep = [&rule](TextBlock &block, bool above) {
            for (TextParagraph &paragraph : block.paragraphs)
                std::erase_if(paragraph.lines, [&](const TextLine &line) { return is_above(line, rule) != above; });
            std::erase_if(block.paragraphs, [](const TextParagraph &paragraph) { return paragraph.empty(); });
        };
        keep(page_[index], true);
        keep(below, false);
        page_[index].rect.bottom = rule.top;
        below.rect.top = rule.bottom;
        page_.insert(page_.begin() + std::ptrdiff_t(index) + 1, std::move(below));
    }

    std::vector<TextBlock> &page_;
    const int resolution_;
};

} // namespace

void put_rules_in(std::vector<TextBlock> &page, const std::vector<RECT> &rules, int resolution)
{
    for (TextBlock &block : page) {
        for (TextLine *line : lines_of(block.paragraphs))
            make_blanks_of_dots(*line);
    }
    RulePlacer placer(page, resolution);
    for (const RECT &rule : rules)
        placer.put(rule);
}
