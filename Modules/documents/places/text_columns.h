// Text that runs through columns of a page, from one to the next.
#pragma once

#include "document.h"

// Finds the text that fills columns of equal width and height, and notes it in the blocks: it goes on from one to the next.
void find_text_columns(std::vector<TextBlock> &page, int resolution);

// From left to right, where they stand in a document: between its margins, which are at `start` and `end` of a line; twips.
std::vector<RECT> columns_of_text(const TextPage &page, int text, int start, int end);
