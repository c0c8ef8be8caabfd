// Small Roman numerals: the models know few of them, and see other words of strokes.
#include <algorithm>
#include <span>

#include "letters/letters.h"
#include "letters/strokes.h"
#include "print/ink_rows.h"

namespace reading {
namespace {

// A stroke with a dot above it. Specks over an l make it higher than the line's other letters.
bool has_dot(const PlacedLetter &letter, float tall)
{
    constexpr float HIGHEST = 1.1f, DOT = 0.3f, APART = 0.25f,
                    WIDEST = 0.5f; // of the line's tall letters; of its height
    const std::vector<InkRow> rows = rows_of(letter);
    const auto hasInk = [](const InkRow &row) { return row.ink > 0; };
    const auto dot = std::ranges::find_if_not(rows, hasInk), stem = std::find_if(dot, rows.end(), hasInk);
    const float height = float(rows.size());
    const auto widest =
        std::max_element(rows.begin(), dot, [](const InkRow &a, const InkRow &b) { return a.width() < b.width(); });
    return stem != rows.end() && height <= HIGHEST * tall && float(dot - rows.begin()) <= DOT * height &&
           float(stem - dot) <= APART * height && widest->width() > 1 && float(widest->width()) <= WIDEST * height;
}

} // namespace

// Page numbers like "vii" and "iii" come out as "Vil" and "111": the models know few words of strokes. Beside an i, whose dot
// is as high as a capital, a small v or x is told by its size.
void read_small_numerals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view STROKES = U"l1I|", LARGE = U"VX", SMALL = U"vx";
    constexpr float LOW = 0.85f; // of an i
    const float tall = tall_height(line);
    const auto is_part = [&](const PlacedLetter &letter) {
        const char32_t code = letter.character.code;
        return code == U'i' || STROKES.find(code) != STROKES.npos || LARGE.find(code) != LARGE.npos ||
               SMALL.find(code) != SMALL.npos;
    };
    for (size_t first = 0, end; first < line.size(); first = end) {
        for (end = first + 1; end < line.size() && !line[end].character.startsWord;)
            ++end;
        const std::span<PlacedLetter> word(line.data() + first, end - first);
        if (!std::ranges::all_of(word, is_part))
            continue;
        int dotted = 0; // height of an i
        for (PlacedLetter &letter : word)
            if (letter.character.code == U'i' ||
                (STROKES.find(letter.character.code) != STROKES.npos && has_dot(letter, tall))) {
                letter.character.code = U'i';
                dotted = std::max(dotted, letter.box.height());
            }
        for (PlacedLetter &letter : word)
            if (const size_t place = LARGE.find(letter.character.code);
                place != LARGE.npos && float(letter.box.height()) < LOW * float(dotted))
                letter.character.code = SMALL[place];
    }
}

} // namespace reading
