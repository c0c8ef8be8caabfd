// What is drawn around text and behind it: ruling lines, boxes, shades. Each file puts one of them where a document has it.
#pragma once

#include "document.h"

// ---- boxes.cpp ----
// Makes tables of the boxes that ruling lines form around text outside tables, or notes that they frame the page. Other lines that
// touch each other, and those between columns, become panels behind the text where they are long enough. Lines across that touch no
// upright one are left among the given ones.
void make_boxes(TextPage &page, std::vector<RECT> &rules);

// ---- page_rules.cpp ----
// Puts the ruling lines across a page where the text has them: lines to write on into their line of text, those between texts into
// blocks of their own. Those of tables belong to the tables' cells. All lengths are pixels of that resolution.
void put_rules_in(std::vector<TextBlock> &page, const std::vector<RECT> &rules, int resolution);

// ---- table_rules.cpp ----
// Completes the lines between rows of which a scan has left only pieces.
void mend_row_lines(std::vector<TableRow> &rows);

// ---- shades.cpp ----
// Shades stand behind the cells of a table, or as panels behind the text. Letters on dark ones are white, and keep some of the
// ground wherever they go.
void put_shades_behind(TextPage &page, const std::vector<Panel> &shades);

// Of a record of the result file.
Panel panel_of(const RECT &place, const std::vector<int> &fields);
