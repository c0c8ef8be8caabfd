// Reads pages that hold several languages.
#pragma once

#include "readers/reader.h"

namespace reading {

// The first language, which should be the page's, reads everything. The others have a say where it is in doubt or lacks an
// accent. `make` gives a reader for a single language.
std::unique_ptr<Reader> reader_of_several_languages(const MakeReader &make);

} // namespace reading
