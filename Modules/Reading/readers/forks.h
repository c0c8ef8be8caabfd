// A fork waits until no model is being loaded, and the child starts threads anew: it has none of those that read here, and
// whatever lock of the libraries beneath one of them held would stay locked there for ever.
#pragma once

#include "Platform/forks.h"

namespace reading {
using Loading = platform::Undivided; // may end in another thread than it began in
} // namespace reading
