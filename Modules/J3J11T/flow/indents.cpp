// How far the lines of a paragraph stand inside their column.
//
// The lines behind the first one tell. The first may begin further right, or further left as the items of a list do:
// their text stands where the other lines begin, and the document has a tab before it.

#include <algorithm>
#include <climits>

#include "atm.h"
#include "steps.h"

namespace {

// An item's mark and the place of its text.
struct Item {
    int mark, text;
};

int second_word(const TextLine &line) { return line.firstGap > 0 ? line.left + line.firstWord + line.firstGap : 0; }

bool same_place(int a, int b, const TextLine &line) { return 3 * std::abs(a - b) < 2 * line.height; }

bool keeps_lines(const std::vector<TextLine> &lines)
{
    return std::any_of(lines.begin(), lines.end() - 1, [](const TextLine &line) { return line.kept; });
}

// Where the lines begin that the first one does not speak for.
int left_of(const std::vector<TextLine> &lines)
{
    int left = INT_MAX;
    for (size_t i = lines.size() == 1 || keeps_lines(lines) ? 0 : 1; i < lines.size(); ++i)
        left = std::min(left, lines[i].left);
    return left;
}

// Text beside a picture begins where the picture ends.
bool is_beside_something(const std::vector<TextBlock> &page, const TextBlock &own, const TextParagraph &paragraph)
{
    const int left = left_of(paragraph.lines), top = paragraph.lines.front().baseline - paragraph.lines.front().height,
              bottom = paragraph.lines.back().baseline;
    return std::any_of(page.begin(), page.end(), [&](const TextBlock &other) {
        const RECT &rect = other.rect;
        return &other != &own && rect.right > paragraph.margin && rect.right <= left && rect.top < bottom &&
               rect.bottom > top;
    });
}

std::vector<Item> find_items(const std::vector<TextParagraph> &paragraphs)
{
    std::vector<Item> items;
    for (const TextParagraph &paragraph : paragraphs) {
        const TextLine &first = paragraph.lines.front();
        const int left = left_of(paragraph.lines);
        const bool room = 2 * (left - first.left) > 3 * first.height; // for the mark in another font
        if (paragraph.lines.size() > 1 && room && same_place(second_word(first), left, first))
            items.push_back({first.left, left});
    }
    return items;
}

bool has_places(const TextParagraph &paragraph)
{
    return paragraph.lines.size() == 1 && !paragraph.lines.front().gaps.empty();
}

// Words that stand far apart in a line of their own keep their places: running heads, names and their values.
void find_places(TextParagraph &paragraph, int resolution)
{
    TextLine &line = paragraph.lines.front();
    if (paragraph.lines.size() > 1 || paragraph.item)
        line.gaps.clear();
    for (TextGap &gap : line.gaps)
        gap.place = PixelsToTwips(gap.place - paragraph.margin, resolution);
    if (!line.gaps.empty() && std::abs(paragraph.room - line.right) < 2 * line.height)
        line.gaps.back().place = AT_RIGHT_MARGIN;
}

} // namespace

void find_indents(std::vector<TextBlock> &page, int resolution, Blocks blocks)
{
    for (TextBlock &block : page) {
        const std::vector<Item> items = find_items(block.paragraphs);
        for (TextParagraph &paragraph : block.paragraphs) {
            paragraph.leftIndent = paragraph.firstIndent = 0;
            const bool stays = blocks == Blocks::IN_PLACE;
            if (stays && has_places(paragraph))
                paragraph.alignment = LEFT;
            if ((paragraph.alignment != LEFT && paragraph.alignment != JUSTIFIED) ||
                (!stays && is_beside_something(page, block, paragraph))) {
                paragraph.lines.front().gaps.clear();
                continue;
            }
            const TextLine &first = paragraph.lines.front();
            const auto item = std::find_if(items.begin(), items.end(), [&first](const Item &known) {
                return same_place(known.mark, first.left, first) && same_place(known.text, second_word(first), first);
            });
            paragraph.item = item != items.end() && !keeps_lines(paragraph.lines);
            const bool alone = paragraph.lines.size() == 1; // as if others followed at the margin
            const int left = paragraph.item ? item->text : alone ? paragraph.margin : left_of(paragraph.lines);
            paragraph.leftIndent = PixelsToTwips(left - paragraph.margin, resolution);
            paragraph.firstIndent = PixelsToTwips(first.left - left, resolution);
            find_places(paragraph, resolution);
        }
    }
}
