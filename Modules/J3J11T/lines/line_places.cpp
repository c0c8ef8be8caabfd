// What the place of a line among its neighbours tells.

#include <algorithm>

#include "line_ends.h"
#include "lines.h"

namespace {

// Text that runs along a picture ends far from its column's end too, but line after line at the same place.
void find_short_lines(const std::vector<TextLine *> &lines, Span column)
{
    constexpr int FREE_SHARE = 8, SAME_PLACE_SHARE = 25; // of the column
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
        TextLine &line = *lines[i];
        const int nextWord = lines[i + 1]->firstWord;
        const int samePlace = std::min(nextWord, column.width() / SAME_PLACE_SHARE);
        auto endsNear = [&](const TextLine &other) { return std::abs(line.right - other.right) < samePlace; };
        const int room = column.right - line.right - nextWord;
        const bool alone = !endsNear(*lines[i + 1]) && !(i > 0 && endsNear(*lines[i - 1]));
        const bool code = room > 0 && is_any_of(line.last, u"{}"); // of a program
        line.stopsShort = code || (room > column.width() / FREE_SHARE && alone && !line.divided);
    }
}

void find_hanging_lines(const std::vector<TextLine *> &lines)
{
    const TextLine *item = nullptr;
    for (TextLine *line : lines) {
        if (is_item(*line))
            item = line;
        else if (item && line->left <= item->left + item->firstWord / 2)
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
