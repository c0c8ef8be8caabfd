// Tables of contents, price lists and the like: a text on the left, and a number that dots lead to.

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "line_ends.h"
#include "lines.h"

namespace {

// The line of the block that a number stands behind.
TextLine *line_before(TextBlock &block, const TextLine &number)
{
    for (TextLine *line : lines_of(block.paragraphs)) {
        if (2 * std::abs(line->baseline - number.baseline) < number.height && line->right < number.left)
            return line;
    }
    return nullptr;
}

// Page numbers and prices may have come as a column of their own: dots lead to most of them. The lines that lead to
// them, one for each, or none.
std::vector<TextLine *> lines_before(TextBlock &block, const std::vector<TextLine *> &numbers)
{
    constexpr int WIDEST = 4; // in heights of a line
    std::vector<TextLine *> found;
    size_t led = 0;
    for (const TextLine *number : numbers) {
        TextLine *const line = line_before(block, *number);
        if (!line || number->right - number->left > WIDEST * number->height ||
            std::find(found.begin(), found.end(), line) != found.end())
            return {};
        led += ends_in_dots(*line);
        found.push_back(line);
    }
    return 2 * led > numbers.size() ? found : std::vector<TextLine *>();
}

void put_behind(TextLine &line, TextLine &number)
{
    const bool led = ends_in_dots(line);
    line.runs.back().text += ' ';
    const size_t length = text_of(line).size();
    if (!led)
        line.gaps.push_back({length, number.left, line.right});
    for (TextMark &mark : number.marks)
        mark.at += length;
    std::move(number.marks.begin(), number.marks.end(), std::back_inserter(line.marks));
    std::move(number.runs.begin(), number.runs.end(), std::back_inserter(line.runs));
    line.right = number.right;
    line.last = number.last;
    line.end = number.end;
    line.lastApart = true;
}

std::vector<TextLine *> lines_of(TableRow &row)
{
    std::vector<TextLine *> all;
    for (auto &cell : row.cells) {
        const std::vector<TextLine *> lines = lines_of(cell);
        all.insert(all.end(), lines.begin(), lines.end());
    }
    return all;
}

// A text, and one line behind it at most.
bool is_entry(TableRow &row)
{
    std::vector<size_t> counts;
    for (auto &cell : row.cells) {
        if (const size_t lines = lines_of(cell).size())
            counts.push_back(lines);
    }
    return counts.size() < 2 || (counts.size() == 2 && counts.back() == 1);
}

// Two columns joined by dots are no table, but lines of contents; the numbers may also stand in one cell with their text.
bool holds_contents(std::vector<TableRow> &rows)
{
    size_t led = 0, filled = 0;
    for (TableRow &row : rows) {
        const std::vector<TextLine *> lines = lines_of(row);
        if (!is_entry(row))
            return false;
        filled += !lines.empty();
        led += lines.size() > 1 ? ends_in_dots(*lines[lines.size() - 2]) : !lines.empty() && leads_to_number(*lines[0]);
    }
    return 2 * led > filled;
}

void make_lines_of_contents(TextBlock &block)
{
    for (TableRow &row : block.rows) {
        TextParagraph paragraph;
        for (TextLine *line : lines_of(row)) {
            const bool behind = !paragraph.lines.empty() &&
                                2 * std::abs(paragraph.lines.back().baseline - line->baseline) < line->height;
            if (behind)
                put_behind(paragraph.lines.back(), *line);
            else
                paragraph.lines.push_back(std::move(*line));
        }
        if (paragraph.lines.empty())
            continue;
        paragraph.lines.back().kept = true;
        block.paragraphs.push_back(std::move(paragraph));
    }
    block.rows.clear();
}

void put_numbers_behind_dots(std::vector<TextBlock> &page)
{
    for (TextBlock &numbers : page) {
        const std::vector<TextLine *> lines = lines_of(numbers.paragraphs);
        std::vector<TextLine *> before;
        for (size_t i = 0; i < page.size() && before.empty(); ++i)
            if (&page[i] != &numbers)
                before = lines_before(page[i], lines);
        if (before.empty())
            continue;
        for (size_t i = 0; i < lines.size(); ++i)
            put_behind(*before[i], *lines[i]);
        numbers.paragraphs.clear();
    }
}

} // namespace

void join_contents(std::vector<TextBlock> &page)
{
    for (TextBlock &block : page) {
        if (!block.rows.empty() && holds_contents(block.rows))
            make_lines_of_contents(block);
    }
    put_numbers_behind_dots(page);
}
