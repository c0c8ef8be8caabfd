// Columns of a block from the white gaps between its words.
//
// Over the width of the block, in bins of a fortieth of an inch, runs how much text stands above each other: the sum of
// the heights of the words at that place. Gaps are valleys between two peaks. Deep valleys make a table, unless the
// lines on their two sides stand on rows of their own: then they lie between text columns.

#include <climits>
#include <set>
#include <utility>

#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "img.h"
#include "imgproc.h"
#include "medians.h"
#include "qvkit/stats.h"

namespace decomp {

namespace {

// As far behind a gap stands what leaders lead to.
int reach_of_leaders(const Context &c) { return c.xres / 10; }

// True when the space at a gap is so in most lines that have words on both sides of it, up to `end`.
template <class IsSo>
bool most_spaces(const Context &c, const Block &b, const ColumnGap &gap, int end, IsSo isSo)
{
    int lines = 0, found = 0;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        const TextLine &line = c.lines[l];
        for (int s = line.firstSegment; s + 1 < line.firstSegment + line.segmentCount; ++s) {
            const RECT &word = c.segments[s].rect, &next = c.segments[s + 1].rect;
            if (word.right > gap.right || next.left < gap.left || next.left >= end)
                continue;
            found += isSo(word, next);
            ++lines;
            break;
        }
    }
    return 2 * found > lines;
}

// What stands behind leaders, up to the next gap, belongs to the text before them.
bool is_led(const Context &c, const Block &b, const ColumnGap &gap, int end)
{
    constexpr int DOTS = 3; // a third of the next word's height
    return most_spaces(c, b, gap, end, [&](const RECT &word, const RECT &next) {
        const int top = std::max(word.top, next.top), bottom = std::min(word.bottom, next.bottom);
        const bool dots = DOTS * Height(word) < Height(next); // they were taken for a word
        return dots || HasLeader(c, {word.right, top, next.left, bottom});
    });
}

// No word holds the low line in names such as file_name. Where all begin alike, it stands below itself.
bool is_low_line(const Context &c, const Block &b, const ColumnGap &gap)
{
    constexpr int MOST_WHITE = 25;                                // hundredths of the space
    const int above = b.lineHeight / 2, below = b.lineHeight / 3; // the feet of the words
    return gap.right - gap.left < b.lineHeight &&
           most_spaces(c, b, gap, b.rect.right, [&](const RECT &word, const RECT &next) {
               const int bottom = std::max(word.bottom, next.bottom);
               const RECT space = Intersect({word.right, bottom - above, next.left, bottom + below},
                                            {0, 0, c.pageWidth, c.pageHeight});
               std::vector<uint16_t> ink(size_t(std::max(Width(space), 0)) + 1);
               return !Empty(space) && ImageRowHist(c.image, &space, ink.data()) == ZOV_OK &&
                      100 * std::count(ink.begin(), ink.end() - 1, 0) < MOST_WHITE * Width(space);
           });
}

// "9:00 - 17:00": a dash is too low for a word, and stands in the middle between two. The sign of a negative figure stands close
// to it.
bool holds_dash(const Context &c, const Block &b, const ColumnGap &gap)
{
    constexpr int WIDEST = 2; // heights of a line
    constexpr int DASH = 6;   // a sixth of the space
    constexpr int THICK = 4;  // a quarter of its height
    constexpr int MIDDLE = 4; // white before and behind it differ by less than a quarter of the space
    return most_spaces(c, b, gap, b.rect.right, [&](const RECT &word, const RECT &next) {
        const RECT space = {word.right, std::max(word.top, next.top), next.left, std::min(word.bottom, next.bottom)};
        std::vector<uint16_t> ink(size_t(std::max(Width(space), 0)) + 1);
        if (Empty(space) || Width(space) > WIDEST * b.lineHeight || ImageRowHist(c.image, &space, ink.data()) != ZOV_OK)
            return false;
        ink.pop_back();
        const auto is_inked = [](int count) { return count > 0; };
        const auto before = std::find_if(ink.begin(), ink.end(), is_inked) - ink.begin(),
                   behind = std::find_if(ink.rbegin(), ink.rend(), is_inked) - ink.rbegin();
        return DASH * std::count_if(ink.begin(), ink.end(), is_inked) > Width(space) &&
               THICK * *std::max_element(ink.begin(), ink.end()) < Height(space) &&
               MIDDLE * std::abs(before - behind) < Width(space);
    });
}

class Coverage {
    static constexpr int BINS_PER_INCH = 40;
    static constexpr int NARROWEST_BIN = 4; // pixels

public:
    Coverage(const Context &context, const Block &block, const std::vector<RECT> &words)
        : c_(context), b_(block), words_(words), bin_(std::max(NARROWEST_BIN, c_.xres / BINS_PER_INCH))
    {
        measure();
        smooth();
    }

    ColumnGaps gaps()
    {
        constexpr size_t FEW_GAPS = 2; // more make a table, however deep they are
        constexpr int DEEP = 3;        // heights of a line from the peaks to the valleys
        constexpr int EVEN = 90;       // hundredths of the peaks that the text has everywhere
        ColumnGaps found;
        if (first_ >= end_)
            return found;
        find_extremes();
        const int valley = mean_of(false, smooth_, NONE, FEW), peak = mean_of(true, smooth_, FEW, NONE);
        settle_extremes();
        const int valleyMean = mean_of(false, level_, MANY, FEW), peakMean = mean_of(true, level_, FEW, SOME);
        std::vector<Extreme *> valleys = valleys_below((valleyMean + mean_) / 2);

        found.table = valleys.size() > FEW_GAPS || (!valleys.empty() && peak - valley > DEEP * b_.lineHeight);
        if (found.table && !b_.acrossRows && !are_narrow(valleys))
            found.textColumns = text_columns(valleys, valleyMean == 0 && 100 * mean_ >= EVEN * peakMean);
        if (!found.textColumns.empty())
            found.table = false;

        std::erase_if(valleys, [this](const Extreme *e) { return is_within_text(*e); });
        for (const Extreme *e : valleys)
            found.gaps.push_back({e->left, e->right});
        if (found.table && (b_.flags & FIXED_PITCH))
            found.table = fill_rows(valleys) ||
                          std::any_of(valleys.begin(), valleys.end(), [this](const Extreme *e) { return is_wide(*e); });
        if (found.table && valleys.size() < 2)
            found.table = !valleys.empty() && single_gap_makes_table(found.gaps[0]);
        if (found.table)
            add_sparse_columns(found.gaps);
        return found;
    }

private:
    // What a mean leaves out at one of its ends.
    struct Outliers {
        int percent, least;
    };
    static constexpr Outliers NONE = {0, 0}, FEW = {10, 1}, SOME = {20, 1}, MANY = {40, 1};

    struct Extreme {
        bool peak;
        int bin;
        int left = 0, right = 0;    // the gap of a valley, in page pixels
        int width = 1;              // bins of a valley
        bool behindNumbers = false; // to which leaders lead: a new column begins
    };

    int level(const Extreme &e) const { return level_[size_t(e.bin)]; }

    // The mean height of the text over each bin.
    void measure()
    {
        struct Edge {
            int x, height;
        };
        std::vector<Edge> edges;
        for (const RECT &word : words_) {
            edges.push_back({std::max(word.left, 0), Height(word)});
            edges.push_back({std::max(word.right, 0), -Height(word)});
        }
        std::stable_sort(edges.begin(), edges.end(), [](const Edge &x, const Edge &y) { return x.x < y.x; });
        const size_t bins = edges.empty() ? 0 : size_t(edges.back().x / bin_ + 2);
        std::vector<int64_t> sums(bins), widths(bins);
        int64_t height = 0;
        for (size_t i = 0; i + 1 < edges.size(); ++i) {
            height += edges[i].height;
            for (int x = edges[i].x; x < edges[i + 1].x;) {
                const int bin = x / bin_, end = std::min(edges[i + 1].x, (bin + 1) * bin_);
                sums[size_t(bin)] += height * (end - x);
                widths[size_t(bin)] += end - x;
                x = end;
            }
        }
        for (size_t i = 0; i < bins; ++i)
            level_.push_back(int(Quotient(sums[i], widths[i])));
        end_ = int(bins);
        while (first_ < end_ && !level_[size_t(first_)])
            ++first_;
        while (end_ > first_ && !level_[size_t(end_) - 1])
            --end_;
    }

    void smooth()
    {
        smooth_ = level_;
        for (const int reach : {2, 1}) {
            const std::vector<int> before = smooth_;
            for (int i = first_; i < end_; ++i) {
                const int first = std::max(first_, i - reach), end = std::min(end_, i + reach + 1);
                int64_t sum = 0;
                for (int k = first; k < end; ++k)
                    sum += reach == 1 && k < i ? smooth_[size_t(k)] : before[size_t(k)]; // the second pass trails
                smooth_[size_t(i)] = int(sum / (end - first));
            }
        }
    }

    void find_extremes()
    {
        bool rising = true;
        for (int i = first_; i < end_; ++i) {
            const int next = i + 1 < end_ ? smooth_[size_t(i) + 1] : 0;
            if (rising ? smooth_[size_t(i)] > next : smooth_[size_t(i)] < next) {
                extremes_.push_back({rising, i});
                rising = !rising;
            }
        }
    }

    // Rivers between words, the white around a decimal point of a typewriter, and low lines.
    bool is_within_text(const Extreme &valley) const
    {
        constexpr int SPECK = 4; // a quarter of a line's height: as low as nothing
        const int typedLetter = c_.xres / 12;
        return (valley.width == 1 && SPECK * level(valley) > b_.lineHeight) ||
               (b_.flags & FIXED_PITCH && valley.right - valley.left < typedLetter) ||
               is_low_line(c_, b_, {valley.left, valley.right});
    }

    int mean_of(bool peaks, const std::vector<int> &levels, Outliers low, Outliers high) const
    {
        CMean mean;
        for (const Extreme &e : extremes_)
            if (e.peak == peaks)
                mean.Add(levels[size_t(e.bin)]);
        return mean.Get(low.percent, low.least, high.percent, high.least);
    }

    // Leaves pronounced peaks and deep valleys, in turns.
    void settle_extremes()
    {
        for (Extreme &e : extremes_)
            move_to_end(e);
        std::stable_sort(extremes_.begin(), extremes_.end(),
                         [](const Extreme &a, const Extreme &b) { return a.bin < b.bin; });
        alternate();
        for (Extreme &e : extremes_)
            e.width = width_of(e);
        CMean all;
        for (int i = first_; i < end_; ++i)
            all.Add(level_[size_t(i)]);
        mean_ = all.Get(SOME.percent, SOME.least);
        keep_deep_valleys();
    }

    // From left to right, those between text and the numbers that leaders lead to left out.
    std::vector<Extreme *> valleys_below(int limit)
    {
        std::vector<Extreme *> valleys;
        int end = b_.rect.right;
        for (auto e = extremes_.rbegin(); e != extremes_.rend(); ++e) {
            if (e->peak || level(*e) > limit)
                continue;
            if (!is_led(c_, b_, {e->left, e->right}, std::min(end, e->right + reach_of_leaders(c_))))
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
        struct Walk {
            int end, ground;
        };
        const auto walk = [&](int step) {
            Walk w = {e.bin, e.bin};
            for (int next = e.bin + step; next >= first_ && next < end_; next += step) {
                const int change = level_[size_t(next)] - level_[size_t(w.end)];
                if (e.peak ? change < 0 : change > 0)
                    break;
                w.end = next;
                if (change)
                    w.ground = next;
            }
            return w;
        };
        const Walk left = walk(-1), right = walk(1);
        const int onLeft = level_[size_t(left.end)], onRight = level_[size_t(right.end)];
        const bool toRight = e.peak ? onRight >= onLeft : onRight <= onLeft;
        const int first = toRight && onLeft != onRight ? right.ground : left.end;
        const int last = toRight ? right.end : left.ground;
        e.bin = toRight ? right.end : left.end;
        e.left = first * bin_;
        e.right = (last + 1) * bin_ - 1;
    }

    // Peaks and valleys take turns, from a peak on; of several in a row the most pronounced stays.
    void alternate()
    {
        std::vector<Extreme> kept;
        for (const Extreme &e : extremes_) {
            if (kept.empty() ? e.peak : kept.back().peak != e.peak)
                kept.push_back(e);
            else if (kept.empty())
                continue;
            else if (e.peak ? level(e) >= level(kept.back()) : level(e) < level(kept.back()))
                kept.back() = e;
        }
        extremes_ = std::move(kept);
    }

    int width_of(const Extreme &valley) const
    {
        const int flat = bin_ / 2; // pixels that the level may rise from bin to bin
        int width = 1;
        for (const int step : {-1, 1})
            for (int i = valley.bin + step, last = level(valley); i >= first_ && i < end_; i += step, ++width) {
                const bool extreme =
                    std::any_of(extremes_.begin(), extremes_.end(), [i](const Extreme &e) { return e.bin == i; });
                if (extreme || level_[size_t(i)] > last + flat)
                    break;
                last = level_[size_t(i)];
            }
        return width;
    }

    // A valley needs a few lines of text on both sides that do not stand in it.
    void keep_deep_valleys()
    {
        constexpr int LINES = 4;  // that the text beside it is higher than the valley, in a block that has as many
        constexpr int SLACK = 17; // pixels less will do
        constexpr int STEEP = 2;  // times the height of the text in the valley
        constexpr int WIDTH = 4;  // pixels that the text may be lower for each bin of a wide valley
        const int depth = b_.lineHeight * std::min(b_.lineCount, LINES) - SLACK;
        std::vector<Extreme> kept;
        for (size_t i = 0; i < extremes_.size(); ++i) {
            if (kept.empty()) {
                kept.push_back(extremes_[i]);
                continue;
            }
            if (i + 1 >= extremes_.size())
                break;
            const Extreme &valley = extremes_[i], &next = extremes_[++i];
            const int before = level(kept.back()), behind = level(next), bottom = level(valley);
            const int rise = std::min(before, behind) - bottom;
            if (rise > depth && rise > STEEP * bottom && mean_ - WIDTH * valley.width <= std::max(before, behind)) {
                kept.push_back(valley);
                kept.push_back(next);
            } else if (behind >= before) {
                kept.back() = next;
            }
        }
        extremes_ = std::move(kept);
    }

    // Where to cut text in columns. Its lines do not stand on common rows, as those of a table do; full columns of the
    // same width, each wide enough for prose, are text all the same.
    std::vector<int> text_columns(const std::vector<Extreme *> &valleys, bool full) const
    {
        constexpr int MOST_COMMON = 80;                          // of a hundred lines that stand on rows
        constexpr size_t MOST_GAPS = 3;                          // between regular columns
        const int highest = std::max(mean_ / 10, b_.lineHeight); // text in a gap
        std::vector<int> cuts;
        int last = 0; // rows in common across the last cut
        for (const Extreme *e : valleys) {
            const int middle = (e->left + e->right) / 2, common = e->behindNumbers ? 0 : common_rows(middle);
            if (level(*e) > highest || common > MOST_COMMON || middle - first_ * bin_ < c_.xres ||
                end_ * bin_ - middle < c_.xres || crossed_by_rules(middle))
                continue;
            if (cuts.empty() || middle - cuts.back() >= c_.xres)
                cuts.push_back(middle);
            else if (common < last) // between them are the numbers of one column
                cuts.back() = middle;
            else
                continue;
            last = common;
        }
        return cuts.empty() && full && valleys.size() <= MOST_GAPS ? regular_columns(valleys) : cuts;
    }

    // What the words that belong there make, from top to bottom.
    template <class Belongs>
    std::vector<RECT> lines_of(Belongs belongs) const
    {
        std::vector<RECT> lines;
        for (const RECT &word : words_)
            if (!belongs(word))
                continue;
            else if (!lines.empty() && (word.top + word.bottom) / 2 < lines.back().bottom)
                lines.back() = Bounds(lines.back(), word);
            else
                lines.push_back(word);
        return lines;
    }

    // Head and foot of a table are drawn over all its columns.
    bool crossed_by_rules(int x) const
    {
        const int least = c_.xres / 2; // on either side
        return std::count_if(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
                   return rule.y > b_.rect.top && rule.y < b_.rect.bottom && x - rule.x > least &&
                          rule.x + rule.length - x > least;
               }) > 1;
    }

    // How many lines in a hundred, on the side with fewer lines, have their like beside them.
    int common_rows(int x) const
    {
        constexpr size_t FEWEST_LINES = 4; // fewer may be a table
        const std::vector<RECT> sides[] = {lines_of([=](const RECT &word) { return word.left < x; }),
                                           lines_of([=](const RECT &word) { return word.left >= x; })};
        return std::min(sides[0].size(), sides[1].size()) < FEWEST_LINES ? 100 : LevelLines(sides[0], sides[1]);
    }

    std::vector<int> regular_columns(const std::vector<Extreme *> &valleys) const
    {
        constexpr int NARROWEST = 90, WIDEST = 110; // hundredths of their mean
        const int widestGap = c_.xres / 3;
        const int mean = (end_ - first_) * bin_ / int(valleys.size() + 1);
        int start = first_ * bin_;
        const auto regular = [&](int end) {
            const int width = end - std::exchange(start, end);
            return 100 * width >= NARROWEST * mean && 100 * width <= WIDEST * mean;
        };
        std::vector<int> middles;
        for (const Extreme *e : valleys) {
            middles.push_back((e->left + e->right) / 2);
            if (e->right - e->left > widestGap || !regular(middles.back()))
                return {};
        }
        return 100 * mean >= PROSE * c_.xres && regular(end_ * bin_) ? middles : std::vector<int>();
    }

    // Figures are as wide as each other, too. Most rows of a table have words in all its columns.
    bool fill_rows(const std::vector<Extreme *> &gaps) const
    {
        constexpr size_t FEWEST_ROWS = 5, FEWEST_GAPS = 2;
        constexpr size_t MOST = 75; // of a hundred rows
        const std::vector<Words> rows = RowsOf(words_);
        const auto full = std::count_if(rows.begin(), rows.end(), [&](const Words &row) {
            std::set<std::ptrdiff_t> columns;
            for (const RECT &word : row)
                columns.insert(
                    std::count_if(gaps.begin(), gaps.end(), [&](const Extreme *gap) { return gap->left < word.left; }));
            return columns.size() > gaps.size();
        });
        return rows.size() >= FEWEST_ROWS && gaps.size() >= FEWEST_GAPS && 100 * size_t(full) > MOST * rows.size();
    }

    // Most columns have only room for a word or a number.
    bool are_narrow(const std::vector<Extreme *> &gaps) const
    {
        int narrow = 0, left = first_ * bin_;
        for (const Extreme *gap : gaps) {
            narrow += 2 * (gap->left - left) < c_.xres;
            left = gap->right;
        }
        narrow += 2 * (end_ * bin_ - left) < c_.xres;
        return 2 * narrow > int(gaps.size()) + 1 && fill_rows(gaps);
    }

    // Typewritten text has rivers of white; the gaps of a table are wider, and so are their slopes.
    bool is_wide(const Extreme &valley) const
    {
        const int wide = c_.xres / 5, wideWithSlopes = c_.xres / 3;
        if (valley.right - valley.left > wide)
            return true;
        const int limit = (level(valley) + mean_) / 2, far = wideWithSlopes / bin_;
        int left = valley.bin, right = valley.bin;
        while (left > first_ && valley.bin - left < far && level_[size_t(left)] <= limit)
            --left;
        while (right + 1 < end_ && right - valley.bin < far && level_[size_t(right)] <= limit)
            ++right;
        return (right - left) * bin_ > wideWithSlopes;
    }

    // A narrow first column before text that is much wider is a list.
    bool single_gap_makes_table(const ColumnGap &gap) const
    {
        constexpr int NARROW = 2;     // inches: no running text
        constexpr int MUCH_WIDER = 5; // times
        const int start = first_ * bin_, end = end_ * bin_;
        return end - start < NARROW * c_.xres || gap.left - start > c_.xres ||
               end - gap.right < MUCH_WIDER * (gap.left - start) || has_labels_of_lines(gap);
    }

    // "Monday" above "20 July", and beside both what happens then: the lines of a text would mix the two.
    bool has_labels_of_lines(const ColumnGap &gap) const
    {
        constexpr int FEWEST = 3;    // labels
        constexpr size_t LINES = 3;  // of a label, at most: numbers of contents stand below each other
        constexpr int FARTHER = 130; // hundredths of a short step from line to line
        constexpr int NARROWEST = 2; // heights of a line: numbers and bullets stand before single lines
        constexpr int MOST = 80;     // lines of labels for a hundred of the texts: more are rows of single lines
        Words before, behind;
        for (const RECT &word : words_)
            (word.right <= gap.left + bin_ ? before : behind).push_back(word);
        const PageRows labels(std::move(before), b_.lineHeight), texts(std::move(behind), b_.lineHeight);
        std::vector<int> steps;
        for (size_t t = 1; t < texts.count(); ++t)
            steps.push_back(texts.step(t));
        const int step = steps.empty() ? 0 : value_at(steps, steps.size() / 4); // many rows may have a single line
        int count = 0, several = 0;
        for (size_t l = 0, end = 0; l < labels.count(); l = end, ++count) {
            for (end = l + 1; end < labels.count() && 100 * labels.step(end) < FARTHER * step;)
                ++end;
            if (end - l > LINES)
                return false;
            several += end > l + 1;
        }
        return count >= FEWEST && 2 * several > count && 100 * labels.count() <= MOST * texts.count() &&
               gap.left - first_ * bin_ > NARROWEST * b_.lineHeight;
    }

    // A column of a table may have words in few rows, as the credits of an account: too little for a peak. Wide gaps that
    // no row crosses part it from its neighbours all the same.
    void add_sparse_columns(std::vector<ColumnGap> &gaps) const
    {
        const int narrowest = c_.xres / 5;
        const std::vector<ColumnGap> known = gaps;
        for (int i = first_, start = i; i < end_; start = ++i) {
            while (i < end_ && !level_[size_t(i)])
                ++i;
            const ColumnGap gap = {start * bin_, i * bin_ - 1};
            const auto meets = [&](const ColumnGap &k) { return k.left <= gap.right && k.right >= gap.left; };
            if (gap.right - gap.left < narrowest || std::any_of(known.begin(), known.end(), meets) ||
                is_led(c_, b_, gap, gap.right + reach_of_leaders(c_)))
                continue;
            const auto behind =
                std::find_if(gaps.begin(), gaps.end(), [&](const ColumnGap &g) { return g.left > gap.left; });
            const int from = behind == gaps.begin() ? first_ * bin_ : (behind - 1)->right,
                      to = behind == gaps.end() ? end_ * bin_ : behind->left;
            if (words_between(from, gap.left) > 1 && words_between(gap.right, to) > 1)
                gaps.insert(behind, gap);
        }
    }

    int words_between(int left, int right) const
    {
        return int(std::count_if(words_.begin(), words_.end(),
                                 [=](const RECT &word) { return word.left >= left && word.left < right; }));
    }

    const Context &c_;
    const Block &b_;
    const std::vector<RECT> &words_; // by their tops
    const int bin_;                  // pixels
    int first_ = 0, end_ = 0;        // bins with text
    std::vector<int> level_, smooth_;
    std::vector<Extreme> extremes_;
    int mean_ = 0;
};

} // namespace

// A ruling line is a single piece of ink.
bool HasLeader(const Context &c, const RECT &space)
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

ColumnGaps FindColumnGaps(const Context &c, const Block &b, const std::vector<RECT> &words)
{
    if (const KnownArea *known = KnownTable(c, b.rect); known && !known->gaps.empty()) {
        ColumnGaps columns = {.gaps = {}, .table = true, .textColumns = {}};
        for (const Span &gap : known->gaps)
            columns.gaps.push_back({gap.left, gap.right});
        return columns;
    }
    ColumnGaps found = Coverage(c, b, words).gaps();
    if (found.table) {
        std::vector<ColumnGap> gaps = GapsBelowHead(c, b, words);
        if (gaps.size() >= found.gaps.size() && std::none_of(gaps.begin(), gaps.end(), [&](const ColumnGap &gap) {
                return is_led(c, b, gap, gap.right + reach_of_leaders(c));
            }))
            found.gaps = std::move(gaps);
        AddGapsBetweenFigures(b, words, found.gaps);
    }
    std::erase_if(found.gaps, [&](const ColumnGap &gap) { return holds_dash(c, b, gap); });
    found.table &= !found.gaps.empty();
    return found;
}

} // namespace decomp
