#pragma once

#include <cstddef>

// How a document is read. A process recognises one page at a time, and that leaves cores idle: so others help with a long
// document, as far as there is memory for them.
struct ReadingPace {
    size_t processes;
    size_t most_ahead; // pages that each prepares while it recognises one
};

ReadingPace pace_for(const char *file, int pages);
