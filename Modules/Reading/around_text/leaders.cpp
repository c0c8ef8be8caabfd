#include <algorithm>
#include <climits>
#include <cstdlib>
#include <iterator>

#include "around_text/around_text.h"
#include "chr.h"
#include "lines/lines.h"
#include "medians.h"

namespace reading {
namespace {

constexpr size_t FEWEST_DOTS = 7;
constexpr int SMALLEST = 2; // pixels
constexpr int LOW = 3;      // times as low as the print: a full stop

bool is_square(const Box &box) { return std::abs(box.width() - box.height()) <= 2; }

bool is_small_square(const Blob &blob, int smallest)
{
    constexpr int LARGEST = 16; // pixels
    const int width = blob.box.width(), height = blob.box.height();
    return std::min(width, height) >= smallest && std::max(width, height) <= LARGEST && is_square(blob.box);
}

// Of the letters alone: the dots of a menu or of contents may have more height together.
int height_of_print(const Ink &ink)
{
    Ink letters;
    std::ranges::remove_copy_if(ink.blobs, std::back_inserter(letters.blobs),
                                [](const Blob &blob) { return is_small_square(blob, SMALLEST); });
    return typical_height(letters);
}

// Small circles may fill little more than half of their box. So do the letters e, n and o of a typewriter, which stand in
// step, too, but are half as high as the zone's print and more.
bool is_dot(const Blob &blob, int print)
{
    constexpr int COARSE = 12; // pixels: of lower print a dot may be a single one
    const int height = blob.box.height(), area = blob.box.width() * height;
    return is_small_square(blob, print < COARSE ? 1 : SMALLEST) &&
           (2 * height < print ? 2 * blob.area >= area : 4 * blob.area >= 3 * area);
}

// Dots that touch each other.
bool are_joined_dots(const Blob &blob, int print)
{
    const int width = blob.box.width(), height = blob.box.height();
    return LOW * height < print && width > height && 2 * blob.area >= width * height;
}

bool by_place(const Box &a, const Box &b) { return a.left != b.left ? a.left < b.left : a.top < b.top; }

// The nearest dot to the right in the same row.
size_t next_dot(const std::vector<Box> &dots, size_t last)
{
    constexpr int WIDEST_PITCH = 16; // widths of a dot
    const Box &from = dots[last];
    for (size_t i = last + 1; i < dots.size() && dots[i].left - from.left <= WIDEST_PITCH * from.width(); ++i)
        if (dots[i].left > from.right && std::abs(dots[i].bottom - from.bottom) <= 1)
            return i;
    return SIZE_MAX;
}

// Whether a step is one, two or three times the distance of the dots: some may be missing or touch each other.
bool is_in_step(int step, int pitch)
{
    const int dots = std::clamp((step + pitch / 2) / pitch, 1, 3);
    return std::abs(step - dots * pitch) <= std::min(pitch / 4, 3) + 1;
}

// Dots of one size at one distance, as many as there are from the first one on. No letters are as low as full stops, which
// some typefaces move together in pairs, so these need not stand in step, only close to each other.
std::vector<size_t> dots_in_row(const std::vector<Box> &dots, size_t first, int print)
{
    std::vector<size_t> row{first};
    int pitch = 0;
    bool inStep = true, areClose = true;
    for (size_t next = next_dot(dots, first); next != SIZE_MAX; next = next_dot(dots, next)) {
        const Box &last = dots[row.back()], &dot = dots[next];
        const int step = dot.left - last.left;
        inStep = inStep && (!pitch || is_in_step(step, pitch));
        areClose = areClose && LOW * dot.height() < print && dot.left - last.right < print;
        if (std::abs(dot.height() - last.height()) > 2 || !(inStep || areClose))
            break;
        pitch = pitch ? std::min(pitch, step) : step;
        row.push_back(next);
    }
    return row;
}

// Whether a dot has another one above it within the height of the print.
bool is_foot_of_colon(const std::vector<Box> &dots, size_t dot, int print)
{
    constexpr int ASKEW = 2; // pixels
    const Box &foot = dots[dot];
    const auto isHead = [&](const Box &other) {
        return other.bottom < foot.top && 2 * (foot.bottom - other.top) < 3 * print &&
               std::abs(other.left - foot.left) <= ASKEW;
    };
    size_t from = dot, to = dot;
    while (from > 0 && foot.left - dots[from - 1].left <= ASKEW)
        --from;
    while (to < dots.size() && dots[to].left - foot.left <= ASKEW)
        ++to;
    return std::any_of(dots.begin() + long(from), dots.begin() + long(to), isHead);
}

// A screen of dots has its rows close together.
bool stands_alone(const Leader &leader, const std::vector<Leader> &all)
{
    constexpr int APART = 4; // heights of a dot
    return std::none_of(all.begin(), all.end(), [&](const Leader &other) {
        return &other != &leader &&
               std::abs(other.front().top - leader.front().top) < APART * leader.front().height() &&
               overlap(other.front().left, other.back().right, leader.front().left, leader.back().right) > 0;
    });
}

// The first dot that begins at a place or to the right of it; else the last one.
size_t dot_at(const Leader &leader, const Box &place)
{
    const auto dot = std::lower_bound(leader.begin(), leader.end(), place,
                                      [](const Box &a, const Box &b) { return a.left < b.left; });
    return size_t(std::min(dot, leader.end() - 1) - leader.begin());
}

bool within(const Box &box, const Leader &leader)
{
    return box.left >= leader.front().left && box.right <= leader.back().right;
}

bool is_flat(const Box &box)
{
    constexpr int FLAT = 4; // times as wide as high: an underscore, no hyphen
    return box.width() >= FLAT * box.height();
}

// A line to write on, set in underscores that do not touch: they stand far closer to each other than dashes do, and are equally
// wide, unlike the pieces of a pale ruling line.
bool are_underscores(const Leader &row)
{
    constexpr size_t FEWEST = 4;
    constexpr int EQUAL = 4; // a quarter of the width
    for (size_t i = 0; i < row.size(); ++i)
        if (!is_flat(row[i]) || (i && (2 * (row[i].left - row[i - 1].right) > row[i].width() ||
                                       EQUAL * std::abs(row[i].width() - row[i - 1].width()) > row[i].width())))
            return false;
    return row.size() >= FEWEST;
}

bool is_leader(const Leader &row)
{
    return std::ranges::count_if(row, is_square) >= std::ptrdiff_t(FEWEST_DOTS) || are_underscores(row);
}

// The parts of a row without letters in it: the point of a price may stand in step with the dots before it.
std::vector<Leader> cut_at_letters(const Leader &row, const std::vector<Box> &others)
{
    constexpr int HIGHER = 2; // pixels; specks and dots that touch each other are not
    std::vector<bool> starts(row.size());
    for (const Box &other : others) {
        if (!within(other, row))
            continue;
        const size_t next = dot_at(row, other);
        const Box &dot = row[next];
        if (other.height() > dot.height() + HIGHER && overlap(other.top, other.bottom, dot.top, dot.bottom) > 0)
            starts[next] = true;
    }
    std::vector<Leader> parts(1);
    for (size_t i = 0; i < row.size(); ++i) {
        if (starts[i])
            parts.emplace_back();
        parts.back().push_back(row[i]);
    }
    std::erase_if(parts, [](const Leader &part) { return !is_leader(part); });
    return parts;
}

// One of its dots, or what is left of several.
bool belongs_to(const Box &speck, const Leader &leader)
{
    constexpr int NEAR = 2; // pixels
    if (!within(speck, leader))
        return false;
    const Box &dot = leader[std::min(dot_at(leader, speck), leader.size() - 1)]; // lines may slant
    return speck.top >= dot.top - NEAR && speck.bottom <= dot.bottom + NEAR;
}

struct Rows {
    int first, last;
};

// Where dots at the feet of a line lie, for each of its letters. Those below, where only tails reach, are a ruling line: grey ones
// come dotted out of copiers and fax machines.
std::vector<Rows> rows_of_dots(const ReadLine &line)
{
    constexpr size_t AROUND = 3; // letters
    std::vector<Rows> rows;
    for (size_t letter = 0; letter < line.size(); ++letter) {
        std::vector<int> tops, bottoms;
        for (size_t i = letter - std::min(letter, AROUND); i < std::min(line.size(), letter + AROUND + 1); ++i) {
            tops.push_back(line[i].box.top);
            bottoms.push_back(line[i].box.bottom);
        }
        const int top = median(std::move(tops)), bottom = median(std::move(bottoms));
        rows.push_back({top, bottom + (bottom - top) / 4});
    }
    return rows;
}

// Pixels between a leader and the nearest letter at its height; INT_MAX when the line passes above or below.
int distance(const ReadLine &line, const std::vector<Rows> &rows, const Leader &leader)
{
    const int middle = (leader.front().top + leader.front().bottom) / 2;
    int least = INT_MAX;
    for (size_t i = 0; i < line.size(); ++i)
        if (middle >= rows[i].first && middle <= rows[i].last)
            least = std::min(least,
                             std::max(leader.front().left - line[i].box.right, line[i].box.left - leader.back().right));
    return least;
}

// Whether a letter stands above, or the small gap between two letters of a word.
bool is_below_word(const Box &dot, const ReadLine &line)
{
    for (size_t i = 0; i < line.size(); ++i) {
        const Box &letter = line[i].box;
        int left = letter.left;
        if (i && left - line[i - 1].box.right <= letter.height() / 2)
            left = std::min(left, line[i - 1].box.right);
        if (overlap(left, letter.right, dot.left, dot.right) > 0)
            return true;
    }
    return false;
}

// The dots beside all words: the others underline a word or frame it, and would cut it to pieces.
std::vector<Leader> parts_beside_letters(const Leader &leader, const ReadLine &line)
{
    std::vector<Leader> parts(1);
    for (const Box &dot : leader) {
        if (!is_below_word(dot, line))
            parts.back().push_back(dot);
        else if (!parts.back().empty())
            parts.emplace_back();
    }
    std::erase_if(parts, [](const Leader &part) { return !is_leader(part); });
    return parts;
}

void insert(const Leader &leader, ReadLine &line)
{
    constexpr float SURE = 95;
    const auto place = std::find_if(line.begin(), line.end(),
                                    [&](const ReadLetter &letter) { return letter.box.left > leader.front().left; });
    if (place != line.end())
        place->startsWord = true;
    uint16_t stop = 0;
    ChrConvFromUnicode(are_underscores(leader) ? u'_' : u'.', &stop);
    ReadLine dots;
    for (const Box &dot : leader)
        dots.push_back({stop, dot, SURE, 0, dots.empty(), false, 0});
    line.insert(place, dots.begin(), dots.end());
}

} // namespace

std::vector<Leader> take_out_leaders(Ink &ink)
{
    const int print = height_of_print(ink);
    std::vector<Box> dots, others;
    for (const Blob &blob : ink.blobs)
        (is_dot(blob, print) || are_joined_dots(blob, print) ? dots : others).push_back(blob.box);
    std::sort(dots.begin(), dots.end(), by_place);

    std::vector<Leader> rows;
    std::vector<bool> used(dots.size());
    for (size_t first = 0; first < dots.size(); ++first) {
        if (used[first] || is_foot_of_colon(dots, first, print))
            continue;
        const std::vector<size_t> row = dots_in_row(dots, first, print);
        Leader boxes;
        for (size_t dot : row)
            boxes.push_back(dots[dot]);
        if (row.size() < FEWEST_DOTS && !are_underscores(boxes))
            continue;
        for (size_t dot : row)
            used[dot] = true;
        std::ranges::move(cut_at_letters(boxes, others), std::back_inserter(rows));
    }

    std::vector<Leader> leaders;
    std::copy_if(rows.begin(), rows.end(), std::back_inserter(leaders),
                 [&](const Leader &row) { return stands_alone(row, rows); });
    std::erase_if(ink.blobs, [&](const Blob &blob) {
        return std::any_of(leaders.begin(), leaders.end(),
                           [&](const Leader &leader) { return belongs_to(blob.box, leader); });
    });
    return leaders;
}

void put_back_leaders(const std::vector<Leader> &leaders, std::vector<ReadLine> &lines)
{
    if (leaders.empty())
        return;
    std::vector<std::vector<Rows>> rows;
    std::ranges::transform(lines, std::back_inserter(rows), rows_of_dots);
    for (const Leader &leader : leaders) {
        size_t home = 0;
        int least = INT_MAX;
        for (size_t i = 0; i < lines.size(); ++i)
            if (const int apart = distance(lines[i], rows[i], leader); apart < least) {
                home = i;
                least = apart;
            }
        if (least == INT_MAX)
            continue;
        for (const Leader &part : parts_beside_letters(leader, lines[home]))
            insert(part, lines[home]);
        rows[home] = rows_of_dots(lines[home]);
    }
}

} // namespace reading
