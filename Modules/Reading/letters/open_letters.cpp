#include <algorithm>
#include <span>

#include "letters/letters.h"
#include "print/ink_rows.h"

namespace reading {

// No row is a bar, and the right side is white between the two ends of the bow, which reach as far as an e's.
bool is_open(const PlacedLetter &letter)
{
    constexpr size_t READABLE = 13;                                                  // pixels
    constexpr float TOP = 0.14f, FOOT = 0.85f, EYE = 0.24f, FROM = 0.4f, TO = 0.62f; // of the height
    constexpr float ENDS = 0.7f, OPEN = 0.5f, BAR = 0.7f;                            // of the width
    const std::vector<InkRow> rows = rows_of(letter);
    const float width = float(letter.box.width());
    const auto reach = [&](const InkRow &row) { return float(row.right) / width; };
    const auto between = [&](float from, float to) {
        return std::span(rows).subspan(size_t(from * float(rows.size())), size_t((to - from) * float(rows.size())));
    };
    return rows.size() >= READABLE && 2 * letter.box.height() <= 3 * letter.box.width() &&
           reach(row_at(rows, TOP)) >= ENDS && reach(row_at(rows, FOOT)) >= ENDS &&
           std::ranges::none_of(between(FROM, TO), [&](const InkRow &row) { return reach(row) > OPEN; }) &&
           std::ranges::none_of(between(EYE, TO), [&](const InkRow &row) { return float(row.ink) > BAR * width; });
}

namespace {

// Units are in no list, or look like other words: "25 pcs" like "25 pes".
bool is_in_unit(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr size_t MOST = 3; // letters before
    const size_t letter = i;
    while (i > 0 && !line[i].character.startsWord)
        --i;
    return i > 0 && letter - i <= MOST && line[i - 1].character.code >= U'0' && line[i - 1].character.code <= U'9';
}

} // namespace

void read_open_letters(std::vector<PlacedLetter> &line)
{
    constexpr float SURE = 98.6f; // of an e; a c is taken for one with 98.4 at most
    std::vector<PlacedLetter *> open;
    size_t closed = 0;
    for (size_t i = 0; i < line.size(); ++i)
        if (PlacedLetter &letter = line[i]; letter.character.code == U'e') {
            if (!is_open(letter))
                ++closed;
            else if ((!letter.character.known || is_in_unit(line, i)) && letter.character.confidence < SURE)
                open.push_back(&letter);
            else
                return; // bars were lost here
        }
    if (open.size() <= std::max<size_t>(1, closed))
        for (PlacedLetter *letter : open)
            letter->character.code = U'c';
}

} // namespace reading
