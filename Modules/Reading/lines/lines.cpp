// Letters are taken from left to right; each goes on the line whose last letters it stands beside, or
// starts a new one. So a line may slope or bend. Dots, accents and strokes then go to the nearest line.
#include "lines/lines.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "lines/initials.h"
#include "lines/numbers_beside.h"
#include "medians.h"

namespace reading {
namespace {

constexpr int LOWEST = 4, TALLEST = 1000; // pixels of a letter; the rest is noise and frames

enum class Kind { letter, mark, none };

// A full stop has three times the area of the largest speck.
bool is_speck(const Blob &blob, int letterHeight) { return blob.area * 100 < letterHeight * letterHeight; }

// A frame or a piece of it: an eighth of its box at most is ink.
bool is_sparse(const Blob &blob) { return blob.area * 8LL < int64_t(blob.box.width()) * blob.box.height(); }

bool is_thin(const Box &box)
{
    constexpr int THIN = 6; // times as high as wide
    return box.height() >= THIN * box.width();
}

// Rules, frames and specks are no text.
Kind kind_of(const Blob &blob, int typical)
{
    const int width = blob.box.width(), height = blob.box.height();
    if (is_speck(blob, typical))
        return Kind::none;
    const bool sparse = is_sparse(blob);
    if (width > 12 * typical && height < typical)
        return Kind::none;
    if (height > 6 * typical && (width < typical || sparse))
        return Kind::none;
    if (width > 20 * typical && sparse)
        return Kind::none;
    return height * 3 < typical * 2 ? Kind::mark : Kind::letter;
}

// What four of five letters do not exceed: the height of capitals, even where few of them are in sight. Strokes, which
// may belong to a frame, do not count.
int high_letter(const Ink &ink, std::span<const uint32_t> letters)
{
    std::vector<int> heights;
    for (uint32_t letter : letters)
        if (const Box &box = ink.blobs[letter].box; !is_thin(box))
            heights.push_back(box.height());
    if (heights.empty())
        return 0;
    const auto high = heights.begin() + long(heights.size() * 4 / 5);
    std::nth_element(heights.begin(), high, heights.end());
    return *high;
}

// High letters count for more: half of all heights together lie below it.
int middle_by_height(std::vector<int> heights)
{
    const int64_t total = std::accumulate(heights.begin(), heights.end(), int64_t{0});
    std::sort(heights.begin(), heights.end());
    int64_t sum = 0;
    for (int height : heights)
        if ((sum += height) * 2 >= total)
            return height;
    return LOWEST;
}

// The height of the print beside a blob, where that is far smaller than most of the zone's: small words below a large number,
// or the full stops of small print beside a title. Else the zone's own.
int height_beside(const Ink &ink, std::span<const uint32_t> print, const Box &box, int typical)
{
    constexpr float IN_ROW = 0.35f, IN_WORDS = 1.5f; // heights of a letter between it and the blob
    constexpr float SMALLER = 1.5f, ONE_SIZE = 1.7f; // small letters and capitals are no two sizes yet
    constexpr size_t A_WORD = 3;
    const auto leftOf = [&](uint32_t blob, int x) { return ink.blobs[blob].box.left < x; };
    std::vector<int> heights;
    for (auto i = std::lower_bound(print.begin(), print.end(), box.left - 4 * typical, leftOf);
         i != print.end() && leftOf(*i, box.right + 2 * typical); ++i) {
        const Box &letter = ink.blobs[*i].box;
        const float height = float(letter.height());
        if (float(overlap(letter.left, letter.right, box.left, box.right)) > -IN_WORDS * height &&
            float(overlap(letter.top, letter.bottom, box.top, box.bottom)) > -IN_ROW * height)
            heights.push_back(letter.height());
    }
    if (heights.size() < A_WORD)
        return typical;
    const int small = value_at(heights, heights.size() / 4); // a title may be near, too
    std::erase_if(heights, [=](int height) { return float(height) > ONE_SIZE * float(small); });
    const int beside = middle_by_height(std::move(heights));
    return SMALLER * float(beside) < float(typical) ? beside : typical;
}

// Letters, their marks, and the rest.
struct Sorted {
    std::vector<uint32_t> letters, marks, specks;
};

Sorted sort_blobs(const Ink &ink, int typical)
{
    constexpr int READABLE = 12; // pixels of a letter
    Sorted sorted;
    std::vector<uint32_t> print;
    for (uint32_t i = 0; i < ink.blobs.size(); ++i)
        if (ink.blobs[i].box.height() >= READABLE && ink.blobs[i].has_strokes() && !is_sparse(ink.blobs[i]))
            print.push_back(i);
    std::sort(print.begin(), print.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    for (uint32_t i = 0; i < ink.blobs.size(); ++i) {
        const Blob &blob = ink.blobs[i];
        Kind kind = kind_of(blob, typical);
        if (kind != Kind::letter && blob.box.height() < typical)
            kind = kind_of(blob, height_beside(ink, print, blob.box, typical));
        (kind == Kind::letter ? sorted.letters : kind == Kind::mark ? sorted.marks : sorted.specks).push_back(i);
    }
    return sorted;
}

// A line while it grows. Its course is kept so that marks can be placed anywhere along it.
struct Growing {
    struct Point {
        int x;
        float top, bottom;
    };
    std::vector<Point> course;
    std::vector<uint32_t> blobs;

    // The course follows the letters slowly: capitals and descenders are only passing.
    void add(uint32_t index, const Box &box)
    {
        Point next{(box.left + box.right) / 2, float(box.top), float(box.bottom)};
        if (!course.empty()) {
            const Point last = course.back();
            const float before = last.bottom - last.top, now = next.bottom - next.top;
            const bool firstWasLow = course.size() == 1 && now > before; // a comma or a quotation mark
            const float share = firstWasLow || (now < 2 * before && before < 2 * now) ? 0.25f : 0.0f;
            next.top = last.top + share * (next.top - last.top);
            next.bottom = last.bottom + share * (next.bottom - last.bottom);
        }
        course.push_back(next);
        blobs.push_back(index);
    }

    void join(const Ink &ink, const Growing &other)
    {
        course.insert(course.end(), other.course.begin(), other.course.end());
        std::sort(course.begin(), course.end(), [](const Point &a, const Point &b) { return a.x < b.x; });
        blobs.insert(blobs.end(), other.blobs.begin(), other.blobs.end());
        std::sort(blobs.begin(), blobs.end(),
                  [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    }

    // Keeps the blobs in their order.
    void insert(const Ink &ink, uint32_t index)
    {
        const auto place = std::lower_bound(blobs.begin(), blobs.end(), ink.blobs[index].box.left,
                                            [&](uint32_t blob, int x) { return ink.blobs[blob].box.left < x; });
        blobs.insert(place, index);
    }

    const Point &at(int x) const
    {
        const auto after =
            std::lower_bound(course.begin(), course.end(), x, [](const Point &p, int value) { return p.x < value; });
        if (after == course.begin())
            return *after;
        if (after == course.end() || x - (after - 1)->x < after->x - x)
            return *(after - 1);
        return *after;
    }

    // Share of the smaller height that the box and the line have in common; negative: apart.
    float match(const Box &box) const
    {
        const Point &p = at((box.left + box.right) / 2);
        const float shared = std::min(p.bottom, float(box.bottom)) - std::max(p.top, float(box.top));
        return shared / std::max(1.0f, std::min(p.bottom - p.top, float(box.height())));
    }
};

constexpr float OTHER_SIZE = 2.8f; // a drop capital is no letter of the lines beside it, a bracket is

// The tail of a broken g matches a whole one as well as its line does, and is less like it.
size_t best_line(const std::vector<Growing> &lines, const Box &box, float &bestMatch)
{
    size_t best = SIZE_MAX;
    bestMatch = -1e9f;
    float leastDifference = 0; // in height
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto &p = lines[i].at((box.left + box.right) / 2);
        const float height = p.bottom - p.top, own = float(box.height());
        if (own > OTHER_SIZE * height || height > OTHER_SIZE * own)
            continue;
        const float match = lines[i].match(box), difference = std::abs(height - own);
        if (match > bestMatch || (match == bestMatch && difference < leastDifference)) {
            bestMatch = match;
            leastDifference = difference;
            best = i;
        }
    }
    return best;
}

// Mean match of a line's letters with another line, where both run side by side.
float match(const Ink &ink, const Growing &letters, const Growing &line)
{
    float sum = 0;
    int count = 0;
    for (uint32_t blob : letters.blobs) {
        const Box &box = ink.blobs[blob].box;
        const int reach = 3 * box.height();
        if (box.right + reach < line.course.front().x || box.left - reach > line.course.back().x)
            continue;
        sum += std::clamp(line.match(box), -1.0f, 1.0f);
        ++count;
    }
    return count ? sum / float(count) : -1.0f;
}

// A line that began with a quotation mark or a tall letter may have been started twice.
void join_parts(const Ink &ink, std::vector<Growing> &lines)
{
    std::sort(lines.begin(), lines.end(),
              [](const Growing &a, const Growing &b) { return a.blobs.size() > b.blobs.size(); });
    for (size_t i = lines.size(); i-- > 1;) {
        size_t best = 0;
        float bestMatch = 0.4f;
        bool found = false;
        for (size_t j = 0; j < i; ++j) {
            // A drop capital reads with the line at its top.
            const auto &own = lines[i].course.front(), &theirs = lines[j].at(own.x);
            const float m = match(ink, lines[i], lines[j]) -
                            0.1f * std::min(1.0f, std::abs(own.top - theirs.top) / (own.bottom - own.top));
            if (m > bestMatch) {
                bestMatch = m;
                best = j;
                found = true;
            }
        }
        if (found) {
            lines[best].join(ink, lines[i]);
            lines.erase(lines.begin() + i);
        }
    }
}

// Between accents and dots lie the letters below them.
bool stand_close(const Ink &ink, const Growing &line)
{
    std::vector<int> gaps;
    for (size_t i = 1; i < line.blobs.size(); ++i)
        gaps.push_back(ink.blobs[line.blobs[i]].box.left - ink.blobs[line.blobs[i - 1]].box.right);
    return 2 * median(gaps) < median_height(ink, line.blobs);
}

// A comma, a dash or the tail of a broken g is no line of its own: its middle lies too near to another line.
void release_marks(const Ink &ink, int typical, std::vector<Growing> &lines, std::vector<uint32_t> &marks,
                   float least = 0)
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
        if (best == SIZE_MAX)
            best = line_at_height(lines, box);
        if (best != SIZE_MAX)
            places.emplace_back(best, mark);
    }
    for (auto [line, mark] : places)
        lines[line].blobs.push_back(mark);
}

std::vector<Growing> grow_lines(const Ink &ink, std::vector<uint32_t> &letters)
{
    std::sort(letters.begin(), letters.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    std::vector<Growing> lines;
    for (uint32_t letter : letters) {
        const Box &box = ink.blobs[letter].box;
        float match;
        size_t line = best_line(lines, box, match);
        if (match < 0.5f) {
            line = lines.size();
            lines.emplace_back();
        }
        lines[line].add(letter, box);
    }
    join_parts(ink, lines);
    return lines;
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

// Small print below a large title is as low as the title's marks. Where many of them stand side by side and apart from
// the lines, they are lines of their own, and what was a speck beside the title may be one of their marks.
void add_small_print(const Ink &ink, std::vector<Growing> &lines, std::vector<uint32_t> &marks,
                     const std::vector<uint32_t> &specks)
{
    constexpr size_t ENOUGH_TO_TELL = 6;
    constexpr int READABLE = 6; // pixels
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

// The row between two lines where a blob that reaches over both is thinnest.
int thinnest_row(const Ink &ink, const Blob &blob, int from, int to)
{
    std::vector<int> widths(size_t(std::max(1, to - from)));
    for (const Run &run : ink.runs_of(blob))
        if (run.y >= from && run.y < from + int(widths.size()))
            widths[size_t(run.y - from)] += run.right - run.left;
    return from + int(std::min_element(widths.begin(), widths.end()) - widths.begin());
}

// A blob's runs lie in the order of their rows, so both parts are blobs again. Answers the new one, the lower part.
uint32_t split_blob(Ink &ink, uint32_t index, int row)
{
    const auto rebuild = [&](Blob &blob) {
        blob.box = {};
        blob.area = 0;
        for (const Run &run : ink.runs_of(blob)) {
            blob.box.add({run.left, run.y, run.right, run.y + 1});
            blob.area += run.right - run.left;
        }
    };
    Blob upper = ink.blobs[index], lower = upper;
    const auto runs = ink.runs_of(upper);
    upper.runCount =
        uint32_t(std::find_if(runs.begin(), runs.end(), [&](const Run &run) { return run.y >= row; }) - runs.begin());
    lower.firstRun += upper.runCount;
    lower.runCount -= upper.runCount;
    rebuild(upper);
    rebuild(lower);
    ink.blobs[index] = upper;
    ink.blobs.push_back(lower);
    return uint32_t(ink.blobs.size() - 1);
}

// Where a tail touches a letter of the next line, the blob is cut. A drop capital covers two lines as well, but the
// second one begins beside it.
void part_touching_lines(Ink &ink, int typical, std::vector<Growing> &lines)
{
    for (size_t home = 0; home < lines.size(); ++home)
        for (size_t i = 0; i < lines[home].blobs.size(); ++i) {
            const uint32_t index = lines[home].blobs[i];
            const Box box = ink.blobs[index].box;
            const int x = (box.left + box.right) / 2;
            if (box.height() < 2 * typical)
                continue;
            for (size_t other = 0; other < lines.size(); ++other) {
                const Growing &line = lines[other];
                if (other == home || x < line.course.front().x - typical / 2 ||
                    x > line.course.back().x + typical / 2 || line.match(box) < 0.8f || lines[home].match(box) < 0.8f)
                    continue;
                const auto &own = lines[home].at(x), &theirs = line.at(x);
                const bool above = own.top < theirs.top;
                const int row = thinnest_row(ink, ink.blobs[index], int(above ? own.bottom : theirs.bottom),
                                             int(above ? theirs.top : own.top));
                if (row <= box.top || row >= box.bottom)
                    continue;
                const uint32_t lower = split_blob(ink, index, row);
                lines[home].blobs[i] = above ? index : lower;
                lines[other].insert(ink, above ? lower : index);
                break;
            }
        }
}

// A letter at the start of a line that is as high as two lines and more.
std::vector<uint32_t> take_drop_capital(const Ink &ink, std::vector<uint32_t> &blobs, float lineHeight)
{
    std::vector<uint32_t> large;
    if (blobs.size() < 4)
        return large;
    const auto first = std::min_element(blobs.begin(), blobs.end(), [&](uint32_t a, uint32_t b) {
        return ink.blobs[a].box.left < ink.blobs[b].box.left;
    });
    const Box box = ink.blobs[*first].box;
    if (float(box.height()) < OTHER_SIZE * lineHeight || box.width() > 3 * box.height() ||
        box.height() > 5 * box.width())
        return large;
    large.push_back(*first);
    blobs.erase(first);
    return large;
}

// The side to which both ends of a stroke are drawn out: 1 for [, -1 for ], 0 for others.
int bracket_side(const Ink &ink, const Blob &blob)
{
    constexpr int HIGHEST_HOOK = 8; // parts of the height
    const Box &box = blob.box;
    Box top, stem, foot;
    for (const Run &run : ink.runs_of(blob)) {
        const bool isTop = HIGHEST_HOOK * (run.y - box.top) < box.height(),
                   isFoot = HIGHEST_HOOK * (box.bottom - 1 - run.y) < box.height();
        (isTop ? top : isFoot ? foot : stem).add({run.left, run.y, run.right, run.y + 1});
    }
    return int(top.right > stem.right && foot.right > stem.right) - int(top.left < stem.left && foot.left < stem.left);
}

// Square brackets may be as high as the sides of a cell, which the rules above and below it leave with the same hooks. But
// they come in pairs, close around their words.
std::vector<uint32_t> square_brackets(const Ink &ink, int capital, const std::vector<uint32_t> &blobs)
{
    constexpr float HIGHEST = 1.8f, CLOSE = 0.35f; // in capitals
    std::vector<uint32_t> sorted = blobs, brackets;
    const auto box_of = [&](uint32_t blob) -> const Box & { return ink.blobs[blob].box; };
    std::ranges::sort(sorted, {}, [&](uint32_t blob) { return box_of(blob).left; });
    const auto is_close = [&](size_t i) {
        return float(box_of(sorted[i + 1]).left - box_of(sorted[i]).right) < CLOSE * float(capital);
    };
    size_t open = SIZE_MAX;
    for (size_t i = 0; i < sorted.size(); ++i) {
        const Box &box = box_of(sorted[i]);
        const bool mayBe = box.height() > capital && float(box.height()) < HIGHEST * float(capital) &&
                           5 * box.width() <= 2 * box.height();
        const int side = mayBe ? bracket_side(ink, ink.blobs[sorted[i]]) : 0;
        if (side > 0 && i + 1 < sorted.size() && is_close(i))
            open = i;
        else if (side < 0 && open != SIZE_MAX && is_close(i - 1))
            brackets.insert(brackets.end(), {sorted[std::exchange(open, SIZE_MAX)], sorted[i]});
    }
    return brackets;
}

// The strokes of a broken frame stand beside the text like the letters I, l or |, but are too high for any of them: a |
// is 1.5 times as high as a capital. A tall I at the start of a text stands close to its word, but is no hairline; where
// there are more such strokes, they part the cells of a row.
void drop_frame_strokes(const Ink &ink, int capital, std::vector<uint32_t> &blobs)
{
    constexpr float TOO_HIGH = 1.65f, CELL = 1.55f, APART = 0.35f; // in capitals
    constexpr int HAIRLINE = 9;                                    // times as high as wide
    const auto isHigh = [&](const Box &box, float least) {
        return 5 * box.width() <= box.height() && float(box.height()) >= least * float(capital);
    };
    const bool hasCells =
        std::count_if(blobs.begin(), blobs.end(), [&](uint32_t blob) { return isHigh(ink.blobs[blob].box, CELL); }) > 1;
    const auto isStroke = [&](const Box &box) {
        return hasCells ? isHigh(box, CELL) : is_thin(box) && isHigh(box, TOO_HIGH);
    };
    const std::vector<uint32_t> brackets = square_brackets(ink, capital, blobs);
    std::vector<Box> letters;
    for (uint32_t blob : blobs)
        if (const Box &box = ink.blobs[blob].box; !isStroke(box) && 2 * box.height() > capital)
            letters.push_back(box);
    std::erase_if(blobs, [&](uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        return isStroke(box) && std::ranges::find(brackets, blob) == brackets.end() &&
               (hasCells || box.height() >= HAIRLINE * box.width() ||
                std::all_of(letters.begin(), letters.end(), [&](const Box &letter) {
                    return float(-overlap(box.left, box.right, letter.left, letter.right)) > APART * float(capital);
                }));
    });
}

// Mean slope of the lines, so that short ones sort rightly among long slanted ones.
double common_slope(const std::vector<Growing> &lines)
{
    double rise = 0, length = 0;
    for (const Growing &line : lines) {
        if (line.course.size() < 8)
            continue;
        const auto &first = line.course[3], &last = line.course.back();
        rise += last.bottom - first.bottom;
        length += last.x - first.x;
    }
    return length > 0 ? rise / length : 0;
}

} // namespace

int typical_height(const Ink &ink)
{
    // Beside the few letters of a narrow column, one piece of the table's lines would outweigh them all.
    constexpr int TOO_HIGH = 3; // times as high as most
    std::vector<int> letters, lines;
    for (const Blob &blob : ink.blobs) {
        const int height = blob.box.height();
        if (height >= LOWEST && height < TALLEST && blob.box.width() < 40 * height)
            (is_thin(blob.box) || is_sparse(blob) ? lines : letters).push_back(height);
    }
    const int most = median(letters);
    std::vector<int> heights = std::move(letters);
    std::copy_if(lines.begin(), lines.end(), std::back_inserter(heights),
                 [&](int height) { return !most || height < TOO_HIGH * most; });
    return middle_by_height(std::move(heights));
}

std::vector<TextLine> find_lines(Ink &ink, bool inCells)
{
    constexpr float TITLE = 2; // times the height of most letters
    const int typical = typical_height(ink);
    auto [letters, marks, specks] = sort_blobs(ink, typical);
    const int capital = high_letter(ink, letters);
    std::vector<std::vector<uint32_t>> initials; // in a cell they are a price beside its small print
    if (!inCells)
        initials = take_initials(ink, std::max(capital, typical), letters, marks);
    std::vector<std::vector<uint32_t>> numbers = take_numbers_beside(ink, std::max(capital, typical), letters);
    std::vector<Growing> lines = grow_lines(ink, letters);
    // The accents of a title are as high as small print, and no line that touches it.
    release_marks(ink, typical, lines, marks, TITLE * float(typical));
    part_touching_lines(ink, typical, lines);
    add_small_print(ink, lines, marks, specks);
    release_marks(ink, typical, lines, marks);
    place_marks(ink, typical, capital, lines, marks, inCells);

    for (Growing &line : lines)
        drop_frame_strokes(ink, std::max(capital, high_letter(ink, line.blobs)), line.blobs);
    std::erase_if(lines, [](const Growing &line) { return line.blobs.empty(); });

    const double slope = common_slope(lines);
    std::vector<std::pair<double, size_t>> order;
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto &p = lines[i].course[lines[i].course.size() / 2];
        order.emplace_back((p.top + p.bottom) / 2 - slope * p.x, i);
    }
    std::sort(order.begin(), order.end());
    std::vector<TextLine> result;
    for (auto [position, i] : order) {
        const auto &p = lines[i].course[lines[i].course.size() / 2];
        TextLine line{std::move(lines[i].blobs), {}, {}};
        line.dropCapital = take_drop_capital(ink, line.blobs, p.bottom - p.top);
        for (uint32_t blob : line.blobs)
            line.box.add(ink.blobs[blob].box);
        result.push_back(std::move(line));
    }
    const auto beside = std::ranges::stable_partition(
        initials, [&](const std::vector<uint32_t> &initial) { return !stands_in_middle(ink, initial, result); });
    std::ranges::move(beside, std::back_inserter(numbers));
    initials.erase(beside.begin(), beside.end());
    give_initials(ink, std::move(initials), result);
    give_numbers_beside(ink, std::move(numbers), result);
    return result;
}

std::vector<Band> cut_bands(const std::vector<TextLine> &lines, int linesPerBand)
{
    std::vector<Band> bands;
    const size_t count = (lines.size() + linesPerBand - 1) / linesPerBand;
    for (size_t i = 0; i < count; ++i)
        bands.push_back({lines.size() * i / count, lines.size() * (i + 1) / count});
    return bands;
}

} // namespace reading
