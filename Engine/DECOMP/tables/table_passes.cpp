// Every block that could be a table is tried as one, first by its ruling lines, then by the words in it.
//
// A pass may grow tables over the text that belongs to them; then all tables are built anew. While the passes run,
// Block::next holds the type that a block had before.

#include <optional>

#include "DECOMP/columns/columns.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "IMG/cells.h"
#include "img.h"

namespace decomp {

namespace {

constexpr int MOST_PASSES = 8;
constexpr int FEWEST_RULES = 4, FEWEST_CELLS = 3;

int count_long(const std::vector<RuleLine> &rules, int length)
{
    return int(std::count_if(rules.begin(), rules.end(),
                             [length](const RuleLine &r) { return r.flags && 2 * r.length >= length; }));
}

// A block that did not come as a table becomes one when enough lines run through it.
ZOVERR try_rule_table(Context &c, Block &b)
{
    const int width = Width(b.rect), height = Height(b.rect);
    if (b.type == BIG_PICTURE || b.type == BOX || b.type == RULE || height < c.yres || width < c.xres ||
        5 * width < height)
        return ZOV_OK;
    const RuleCounts rules = MarkBlockRules(c, b.rect);
    const int horizontal = count_long(c.horizontalRules, width), vertical = count_long(c.verticalRules, height);
    if (rules.horizontal + rules.vertical < FEWEST_RULES || (horizontal < 6 && vertical < 2) ||
        (horizontal < 3 && vertical < 3))
        return ZOV_OK;
    const char type = b.type;
    if (!AddCells(c, b))
        return ZOV_NO_MEMORY;
    if (BuildRuleCells(c, b) < FEWEST_CELLS)
        MakeNoTable(b, type);
    return ZOV_OK;
}

ZOVERR make_rule_table(Context &c, Block &b)
{
    if (!AddCells(c, b))
        return ZOV_NO_MEMORY;
    const RuleCounts rules = MarkBlockRules(c, b.rect);
    if (rules.horizontal || rules.vertical)
        BuildRuleCells(c, b);
    return ZOV_OK;
}

bool has_tall_line(const Context &c, const Block &b)
{
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
        if (Height(c.lines[l].rect) > c.yres / 2)
            return true;
    return false;
}

// A single column is no table, and a single row only where a table is certain.
bool is_trivial(const CTable &table, bool allowed)
{
    const auto &cells = table.Cells();
    const auto allAt = [&](int32_t RECT::*edge) {
        return std::all_of(cells.begin(), cells.end(), [edge](const CELL_INFO &cell) { return cell.rect.*edge == 0; });
    };
    return allAt(&RECT::left) || (!allowed && allAt(&RECT::top));
}

// A table that grows over its neighbours and then is none gives them back.
bool lost_table(const Context &c, const std::vector<Block> &before)
{
    return std::any_of(before.begin(), before.end(), [&](const Block &b) {
        return b.table && std::none_of(c.blocks.begin(), c.blocks.begin() + c.blockCount,
                                       [&](const Block &now) { return now.table && Overlap(now.rect, b.rect); });
    });
}

int columns_of(const Block &b)
{
    int32_t columns = 0;
    if (b.table)
        b.table->GetNumColumns(columns);
    return columns;
}

// Nor does one grow over text that runs across its columns: where most of them stay, it was a part of the table.
bool lost_columns(const Context &c, const std::vector<Block> &before)
{
    constexpr int MOST = 75; // of a hundred columns
    const auto grew = [](const Block &b, const Block &now) {
        return b.table && now.table && Contains(now.rect, b.rect) && !Contains(b.rect, now.rect);
    };
    return std::any_of(before.begin(), before.end(), [&](const Block &b) {
        return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount, [&](const Block &now) {
            return grew(b, now) && 100 * columns_of(now) < MOST * columns_of(b);
        });
    });
}

class Passes {
public:
    Passes(Context &context, bool oneZone, bool force) : c_(context), oneZone_(oneZone), force_(force) {}

    ZOVERR run()
    {
        ZOVERR code = ZOV_OK;
        std::optional<SavedBlocks> before;
        for (int pass = 0; pass < MOST_PASSES; ++pass) {
            for (int i = 0; i < c_.blockCount; ++i)
                c_.blocks[i].next = c_.blocks[i].type;
            code = try_blocks();
            ReportDecompProgress(c_);
            if (before && (lost_table(c_, before->blocks()) || lost_columns(c_, before->blocks()))) {
                before->restore(c_);
                give_up_pictures();
                break;
            }
            // What changes after the last pass would lose its table.
            if (code != ZOV_OK || oneZone_ || !has_table() || pass + 1 == MOST_PASSES)
                break;
            before.emplace(c_);
            if (!merge_covered())
                break;
            for (int i = 0; i < c_.blockCount; ++i)
                c_.blocks[i].table = nullptr;
        }
        for (int i = 0; i < c_.blockCount; ++i)
            if (Block &b = c_.blocks[i]; b.type == TABLE && !b.table)
                b.type = b.next == TABLE ? char(TEXT) : char(b.next);
        return code;
    }

private:
    ZOVERR try_blocks()
    {
        for (int i = 0; i < c_.blockCount; ++i) {
            stop_point();
            if (!is_candidate(i))
                continue;
            if (const ZOVERR code = try_block(c_.blocks[i]))
                return code;
            const Block &b = c_.blocks[i];
            if (oneZone_ || b.active == GRIDDED)
                continue;
            if (b.table && cut_end(i)) {
                --i; // what is left of it may be none
                continue;
            }
            if (c_.columnPositions[0] >= 0 && !IsPicture(b) && SplitTableBlock(c_, i))
                --i; // the next block has its place now
        }
        return ZOV_OK;
    }

    bool cut_end(int i)
    {
        constexpr int ALONE = FIT_LEFT | FIT_RIGHT | MAKE_TEXT;
        const std::optional<TableEnd> end = FindTableEnd(c_, {i});
        const auto cut = [&](int block, int y) {
            if (!SplitBlockAt(c_, block, y, ALONE, ALONE))
                return false;
            c_.blocks[block].table = c_.blocks[c_.blockCount - 1].table = nullptr;
            return true;
        };
        if (!end || !cut(i, end->y))
            return false;
        if (end->other)
            cut(c_.blockCount - 1, end->other);
        return true;
    }

    bool has_table() const
    {
        return std::any_of(c_.blocks.begin(), c_.blocks.begin() + c_.blockCount,
                           [](const Block &b) { return b.type == TABLE; });
    }

    bool is_candidate(int i) const
    {
        const Block &b = c_.blocks[i];
        for (int k = 0; k < c_.blockCount; ++k)
            if (c_.blocks[k].passFlags && (k == i || Overlap(c_.blocks[k].rect, b.rect)))
                return false;
        const int width = Width(b.rect), height = Height(b.rect);
        if (b.active != GRIDDED && (width < c_.xres || height < c_.yres / 2 || 6 * width < height))
            return false;
        return allowed(b) || !has_tall_line(c_, b);
    }

    bool allowed(const Block &b) const { return force_ || b.active == GRIDDED; }

    ZOVERR try_block(Block &b)
    {
        std::fill(std::begin(c_.columnPositions), std::end(c_.columnPositions), -1);
        if (b.type == TABLE && !oneZone_ && b.lineCount < 2) {
            b.type = TEXT;
            return ZOV_OK;
        }
        if (b.type != TABLE && !IsPicture(b) && b.lineCount < 2)
            return ZOV_OK;
        if (const ZOVERR code = b.type == TABLE ? make_rule_table(c_, b) : try_rule_table(c_, b))
            return code;
        const bool ruled = b.table != nullptr;
        if (const ZOVERR code = AnalyseBlockTable(c_, b, allowed(b)))
            return code;
        if (b.table && !ruled) {
            MarkBlockRules(c_, b.rect);
            BuildRuleCells(c_, b);
        }
        if (b.table && !force_ && is_trivial(*b.table, allowed(b)))
            MakeNoTable(b, char(b.next));
        return ZOV_OK;
    }

    // A table that grew out of a picture and could not take the text on it would have that text twice.
    void give_up_pictures()
    {
        for (int i = 0; i < c_.blockCount; ++i)
            if (Block &b = c_.blocks[i]; came_from_picture(b) && covers_text(i))
                MakeNoTable(b, char(b.next));
    }

    static bool came_from_picture(const Block &b)
    {
        return b.type == TABLE && (b.next == PICTURE || b.next == BIG_PICTURE);
    }

    bool covers_text(int i) const
    {
        for (int k = 0; k < c_.blockCount; ++k)
            if (k != i && IsTextLike(c_.blocks[k]) && Overlap(c_.blocks[k].rect, c_.blocks[i].rect))
                return true;
        return false;
    }

    // Tables that grew out of pictures take the text on them. Text that reaches far out of one shows that it is a
    // picture after all.
    bool merge_covered()
    {
        bool changed = TableNeighbourCuts(c_);
        for (int i = 0; i < c_.blockCount; ++i) {
            Block &b = c_.blocks[i];
            if (!came_from_picture(b))
                continue;
            const RECT around = Widened(b.rect, c_.xres / 5, c_.yres / 5);
            RECT all = b.rect;
            std::vector<int> covered;
            for (int k = 0; k < c_.blockCount && b.table; ++k) {
                const Block &other = c_.blocks[k];
                if (k == i || !IsTextLike(other) || !Overlap(other.rect, b.rect))
                    continue;
                if (Contains(around, other.rect) || other.type == TABLE) {
                    covered.push_back(k);
                    all = Bounds(all, other.rect);
                } else {
                    MakeNoTable(b, char(b.next));
                }
            }
            if (!b.table || covered.empty())
                continue;
            Block whole = b;
            whole.rect = all;
            covered.push_back(i);
            std::sort(covered.begin(), covered.end(), std::greater<>());
            for (int k : covered)
                DeleteBlock(c_, k);
            AppendBlockCopy(c_, whole);
            changed = true;
            i = -1; // the blocks have moved
        }
        return TableNeighbourCuts(c_) || changed;
    }

    Context &c_;
    const bool oneZone_, force_;
};

// ---- outer borders ----

// The rule that runs along one side of a table, over a cell shortened by a tenth of an inch at both ends.
const RuleLine *rule_along(const Context &c, const RuleWay &way, int place, int from, int to)
{
    const int shorter = way.along(c) / 10;
    for (const RuleLine &r : way.rules(c))
        if (std::abs(r.*way.place - place) <= way.across(c) / 10 && r.*way.start <= from + shorter &&
            r.*way.start + r.length >= to - shorter)
            return &r;
    return nullptr;
}

void set_outer_borders(const Context &c, Block &b)
{
    struct Outline {
        int side;
        RuleWay way;
        int32_t RECT::*edge;
        uint32_t flag;
    };
    const Outline outlines[] = {{SIDE_LEFT, VERTICAL, &RECT::left, RULE_LEFT},
                                {SIDE_TOP, HORIZONTAL, &RECT::top, RULE_TOP},
                                {SIDE_RIGHT, VERTICAL, &RECT::right, RULE_RIGHT},
                                {SIDE_BOTTOM, HORIZONTAL, &RECT::bottom, RULE_BOTTOM}};
    const RECT table = {0, 0, Width(b.rect), Height(b.rect)};
    for (const auto &[side, way, edge, flag] : outlines) {
        const int origin = b.rect.*way.near;
        int cells = 0, ruled = 0;
        for (int i = 0; i < int(b.table->Cells().size()); ++i) {
            const RECT r = b.table->Cells()[size_t(i)].rect;
            if (r.*edge != table.*edge)
                continue;
            ++cells;
            if (const RuleLine *rule = rule_along(c, way, b.rect.*edge, origin + r.*way.near, origin + r.*way.far)) {
                ++ruled;
                b.table->SetBorderWidth(i, side, BorderWidth(c, way, rule->thickness), 1);
            }
        }
        if (2 * ruled > cells)
            b.flags |= flag;
    }
}

// A page that its host reads as a single column is cut nowhere. Its columns of prose are text all the same.
void drop_tables_of_prose(Context &c)
{
    c.alleys = AlleysOfProse(c);
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; b.table && b.active != GRIDDED && AlleyAcross(c, b.rect))
            MakeNoTable(b, MERGED);
    c.alleys.clear();
}

} // namespace

bool AddCells(Context &c, Block &b)
{
    constexpr int ROOM = 32; // cells at first
    CTable *const cells = c.NewTable(Width(b.rect), Height(b.rect), ROOM);
    if (cells)
        MakeTable(b, cells);
    return cells != nullptr;
}

ZOVERR RunTablePasses(Context &c, bool oneZone, bool force)
{
    const ZOVERR code = Passes(c, oneZone, force).run();
    if (c.singleColumn)
        drop_tables_of_prose(c);
    for (int i = 0; i < c.blockCount; ++i)
        if (c.blocks[i].table)
            set_outer_borders(c, c.blocks[i]);
    return code;
}

void MarkGriddedBlocks(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].gridded = c.blocks[i].table && c.blocks[i].active == GRIDDED;
}

void DemoteTables(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; b.type == TABLE && b.active == LIVE)
            MakeNoTable(b);
}

} // namespace decomp
