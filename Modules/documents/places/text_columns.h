// Text that runs through columns of a page, from one to the next.
#pragma once

#include "page_parts.h"

// Finds the text that fills columns of equal width and height, and notes it in the blocks: it goes on from one to the next.
void find_text_columns(std::vector<TextBlock> &page, int resolution);

// What is above, between and below the texts that run through columns, and these.
std::vector<Pieces> part_at_texts(const Pieces &pieces);

// From left to right, where they stand in a document: between its margins, which are at `start` and `end` of a line; twips.
std::vector<RECT> columns_of_text(const TextPage &page, int text, int start, int end);
