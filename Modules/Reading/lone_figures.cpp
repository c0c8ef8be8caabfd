// A figure alone in its cell has no others beside it that tell its height, and a 1 may be any stroke. Where the cells above and below
// hold numbers, its ink tells: each upright stroke is a 1, and a round letter is a zero.
#include <algorithm>
#include <string_view>

#include "band_text.h"
#include "medians.h"

namespace reading {
namespace {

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

} // namespace

void read_lone_figures(const Ink &ink, std::span<const CellText> cells)
{
    constexpr float SURE = 99;                      // per cent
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
