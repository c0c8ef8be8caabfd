#include <algorithm>
#include <string_view>

#include "signs/signs.h"

namespace reading {
namespace {

// The second slash of "http://www" is taken for an A as narrow and as high as the first.
void read_slashes(std::vector<PlacedLetter> &line)
{
    for (size_t i = 2; i < line.size(); ++i) {
        const PlacedLetter &slash = line[i - 1];
        if (line[i - 2].character.code == U':' && slash.character.code == U'/' && !line[i].character.startsWord &&
            std::abs(line[i].box.width() - slash.box.width()) <= 1 &&
            std::abs(line[i].box.height() - slash.box.height()) <= 1)
            line[i].character.code = U'/';
    }
}

bool has_ink_in_middle(const PlacedLetter &letter)
{
    const Box &box = letter.box;
    const Box middle = {box.left + box.width() * 2 / 5, box.top + box.height() * 2 / 5, box.right - box.width() * 2 / 5,
                        box.bottom - box.height() * 2 / 5};
    return std::any_of(letter.ink.begin(), letter.ink.end(), [&](const Run &run) {
        return run.y >= middle.top && run.y < middle.bottom && run.left < middle.right && run.right > middle.left;
    });
}

// A round letter in the middle of a word that goes on like "tug.org".
void read_at_signs(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view ROUND = U"OQ\u00A9\u00AE";
    const auto is_small = [&](size_t i) { return line[i].character.code >= U'a' && line[i].character.code <= U'z'; };
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        if (ROUND.find(line[i].character.code) == ROUND.npos || line[i].character.startsWord ||
            line[i + 1].character.startsWord || !is_small(i - 1) || !is_small(i + 1) || !has_ink_in_middle(line[i]))
            continue;
        size_t dot = i + 1;
        while (dot + 1 < line.size() && !line[dot].character.startsWord && line[dot].character.code != U'.')
            ++dot;
        if (line[dot].character.code == U'.' && dot + 1 < line.size() && !line[dot + 1].character.startsWord &&
            is_small(dot + 1))
            line[i].character.code = U'@';
    }
}

} // namespace

void correct_address_signs(std::vector<PlacedLetter> &line, std::string_view allowed)
{
    if (allowed.empty() || allowed.find('/') != allowed.npos)
        read_slashes(line);
    if (allowed.empty() || allowed.find('@') != allowed.npos)
        read_at_signs(line);
}

} // namespace reading
