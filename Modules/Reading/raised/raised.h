// Small print above or below the line: the models expect all letters on it.
//
// `blobs` are those of the line. read() is given a place, and reads what stands there by itself: figures only, or letters of
// all kinds.
#pragma once

#include "print/place.h"

namespace reading {

// ---- fractions.cpp ----
// One half, one quarter and the like, as wide as a letter or two. The models know none of them and read "%" or "12". read(box)
// tells the figures that stand in a box by themselves, readPart(box) those that touch others.
void read_fractions(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const ReadPlace &read, const ReadPlace &readPart);

// ---- lowered_figures.cpp ----
// Small figures below the line, as in H2O and CO2: there the models take them for commas, or see nothing.
void read_lowered_figures(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                          const ReadPlace &read);

// ---- raised_marks.cpp ----
// Small figures and daggers above the line, behind a word and before a note: beside letters the models take figures for signs, "m?"
// and "Award®"; alone and large they read them well. Daggers they know nowhere. Figures become plain ones here; those of numbers and
// units are raised by read_exponents().
void read_raised_marks(std::vector<PlacedLetter> &line, const ReadPlace &read);

// ---- raised_endings.cpp ----
// The endings of 1st, 2nd, 3rd and 4th: there the models take them for signs, "15%" and "3\"". read() reads letters of all
// kinds.
void read_raised_endings(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                         const ReadPlace &read);

// ---- raised_cents.cpp ----
// The cents of a price: the models expect all figures on the line, read "9%" or "20", and lead the ink of some to others. So
// the figures on the line and the cents are read by themselves. read() reads letters of all kinds.
void read_raised_cents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                       const ReadPlace &read);

// ---- exponents.cpp ----
// Exponents of numbers and units: "10³" is not 103, nor "m²" a word. A character stands for the first three only. Others, and a
// minus up there, keep the look of a figure on the line: these are doubtful, as the amount is another one.
void read_exponents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const ReadPlace &read);

} // namespace reading
