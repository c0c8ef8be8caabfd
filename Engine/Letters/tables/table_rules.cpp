// Where the ruling lines of a page cut a table.
#include <algorithm>

#include "Letters/tables/table_draft.h"

namespace letters {

bool TableDraft::spans(const Rule &rule, const RECT &rect, int slack) const
{
    return rule.start <= rect.left + slack && rule.end >= rect.right - slack;
}

// A splitter that is there already, else a ruling line, else the preferred place. A line that spans the text and goes
// on a little beside it widens the text.
Splitter TableDraft::place_between(int top, int bottom, Preference preference)
{
    Splitter place{preference == LOWER ? bottom : preference == UPPER ? top : (top + bottom) / 2, 0};
    if (top > bottom)
        return place;
    for (const CELL_INFO &cell : cells())
        if (const int y = cell.rect.top + area.top;
            cell.rect.top > 0 && y >= top - rowMargin / 4 && y <= bottom + rowMargin / 4)
            return {y, cell.topStyle};
    bool spanning = false;
    for (const Rule &rule : page.rules.horizontal) {
        if (rule.low > bottom)
            break;
        if (rule.high < top || rule.end < text.left || rule.start > text.right)
            continue;
        if (!spans(rule, text, 2 * columnGap)) {
            if (!spanning || preference == LOWER)
                place = {rule.middle(), SHORT_RULE};
            continue;
        }
        spanning = true;
        place = {rule.middle(), ON_RULE};
        const int inch = page.resolution.cx;
        if (rule.start >= area.left && rule.end <= area.right && text.left - rule.start < inch &&
            rule.end - text.right < inch) {
            text.left = std::min(text.left, rule.start);
            text.right = std::max(text.right, rule.end);
        }
        if (preference != LOWER)
            break;
    }
    place.at = std::clamp(place.at, area.top, area.bottom);
    return place;
}

Splitter TableDraft::place_between_columns(int left, int right, const RECT &beside) const
{
    Splitter place{right - 3, 0};
    for (const Rule &rule : page.rules.vertical) {
        if (rule.low > right)
            break;
        if (rule.overlap(beside.top, beside.bottom) > 0 && rule.high >= left)
            place = {rule.middle(), ON_RULE};
    }
    place.at = std::max(std::min(place.at, right), left);
    return place;
}

// The outermost rule beyond all text of a zone frames its table: the edge is drawn there, and no cells lie between. Empty cells
// inside the frame stay.
bool TableDraft::draws_edge(const Rule &rule, bool vertical)
{
    if (!page.oneZone)
        return false;
    RECT texts{};
    for (const Row &row : rows)
        texts = Hull(texts, page.block(row.block).rect);
    const RECT across = vertical ? area : RECT{area.top, area.left, area.bottom, area.right};
    const int at = rule.middle(), first = vertical ? texts.left : texts.top,
              last = vertical ? texts.right : texts.bottom;
    const auto lies_beyond = [&](const Rule &other) {
        const int x = other.middle();
        return other.overlap(across.top, across.bottom) > 0 && x >= across.left && x <= across.right &&
               (at <= first ? x < at - rowMargin : x > at + rowMargin);
    };
    const std::vector<Rule> &rules = vertical ? page.rules.vertical : page.rules.horizontal;
    if ((at > first && at < last) || std::any_of(rules.begin(), rules.end(), lies_beyond))
        return false;
    split(vertical, at <= first ? 0 : Width(across), ON_RULE);
    return true;
}

// Whole columns at first; in a table that has its rows, only the cells that a rule runs along.
void TableDraft::split_at_vertical_rules(bool onlyWhereTheyRun)
{
    const int height = Height(area);
    int previous = area.left - columnGap;
    ruleCover = 0;
    select_none();
    for (const Rule &rule : page.rules.vertical) {
        if (rule.low > area.right)
            break;
        const int overlap = rule.overlap(area.top, area.bottom);
        if (overlap <= 0 || rule.high < area.left || (4 * overlap < height && 2 * overlap < rule.length()))
            continue;
        if (draws_edge(rule, true))
            continue;
        const int x = std::clamp(rule.middle(), area.left, area.right);
        const bool near = x - previous < columnGap;
        if (x > area.left + rowMargin && x < area.right - rowMargin && !(near && overlap > .7 * height))
            ruleCover += overlap;
        if (near && !onlyWhereTheyRun)
            continue;
        if (!near)
            previous = x;
        if (onlyWhereTheyRun)
            select({rule.low, rule.start + rowMargin, rule.high + 1, rule.end - rowMargin});
        split_down(previous, ON_RULE);
        select_none();
    }
}

int TableDraft::split_at_horizontal_rules(int top, int bottom, Reach reach)
{
    int made = 0;
    for (const Rule &rule : page.rules.horizontal) {
        if (rule.low > bottom)
            break;
        if (rule.high < top || rule.end < area.left || rule.start > area.right)
            continue;
        const bool spanning = spans(rule, area, 2 * columnGap);
        if ((reach == SPANNING && !spanning) || (reach == PARTIAL && spanning))
            continue;
        select_none();
        int y = rule.middle();
        if (draws_edge(rule, false)) {
            ++made;
            continue;
        }
        if (!spanning) {
            const int left = rule.start + columnGap, right = rule.end - columnGap, near = rowMargin / 2;
            if (right <= left)
                continue;
            int32_t cell, side;
            if (table->GetPointInfo({(left + right) / 2 - area.left, y - area.top}, 1, near, &cell, &side) == ZOV_OK) {
                const RECT place = place_of(cell);
                y = y - place.top < near ? place.top : place.bottom - y < near ? place.bottom : y;
            }
            select({left, y - near, right, y + near});
        }
        split_across(y, ON_RULE);
        select_none();
        ++made;
    }
    return made;
}

} // namespace letters
