// Marks of text lines and of their block.
//
// Edges are compared with straight lines through the lefts, the rights and the middles of all lines, so a skewed block
// is as well aligned as a straight one.
#include "DECOMP/texts/line_marks.h"

#include "DECOMP/texts/texts.h"
#include "qvkit/stats.h"

namespace decomp {

namespace {

class BlockMarks {
public:
    BlockMarks(Context &context, int block) : c_(context), b_(context.blocks[block]), end_(b_.firstLine + b_.lineCount)
    {
    }

    void run()
    {
        measure_height();
        align();
        find_gaps();
        find_underlines();
        find_edge_rules();
    }

private:
    TextLine &line(int i) { return c_.lines[i]; }
    static int middle(const RECT &r) { return (r.left + r.right) / 2; }

    void measure_height()
    {
        CMean height;
        for (int i = b_.firstLine; i < end_; ++i)
            for (int s = line(i).firstSegment; s < line(i).firstSegment + line(i).segmentCount; ++s)
                if (const RECT &r = c_.segments[s].rect; Width(r) >= c_.xres / 5 && Height(r) >= c_.yres / 25)
                    height.Add(Height(r));
        b_.lineHeight = height.Get(10, 5);
    }

    // ---- alignment ----

    struct Edge {
        double slope = 0, intercept = 0;
        int at(const RECT &r) const { return int(slope * ((r.top + r.bottom) / 2) + intercept); }
    };

    // The straight line through one edge of most lines, or the block's own edge.
    template <class Value>
    Edge fit(Value value)
    {
        const Edge own = {0, double(value(b_.rect))};
        const int n = b_.lineCount;
        if (n < 8)
            return own;
        int64_t sum = 0;
        for (int i = b_.firstLine; i < end_; ++i)
            sum += value(line(i).rect);
        const int mean = int(sum / n);
        CLMS points;
        int count = 0;
        for (int i = b_.firstLine + 1; i < end_; ++i) {
            const RECT &r = line(i).rect;
            const int v = value(r);
            if (Near(v, mean, c_.xres / 5) && std::abs(v - value(line(i - 1).rect)) <= c_.xres / 30)
                count += points.Add((r.top + r.bottom) / 2, v);
        }
        Edge edge;
        if (count <= 3 || !points.Calc(edge.slope, edge.intercept))
            return own;
        int outside = 0;
        for (int i = b_.firstLine; i < end_; ++i)
            outside += std::abs(value(line(i).rect) - edge.at(line(i).rect)) > c_.xres / 10;
        return outside < std::max(n / 6, 2) ? edge : own;
    }

    void align()
    {
        const Edge left = fit([](const RECT &r) { return r.left; });
        const Edge right = fit([](const RECT &r) { return r.right; });
        const Edge centre = fit(middle);
        const int close = c_.xres / 20, n = b_.lineCount, most = 2 * n / 3 + n / 12;
        int lefts = 0, rights = 0, centres = 0;
        for (int i = b_.firstLine; i < end_; ++i) {
            TextLine &l = line(i);
            if (Near(l.rect.left, left.at(l.rect), close))
                l.flags |= LINE_LEFT;
            if (Near(l.rect.right, right.at(l.rect), close))
                l.flags |= LINE_RIGHT;
            if (!(l.flags & (LINE_LEFT | LINE_RIGHT)) &&
                Near(middle(l.rect), centre.at(l.rect), std::max((Width(b_.rect) - Width(l.rect)) / 25, close)))
                l.flags |= LINE_CENTRED;
            lefts += (l.flags & LINE_LEFT) != 0;
            rights += (l.flags & LINE_RIGHT) != 0;
            centres += full(l) || (l.flags & LINE_CENTRED);
        }
        if (lefts >= most)
            b_.flags |= LEFT_ALIGNED;
        if (rights >= most)
            b_.flags |= RIGHT_ALIGNED;
        if (lefts >= most || rights >= most || centres < most)
            return;
        b_.flags |= CENTRED;
        for (int i = b_.firstLine; i < end_; ++i)
            if (full(line(i)))
                line(i).flags ^= LINE_LEFT | LINE_RIGHT | LINE_CENTRED;
    }

    static bool full(const TextLine &l) { return (l.flags & (LINE_LEFT | LINE_RIGHT)) == (LINE_LEFT | LINE_RIGHT); }

    // ---- gaps ----

    // f(left, right) for every gap of a line that is wider than `least`, until it answers true.
    template <class F>
    bool any_gap(const TextLine &l, int least, F f)
    {
        for (int s = l.firstSegment + 1; s < l.firstSegment + l.segmentCount; ++s) {
            const int left = c_.segments[s - 1].rect.right, right = c_.segments[s].rect.left;
            if (right - left > least && f(left, right))
                return true;
        }
        return false;
    }

    // A gap is no accident when the next line has one there too, or no text at all.
    bool confirms(int neighbour, int least, int left, int right)
    {
        if (neighbour < b_.firstLine || neighbour >= end_)
            return false;
        const TextLine &l = line(neighbour);
        return left < l.rect.left || right > l.rect.right ||
               any_gap(l, least, [&](int a, int z) { return a <= right && z >= left; });
    }

    void find_gaps()
    {
        const int wide = int(Quotient(2 * int64_t(b_.lineHeight) * c_.xres, c_.yres)), n = b_.lineCount;
        int wideLines = 0, wideGaps = 0, indented = 0;
        for (int i = b_.firstLine; i < end_; ++i) {
            TextLine &l = line(i);
            if (l.rect.left > b_.rect.left + 2 * wide && !(l.flags & (LINE_RIGHT | LINE_CENTRED))) {
                l.flags |= LINE_INDENTED;
                ++indented;
            }
            int gaps = 0, sum = 0;
            bool confirmed = n == 1;
            any_gap(l, wide, [&](int left, int right) {
                ++gaps;
                sum += right - left;
                confirmed = confirmed || confirms(i + 1, wide, left, right) || confirms(i - 1, wide, left, right);
                return false;
            });
            if (confirmed && (gaps > (n == 1 ? 3 : 1) || sum > (n == 1 ? 4 : 2) * wide)) {
                l.flags |= LINE_WIDE_GAPS;
                ++wideLines;
                wideGaps += gaps;
            }
            for (int s = l.firstSegment; s < l.firstSegment + l.segmentCount; ++s)
                if (c_.segments[s].flags & SEGMENT_FLAT)
                    l.flags |= LINE_FLAT;
        }
        if (wideLines > n / 2 && wideGaps > n)
            b_.flags |= WIDE_GAPS;
        if (indented > n / 2)
            b_.flags |= INDENTED;
    }

    // ---- ruling lines ----

    void find_underlines()
    {
        const int across = c_.xres / 50, down = c_.yres / 50;
        for (int i = b_.firstLine; i < end_; ++i) {
            TextLine &l = line(i);
            const int limit = i + 1 < end_ ? line(i + 1).rect.top : b_.rect.bottom;
            int found = 0;
            for (int s = l.firstSegment; s < l.firstSegment + l.segmentCount; ++s) {
                Segment &word = c_.segments[s];
                for (const RuleLine &rule : c_.horizontalRules)
                    if (rule.y > word.rect.bottom - down && rule.y < limit && rule.x < word.rect.left + across &&
                        rule.x + rule.length > word.rect.right - across) {
                        word.flags |= SEGMENT_UNDERLINED;
                        ++found;
                    }
            }
            if (found > 3 * l.segmentCount / 4)
                l.flags |= LINE_UNDERLINED;
        }
    }

    struct Span {
        int start, end;
    };

    // True when the rules along one edge cover more than half of it. They may lie in pieces.
    static bool covered(const std::vector<Span> &rules, Span edge, int tolerance)
    {
        constexpr int MOST_PIECES = 10;
        int at = edge.start, sum = 0;
        for (int piece = 0; piece < MOST_PIECES && at < edge.end - tolerance; ++piece) {
            const Span *best = nullptr;
            for (const Span &r : rules) {
                if (r.start > edge.end || r.end <= at)
                    continue;
                const bool reaches = r.start <= at, bestReaches = best && best->start <= at;
                if (!best || (reaches && !bestReaches) || (reaches && r.end > best->end) ||
                    (!reaches && !bestReaches && r.start < best->start))
                    best = &r;
            }
            if (!best)
                break;
            sum += best->end - std::max(best->start, at);
            at = best->end;
        }
        return 2 * sum > edge.end - edge.start;
    }

    void find_edge_rules()
    {
        if (b_.active == GRIDDED) {
            b_.flags |= RULED;
            return;
        }
        const int across = c_.xres / 10, down = c_.yres / 10;
        const auto rows = [&](int y) {
            std::vector<Span> found;
            for (const RuleLine &r : c_.horizontalRules)
                if (std::abs(r.y - y) <= down)
                    found.push_back({r.x, r.x + r.length});
            return covered(found, {b_.rect.left, b_.rect.right}, across);
        };
        const auto columns = [&](int x) {
            std::vector<Span> found;
            for (const RuleLine &r : c_.verticalRules)
                if (std::abs(r.x - x) <= across)
                    found.push_back({r.y, r.y + r.length});
            return covered(found, {b_.rect.top, b_.rect.bottom}, down);
        };
        b_.flags |= (columns(b_.rect.left) ? RULE_LEFT : 0u) | (rows(b_.rect.top) ? RULE_TOP : 0u) |
                    (columns(b_.rect.right) ? RULE_RIGHT : 0u) | (rows(b_.rect.bottom) ? RULE_BOTTOM : 0u);
    }

    Context &c_;
    Block &b_;
    int end_; // behind the last line
};

} // namespace

void MarkLines(Context &c, int block) { BlockMarks(c, block).run(); }

void MarkTallLines(Context &c, int block)
{
    const Block &b = c.blocks[block];
    const int end = b.firstLine + b.lineCount;
    for (int i = b.firstLine; i < end; ++i) {
        TextLine &l = c.lines[i];
        if ((c.segments[l.firstSegment].flags & SEGMENT_TALL_START) && Width(l.rect) > c.xres)
            l.flags |= LINE_TALL_START;
        for (int s = l.firstSegment; s < l.firstSegment + l.segmentCount; ++s) {
            Segment &word = c.segments[s];
            if (!(word.flags & SEGMENT_CUT))
                continue;
            RECT whole = l.rect;
            whole.bottom = std::max(whole.bottom, word.uncutBottom);
            bool free = true;
            for (int k = b.firstLine; k < end; ++k)
                free &= k == i || !Overlap(whole, c.lines[k].rect);
            if (free) {
                l.rect = whole;
                word.rect.bottom = word.uncutBottom;
            } else {
                l.flags |= LINE_REACHES_OTHER;
            }
        }
    }
}

void DropRulesInText(Context &c)
{
    const int across = c.xres / 50, down = c.yres / 50;
    std::vector<RECT> words;
    for (int i = 0; i < c.blockCount; ++i)
        for (int l = c.blocks[i].firstLine; l < c.blocks[i].firstLine + c.blocks[i].lineCount - 1; ++l)
            for (int s = c.lines[l].firstSegment; s < c.lines[l].firstSegment + c.lines[l].segmentCount; ++s)
                words.push_back(c.segments[s].rect);
    const auto any = [&](auto hits) { return std::any_of(words.begin(), words.end(), hits); };

    std::erase_if(c.horizontalRules, [&](const RuleLine &r) {
        const int end = r.x + r.length;
        return any([&](const RECT &w) {
            const bool underline = r.y > w.bottom - down && r.x < w.left + across && end > w.right - across;
            return r.y > w.top - down && r.y < w.bottom + down && !underline && r.x >= w.left - c.xres / 10 &&
                   end <= w.right + c.xres / 10;
        });
    });
    std::erase_if(c.verticalRules, [&](const RuleLine &r) {
        return any([&](const RECT &w) {
            return r.x >= w.left - across && r.x <= w.right + across && r.y >= w.top - c.yres / 10 &&
                   r.y + r.length <= w.bottom + down;
        });
    });
}

} // namespace decomp
