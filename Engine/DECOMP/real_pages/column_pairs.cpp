// Gaps between neighbouring words that share a strip of white make a pair. Lines that stand alone on one side belong to it
// as far as they go on close by.
#include "DECOMP/real_pages/column_pairs.h"

#include "DECOMP/context.h"
#include "DECOMP/real_pages/read_across.h"
#include "DECOMP/turned_boxes.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

// Finds columns of words that stand side by side and settles whether they are read across as rows
// or down with an alley between. Whites between neighbouring words become gaps sorted from top to
// bottom, gaps are linked into chains, and the lines on both sides of a chain make a pair. Pairs
// are scored from the narrowest white to the widest, so that a label joined to its value can count
// as one column for wider pairs. Rows are settled before alleys, because the reach of an alley is
// measured against them. Questions about other columns are answered from the stored pairs where
// one fits.
class Search {
public:
    explicit Search(const Context &c) : words_(c.words), height_(std::max(words_.height(), 1))
    {
        for (int i = 0; i < words_.count(); ++i)
            if (const int n = words_[i].behind; n >= 0) {
                const RECT &a = words_[i].rect, &b = words_[n].rect;
                const int usual = std::max({Height(a), Height(b), height_}), white = b.left - a.right;
                // With words 20 high and a space of 6, a white of 17 is a gap, since it must
                // exceed 16 and 8.4. To be wide as well it must exceed 30 and words_.wide().
                // Narrow gaps can join a chain but never start one.
                if (5 * white > 4 * usual && 5 * white > 7 * words_.space())
                    gaps_.push_back({{a.right, std::min(a.top, b.top), b.left, std::max(a.bottom, b.bottom)},
                                     i,
                                     n,
                                     2 * white > 3 * usual && white > words_.wide()});
            }
        // The later steps count on this order: chain_from stops at the first gap too far down, and
        // with_head walks back up from the first gap of a chain.
        std::stable_sort(gaps_.begin(), gaps_.end(),
                         [](const Gap &a, const Gap &b) { return a.white.top < b.white.top; });
        ends_.assign(size_t(words_.count()), false);
        // These texts are taken while no word is marked in ends_, and they are not renewed when
        // chains are found. add_pair asks for the lines again for that reason.
        for (Gap &gap : gaps_) {
            gap.left = words_.line_before(gap.before, ends_).rect;
            gap.right = words_.line_behind(gap.behind, ends_).rect;
        }
    }

    std::vector<ColumnPair> pairs()
    {
        std::vector<Chain> chains;
        std::vector<bool> used(gaps_.size());
        for (size_t first = 0; first < gaps_.size(); ++first) {
            stop_point();
            if (used[first] || !gaps_[first].wide)
                continue;
            const Chain chain = with_head(chain_from(first, used), used);
            const auto wide = std::count_if(chain.gaps.begin(), chain.gaps.end(), [&](size_t g) { return gaps_[g].wide; });
            // At least half of the gaps must be wide: two of four will do, one of three will not.
            // A chain that fails marks nothing, so its gaps stay free for a later start.
            if (chain.gaps.size() < 2 || 2 * wide < std::ssize(chain.gaps))
                continue;
            for (const size_t g : chain.gaps)
                used[g] = ends_[size_t(gaps_[g].before)] = true;
            chains.push_back(chain);
        }
        // Pairs wait until all chains are known, because the lines asked for in add_pair depend on
        // ends_, which must hold the marks of the chains to the right and further down too.
        std::vector<ColumnPair> found;
        for (const Chain &chain : chains)
            add_pair(chain, found);
        return found;
    }

private:
    struct Gap {
        RECT white{};         // as high as both words together
        int before, behind;   // words
        bool wide;            // wider than any space
        RECT left{}, right{}; // the texts that they belong to
    };
    struct Chain { // gaps below each other, and the white that they share
        std::vector<size_t> gaps;
        RECT strip{};
    };

    // Takes gaps greedily from top to bottom. The strip narrows to what all of them share and
    // grows downwards, so a gap that is passed over costs nothing, while a break ends the chain
    // for good.
    Chain chain_from(size_t first, const std::vector<bool> &used) const
    {
        constexpr int MOST_LINES = 12; // that one column may go on alone
        Chain chain = {{first}, gaps_[first].white};
        // A reference, so the loop's limit moves down with each gap taken: at a height of 20 the
        // next one may start up to 480 below the current end of the strip.
        RECT &strip = chain.strip;
        for (size_t g = first + 1; g < gaps_.size() && gaps_[g].white.top < strip.bottom + 2 * MOST_LINES * height_;
             ++g) {
            const RECT &white = gaps_[g].white;
            const int left = std::max(strip.left, white.left), right = std::min(strip.right, white.right);
            // The shared white must keep four fifths of a height, 16 of 20. Whites that do not
            // meet give a negative width and are passed over here too.
            if (used[g] || 5 * (right - left) < 4 * height_)
                continue;
            // Words stand in the shared white. In a strip 100 wide, a gap sharing 71 shows that
            // the column of white is closed and ends the chain; one sharing 70 or less is only
            // passed over, as a lower gap may still fit.
            if (words_.any_in({left, gaps_[chain.gaps.back()].white.top, right, white.bottom})) {
                if (10 * (right - left) > 7 * Width(strip))
                    break;
                continue;
            }
            const Gap &last = gaps_[chain.gaps.back()];
            if (white.top - strip.bottom > height_ &&
                (!OverlapAcross(last.left, gaps_[g].left) || !OverlapAcross(last.right, gaps_[g].right)))
                break; // other columns, with the same white between them
            if (white.top - strip.bottom > 3 * height_ && !goes_on(chain, gaps_[g]) && !stands_evenly(chain, g))
                break;
            // The top can stay, since the first gap is the highest. The bottom needs the maximum,
            // because an earlier row with taller words may reach lower than this one.
            strip = {left, strip.top, right, std::max(strip.bottom, white.bottom)};
            chain.gaps.push_back(g);
        }
        return chain;
    }

    // As far from the row above as that from the one before it, or as the next: rows of a table, however much room they have.
    bool stands_evenly(const Chain &chain, size_t g) const
    {
        const auto top = [&](size_t gap) { return gaps_[gap].white.top; };
        const size_t last = chain.gaps.back();
        const int step = top(g) - top(last);
        // With tops at 100 and 200 and the new gap at 305, the steps are 100 and 105, which agree
        // within the slack of 10 at a height of 20.
        if (chain.gaps.size() > 1)
            return Near(top(last) - top(chain.gaps[chain.gaps.size() - 2]), step, height_ / 2);
        // One gap has no step above it to compare with, so a later gap must repeat the step.
        // Starting at g itself does no harm: its distance is 0, while the step is more than three
        // heights whenever chain_from asks.
        return step < 8 * height_ && std::any_of(gaps_.begin() + ptrdiff_t(g), gaps_.end(), [&](const Gap &next) {
                   return Near(next.white.top - top(g), step, height_ / 2) && OverlapAcross(next.white, chain.strip);
               });
    }

    // A long label leaves less white in the first rows, which stand as far apart as the others.
    Chain with_head(Chain chain, const std::vector<bool> &used) const
    {
        std::vector<int> steps;
        for (size_t i = 1; i < chain.gaps.size(); ++i)
            steps.push_back(gaps_[chain.gaps[i]].white.top - gaps_[chain.gaps[i - 1]].white.top);
        const int step = median(steps), slack = height_ / 3;
        // The test reads g before lowering it, so the walk ends after index 0. Each row taken
        // lifts strip.top and with it the reach, while the step stays that of the chain as it came
        // in. With a step of 40 and a slack of 6, a row 38 higher joins and one 60 higher ends the
        // walk.
        for (size_t g = chain.gaps.front(); g-- && chain.strip.top - gaps_[g].white.top <= step + slack;) {
            const RECT &white = gaps_[g].white;
            const int left = std::max(chain.strip.left, white.left), right = std::min(chain.strip.right, white.right);
            if (used[g] || 5 * (right - left) < 4 * height_ || !Near(chain.strip.top - white.top, step, slack))
                continue;
            chain.strip = {left, white.top, right, chain.strip.bottom};
            // Put in front to keep the gaps in order from top to bottom, which the steps above
            // rely on.
            chain.gaps.insert(chain.gaps.begin(), g);
        }
        return chain;
    }

    // Lines on one side lead from the chain down to the next gap.
    bool goes_on(const Chain &chain, const Gap &gap) const
    {
        const Gap &last = gaps_[chain.gaps.back()];
        const int left = std::min(last.left.left, gap.left.left), right = std::max(last.right.right, gap.right.right);
        const int top = gap.white.top;
        int bottom = chain.strip.bottom;
        bool close = true;
        words_.each_between(bottom, top, [&](const PageWord &word) {
            if (word.rect.right <= left || word.rect.left >= right)
                return true;
            // The walk has to end at the first word that is too far down, or a later word would
            // overwrite the answer. At a height of 20, each word may start at most 60 below the
            // lowest bottom so far, and so may the gap itself.
            close = word.rect.top - bottom <= 3 * height_;
            bottom = std::max(bottom, int(word.rect.bottom));
            return close;
        });
        return close && top - bottom <= 3 * height_;
    }

    void add_pair(const Chain &chain, std::vector<ColumnPair> &found) const
    {
        std::vector<RECT> before, behind;
        for (const size_t g : chain.gaps) {
            before.push_back(words_.line_before(gaps_[g].before, ends_).rect);
            behind.push_back(words_.line_behind(gaps_[g].behind, ends_).rect);
        }
        // Rows whose text lies beside the usual column on either side are left out of the hulls,
        // so one stray line does not widen a column. Fewer than two remaining rows make no pair.
        const RECT l = usual(before), r = usual(behind);
        RECT left{}, right{};
        int rows = 0;
        for (size_t i = 0; i < before.size(); ++i)
            if (OverlapAcross(before[i], l) &&
                OverlapAcross(behind[i], r)) { // else something stands in between elsewhere
                left = Hull(left, before[i]);
                right = Hull(right, behind[i]);
                ++rows;
            }
        if (rows < 2)
            return;
        const RECT &strip = chain.strip;
        const RECT own = Hull(left, right);
        // The longer area is tried first and kept only if the white stays wider than a height with
        // the added lines. Otherwise the rows of the chain alone are taken, whatever white they
        // leave.
        for (const RECT &all : {extended(own, strip), own}) {
            const Words a = words_in({left.left, all.top, strip.left + 1, all.bottom}, left),
                        b = words_in({strip.right - 1, all.top, right.right, all.bottom}, right);
            // No second try is needed: the extended area contains the own one, so a side that is
            // empty there is empty in both.
            if (a.empty() || b.empty())
                return;
            if (const ColumnPair pair = {Column(a), Column(b)}; SameRect(all, own) || pair.white() > height_) {
                found.push_back(pair);
                return;
            }
        }
    }

    // The middle one of all left and right edges.
    static RECT usual(const std::vector<RECT> &lines)
    {
        std::vector<int> left, right;
        for (const RECT &line : lines) {
            left.push_back(line.left);
            right.push_back(line.right);
        }
        // Only left and right count. The height of 1 merely keeps the rectangle from being empty.
        return {median(left), 0, median(right), 1};
    }

    // Up and down, as far as lines go on close by without crossing the white.
    RECT extended(RECT all, const RECT &strip) const
    {
        // Each round looks one height further than the last one reached. Rows down to 300 with a
        // word from 305 to 325 grow to 325, and the next round looks down to 345. The area never
        // shrinks, so the loop ends once a round adds nothing.
        for (bool grown = true; grown;) {
            RECT more = all;
            bool crossedAbove = false, crossedBelow = false;
            words_.each_between(all.top - height_, all.bottom + height_, [&](const PageWord &word) {
                const RECT &r = word.rect;
                if (!OverlapAcross(r, all) || (r.top >= all.top && r.bottom <= all.bottom))
                    return true;
                (r.bottom > all.bottom ? crossedBelow : crossedAbove) |= OverlapAcross(words_.with_space(word), strip);
                more = {all.left, std::min(more.top, r.top), all.right, std::max(more.bottom, r.bottom)};
                return true;
            });
            // One word across the white holds back its whole side for this round, even if other
            // words there would fit. The other side may still grow.
            const RECT next = {all.left, crossedAbove ? all.top : more.top, all.right,
                               crossedBelow ? all.bottom : more.bottom};
            grown = !SameRect(next, all);
            all = next;
        }
        return all;
    }

    // Without what stands in between on some of the rows.
    Words words_in(const RECT &area, const RECT &column) const
    {
        Words found;
        words_.each_between(area.top, area.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            // The index comes from the address, so each_between must hand out the elements of
            // words_ themselves and not copies.
            const int i = int(&word - &words_[0]);
            // Top plus bottom is twice the middle of the word: one from 95 to 115 belongs to an
            // area that starts at 100, as 210 is at least 200. The whole line of the word, not the
            // word alone, must overlap the column.
            if (r.left >= area.left && r.right <= area.right && r.top + r.bottom >= 2 * area.top &&
                r.top + r.bottom <= 2 * area.bottom &&
                OverlapAcross(Hull(words_.line_before(i, ends_).rect, words_.line_behind(i, ends_).rect), column))
                found.push_back(r);
            return true;
        });
        return found;
    }

    // Must stay declared before height_, which is initialised from it. The words belong to the
    // Context, which has to outlive the search.
    const PageWords &words_;
    const int height_;
    std::vector<Gap> gaps_;
    std::vector<bool> ends_; // words that a chain follows
};

// As far as texts and pictures go on above and below the pair, on either side of the white and not across it.
RECT white_between(const Context &c, const ColumnPair &pair)
{
    const RECT all = Hull(pair.left.rect, pair.right.rect);
    const int height = std::max(c.words.height(), 1), most = 3 * height, slack = height / 4;
    RECT white = {pair.left.rect.right, all.top, pair.right.rect.left, all.bottom};
    std::vector<RECT> around = c.photographs;
    around.insert(around.end(), c.rows.begin(), c.rows.end());
    for (const RECT &panel : TurnedAreas(c))
        if (!Overlap(panel, all))
            around.push_back(panel);
    for (int i = 0; i < c.words.count(); ++i)
        around.push_back(c.words.with_space(c.words[i]));
    std::erase_if(around, [&](const RECT &r) { return !OverlapAcross(r, all); });
    // A quarter of a height may reach in from either side. With a white from 100 to 140 and a
    // slack of 5, a box that ends at 104 does not cross, but one that ends at 110 does.
    const auto crosses = [&](const RECT &r) { return r.left < white.right - slack && r.right > white.left + slack; };
    std::sort(around.begin(), around.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    for (const RECT &r : around)
        if (r.bottom > white.bottom) {
            // Boxes come by their top here, so once one starts too far below, the rest do too. The
            // way up needs the second sort, by bottom, for the same reason.
            if (r.top - white.bottom > most || crosses(r))
                break;
            white.bottom = r.bottom;
        }
    std::sort(around.begin(), around.end(), [](const RECT &a, const RECT &b) { return a.bottom > b.bottom; });
    for (const RECT &r : around)
        if (r.top < white.top) {
            if (white.top - r.bottom > most || crosses(r))
                break;
            white.top = r.top;
        }
    return white;
}

// Pairs that share a column are one table.
void add_rows(std::vector<RECT> &rows, RECT area)
{
    for (size_t i = 0; i < rows.size();)
        if (Overlap(rows[i], area)) {
            area = Hull(area, rows[i]);
            rows.erase(rows.begin() + ptrdiff_t(i));
            // The area has grown and may now touch rows that were already passed, so the search
            // starts over.
            i = 0;
        } else {
            ++i;
        }
    rows.push_back(area);
}

// Labels and their values are one column for what stands farther beside them; the columns of a table are not.
void join(const ColumnPair &pair, std::vector<ColumnPair> &pairs)
{
    const auto add = [&](Column &column, const Column &same, const Column &beside) {
        if (!Overlap(column.rect, same.rect))
            return;
        Words words = column.lines;
        for (const RECT &line : beside.lines)
            if (line.top < column.rect.bottom && line.bottom > column.rect.top)
                words.push_back(line);
        // Taken before the column is built anew, since inner is set by hand on the new one. It
        // keeps the widest white that now lies inside the column.
        const int inner = std::max({column.inner, beside.inner, pair.white()});
        column = Column(words);
        column.inner = inner;
    };
    // The pair must be an element of pairs, as its place is found from its address. Only later
    // pairs are changed, which have the wider whites and are not scored yet. Beside a white of 20,
    // one of 31 qualifies and one of 30 does not.
    for (size_t next = size_t(&pair - pairs.data()) + 1; next < pairs.size(); ++next)
        if (2 * pairs[next].white() > 3 * pair.white()) {
            add(pairs[next].left, pair.right, pair.left);
            add(pairs[next].right, pair.left, pair.right);
        }
}

} // namespace

namespace {

// The head and the foot of a table are drawn over all its columns.
bool lie_between_rules(const Context &c, const ColumnPair &pair)
{
    const RECT around = Widened(pair.area(), 0, 3 * c.words.height());
    // A rule counts if it reaches more than half of c.xres into both columns, and two such rules
    // are needed. The pair then gets no alley.
    return std::count_if(c.horizontalRules.begin(), c.horizontalRules.end(), [&](const RuleLine &rule) {
               return rule.y > around.top && rule.y < around.bottom && rule.x < pair.left.rect.right - c.xres / 2 &&
                      rule.x + rule.length > pair.right.rect.left + c.xres / 2;
           }) > 1;
}

} // namespace

std::vector<ColumnPair> JudgeColumnPairs(const Context &c)
{
    std::vector<ColumnPair> pairs = Search(c).pairs();
    std::erase_if(pairs, [&](const ColumnPair &pair) { // between large letters are wide spaces
        return std::any_of(c.quotations.begin(), c.quotations.end(), [&](const RECT &q) { return Overlap(q, pair.area()); });
    });
    std::stable_sort(pairs.begin(), pairs.end(), [](const ColumnPair &a, const ColumnPair &b) { return a.white() < b.white(); });
    // The columns as they were before any join. Both lists keep the same order, so index i means
    // the same pair in each.
    const std::vector<ColumnPair> alone = pairs;
    for (size_t i = 0; i < pairs.size(); ++i) {
        ColumnPair &pair = pairs[i];
        pair.across = ReadAcross(c, pair.left, pair.right);
        // A column with white inside is scored both ways and the mean taken: 0.6 joined and -0.2
        // alone give 0.2, which still reads across.
        if (pair.left.inner || pair.right.inner)
            pair.across = (pair.across + ReadAcross(c, alone[i].left, alone[i].right)) / 2;
        if (pair.across > 0)
            join(pair, pairs);
    }
    return pairs;
}

float HowRead(const Context &c, const Column &left, const Column &right)
{
    const auto between = [](const Column &a, const Column &b) {
        return RECT{a.rect.right, std::min(a.rect.top, b.rect.top), b.rect.left, std::max(a.rect.bottom, b.rect.bottom)};
    };
    const RECT gap = between(left, right);
    const ColumnPair *known = nullptr;
    // A known pair must share more than half of the gap's height, and the one that shares most
    // wins. In a gap 400 high, 200 is not enough, and 250 beats 210.
    int most = Height(gap) / 2;
    for (const ColumnPair &pair : c.pairs)
        if (const RECT common = Intersect(between(pair.left, pair.right), gap); !Empty(common) && Height(common) > most) {
            known = &pair;
            most = Height(common);
        }
    return known ? known->across : ReadAcross(c, left, right);
}

void DecideColumnPairs(Context &c)
{
    c.pairs = JudgeColumnPairs(c);
    for (const ColumnPair &pair : c.pairs) {
        const RECT all = pair.area();
        const RECT gap = {pair.left.rect.right + 1, all.top, pair.right.rect.left - 1, all.bottom};
        if (pair.across > 0 && !c.words.any_in(gap)) // else lines of another column stand between theirs
            add_rows(c.rows, all);
    }
    std::sort(c.rows.begin(), c.rows.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    // Read before the loop below adds alleys, or the first one added would hold back the others on
    // a page that had none.
    const bool known = !c.alleys.empty(); // of a page with columns of prose; notices beside them end no column
    const auto is_longer = [](const RECT &white, const RECT &alley) {
        // Both limits meet at the middle of the alley: for one from 100 to 500, the white must
        // start at 300 or above and end at 300 or below.
        return OverlapAcross(white, alley) && white.top <= alley.top + Height(alley) / 2 &&
               white.bottom >= alley.bottom - Height(alley) / 2;
    };
    const auto parts_prose = [](const ColumnPair &pair) {
        constexpr int FEWEST_LINES = 8;
        return pair.across < 0 && pair.left.prose() && pair.right.prose() &&
               std::min(pair.left.count(), pair.right.count()) >= FEWEST_LINES;
    };
    // As soon as one pair parts prose, only such pairs may give an alley. A score of exactly 0 is
    // enough for one only on pages without such a pair.
    const bool prose = std::any_of(c.pairs.begin(), c.pairs.end(), parts_prose);
    for (const ColumnPair &pair : c.pairs) {
        if (pair.across > 0 || pair.white() <= c.words.wide() || (prose && !parts_prose(pair)) ||
            lie_between_rules(c, pair))
            continue;
        const RECT white = white_between(c, pair);
        if (!known || std::any_of(c.alleys.begin(), c.alleys.end(),
                                  [&](const Alley &alley) { return is_longer(white, alley.rect); }))
            AddAlley(c.alleys, {white, c.words.height()});
    }
}

} // namespace decomp
