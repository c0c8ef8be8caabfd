// An accent stands above a white row. On 1,500 letters of 16 languages a grave one leans to the right by 0.08 of the letter's
// height and more, an acute one to the left by 0.05; a diaeresis has two parts from its top on, a circumflex at its foot only.
#include "accents.h"

#include <string_view>

#include "ink_rows.h"

namespace reading {
namespace {

enum Accent { GRAVE, ACUTE, CIRCUMFLEX, DIAERESIS, ACCENTS };
constexpr std::u32string_view LETTERS = U"àáâäèéêëìíîïòóôöùúûüÀÁÂÄÈÉÊËÌÍÎÏÒÓÔÖÙÚÛÜ";

// ACCENTS where the ink does not tell.
Accent accent_of(const PlacedLetter &letter)
{
    constexpr float MOST = 0.4f, LEANS = 0.06f; // of the letter's height
    const float height = float(letter.box.height());
    const std::vector<InkRow> rows = rows_of(letter);
    const auto end = std::ranges::find(rows, 0, &InkRow::ink);
    const std::span<const InkRow> accent(rows.begin(), end);
    if (end == rows.end() || accent.size() < 3 || float(accent.size()) > MOST * height)
        return ACCENTS;
    const auto is_parted = [](const InkRow &row) { return row.ink < row.width(); };
    const size_t parted = size_t(std::ranges::count_if(accent, is_parted));
    const auto middle = [](const InkRow &row) { return float(row.left + row.right) / 2; };
    const float lean = middle(accent.back()) - middle(accent.front());
    if (std::abs(lean) <= LEANS * height)
        return 4 * parted > 3 * accent.size()                           ? DIAERESIS
               : is_parted(accent.back()) && !is_parted(accent.front()) ? CIRCUMFLEX
                                                                        : ACCENTS;
    return parted > 0 ? ACCENTS : lean > 0 ? GRAVE : ACUTE;
}

} // namespace

void correct_accents(std::vector<PlacedLetter> &line)
{
    for (PlacedLetter &letter : line)
        if (const size_t place = LETTERS.find(letter.character.code); place != LETTERS.npos)
            if (const Accent accent = accent_of(letter); accent != ACCENTS)
                letter.character.code = LETTERS[place - place % ACCENTS + accent];
}

} // namespace reading
