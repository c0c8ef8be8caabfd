// Alleys: white that runs down between two columns of prose.
//
// Gaps between neighbouring words that lie below each other and share a strip of white make one, when many lines of prose
// end on its left and begin on its right.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FEWEST_LINES = 6; // beside the white: the cells of a small table stand apart as well
constexpr int MANY_LINES = 12;  // spaces do not fall below each other on so many
constexpr int WHITE_BELOW = 3;  // heights of a letter, from one line of a column to the next
constexpr int LEAST_COLUMN = 3; // a third of an inch; what is narrower on one side of an alley is no column

class Search {
public:
    Search(const Context &context, const PageGaps &gaps)
        : c_(context), words_(c_.words), gaps_(gaps), ends_(size_t(words_.count())), taken_(gaps_.count())
    {
        find_line_ends();
    }

    std::vector<Alley> alleys()
    {
        constexpr int BETWEEN_LISTS = 150; // hundredths of a letter's height, at least
        constexpr int BETWEEN_ROWS = 2;    // inches at most
        std::vector<GapRun> runs =
            gaps_.runs(taken_, {gaps_.least(), WHITE_BELOW * words_.height()}, [&](const GapRun &run) {
                return long_enough(run) && close_together(run) && (between_prose(run) || between_leaders(run));
            });
        for (GapRun &run : gaps_.runs(taken_, {BETWEEN_LISTS * words_.height() / 100, BETWEEN_ROWS * c_.yres},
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
        constexpr int STEP = 25;        // hundredths of a letter's height
        constexpr int WITHOUT_TEXT = 3; // heights of a letter, on one side or on both
        constexpr int AFTER_LINE = 2;   // heights of a letter from the last line that ends at the white
        const int step = std::max(1, STEP * words_.height() / 100), mostWithoutText = WITHOUT_TEXT * words_.height();
        RECT all = strip;
        for (const bool up : {true, false}) {
            bool before = false, behind = false; // text since the last end
            int white = 0;                       // since the last line before it that reaches it
            for (RECT r = all; (up ? all.top - r.top : r.bottom - all.bottom) < mostWithoutText;) {
                const RECT next =
                    up ? RECT{r.left, r.top - step, r.right, r.top} : RECT{r.left, r.bottom, r.right, r.bottom + step};
                const Beside beside = beside_of(next);
                const int width = beside.right - beside.left;
                const bool isSpace = width < words_.height() && 2 * width < Width(strip); // of a headline
                if (width < gaps_.least() || isSpace || next.top < c_.area.top || next.bottom > c_.area.bottom)
                    break;
                r = {beside.left, std::min(r.top, next.top), beside.right, std::max(r.bottom, next.bottom)};
                white = beside.textBefore ? 0 : white + step;
                before |= white < AFTER_LINE * words_.height() && beside.shortLineBefore;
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
        constexpr int HEADING = 250; // hundredths of a letter's height, with its white
        for (size_t i = 0; i < alleys.size(); ++i) {
            RECT &a = alleys[i].rect;
            const auto below = std::find_if(alleys.begin(), alleys.end(), [&](const Alley &b) {
                return b.rect.top > a.top && 100 * (b.rect.top - a.bottom) < HEADING * words_.height() &&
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
        for (const GapRun &run :
             gaps_.runs(taken, {gaps_.least(), WHITE_BELOW * words_.height()},
                        [&](const GapRun &run) { return std::ssize(run.gaps) >= MANY_LINES && close_together(run); }))
            for (const size_t g : run.gaps)
                ends_[size_t(gaps_[g].before)] = true;
    }

    // Beside few lines, a narrow strip may be spaces that happen to lie below each other.
    bool long_enough(const GapRun &run) const
    {
        constexpr int WIDE = 8; // an eighth of an inch
        const int lines = int(run.gaps.size());
        return lines >= MANY_LINES || (lines >= FEWEST_LINES && Width(run.strip) >= c_.xres / WIDE);
    }

    // Rows of a table have more room between them than lines of prose.
    bool close_together(const GapRun &run) const
    {
        constexpr int LARGEST_PITCH = 220; // hundredths of a letter's height
        return 100 * pitch_of(run) <= LARGEST_PITCH * words_.height();
    }

    int pitch_of(const GapRun &run) const
    {
        std::vector<int> steps;
        for (size_t i = 1; i < run.gaps.size(); ++i)
            steps.push_back(gaps_[run.gaps[i]].white.top - gaps_[run.gaps[i - 1]].white.top);
        return median(steps);
    }

    bool between_prose(const GapRun &run) const
    {
        constexpr int SAME_EDGE = 75; // hundredths of a letter's height
        constexpr int RAGGED = 20;    // hundredths of a usual line: what is white at its end
        constexpr int INDENT = 2;     // heights of a letter
        std::vector<int> sizeBefore, sizeBehind, startsBefore, startsBehind;
        std::vector<RECT> before, behind, beyond[2]; // lines, and what stands on their other side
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
        const RECT &strip = run.strip;
        return of_one_size(median(sizeBefore), median(sizeBehind)) && // no quotation
               !are_fields(beyond[0], run) && !are_fields(beyond[1], run) &&
               !are_column(std::move(startsBefore), run) && !are_column(std::move(startsBehind), run) &&
               BeginTogether(before, SAME_EDGE * words_.height() / 100) &&
               is_prose(before,
                        [&](const RECT &r, int usual) { return strip.left - r.right < RAGGED * usual / 100; }) &&
               is_prose(behind, [&](const RECT &r, int) { return r.left - strip.right < INDENT * words_.height(); }) &&
               Width(strip) < std::min(Width(HullOf(before)), Width(HullOf(behind))) &&
               !AreFigures(c_, Column(before)) && !AreFigures(c_, Column(behind));
    }

    static bool of_one_size(int height, int other)
    {
        constexpr int SMALLER = 75; // hundredths of the larger print
        return 100 * std::min(height, other) >= SMALLER * std::max(height, other);
    }

    // What dots lead to ends its line: an index, contents or prices in columns, however narrow the gutter is.
    bool between_leaders(const GapRun &run) const
    {
        ptrdiff_t notBefore = 0, notBehind = 0;
        for (const size_t g : run.gaps) {
            const PageWords::Line left = words_.line_before(gaps_[g].before, ends_);
            const PageWords::Line right = words_.line_behind(gaps_[g].behind, ends_);
            notBefore += left.beyond < 0 || !are_led(words_[left.beyond].rect, left.rect);
            notBehind += right.beyond < 0 || !are_led(right.rect, words_[right.beyond].rect);
            if (2 * std::max(notBefore, notBehind) > std::ssize(run.gaps))
                return false;
        }
        return true;
    }

    bool are_led(const RECT &left, const RECT &right) const
    {
        constexpr int LEADER = 10; // hundredths of the white; a dot is a fifth as wide as the room that it takes
        const RECT white = GapBetween(left, right);
        return 100 * DotsIn(c_, white) > LEADER * Width(white);
    }

    // With another word, not with a number, a bullet or upright print.
    bool goes_on(int word) const
    {
        constexpr int NARROW = 2; // heights of a letter
        if (word < 0 || words_[word].behind < 0 || ends_[size_t(word)])
            return false;
        const RECT &r = words_[word].rect, &next = words_[words_[word].behind].rect;
        return std::min(Width(r), Width(next)) > NARROW * words_.height() && next.left - r.right <= words_.wide();
    }

    // Inside the lines of a text, words do not begin below each other. Those of a table's narrow columns do.
    bool are_column(std::vector<int> starts, const GapRun &run) const
    {
        constexpr int SAME_EDGE = 25; // hundredths of a letter's height
        std::sort(starts.begin(), starts.end());
        size_t most = 0;
        for (size_t first = 0, i = 0; i < starts.size(); ++i) {
            while (starts[i] - starts[first] > SAME_EDGE * words_.height() / 100)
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
        constexpr int WIDEST_NUMBER = 4; // heights of a letter
        const int near = words_.height() / 2, narrow = WIDEST_NUMBER * words_.height();
        int twins = 0, others = 0;
        std::vector<RECT> titles[2];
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
            titles[0].push_back(numbersFirst ? a : first);
            titles[1].push_back(numbersFirst ? fourth : b);
        }
        return twins >= FEWEST_ROWS && !others && !AreFigures(c_, Column(titles[0])) &&
               !AreFigures(c_, Column(titles[1]));
    }

    // Short texts in front of the lines or behind them, as a table has them; in a row of several lines only one.
    bool are_fields(const std::vector<RECT> &texts, const GapRun &run) const
    {
        constexpr int SHORT = 75;              // hundredths of an inch
        constexpr int ON_MOST = 70, SOME = 25; // of a hundred lines
        constexpr int WORD = 250;              // hundredths of a letter's height; a bullet is narrower
        std::vector<int> widths;
        for (const RECT &text : texts)
            widths.push_back(Width(text));
        const int usual = median(widths), lines = int(run.gaps.size()), count = int(texts.size());
        return 100 * usual < SHORT * c_.xres &&
               (100 * count > ON_MOST * lines || (100 * count > SOME * lines && 100 * usual > WORD * words_.height()));
    }

    // Most lines are full, and most of them reach the alley.
    template <class Reaches>
    bool is_prose(const std::vector<RECT> &lines, Reaches reaches) const
    {
        constexpr int NARROWEST = 8; // heights of a letter
        const int usual = WidthOfUsualLine(lines);
        const auto near = std::count_if(lines.begin(), lines.end(), [&](const RECT &r) { return reaches(r, usual); });
        return usual >= std::max(NARROWEST * words_.height(), PROSE / 2 * c_.xres / 100) &&
               2 * CountFullLines(lines, usual) >= std::ssize(lines) && 2 * near >= std::ssize(lines);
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
        constexpr int BETWEEN_PARAGRAPHS = 2; // lines
        constexpr int HEADING = 125;          // hundredths of a letter's height
        const RECT both = Bounds(column, other);
        const int slack = words_.height() / 2, most = BETWEEN_PARAGRAPHS * pitch_of(run);
        const int end = run.strip.bottom;
        RECT line{};    // the last one
        int bottom = 0; // of those before it
        bool whole = true;
        words_.each_between(end - most, c_.area.bottom, [&](const PageWord &word) {
            const RECT &w = word.rect;
            const bool inColumn = w.left > column.left - slack && w.right < column.right + slack &&
                                  100 * Height(w) < HEADING * words_.height();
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
        const int whiteTo = strip.bottom;
        strip.bottom = std::max(end_of(before, behind, run), end_of(behind, before, run));
        words_.each_between(whiteTo, strip.bottom, [&](const PageWord &word) {
            if (word.rect.top >= whiteTo && OverlapAcross(word.rect, strip))
                strip.bottom = std::min(strip.bottom, word.rect.top);
            return true;
        });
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
        constexpr int SHORT_LINE = 4; // times as far from the strip as others
        Beside found = {strip.left, strip.right};
        const int reach = c_.xres / 2; // half an inch
        words_.each_between(strip.top, strip.bottom, [&](const PageWord &word) {
            const RECT &w = word.rect;
            found.textBefore |= w.right <= found.left && found.left - w.right < reach;
            found.shortLineBefore |= w.right <= found.left && found.left - w.right < SHORT_LINE * reach;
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
    const PageGaps gaps_;
    std::vector<bool> ends_;  // by word
    std::vector<bool> taken_; // by gap
};

// Beside a box or a quotation on a gutter there is white, too, as high as the gutter is interrupted.
bool stands_beside_insert(const Context &c, const std::vector<Alley> &gutters, const RECT &white)
{
    const auto interrupts = [&](const RECT &above, const RECT &below) {
        const RECT gutter = Intersect({above.left, white.top, above.right, white.bottom},
                                      {below.left, white.top, below.right, white.bottom});
        return !Empty(gutter) && !OverlapAcross(above, white) && above.top < white.top && below.bottom > white.bottom &&
               white.top - above.bottom < c.yres && below.top - white.bottom < c.yres &&
               2 * (below.top - above.bottom) > Height(white) && c.words.any_in(gutter);
    };
    for (const Alley &above : gutters)
        for (const Alley &below : gutters)
            if (above.rect.bottom < below.rect.top && interrupts(above.rect, below.rect))
                return true;
    return false;
}

} // namespace

std::vector<Alley> AlleysOfProse(const Context &c)
{
    std::vector<Alley> alleys = Search(c, c.gaps).alleys();
    std::vector<Alley> more = Search(c, PageGaps::OfUnevenLines(c)).alleys();
    std::sort(more.begin(), more.end(), [](const Alley &a, const Alley &b) { return Height(a.rect) > Height(b.rect); });
    for (const Alley &alley : more)
        if (!stands_beside_insert(c, alleys, alley.rect))
            AddAlley(alleys, alley);
    return alleys;
}

void FindAlleys(Context &c)
{
    for (const Alley &alley : AlleysOfProse(c))
        for (const RECT &part : WithoutTablesAcross(c, alley.rect))
            c.alleys.push_back({part, alley.wordHeight, alley.sideBar});
}

RECT WithWhiteAboveAndBelow(const Context &c, const RECT &strip) { return Search(c, c.gaps).extended(strip); }

void FindSidesOfPanels(Context &c)
{
    constexpr int TALL = 2;                // inches
    constexpr int WIDTH = 30, LETTER = 10; // a thirtieth of an inch, a tenth
    const int width = c.xres / WIDTH;
    for (const RECT &panel : TurnedAreas(c)) {
        if (Height(panel) < TALL * c.yres)
            continue;
        for (const int x : {panel.left - width, panel.right})
            if (x > c.xres / LEAST_COLUMN && x < c.pageWidth - c.xres / LEAST_COLUMN)
                AddAlley(c.alleys, {{x, panel.top, x + width, panel.bottom}, c.yres / LETTER, true});
    }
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
    constexpr int LONG = 5;    // heights of a letter
    constexpr int WHOLE = 90;  // hundredths of the rectangle's height
    constexpr int IN_LINE = 3; // a third of it, with the other alleys in line
    if (std::ranges::any_of(AreasOf(c, INSERTS), [&](const RECT &q) { return Contains(q, r); }))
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
        const bool isShort = common <= LONG * alley.wordHeight && 100 * common < WHOLE * Height(r);
        if ((!alley.sparse && (isShort || IN_LINE * in_line(a) < Height(r))) || common <= most ||
            a.left - r.left < c.xres / LEAST_COLUMN || r.right - a.right < c.xres / LEAST_COLUMN)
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
