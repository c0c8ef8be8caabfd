// Lines of a text that are rows of a table: figures, or words that leave the same wide white free as those of the line above.
#include <algorithm>

#include "ATMTXT/page.h"
#include "chr.h"

namespace atm {

namespace {

// More figures than letters. Where a comma ends the line, it lists page numbers and goes on.
bool are_figures(const Page &page, const Line &line)
{
    constexpr uint16_t COMMA = 0x202C;
    int figures = 0, others = 0;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i)
        if (const uint16_t code = page.letters[i].code; ChrIsDigit(code))
            ++figures;
        else
            others += ChrIsAlpha(code) != 0;
    return figures > others && page.letters[line.lastLetter].code != COMMA;
}

struct White {
    int left, right;
};

// Between the words of a line, as wide as its letters are high and wider.
std::vector<White> wide_whites(const Page &page, const Line &line)
{
    std::vector<White> found;
    for (int i = line.firstLetter + 1; i <= line.lastLetter; ++i)
        if (const int left = page.letters[i].left, white = white_before(page, i);
            page.letters[i].spaces && white > line.maxHeight)
            found.push_back({left - white, left});
    return found;
}

// Where a line is set even, all of its spaces are alike.
bool has_uneven_gaps(const Line &line, const std::vector<White> &whites)
{
    constexpr int WIDER = 150; // hundredths of the narrowest
    return std::any_of(whites.begin(), whites.end(),
                       [&](const White &white) { return 100 * (white.right - white.left) > WIDER * line.minGap; });
}

} // namespace

bool are_rows(const Page &page, const Line &above, const Line &below)
{
    constexpr size_t FEWEST = 2; // spaces of a text may lie below each other once
    if (are_figures(page, above) && are_figures(page, below))
        return true;
    const std::vector<White> whites = wide_whites(page, above), others = wide_whites(page, below);
    const int height = std::max(above.maxHeight, below.maxHeight);
    size_t common = 0;
    for (const White &white : whites)
        common += std::any_of(others.begin(), others.end(), [&](const White &other) {
            return std::min(white.right, other.right) - std::max(white.left, other.left) > height;
        });
    return common >= FEWEST && (has_uneven_gaps(above, whites) || has_uneven_gaps(below, others));
}

} // namespace atm
