// Where lines end on purpose.
//
// A line of flowing text ends because the next word did not fit. When there was room for it, the line closes its
// paragraph, or it is meant to be a line: of an address, a list, a poem, a signature.

#include "line_ends.h"

#include <algorithm>

#include "chr.h"
#include "lines.h"
#include "medians.h"

namespace {

// Clearly less than the others: a sentence may end a word before the column does.
bool is_short(const TextLine &line, int room)
{
    constexpr int FREE_SHARE = 12;
    return FREE_SHARE * (room - line.right) > room - line.left;
}

// Most lines of a list or an address end early, and hardly any goes on in the next one. Those of an index end with page
// numbers, and may all begin with small letters.
bool is_list(const std::vector<TextParagraph> &paragraphs)
{
    constexpr int LINES_PER_LONG_ITEM = 4;
    const TextLine *above = nullptr;
    int lines = 0, early = 0, goingOn = 0, singleWords = 0, leaders = 0, numbers = 0;
    for (const TextParagraph &paragraph : paragraphs) {
        for (const TextLine &line : paragraph.lines) {
            early += above && ends_early(*above, line, paragraph.room) && is_short(*above, paragraph.room);
            goingOn += above && (above->divided || goes_on(line));
            singleWords += line.firstWord == line.right - line.left;
            leaders += text_of(line).find("....") != std::string::npos;
            numbers += ChrIsDigit(line.last) != 0;
            above = &line;
            ++lines;
        }
    }
    if (lines > 2 && (singleWords == lines || 2 * leaders > lines))
        return true; // a column of numbers, for instance
    const bool index = lines > 2 && 3 * numbers > 2 * lines;
    return lines > 1 && 2 * early >= lines - 1 && (index || LINES_PER_LONG_ITEM * goingOn <= lines);
}

// Lines that end at the same place and begin at different ones, such as a sender's address.
bool is_set_to_the_right(std::vector<TextParagraph> &paragraphs)
{
    const std::vector<TextLine *> lines = lines_of(paragraphs);
    size_t goingOn = 0; // the name of a web page, for instance
    for (size_t i = 1; i < lines.size(); ++i) {
        const TextLine &above = *lines[i - 1], &line = *lines[i];
        const int same = std::max(line.height / 3, 1);
        if (std::abs(above.right - line.right) > same || std::abs(above.left - line.left) <= same || above.divided)
            return false;
        goingOn += goes_on(line);
    }
    return lines.size() > 2 && 4 * goingOn <= lines.size();
}

// Between lines of one paragraph, else between all lines; 0 when there are too few to tell.
int usual_line_distance(const std::vector<TextParagraph> &paragraphs)
{
    constexpr size_t FEWEST = 2;
    std::vector<int> inside, all;
    const TextLine *above = nullptr;
    for (const TextParagraph &paragraph : paragraphs) {
        for (const TextLine &line : paragraph.lines) {
            if (above) {
                all.push_back(line.baseline - above->baseline);
                if (&line != &paragraph.lines.front())
                    inside.push_back(all.back());
            }
            above = &line;
        }
    }
    const int usual = !inside.empty() ? lower_median(inside) : all.size() >= FEWEST ? lower_median(all) : 0;
    return inside.empty() && above && usual > 2 * above->height ? 0 : usual; // each line stands apart
}

// The lines of the block tell better than the letters' size how much space is none.
void find_spaces(std::vector<TextParagraph> &paragraphs, int usualDistance)
{
    for (size_t p = 1; p < paragraphs.size() && usualDistance > 0; ++p)
        paragraphs[p].apart =
            has_space_above(paragraphs[p - 1].lines.back(), paragraphs[p].lines.front(), usualDistance);
}

// Items of a list may begin with a small letter; so do the ends of long ones before their page number.
bool begins_anew(const TextLine &above, const TextLine &line, int edge)
{
    if (line.hangs)
        return above.stopsShort && !goes_on(line);
    if (is_any_of(above.last, u",") && ChrIsDigit(line.first) && line.left > above.left + line.height)
        return false; // more page numbers
    return !goes_on(line) || ((above.stopsShort || ends_early(above, line, edge)) && !leads_to_number(line));
}

// One line below the other, without space between them.
bool is_next_line(const TextParagraph &paragraph, const TextParagraph &next, bool inList, Span column, int edge)
{
    const TextLine &above = paragraph.lines.back(), &below = next.lines.front();
    const bool sameStart = std::abs(above.left - below.left) < below.firstWord;
    const bool inPlace = set_apart_alike(above, below, column) || (sameStart && ends_early(above, below, column.right));
    const bool loose = paragraph.lines.size() == 1 || paragraph.lines.front().kept ||
                       set_apart_alike(paragraph.lines.front(), above, column);
    const bool single = next.lines.size() == 1 && loose && inPlace;
    return (inList || single) && !next.apart && !is_item(below) && share_ground(above, below) &&
           similar_size(paragraph.size(), next.size()) && !is_any_of(below.first, u"“„\"'‘«") &&
           look_alike(paragraph, next) && begins_anew(above, below, edge);
}

// Whether nothing but the mark of an item stands before the line's gap.
bool has_mark_before_gap(const TextLine &line)
{
    const bool sign = line.start.size() == 1 && !ChrIsAlNum(line.first);
    return !line.gaps.empty() && line.gaps.front().at <= text_of(line).find(' ') + 1 && (sign || is_item(line));
}

// "Total   4 153.15"
bool ends_in_amount(const TextLine &line)
{
    return line.gaps.size() == 1 && has_more_figures(std::string_view(text_of(line)).substr(line.gaps.front().at));
}

// Labels with their values, which begin below each other far behind them, amounts that end so, and figures. The text of an item may
// go on below it.
void keep_rows(std::vector<TextParagraph> &paragraphs)
{
    const auto same_gap = [](const TextLine &a, const TextLine &b) {
        const auto are_below = [&](int upper, int lower) {
            return 2 * std::abs(upper - lower) < std::max(a.height, b.height);
        };
        return a.gaps.size() == 1 && b.gaps.size() == 1 &&
               (are_below(a.gaps.front().place, b.gaps.front().place) ||
                (are_below(a.right, b.right) && ends_in_amount(a) && ends_in_amount(b)));
    };
    TextLine *above = nullptr;
    for (TextLine *line : lines_of(paragraphs)) {
        if (above && (same_gap(*above, *line) || (is_row(*above) && is_row(*line)))) {
            above->kept = true;
            line->kept |= !has_mark_before_gap(*line);
        }
        above = line;
    }
}

// Two lines of an address may do so by chance, until the others join them.
bool end_at_one_place(const std::vector<TextLine> &lines)
{
    return std::all_of(lines.begin(), lines.end(),
                       [&](const TextLine &line) { return std::abs(line.right - lines.front().right) <= line.height; });
}

// Whether a sentence fills the first line and ends where a later one does. Items and addresses may fill theirs, but then all end so,
// or none, or they are short.
bool is_within_sentence(std::span<TextLine *const> lines, int room)
{
    constexpr size_t SHORTEST = 40; // letters
    for (size_t i = 1; i < lines.size(); ++i) {
        const TextLine &above = *lines[i - 1], &line = *lines[i];
        if (ends_sentence(above) || ends_early(above, line, room) || text_of(above).size() < SHORTEST ||
            !line.gaps.empty())
            return false;
        if (has_full_stop(line))
            return true;
    }
    return false;
}

void keep_lines(std::vector<TextParagraph> &paragraphs, bool inList, Span column)
{
    keep_rows(paragraphs);
    int edge = column.left; // of the text
    for (const TextLine *line : lines_of(paragraphs))
        edge = std::max(edge, line->right);
    for (TextParagraph &paragraph : paragraphs) {
        const std::vector<TextLine *> lines = lines_of({&paragraph, 1});
        for (size_t i = 0; i + 1 < lines.size(); ++i) {
            TextLine &line = *lines[i];
            const bool itemEnds = inList && !line.divided && begins_anew(line, *lines[i + 1], edge) &&
                                  !is_within_sentence(std::span(lines).subspan(i), column.right);
            line.kept |= itemEnds || leads_to_number(line);
        }
    }
    for (size_t p = 0; p + 1 < paragraphs.size();) {
        if (is_next_line(paragraphs[p], paragraphs[p + 1], inList, column, edge) &&
            !is_within_sentence(lines_of(std::span(paragraphs).subspan(p + 1)), column.right)) {
            paragraphs[p].lines.back().kept = true;
            append(paragraphs[p], paragraphs[p + 1]);
            if (paragraphs[p].alignment == RIGHT && !end_at_one_place(paragraphs[p].lines))
                paragraphs[p].alignment = LEFT;
            paragraphs.erase(paragraphs.begin() + std::ptrdiff_t(p) + 1);
        } else {
            ++p;
        }
    }
}

using Paragraphs = std::vector<TextParagraph>;

// A list and the text around it are judged apart when the page leaves space between them.
std::vector<Paragraphs> part_at_spaces(Paragraphs paragraphs, int usualDistance)
{
    std::vector<Paragraphs> parts;
    for (TextParagraph &paragraph : paragraphs) {
        if (parts.empty() || has_space_above(parts.back().back().lines.back(), paragraph.lines.front(), usualDistance))
            parts.emplace_back();
        parts.back().push_back(std::move(paragraph));
    }
    for (size_t i = 0; i + 1 < parts.size();) {
        if (is_list(parts[i]) != is_list(parts[i + 1])) {
            ++i;
            continue;
        }
        std::move(parts[i + 1].begin(), parts[i + 1].end(), std::back_inserter(parts[i]));
        parts.erase(parts.begin() + std::ptrdiff_t(i) + 1);
    }
    return parts;
}

void find_line_ends(Paragraphs &paragraphs, Span column, int usualDistance)
{
    find_line_places(paragraphs, column);
    const bool inList = is_list(paragraphs) || is_set_to_the_right(paragraphs);
    split_paragraphs(paragraphs, inList, usualDistance);
    find_spaces(paragraphs, usualDistance);
    keep_lines(paragraphs, inList, column);
    align_in_column(paragraphs, column);
}

// Whether a block's first line is the next one of the list that the block above ends with.
bool list_goes_on(const Paragraphs &above, const Paragraphs &block)
{
    Paragraphs list = part_at_spaces(above, usual_line_distance(above)).back();
    const TextParagraph last = list.back();
    list.insert(list.end(), block.begin(), block.end());
    const TextLine &line = last.lines.back(), &next = block.front().lines.front();
    const int usual = usual_line_distance(list);
    return next.baseline > line.baseline && usual > 0 && !has_space_above(line, next, usual) &&
           2 * std::abs(next.left - line.left) < next.height && look_alike(last, block.front()) &&
           similar_size(last.size(), block.front().size()) && is_list(list);
}

// A short name above a long street may have come as a block of its own.
void join_lists(std::vector<TextBlock> &page)
{
    Paragraphs *above = nullptr;
    for (TextBlock &block : page) {
        if (block.rule)
            above = nullptr;
        if (block.paragraphs.empty())
            continue;
        if (above && list_goes_on(*above, block.paragraphs)) {
            std::move(block.paragraphs.begin(), block.paragraphs.end(), std::back_inserter(*above));
            block.paragraphs.clear();
        } else {
            above = &block.paragraphs;
        }
    }
}

} // namespace

void find_line_ends(std::vector<TextBlock> &page)
{
    join_contents(page);
    std::vector<Span> columns;
    for (const TextBlock &block : page)
        columns.push_back(find_column(page, block));
    for (size_t b = 0; b < page.size(); ++b) {
        for (TextParagraph &paragraph : page[b].paragraphs) {
            paragraph.margin = columns[b].left;
            paragraph.room = columns[b].right;
            check_alignment(paragraph, columns[b]);
        }
    }
    join_lists(page);
    for (size_t b = 0; b < page.size(); ++b) {
        Paragraphs &paragraphs = page[b].paragraphs;
        const int distance = usual_line_distance(paragraphs);
        std::vector<Paragraphs> parts = part_at_spaces(std::move(paragraphs), distance);
        paragraphs.clear();
        for (Paragraphs &part : parts) {
            find_line_ends(part, columns[b], distance);
            part.front().apart |= !paragraphs.empty();
            std::move(part.begin(), part.end(), std::back_inserter(paragraphs));
        }
    }
    keep_counted_lines(page);
}

// The text of a column may reach as far as its longest line. Numbers below each other are no text.
void find_line_ends(std::vector<TableRow> &rows)
{
    std::vector<int> edges;
    for (TableRow &row : rows) {
        edges.resize(std::max(edges.size(), row.cells.size()));
        for (size_t column = 0; column < row.cells.size(); ++column) {
            for (const TextLine *line : lines_of(row.cells[column]))
                edges[column] = std::max(edges[column], line->right);
        }
    }
    for (TableRow &row : rows) {
        for (size_t column = 0; column < row.cells.size(); ++column) {
            const std::vector<TextLine *> lines = lines_of(row.cells[column]);
            for (size_t i = 0; i + 1 < lines.size(); ++i) {
                const TextLine &next = *lines[i + 1];
                lines[i]->kept = ends_early(*lines[i], next, edges[column]) ||
                                 (ChrIsDigit(lines[i]->last) && ChrIsDigit(next.first));
            }
        }
    }
}
