// Letters that were read by themselves take the place of what the line had there.
#pragma once

#include <algorithm>
#include <vector>

#include "print/place.h"

namespace reading {

// Letters beside them lose only the ink that they had there.
inline void put_letters(std::vector<PlacedLetter> &line, const Box &place, std::vector<PlacedLetter> letters)
{
    const auto is_there = [&](const Run &run) {
        return run.y >= place.top && run.y < place.bottom && run.left >= place.left && run.right <= place.right;
    };
    for (PlacedLetter &letter : line)
        if (std::ranges::any_of(letter.ink, is_there)) {
            PlacedLetter rest{letter.character, {}, {}};
            for (const Run &run : letter.ink)
                if (!is_there(run))
                    rest.take(run);
            letter = std::move(rest);
        }
    std::erase_if(line, [](const PlacedLetter &letter) { return letter.ink.empty(); });
    for (PlacedLetter &letter : letters)
        letter.character.startsWord = false;
    const auto next = std::ranges::find_if(line, [&](const PlacedLetter &l) { return l.box.left >= place.left; });
    line.insert(next, letters.begin(), letters.end());
}

} // namespace reading
