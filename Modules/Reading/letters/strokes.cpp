#include "letters/strokes.h"

#include <algorithm>

#include "print/ink_rows.h"

namespace reading {

bool is_upright_stroke(const PlacedLetter &letter)
{
    const char32_t code = letter.character.code;
    return code == U'l' || code == U'1' || code == U'|' ||
           (code == U'i' && int(letter.ink.size()) >= letter.box.height());
}

bool is_unbroken(const PlacedLetter &letter)
{
    return std::ranges::none_of(rows_of(letter), [](const InkRow &row) { return row.ink == 0; });
}

bool has_flag(const PlacedLetter &letter)
{
    constexpr float SHORTEST = 0.08f; // heights of the letter
    const std::vector<InkRow> rows = rows_of(letter);
    const InkRow &middle = row_at(rows, 0.6f);
    int left = middle.left, right = middle.right;
    for (size_t i = 0; i < rows.size() / 3; ++i) {
        left = std::min(left, rows[i].left);
        right = std::max(right, rows[i].right);
    }
    return right - middle.right <= 1 && float(middle.left - left) / float(letter.box.height()) > SHORTEST;
}

} // namespace reading
