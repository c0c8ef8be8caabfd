// Boxes that ruling lines form around text, as forms have them: they become tables, whose cells somebody can fill.
//
// Lines that touch belong together. Where they close around text that is in no table yet, the lines across are the edges of its rows,
// and the lines down part each row into cells.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "atm.h"
#include "lines/lines.h"
#include "rects.h"
#include "rules.h"

namespace {

using Rules = std::vector<RECT>;

bool is_across(const RECT &rule) { return Width(rule) >= Height(rule); }

// Distinct places of lines, in order.
std::vector<int> places(std::vector<int> all, int near)
{
    std::sort(all.begin(), all.end());
    all.erase(std::unique(all.begin(), all.end(), [=](int a, int b) { return b - a < near; }), all.end());
    return all;
}

// Behind all that stands above.
size_t place_in_order(const std::vector<TextBlock> &page, const RECT &rect)
{
    size_t at = 0;
    for (size_t i = 0; i < page.size(); ++i) {
        if (OverlapAcross(page[i].rect, rect) && page[i].rect.top < rect.top)
            at = i + 1;
    }
    return at;
}

class BoxMaker {
public:
    BoxMaker(TextPage &page, int near) : page_(page), near_(near) {}

    // Whether the lines, which touch each other, have become a table or the frame of the page.
    bool make(const Rules &rules)
    {
        RECT hull{};
        for (const RECT &rule : rules)
            hull = Hull(hull, rule);
        if (!is_closed(rules, hull))
            return false;
        const auto isOutside = [&](const TextBlock &block) { return !Contains(Widened(hull, near_), block.rect); };
        if (std::none_of(page_.blocks.begin(), page_.blocks.end(), isOutside)) {
            page_.frame = hull;
            return true;
        }
        if (holds_articles(hull) || std::any_of(page_.blocks.begin(), page_.blocks.end(), [&](const TextBlock &block) {
                return (!block.rows.empty() || block.picture) && Overlap(block.rect, hull);
            }))
            return false;
        make_table(rules, hull);
        return true;
    }

private:
    bool runs_along(const Rules &rules, const RECT &edge) const
    {
        const bool across = is_across(edge);
        int covered = 0;
        for (const RECT &rule : rules) {
            const RECT common = Intersect(Widened(edge, near_), rule);
            covered += is_across(rule) == across ? across ? Width(common) : Height(common) : 0;
        }
        return 10 * covered >= 9 * (across ? Width(edge) : Height(edge));
    }

    bool is_closed(const Rules &rules, const RECT &hull) const
    {
        return Width(hull) > 2 * near_ && Height(hull) > 2 * near_ &&
               runs_along(rules, {hull.left, hull.top, hull.right, hull.top + 1}) &&
               runs_along(rules, {hull.left, hull.bottom - 1, hull.right, hull.bottom}) &&
               runs_along(rules, {hull.left, hull.top, hull.left + 1, hull.bottom}) &&
               runs_along(rules, {hull.right - 1, hull.top, hull.right, hull.bottom});
    }

    // Newspapers have lines around their columns, too.
    bool holds_articles(const RECT &hull) const
    {
        constexpr size_t MOST_LINES = 25; // of text in a form's box
        size_t lines = 0;
        for (TextBlock &block : page_.blocks) {
            for (const TextLine *line : lines_of(block.paragraphs))
                lines += line->left > hull.left && line->left < hull.right && line->baseline > hull.top &&
                         line->baseline < hull.bottom;
        }
        return lines > MOST_LINES;
    }

    void make_table(const Rules &rules, const RECT &hull)
    {
        TextBlock table;
        table.rect = hull;
        std::vector<int> tops;
        for (const RECT &rule : rules) {
            if (is_across(rule))
                tops.push_back((rule.top + rule.bottom) / 2);
        }
        tops = places(std::move(tops), near_);
        const size_t at = place_in_order(page_.blocks, hull);
        for (size_t i = 0; i + 1 < tops.size(); ++i)
            table.rows.push_back(make_row(rules, {hull.left, tops[i], hull.right, tops[i + 1]}));
        page_.blocks.insert(page_.blocks.begin() + std::ptrdiff_t(at), std::move(table));
    }

    TableRow make_row(const Rules &rules, const RECT &rect)
    {
        std::vector<int> edges;
        for (const RECT &rule : rules) {
            if (!is_across(rule) &&
                2 * Height(Intersect({rule.left, rect.top, rule.right, rect.bottom}, rule)) > Height(rect))
                edges.push_back((rule.left + rule.right) / 2);
        }
        edges = places(std::move(edges), near_);
        TableRow row;
        row.height = PixelsToTwips(Height(rect), page_.resolution);
        for (size_t i = 0; i + 1 < edges.size(); ++i) {
            const RECT cell{edges[i], rect.top, edges[i + 1], rect.bottom};
            row.widths.push_back(PixelsToTwips(Width(cell), page_.resolution));
            row.rules.push_back(
                ATM_RULE_LEFT | ATM_RULE_RIGHT |
                (runs_along(rules, {cell.left, cell.top, cell.right, cell.top + 1}) ? ATM_RULE_TOP : 0) |
                (runs_along(rules, {cell.left, cell.bottom, cell.right, cell.bottom + 1}) ? ATM_RULE_BOTTOM : 0));
            row.cells.push_back(take_text(cell));
        }
        return row;
    }

    // All lines that begin in the cell leave their blocks. What of them stands behind its right edge stays.
    std::vector<TextParagraph> take_text(const RECT &cell)
    {
        std::vector<TextParagraph> taken;
        for (TextBlock &block : page_.blocks) {
            for (TextParagraph &paragraph : block.paragraphs) {
                TextParagraph own = paragraph;
                own.lines.clear();
                for (TextLine &line : paragraph.lines) {
                    const int middle = line.baseline - line.height / 2;
                    if (middle < cell.top || middle >= cell.bottom || line.left < cell.left - near_ ||
                        line.left >= cell.right)
                        continue;
                    TextLine rest = behind(cell.right, line);
                    own.lines.push_back(std::exchange(line, std::move(rest)));
                }
                std::erase_if(paragraph.lines, [](const TextLine &line) { return line.runs.empty(); });
                if (own.lines.empty())
                    continue;
                own.alignment = stands_in_middle(own, cell) ? CENTRE : LEFT;
                taken.push_back(std::move(own));
            }
            std::erase_if(block.paragraphs, [](const TextParagraph &paragraph) { return paragraph.empty(); });
        }
        return taken;
    }

    bool stands_in_middle(const TextParagraph &paragraph, const RECT &cell) const
    {
        return std::all_of(paragraph.lines.begin(), paragraph.lines.end(), [&](const TextLine &line) {
            const int before = line.left - cell.left, behind = cell.right - line.right;
            return before > 2 * line.height && std::abs(before - behind) < std::max(before / 5, near_);
        });
    }

    // What stands behind a ruling line; nothing when the words run over it.
    TextLine behind(int x, TextLine &line) const
    {
        const auto gap = std::find_if(line.spaces.begin(), line.spaces.end(), [&](const TextGap &gap) {
            return gap.from < x + near_ && gap.place > x - near_;
        });
        return gap == line.spaces.end() ? TextLine() : cut_at(line, *gap);
    }

    TextPage &page_;
    const int near_;
};

} // namespace

// Large letters have strokes as long as ruling lines. What stands between words is none.
static bool is_stroke_of(TextBlock &block, const RECT &rule)
{
    const std::vector<TextLine *> lines = lines_of(block);
    return std::any_of(lines.begin(), lines.end(), [&rule](const TextLine *line) {
        const int h = line->height, near = h / 4;
        return Contains({line->left - near, line->baseline - h - near, line->right + near, line->baseline + near},
                        rule) &&
               std::none_of(line->spaces.begin(), line->spaces.end(), [=](const TextGap &gap) {
                   return gap.from - near < rule.left && rule.right < gap.place + near;
               });
    });
}

// Text moves a little in a document: a line between narrow columns would run through its letters.
static bool would_touch(TextBlock &block, const RECT &rule, int near)
{
    const std::vector<TextLine *> lines = lines_of(block);
    return !is_across(rule) && std::any_of(lines.begin(), lines.end(), [&](const TextLine *line) {
        return Overlap({line->left - near, line->baseline - line->height, line->right + near, line->baseline}, rule) &&
               (std::abs(rule.left - line->left) < near || std::abs(rule.right - line->right) < near);
    });
}

// Frames with arrows between them, lines between columns and other drawings stay where they are, behind the text.
static void keep_drawing(TextPage &page, const Rules &rules)
{
    constexpr int BLACK = 0, LEAST_SHARE = 4; // quarters of an inch: drop capitals are smaller than three
    constexpr int NEAR_SHARE = 10;            // of an inch
    const int near = page.resolution / NEAR_SHARE;
    RECT hull{};
    for (const RECT &rule : rules)
        hull = Hull(hull, rule);
    if (LEAST_SHARE * std::max(Width(hull), Height(hull)) < 3 * page.resolution)
        return;
    for (const RECT &rule : rules) {
        const bool isTold = std::any_of(page.blocks.begin(), page.blocks.end(), [&](TextBlock &block) {
            return ((!block.rows.empty() || block.picture) && Overlap(block.rect, rule)) || is_stroke_of(block, rule) ||
                   would_touch(block, rule, near);
        });
        if (!isTold)
            page.panels.push_back({rule, BLACK});
    }
}

void make_boxes(TextPage &page, std::vector<RECT> &rules)
{
    constexpr int NEAR_SHARE = 16; // of an inch
    const int near = page.resolution / NEAR_SHARE;
    BoxMaker maker(page, near);
    Rules left;
    while (!rules.empty()) {
        Rules group{rules.back()};
        rules.pop_back();
        for (size_t i = 0; i < group.size(); ++i) {
            const RECT reach = Widened(group[i], near);
            const auto touching =
                std::partition(rules.begin(), rules.end(), [&](const RECT &rule) { return !Overlap(reach, rule); });
            group.insert(group.end(), touching, rules.end());
            rules.erase(touching, rules.end());
        }
        if (maker.make(group))
            continue;
        if (std::all_of(group.begin(), group.end(), is_across))
            left.insert(left.end(), group.begin(), group.end());
        else
            keep_drawing(page, group);
    }
    rules = std::move(left);
}
