// What the place of a line among its neighbours tells.

#include "lines.h"

namespace {

// Text that runs along a picture ends far from its column's end too, but line after line at about the same place.
void find_short_lines(const std::vector<TextLine *> &lines, Span column)
{
    constexpr int FreeShare = 4; // of the column
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
        TextLine &line = *lines[i];
        const TextLine &next = *lines[i + 1];
        auto ends_near = [&](const TextLine &other) { return std::abs(line.right - other.right) < next.first_word; };
        const bool far = line.right + next.first_word + column.width() / FreeShare < column.right;
        line.stops_short = far && !line.divided && !ends_near(next) && !(i > 0 && ends_near(*lines[i - 1]));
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
