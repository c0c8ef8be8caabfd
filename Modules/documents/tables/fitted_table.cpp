#include "fitted_table.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "cell_places.h"
#include "measures/letter_widths.h"
#include "measures/line_breaks.h"

namespace {

constexpr int TWIPS_PER_POINT = 20;
constexpr int SPARE = 20;     // twips: no two programs set a word equally wide
constexpr int NARROWEST = 60; // letters, per cent: narrower ones are hard to read

// The longest word of a cell with the space beside it, which a column measured on paper may not have.
int least_width(const std::vector<TextParagraph> &cell, int size)
{
    int longest = 0;
    for (const TextParagraph &paragraph : cell)
        longest = std::max(longest, LineBreaks(paragraph, size).widest_word());
    return longest + 2 * FittedTable::CELL_GAP + (longest ? SPARE : 0);
}

// Of each column, what its words need.
std::vector<int> least_widths(const TextBlock &block, const TableColumns &columns, int size)
{
    std::vector<int> widths(columns.count());
    for (const TableRow &row : block.rows) {
        int edge = 0;
        for (size_t i = 0; i < std::min(row.cells.size(), row.widths.size()); ++i) {
            const size_t before = columns.up_to(edge), column = columns.up_to(edge += row.widths[i]);
            if (column == before + 1)
                widths[before] = std::max(widths[before], least_width(row.cells[i], size));
        }
    }
    return widths;
}

int sum_of(const std::vector<int> &widths) { return std::accumulate(widths.begin(), widths.end(), 0); }

// The columns as far as they go, what is too much being taken from those that have room to spare.
std::vector<int> narrowed(std::vector<int> widths, const std::vector<int> &least, int room)
{
    const int64_t spare = sum_of(widths) - sum_of(least), left = std::max(room - sum_of(least), 0);
    for (size_t i = 0; i < widths.size() && spare > 0; ++i)
        widths[i] = least[i] + int((widths[i] - least[i]) * left / spare);
    return widths;
}

// Of most of a table's text, per cent of what it takes in the document's fonts.
int usual_letter_width(const TextBlock &block)
{
    constexpr int USUAL = 100, NEAR = 2, NARROWEST = 80, WIDEST = 115;
    int64_t widths = 0, letters = 0;
    for (const TableRow &row : block.rows) {
        for (const auto &cell : row.cells) {
            for (const TextParagraph &paragraph : cell) {
                const auto length = int64_t(paragraph.place.lines ? paragraph.text().size() : 0);
                widths += paragraph.place.letterWidth * length;
                letters += length;
            }
        }
    }
    const int width = letters ? int(widths / letters) : USUAL;
    return std::abs(width - USUAL) <= NEAR ? USUAL : std::clamp(width, NARROWEST, WIDEST);
}

} // namespace

FittedTable::FittedTable(const TextBlock &block, int room)
    : columns_(block.rows), letterWidth_(usual_letter_width(block)), size_(block.size())
{
    fit(block, room);
}

// The columns are as wide as on the page, or as their words need it.
void FittedTable::fit(const TextBlock &block, int room)
{
    constexpr int SMALLEST = 5; // points
    const std::vector<int> &measured = columns_.edges();
    std::vector<int> least = least_widths(block, columns_, size_);
    while (sum_of(least) > room && size_ > SMALLEST)
        least = least_widths(block, columns_, --size_);
    hasSmallerLetters_ = size_ < block.size();
    for (size_t i = 0; i < measured.size(); ++i)
        common_.push_back(std::max(measured[i] - (i ? measured[i - 1] : 0), least[i]));
    if (sum_of(common_) > room)
        common_ = narrowed(std::move(common_), least, room);
    std::partial_sum(common_.begin(), common_.end(), common_.begin());
}

std::vector<int> FittedTable::edges(const TableRow &row) const
{
    constexpr int UNKNOWN_WIDTH = 1440;
    std::vector<int> edges;
    int edge = 0;
    for (size_t i = 0; i < row.cells.size(); ++i) {
        edge += i < row.widths.size() ? row.widths[i] : UNKNOWN_WIDTH;
        const size_t column = columns_.up_to(edge);
        const int own = column && i < row.widths.size() ? common_[column - 1] : edge;
        edges.push_back(edges.empty() ? own : std::max(own, edges.back() + 1));
    }
    return edges;
}

int FittedTable::spare_room(const std::vector<TextParagraph> &cell, int cellWidth) const
{
    constexpr int SPARE_SHARE = 20, LEAST_SPARE = 60; // in another font, or a size that is more usual, it may be wider
    int widest = least_width(cell, size_);
    for (const TextParagraph &paragraph : cell) {
        if (paragraph.place.lines == 1)
            widest = std::max(widest, paragraph.place.right - paragraph.place.left + 2 * CELL_GAP);
    }
    return std::max(cellWidth - widest - std::max(widest / SPARE_SHARE, LEAST_SPARE), 0);
}

int FittedTable::letter_width(const TextParagraph &paragraph, int cellWidth) const
{
    constexpr int USUAL = 100;
    if (!paragraph.place.lines)
        return USUAL;
    const LineBreaks breaks(paragraph, size_);
    const int room = cellWidth - 2 * CELL_GAP - SPARE, lines = paragraph.place.lines,
              widest = std::max(breaks.widest_word(), 1); // none is broken in two
    int width = breaks.fitting_width(lines, room, 0, letterWidth_);
    if (breaks.lines(room, 0, width) > lines) { // set narrower or smaller than most of the table
        const int own = std::max(paragraph.place.letterWidth * paragraph.size() / std::max(size_, 1), NARROWEST),
                  narrow = own < width ? breaks.fitting_width(lines, room, 0, own) : width;
        width = breaks.lines(room, 0, narrow) <= lines ? narrow : width;
    }
    return std::min(width, std::max(USUAL, int(int64_t(USUAL) * room / widest)));
}

int FittedTable::height(const TableRow &row) const
{
    const std::vector<int> edges = this->edges(row);
    const int line = size_ * TWIPS_PER_POINT * SINGLE_LINE / 100 * line_height_in(row, size_) / 100;
    int height = row.height;
    for (size_t i = 0; i < row.cells.size(); ++i) {
        const int width = edges[i] - (i ? edges[i - 1] : 0);
        int lines = 0;
        for (const TextParagraph &paragraph : row.cells[i]) {
            if (!paragraph.picture)
                lines += LineBreaks(paragraph, size_)
                             .lines(std::max(width - 2 * CELL_GAP, 1), 0, letter_width(paragraph, width));
        }
        height = std::max(height, lines * line);
    }
    return height;
}
