// Letters that were taken for others, halved, doubled or lost. `blobs` are those of the line.
#pragma once

#include "print/place.h"

namespace reading {

struct PageToRead;
struct ReadZone;

// ---- repeated_letters.cpp ----
// Letters that stand twice side by side and are read once: 1.56 for 11.56, Part II for Part III. Also the litre
// of "1 l", which read_lookalikes() tells from a second 1.
void read_repeated_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                           const Bitmap &page, const Shades &shades);
// A lone c is read as "Cc" now and then, and a round a as "al": both get a part of its ink.
void join_doubled_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// ---- serifs.cpp ----
// The serif on the left of a T hangs down like an opening quotation mark, and "The" comes out as "\u2018The".
void join_serifs(std::vector<PlacedLetter> &line);

// ---- open_letters.cpp ----
// What an e and a c differ in: the bar.
bool is_open(const PlacedLetter &letter); // an e that has none
// "Rcpp" and "src" come out as "Repp" and "sre", nearly without doubt. An e without a bar is a c where no list knows its word
// and the line's other letters e have kept theirs.
void read_open_letters(std::vector<PlacedLetter> &line);

// ---- single_strokes.cpp ----
// In type without serifs an I, an l and a bar are the same stroke, and a dot may stand apart from its i.
void read_even_strokes(std::vector<PlacedLetter> &line);   // "mln" and "dlrs" come out as "min" and "dirs"
void read_inner_capitals(std::vector<PlacedLetter> &line); // as that of BinaryInputError

// ---- numerals.cpp ----
// Small Roman numerals: "vii" comes out as "Vil".
void read_small_numerals(std::vector<PlacedLetter> &line);

// ---- accents.cpp ----
// Which accent a letter has. The ink tells them apart, the models by the words they know: an English one reads "gruyére", a
// Dutch one "ingrediénten".
void correct_accents(std::vector<PlacedLetter> &line, const std::string &languages);

// ---- low_capitals.cpp ----
// Small letters that look like their capitals: "stations" comes out as "Stations", and "one" as "One". Their height tells.
void read_low_capitals(std::vector<PlacedLetter> &line);

// ---- letter_shapes.cpp ----
// Letters that are misread where no list of words can tell: Riedwyl as Ricdwyl. The page's other letters are set in the same
// type: one that looks like its e, and not like its c, is an e.
void correct_doubtful_letters(const PageToRead &page, std::vector<ReadZone> &zones); // those of the page's jobs

// ---- lookalikes.cpp ----
// I, l and 1, O and 0, S and 5, Z and 2, B and 8 are decided word by word: the code I10 comes out as "110", Ian as "lan".
void read_lookalikes(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
