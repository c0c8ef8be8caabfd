// Rows of dots that lead to a page number.
//
// They are taken out before a zone is read, since they would be read as rubbish, and are put back as full stops.
#pragma once

#include "print/zones.h"

namespace reading {

using Leader = std::vector<Box>; // its dots from left to right

std::vector<Leader> take_out_leaders(Ink &ink);

// Puts each leader into the line that it stands in.
void put_back_leaders(const std::vector<Leader> &leaders, std::vector<ReadLine> &lines);

} // namespace reading
