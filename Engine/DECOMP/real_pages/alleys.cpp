// Gaps between neighbouring words that lie below each other and share a strip of white make an alley, when many lines of
// prose end on its left and begin on its right.
#include "DECOMP/real_pages/alleys.h"

#include "DECOMP/blocks/segmentation.h"
#include "DECOMP/real_pages/running_text.h"
#include "DECOMP/real_pages/text_columns.h"
#include "DECOMP/turned_boxes.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FEWEST_LINES = 6; // beside the white: the cells of a small table stand apart as well

class Search {
public:
    explicit Search(const Context &context)
        : c_(context), words_(c_.words), gaps_(c_.gaps), ends_(size_t(words_.count())), taken_(gaps_.count())
    {
        find_line_ends();
    }

    std::vector<Alley> alleys()
    {
        std::vector<GapRun> runs = gaps_.runs(taken_, {gaps_.least(), 3 * words_.height()}, [&](const GapRun &run) {
            return long_enough(run) && close_together(run) && (between_prose(run) || between_leaders(run));
        });
        for (GapRun &run : gaps_.runs(taken_, {3 * words_.height() / 2, 2 * c_.yres},
                                      [&](const GapRun &run) { return between_twins(run); }))
            runs.push_back(std::move(run));
        std::vector<Alley> found;
        for (const GapRun &run : runs)
            found.push_back({with_longer_column(extended(run.strip), run), words_.height()});
        join_interrupted(found);
        return found;
    }

    // The white goes on above and below, where lines of the two columns do not stand level.
    RECT extended(const RECT &strip) const
    {
        const int step = std::max(1, words_.height() / 4), mostWithoutText = 3 * words_.height();
        RECT all = strip;
        for (const bool up : {true, false}) {
            bool before = false, behind = false; // text since the last end
            int white = 0;                       // since the last line before it that reaches it
            for (RECT r = all; (up ? all.top - r.top : r.bottom - all.bottom) < mostWithoutText;) {
                const RECT next =
                    up ? RECT{r.left, r.top - step, r.right, r.top} : RECT{r.left, r.bottom, r.right, r.bottom + step};
                const Beside beside = beside_of(next);
                if (beside.right - beside.left < gaps_.least() || next.top < c_.area.top ||
                    next.bottom > c_.area.bottom)
                    break;
                r = {beside.left, std::min(r.top, next.top), beside.right, std::max(r.bottom, next.bottom)};
                white = beside.textBefore ? 0 : white + step;
                before |= white < 2 * words_.height() && beside.shortLineBefore;
                behind |= beside.textBehind;
                if (before && behind) {
                    all = r;
                    before = behind = false;
                }
            }
        }
        return all;
    }

private:
    // In a coarse scan the words of two columns may touch in a single line: there is no room for a heading.
    void join_interrupted(std::vector<Alley> &alleys) const
    {
        for (size_t i = 0; i < alleys.size(); ++i) {
            RECT &a = alleys[i].rect;
            const auto below = std::find_if(alleys.begin(), alleys.end(), [&](const Alley &b) {
                return b.rect.top > a.top && 2 * (b.rect.top - a.bottom) < 5 * words_.height() &&
                       std::min(a.right, b.rect.right) - std::max(a.left, b.rect.left) >= gaps_.least();
            });
            if (below == alleys.end())
                continue;
            a = {std::max(a.left, below->rect.left), a.top, std::min(a.right, below->rect.right),
                 std::max(a.bottom, below->rect.bottom)};
            alleys.erase(below);
            i = size_t(-1);
        }
    }

    // Where gaps lie below each other over many lines, the lines end, though the gutter may be as narrow as a space.
    void find_line_ends()
    {
        std::vector<bool> taken = taken_;
        for (const GapRun &run : gaps_.runs(taken, {gaps_.least(), 3 * words_.height()}, [&](const GapRun &run) {
                 return std::ssize(run.gaps) >= 2 * FEWEST_LINES && close_together(run);
             }))
            for (const size_t g : run.gaps)
                ends_[size_t(gaps_[g].before)] = true;
    }

    // Beside few lines, a narrow strip may be spaces that happen to lie below each other.
    bool long_enough(const GapRun &run) const
    {
        const int lines = int(run.gaps.size());
        return lines >= 2 * FEWEST_LINES || (lines >= FEWEST_LINES && Width(run.strip) >= c_.xres / 8);
    }

    // Rows of a table have more room between them than lines of prose.
    bool close_together(const GapRun &run) const { return 5 * pitch_of(run) <= 11 * words_.height(); }

    int pitch_of(const GapRun &run) const
    {
        std::vector<int> steps;
        for (size_t i = 1; i < run.gaps.size(); ++i)
            steps.push_back(gaps_[run.gaps[i]].white.top - gaps_[run.gaps[i - 1]].white.top);
        return median(steps);
    }

    bool between_prose(const GapRun &run) const
    {
        std::vector<RECT> before, behind, beyond[2]; // lines, and what stands on their other side
        std::vector<int> sizeBefore, sizeBehind, startsBefore, startsBehind;
        for (const size_t g : run.gaps) {
            const PageWords::Line left = words_.line_before(gaps_[g].before, ends_);
            const PageWords::Line right = words_.line_behind(gaps_[g].behind, ends_);
            before.push_back(left.rect);
            behind.push_back(right.rect);
            if (left.beyond >= 0)
                beyond[0].push_back(words_.line_before(left.beyond, ends_).rect);
            if (right.beyond >= 0)
                beyond[1].push_back(words_.line_behind(right.beyond, ends_).rect);
            sizeBefore.push_back(Height(words_[gaps_[g].before].rect));
            sizeBehind.push_back(Height(words_[gaps_[g].behind].rect));
            if (goes_on(words_[gaps_[g].before].before))
                startsBefore.push_back(words_[gaps_[g].before].rect.left);
            if (goes_on(gaps_[g].behind))
                startsBehind.push_back(words_[words_[gaps_[g].behind].behind].rect.left);
        }
        const int heightBefore = median(sizeBefore), heightBehind = median(sizeBehind);
        const RECT &strip = run.strip;
        return 3 * std::max(heightBefore, heightBehind) <= 4 * std::min(heightBefore, heightBehind) && // no quotation
               !are_fields(beyond[0], run) && !are_fields(beyond[1], run) &&
               !are_column(std::move(startsBefore), run) && !are_column(std::move(startsBehind), run) &&
               BeginTogether(before, 3 * words_.height() / 4) &&
               is_prose(before, [&](const RECT &r, int usual) { return strip.left - r.right < usual / 5; }) &&
               is_prose(behind, [&](const RECT &r, int) { return r.left - strip.right < 2 * words_.height(); });
    }

    // What dots lead to ends its line: an index, contents or prices in columns, however narrow the gutter is.
    bool between_leaders(const GapRun &run) const
    {
        int before = 0, behind = 0;
        for (const size_t g : run.gaps) {
            const PageWords::Line left = words_.line_before(gaps_[g].before, ends_);
            const PageWords::Line right = words_.line_behind(gaps_[g].behind, ends_);
            before += left.beyond >= 0 && are_led(words_[left.beyond].rect, left.rect);
            behind += right.beyond >= 0 && are_led(right.rect, words_[right.beyond].rect);
        }
        return 2 * std::min(before, behind) >= std::ssize(run.gaps);
    }

    bool are_led(const RECT &left, const RECT &right) const // a dot is a fifth as wide as the room that it takes
    {
        const RECT white = GapBetween(left, right);
        return 10 * DotsIn(c_, white) > Width(white);
    }

    // With another word, not with a number, a bullet or upright print.
    bool goes_on(int word) const
    {
        if (word < 0 || words_[word].behind < 0 || ends_[size_t(word)])
            return false;
        const RECT &r = words_[word].rect, &next = words_[words_[word].behind].rect;
        return std::min(Width(r), Width(next)) > 2 * words_.height() && next.left - r.right <= words_.wide();
    }

    // Inside the lines of a text, words do not begin below each other. Those of a table's narrow columns do.
    bool are_column(std::vector<int> starts, const GapRun &run) const
    {
        std::sort(starts.begin(), starts.end());
        size_t most = 0;
        for (size_t first = 0, i = 0; i < starts.size(); ++i) {
            while (starts[i] - starts[first] > words_.height() / 4)
                ++first;
            most = std::max(most, i - first + 1);
        }
        return 2 * most > run.gaps.size();
    }

    // Up to and with the one that ends with a word.
    int fields_before(int word) const
    {
        int count = 0;
        for (int w = word; w >= 0; w = words_.line_before(w, ends_).beyond)
            ++count;
        return count;
    }

    // Two lists side by side, such as contents: numbers and titles on the left, and the same at the same distances on the
    // right.
    bool between_twins(const GapRun &run) const
    {
        constexpr int FEWEST_ROWS = 4;
        const int near = words_.height() / 2, narrow = 4 * words_.height();
        int twins = 0, others = 0;
        for (const size_t g : run.gaps) {
            const PageWords::Line second = words_.line_before(gaps_[g].before, ends_);
            const PageWords::Line third = words_.line_behind(gaps_[g].behind, ends_);
            if (second.beyond < 0 || third.beyond < 0)
                continue;
            const RECT first = words_.line_before(second.beyond, ends_).rect;
            const RECT fourth = words_.line_behind(third.beyond, ends_).rect;
            const RECT &a = second.rect, &b = third.rect;
            const bool numbersFirst = std::max(Width(first), Width(b)) < narrow && Width(a) > narrow &&
                                      Near(a.left - first.left, fourth.left - b.left, near);
            const bool numbersLast = std::max(Width(a), Width(fourth)) < narrow && Width(b) > narrow &&
                                     Near(a.right - first.left, fourth.right - b.left, near);
            ++((numbersFirst || numbersLast) && fields_before(gaps_[g].before) % 2 == 0 ? twins : others);
        }
        return twins >= FEWEST_ROWS && !others;
    }

    // Short texts in front of the lines or behind them, as a table has them; in a row of several lines only one.
    bool are_fields(const std::vector<RECT> &texts, const GapRun &run) const
    {
        std::vector<int> widths;
        for (const RECT &text : texts)
            widths.push_back(Width(text));
        const int usual = median(widths), lines = int(run.gaps.size()), count = int(texts.size());
        return 4 * usual < 3 * c_.xres &&
               (10 * count > 7 * lines || (4 * count > lines && 2 * usual > 5 * words_.height()));
    }

    // Most lines are full, and most of them reach the alley.
    template <class Reaches>
    bool is_prose(const std::vector<RECT> &lines, Reaches reaches) const
    {
        std::vector<int> widths;
        for (const RECT &line : lines)
            widths.push_back(Width(line));
        std::sort(widths.begin(), widths.end());
        const int usual = widths[widths.size() * 3 / 4];
        const auto full = std::count_if(widths.begin(), widths.end(), [&](int w) { return IsFullLine(w, usual); });
        const auto near = std::count_if(lines.begin(), lines.end(), [&](const RECT &r) { return reaches(r, usual); });
        return usual >= std::max(8 * words_.height(), c_.xres * 3 / 4) && 2 * full >= std::ssize(lines) &&
               2 * near >= std::ssize(lines);
    }

    std::pair<RECT, RECT> columns_beside(const GapRun &run) const
    {
        RECT before{}, behind{};
        for (const size_t g : run.gaps) {
            before = Hull(before, words_.line_before(gaps_[g].before, ends_).rect);
            behind = Hull(behind, words_.line_behind(gaps_[g].behind, ends_).rect);
        }
        return {before, behind};
    }

    // Where a column ends that goes on alone below the alley, line by line.
    int end_of(const RECT &column, const RECT &other, const GapRun &run) const
    {
        const RECT both = Bounds(column, other);
        const int slack = words_.height() / 2, most = 2 * pitch_of(run); // white between paragraphs
        const int end = run.strip.bottom;
        RECT line{};    // the last one
        int bottom = 0; // of those before it
        bool whole = true;
        words_.each_between(end - most, c_.area.bottom, [&](const PageWord &word) {
            const RECT &w = word.rect;
            const bool inColumn = w.left > column.left - slack && w.right < column.right + slack &&
                                  4 * Height(w) < 5 * words_.height(); // no heading
            if (!OverlapAcross(w, both) || (!inColumn && w.top + w.bottom < 2 * end))
                return true;
            if (w.top + slack > line.bottom) {
                bottom = std::max(bottom, int(line.bottom));
                line = {};
            }
            whole = inColumn && (w.top < bottom + most || w.bottom < end);
            line = Hull(line, w);
            return whole;
        });
        return std::max(whole ? std::max(bottom, int(line.bottom)) : bottom, end);
    }

    RECT with_longer_column(RECT strip, GapRun run) const
    {
        const auto [before, behind] = columns_beside(run);
        run.strip = strip;
        strip.bottom = std::max(end_of(before, behind, run), end_of(behind, before, run));
        return strip;
    }

    // What is left white of a strip when words reach into it, and whether text stands close to it.
    struct Beside {
        int left, right;
        bool textBefore = false, textBehind = false;
        bool shortLineBefore = false; // as the last one of a paragraph is
    };

    Beside beside_of(const RECT &strip) const
    {
        Beside found = {strip.left, strip.right};
        const int reach = c_.xres / 2;
        words_.each_between(strip.top, strip.bottom, [&](const PageWord &word) {
            const RECT &w = word.rect;
            found.textBefore |= w.right <= found.left && found.left - w.right < reach;
            found.shortLineBefore |= w.right <= found.left && found.left - w.right < 4 * reach;
            found.textBehind |= w.left >= found.right && w.left - found.right < reach;
            if (w.left >= found.right || w.right <= found.left)
                return true;
            const bool before = w.right - found.left < found.right - w.left;
            (before ? found.left : found.right) = before ? w.right : w.left;
            (before ? found.textBefore : found.textBehind) = true;
            return found.right - found.left >= gaps_.least();
        });
        return found;
    }

    const Context &c_;
    const PageWords &words_;
    const PageGaps &gaps_;
    std::vector<bool> ends_;  // by word
    std::vector<bool> taken_; // by gap
};

} // namespace

std::vector<Alley> FindAlleys(const Context &c) { return Search(c).alleys(); }

RECT WithWhiteAboveAndBelow(const Context &c, const RECT &strip) { return Search(c).extended(strip); }

std::vector<Alley> SidesOfPanels(const Context &c)
{
    const int width = c.xres / 30;
    std::vector<Alley> sides;
    for (const RECT &panel : TurnedAreas(c)) {
        if (Height(panel) < 2 * c.yres)
            continue;
        for (const int x : {panel.left - width, panel.right})
            if (x > c.xres / 3 && x < c.pageWidth - c.xres / 3)
                sides.push_back({{x, panel.top, x + width, panel.bottom}, c.yres / 10, true});
    }
    return sides;
}

void AddAlley(std::vector<Alley> &alleys, const Alley &alley)
{
    const RECT &r = alley.rect;
    for (Alley &known : alleys)
        if (RECT &k = known.rect; Overlap(k, r)) {
            k = {std::max(k.left, r.left), std::min(k.top, r.top), std::min(k.right, r.right),
                 std::max(k.bottom, r.bottom)};
            return;
        }
    alleys.push_back(alley);
}

const Alley *AlleyAcross(const Context &c, const RECT &r)
{
    if (std::any_of(c.quotations.begin(), c.quotations.end(), [&](const RECT &q) { return Contains(q, r); }))
        return nullptr; // spaces of two large lines may lie below each other
    const Alley *longest = nullptr;
    int most = 0;
    const auto in_line = [&](const RECT &a) { // with what goes on behind a quotation
        int sum = 0;
        for (const Alley &alley : c.alleys)
            if (OverlapAcross(alley.rect, a))
                sum += std::max(0, Height(Intersect(alley.rect, r)));
        return sum;
    };
    for (const Alley &alley : c.alleys) {
        const RECT &a = alley.rect;
        const int common = std::min(r.bottom, a.bottom) - std::max(r.top, a.top);
        if ((common <= 5 * alley.wordHeight && 10 * common < 9 * Height(r)) || 3 * in_line(a) < Height(r) ||
            common <= most || a.left - r.left < c.xres / 3 || r.right - a.right < c.xres / 3)
            continue;
        longest = &alley;
        most = common;
    }
    return longest;
}

// Its edges may be smeared, as those of every text are.
void KeepAlleysWhite(const Context &c, ReducedBitmap &page)
{
    for (const Alley &alley : c.alleys) {
        const RECT r = ToReduced(c, alley.rect);
        const int middle = (r.left + r.right) / 2;
        ClearRect(page, {std::min(r.left + 1, middle), r.top, std::max(r.right - 1, middle + 1), r.bottom});
    }
}

} // namespace decomp
