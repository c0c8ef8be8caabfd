// A colon is lower than the figures beside it, and white from side to side in its middle, as no figure is.
#include "print/ink_rows.h"
#include "signs/signs.h"

namespace reading {
namespace {

bool is_colon(const PlacedLetter &letter, int figure)
{
    constexpr int LOW = 85, NARROW = 50; // hundredths of a figure's height
    constexpr int LEAST_WHITE = 4;       // a quarter of the rows
    if (100 * letter.box.height() > LOW * figure || 100 * letter.box.width() > NARROW * figure)
        return false;
    const std::vector<InkRow> rows = rows_of(letter);
    const auto white = std::ranges::count(rows, 0, &InkRow::ink);
    return LEAST_WHITE * white >= std::ssize(rows) && row_at(rows, 0.5f).ink == 0;
}

} // namespace

void read_colons_between_figures(std::vector<PlacedLetter> &line)
{
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const PlacedLetter &before = line[i - 1], &behind = line[i + 1];
        if (is_figure(before) && is_figure(line[i]) && is_figure(behind) && !line[i].character.startsWord &&
            !behind.character.startsWord && is_colon(line[i], std::min(before.box.height(), behind.box.height())))
            line[i].character.code = U':';
    }
}

} // namespace reading
