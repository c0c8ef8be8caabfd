// A run goes on as long as no word lies in its strip, to the next gap near by or, where the ends of lines are known, to one
// farther down, to which lines lead and which the same texts stand beside.
#include "DECOMP/page/page_gaps.h"

#include "DECOMP/page/context.h"
#include "DECOMP/page/page.h"

namespace decomp {

namespace {

// Narrower white lies between two words.
int least_gap(const Context &c) { return std::max(c.xres / 25, c.words.height() / 3); }

// The next word to the right, in a line that stands level or up to half a line higher or lower. -1 for none. The next
// row of a table, which the foot of a "g" may reach, is no such line.
int next_in_any_line(const PageWords &words, int word)
{
    constexpr int BETWEEN_LINES = 5; // a fifth of a letter's height
    const RECT &r = words[word].rect;
    const int near = words.height() / BETWEEN_LINES, line = words.step() * words.height() / 100;
    const auto is_next_row = [&](const RECT &other) {
        return words[word].behind >= 0 && std::abs(other.top + other.bottom - r.top - r.bottom) > line + near;
    };
    int next = -1;
    words.each_between(r.top - near, r.bottom + near, [&](const PageWord &other) {
        if (other.rect.left >= r.right && !is_next_row(other.rect) &&
            (next < 0 || other.rect.left < words[next].rect.left))
            next = int(&other - &words[0]);
        return true;
    });
    return next;
}

} // namespace

PageGaps::PageGaps(const Context &c) : PageGaps(c, false) {}
PageGaps PageGaps::OfUnevenLines(const Context &c) { return PageGaps(c, true); }

PageGaps::PageGaps(const Context &c, bool uneven)
    : words_(&c.words), height_(std::max(c.words.height(), 1)), least_(least_gap(c))
{
    const PageWords &words = c.words;
    for (int i = 0; i < words.count(); ++i) {
        int n = words[i].behind;
        if (uneven && (n < 0 || words[n].rect.left - words[i].rect.right >= least_))
            n = next_in_any_line(words, i);
        if (n < 0 || words[n].rect.left - words[i].rect.right < least_)
            continue;
        const RECT white = GapBetween(words[i].rect, words[n].rect);
        if (std::none_of(c.photographs.begin(), c.photographs.end(),
                         [&](const RECT &photograph) { return Overlap(photograph, white); }))
            gaps_.push_back({white, i, n});
    }
    std::stable_sort(gaps_.begin(), gaps_.end(),
                     [](const WordGap &a, const WordGap &b) { return a.white.top < b.white.top; });
}

GapRun PageGaps::run_from(size_t first, const std::vector<bool> &taken, const RunLimits &limits) const
{
    constexpr int MOST_LINES = 12; // that one column may go on alone
    constexpr int LINE = 2;        // heights of a letter
    constexpr int STRIP = 70;      // hundredths of its width; narrower ones are other gaps
    GapRun run = {{first}, gaps_[first].white};
    RECT &strip = run.strip;
    for (size_t g = first + 1; g < count() && gaps_[g].white.top < strip.bottom + LINE * MOST_LINES * height_; ++g) {
        const RECT &white = gaps_[g].white;
        const RECT free = {std::max(strip.left, white.left), gaps_[run.gaps.back()].white.top,
                           std::min(strip.right, white.right), white.bottom};
        if (taken[g] || Width(free) < limits.narrowest)
            continue;
        if (words_->any_in(free)) {
            if (100 * Width(free) > STRIP * Width(strip))
                break;
            continue;
        }
        if (!goes_on(run, gaps_[g], limits))
            break;
        strip = {free.left, strip.top, free.right, std::max(strip.bottom, white.bottom)};
        run.gaps.push_back(g);
    }
    return run;
}

bool PageGaps::goes_on(const GapRun &run, const WordGap &next, const RunLimits &limits) const
{
    if (next.white.top - run.strip.bottom <= limits.farthest)
        return true;
    if (!limits.ends)
        return false;
    const WordGap &last = gaps_[run.gaps.back()];
    const RECT left = words_->line_before(last.before, *limits.ends).rect,
               right = words_->line_behind(last.behind, *limits.ends).rect,
               nextLeft = words_->line_before(next.before, *limits.ends).rect,
               nextRight = words_->line_behind(next.behind, *limits.ends).rect;
    return OverlapAcross(left, nextLeft) &&
           OverlapAcross(right, nextRight) && // else the same white parts other columns
           lines_lead(run.strip.bottom, {std::min(left.left, nextLeft.left), next.white.top,
                                         std::max(right.right, nextRight.right), next.white.bottom});
}

// On one side at least, down to a row.
bool PageGaps::lines_lead(int from, const RECT &to) const
{
    bool close = true;
    words_->each_between(from, to.top, [&](const PageWord &word) {
        if (!OverlapAcross(word.rect, to))
            return true;
        close = word.rect.top - from <= FARTHEST_LINE * height_;
        from = std::max(from, int(word.rect.bottom));
        return close;
    });
    return close && to.top - from <= FARTHEST_LINE * height_;
}

} // namespace decomp
