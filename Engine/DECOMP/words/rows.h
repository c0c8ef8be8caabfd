// Rows of words, their fields, and the white that rows leave free below each other.
//
// All steps that tell tables, columns and prose by their words ask the rows of the page (page_words.h), so they agree on
// what stands on one level and where a field ends. How much white makes a gap, each of them knows itself. Only the lines within
// a table's cells are grouped apart: table_rows.cpp.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

using Words = std::vector<RECT>;

RECT HullOf(const Words &);
int UsualHeight(const Words &);

// From top to bottom, each from left to right. A word belongs to the row when its middle lies above all bottoms there.
std::vector<Words> RowsOf(Words words);

// They share more than `share` hundredths of the lower one's height.
bool StandLevel(const RECT &, const RECT &, int share = 75);

// How many of a hundred lines have their like beside them, on the side with fewer lines.
int LevelLines(const std::vector<RECT> &, const std::vector<RECT> &);
// The same for lines that are as far above or below those on the other side as most of them: on a page that slopes, too.
int EvenLines(const std::vector<RECT> &, const std::vector<RECT> &);
// Of a hundred pairs, those that stand as most others do. Letters reach up and down in some words only.
int EvenPairs(const std::vector<std::pair<RECT, RECT>> &, int height);

// Lines that follow each other as in any text, while some of the rows beside them have none: they are no cells of these rows.
bool HaveOwnLines(const std::vector<RECT> &lines, const std::vector<RECT> &rows);

// Whether something else begins behind a step from row to row, however well its columns fit those above: it stands apart from
// them, and its rows are closer to each other.
bool BeginsAnew(const std::vector<int> &steps, size_t step);

struct Span {
    int left, right;
    int width() const { return right - left; }
};
inline bool IsNarrower(const Span &a, const Span &b) { return a.width() < b.width(); }

// Words of a row that stand no farther apart than a space.
std::vector<Span> FieldsOf(const Words &row, int space);

// What a row leaves free of gaps, in pieces as wide as `least` or wider.
std::vector<Span> FreeOf(const std::vector<Span> &gaps, const std::vector<Span> &fields, int least);

// The widest of these pieces, or all of the gap where the row leaves none.
Span WidestFreeOf(const Span &gap, const std::vector<Span> &fields);

// From the first to the last pixel with words.
std::vector<Span> WidthsOf(const std::vector<Words> &columns);

// Names and prices, and the same again beside them, once or more.
bool AreLists(const std::vector<Span> &columns, int near);

struct Row {
    RECT rect{};
    std::vector<Span> fields; // from left to right
    Words words;              // in them
    int foot = 0;             // on which most of them stand

    std::vector<Span> gaps(int least) const;
    bool stands_on_both_sides(const Span &gap) const;
};

// The rows of a page, or of a part of it, from top to bottom.
class PageRows {
public:
    PageRows() = default;
    PageRows(Words words, int space); // that may stand between the words of a field
    PageRows(std::vector<Words> rows, int space);

    size_t count() const { return rows_.size(); }
    const Row &operator[](size_t row) const { return rows_[row]; }
    auto begin() const { return rows_.begin(); }
    auto end() const { return rows_.end(); }

    int step(size_t row) const { return rows_[row].foot - rows_[row - 1].foot; } // from the one above
    int middle(size_t row) const { return (rows_[row].rect.top + rows_[row].rect.bottom) / 2; }
    int white_above(size_t row) const { return rows_[row].rect.top - rows_[row - 1].rect.bottom; }
    bool begins_anew(size_t first, size_t row) const;      // with this row below those from the first on
    bool stand_in_between(size_t first, size_t end) const; // columns of which each has lines of its own
    RECT area(size_t first, size_t end) const;
    std::vector<Words> columns(size_t first, size_t end, const std::vector<Span> &gaps) const; // that the gaps part
    // White wider than `least` that nearly all rows leave free, with text on both sides in `share` hundredths of them.
    std::vector<Span> free_gaps(size_t first, size_t end, int least, int share) const;

private:
    std::vector<Row> rows_;
};

} // namespace decomp
