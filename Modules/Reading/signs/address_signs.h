// Signs of addresses, which the networks take for letters: "http:/Awww", "tugboatOtug.org". Their shapes and places tell.
#pragma once

#include "print/place.h"

namespace reading {

// allowed: characters in UTF-8, empty: all.
void correct_address_signs(std::vector<PlacedLetter> &line, std::string_view allowed);

} // namespace reading
