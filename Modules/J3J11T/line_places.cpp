// What the place of a line among its neighbours tells.

#include "lines.h"

#include <algorithm>

namespace {

// Text that runs along a picture ends far from its column's end too, but line after line at the same place.
void find_short_lines(const std::vector<TextLine *> &lines, Span column)
{
    constexpr int FreeShare = 8, SamePlaceShare = 25; // of the column
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
        TextLine &line = *lines[i];
        const int next_word = lines[i + 1]->first_word;
        const int same_place = std::min(next_word, column.width() / SamePlaceShare);
        auto ends_near = [&](const TextLine &other) { return std::abs(line.right - other.right) < same_place; };
        const int room = column.right - line.right - next_word;
        const bool alone = !ends_near(*lines[i + 1]) && !(i > 0 && ends_near(*lines[i - 1]));
        const bool code = room > 0 && is_any_of(line.last, u"{}"); // of a program
        line.stops_short = code || (room > column.width() / FreeShare && alone && !line.divided);
    }
}

void find_hanging_lines(const std::vector<TextLine *> &lines)
{
    const TextLine *item = nullptr;
    for (TextLine *line : lines) {
        if (is_item(*line))
            item = line;
        else if (item && line->left <= item->left + item->first_word / 2)
            item = nullptr;
        line->hangs = item && item != line;
    }
}

} // namespace

void find_line_places(std::vector<TextParagraph> &paragraphs, Span column)
{
    const std::vector<TextLine *> lines = lines_of(paragraphs);
    find_short_lines(lines, column);
    find_hanging_lines(lines);
}
