// What goes back into a page when its text flows: marks around what may be misread, and pictures.
#pragma once

#include "document.h"

// The colours and texts of all paragraphs become runs of their own.
void put_marks(std::vector<TextBlock> &page);

// Result files list the pictures of a page behind its text.
void put_pictures_in_order(std::vector<TextBlock> &page);

// Where a picture stands between the edges of the page's text: an alignment.
int place_of(const RECT &picture, int left, int right);
