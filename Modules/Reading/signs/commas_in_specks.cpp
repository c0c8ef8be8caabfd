#include <algorithm>

#include "print/ink_rows.h"
#include "signs/signs.h"

namespace reading {

void read_faint_tails(std::vector<PlacedLetter> &line)
{
    constexpr int SHORTEST = 2; // pixels
    for (PlacedLetter &letter : line) {
        char32_t &code = letter.character.code;
        if (code != U'.' && code != U':')
            continue;
        const std::vector<InkRow> rows = rows_of(letter);
        const int width = std::ranges::max(rows, {}, &InkRow::ink).ink;
        const auto foot =
            std::find_if(rows.rbegin(), rows.rend(), [=](const InkRow &row) { return 2 * row.ink > width; });
        if (foot - rows.rbegin() >= std::max(SHORTEST, width / 2))
            code = code == U'.' ? U',' : U';';
    }
}

} // namespace reading
