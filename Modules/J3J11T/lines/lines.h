// What the lines of a page tell about the text: the steps of let_text_flow() and what they share.
#pragma once

#include <span>

#include "document.h"

struct Span {
    int left = 0, right = 0;
    int width() const { return right - left; }
};

// The column that a block stands in.
Span find_column(const std::vector<TextBlock> &page, const TextBlock &block);

std::vector<TextLine *> lines_of(std::span<TextParagraph> paragraphs);
std::vector<TextLine *> lines_of(TextBlock &block); // those of its cells, too

// Finds the lines that stop short and those that hang below an item.
void find_line_places(std::vector<TextParagraph> &paragraphs, Span column);

// Finds the lines that end on purpose: they end their paragraph or are kept as lines.
void find_line_ends(std::vector<TextBlock> &page);
void find_line_ends(std::vector<TableRow> &rows);
void keep_counted_lines(std::vector<TextBlock> &page);

// Whether the paragraph is set to the right or the middle as the result file says; keeps its lines when it is.
void check_alignment(TextParagraph &paragraph, Span column);
// Whether both lines stand on the right of their column, or both in its middle.
bool set_apart_alike(const TextLine &a, const TextLine &b, Span column);
// Finds titles, dates and signatures by their place in the column.
void align_in_column(std::vector<TextParagraph> &paragraphs, Span column);
// Numbers of a column stand on the right when one of them does: the longest fill the column and seem to stand left.
void align_numbers(std::vector<TableRow> &rows);
// Columns whose cells end at one place of the page stand on the right, their heads too.
void align_columns(std::vector<TableRow> &rows);

// Makes tables of the boxes that ruling lines form around text outside tables, or notes that they frame the page. The lines that
// these take are no longer among the given ones.
void make_boxes(TextPage &page, std::vector<RECT> &rules);

// Puts the page's ruling lines where the text has them: lines to write on into their line of text, those between texts into
// blocks of their own. Those of tables belong to the tables' cells. All lengths are pixels of that resolution.
void put_rules_in(std::vector<TextBlock> &page, const std::vector<RECT> &rules, int resolution);

// Shades stand behind the cells of a table, or as panels behind the text. Letters on dark ones are white, and keep some of the
// ground wherever they go.
void put_shades_behind(TextPage &page, const std::vector<Panel> &shades);

// Of a record of the result file.
Panel panel_of(const RECT &place, const std::vector<int> &fields);

// Completes the lines between rows of which a scan has left only pieces.
void mend_row_lines(std::vector<TableRow> &rows);

// Finds how far they stand inside their columns; lines are pixels of that resolution.
void find_indents(std::vector<TextBlock> &page, int resolution, Blocks blocks);

// Makes paragraphs of lines that begin at different places, or whose words do: each has its own tabs and indent then.
void part_lines_in_places(std::vector<TextParagraph> &paragraphs);

// Notes where the paragraph's lines stand on the page.
void find_place(TextParagraph &paragraph, int resolution);

// One style for each stretch of words.
void settle_styles(TextParagraph &paragraph);
void settle_styles(std::vector<TableRow> &rows);

// Whether its letters make no words and are many times larger than the page's usual ones.
bool is_scrap_of_drawing(const TextBlock &block, int usualSize);

// Whether anything in it is more than strokes that look like letters.
bool holds_words(TextBlock &block);

// Takes off the part of a line that begins behind a gap.
TextLine cut_at(TextLine &line, TextGap gap);

// Takes away the lines that stand on a drawing: its picture shows them among its strokes. Answers the places of those that stay,
// since they are among `texts`.
std::vector<RECT> take_labels(std::vector<TextBlock> &page, const RECT &drawing, const std::vector<RECT> &texts);

// With the white around its letters.
RECT ground_of(const TextLine &line);

// In tables: strokes of pictures that were read as letters leave the cells, and later the pictures stand in these. Blocks that this
// leaves empty go.
void clear_cells_under_pictures(std::vector<TextBlock> &page);
void put_pictures_in_cells(std::vector<TextBlock> &page, int resolution);

// Whether nothing was read where something large stands: a picture that was taken for text.
bool is_unread(const TextBlock &block, int resolution);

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

// Whether a line is nothing but a number.
bool is_number(const TextLine &line);

// Whether a line is one of a table: more figures than letters, and no list of page numbers that goes on.
bool is_row(const TextLine &line);

// Whether a line leads to a number at its end: "Introduction ........ 7".
bool leads_to_number(const TextLine &line);

// Whether its dots lead to something that is not part of the line.
bool ends_in_dots(const TextLine &line);

// Makes one LEADER of the dots that fill a line, and a few dots where other lines of a sentence are joined to it. Cells of
// a table need none at their ends.
void shorten_leaders(TextLine &line, bool inTable, bool flowsOn);

// Dots that part the words of a line several times are there to be written on.
void make_blanks_of_dots(TextLine &line);

// Whether both stand on white or on the same dark shade.
bool share_ground(const TextLine &a, const TextLine &b);

// Whether most of the text of both is bold, and italic, or of neither.
bool look_alike(const TextParagraph &a, const TextParagraph &b);

// Moves the lines of the next paragraph behind those of the first.
void append(TextParagraph &paragraph, TextParagraph &next);
