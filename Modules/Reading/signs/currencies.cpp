// Dollars and pounds are told by what their strokes do above and below the line.
#include <algorithm>

#include "chr.h"
#include "print/ink_rows.h"
#include "signs/signs.h"

namespace reading {
namespace {

// It ends above and below in its stroke, where an S, a 9 and others are round. Figures may be higher than capitals, too.
bool is_dollar(const PlacedLetter &letter, const PlacedLetter &capital, const PlacedLetter &figure)
{
    constexpr float HIGHER = 1.1f, SLIGHTLY = 1.03f, STROKE = 0.4f; // than the capital; of its width
    const std::vector<InkRow> rows = rows_of(letter);
    const int height = std::max(capital.box.height(), figure.box.height());
    const float higher = float(letter.box.height()) / float(height), width = float(letter.box.width());
    const bool hasEnds = letter.box.top < capital.box.top && letter.box.bottom > capital.box.bottom &&
                         float(rows[1].width()) < STROKE * width &&
                         float(rows[rows.size() - 2].width()) < STROKE * width; // the very ends of an S are narrow, too
    return is_any_of(letter, U"S") ? higher > HIGHER || (higher > SLIGHTLY && hasEnds) : higher > HIGHER && hasEnds;
}

} // namespace

// A dollar's stroke ends above and below it, where a pound sign has its broad foot.
void read_pounds(std::vector<PlacedLetter> &line)
{
    constexpr float BROAD = 0.7f; // of its width
    for (PlacedLetter &letter : line)
        if (letter.character.code == U'$' &&
            float(row_at(rows_of(letter), 0.96f).ink) > BROAD * float(letter.box.width()))
            letter.character.code = U'\u00A3';
}

// "US$ 5" comes out as "USS 5", and "C$7" as "C97".
void read_dollars(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"S9358os";
    constexpr size_t MOST = 2; // letters of a country
    const auto is_capital = [&](size_t i) { return ChrIsUpper(U2I(char16_t(line[i].character.code))); };
    for (size_t first = 0; first + 2 < line.size(); ++first) {
        if (first > 0 && !line[first].character.startsWord)
            continue;
        for (size_t i = first + 1; i + 1 < line.size() && i - first <= MOST && !line[i].character.startsWord; ++i)
            if (is_capital(i - 1) && is_figure(line[i + 1]) && is_any_of(line[i], MISTAKEN) &&
                is_dollar(line[i], line[i - 1], line[i + 1])) {
                line[i].character.code = U'$';
                break;
            }
    }
}

} // namespace reading
