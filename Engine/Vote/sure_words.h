// A vote changes only what it makes better.
#pragma once

#include "qvkit/vote.h"

namespace voting {

// `voted` without the changes that took what the better engine had read surely, or put in what the others only guessed.
// An engine that never doubts says nothing by it: then all changes stay.
CVoteRes keep_sure_words(const CVoteRes &read, const CVoteRes &voted);

} // namespace voting
