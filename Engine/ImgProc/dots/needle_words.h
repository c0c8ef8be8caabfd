// Words that a needle printer has set beside other print, as on forms.
#pragma once

#include <vector>

#include "img.h"

constexpr double PINS_PER_INCH = 72; // of printers with nine needles

// A quick look at a black-and-white page: most have none.
bool may_show_needle_print(CImage *page);

// Their places on a page of any depth, with the white around their outermost dots. Few dots are enough where somebody knows that
// it is such print.
std::vector<RECT> find_needle_words(CImage *page, bool isKnown = false);

// Makes strokes of the dots there, on a page of 1 bit or 8.
void join_needle_words(CImage &page, const std::vector<RECT> &words);
