// Columns of a block from the white gaps between its words.
//
// Over the width of the block, in bins of a fortieth of an inch, runs how much text stands above each other: the sum of
// the heights of the words at that place. Gaps are valleys between two peaks. Deep valleys make a table, unless the
// lines on their two sides stand on rows of their own: then they lie between text columns.

#include <utility>

#include "img.h"
#include "imgproc.h"
#include "stats.h"
#include "DECOMP/tables/tables.h"

namespace decomp {

namespace {

// Dots between two words of a line, as they lead to page numbers and prices. A ruling line is a single piece of ink.
bool has_leader(const Context &c, const RECT &space)
{
    const RECT r = Intersect(space, {0, 0, c.pageWidth, c.pageHeight});
    if (Empty(r))
        return false;
    std::vector<uint16_t> ink(size_t(Width(r)));
    if (ImageRowHist(c.image, &r, ink.data()) != ZOV_OK)
        return false;
    int pieces = 0;
    for (size_t x = 1; x < ink.size(); ++x)
        pieces += ink[x] && !ink[x - 1];
    return pieces > 1;
}

// What stands behind leaders, up to the next gap, belongs to the text before them.
bool is_led(const Context &c, const Block &b, const ColumnGap &gap, int end)
{
    int lines = 0, led = 0;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        const TextLine &line = c.lines[l];
        for (int s = line.firstSegment; s + 1 < line.firstSegment + line.segmentCount; ++s) {
            const RECT &word = c.segments[s].rect, &next = c.segments[s + 1].rect;
            if (word.right > gap.right || next.left < gap.left || next.left >= end)
                continue;
            const int top = std::max(word.top, next.top), bottom = std::min(word.bottom, next.bottom);
            const bool dots = 3 * Height(word) < Height(next); // they were taken for a word
            led += dots || has_leader(c, {word.right, top, next.left, bottom});
            ++lines;
            break;
        }
    }
    return 2 * led > lines;
}

class Coverage {
public:
    Coverage(const Context &context, const Block &block, const std::vector<RECT> &words)
        : c(context), b(block), m_words(words), m_bin(std::max(4, c.xres * 30 / 1200))
    {
        measure();
        smooth();
    }

    ColumnGaps gaps()
    {
        ColumnGaps found;
        if (m_first >= m_end)
            return found;
        find_extremes();
        const int valley = mean_of(false, m_smooth, 0, 0, 10, 1), peak = mean_of(true, m_smooth, 10, 1, 0, 0);
        settle_extremes();
        const int valleyMean = mean_of(false, m_level, 40, 1, 10, 1), peakMean = mean_of(true, m_level, 10, 1, 20, 1);
        std::vector<Extreme *> valleys = valleys_below((valleyMean + m_mean) / 2);

        found.table = valleys.size() > 2 || (!valleys.empty() && peak - valley > 3 * b.lineHeight);
        if (found.table)
            found.textColumns = text_columns(valleys, valleyMean == 0 && 10 * m_mean >= 9 * peakMean);
        if (!found.textColumns.empty())
            found.table = false;

        std::erase_if(valleys, [this](const Extreme *e) { return e->width == 1 && level(*e); }); // rivers between words
        for (const Extreme *e : valleys)
            found.gaps.push_back({e->left, e->right});
        if (found.table && (b.flags & FIXED_PITCH))
            found.table = std::any_of(valleys.begin(), valleys.end(), [this](const Extreme *e) { return is_wide(*e); });
        if (found.table && valleys.size() < 2)
            found.table = !valleys.empty() && single_gap_makes_table(found.gaps[0]);
        if (found.table)
            add_sparse_columns(found.gaps);
        return found;
    }

private:
    struct Extreme {
        bool peak;
        int bin;
        int left = 0, right = 0;  // the gap of a valley, in page pixels
        int width = 1;            // bins of a valley
        bool behindNumbers = false; // to which leaders lead: a new column begins
    };

    int level(const Extreme &e) const { return m_level[size_t(e.bin)]; }

    // The mean height of the text over each bin.
    void measure()
    {
        struct Edge { int x, height; };
        std::vector<Edge> edges;
        for (const RECT &word : m_words) {
            edges.push_back({std::max(word.left, 0), Height(word)});
            edges.push_back({std::max(word.right, 0), -Height(word)});
        }
        std::stable_sort(edges.begin(), edges.end(), [](const Edge &x, const Edge &y) { return x.x < y.x; });
        const size_t bins = edges.empty() ? 0 : size_t(edges.back().x / m_bin + 2);
        std::vector<int64_t> sums(bins), widths(bins);
        int64_t height = 0;
        for (size_t i = 0; i + 1 < edges.size(); ++i) {
            height += edges[i].height;
            for (int x = edges[i].x; x < edges[i + 1].x;) {
                const int bin = x / m_bin, end = std::min(edges[i + 1].x, (bin + 1) * m_bin);
                sums[size_t(bin)] += height * (end - x);
                widths[size_t(bin)] += end - x;
                x = end;
            }
        }
        for (size_t i = 0; i < bins; ++i)
            m_level.push_back(int(Quotient(sums[i], widths[i])));
        m_end = int(bins);
        while (m_first < m_end && !m_level[size_t(m_first)])
            ++m_first;
        while (m_end > m_first && !m_level[size_t(m_end) - 1])
            --m_end;
    }

    void smooth()
    {
        m_smooth = m_level;
        for (const int reach : {2, 1}) {
            const std::vector<int> before = m_smooth;
            for (int i = m_first; i < m_end; ++i) {
                const int first = std::max(m_first, i - reach), end = std::min(m_end, i + reach + 1);
                int64_t sum = 0;
                for (int k = first; k < end; ++k)
                    sum += reach == 1 && k < i ? m_smooth[size_t(k)] : before[size_t(k)]; // the second pass trails
                m_smooth[size_t(i)] = int(sum / (end - first));
            }
        }
    }

    void find_extremes()
    {
        bool rising = true;
        for (int i = m_first; i < m_end; ++i) {
            const int next = i + 1 < m_end ? m_smooth[size_t(i) + 1] : 0;
            if (rising ? m_smooth[size_t(i)] > next : m_smooth[size_t(i)] < next) {
                m_extremes.push_back({rising, i});
                rising = !rising;
            }
        }
    }

    int mean_of(bool peaks, const std::vector<int> &levels, int percentLow, int least, int percentHigh, int most) const
    {
        CMean mean;
        for (const Extreme &e : m_extremes)
            if (e.peak == peaks)
                mean.Add(levels[size_t(e.bin)]);
        return mean.Get(percentLow, least, percentHigh, most);
    }

    // Leaves pronounced peaks and deep valleys, in turns.
    void settle_extremes()
    {
        for (Extreme &e : m_extremes)
            move_to_end(e);
        std::stable_sort(m_extremes.begin(), m_extremes.end(),
                         [](const Extreme &a, const Extreme &b) { return a.bin < b.bin; });
        alternate();
        for (Extreme &e : m_extremes)
            e.width = width_of(e);
        CMean all;
        for (int i = m_first; i < m_end; ++i)
            all.Add(m_level[size_t(i)]);
        m_mean = all.Get(20, 1);
        keep_deep_valleys();
    }

    // From left to right, those between text and the numbers that leaders lead to left out.
    std::vector<Extreme *> valleys_below(int limit)
    {
        std::vector<Extreme *> valleys;
        int end = b.rect.right;
        for (auto e = m_extremes.rbegin(); e != m_extremes.rend(); ++e) {
            if (e->peak || level(*e) > limit)
                continue;
            if (!is_led(c, b, {e->left, e->right}, std::min(end, e->right + c.xres / 10)))
                valleys.insert(valleys.begin(), &*e);
            else if (!valleys.empty())
                valleys.front()->behindNumbers = true;
            end = e->left;
        }
        return valleys;
    }

    // Smoothing has moved peaks and valleys: each goes on to where the levels themselves stop rising or falling. The
    // flat ground of a valley is the gap.
    void move_to_end(Extreme &e) const
    {
        struct Walk { int end, ground; };
        const auto walk = [&](int step) {
            Walk w = {e.bin, e.bin};
            for (int next = e.bin + step; next >= m_first && next < m_end; next += step) {
                const int change = m_level[size_t(next)] - m_level[size_t(w.end)];
                if (e.peak ? change < 0 : change > 0)
                    break;
                w.end = next;
                if (change)
                    w.ground = next;
            }
            return w;
        };
        const Walk left = walk(-1), right = walk(1);
        const int onLeft = m_level[size_t(left.end)], onRight = m_level[size_t(right.end)];
        const bool toRight = e.peak ? onRight >= onLeft : onRight <= onLeft;
        const int first = toRight && onLeft != onRight ? right.ground : left.end;
        const int last = toRight ? right.end : left.ground;
        e.bin = toRight ? right.end : left.end;
        e.left = first * m_bin;
        e.right = (last + 1) * m_bin - 1;
    }

    // Peaks and valleys take turns, from a peak on; of several in a row the most pronounced stays.
    void alternate()
    {
        std::vector<Extreme> kept;
        for (const Extreme &e : m_extremes) {
            if (kept.empty() ? e.peak : kept.back().peak != e.peak)
                kept.push_back(e);
            else if (kept.empty())
                continue;
            else if (e.peak ? level(e) >= level(kept.back()) : level(e) < level(kept.back()))
                kept.back() = e;
        }
        m_extremes = std::move(kept);
    }

    int width_of(const Extreme &valley) const
    {
        int width = 1;
        for (const int step : {-1, 1})
            for (int i = valley.bin + step, last = level(valley); i >= m_first && i < m_end; i += step, ++width) {
                const bool extreme =
                    std::any_of(m_extremes.begin(), m_extremes.end(), [i](const Extreme &e) { return e.bin == i; });
                if (extreme || m_level[size_t(i)] > last + m_bin / 2)
                    break;
                last = m_level[size_t(i)];
            }
        return width;
    }

    // A valley needs a few lines of text on both sides that do not stand in it.
    void keep_deep_valleys()
    {
        const int depth = b.lineHeight * std::min(b.lineCount, 4) - 17;
        std::vector<Extreme> kept;
        for (size_t i = 0; i < m_extremes.size(); ++i) {
            if (kept.empty()) {
                kept.push_back(m_extremes[i]);
                continue;
            }
            if (i + 1 >= m_extremes.size())
                break;
            const Extreme &valley = m_extremes[i], &next = m_extremes[++i];
            const int before = level(kept.back()), behind = level(next), bottom = level(valley);
            const int rise = std::min(before, behind) - bottom;
            if (rise > depth && rise > 2 * bottom && m_mean - 4 * valley.width <= std::max(before, behind)) {
                kept.push_back(valley);
                kept.push_back(next);
            } else if (behind >= before) {
                kept.back() = next;
            }
        }
        m_extremes = std::move(kept);
    }

    // Where to cut text in columns. Its lines do not stand on common rows, as those of a table do; full columns of the
    // same width, each wide enough for prose, are text all the same.
    std::vector<int> text_columns(const std::vector<Extreme *> &valleys, bool full) const
    {
        std::vector<int> cuts;
        int last = 0; // rows in common across the last cut
        for (const Extreme *e : valleys) {
            const int middle = (e->left + e->right) / 2, common = e->behindNumbers ? 0 : common_rows(middle);
            if (level(*e) > std::max(m_mean / 10, b.lineHeight) || common > 80 || middle - m_first * m_bin < c.xres ||
                m_end * m_bin - middle < c.xres)
                continue;
            if (cuts.empty() || middle - cuts.back() >= c.xres)
                cuts.push_back(middle);
            else if (common < last) // between them are the numbers of one column
                cuts.back() = middle;
            else
                continue;
            last = common;
        }
        return cuts.empty() && full && valleys.size() <= 3 ? regular_columns(valleys) : cuts;
    }

    // How many lines in a hundred, on the side with fewer lines, have their like beside them.
    int common_rows(int x) const
    {
        struct Row { int top, bottom; };
        std::vector<Row> sides[2];
        for (const RECT &word : m_words) {
            std::vector<Row> &rows = sides[word.left >= x];
            if (!rows.empty() && (word.top + word.bottom) / 2 < rows.back().bottom)
                rows.back().bottom = std::max(rows.back().bottom, word.bottom);
            else
                rows.push_back({word.top, word.bottom});
        }
        const bool swap = sides[0].size() > sides[1].size();
        const std::vector<Row> &fewer = sides[swap], &more = sides[!swap];
        const auto level = [](const Row &a, const Row &b) {
            const int common = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
            return 4 * common > 3 * std::min(a.bottom - a.top, b.bottom - b.top);
        };
        const auto common = std::count_if(fewer.begin(), fewer.end(), [&](const Row &row) {
            return std::any_of(more.begin(), more.end(), [&](const Row &other) { return level(row, other); });
        });
        return fewer.size() < 4 ? 100 : int(100 * common / ptrdiff_t(fewer.size()));
    }

    std::vector<int> regular_columns(const std::vector<Extreme *> &valleys) const
    {
        const int mean = (m_end - m_first) * m_bin / int(valleys.size() + 1);
        int start = m_first * m_bin;
        const auto regular = [&](int end) {
            const int width = end - std::exchange(start, end);
            return 10 * width >= 9 * mean && 10 * width <= 11 * mean;
        };
        std::vector<int> middles;
        for (const Extreme *e : valleys) {
            middles.push_back((e->left + e->right) / 2);
            if (e->right - e->left > c.xres / 3 || !regular(middles.back()))
                return {};
        }
        return 3 * mean >= 5 * c.xres && regular(m_end * m_bin) ? middles : std::vector<int>();
    }

    // Typewritten text has rivers of white; the gaps of a table are wider, and so are their slopes.
    bool is_wide(const Extreme &valley) const
    {
        if (valley.right - valley.left > c.xres / 5)
            return true;
        const int limit = (level(valley) + m_mean) / 2, far = c.xres / 3 / m_bin;
        int left = valley.bin, right = valley.bin;
        while (left > m_first && valley.bin - left < far && m_level[size_t(left)] <= limit)
            --left;
        while (right + 1 < m_end && right - valley.bin < far && m_level[size_t(right)] <= limit)
            ++right;
        return (right - left) * m_bin > c.xres / 3;
    }

    // A narrow first column before text that is much wider is a list.
    bool single_gap_makes_table(const ColumnGap &gap) const
    {
        const int start = m_first * m_bin, end = m_end * m_bin;
        return end - start < 2 * c.xres || gap.left - start > c.xres || end - gap.right < 5 * (gap.left - start);
    }

    // A column of a table may have words in few rows, as the credits of an account: too little for a peak. Wide gaps that
    // no row crosses part it from its neighbours all the same.
    void add_sparse_columns(std::vector<ColumnGap> &gaps) const
    {
        const std::vector<ColumnGap> known = gaps;
        for (int i = m_first, start = i; i < m_end; start = ++i) {
            while (i < m_end && !m_level[size_t(i)])
                ++i;
            const ColumnGap gap = {start * m_bin, i * m_bin - 1};
            const auto meets = [&](const ColumnGap &k) { return k.left <= gap.right && k.right >= gap.left; };
            if (gap.right - gap.left < c.xres / 5 || std::any_of(known.begin(), known.end(), meets) ||
                is_led(c, b, gap, gap.right + c.xres / 10))
                continue;
            const auto behind =
                std::find_if(gaps.begin(), gaps.end(), [&](const ColumnGap &g) { return g.left > gap.left; });
            const int from = behind == gaps.begin() ? m_first * m_bin : (behind - 1)->right,
                      to = behind == gaps.end() ? m_end * m_bin : behind->left;
            if (words_between(from, gap.left) > 1 && words_between(gap.right, to) > 1)
                gaps.insert(behind, gap);
        }
    }

    int words_between(int left, int right) const
    {
        return int(std::count_if(m_words.begin(), m_words.end(),
                                 [=](const RECT &word) { return word.left >= left && word.left < right; }));
    }

    const Context &c;
    const Block &b;
    const std::vector<RECT> &m_words; // by their tops
    const int m_bin;                  // pixels
    int m_first = 0, m_end = 0;       // bins with text
    std::vector<int> m_level, m_smooth;
    std::vector<Extreme> m_extremes;
    int m_mean = 0;
};

} // namespace

ColumnGaps FindColumnGaps(const Context &c, const Block &b, const std::vector<RECT> &words)
{
    return Coverage(c, b, words).gaps();
}

} // namespace decomp
