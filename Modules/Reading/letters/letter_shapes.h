// Letters that are misread where no list of words can tell: lib as 1ib, foo as fo0, asn1 as asni, Riedwyl as Ricdwyl.
//
// The page's other letters are set in the same type: one that looks like its l, and not like its 1, is an l.
#pragma once

#include "print/zones.h"

namespace reading {

// The zones of the page's jobs.
void correct_doubtful_letters(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
