// The steps of let_text_flow(), in their order. The first one is find_line_ends().
#pragma once

#include "document.h"

class Hyphens;

// ---- joined_paragraphs.cpp ----
// Joins paragraphs that go on in the next one, also in another column. The next three are steps of it.
void join_paragraphs(std::vector<TextBlock> &page, int resolution, Blocks blocks);

// Names, addresses and lists fill a narrow block as text does, but each of their lines begins anew.
void keep_lines_that_begin_anew(TextParagraph &paragraph);

// ---- places.cpp ----
// Makes paragraphs of lines that begin at different places, or whose words do: each has its own tabs and indent then.
void part_lines_in_places(std::vector<TextParagraph> &paragraphs);

// ---- indents.cpp ----
// Finds the items of lists, and how far paragraphs stand inside their columns; lines are pixels of that resolution.
void find_indents(std::vector<TextBlock> &page, int resolution, Blocks blocks);

// ---- places.cpp ----
// Notes where the paragraph's lines stand on the page.
void find_place(TextParagraph &paragraph, int resolution);

// ---- words.cpp ----
// Makes runs of its lines: words, each bold, italic or underlined as most of its letters are, in the font in which the paragraph
// begins.
void make_words(TextParagraph &paragraph, Hyphens &hyphens, bool inTable = false);

// ---- styles.cpp ----
// One style for each stretch of words.
void settle_styles(TextParagraph &paragraph);
void settle_styles(std::vector<TableRow> &rows);
