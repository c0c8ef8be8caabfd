// Reads pages that hold several languages.
#pragma once

#include "readers/reader.h"

namespace reading {

// The first language reads everything; page.cpp sees to it that it is the page's. The others have a say where it is in doubt or lacks
// an accent. `make` gives a reader for a single language.
std::unique_ptr<Reader> reader_of_several_languages(const MakeReader &make);

} // namespace reading
