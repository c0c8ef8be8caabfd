// The words on a drawing.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

// The part of a drawing that its letters may cover: 1 / n of the area. Forms consist of ruling lines, too.
enum class Words { BETWEEN_RULES = 25, LABELS = 8, IN_BOXES = 4 };

// With its labels, and the parts of it that the layout took for pictures. None where text stands: then its strokes are dirt, a
// pattern of the paper, or words that were not read.
RECT with_labels(RECT drawing, Words words, const Page &page);

// With the parts of it that the layout took for pictures or a table.
RECT with_zones(RECT drawing, const Page &page);

// Labels are short, and stand apart when there are several in a line.
bool is_text(const Line &line, const Page &page);

// Of a column so narrow that its lines are as short as labels.
bool is_in_narrow_text(const Line &line, const Page &page);

// Of a list in which no line has a word that begins with a small letter, as in a legend.
bool is_in_names(const Line &line, const Page &page);

// It is text, on a photograph, too. Bars, frames and streets may be read as large letters, but never surely.
bool is_headline(const Line &line, int usualHeight, const Page &page);

int usual_height(const Page &page); // of letters

// As parts of drawings are that were taken for letters. Words are read surely, bold ones most of all.
bool is_unsure(const LETTER &letter);
int count_unsure(const Line &line, const Page &page);

} // namespace atm
