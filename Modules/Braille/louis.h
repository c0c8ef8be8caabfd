// From Braille cells to text.
#pragma once

#include "cells.h"

namespace braille {

// Braille has rules for each language, and shorter ones for practised readers, which its pages don't name. The rules are
// taken from which the text would be printed as it was found.
zones::Lines translate(const std::vector<CellLine> &lines);

// Frees the rules that are loaded.
void forget_rules();

} // namespace braille
