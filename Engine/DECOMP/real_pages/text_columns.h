// Columns of words, and what they are: texts that stand side by side, or a table.
//
// The same picture is a table when the right column answers the left one line by line: names and prices, dates and what
// happened.
#pragma once

#include <vector>

#include "DECOMP/real_pages/rows.h"

namespace decomp {

struct Context;

struct Column {
    RECT rect{};
    std::vector<RECT> lines;

    explicit Column(const Words &);
    int count() const { return int(lines.size()); }
    int pitch() const;       // from one line to the next
    int line_height() const; // of a usual line
    int mean_width() const;
    bool centred() const;     // ragged on both sides, around a common middle
    bool prose() const;       // many words on each line, and most lines full
    bool mostly_full() const; // half of the lines at least, but for the last one
};

// Short labels, each with its value beside it: "Guest", "Room", "Arrival" of a bill.
bool AreLabels(const Context &, const Column &labels, const Column &values);
// Labels are shorter than their values, or both are so narrow that no columns of text would be.
bool HaveWidthsOfLabels(const Context &, const Column &labels, const Column &values);

// A heading of several lines beside a text that runs on: read across, its lines would break sentences.
bool HeadsText(const Context &, const Column &heading, const Column &text);

// Nothing stands beside the first line alone: "Opening hours", and below it days and hours.
bool AreRowsBelowHeading(const Context &, const Column &left, const Column &right);

bool IsNumbers(const Context &, const Column &); // and other signs as high as capitals

// What the letters of a column tell without being read.
struct LetterCount {
    int letters = 0, tall = 0; // as high as digits and capitals: all in numbers, a third to a half in words
    int names = 0;   // lines that begin with a tall one, as names and sentences do; text that goes on seldom does
    int numbers = 0; // lines of tall ones alone
    int colons = 0, hyphens = 0; // lines that end with one
};
LetterCount CountLetters(const Context &, const Column &);

// Columns of pixels in a gap that hold dots: those that lead over it are low and fill it, the stroke of a frame is high, and
// dust fills nothing.
int DotsIn(const Context &, const RECT &gap);

enum class ColumnKind {
    Table,
    Texts, // each is read from top to bottom
    Blocks // of a few lines each; others may stand below them, and are read after them
};
ColumnKind KindOf(const Context &, const std::vector<Column> &); // from left to right

} // namespace decomp
