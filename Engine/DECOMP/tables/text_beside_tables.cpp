// Text beside, above or below a table that belongs to it: the table gives way to a text block over all of it, which the
// next table pass looks at.
#include <numeric>
#include <optional>

#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr uint32_t TABLE_LIKE = WIDE_GAPS | INDENTED;

// The inside of the outermost box around a block.
std::optional<RECT> box_around(const Context &c, const RECT &rect)
{
    std::optional<RECT> found;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.type == BOX && Contains(b.inner, rect) &&
                                          (!found || (Contains(b.inner, *found) && !Contains(*found, b.inner))))
            found = b.inner;
    return found;
}

// A text block in place of a table and of all text blocks that `joins` names.
template <class Joins>
void rebuild(Context &c, int table, const RECT &rect, Joins joins)
{
    Block whole = c.blocks[table];
    whole.rect = rect;
    whole.acrossRows = IsTakenByRows(c, rect);
    for (int i = c.blockCount - 1; i >= 0; --i)
        if (i == table || (IsTextLike(c.blocks[i]) && joins(c.blocks[i].rect)))
            DeleteBlock(c, i);
    AppendBlockCopy(c, whole);
}

// Two tables with heads of their own stand side by side above or below a height, and there is text over both on the other
// side of it: that is a third one.
bool parts_differ(const Context &c, const RECT &area, int y)
{
    std::vector<RECT> parts[2];
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; IsTextLike(b) && Contains(area, b.rect))
            parts[b.rect.top >= y].push_back(b.rect);
    for (const bool below : {false, true}) {
        const std::vector<RECT> &tables = parts[below], &others = parts[!below];
        const int x = BetweenHeads(c, std::accumulate(tables.begin(), tables.end(), RECT{}, Hull), tables);
        if (x >= 0 &&
            std::any_of(others.begin(), others.end(), [x](const RECT &r) { return r.left < x && r.right > x; }))
            return true;
    }
    return false;
}

std::vector<RECT> lines_of(const Context &c, const Block &b)
{
    std::vector<RECT> lines;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
        lines.push_back(c.lines[l].rect);
    return lines;
}

// An address, and beside it the number and the date: the head of a letter, however well its columns fit those below.
bool have_text_beside(const Context &c, const Block &rows, const RECT &area)
{
    return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount, [&](const Block &b) {
        return &b != &rows && IsTextLike(b) && Contains(area, b.rect) && OverlapDown(b.rect, rows.rect) &&
               (HaveOwnLines(lines_of(c, b), lines_of(c, rows)) || HaveOwnLines(lines_of(c, rows), lines_of(c, b)));
    });
}

// Whom a bill is for, and its number beside that: more lines than a head has, farther above the rows than these are from each
// other.
bool is_head_of_letter(const Context &c, const Block &lines, const Block &rows)
{
    constexpr int MOST_LINES = 2; // of a head
    constexpr int FARTHER = 125;  // hundredths of the usual white between two rows
    std::vector<int> whites;
    for (int l = rows.firstLine + 1; l < rows.firstLine + rows.lineCount; ++l)
        whites.push_back(c.lines[l].rect.top - c.lines[l - 1].rect.bottom);
    return !(lines.flags & WIDE_GAPS) && lines.lineCount > MOST_LINES && lines.lineCount < rows.lineCount &&
           100 * (rows.rect.top - lines.rect.bottom) > FARTHER * median(whites);
}

// Rows of the table that stand above or below it.
bool take_adjacent(Context &c, int table, bool below)
{
    const RECT t = c.blocks[table].rect;
    int nearest = -1, best = c.yres / 2;
    for (int i = 0; i < c.blockCount; ++i) {
        const RECT &r = c.blocks[i].rect;
        const int distance = below ? r.top - t.bottom : t.top - r.bottom;
        if (i != table && IsTextLike(c.blocks[i]) && r.left <= t.right && r.right >= t.left && distance >= 0 &&
            (distance < best || (nearest < 0 && distance == best))) {
            nearest = i;
            best = distance;
        }
    }
    if (nearest < 0)
        return false;
    const Block &rows = c.blocks[nearest];
    const std::optional<RECT> box = box_around(c, t);
    if (is_head_of_letter(c, below ? c.blocks[table] : rows, below ? rows : c.blocks[table]) || (rows.flags & RULED) ||
        !(rows.flags & TABLE_LIKE) || (box && !Contains(*box, rows.rect)))
        return false;
    RECT all = Bounds(t, rows.rect);
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i];
            IsTextLike(b) && i != table && Overlap(b.rect, all) && !Contains(all, b.rect)) {
            if (!(b.flags & TABLE_LIKE))
                return false;
            all = Bounds(all, b.rect);
            i = -1;
        }
    if (parts_differ(c, all, below ? t.bottom : t.top) || have_text_beside(c, rows, all) ||
        FindTableEnd(c, {table, nearest}))
        return false;
    rebuild(c, table, all, [&](const RECT &r) { return Contains(all, r); });
    return true;
}

// Text far away that begins between two rows stands in a column or a panel of its own.
bool stands_apart(const Context &c, const Block &text, const Block &table)
{
    const RECT &r = text.rect, &t = table.rect;
    if (std::max(t.left - r.right, r.left - t.right) < c.xres / 2 || !text.lineCount || r.top >= t.bottom)
        return false;
    const RECT &first = c.lines[text.firstLine].rect;
    return std::none_of(c.lines.begin() + table.firstLine, c.lines.begin() + table.firstLine + table.lineCount,
                        [&](const TextLine &row) {
                            return 2 * (std::min(row.rect.bottom, first.bottom) - std::max(row.rect.top, first.top)) >
                                   std::min(Height(row.rect), Height(first));
                        });
}

// Columns of the table that stand beside it.
bool take_beside(Context &c, int table, bool right)
{
    const RECT t = c.blocks[table].rect;
    const std::optional<RECT> box = box_around(c, t);
    RECT columns{};
    for (int i = 0; i < c.blockCount; ++i) {
        const RECT &r = c.blocks[i].rect;
        if (i != table && IsTextLike(c.blocks[i]) && r.top <= t.bottom && r.bottom >= t.top &&
            (right ? r.left >= t.left : r.right <= t.right) && (!box || Contains(*box, r)))
            columns = Hull(columns, r);
    }
    if (Empty(columns))
        return false;
    const RECT all = Bounds(t, columns);
    if (AlleyAcross(c, all) ||
        std::any_of(c.photographs.begin(), c.photographs.end(), [&](const RECT &r) { return Overlap(r, all); }))
        return false; // no table goes on behind one
    std::vector<RECT> texts;
    for (int i = 0; i < c.blockCount; ++i) {
        const Block &b = c.blocks[i];
        if (i == table || !IsTextLike(b) || !Overlap(b.rect, all))
            continue;
        const bool justified = (b.flags & (LEFT_ALIGNED | RIGHT_ALIGNED)) == (LEFT_ALIGNED | RIGHT_ALIGNED);
        const bool prose = (b.lineCount > 5 && (b.flags & RIGHT_ALIGNED)) || (b.lineCount > 2 && justified);
        if (!Contains(columns, b.rect) || b.type == COLUMN || stands_apart(c, b, c.blocks[table]) ||
            (!(b.flags & RULED) && (b.type == TABLE || prose)))
            return false;
        texts.push_back(b.rect);
    }
    texts.push_back(t);
    if (BetweenHeads(c, all, texts) >= 0)
        return false;
    rebuild(c, table, all, [&](const RECT &r) { return Overlap(r, all); });
    return true;
}

bool take_all(Context &c, bool (*take)(Context &, int, bool))
{
    bool changed = false;
    for (const bool after : {true, false})
        for (int i = 0; i < c.blockCount; ++i) {
            stop_point();
            if (c.blocks[i].type == TABLE && c.blocks[i].table && !(c.blocks[i].flags & RULED) && take(c, i, after)) {
                changed = true;
                i = -1; // blocks before it may be gone as well
            }
        }
    return changed;
}

} // namespace

int BetweenHeads(const Context &c, const RECT &area, const std::vector<RECT> &texts)
{
    const int near = c.xres / 20;
    for (const RuleLine &left : c.horizontalRules)
        for (const RuleLine &right : c.horizontalRules) {
            const int end = left.x + left.length;
            if (left.y < area.top || left.y > area.bottom || std::abs(left.y - right.y) > near ||
                right.x - end < near || std::min(left.length, right.length) < c.xres)
                continue;
            bool sides[2] = {};
            const bool apart = std::all_of(texts.begin(), texts.end(), [&](const RECT &text) {
                const bool before = text.left > left.x - near && text.right < end + near;
                const bool behind = text.left > right.x - near && text.right < right.x + right.length + near;
                sides[0] |= before;
                sides[1] |= behind;
                return before || behind;
            });
            if (apart && sides[0] && sides[1])
                return (end + right.x) / 2;
        }
    return -1;
}

bool TableNeighbourCuts(Context &c)
{
    if (!StepRuns("TableNeighbourCuts"))
        return false;
    const bool adjacent = take_all(c, take_adjacent);
    return take_all(c, take_beside) || adjacent;
}

} // namespace decomp
