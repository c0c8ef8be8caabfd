// Blocks cut where their lines say that something new begins: at a ruling line, a wide gap, a change of alignment.
//
// A cut leaves the upper part in place and puts the lower part at the end of the table.
#include <climits>

#include "DECOMP/ink/ink.h"
#include "DECOMP/texts/joins_by_lines.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "qvkit/stats.h"

namespace decomp {

namespace {

int whole_bottom(const Segment &word) { return word.flags & SEGMENT_CUT ? word.uncutBottom : word.rect.bottom; }

// Ink beside the upright lines that begin there, as those in the head of a table do.
bool has_ink(const Context &c, RECT gap)
{
    const int margin = c.xres / 50;
    std::vector<int> uprights;
    for (const RuleLine &rule : c.verticalRules)
        if (rule.y1 < gap.bottom && rule.y2 > gap.bottom && rule.y1 > gap.top)
            uprights.push_back(rule.x);
    std::sort(uprights.begin(), uprights.end());
    for (int x : uprights) {
        if (x - margin > gap.left && RectHasInk(c, {gap.left, gap.top, x - margin, gap.bottom}))
            return true;
        gap.left = std::max(gap.left, x + margin);
    }
    return gap.left < gap.right && RectHasInk(c, gap);
}

} // namespace

// The parts of a cut block end where their lines end. A cut is refused when that would lose ink between them, or when
// it goes through a word.
bool CanSplitAt(const Context &c, int i, int y)
{
    const Block &b = c.blocks[i];
    if (c.blockCount >= Context::MAX_BLOCKS || y - b.rect.top < c.yres / 10 || b.rect.bottom - y < c.yres / 10)
        return false;
    RECT gap = {b.rect.left, INT_MIN, b.rect.right, INT_MAX};
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        const TextLine &line = c.lines[l];
        for (int s = line.firstSegment; s < line.firstSegment + line.segmentCount; ++s)
            if (const Segment &word = c.segments[s]; word.rect.top < y && whole_bottom(word) > y)
                return false;
        if (line.rect.bottom <= y)
            gap.top = std::max(gap.top, line.rect.bottom);
        else
            gap.bottom = std::min(gap.bottom, line.rect.top);
    }
    if (gap.top == INT_MIN || gap.bottom == INT_MAX)
        return false;
    const int margin = c.yres / 50; // letters that reach out of their line
    return !has_ink(c, {gap.left, gap.top + margin, gap.right, gap.bottom - margin});
}

void SortWords(Context &c)
{
    std::stable_sort(c.segments.begin(), c.segments.end(), [](const Segment &a, const Segment &b) {
        return a.block != b.block ? a.block < b.block : a.rect.top < b.rect.top;
    });
}

namespace {

// Moves a side of a block to its lines, unless ink lies outside them.
void fit_side(Context &c, int i, void (*fit)(Context &, int))
{
    const RECT before = c.blocks[i].rect;
    fit(c, i);
    const RECT &r = c.blocks[i].rect;
    const int margin = c.xres / 50;
    if (RectHasInk(c, {before.left, r.top, r.left - margin, r.bottom}) ||
        RectHasInk(c, {r.right + margin, r.top, before.right, r.bottom}))
        c.blocks[i].rect = before;
}

} // namespace

bool SplitBlockAt(Context &c, int i, int y, int upper, int lower)
{
    if (!c.blocks[i].lineCount)
        return true;
    const int n = AppendCopy(c, c.blocks[i]);
    if (n < 0)
        return false;
    Block &above = c.blocks[i], &below = c.blocks[n];
    above.table = nullptr;
    above.flags &= FIXED_PITCH;
    below.flags = above.flags;
    above.rect.bottom = below.rect.top = y;
    for (Segment &word : c.segments)
        if (word.block == i && word.rect.top >= y)
            word.block = n;
    SortWords(c);
    BuildLines(c);
    BlockBottomFromLines(c, i);
    BlockTopFromLines(c, n);
    for (const auto &[part, how] : {std::pair(i, upper), std::pair(n, lower)}) {
        if (how & FIT_LEFT)
            fit_side(c, part, BlockLeftFromLines);
        if (how & FIT_RIGHT)
            fit_side(c, part, BlockRightFromLines);
        if (how & MAKE_TEXT)
            c.blocks[part].type = TEXT;
    }
    return true;
}

bool AppendBlockCopy(Context &c, const Block &block)
{
    const int n = AppendCopy(c, block);
    if (n < 0)
        return false;
    if (c.blocks[n].type == TABLE)
        c.blocks[n].type = TEXT;
    BuildLastBlockLines(c);
    return true;
}

namespace {

constexpr int HEADING = FIT_LEFT | FIT_RIGHT | MAKE_TEXT; // what becomes of a part that stands alone
constexpr uint32_t IRREGULAR = LINE_WIDE_GAPS | LINE_INDENTED | LINE_FLAT;
constexpr uint32_t ALIGNMENT = LINE_LEFT | LINE_RIGHT | LINE_CENTRED;

// One block and the places where it may be cut. Every cut function answers true when it cut; the block is then the
// upper part.
class Cutter {
public:
    Cutter(Context &context, int block) : c_(context), b_(context.blocks[block]), block_(block) {}

    // ---- blocks of which many lines are irregular: tables, lists, forms ----

    void cut_irregular()
    {
        if (b_.lineCount < 5 || b_.passFlags || !irregular())
            return;
        cut_top_by_alignment();
        if (!irregular() || !has_grid())
            return;
        cut_at_bottom_rule();
        if (!irregular() || !has_grid())
            return;
        cut_at_top_rule();
        if (irregular())
            cut_bottom_by_alignment();
    }

    // ---- regular text ----

    bool is_regular_text() const
    {
        return b_.lineCount >= 5 && !b_.passFlags && (b_.flags & (LEFT_ALIGNED | RIGHT_ALIGNED));
    }

    bool cut_at_wide_gap()
    {
        if (!is_regular_text() || (b_.flags & RULE_TOP))
            return false;
        CMean mean;
        for (int k = 1; k < b_.lineCount; ++k)
            if (undisturbed(k))
                mean.Add(distance(k));
        const int wide = 3 * mean.Get(10, 5) / 2;
        int cut = 0;
        for (int k = 1; k < b_.lineCount; ++k) {
            const bool eligible = undisturbed(k) && 2 * std::max(height(k), height(k - 1)) <= 3 * b_.lineHeight;
            if (eligible && distance(k) <= wide)
                continue;
            if (eligible && CanSplitAt(c_, block_, line(k).rect.top))
                cut = k;
            else if (cut)
                break;
        }
        return cut && split(line(cut).rect.top, HEADING, 0);
    }

    // Lines at the top that stand further apart than the others.
    bool cut_off_top_lines()
    {
        if (!is_regular_text() || (b_.flags & RULE_TOP))
            return false;
        const auto [value, wide] = spacings(-1);
        int k = 1;
        while (k < std::min(5, b_.lineCount) && value[size_t(k)] >= wide)
            ++k;
        return k > 1 && split(line(k - 1).rect.top, HEADING, 0);
    }

    bool cut_off_bottom_lines()
    {
        if (!is_regular_text() || (b_.flags & RULE_BOTTOM))
            return false;
        const auto [value, wide] = spacings(1);
        const int last = b_.lineCount - 2;
        int k = last;
        while (k >= std::max(0, b_.lineCount - 4) && value[size_t(k)] >= wide)
            --k;
        return k < last && split(line(k + 1).rect.bottom, 0, HEADING);
    }

    bool cut_at_overlapping_line()
    {
        if (!is_regular_text() || (b_.flags & RULED))
            return false;
        for (int k = 0; k < b_.lineCount; ++k)
            if ((line(k).flags & LINE_REACHES_OTHER) && (c_.segments[line(k).firstSegment].flags & SEGMENT_CUT) &&
                split(line(k).rect.top, 0, 0))
                return true;
        return false;
    }

private:
    TextLine &line(int k) const { return c_.lines[b_.firstLine + k]; }
    int height(int k) const { return Height(line(k).rect); }
    bool plain(int k) const { return !(line(k).flags & IRREGULAR); }
    bool plain(int from, int to) const
    {
        while (from < to && plain(from))
            ++from;
        return from >= to;
    }
    // The distance to the line before means something.
    bool undisturbed(int k) const
    {
        return !((line(k).flags | line(k - 1).flags) & (LINE_REACHES_OTHER | LINE_TALL_START));
    }
    // Between the middles of a line and the one before it.
    int distance(int k) const
    {
        const RECT &r = line(k).rect, &before = line(k - 1).rect;
        return (r.top + r.bottom - before.top - before.bottom) / 2;
    }

    bool split(int y, int upper, int lower)
    {
        return CanSplitAt(c_, block_, y) && SplitBlockAt(c_, block_, y, upper, lower);
    }

    // For each line its distance to the neighbour on one side and that one's height, and what is wide among them.
    std::pair<std::vector<int>, int> spacings(int side) const
    {
        std::vector<int> value(size_t(b_.lineCount));
        CMean mean;
        for (int k = std::max(0, -side); k < b_.lineCount - std::max(0, side); ++k)
            if (const int later = std::max(k, k + side); undisturbed(later)) {
                value[size_t(k)] = distance(later) + height(k + side);
                mean.Add(value[size_t(k)]);
            }
        const int usual = mean.Get(10, 5); // 0 when every line is disturbed: then nothing tells what is wide
        return {value, usual ? 6 * usual / 5 : INT_MAX};
    }

    bool irregular() const
    {
        int count = 0;
        for (int k = 0; k < b_.lineCount; ++k)
            count += !plain(k);
        return b_.lineCount && count >= b_.lineCount / 2;
    }

    bool has_grid()
    {
        const RuleCounts rules = MarkBlockRules(c_, b_.rect);
        return rules.horizontal && rules.vertical;
    }

    uint32_t alignment(int k) const
    {
        const uint32_t flags = line(k).flags;
        return flags == (LINE_LEFT | LINE_RIGHT) ? uint32_t(LINE_LEFT) : flags & ALIGNMENT;
    }

    void cut_top_by_alignment()
    {
        if (b_.lineCount < 4 || (b_.flags & RULE_TOP) || !plain(0))
            return;
        const uint32_t how = alignment(0);
        if (!how)
            return;
        int run = 1, left = line(0).rect.left;
        for (; run < b_.lineCount && plain(run) && alignment(run) == how; ++run)
            left = std::max(left, int(line(run).rect.left));
        if (run > std::min(b_.lineCount / 4, 4))
            return;
        if (plain(run)) { // more text: only a heading in the middle is told from it
            const int next = line(run).rect.left;
            if (how != LINE_CENTRED || left < b_.rect.left + c_.xres / 3 ||
                (left >= next && left <= next + c_.xres / 3))
                return;
        }
        if (split(line(run - 1).rect.bottom, HEADING, 0))
            b_.flags |= CUT_BY_ALIGNMENT;
    }

    void cut_bottom_by_alignment()
    {
        const int last = b_.lineCount - 1;
        if (b_.lineCount < 4 || (b_.flags & RULE_BOTTOM) || !plain(last))
            return;
        const uint32_t how = line(last).flags & ALIGNMENT;
        if (how != LINE_LEFT && how != LINE_RIGHT && how != LINE_CENTRED)
            return;
        int k = last - 1;
        for (const int end = last - std::min(b_.lineCount / 3, 3); k >= end; --k) {
            const uint32_t other = line(k).flags & ALIGNMENT;
            if (!plain(k) || (other && other != how))
                break;
        }
        if (k < 0 || !(line(k).flags & (LINE_WIDE_GAPS | LINE_FLAT)))
            return;
        if (split(line(k + 1).rect.top, 0, HEADING))
            b_.flags |= CUT_BY_ALIGNMENT;
    }

    // The first line below the highest (lowest) rule through the block; 0 when there is none.
    int line_below_rule(bool highest, int &y) const
    {
        bool found = false;
        for (const RuleLine &rule : c_.horizontalRules)
            if ((rule.flags & 1) && 4 * rule.length >= 3 * Width(b_.rect) && (!found || (rule.y < y) == highest)) {
                y = rule.y;
                found = true;
            }
        int k = 0;
        while (found && k < b_.lineCount && line(k).rect.bottom <= y)
            ++k;
        return k < b_.lineCount ? k : 0;
    }

    void cut_at_top_rule()
    {
        int y = 0;
        if (const int k = b_.flags & RULE_TOP ? 0 : line_below_rule(true, y); k && k <= 10 && plain(0, k))
            split(y, HEADING, 0);
    }

    void cut_at_bottom_rule()
    {
        int y = 0;
        if (const int k = b_.flags & RULE_BOTTOM ? 0 : line_below_rule(false, y);
            k && b_.lineCount - k <= 10 && plain(k, b_.lineCount))
            split(y, 0, HEADING);
    }

    Context &c_;
    Block &b_;
    int block_;
};

// Cuts every block, the new ones too, until nothing is left to cut.
template <bool (Cutter::*Cut)()>
void cut_all(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        while ((Cutter(c, i).*Cut)())
            ;
    }
}

void CutIrregularBlocks(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        Cutter(c, i).cut_irregular();
    }
}

void CutAtWideGaps(Context &c) { cut_all<&Cutter::cut_at_wide_gap>(c); }
void CutOffTopLines(Context &c) { cut_all<&Cutter::cut_off_top_lines>(c); }
void CutOffBottomLines(Context &c) { cut_all<&Cutter::cut_off_bottom_lines>(c); }
void CutAtOverlappingLines(Context &c) { cut_all<&Cutter::cut_at_overlapping_line>(c); }

constexpr Step STEPS[] = {
    STEP(FitEdgeBlocks),      // they end where their text ends
    STEP(CutIrregularBlocks), // tables, lists and forms, from the text above and below
    STEP(CutAtWideGaps),      // between the lines of regular text
    STEP(CutOffTopLines),     // that stand further apart
    STEP(CutOffBottomLines),
    STEP(CutAtOverlappingLines), // which other blocks reach
    STEP(MergeSideBySide),       // pieces of one headline
    STEP(MergeBesidePictures),   // the same where a piece was taken for a picture
    STEP(MergeHeadings),         // of several lines
};

} // namespace

std::span<const Step> SplitSteps() { return STEPS; }

// What one round cuts or joins can give the steps before it new work.
void SplitBlocks(Context &c)
{
    const int before = c.blockCount;
    for (int round = 0; round < 2 && (round == 0 || c.blockCount != before); ++round)
        RunSteps(c, STEPS);
}

bool SplitTableBlock(Context &c, int i)
{
    constexpr int GAP = 4; // pixels between the parts
    if (c.blocks[i].acrossRows)
        return false;
    if (c.singleColumn) {
        c.blocks[i].table = nullptr;
        c.blocks[i].type = MERGED;
        return false;
    }
    std::vector<RECT> parts;
    RECT rest = c.blocks[i].rect;
    for (int x : c.columnPositions) {
        if (x < 0)
            break;
        parts.push_back({rest.left, rest.top, x, rest.bottom});
        rest.left = x + GAP;
    }
    rest.right -= GAP / 2;
    parts.push_back(rest);
    if (parts.size() < 2 || c.blockCount + int(parts.size()) >= Context::MAX_BLOCKS)
        return false;

    Block part = c.blocks[i];
    part.table = nullptr;
    DeleteBlock(c, i);
    for (const RECT &rect : parts) {
        part.rect = rect;
        if (Empty(rect) || !AppendBlockCopy(c, part))
            continue;
        BlockLeftFromLines(c, c.blockCount - 1);
        BlockRightFromLines(c, c.blockCount - 1);
    }
    return true;
}

} // namespace decomp
