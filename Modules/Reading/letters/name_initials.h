// "Mercer, O." comes out as "Mercer, 0.": typewriters have one ring for both. "Berlin, 1. Mai" stays.
#pragma once

#include "print/place.h"
#include "print/zones.h"

namespace reading {

// Words are known.
void read_name_initials(std::vector<PlacedLetter> &line);

// Of a directory, whose initials have no stop: "Ashford O 467 9396".
void read_listed_initials(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
