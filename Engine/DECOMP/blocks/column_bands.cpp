// Bands are built by walking down from block to block, as long as nothing beside the next one narrows the free span too
// much. They show what is narrow, what is a strip at the page's edge, and which lines follow each other evenly.
#include "DECOMP/blocks/column_bands.h"

#include "DECOMP/blocks/pipeline.h"

namespace decomp {

namespace {

// Sides of a stack and of the free space around it.
struct FreeSpan {
    int freeLeft, left, right, freeRight;

    FreeSpan with(const FreeSpan &o) const
    {
        return {std::max(freeLeft, o.freeLeft), std::min(left, o.left), std::max(right, o.right),
                std::min(freeRight, o.freeRight)};
    }
    bool fits() const { return freeLeft <= left && right <= freeRight; }
};

// While bands are built, horizontal rules reach as far as there is space beside them.
class StretchedRules {
public:
    explicit StretchedRules(Context &context) : c_(context)
    {
        for (int i = 0; i < c_.firstWorking; ++i)
            if (IsLiveHorizontalRule(c_.blocks[i]))
                rects_.emplace_back(i, c_.blocks[i].rect);
        for (const auto &[i, rect] : rects_) {
            const int left = FreeSpanLeft(c_, i), right = FreeSpanRight(c_, i);
            c_.blocks[i].rect.left = left;
            c_.blocks[i].rect.right = right;
        }
    }
    ~StretchedRules()
    {
        for (const auto &[i, rect] : rects_)
            c_.blocks[i].rect = rect;
    }

private:
    Context &c_;
    std::vector<std::pair<int, RECT>> rects_;
};

enum State { FREE_BLOCK, HEAD, MEMBER };

// The stack that starts with a block. The stack of another head may join it as a whole and ends it.
void build_stack(Context &c, int head, std::vector<FreeSpan> &spans)
{
    FreeSpan span = spans[size_t(head)];
    const auto below = [&](const RECT &r) { return BelowRect(c, {span.left, r.top, span.right, r.bottom}); };
    int current = head;
    for (int k;
         c.blocks[current].seq < 0 && IsWorking(c, k = below(c.blocks[current].rect)) && c.blocks[k].prev != MEMBER;
         current = k) {
        const FreeSpan wider = span.with(spans[size_t(k)]);
        const RECT &r = c.blocks[k].rect;
        if (!wider.fits() || AboveRect(c, {wider.left, r.top, wider.right, r.bottom}) != current)
            break;
        c.blocks[current].seq = k;
        c.blocks[k].prev = MEMBER;
        span = wider;
    }
    spans[size_t(head)] = span;
    c.blocks[head].prev = HEAD;
}

void add_band(Context &c, int head, const FreeSpan &span)
{
    Block band;
    band.type = BAND;
    band.active = LIVE;
    band.seq = head;
    --c.upperStart;
    int last = head;
    for (int k = head; k >= 0; k = c.blocks[k].seq) {
        Block &b = c.blocks[k];
        b.link2 = c.upperStart;
        band.type = b.type == COLUMN || b.type == SPANNING ? b.type : band.type;
        band.active = b.active == GRIDDED ? uint8_t(GRIDDED) : band.active;
        ++band.link2;
        last = k;
    }
    const int top = c.blocks[head].rect.top, bottom = c.blocks[last].rect.bottom;
    band.rect = {span.left, top, span.right, bottom};
    band.inner = {span.freeLeft, top, span.freeRight, bottom};
    c.blocks[c.upperStart] = band;
}

} // namespace

void BuildColumnBands(Context &c)
{
    c.upperStart = Context::RECORD_COUNT;
    SetFreeSpans(c);
    const StretchedRules rules(c);
    std::vector<FreeSpan> spans;
    for (int i = 0; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        b.prev = FREE_BLOCK;
        b.seq = -1;
        spans.push_back({b.inner.left, b.rect.left, b.rect.right, b.inner.right});
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].active && c.blocks[i].prev == FREE_BLOCK)
            build_stack(c, i, spans);
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].prev == HEAD)
            add_band(c, i, spans[size_t(i)]);
}

std::vector<int> BandMembers(const Context &c, const Block &band)
{
    std::vector<int> members;
    for (int k = band.seq; k >= 0; k = c.blocks[k].seq)
        members.push_back(k);
    return members;
}

namespace {

bool is_fixed(const Block &b) { return b.type == SPANNING || b.type == CAPTION; }

bool is_single(const Context &c, int member) { return c.blocks[c.blocks[member].link2].link2 <= 1; }

// A low block in a narrow band is a piece of the line beside it, when something close above or below tells that lines
// run here.
bool merge_sideways(Context &c, int m)
{
    const Block &b = c.blocks[m];
    const auto distance = [&](int k, int (*gap)(const Block &, const Block &), bool before) {
        return !IsWorking(c, k) ? FAR : before ? gap(c.blocks[k], b) : gap(b, c.blocks[k]);
    };
    const int left = LeftOfBlock(c, m), right = RightOfBlock(c, m);
    const int toLeft = distance(left, GapAcross, true), toRight = distance(right, GapAcross, false);
    const int down = std::min(distance(AboveBlock(c, m), GapDown, true), distance(BelowBlock(c, m), GapDown, false));
    const int beside = toRight <= toLeft ? right : left, across = std::min(toLeft, toRight);
    if (across > c.unit || down == FAR || is_fixed(c.blocks[beside]) || (!is_single(c, beside) && !is_single(c, m)))
        return false;
    return ((across < c.unit && down < c.unit / 4) || (across < c.unit / 4 && down < 2 * c.unit)) &&
           MergeIfFree(c, m, beside);
}

} // namespace

void MergeNarrowBands(Context &c)
{
    bool merged = false;
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i) {
        if (!IsLive(c.blocks[i]) || Width(c.blocks[i].rect) >= c.unit)
            continue;
        for (int m : BandMembers(c, c.blocks[i]))
            if (const Block &b = c.blocks[m]; IsLive(b) && !is_fixed(b) && Height(b.rect) < c.unit)
                merged |= merge_sideways(c, m);
    }
    if (merged)
        BuildColumnBands(c);
}

void DropMarginBands(Context &c)
{
    if (c.pageWidth < 4 * c.unit)
        return;
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i) {
        Block &band = c.blocks[i];
        const RECT &r = band.rect;
        const bool atLeft = r.left < c.unit / 50 && r.right < c.unit;
        const bool atRight = r.right > c.pageWidth - c.unit / 50 && r.left > c.pageWidth - c.unit &&
                             Height(r) + c.clearedAtRight > 4 * c.unit;
        if (!IsLive(band) || (!atLeft && !atRight))
            continue;
        const std::vector<int> members = BandMembers(c, band);
        int height = 0; // of members that fill the strip
        for (int m : members)
            if (const RECT &b = c.blocks[m].rect; b.left < r.left + c.unit / 6 && b.right > r.right - c.unit / 6)
                height += Height(b);
        if (height < 2 * c.unit)
            continue;
        for (int m : members)
            c.blocks[m].active = REMOVED;
        band.active = REMOVED;
    }
}

namespace {

// True when a band holds text worth a column.
bool is_substantial(const Context &c, const Block &band)
{
    const int small = c.unit / 5;
    if (Height(band.rect) < small || Width(band.rect) < small)
        return false;
    int64_t area = 0;
    for (int m : BandMembers(c, band)) {
        const RECT &r = c.blocks[m].rect;
        if (IsLive(c.blocks[m]) && Width(r) > small && Height(r) > small)
            return true;
        area += Area(r);
    }
    return area > int64_t(c.unit / 2) * (c.unit / 2);
}

} // namespace

void FindTextArea(Context &c)
{
    if (c.pipelineMode == COLUMNS)
        return;
    std::vector<Block> bands;
    std::copy_if(c.blocks.begin() + c.upperStart, c.blocks.end(), std::back_inserter(bands), IsLive);
    if (bands.size() == 1) {
        c.textArea = bands[0].rect;
        return;
    }
    // From the first to the last column of text; what lies outside is noise or a mark.
    c.textArea = {0, 0, c.pageWidth, c.pageHeight};
    std::stable_sort(bands.begin(), bands.end(),
                     [](const Block &a, const Block &b) { return a.rect.left < b.rect.left; });
    for (const Block &band : bands) {
        c.textArea.left = band.rect.left;
        if (is_substantial(c, band))
            break;
    }
    std::stable_sort(bands.begin(), bands.end(),
                     [](const Block &a, const Block &b) { return a.rect.right > b.rect.right; });
    for (const Block &band : bands) {
        c.textArea.right = band.rect.right;
        if (is_substantial(c, band))
            break;
    }
}

namespace {

// Lines of a band with one left edge and even gaps.
class RegularLines {
public:
    explicit RegularLines(Context &context)
        : c_(context), highest_(c_.pipelineMode == SIMPLE ? 4 * c_.unit : c_.unit / 2)
    {
    }

    bool merge(const std::vector<int> &members)
    {
        bool merged = false;
        for (size_t i = 0; i < members.size();) {
            size_t end = i + 1;
            if (is_line(members[i]))
                while (end < members.size() && continues(members, i, end))
                    ++end;
            if (end - i >= FEWEST) {
                for (size_t k = i; k < end; ++k)
                    c_.blocks[members[k]].next = k + 1 < end ? members[k + 1] : -1;
                lines += int(end - i);
                gaps += GapDown(c_.blocks[members[end - 2]], c_.blocks[members[end - 1]]);
                ++runs;
                merged |= ChainUnionIfFree(c_, members[i]);
            }
            i = end;
        }
        return merged;
    }

    int lines = 0, gaps = 0, runs = 0;

private:
    static constexpr size_t FEWEST = 4;

    bool is_line(int k) const
    {
        const Block &b = c_.blocks[k];
        return TypeClass(b.type) == COLUMN && Height(b.rect) <= highest_;
    }
    bool continues(const std::vector<int> &members, size_t first, size_t k) const
    {
        const Block &start = c_.blocks[members[first]], &before = c_.blocks[members[k - 1]], &b = c_.blocks[members[k]];
        const int gap = GapDown(before, b), firstGap = GapDown(start, c_.blocks[members[first + 1]]);
        // A headline and the small print below it are no paragraph.
        const auto [lower, higher] = std::minmax({Height(before.rect), Height(b.rect)});
        return 3 * lower >= higher && is_line(members[k]) && std::abs(b.rect.left - start.rect.left) <= c_.unit / 5 &&
               gap <= c_.unit / 5 && std::abs(gap - firstGap) <= c_.unit / 20;
    }

    Context &c_;
    const int highest_;
};

// On a simple page, other text with the same gap as most lines goes on in the same way.
bool merge_with_usual_gap(Context &c, int usual)
{
    bool merged = false;
    const auto isText = [](const Block &b) { return b.active && (b.type == MERGED || b.type == TEXT); };
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int k; isText(c.blocks[i]) && IsWorking(c, k = BelowBlock(c, i)); merged = true) {
            const Block &a = c.blocks[i], &b = c.blocks[k];
            if (!isText(b) || std::abs(a.rect.left - b.rect.left) > c.unit ||
                std::abs(GapDown(a, b) - usual) > c.unit / 15 || (Height(a.rect) > c.unit && Height(b.rect) > c.unit) ||
                !MergeIfFree(c, i, k))
                break;
        }
    return merged;
}

} // namespace

void MergeRegularLines(Context &c)
{
    constexpr int MANY_LINES = 7;
    RegularLines regular(c);
    bool merged = false;
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i)
        if (IsLive(c.blocks[i]))
            merged |= regular.merge(BandMembers(c, c.blocks[i]));
    if (c.pipelineMode == SIMPLE && regular.lines >= MANY_LINES)
        merged |= merge_with_usual_gap(c, regular.gaps / regular.runs);
    if (merged)
        BuildColumnBands(c);
}

} // namespace decomp
