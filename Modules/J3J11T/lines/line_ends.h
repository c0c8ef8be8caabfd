// What the lines of a column tell together: where they end on purpose, and where they are set to the right or the middle.
#pragma once

#include "document.h"

// ---- line_ends.cpp ----
// Finds the lines that end on purpose: they end their paragraph or are kept as lines.
void find_line_ends(std::vector<TextBlock> &page);
void find_line_ends(std::vector<TableRow> &rows);

// ---- alignment.cpp ----
// Numbers of a column stand on the right when one of them does: the longest fill the column and seem to stand left. Those that begin
// at one place do stand left, as the codes of articles do.
void align_numbers(std::vector<TableRow> &rows);
// Columns whose cells end at one place of the page stand on the right, their heads too.
void align_columns(std::vector<TableRow> &rows);

// ---- steps of find_line_ends(), in their order ----

// contents.cpp: makes lines of contents that were taken for tables, and puts page numbers and prices behind the dots that lead to
// them.
void join_contents(std::vector<TextBlock> &page);

struct Span {
    int left = 0, right = 0;
    int width() const { return right - left; }
};

// columns.cpp: the column that a block stands in.
Span find_column(const std::vector<TextBlock> &page, const TextBlock &block);

// alignment.cpp: whether the paragraph is set to the right or the middle as the result file says; keeps its lines when it is.
void check_alignment(TextParagraph &paragraph, Span column);

// line_places.cpp: finds the lines that stop short and those that hang below an item.
void find_line_places(std::vector<TextParagraph> &paragraphs, Span column);

// paragraph_ends.cpp: parts paragraphs behind each line that closes one. A list may end its lines where it likes.
void split_paragraphs(std::vector<TextParagraph> &paragraphs, bool inList, int usualDistance);

// alignment.cpp: finds titles, dates and signatures by their place in the column.
void align_in_column(std::vector<TextParagraph> &paragraphs, Span column);

// counted_lines.cpp: keeps the lines of verse whose numbers stand in the margin.
void keep_counted_lines(std::vector<TextBlock> &page);

// ---- what several of them ask: paragraph_ends.cpp, and alignment.cpp for the second ----

// Whether the next word would clearly have fitted.
bool ends_early(const TextLine &line, const TextLine &next, int room);

// Whether both lines stand on the right of their column, or both in its middle.
bool set_apart_alike(const TextLine &a, const TextLine &b, Span column);

bool has_space_above(const TextLine &above, const TextLine &line, int usualDistance);
