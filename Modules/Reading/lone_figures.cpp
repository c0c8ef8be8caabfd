// A figure or a numeral alone in its cell has no others beside it that tell its height, and may be any strokes. Its ink tells how many
// they are, and the cells above and below what they mean: ones among numbers, and else the groups I, II and III. Where nothing but white
// parts the columns, a line holds several cells.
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

// What stands apart in a line.
struct Cell {
    size_t line;
    std::vector<uint32_t> blobs;
    Box box;
    CharacterLine read;
    bool isNew = false; // what was read
};

void read_anew(Cell &cell, char32_t code, std::span<const Box> places)
{
    cell.read.clear();
    for (const Box &place : places)
        cell.read.push_back({code, place, SURE, cell.read.empty()});
    cell.isNew = true;
}

std::vector<Cell> cells_of(const Ink &ink, const LineText &text, size_t line)
{
    constexpr float APART = 1.5f; // heights of a letter
    std::vector<uint32_t> blobs(text.blobs.begin(), text.blobs.end());
    std::ranges::sort(blobs, {}, [&](uint32_t blob) { return ink.blobs[blob].box.left; });
    const int apart = int(APART * float(median_height(ink, blobs)));
    std::vector<Cell> cells;
    for (const uint32_t blob : blobs) {
        const Box &box = ink.blobs[blob].box;
        if (cells.empty() || box.left - cells.back().box.right > apart)
            cells.push_back({line, {}, {}, {}});
        cells.back().blobs.push_back(blob);
        cells.back().box.add(box);
    }
    for (const CharacterLine &read : *text.read)
        for (const Character &character : read) {
            const auto distance = [&](const Cell &cell) {
                const int middle = (character.rough.left + character.rough.right) / 2;
                return std::max({0, cell.box.left - middle, middle - cell.box.right});
            };
            std::ranges::min_element(cells, {}, distance)->read.push_back(character);
        }
    return cells;
}

bool may_be_figures(const CharacterLine &line) { return has_only(line, STROKES) || has_only(line, ROUND); }

// What the numbers of a column have in common.
struct Numbers {
    int left = INT32_MAX, right = 0;
    std::vector<int> heights; // of their figures
    int count = 0, others = 0;
};

Numbers numbers_of(const Ink &ink, std::span<const Cell> cells)
{
    Numbers numbers;
    for (const Cell &cell : cells) {
        if (!is_number(cell.read)) {
            numbers.others += !may_be_figures(cell.read);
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

// By the ink, as those of a U or an n are one piece, or by what was read.
bool are_told(const Ink &ink, const Cell &cell, const std::vector<Box> &strokes, std::u32string_view misread)
{
    const auto is_high = [&](uint32_t blob) { return 5 * ink.blobs[blob].box.height() > 4 * cell.box.height(); };
    return has_only(cell.read, misread) ||
           (strokes.size() == cell.blobs.size() && std::ranges::all_of(cell.blobs, is_high));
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

// Where most cells hold nothing but strokes.
void read_numerals(const Ink &ink, std::span<Cell> cells)
{
    constexpr std::u32string_view MISREAD = U"1Il|[]i!jJHUNTt\"'";
    constexpr size_t LONGEST = 3;
    constexpr float FLAG = 0.03f; // the shortest, on average
    std::vector<std::pair<Cell *, std::vector<Box>>> numerals;
    size_t others = 0, ones = 0, unread = 0, most = 0;
    float flags = 0;
    for (Cell &cell : cells) {
        std::vector<Box> strokes = upright_strokes(ink, cell.blobs, cell.box);
        if (strokes.empty() || strokes.size() > LONGEST || !are_told(ink, cell, strokes, MISREAD)) {
            others += !cell.read.empty();
            continue;
        }
        unread += cell.read.empty(); // pieces of a frame, perhaps
        ones += !cell.read.empty() && has_only(cell.read, U"1");
        flags += flag_of(ink, cell.blobs, cell.box, strokes);
        most = std::max(most, strokes.size());
        numerals.emplace_back(&cell, std::move(strokes));
    }
    const bool areOnes = 2 * ones >= numerals.size() || flags > FLAG * float(numerals.size());
    if (areOnes || numerals.size() <= std::max<size_t>(most > 1 ? 1 : 2, others) || 2 * unread > numerals.size())
        return;
    for (auto &[cell, strokes] : numerals)
        if (strokes.size() > 1 || cell->read.empty() || !has_only(cell->read, U"1Il")) // an l may be a litre
            read_anew(*cell, U'I', strokes);
}

void read_figures(const Ink &ink, std::span<Cell> cells)
{
    constexpr float LOWEST = 0.7f, HIGHEST = 1.08f; // of the others; old-style ones are low
    constexpr float BESIDE = 0.25f;                 // their column; ruling lines are farther away
    const Numbers numbers = numbers_of(ink, cells);
    if (numbers.count == 0 || numbers.others > numbers.count)
        return;
    const float height = float(median(numbers.heights));
    const int beside = int(BESIDE * height);
    for (Cell &cell : cells) {
        const Box box = cell.box;
        if (box.left < numbers.left - beside || box.right > numbers.right + beside ||
            float(box.height()) < LOWEST * height || float(box.height()) > HIGHEST * height)
            continue;
        if (has_only(cell.read, STROKES)) {
            const std::vector<Box> strokes = upright_strokes(ink, cell.blobs, box);
            if (!strokes.empty() && are_told(ink, cell, strokes, U"1Il|]i!j"))
                read_anew(cell, U'1', strokes);
        } else if (cell.read.size() == 1 && has_only(cell.read, ROUND)) {
            read_anew(cell, U'0', {&box, 1});
        }
    }
}

// In the order in which it was read: Arabic goes from right to left.
void put_together(std::span<Cell> cells, size_t line, std::vector<CharacterLine> &read)
{
    const bool isFromRight =
        !read.empty() && !read.front().empty() && read.front().front().rough.left > read.front().back().rough.left;
    read.assign(1, {});
    for (size_t i = 0; i < cells.size(); ++i)
        if (Cell &cell = cells[isFromRight ? cells.size() - 1 - i : i]; cell.line == line)
            std::ranges::move(cell.read, std::back_inserter(read.front()));
}

} // namespace

void read_lone_signs(const Ink &ink, std::span<const LineText> lines, const std::string &allowed)
{
    std::vector<Cell> cells;
    for (size_t i = 0; i < lines.size(); ++i)
        if (lines[i].read->size() < 2)
            std::ranges::move(cells_of(ink, lines[i], i), std::back_inserter(cells));
    std::ranges::sort(cells, {}, [](const Cell &cell) { return cell.box.left; });
    for (size_t first = 0, end; first < cells.size(); first = end) {
        int right = cells[first].box.right;
        for (end = first + 1; end < cells.size() && cells[end].box.left < right; ++end)
            right = std::max(right, cells[end].box.right);
        const std::span<Cell> column = std::span(cells).subspan(first, end - first);
        if (!lacks_any_of(allowed, "I"))
            read_numerals(ink, column);
        if (!lacks_any_of(allowed, "01"))
            read_figures(ink, column);
    }
    std::vector<bool> isNew(lines.size());
    for (const Cell &cell : cells)
        isNew[cell.line] = isNew[cell.line] || cell.isNew;
    for (size_t i = 0; i < lines.size(); ++i)
        if (isNew[i])
            put_together(cells, i, *lines[i].read);
}

} // namespace reading
