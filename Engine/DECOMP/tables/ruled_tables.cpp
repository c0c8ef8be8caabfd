// Tables and text blocks that ruling lines show.
//
// A rectangle is a table when enough lines run through it from side to side: lines along its frame and lines inside
// count, and the words in it must outnumber them. Candidates are the boxes of the page and clusters of lines that
// cross each other.

#include <array>

#include "DECOMP/blocks/blocks.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int THIN_LINE = 4;    // pixels; thicker lines must reach further
constexpr int MOST_PICTURE = 4; // picture likeness of a table

// The horizontal lines of a rectangle, or, with everything turned, the vertical ones.
struct Lines {
    bool first = false, last = false; // on the frame
    int inner = 0;
    std::vector<int> full; // places of the lines that cross the rectangle
    std::vector<const RuleLine *> partial;

    int count() const { return inner + first + last; }
};

struct Along {
    int start, end, place;
};
Along along(const RuleLine &r, bool vertical) { return vertical ? Along{r.y1, r.y2, r.x} : Along{r.x1, r.x2, r.y}; }

Lines lines_of(const std::vector<RuleLine> &rules, const RECT &rect, bool vertical, int marginAlong, int marginAcross)
{
    const int left = vertical ? rect.top : rect.left, right = vertical ? rect.bottom : rect.right;
    const int top = vertical ? rect.left : rect.top, bottom = vertical ? rect.right : rect.bottom;
    Lines lines;
    int previous = top;
    for (const RuleLine &r : rules) {
        const Along a = along(r, vertical);
        if (a.place < top || a.place > bottom)
            continue;
        const int margin = r.thickness < THIN_LINE ? (right - left) / 10 : marginAlong;
        if (a.start > left + margin || a.end < right - margin) {
            lines.partial.push_back(&r);
            continue;
        }
        if (!lines.first && a.place < top + marginAcross)
            lines.first = true;
        else if (!lines.last && a.place > bottom - marginAcross)
            lines.last = true;
        else if (a.place > previous + marginAcross)
            ++lines.inner;
        previous = a.place;
        lines.full.push_back(a.place);
    }
    return lines;
}

// Lines that end on lines of the other direction and are at least half as long as the rectangle.
int count_partial(const Lines &lines, const Lines &crossing, bool vertical, int length, int margin)
{
    const auto onCrossing = [&](int end) {
        return std::any_of(crossing.full.begin(), crossing.full.end(),
                           [&](int place) { return Near(place, end, margin); });
    };
    return int(std::count_if(lines.partial.begin(), lines.partial.end(), [&](const RuleLine *r) {
        const Along a = along(*r, vertical);
        return r->length > length / 2 && onCrossing(a.start) && onCrossing(a.end);
    }));
}

// 0 no table, 1 a table, 2 certainly a table.
int table_class(const Context &c, const RECT &rect, int vertical, int horizontal)
{
    constexpr std::array FOR_VERTICAL = {0, 0, 0, 50, 75, 100, 200, 200, 200, 200};
    constexpr std::array FOR_HORIZONTAL = {0, 0, 0, 50, 75, 100, 150, 150, 150, 200};
    const int points = FOR_VERTICAL[size_t(std::min(vertical, 9))] + FOR_HORIZONTAL[size_t(std::min(horizontal, 9))];
    if (points < 100)
        return 0;
    const WordsFound found = FindWords(*c.image, rect, true);
    if (found.pictureLikeness > MOST_PICTURE || int(found.words.size()) < std::max(vertical, horizontal) + 2)
        return 0;
    return points > 200 ? 2 : 1;
}

// Lines at equal distances over nearly the whole page stand between text columns.
bool column_rules(const Context &c, const RECT &rect, const std::vector<int> &vertical)
{
    if (Width(rect) <= c.pageWidth * 3 / 4 || Height(rect) <= c.pageHeight * 3 / 4 || vertical.size() < 2 ||
        vertical.size() > 4)
        return false;
    int least = INT32_MAX, most = 0;
    for (size_t i = 1; i < vertical.size(); ++i) {
        least = std::min(least, vertical[i] - vertical[i - 1]);
        most = std::max(most, vertical[i] - vertical[i - 1]);
    }
    return most - least < c.xres / 10;
}

int table_candidate(const Context &c, const RECT &rect)
{
    const int dx = c.xres / 10, dy = c.yres / 10;
    const Lines horizontal = lines_of(c.horizontalRules, rect, false, dx, dy);
    const Lines vertical = lines_of(c.verticalRules, rect, true, dy, dx);
    if ((!horizontal.inner && !vertical.inner) || column_rules(c, rect, vertical.full))
        return 0;
    if (const int found = table_class(c, rect, vertical.count(), horizontal.count()))
        return found;
    const int moreHorizontal = count_partial(horizontal, vertical, false, Width(rect), dx);
    const int moreVertical = count_partial(vertical, horizontal, true, Height(rect), dy);
    if (!moreHorizontal && !moreVertical)
        return 0;
    return table_class(c, rect, vertical.count() + moreVertical, horizontal.count() + moreHorizontal);
}

bool meets_table(const Context &c, const RECT &rect)
{
    for (int i = 0; i < c.firstWorking; ++i)
        if (c.blocks[i].active == GRIDDED && Overlap(c.blocks[i].rect, rect))
            return true;
    return false;
}

void tables_in_boxes(Context &c)
{
    for (const RuleBox &box : c.boxes) {
        if (meets_table(c, box.rect))
            continue;
        const int found = table_candidate(c, box.rect);
        const RECT &r = box.rect;
        if (found)
            AddTableBlock(c,
                          Intersect({r.left - box.leftThickness / 2, r.top - box.topThickness / 2,
                                     r.right + box.rightThickness / 2, r.bottom + box.bottomThickness / 2},
                                    {0, 0, c.pageWidth, c.pageHeight}),
                          found);
    }
}

// Lines that hang together, grown from a horizontal one.
class Cluster {
public:
    Cluster(const Context &context, size_t seed) : c_(context), horizontal_{seed}
    {
        const RuleLine &h = c_.horizontalRules[seed];
        rect_ = {h.x1, h.y, h.x2, h.y};
        while (grow(c_.verticalRules, vertical_, true) | grow(c_.horizontalRules, horizontal_, false)) {}
    }

    const RECT &rect() const { return rect_; }

    // With many lines a single one that sticks out does not widen the table.
    RECT table() const
    {
        RECT r = rect_;
        if (horizontal_.size() > 5) {
            r.left = second(horizontal_, [this](size_t i) { return c_.horizontalRules[i].x1; });
            r.right = -second(horizontal_, [this](size_t i) { return -c_.horizontalRules[i].x2; });
        }
        if (vertical_.size() > 4) {
            const int seed = c_.horizontalRules[horizontal_[0]].y;
            r.top = std::min(seed, second(vertical_, [this](size_t i) { return c_.verticalRules[i].y1; }));
            r.bottom = std::max(seed, -second(vertical_, [this](size_t i) { return -c_.verticalRules[i].y2; }));
        }
        return r;
    }

    // The seed, and the lines that share an upright one with it.
    std::vector<size_t> connected() const
    {
        std::vector<size_t> found = {horizontal_[0]};
        for (size_t v : vertical_) {
            if (!cross(c_.horizontalRules[horizontal_[0]], c_.verticalRules[v]))
                continue;
            for (size_t h : horizontal_)
                if (cross(c_.horizontalRules[h], c_.verticalRules[v]))
                    found.push_back(h);
        }
        return found;
    }

private:
    bool grow(const std::vector<RuleLine> &rules, std::vector<size_t> &joined, bool vertical)
    {
        bool grown = false;
        for (size_t i = 0; i < rules.size(); ++i) {
            const RuleLine &r = rules[i];
            const bool meets =
                vertical ? r.x >= rect_.left && r.x <= rect_.right && r.y1 <= rect_.bottom && r.y2 >= rect_.top
                         : r.y >= rect_.top && r.y <= rect_.bottom && r.x1 <= rect_.right && r.x2 >= rect_.left;
            if (!meets || std::find(joined.begin(), joined.end(), i) != joined.end())
                continue;
            joined.push_back(i);
            if (vertical)
                rect_ = Bounds(rect_, {rect_.left, r.y1, rect_.right, r.y2});
            else
                rect_ = Bounds(rect_, {r.x1, rect_.top, r.x2, rect_.bottom});
            grown = true;
        }
        return grown;
    }

    bool cross(const RuleLine &h, const RuleLine &v) const
    {
        const int dx = c_.xres / 30, dy = c_.yres / 30;
        return v.y1 - dy <= h.y && h.y <= v.y2 + dy && v.x >= h.x1 - dx && v.x <= h.x2 + dx;
    }

    template <class Value>
    static int second(const std::vector<size_t> &rules, Value value)
    {
        std::vector<int> values;
        for (size_t i : rules)
            values.push_back(value(i));
        return value_at(std::move(values), 1);
    }

    const Context &c_;
    RECT rect_{};
    std::vector<size_t> horizontal_, vertical_; // the seed comes first
};

void tables_in_clusters(Context &c)
{
    std::vector<bool> seeds;
    for (const RuleLine &h : c.horizontalRules) {
        bool inTable = false;
        for (int i = 0; i < c.firstWorking; ++i) {
            const Block &b = c.blocks[i];
            inTable |= b.active == GRIDDED && h.x1 < b.rect.right && b.rect.left < h.x2 && h.y >= b.rect.top &&
                       h.y <= b.rect.bottom;
        }
        seeds.push_back(h.length >= 2 * c.xres && !inTable);
    }
    for (size_t seed = 0; seed < seeds.size(); ++seed) {
        if (!seeds[seed])
            continue;
        const Cluster cluster(c, seed);
        if (Height(cluster.rect()) > c.yres / 2 && !meets_table(c, cluster.rect()))
            if (const int found = table_candidate(c, cluster.rect()))
                AddTableBlock(c, cluster.table(), found);
        for (size_t h : cluster.connected())
            seeds[h] = false;
    }
}

// Horizontal lines that a text block shares with its neighbours.
struct SharedRules {
    int count = 0, nearEdges = 0;
    int firstStart = INT32_MAX, lastStart = 0, firstEnd = INT32_MAX, lastEnd = 0;
};

SharedRules rules_over(const Context &c, const RECT &r)
{
    SharedRules s;
    for (const RuleLine &h : c.horizontalRules) {
        const int end = h.x + h.length;
        if (h.y < r.top - c.yres / 10 || h.y > r.bottom + c.yres / 10 || h.x > r.left + Width(r) / 10 ||
            end < r.right - Width(r) / 10)
            continue;
        ++s.count;
        s.nearEdges += std::abs(h.y - r.top) <= c.yres / 30 || std::abs(h.y - r.bottom) <= c.yres / 30;
        s.firstStart = std::min(s.firstStart, h.x);
        s.lastStart = std::max(s.lastStart, h.x);
        s.firstEnd = std::min(s.firstEnd, end);
        s.lastEnd = std::max(s.lastEnd, end);
    }
    return s;
}

// False when a block that must stay by itself is in the way.
bool grow_over_text(const Context &c, RECT &r)
{
    for (bool grown = true; grown;) {
        grown = false;
        for (int i = 0; i < c.blockCount; ++i) {
            const Block &b = c.blocks[i];
            if (!b.active || !IsTextLike(b) || !Overlap(b.rect, r))
                continue;
            if (b.active != LIVE || b.type == COLUMN)
                return false;
            if (!Contains(r, b.rect)) {
                r = Bounds(r, b.rect);
                grown = true;
            }
        }
    }
    return true;
}

void merge_between_rules(Context &c, int i)
{
    const RECT own = c.blocks[i].rect;
    const SharedRules rules = rules_over(c, own);
    const int dx = c.xres / 10;
    if (rules.count < 2 || rules.lastStart - rules.firstStart > dx || rules.lastEnd - rules.firstEnd > dx ||
        (rules.firstStart > own.left - dx && rules.lastEnd < own.right + dx))
        return;

    RECT r = {rules.firstStart, own.top, rules.lastEnd, own.bottom};
    if (!grow_over_text(c, r))
        return;
    const int beyond = c.xres / 5, above = c.yres / 5;
    if (r.left < rules.firstStart - beyond || r.right > rules.lastEnd + beyond)
        return;
    if (rules.nearEdges == rules.count && (r.top < own.top - above || r.bottom > own.bottom + above))
        return;
    RECT text{};
    for (int j = 0; j < c.blockCount; ++j)
        if (c.blocks[j].active && IsTextLike(c.blocks[j]) && Overlap(c.blocks[j].rect, r))
            text = Hull(text, c.blocks[j].rect);
    if (Width(text) < (rules.lastEnd - rules.firstStart) / 4)
        return;
    const auto holds_photograph = [&](const RECT &area) {
        return std::any_of(c.photographs.begin(), c.photographs.end(), [&](const RECT &p) { return Overlap(p, area); });
    };
    if (holds_photograph(r)) // it stands beside the text
        r = text;
    if (holds_photograph(r))
        return;
    for (int j = 0; j < c.blockCount; ++j)
        if (j != i && c.blocks[j].active && IsTextLike(c.blocks[j]) && Overlap(c.blocks[j].rect, r))
            c.blocks[j].active = REMOVED;
    c.blocks[i].rect = r;
}

void clear_blocks(Context &c)
{
    c.blockCount = c.firstWorking = 0;
    c.pipelineMode = PLAIN;
}

} // namespace

// One ruled table that covers most of the page may be text columns with lines between them. The page is segmented on
// trial; when that finds columns, the table goes.
void TakeRuledTables(Context &c)
{
    tables_in_boxes(c);
    tables_in_clusters(c);
    PartNeighbourTables(c);
    if (c.firstWorking != 1)
        return;
    const Block table = c.blocks[0];
    if (!table.active || table.type != TABLE || table.next == 2 || Width(table.rect) <= c.pageWidth / 2 ||
        Height(table.rect) <= c.pageHeight / 2)
        return;
    const RECT area = c.area;
    c.area = table.rect;
    clear_blocks(c);
    SegmentReducedImage(c);
    const bool columns = c.pipelineMode == COLUMNS;
    c.area = area;
    clear_blocks(c);
    c.upperStart = Context::RECORD_COUNT;
    c.overflow = false;
    c.gridCount = 0;
    if (!columns) {
        c.blocks[0] = table;
        c.blockCount = c.firstWorking = 1;
    }
}

void MergeRuledBlocks(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active == LIVE && IsTextLike(b) && b.type != COLUMN)
            merge_between_rules(c, i);
    RemoveDeadBlocks(c);
}

} // namespace decomp
