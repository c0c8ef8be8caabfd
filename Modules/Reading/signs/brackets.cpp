#include <cstdlib>
#include <utility>

#include "signs/signs.h"

namespace reading {
namespace {

// What begins with a [ and ends with a bar as high ends with a ]: the hooks of a thin one are easily overlooked.
void close_square_ones(std::vector<PlacedLetter> &line)
{
    const PlacedLetter *open = nullptr; // in the same word
    for (size_t i = 0; i < line.size(); ++i) {
        Character &character = line[i].character;
        if (character.startsWord || character.code == U']')
            open = nullptr;
        if (character.code == U'[')
            open = &line[i];
        const bool ends = i + 1 == line.size() || line[i + 1].character.startsWord;
        if (open && ends && character.code == U'|' &&
            std::abs(line[i].box.height() - open->box.height()) * 10 <= open->box.height())
            character.code = U']';
    }
}

// "{in Europe)" and "(in Europe}": the one that is less sure takes the shape of the other. Where one has no partner on the line, it
// may have been misread, and nothing tells which ones belong together.
void pair_round_ones(std::vector<PlacedLetter> &line)
{
    std::vector<Character *> open;
    std::vector<std::pair<Character *, Character *>> pairs;
    for (PlacedLetter &letter : line)
        if (is_any_of(letter, U"({")) {
            open.push_back(&letter.character);
        } else if (is_any_of(letter, U")}")) {
            if (open.empty())
                return;
            pairs.emplace_back(open.back(), &letter.character);
            open.pop_back();
        }
    if (!open.empty())
        return;
    for (const auto &[first, last] : pairs) {
        const bool isRound = first->confidence > last->confidence ? first->code == U'(' : last->code == U')';
        first->code = isRound ? U'(' : U'{';
        last->code = isRound ? U')' : U'}';
    }
}

} // namespace

void correct_brackets(std::vector<PlacedLetter> &line)
{
    close_square_ones(line);
    pair_round_ones(line);
}

} // namespace reading
