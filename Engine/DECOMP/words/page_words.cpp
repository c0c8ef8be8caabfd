// Two words are neighbours when they share half the height of the lower one and nothing stands between them.
#include <climits>

#include "DECOMP/words/words.h"
#include "medians.h"

namespace decomp {

PageWords::PageWords(std::vector<RECT> words)
{
    std::stable_sort(words.begin(), words.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    std::vector<int> heights;
    for (const RECT &r : words) {
        words_.push_back({r});
        heights.push_back(Height(r));
        tallest_ = std::max(tallest_, Height(r));
        area_ = Hull(area_, r);
    }
    height_ = median(heights);
    join_neighbours();
    space_ = usual_space();
    step_ = usual_step();
    rows_ = rows_of(std::move(words));
}

PageWords::PageWords(std::vector<RECT> words, const PageWords &single, std::vector<RECT> gutters)
    : PageWords(std::move(words))
{
    gutters_ = std::move(gutters);
    // 40 typed pages have .93 of the height and more, narrow columns that are set even up to .77.
    constexpr int TYPED = 7; // eighths of a word's height
    space_ = std::max(space_, single.space_);
    typed_ = 8 * single.space_ >= TYPED * single.height_;
}

int PageWords::usual_space() const
{
    constexpr int WIDEST = 3; // half heights of a word; wider white is no space
    std::vector<int> spaces;
    for (const PageWord &word : words_)
        if (word.behind >= 0)
            if (const int space = words_[size_t(word.behind)].rect.left - word.rect.right; 2 * space < WIDEST * height_)
                spaces.push_back(space);
    return median(spaces);
}

int PageWords::usual_step() const
{
    constexpr int FARTHEST = 3; // heights of the word, to the next line of its text
    constexpr int REACH_UP = 4; // a quarter of its height that the line below may reach into its own
    std::vector<int> steps;
    for (const PageWord &word : words_) {
        const RECT &r = word.rect;
        int below = INT_MAX;
        each_between(r.bottom, r.bottom + FARTHEST * Height(r), [&](const PageWord &other) {
            if (other.rect.top >= r.bottom - Height(r) / REACH_UP && OverlapAcross(other.rect, r))
                below = std::min(below, int(other.rect.bottom));
            return true;
        });
        if (below != INT_MAX)
            steps.push_back(100 * (below - r.bottom) / std::max(Height(r), 1));
    }
    return median(steps);
}

void PageWords::join_neighbours()
{
    constexpr int LEVEL = 50;     // per cent of the lower one's height
    constexpr int REACH_OVER = 4; // a quarter of a word's height that neighbours may overlap by
    for (PageWord &word : words_) {
        const PageWord *nearest = nullptr;
        each_between(word.rect.top, word.rect.bottom, [&](const PageWord &other) {
            if (other.rect.left > word.rect.left && other.rect.left >= word.rect.right - height_ / REACH_OVER &&
                StandLevel(word.rect, other.rect, LEVEL) && (!nearest || other.rect.left < nearest->rect.left))
                nearest = &other;
            return true;
        });
        word.behind = nearest ? int(nearest - words_.data()) : -1;
    }
    for (int i = 0; i < count(); ++i)
        if (const int n = words_[size_t(i)].behind; n >= 0)
            if (int &b = words_[size_t(n)].before; b < 0 || words_[size_t(b)].rect.right < words_[size_t(i)].rect.right)
                b = i;
}

bool PageWords::any_in(const RECT &r) const
{
    bool found = false;
    each_between(r.top, r.bottom, [&](const PageWord &word) {
        found = word.rect.left < r.right && word.rect.right > r.left;
        return !found;
    });
    return found;
}

std::vector<RECT> PageWords::in(const RECT &area) const
{
    std::vector<RECT> found;
    each_between(area.top, area.bottom, [&](const PageWord &word) {
        const RECT &r = word.rect;
        if (r.left >= area.left && r.right <= area.right && r.top + r.bottom >= 2 * area.top &&
            r.top + r.bottom <= 2 * area.bottom)
            found.push_back(r);
        return true;
    });
    return found;
}

PageWords::Line PageWords::line(int word, int PageWord::*next, const std::vector<bool> &ends) const
{
    RECT all = words_[size_t(word)].rect;
    for (int at = word, n = words_[size_t(at)].*next; n >= 0; at = n, n = words_[size_t(at)].*next) {
        const RECT &r = words_[size_t(n)].rect;
        if (ends[size_t(next == &PageWord::behind ? at : n)] ||
            std::max(r.left - all.right, all.left - r.right) > wide())
            return {all, n};
        all = Bounds(all, r);
    }
    return {all};
}

} // namespace decomp
