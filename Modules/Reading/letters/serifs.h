// The serif on the left of a T hangs down like an opening quotation mark, and "The" comes out as "\u2018The".
#pragma once

#include "print/place.h"

namespace reading {

void join_serifs(std::vector<PlacedLetter> &line);

} // namespace reading
