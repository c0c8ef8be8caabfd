// Dots, accents, commas and dashes go to the nearest line, unless they are the small print below a title.
#include <algorithm>
#include <cmath>

#include "lines/growing_lines.h"
#include "medians.h"

namespace reading {
namespace {

// Between accents and dots lie the letters below them.
bool stand_close(const Ink &ink, const Growing &line)
{
    std::vector<int> gaps;
    for (size_t i = 1; i < line.blobs.size(); ++i)
        gaps.push_back(ink.blobs[line.blobs[i]].box.left - ink.blobs[line.blobs[i - 1]].box.right);
    return 2 * median(gaps) < median_height(ink, line.blobs);
}

// How far capitals reach over the foot of a line. They are higher than most of its letters, unless these are capitals or figures.
float capital_of(const Growing::Point &line, int capital)
{
    constexpr float OF_X = 1.4f, ALIKE = 0.15f;
    const float height = line.bottom - line.top;
    return std::abs(height - float(capital)) < ALIKE * height ? height : OF_X * height;
}

constexpr float FAR = 100; // a misfit: any line within its own height fits better

// How badly a mark fits a line: its distance from the line's letters around it, less the share of its height that
// lies between their highest and their lowest point. A closing quotation mark may be nearer to the line above, also
// where no capital reaches as high, and the tail of a broken g lies below its own. The ball before an item stands far beside
// it, and close above the next one. Marks seldom lie more than the height of their line away from it.
float misfit(const Ink &ink, const Growing &line, const Box &mark, int typical, int capital)
{
    constexpr float BESIDE = 0.5f;
    float nearest = 1e9f;
    int top = INT32_MAX, bottom = 0;
    const auto leftOf = [&](uint32_t blob, int x) { return ink.blobs[blob].box.left < x; };
    const int reach = 4 * typical;
    const auto first = std::lower_bound(line.blobs.begin(), line.blobs.end(), mark.left - reach, leftOf);
    for (auto i = first; i != line.blobs.end() && ink.blobs[*i].box.left < mark.right + reach; ++i) {
        const Box &letter = ink.blobs[*i].box;
        const float dx = float(std::max(0, -overlap(letter.left, letter.right, mark.left, mark.right)));
        const float dy = float(std::max(0, -overlap(letter.top, letter.bottom, mark.top, mark.bottom)));
        nearest = std::min(nearest, std::hypot(BESIDE * dx, dy));
        if (letter.height() < 2 * typical) {
            top = std::min(top, letter.top);
            bottom = std::max(bottom, letter.bottom);
        }
    }
    const auto &x = line.at((mark.left + mark.right) / 2);
    top = std::min(top, int(x.bottom - capital_of(x, capital)));
    const int inside = overlap(top, bottom, mark.top, mark.bottom);
    const float farther = float(-inside) > x.bottom - x.top ? FAR : 0;
    return farther + nearest / float(typical) - float(std::max(0, inside)) / float(mark.height());
}

// For leaders, bullets and dashes, which stand far from all letters.
size_t line_at_height(const std::vector<Growing> &lines, const Box &mark)
{
    size_t best = SIZE_MAX;
    float least = 1e6f;
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto &p = lines[i].at((mark.left + mark.right) / 2);
        const float away = std::abs((mark.top + mark.bottom) / 2 - (p.top + p.bottom) / 2);
        if (away < p.bottom - p.top && away < least) {
            least = away;
            best = i;
        }
    }
    return best;
}

bool runs_through(const Growing &line, const Box &mark)
{
    const auto &p = line.at((mark.left + mark.right) / 2);
    return float(mark.top) >= p.top && float(mark.bottom) <= p.bottom;
}

bool has_strokes(const Ink &ink, const Growing &line)
{
    const auto strokes = std::count_if(line.blobs.begin(), line.blobs.end(),
                                       [&](uint32_t blob) { return ink.blobs[blob].has_strokes(); });
    return 3 * size_t(strokes) >= line.blobs.size();
}

bool stands_on(const Growing &line, const Box &box)
{
    const int x = (box.left + box.right) / 2;
    const auto &p = line.at(x);
    const float height = p.bottom - p.top, reach = 2 * height;
    return float(x) > float(line.course.front().x) - reach && float(x) < float(line.course.back().x) + reach &&
           std::abs(float(box.top + box.bottom) - p.top - p.bottom) < 2 * height;
}

bool stands_level(const std::vector<Growing> &lines, const Box &mark)
{
    return std::any_of(lines.begin(), lines.end(), [&](const Growing &line) {
        const auto &p = line.at((mark.left + mark.right) / 2);
        return float(mark.bottom) > p.top && float(mark.top) < p.bottom;
    });
}

} // namespace

// A comma, a dash or the tail of a broken g is no line of its own: its middle lies too near to another line.
void release_marks(const Ink &ink, int typical, std::vector<Growing> &lines, std::vector<uint32_t> &marks, float least)
{
    constexpr size_t FEW = 3;
    for (size_t i = lines.size(); i-- > 0;) {
        if (lines[i].blobs.size() > FEW && stand_close(ink, lines[i]))
            continue;
        const bool beside = std::all_of(lines[i].blobs.begin(), lines[i].blobs.end(), [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            for (size_t j = 0; j < lines.size(); ++j) {
                if (j == i || lines[j].blobs.size() <= lines[i].blobs.size())
                    continue;
                const auto &p = lines[j].at((box.left + box.right) / 2);
                const float away = std::abs((box.top + box.bottom) / 2 - (p.top + p.bottom) / 2);
                const float height = std::max(p.bottom - p.top, float(typical)); // that of half a g is too low
                if (height >= least && away < height && box.height() < 2 * height)
                    return true;
            }
            return false;
        });
        if (beside) {
            marks.insert(marks.end(), lines[i].blobs.begin(), lines[i].blobs.end());
            lines.erase(lines.begin() + i);
        }
    }
}

// Small print below a large title is as low as the title's marks. Where many of them stand side by side and apart from
// the lines, they are lines of their own, and what was a speck beside the title may be one of their marks.
void add_small_print(const Ink &ink, std::vector<Growing> &lines, std::vector<uint32_t> &marks,
                     const std::vector<uint32_t> &specks)
{
    constexpr size_t ENOUGH_TO_TELL = 6;
    constexpr int READABLE = 8; // pixels; a dotted rule has lower ones
    std::vector<uint32_t> apart;
    for (uint32_t mark : marks)
        if (const Box &box = ink.blobs[mark].box;
            box.height() >= READABLE && box.width() < 3 * box.height() && !stands_level(lines, box))
            apart.push_back(mark);
    if (lines.empty() || apart.size() < ENOUGH_TO_TELL)
        return;
    std::vector<Growing> small = grow_lines(ink, apart);
    std::erase_if(small, [&](const Growing &line) {
        return line.blobs.size() < ENOUGH_TO_TELL || !has_strokes(ink, line) || !stand_close(ink, line);
    });
    for (Growing &line : small) {
        const int height = median_height(ink, line.blobs);
        std::erase_if(marks, [&](uint32_t mark) {
            return std::find(line.blobs.begin(), line.blobs.end(), mark) != line.blobs.end();
        });
        std::copy_if(specks.begin(), specks.end(), std::back_inserter(marks), [&](uint32_t speck) {
            return kind_of(ink.blobs[speck], height) != Kind::none && stands_on(line, ink.blobs[speck].box);
        });
        lines.push_back(std::move(line));
    }
}

void place_marks(const Ink &ink, int typical, int capital, std::vector<Growing> &lines,
                 const std::vector<uint32_t> &marks, bool inCells)
{
    constexpr float FARTHEST = 4; // heights of a letter: what is left of an emblem in a cell below belongs to no line
    std::vector<std::pair<size_t, uint32_t>> places;
    for (uint32_t mark : marks) {
        const Box &box = ink.blobs[mark].box;
        size_t best = SIZE_MAX;
        float least = inCells ? FAR + FARTHEST : 1e6f;
        for (size_t i = 0; i < lines.size(); ++i) {
            const float m = misfit(ink, lines[i], box, typical, capital);
            if (m < least) {
                least = m;
                best = i;
            }
        }
        // The letters beside the dash of a cell may be farther away than those of the rows above and below it.
        const bool isFarDash = least >= FAR && ink.blobs[mark].is_flat_bar();
        if (const size_t level = best == SIZE_MAX || isFarDash ? line_at_height(lines, box) : SIZE_MAX;
            level != SIZE_MAX && (best == SIZE_MAX || runs_through(lines[level], box)))
            best = level;
        if (best != SIZE_MAX)
            places.emplace_back(best, mark);
    }
    for (auto [line, mark] : places)
        lines[line].blobs.push_back(mark);
}

} // namespace reading
