// Which lines close their paragraph.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "line_ends.h"
#include "lines.h"

namespace {

// How far the lines around one reach; text beside a picture has less room than the text below it.
int room_around(const std::vector<int> &rightEnds, size_t line)
{
    constexpr size_t AROUND = 2;
    const size_t first = line - std::min(line, AROUND), end = std::min(line + AROUND + 1, rightEnds.size());
    return *std::max_element(rightEnds.begin() + std::ptrdiff_t(first), rightEnds.begin() + std::ptrdiff_t(end));
}

int size_of(const TextLine &line)
{
    TextParagraph alone;
    alone.runs = line.runs;
    return alone.size();
}

bool begins_bold(const TextLine &line)
{
    constexpr size_t FEWEST_LETTERS = 4;
    return line.runs.front().style.bold && line.runs.front().text.size() >= FEWEST_LETTERS;
}

// Whether a date or a label begins to the left of hanging text, which goes on behind it at its own place.
bool begins_entry(const TextLine &line, const TextLine &next)
{
    return next.left + 2 * next.height < line.left && std::ranges::any_of(next.gaps, [&](const TextGap &gap) {
               return 2 * std::abs(gap.place - line.left) < next.height;
           });
}

// Whether the line below alone stands further in, as the first one of a paragraph does; text beside a picture stays there, and
// below the first line of its paragraph that hangs, as in a list of books.
bool is_indented_below(const TextParagraph &paragraph, size_t i)
{
    const auto &lines = paragraph.lines;
    const TextLine &line = lines[i], &next = lines[i + 1];
    const auto indented = [&](const TextLine &other) { return next.left > other.left + next.height / 2; };
    return i > 0 && paragraph.alignment != CENTRE && paragraph.alignment != RIGHT && indented(line) &&
           (i + 2 == lines.size() || indented(lines[i + 2]));
}

// A line closes a paragraph where letters of another size, an item or a new sentence begin below it. A list may end
// its lines where it likes. Below a space a sentence is new, even if the line above is full.
bool closes_paragraph(const TextParagraph &paragraph, size_t i, int room, bool inList, int usualDistance)
{
    const TextLine &line = paragraph.lines[i], &next = paragraph.lines[i + 1];
    constexpr int FARTHEST = 3; // heights of a line, unless all lines stand as far apart
    const bool isFar = next.baseline - line.baseline > FARTHEST * std::max(line.height, next.height) &&
                       (usualDistance == 0 || has_space_above(line, next, usualDistance));
    if (line.stopsShort || ends_program_line(line, next, room) || !share_ground(line, next) ||
        begins_entry(line, next) || isFar)
        return true;
    if (leads_to_number(line) &&
        std::none_of(paragraph.lines.begin() + std::ptrdiff_t(i) + 1, paragraph.lines.end(), leads_to_number))
        return true; // below a list of prices
    const bool sentenceEnds = ends_sentence(line), early = ends_early(line, next, room);
    if (line.divided || (goes_on(next) && !(sentenceEnds && early)))
        return false;
    const int size = size_of(line), nextSize = size_of(next);
    if (4 * std::abs(size - nextSize) > std::max(size, nextSize))
        return true;
    if (is_item(next) && (is_item(paragraph.lines.front()) || next.left + next.firstWord < line.left))
        return true;
    if (inList)
        return false;
    const bool hasHeads = begins_bold(next) && begins_bold(paragraph.lines.front()) && !line.runs.back().style.bold;
    return sentenceEnds &&
           (early || hasHeads || has_space_above(line, next, usualDistance) || is_indented_below(paragraph, i));
}

} // namespace

bool ends_early(const TextLine &line, const TextLine &next, int room)
{
    return !line.divided && line.right + next.firstWord * 5 / 4 < room;
}

bool has_space_above(const TextLine &above, const TextLine &line, int usualDistance)
{
    return usualDistance > 0 && 5 * (line.baseline - above.baseline) > 6 * usualDistance;
}

void split_paragraphs(std::vector<TextParagraph> &paragraphs, bool inList, int usualDistance)
{
    std::vector<int> rightEnds;
    for (const TextLine *line : lines_of(paragraphs))
        rightEnds.push_back(line->right);
    size_t line = 0; // of the block
    for (size_t p = 0; p < paragraphs.size(); ++p, ++line) {
        for (size_t i = 0; i + 1 < paragraphs[p].lines.size(); ++i, ++line) {
            if (!closes_paragraph(paragraphs[p], i, room_around(rightEnds, line), inList, usualDistance))
                continue;
            TextParagraph rest = paragraphs[p];
            const auto end = std::ptrdiff_t(i) + 1;
            rest.apart = false;
            rest.lines.erase(rest.lines.begin(), rest.lines.begin() + end);
            paragraphs[p].lines.erase(paragraphs[p].lines.begin() + end, paragraphs[p].lines.end());
            paragraphs.insert(paragraphs.begin() + std::ptrdiff_t(p) + 1, std::move(rest));
            break; // the rest is the next paragraph
        }
    }
}
