// Signs between numbers that most models do not know, or see only there: ±, × and ^.
#include <algorithm>

#include "print/ink_rows.h"
#include "signs/signs.h"

namespace reading {
namespace {

// Two bars, and a stem in the middle above the first one.
bool is_plus_minus(const PlacedLetter &letter)
{
    constexpr float NARROWEST = 0.5f, WIDEST = 1.25f;            // of its height
    constexpr float BAR = 0.75f, STEM = 0.4f, ASIDE = 0.15f;     // of its width
    constexpr float HIGHEST = 0.2f, LOWEST = 0.55f, FOOT = 0.7f; // of its height: where the bars are
    const float width = float(letter.box.width()), height = float(letter.box.height());
    if (width < NARROWEST * height || width > WIDEST * height)
        return false;
    const std::vector<InkRow> rows = rows_of(letter);
    const auto is_bar = [&](const InkRow &row) { return float(row.ink) > BAR * width; };
    const auto is_stem = [&](const InkRow &row) {
        return row.ink > 0 && float(row.width()) < STEM * width &&
               std::abs(float(row.left + row.right) - width) < 2 * ASIDE * width;
    };
    const auto first = std::ranges::find_if(rows, is_bar), end = std::find_if_not(first, rows.end(), is_bar);
    const auto second = std::find_if(end, rows.end(), is_bar);
    const auto place = [&](auto row) { return float(row - rows.begin()) / height; };
    return second != rows.end() && place(first) > HIGHEST && place(first) < LOWEST && place(second) > FOOT &&
           4 * std::count_if(rows.begin(), first, is_stem) >= 3 * (first - rows.begin()) &&
           std::any_of(end, second, [&](const InkRow &row) { return row.ink == 0 || is_stem(row); });
}

// The strokes of a multiplication sign end in corners, those of an x flat or in serifs.
bool ends_in_corners(const PlacedLetter &letter)
{
    constexpr float CORNER = 0.6f; // of the ink between end and middle
    const std::vector<InkRow> rows = rows_of(letter);
    return float(rows.front().ink + rows.back().ink) <
           CORNER * float(row_at(rows, 0.25f).ink + row_at(rows, 0.74f).ink);
}

// Narrow in the middle, and open above and below.
bool is_cross(const PlacedLetter &letter)
{
    constexpr float WAIST = 0.45f, WIDE = 0.65f, OPEN = 0.2f; // of its width
    const std::vector<InkRow> rows = rows_of(letter);
    const float width = float(letter.box.width());
    const auto is_open = [&](float at) {
        const InkRow &row = row_at(rows, at);
        return float(row.width()) > WIDE * width && float(row.width() - row.ink) > OPEN * width;
    };
    return float(row_at(rows, 0.5f).width()) < WAIST * width && is_open(0.12f) && is_open(0.88f);
}

} // namespace

// The two strokes of a ^ fall away from its tip; those of a quotation mark stand side by side, and a star is as high as wide.
void read_carets(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"*\"\u201C\u201D";
    constexpr float FLAT = 0.65f, TIP = 0.4f, MIDDLE = 0.7f, FOOT = 0.85f, STROKES = 0.65f; // of its width
    for (PlacedLetter &letter : line) {
        const float width = float(letter.box.width());
        if (MISTAKEN.find(letter.character.code) == MISTAKEN.npos || float(letter.box.height()) > FLAT * width)
            continue;
        const std::vector<InkRow> rows = rows_of(letter);
        const InkRow &foot = row_at(rows, 0.8f);
        if (float(rows.front().width()) < TIP * width && float(row_at(rows, 0.4f).width()) <= MIDDLE * width &&
            float(foot.width()) > FOOT * width && float(foot.ink) < STROKES * width)
            letter.character.code = U'^';
    }
}

// The models know none, and see a plus, a 4 or a pound sign, often without a space beside it. A small t on a dark scan has its
// shape, and a pound sign too, but as high as figures and narrower.
void mark_plus_minus(std::vector<PlacedLetter> &line)
{
    constexpr float LOW = 0.92f, BROAD = 0.9f, SPACE = 0.4f; // of the next figure; of its own height
    const auto may_be = [&](size_t i) {
        const Box &box = line[i].box;
        return is_any_of(line[i], U"+=") || (is_any_of(line[i], U"4A\u00A3") && i + 1 < line.size() &&
                                             (float(box.height()) < LOW * float(line[i + 1].box.height()) ||
                                              float(box.width()) > BROAD * float(box.height())));
    };
    for (size_t i = 0; i < line.size(); ++i) {
        PlacedLetter &letter = line[i];
        if (!may_be(i) || !is_plus_minus(letter))
            continue;
        letter.character.code = U'\u00B1';
        const float space = SPACE * float(letter.box.height());
        if (i > 0 && float(gap(line[i - 1], letter)) > space)
            letter.character.startsWord = true;
        if (i + 1 < line.size() && letter.character.startsWord && float(gap(letter, line[i + 1])) > space)
            line[i + 1].character.startsWord = true;
    }
}

// Between two numbers; raised, or smaller than an x, or with other ends. "0x80" is one number.
void read_times(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"X*\u00AB";
    constexpr float RAISED = 0.08f, SMALL = 0.55f, LOW = 0.8f; // heights of a digit
    const float tall = tall_height(line);                      // old figures are lower
    const auto is_prefix = [&](size_t i) {
        return is_any_of(line[i - 1], U"0") && (i == 1 || line[i - 1].character.startsWord) &&
               !line[i].character.startsWord && !line[i + 1].character.startsWord;
    };
    for (size_t i = 1; i + 1 < line.size(); ++i)
        if (MISTAKEN.find(line[i].character.code) != MISTAKEN.npos && is_figure(line[i - 1]) &&
            is_figure(line[i + 1]) && float(line[i].box.height()) < LOW * tall && is_cross(line[i]))
            line[i].character.code = U'\u00D7';
    for (size_t i = 1; i + 1 < line.size(); ++i)
        if (line[i].character.code == U'x' && is_figure(line[i - 1]) && is_figure(line[i + 1]) && !is_prefix(i)) {
            const Box &before = line[i - 1].box, &after = line[i + 1].box;
            const float height = float(std::min(before.height(), after.height()));
            if (float(std::min(before.bottom, after.bottom) - line[i].box.bottom) > RAISED * height ||
                float(line[i].box.height()) < SMALL * height || ends_in_corners(line[i]))
                line[i].character.code = U'\u00D7';
        }
}

} // namespace reading
