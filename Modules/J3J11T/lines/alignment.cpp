// Which text is centred or stands on the right.

#include <algorithm>
#include <cstdlib>
#include <map>

#include "chr.h"
#include "line_ends.h"
#include "lines.h"
#include "medians.h"

namespace {

// Where a line stands between the edges of its column.
int place_in_column(const TextLine &line, Span column)
{
    constexpr int NEAR_SHARE = 20;
    const int near = column.width() / NEAR_SHARE;
    const int before = line.left - column.left, behind = column.right - line.right;
    if (std::abs(before - behind) < near && before > 2 * near)
        return CENTRE;
    return behind < near && before > column.width() / 2 ? RIGHT : LEFT;
}

// Several lines that all begin inside the column, at different places, and end at one.
bool share_right_edge(const std::vector<TextLine *> &lines, Span column)
{
    const TextLine &first = *lines.front();
    bool differ = false;
    for (const TextLine *line : lines) {
        if (2 * std::abs(line->right - first.right) > line->height || 8 * (line->left - column.left) < column.width())
            return false;
        differ |= std::abs(line->left - first.left) > line->height;
    }
    return differ;
}

// Where all lines stand. Text that only has a narrow column stands left: its lines share an edge.
int common_place(const std::vector<TextLine *> &lines, Span column)
{
    constexpr int SAME_EDGE_SHARE = 250;
    const int place = place_in_column(*lines.front(), column), left = lines.front()->left;
    const bool onePlace = std::all_of(lines.begin(), lines.end(),
                                      [=](const TextLine *line) { return place_in_column(*line, column) == place; });
    const bool oneEdge = lines.size() > 1 && std::all_of(lines.begin(), lines.end(), [=](const TextLine *line) {
                             return std::abs(line->left - left) < column.width() / SAME_EDGE_SHARE;
                         });
    return onePlace && !oneEdge ? place : LEFT;
}

bool have_one_middle(const std::vector<TextLine> &lines)
{
    const int twice = lines.front().left + lines.front().right;
    return std::all_of(lines.begin(), lines.end(), [=](const TextLine &line) {
        return 3 * std::abs(line.left + line.right - twice) < line.height;
    });
}

// A dish and what is in it, or its price; a name and a title.
bool is_set_differently(const TextLine &line, const TextLine &next)
{
    const TextStyle &end = line.runs.back().style, &start = next.runs.front().style;
    return end.bold != start.bold || end.italic != start.italic || is_row(next);
}

} // namespace

// Lines set to the right or the middle end where they are meant to when there was room for the next word. Text
// beside a picture or a drop capital looks as if it were set to the right, but most of its lines are full.
void check_alignment(TextParagraph &paragraph, Span column)
{
    constexpr int FULL_SHARE = 40;
    auto &lines = paragraph.lines;
    const bool beginsAtMargin = std::any_of(lines.begin(), lines.end(), [column](const TextLine &line) {
        return line.left - column.left < column.width() / FULL_SHARE;
    });
    if (paragraph.alignment == CENTRE && beginsAtMargin && !have_one_middle(lines))
        paragraph.alignment = LEFT; // an indent, or a hanging one
    if (paragraph.alignment != RIGHT && paragraph.alignment != CENTRE)
        return;
    if (leads_to_number(lines.front()) || std::any_of(lines.begin(), lines.end(), is_item)) {
        paragraph.alignment = LEFT;
        return;
    }
    std::vector<int> widths;
    for (const TextLine &line : lines)
        widths.push_back(line.right - line.left);
    std::sort(widths.rbegin(), widths.rend());
    const int widest = widths[widths.size() > 3 ? 1 : 0]; // a stray mark may lengthen one line
    size_t early = 0;
    for (size_t i = 0; i + 1 < lines.size(); ++i)
        early += !lines[i].divided && lines[i].right - lines[i].left + lines[i + 1].firstWord * 5 / 4 < widest;
    if (2 * early >= lines.size() - 1) {
        for (size_t i = 0; i + 1 < lines.size(); ++i)
            lines[i].kept = !lines[i].divided;
    } else if (paragraph.alignment == RIGHT) {
        paragraph.alignment = LEFT;
    } else {
        for (size_t i = 0; i + 1 < lines.size(); ++i)
            lines[i].kept |= !lines[i].divided && is_set_differently(lines[i], lines[i + 1]);
    }
}

bool set_apart_alike(const TextLine &a, const TextLine &b, Span column)
{
    const int place = place_in_column(a, column);
    return place != LEFT && place == place_in_column(b, column);
}

void align_in_column(std::vector<TextParagraph> &paragraphs, Span column)
{
    if (paragraphs.empty())
        return;
    const std::vector<TextLine *> all = lines_of(paragraphs);
    const int common = share_right_edge(all, column) ? int(RIGHT) : common_place(all, column);
    for (TextParagraph &paragraph : paragraphs) {
        auto &lines = paragraph.lines;
        const int place = common != LEFT ? common : common_place(lines_of({&paragraph, 1}), column);
        if (place == LEFT || is_item(lines.front()))
            continue;
        paragraph.alignment = place;
        for (size_t i = 0; i + 1 < lines.size(); ++i)
            lines[i].kept |= !lines[i].divided && !goes_on(lines[i + 1]);
    }
}

// Numbers of different length that begin at one place, as codes of articles do.
static bool begin_together(const std::vector<TextParagraph *> &numbers)
{
    const TextLine &first = numbers.front()->lines.front();
    const auto near = [&](int a, int b) { return 2 * std::abs(a - b) < first.height; };
    bool differ = false;
    for (const TextParagraph *number : numbers) {
        const TextLine &line = number->lines.front();
        if (!near(line.left, first.left))
            return false;
        differ |= !near(line.right, first.right);
    }
    return differ;
}

void align_numbers(std::vector<TableRow> &rows)
{
    std::vector<std::vector<TextParagraph *>> columns;
    for (TableRow &row : rows) {
        columns.resize(std::max(columns.size(), row.cells.size()));
        for (size_t column = 0; column < row.cells.size(); ++column) {
            auto &cell = row.cells[column];
            if (!cell.empty() && !cell.front().lines.empty() && is_number(cell.front().lines.front()))
                columns[column].push_back(&cell.front());
        }
    }
    for (const auto &numbers : columns) {
        if (!numbers.empty() && begin_together(numbers)) {
            for (TextParagraph *number : numbers)
                number->alignment = LEFT;
            continue;
        }
        const bool right = std::any_of(numbers.begin(), numbers.end(),
                                       [](const TextParagraph *number) { return number->alignment == RIGHT; });
        for (TextParagraph *number : numbers)
            number->alignment = right ? int(RIGHT) : number->alignment;
    }
}

// Lines of different length that end at one place, and do not begin at one. A long head or a crooked scan is no matter.
static bool end_together(const std::vector<const TextLine *> &lines)
{
    constexpr size_t FEWEST = 3;
    std::vector<int> starts, ends;
    for (const TextLine *line : lines) {
        starts.push_back(line->left);
        ends.push_back(line->right);
    }
    if (lines.size() < FEWEST)
        return false;
    const int height = lines.front()->height, start = lower_median(starts), end = lower_median(ends);
    const auto far = [](const std::vector<int> &places, int usual, int distance) {
        return std::count_if(places.begin(), places.end(),
                             [=](int place) { return std::abs(place - usual) > distance; });
    };
    return far(ends, end, height / 2) == 0 && 4 * size_t(far(starts, start, height / 2)) >= lines.size();
}

void align_columns(std::vector<TableRow> &rows)
{
    std::map<std::pair<size_t, size_t>, std::vector<TextParagraph *>>
        columns; // by the cells in their rows, and which one it is
    for (TableRow &row : rows) {
        for (size_t i = 0; i < row.cells.size(); ++i) {
            if (row.cells[i].size() == 1 && row.cells[i].front().lines.size() == 1)
                columns[{row.cells.size(), i}].push_back(&row.cells[i].front());
        }
    }
    for (const auto &[place, column] : columns) {
        std::vector<const TextLine *> lines;
        for (const TextParagraph *paragraph : column)
            lines.push_back(&paragraph->lines.front());
        if (!end_together(lines))
            continue;
        for (TextParagraph *paragraph : column)
            paragraph->alignment = RIGHT;
    }
}
