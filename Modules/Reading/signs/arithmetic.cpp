// Signs between numbers that most models do not know, or see only there: × and ^.
#include <algorithm>

#include "print/ink_rows.h"
#include "signs/signs.h"

namespace reading {
namespace {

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
