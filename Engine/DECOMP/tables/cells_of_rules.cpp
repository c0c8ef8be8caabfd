// Cells of a table from the ruling lines inside it.
//
// Each line is followed through the cells that it meets. Along an edge it becomes the edge's border; inside, it cuts
// the cell when it reaches, alone or with the line that continues it, from side to side. What is cut can be cut again,
// so this is repeated until nothing changes.

#include "DECOMP/ink/ink.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "IMG/cells.h"
#include "img.h"

namespace decomp {

namespace {

constexpr int THIN_LINE = 4;    // pixels; thicker lines must reach further
constexpr int MOST_MISFITS = 3; // lines that end amid the cells of a real table
constexpr int SLACK = 10; // a tenth of an inch by which a line may miss its end, a side or the line that it continues

// Where a horizontal cut at y can pass between the words of a block; -1 when it can't.
int cut_clear_of_text(const Context &c, const Block &b, int y, int left, int right)
{
    constexpr int FARTHEST = 30; // a thirtieth of an inch from the ruling line
    constexpr int OVERLAP = 50;  // a fiftieth of an inch that words above and below may have in common
    const int reach = c.yres / FARTHEST;
    int low = y - reach, high = y + reach;
    if (!b.lineCount)
        return -1;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
        for (int s = c.lines[l].firstSegment; s < c.lines[l].firstSegment + c.lines[l].segmentCount; ++s) {
            const RECT &word = c.segments[s].rect;
            if (word.top > y || word.bottom <= y || word.right <= left || word.left >= right)
                continue;
            if (word.bottom <= y + reach)
                low = std::max(low, word.bottom);
            else if (word.top > y - reach)
                high = std::min(high, word.top);
            else
                return -1;
        }
    if (low < high)
        return std::clamp(y, low, high);
    return low < high + c.yres / OVERLAP ? (low + high) / 2 : -1;
}

// The stem of a tall figure, as in the total of a till, or the side of a box to tick: it begins and ends where its word does,
// before it is drawn to the lines that it nearly meets. The side of a cell leaves room above and below the words beside it.
bool is_stem(const Context &c, const Block &b, const RuleLine &rule)
{
    constexpr int SAME = 12, CLOSE = 2; // parts of its length
    const int top = rule.y1, bottom = rule.y2, length = bottom - top;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
        for (int s = c.lines[l].firstSegment; s < c.lines[l].firstSegment + c.lines[l].segmentCount; ++s) {
            const RECT &word = c.segments[s].rect;
            if (SAME * std::abs(word.top - top) <= length && SAME * std::abs(word.bottom - bottom) <= length &&
                CLOSE * std::max(word.left - rule.x, rule.x - word.right) <= length)
                return true;
        }
    return false;
}

class RuleCells {
public:
    RuleCells(const Context &context, const Block &block) : c_(context), b_(block), table_(*block.table) {}

    int build()
    {
        for (bool cut = true; cut;) {
            cut = false;
            misfits_ = 0;
            for (const RuleWay &way : {HORIZONTAL, VERTICAL})
                for (const RuleLine &rule : way.rules(c_))
                    cut |= rule.flags && follow(rule, way);
            if (misfits_ > MOST_MISFITS && b_.active != GRIDDED)
                return 0;
        }
        table_.EndSelection();
        align(VERTICAL);
        align(HORIZONTAL);
        return int(table_.Cells().size());
    }

private:
    // True when the line cut a cell.
    bool follow(const RuleLine &rule, const RuleWay &way)
    {
        constexpr int SHORT = 1;                         // inches
        constexpr int MISSING = 10, MISSING_OF_THIN = 5; // parts of the cell: a tenth, with a thin line a fifth
        const int place = rule.*way.place - b_.rect.*way.before, step = way.along(c_) / SLACK;
        const int end = way.end(rule) - b_.rect.*way.near;
        bool cut = false;
        for (int at = std::max(rule.*way.start - b_.rect.*way.near, 0); at < end;) {
            const int cell = cell_at(at, place, way);
            if (cell < 0)
                break;
            const RECT r = table_.Cells()[size_t(cell)].rect;
            const bool atEnd = at >= r.*way.near + step && at > r.*way.far - step;
            if (!atEnd && !is_border(rule, way, cell, place)) {
                const int inside = std::min(place - r.*way.before, r.*way.behind - place);
                if (inside < way.across(c_) / SLACK && rule.length < SHORT * way.along(c_)) {
                    ++misfits_;
                    break;
                }
                const int missing = std::max(
                    (r.*way.far - r.*way.near) / (rule.thickness < THIN_LINE ? MISSING_OF_THIN : MISSING), step);
                if (end < r.*way.far - missing && !goes_on(rule, way, r.*way.far + b_.rect.*way.near))
                    break;
                if (at <= r.*way.near + missing)
                    cut |= cut_cell(rule, way, cell, place);
            }
            at = r.*way.far;
        }
        return cut;
    }

    int cell_at(int along, int across, const RuleWay &way) const
    {
        const auto &cells = table_.Cells();
        const auto found = std::find_if(cells.begin(), cells.end(), [&](const CELL_INFO &cell) {
            return cell.rect.*way.near <= along && along < cell.rect.*way.far && cell.rect.*way.before <= across &&
                   across < cell.rect.*way.behind;
        });
        return found == cells.end() ? -1 : int(found - cells.begin());
    }

    // A line along an edge of the cell is the border there, when it covers most of it.
    bool is_border(const RuleLine &rule, const RuleWay &way, int cell, int place)
    {
        constexpr int NEAR = 16;   // a sixteenth of an inch
        constexpr int COVERED = 2; // thirds of the edge
        const CELL_INFO info = table_.Cells()[size_t(cell)];
        const RECT &r = info.rect;
        const int near = way.across(c_) / NEAR, origin = b_.rect.*way.near;
        const bool before = place - r.*way.before <= near;
        if (!before && r.*way.behind - place > near)
            return false;
        const int covered =
            std::min(way.end(rule) - origin, r.*way.far) - std::max(rule.*way.start - origin, r.*way.near);
        const int side = way.vertical ? (before ? SIDE_LEFT : SIDE_RIGHT) : (before ? SIDE_TOP : SIDE_BOTTOM);
        if (!get_border(info, side).style && 3 * covered > COVERED * (r.*way.far - r.*way.near))
            table_.SetBorderWidth(cell, side, BorderWidth(c_, way, rule.thickness), 1);
        return true;
    }

    // Another line takes this one up, without a line between them, and reaches the far side of the cell.
    bool goes_on(const RuleLine &rule, const RuleWay &way, int side) const
    {
        constexpr int WIDEST_GAP = 2; // half an inch
        const int end = way.end(rule), place = rule.*way.place;
        const RuleWay &crossing = way.vertical ? HORIZONTAL : VERTICAL;
        for (const RuleLine &next : way.rules(c_)) {
            const int gap = next.*way.start - end;
            if (!next.flags || gap < 0 || gap > way.along(c_) / WIDEST_GAP ||
                std::abs(next.*way.place - place) > way.across(c_) / SLACK ||
                next.*way.start > side - way.along(c_) / SLACK || way.end(next) < side)
                continue;
            const auto &others = crossing.rules(c_);
            if (std::none_of(others.begin(), others.end(), [&](const RuleLine &o) {
                    return o.flags && o.*crossing.place >= end && o.*crossing.place <= next.*way.start &&
                           o.*crossing.start <= place && crossing.end(o) >= place;
                }))
                return true;
        }
        return false;
    }

    bool cut_cell(const RuleLine &rule, const RuleWay &way, int cell, int place)
    {
        const RECT r = table_.Cells()[size_t(cell)].rect;
        if (way.vertical && is_stem(c_, b_, rule))
            return false;
        if (!way.vertical) {
            const int y = cut_clear_of_text(c_, b_, place + b_.rect.top, r.left + b_.rect.left, r.right + b_.rect.left);
            if (y < 0)
                return false;
            place = y - b_.rect.top;
        }
        table_.SelectCell(cell);
        return table_.SplitCells(way.vertical, place, BorderWidth(c_, way, rule.thickness), 1, nullptr, nullptr) ==
               ZOV_OK;
    }

    // Ruled edges that nearly meet are brought into line.
    void align(const RuleWay &way)
    {
        constexpr int NEAR_COLUMN = 8, NEAR_ROW = 16; // an eighth of an inch, a sixteenth
        const int near = way.across(c_) / (way.vertical ? NEAR_COLUMN : NEAR_ROW),
                  side = way.vertical ? SIDE_LEFT : SIDE_TOP;
        std::vector<int> edges;
        for (const CELL_INFO &cell : table_.Cells())
            if (cell.rect.*way.before > 0 && get_border(cell, side).style)
                edges.push_back(cell.rect.*way.before);
        std::sort(edges.begin(), edges.end());
        for (size_t first = 0, end = 0; first < edges.size(); first = end) {
            for (end = first + 1; end < edges.size() && edges[end] - edges[end - 1] < near;)
                ++end;
            const int middle = (edges[first] + edges[end - 1]) / 2;
            for (int cell = 0; cell < int(table_.Cells().size()); ++cell)
                if (const int edge = table_.Cells()[size_t(cell)].rect.*way.before;
                    edge != middle && edge >= edges[first] && edge <= edges[end - 1])
                    table_.MoveBorder(cell, side, middle);
        }
    }

    const Context &c_;
    const Block &b_;
    CTable &table_;
    int misfits_ = 0;
};

} // namespace

uint8_t BorderWidth(const Context &c, const RuleWay &way, int thickness)
{
    constexpr int64_t UNITS_PER_INCH = 1200, WIDEST = 128; // units
    const int resolution = way.across(c);
    return uint8_t(std::clamp<int64_t>(Quotient(thickness * UNITS_PER_INCH + resolution / 2, resolution), 1, WIDEST));
}

int BuildRuleCells(Context &c, const Block &b) { return RuleCells(c, b).build(); }

} // namespace decomp
