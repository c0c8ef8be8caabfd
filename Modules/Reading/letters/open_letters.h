// What an e and a c differ in: the bar.
#pragma once

#include "print/place.h"

namespace reading {

// An e that has none.
bool is_open(const PlacedLetter &letter);

// "Rcpp" and "src" come out as "Repp" and "sre", nearly without doubt. An e without a bar is a c where no list knows its word and
// the line's other letters e have kept theirs.
void read_open_letters(std::vector<PlacedLetter> &line);

} // namespace reading
