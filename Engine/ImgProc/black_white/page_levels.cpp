#include "ImgProc/black_white/page_levels.h"

#include <numeric>
#include <vector>

namespace {

constexpr int LINE_STEP = 16; // from one line that is looked at to the next
constexpr int FAR = 32;       // levels between print and photograph

uint32_t count(const LevelCounts &line, int from, int to)
{
    return std::accumulate(line.begin() + from, line.begin() + to, uint32_t{0});
}

} // namespace

PageLevels::PageLevels(CImage *source) : lines_(size_t(source->Height() / LINE_STEP + 1)), resolution_(source->YRes())
{
    for (size_t i = 0; i < lines_.size(); ++i) {
        const int y = std::min(int(i) * LINE_STEP, source->Height() - 1);
        lines_[i] = levels_in(source, {0, y, source->Width(), y + 1}, 1);
        std::transform(all_.begin(), all_.end(), lines_[i].begin(), all_.begin(), std::plus<>());
    }
    paper_ = paper_level();
}

int PageLevels::white() const
{
    int white = 255;
    while (white > paper_ && count(all_, white, 256) < least_print())
        --white;
    return white * 4 / 5 >= below_paper() + FAR ? white : 0;
}

int PageLevels::white_of_negative() const
{
    int black = 0;
    while (black < paper_ && count(all_, 0, black + 1) < least_print())
        ++black;
    return (paper_ - black) * 4 / 5 >= FAR ? 255 - black : 0;
}

bool PageLevels::has_tint() const
{
    constexpr int REACH = 5, APART = 3 * REACH, FEW_PIXELS = 500;
    const auto around = [&](int level) { return count(all_, level - REACH, level + REACH + 1); };
    const uint32_t few = count(all_, 0, 256) / FEW_PIXELS;
    for (int level = paper_ / 4; level < paper_ * 3 / 4; ++level)
        if (around(level) > few && around(level) > 2 * std::max(around(level - APART), around(level + APART)))
            return true;
    return false;
}

bool PageLevels::has_bar() const
{
    return has_rows(
        12, [&](const LevelCounts &line) { return 4 * count(line, paper_ / 5, paper_ * 3 / 4) > count(line, 0, 256); });
}

bool PageLevels::has_photograph() const
{
    return has_rows(75,
                    [&](const LevelCounts &line) { return 3 * count(line, 0, below_paper()) > count(line, 0, 256); });
}

// A panel in a middle tint may cover more of the page than its paper.
int PageLevels::paper_level() const
{
    constexpr int MIDDLE = 128, LIGHT = 160;
    const bool isLight = 10 * uint64_t(count(all_, LIGHT, 256)) > count(all_, 0, 256);
    return int(std::max_element(all_.begin() + (isLight ? LIGHT : MIDDLE), all_.end()) - all_.begin());
}

uint32_t PageLevels::least_print() const
{
    constexpr int PART = 300; // of the pixels
    return count(all_, 0, 256) / PART;
}

// Below each other, over so many hundredths of an inch.
template <class Fits>
bool PageLevels::has_rows(int height, Fits fits) const
{
    int rows = 0;
    return std::any_of(lines_.begin(), lines_.end(), [&](const LevelCounts &line) {
        rows = fits(line) ? rows + 1 : 0;
        return 100 * rows * LINE_STEP > height * resolution_;
    });
}
