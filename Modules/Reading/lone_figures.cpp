// A figure or a numeral alone in its cell has no others beside it that tell its height, and may be any strokes. Its ink tells how many
// they are, and the cells above and below what they mean: ones among numbers, and else the groups I, II and III.
#include <algorithm>
#include <string_view>

#include "band_text.h"
#include "medians.h"

namespace reading {
namespace {

constexpr float SURE = 99; // per cent
constexpr std::u32string_view STROKES = U"1Il|]i!juNmn", ROUND = U"OoQ\u00B0\u2022@";

bool is_number(const CharacterLine &line)
{
    constexpr std::u32string_view SIGNS = U".,-\u2013\u2014%()";
    return std::ranges::any_of(line, [](const Character &c) { return is_digit(c.code); }) &&
           std::ranges::all_of(
               line, [&](const Character &c) { return is_digit(c.code) || SIGNS.find(c.code) != SIGNS.npos; });
}

bool has_only(const CharacterLine &line, std::u32string_view codes)
{
    return std::ranges::all_of(line, [&](const Character &c) { return codes.find(c.code) != codes.npos; });
}

bool may_be_figures(const CharacterLine &line) { return has_only(line, STROKES) || has_only(line, ROUND); }

// What the numbers of a column have in common.
struct Numbers {
    int left = INT32_MAX, right = 0;
    std::vector<int> heights; // of their figures
    int count = 0, others = 0;
};

Numbers numbers_of(const Ink &ink, std::span<const CellText> cells)
{
    Numbers numbers;
    for (const CellText &cell : cells) {
        if (cell.read->size() != 1 || !is_number(cell.read->front())) {
            numbers.others += !cell.read->empty() && !may_be_figures(cell.read->front());
            continue;
        }
        ++numbers.count;
        const int high = median_height(ink, cell.blobs);
        for (const uint32_t blob : cell.blobs) {
            const Box &box = ink.blobs[blob].box;
            numbers.left = std::min(numbers.left, box.left);
            numbers.right = std::max(numbers.right, box.right);
            if (2 * box.height() > high)
                numbers.heights.push_back(box.height());
        }
    }
    return numbers;
}

// From left to right; none where something else than ones is in the cell. Their feet may touch.
std::vector<Box> upright_strokes(const Ink &ink, std::span<const uint32_t> blobs, const Box &cell)
{
    constexpr float FIRST = 0.45f, LAST = 0.75f, BROADEST = 0.3f; // of their height
    const int first = cell.top + int(FIRST * float(cell.height())), last = cell.top + int(LAST * float(cell.height()));
    std::vector<std::vector<Run>> rows(size_t(last - first + 1));
    for (const uint32_t blob : blobs)
        for (const Run &run : ink.runs_of(ink.blobs[blob]))
            if (run.y >= first && run.y <= last)
                rows[size_t(run.y - first)].push_back(run);
    std::vector<Box> strokes;
    for (std::vector<Run> &row : rows) {
        std::ranges::sort(row, {}, &Run::left);
        if (row.size() != rows.front().size())
            return {};
        strokes.resize(row.size());
        for (size_t i = 0; i < row.size(); ++i)
            strokes[i].add({row[i].left, cell.top, row[i].right, cell.bottom});
    }
    if (std::ranges::any_of(strokes,
                            [&](const Box &stroke) { return float(stroke.width()) > BROADEST * float(cell.height()); }))
        return {};
    return strokes;
}

// How far the first stroke reaches to the left at its top, and no other to the right, in heights: the flag of a 1. An I has serifs on
// both sides.
float flag_of(const Ink &ink, std::span<const uint32_t> blobs, const Box &cell, const std::vector<Box> &strokes)
{
    constexpr float TOP = 0.35f; // of their height
    Box top;
    for (const uint32_t blob : blobs)
        for (const Run &run : ink.runs_of(ink.blobs[blob]))
            if (float(run.y - cell.top) < TOP * float(cell.height()))
                top.add({run.left, run.y, run.right, run.y + 1});
    const int left = strokes.front().left - top.left, right = top.right - strokes.back().right;
    return float(left - right) / float(cell.height());
}

struct Numeral {
    const CellText *cell;
    std::vector<Box> strokes;
};

// Where most cells hold nothing but strokes.
std::vector<Numeral> numerals_of(const Ink &ink, std::span<const CellText> cells)
{
    constexpr std::u32string_view MISREAD = U"1Il|[]i!jJHUNTt\"'";
    constexpr size_t LONGEST = 3;
    constexpr float FLAG = 0.03f; // the shortest, on average
    std::vector<Numeral> numerals;
    size_t others = 0, ones = 0, unread = 0;
    float flags = 0;
    for (const CellText &cell : cells) {
        Box box;
        for (const uint32_t blob : cell.blobs)
            box.add(ink.blobs[blob].box);
        const CharacterLine read = cell.read->empty() ? CharacterLine() : cell.read->front();
        std::vector<Box> strokes;
        if (cell.read->size() < 2 && has_only(read, MISREAD))
            strokes = upright_strokes(ink, cell.blobs, box);
        if (strokes.empty() || strokes.size() > LONGEST) {
            others += !read.empty();
            continue;
        }
        unread += read.empty(); // pieces of a frame, perhaps
        ones += !read.empty() && has_only(read, U"1");
        flags += flag_of(ink, cell.blobs, box, strokes);
        numerals.push_back({&cell, std::move(strokes)});
    }
    const bool areOnes = 2 * ones >= numerals.size() || flags > FLAG * float(numerals.size());
    const bool areMost = numerals.size() > std::max<size_t>(1, others) && 2 * unread <= numerals.size();
    return areMost && !areOnes ? numerals : std::vector<Numeral>();
}

} // namespace

void read_lone_numerals(const Ink &ink, std::span<const CellText> cells)
{
    for (const auto &[cell, strokes] : numerals_of(ink, cells)) {
        std::vector<CharacterLine> &read = *cell->read;
        if (strokes.size() == 1 && !read.empty() && has_only(read.front(), U"1Il"))
            continue; // an l may be a litre
        CharacterLine letters;
        for (const Box &stroke : strokes)
            letters.push_back({U'I', stroke, SURE, letters.empty()});
        read.assign(1, std::move(letters));
    }
}

void read_lone_figures(const Ink &ink, std::span<const CellText> cells)
{
    constexpr float LOWEST = 0.7f, HIGHEST = 1.08f; // of the others; old-style ones are low
    constexpr float BESIDE = 0.25f;                 // their column; ruling lines are farther away
    const Numbers numbers = numbers_of(ink, cells);
    if (numbers.count == 0 || numbers.others > numbers.count)
        return;
    const float height = float(median(numbers.heights));
    const int beside = int(BESIDE * height);
    for (const CellText &cell : cells) {
        std::vector<CharacterLine> &read = *cell.read;
        Box box;
        for (const uint32_t blob : cell.blobs)
            box.add(ink.blobs[blob].box);
        if (read.size() > 1 || box.left < numbers.left - beside || box.right > numbers.right + beside ||
            float(box.height()) < LOWEST * height || float(box.height()) > HIGHEST * height)
            continue;
        CharacterLine figures;
        if (read.empty() || has_only(read.front(), STROKES))
            for (const Box &stroke : upright_strokes(ink, cell.blobs, box))
                figures.push_back({U'1', stroke, SURE, figures.empty()});
        else if (read.front().size() == 1 && has_only(read.front(), ROUND))
            figures.push_back({U'0', box, SURE, true});
        if (!figures.empty())
            read.assign(1, std::move(figures));
    }
}

} // namespace reading
