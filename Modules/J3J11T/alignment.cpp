// Which text is centred or stands on the right.

#include "lines.h"

#include <algorithm>

namespace {

enum { Left, Right, Centre };

// Where a line stands between the edges of its column.
int place_in_column(const TextLine &line, Span column)
{
    constexpr int NearShare = 20;
    const int near = column.width() / NearShare;
    const int before = line.left - column.left, behind = column.right - line.right;
    if (std::abs(before - behind) < near && before > 2 * near)
        return Centre;
    return behind < near && before > column.width() / 2 ? Right : Left;
}

} // namespace

// Lines set to the right or the middle end where they are meant to when there was room for the next word. Text
// beside a picture or a drop capital looks as if it were set to the right, but most of its lines are full.
void check_alignment(TextParagraph &paragraph)
{
    auto &lines = paragraph.lines;
    if (paragraph.alignment != Right && paragraph.alignment != Centre)
        return;
    std::vector<int> widths;
    for (const TextLine &line : lines)
        widths.push_back(line.right - line.left);
    std::sort(widths.rbegin(), widths.rend());
    const int widest = widths[widths.size() > 3 ? 1 : 0]; // a stray mark may lengthen one line
    size_t early = 0;
    for (size_t i = 0; i + 1 < lines.size(); ++i)
        early += !lines[i].divided && lines[i].right - lines[i].left + lines[i + 1].first_word * 5 / 4 < widest;
    if (2 * early >= lines.size() - 1) {
        for (size_t i = 0; i + 1 < lines.size(); ++i)
            lines[i].kept = !lines[i].divided;
    } else if (paragraph.alignment == Right) {
        paragraph.alignment = Left;
    }
}

// Titles, dates and signatures: all lines are centred or stand on the right, each with a left edge of its own.
void align_in_column(TextParagraph &paragraph, Span column)
{
    constexpr int SameEdgeShare = 250, FullShare = 40;
    auto &lines = paragraph.lines;
    const int left = lines.front().left, place = place_in_column(lines.front(), column);
    if (paragraph.alignment == Centre && left - column.left < column.width() / FullShare)
        paragraph.alignment = Left; // a hanging indent
    const bool one_place = std::all_of(lines.begin(), lines.end(),
                                       [=](const TextLine &line) { return place_in_column(line, column) == place; });
    const bool one_edge = std::all_of(lines.begin() + 1, lines.end(), [=](const TextLine &line) {
        return std::abs(line.left - left) < column.width() / SameEdgeShare;
    });
    if (place == Left || !one_place || (lines.size() > 1 && one_edge))
        return;
    paragraph.alignment = place;
    for (size_t i = 0; i + 1 < lines.size(); ++i)
        lines[i].kept |= !lines[i].divided && !goes_on(lines[i + 1]);
}
