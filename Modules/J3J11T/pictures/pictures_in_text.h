// Where pictures stand among the text of a page, and what of them was taken for text.
#pragma once

#include "document.h"

// ---- picture_order.cpp ----
// Result files list the pictures of a page behind its text.
void put_pictures_in_order(std::vector<TextBlock> &page);

// Whether a picture or a table stands on the left, on the right or in the middle between the edges of the page's text.
int alignment_between(const RECT &zone, int left, int right);

// ---- cell_pictures.cpp ----
// In tables: strokes of pictures that were read as letters leave the cells, and later the pictures stand in these. Blocks that this
// leaves empty go.
void clear_cells_under_pictures(std::vector<TextBlock> &page);
void put_pictures_in_cells(std::vector<TextBlock> &page, int resolution);

// ---- scraps.cpp ----
// Whether its letters make no words and are many times larger than the page's usual ones.
bool is_scrap_of_drawing(const TextBlock &block, int usualSize);

// Whether anything in it is more than strokes that look like letters.
bool holds_words(TextBlock &block);

// Whether nothing was read where something large stands: a picture that was taken for text.
bool is_unread(const TextBlock &block, int resolution);

// Takes away the lines that stand on a drawing: its picture shows them among its strokes. Answers the places of those that stay,
// since they are among `texts`.
std::vector<RECT> take_labels(std::vector<TextBlock> &page, const RECT &drawing, const std::vector<RECT> &texts);

// With the white around its letters.
RECT ground_of(const TextLine &line);
