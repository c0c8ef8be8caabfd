// What a line of the page tells by itself.
#pragma once

#include <span>
#include <string_view>

#include "document.h"

// ---- lines.cpp ----

std::vector<TextLine *> lines_of(std::span<TextParagraph> paragraphs);
std::vector<TextLine *> lines_of(TextBlock &block); // those of its cells, too

std::string text_of(const TextLine &line);

bool is_any_of(uint16_t code, const char16_t *characters);

// Whether a line begins in the middle of a sentence.
bool goes_on(const TextLine &line);

// Whether a line begins an item of a list: "a)", "(12)", "[7]", "3.", a bullet.
bool is_item(const TextLine &line);

// Whether a line begins as the caption of a table or a picture: "Table 1.2: Time taken".
bool has_label(const TextLine &line);

// Whether a line of typewritten text ends on purpose, as those of programs do: the next one begins further in, or its first
// word would have fitted.
bool ends_program_line(const TextLine &line, const TextLine &next, int room);

// Whether a line ends in a full stop, which no dots, bracket or colon is.
bool has_full_stop(const TextLine &line);

// Whether a sentence may end with a line.
bool ends_sentence(const TextLine &line);

// Whether a line is nothing but a number.
bool is_number(const TextLine &line);

// Whether a text has more figures than letters. Signs are neither.
bool has_more_figures(std::string_view text);

// Whether a line is one of a table: more figures than letters, and no list of page numbers that goes on.
bool is_row(const TextLine &line);

// Whether both stand on white or on the same dark shade.
bool share_ground(const TextLine &a, const TextLine &b);

// Whether most of the text of both is bold, and italic, or of neither.
bool look_alike(const TextParagraph &a, const TextParagraph &b);

// Moves the lines of the next paragraph behind those of the first.
void append(TextParagraph &paragraph, TextParagraph &next);

// ---- leaders.cpp ----

// Whether a line leads to a number at its end: "Introduction ........ 7".
bool leads_to_number(const TextLine &line);

// Whether its dots lead to something that is not part of the line.
bool ends_in_dots(const TextLine &line);

// Makes one LEADER of the dots that fill a line, and a few dots where other lines of a sentence are joined to it. Cells of
// a table need none at their ends.
void shorten_leaders(TextLine &line, bool inTable, bool flowsOn);

// Dots that part the words of a line several times are there to be written on.
void make_blanks_of_dots(TextLine &line);

// ---- cut_lines.cpp ----

// Takes off the part of a line that begins behind a gap.
TextLine cut_at(TextLine &line, TextGap gap);
